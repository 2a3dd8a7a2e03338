import { html, nothing, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { drawOnce, selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { closeFloralRecents } from './chats'
import { type PaperView, paperPage } from './paper-pages'
import { FLORAL_PAGES, type FloralPage, floralArt, unreadDot } from './parts'
import { createFloralPhotoStore } from './photos'
import './floral.css'
import './dress.css'

export interface FloralHome {
  draw(): void
  remove(): void
}

const PAGE_IDS = Object.keys(FLORAL_PAGES) as FloralPage[]

const floralIdentity = (): Pick<PaperView, 'role' | 'user'> => {
  const settings = agent().getSettings()
  const { character } = settings.profiles.find(({ id }) => id === settings.activeProfileId) ?? settings
  const { name, avatar } = settings.userProfile
  return {
    role: { name: character.name.trim() || 'TA', avatar: character.avatar },
    user: { name: name.trim() || character.userName.trim() || '你', avatar: avatar || character.userAvatar },
  }
}

const navButton = (target: string, sign: { name: string; icon: IconName }, current: boolean, go: () => unknown) =>
  html`<button data-page=${target} aria-current=${current ? 'page' : nothing} @click=${go}>${icon(sign.icon)}${sign.name}${
    target === 'home-touch' ? unreadDot('roster') : nothing
  }</button>`

const homeNavigation = (active: string | undefined) => html`
  <nav class="fl-nav" id="fl-navigation" aria-label="主要页面">
    ${floralArt('flower')}
    ${PAGE_IDS.map((page) => navButton(page, FLORAL_PAGES[page], page === active, () => pages.switchHomeTab(page)))}
    ${floralArt('flower')}
  </nav>
`

const wayHome = (page: FloralPage) =>
  navButton(page, FLORAL_PAGES[page], false, () => {
    pages.switchHomeTab(page)
    pages.goHome()
  })

const chatNavigation = () => html`
  <nav class="fl-nav" id="fl-chat-nav" aria-label="花间来信快捷导航">
    ${wayHome('home-ear')}
    ${navButton('chat', { name: '对话', icon: 'mail' }, true, () => pages.glideChatToEnd())}
    ${navButton('memory', { name: '记忆', icon: 'book' }, false, () => attempt(pages.openMemoryList, '暂时打不开'))}
    ${wayHome('home-touch')}${wayHome('home-settings')}
  </nav>
`

const untilTomorrow = (): number => new Date().setHours(24, 0, 1, 0) - Date.now()

/** Lays the paper pages over the ordinary home, which stays beneath as it was left. */
export const showFloralHome = (): FloralHome => {
  const home = selectElement('#vemo-home')!.appendChild(document.createElement('div'))
  home.className = 'fl-home fl-paper'
  const chatNav = selectElement('#composer')!.appendChild(drawOnce(chatNavigation()).firstElementChild!)
  const photos = createFloralPhotoStore(() => draw())
  let midnight: ReturnType<typeof setTimeout> | undefined

  const draw = () => {
    photos.followRole()
    const view = { ...floralIdentity(), today: new Date(), photos }
    const active = pages.activeHomePage()
    render([PAGE_IDS.map((page) => paperPage(page, view, page === active)), homeNavigation(active)], home)
    clearTimeout(midnight)
    midnight = setTimeout(draw, untilTomorrow())
  }

  const followRecords = () => {
    closeFloralRecents()
    draw()
  }

  const ends = (['morvik-profile-changed', 'morvik-settings-changed'] as const).map((name) =>
    phone().events.on(name, followRecords),
  )
  document.addEventListener('visibilitychange', draw)
  draw()
  pages.refreshUnreadBadges()

  return {
    draw,
    remove() {
      for (const end of ends) end()
      document.removeEventListener('visibilitychange', draw)
      clearTimeout(midnight)
      closeFloralRecents()
      photos.dispose()
      chatNav.remove()
      home.remove()
    },
  }
}
