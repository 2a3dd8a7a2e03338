import { html, nothing, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeStyle, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { SOCIAL_OFFLINE_NOTICE } from '../../friends/notice-rules'
import { socialLook } from '../../friends/screen-rules'
import type { SocialState } from '../../types'
import { createComposer } from './composer'
import { connectClient, restWhileHidden } from './connect'
import markup from './friends.html?raw'
import { charactersTab, friendsTab, groupsTab, requestsTab } from './lists'
import { createIdPage, createProfilePage } from './own-pages'
import { DRAWINGS, waiting } from './parts'
import { groupPanel, history } from './thread'
import type { SocialTab, View } from './view'
import './friends.css'

const OVERLAY = 'android-social'
const TOLD_MS = 3000
const NEAR_END_PX = 80

const TABS: [SocialTab, string][] = [
  ['friends', '好友'],
  ['characters', '机加机'],
  ['requests', '申请'],
  ['groups', '群聊'],
  ['me', '我的 ID'],
]

/** Over the user's own picture the glass takes the colours of a plain theme. */
const GLASS_THEMES = { light: 'minimal', dark: 'imsgblack', theme: null }

const openServerSettings = async () => {
  hideOverlay(OVERLAY)
  await pages.openRoleConfig()
  // By then the form has moved in.
  setTimeout(() => {
    const section = selectElement<HTMLDetailsElement>('#cfg-server-push')!
    section.open = true
    section.scrollIntoView({ block: 'start' })
    section.querySelector<HTMLElement>('.input')?.focus({ preventScroll: true })
  }, 350)
}

const NOT_SET_UP = '需要先在「服务端推送与主动唤醒」里填好服务地址和用户令牌（可以点「一键获取令牌」）。'
const AWAY = '网络或服务器好了会自己连上。一直连不上的话，看看填的服务地址和令牌还对不对。'

const offline = (hasDraft: boolean) => html`
  <div class="empty-state">
    ${DRAWINGS.windows}
    <p class="title voice">${SOCIAL_OFFLINE_NOTICE}</p>
    ${hasDraft ? html`<p>你写的话还留着，连上就能接着发。</p>` : nothing}
    <p class="note">${agent().serverMomentsEnabled() ? AWAY : NOT_SET_UP}</p>
    <button class="button" @click=${openServerSettings}>去设置服务地址 / 令牌</button>
  </div>
`

export const createSocialScreen = async () => {
  const client = await connectClient(() => draw())
  addMarkup(markup)
  const root = selectElement(`#${OVERLAY}`)!
  const top = selectElement('#social-top')!
  const scroller = selectElement('#social-content')!
  const foot = selectElement('#social-foot')!

  let settings = agent().getSettings()
  let look = socialLook(settings)
  let tab: SocialTab = 'friends'
  let membersOpen = false
  let told = ''
  let toldTimer: ReturnType<typeof setTimeout> | undefined
  let drawn: Pick<SocialState, 'thread' | 'messages'> & { page?: unknown } = { thread: null, messages: [] }

  const readSettings = () => {
    settings = agent().getSettings()
    look = socialLook(settings)
    writeAttribute(root, 'data-social-look', look.mode)
    writeAttribute(root, 'data-theme', GLASS_THEMES[look.mode])
    writeStyle(root, '--social-wallpaper', look.background && `url("${look.background}")`)
  }

  const view: View = {
    client,
    typed: new Map(),
    settings: () => settings,
    save: async (patch) => void (await agent().saveSettings(patch).finally(readSettings)),
    draw: () => draw(),
    showTab(next) {
      tab = next
      told = ''
      profile.forgetNote()
      if (client.state.connected) client.back()
      else draw()
    },
    tell(text) {
      told = text
      clearTimeout(toldTimer)
      if (text) toldTimer = setTimeout(() => view.tell(''), TOLD_MS)
      draw()
    },
  }
  const composer = createComposer(view)
  const profile = createProfilePage(view, root)
  const tabs: Record<SocialTab, (view: View) => unknown> = {
    friends: friendsTab,
    characters: charactersTab,
    requests: requestsTab,
    groups: groupsTab,
    me: createIdPage(view, root, () => look),
    profile: profile.template,
  }

  /** False when the next step leads out of the screen. */
  const back = (): boolean => {
    if (client.state.thread) client.back()
    else if (tab === 'profile') view.showTab('friends')
    else return false
    return true
  }

  const toggleMembers = () => {
    membersOpen = !membersOpen
    draw()
  }

  const tabBar = ({ incoming }: SocialState) => html`
    <nav class="segment social-tabs">
      ${TABS.map(
        ([name, label]) => html`
          <button class=${name === tab ? 'on' : ''} aria-current=${name === tab} @click=${() => view.showTab(name)}>
            ${label}${name === 'requests' && incoming.some((one) => one.status === 'pending') ? html`<i class="badge"></i>` : nothing}
          </button>
        `,
      )}
    </nav>
  `

  const head = (state: SocialState) => html`
    <header class="social-head head-line">
      <button @click=${() => back() || hideOverlay(OVERLAY)}><span class="sign">‹${icon('back')}</span> 返回</button>
      <h1 class="cut">${state.thread?.name ?? (tab === 'profile' ? '我的资料' : '好友与群聊')}</h1>
      <button @click=${client.refresh}>刷新</button>
    </header>
    ${state.thread ? nothing : tabBar(state)}
    ${state.connected && state.thread?.kind === 'group' ? groupPanel(view, membersOpen, toggleMembers) : nothing}
  `

  const content = ({ connected, loading, thread }: SocialState) => {
    if (connected && thread) return html`<div class="social-history">${history(view)}</div>`
    const page = connected ? tabs[tab](view) : loading ? waiting('正在连接好友与群聊…') : offline(composer.hasDraft())
    return html`<div class="social-page">${page}</div>`
  }

  const draw = () => {
    const { state } = client
    // What was there stays while the screen moves out, and while the app is away.
    if (!state.open) return
    const { thread, messages, connected, notice } = state
    const page = connected && (thread ?? tab)
    if (thread !== drawn.thread) {
      membersOpen = false
      composer.dismissMenu()
    }
    const fromEnd = scroller.scrollHeight - scroller.scrollTop
    const wasAtEnd = fromEnd - scroller.clientHeight <= NEAR_END_PX

    render(head(state), top)
    render(content(state), scroller)
    render(composer.template(), foot)
    // Without a connection the page itself says so.
    writeText('social-status', (connected || notice !== SOCIAL_OFFLINE_NOTICE ? notice : '') || told)
    composer.fit()

    if (!connected || !thread) {
      if (page !== drawn.page) scroller.scrollTop = 0
    } else if (page === drawn.page && drawn.messages[0] && drawn.messages[0].id !== messages[0]?.id) {
      scroller.scrollTop = scroller.scrollHeight - fromEnd
    } else if (page !== drawn.page || wasAtEnd) {
      scroller.scrollTop = scroller.scrollHeight
    }
    drawn = { page, thread, messages }
  }

  const closed = () => {
    client.close()
    composer.dismissMenu()
    view.typed.clear()
    profile.forgetNote()
    told = ''
  }

  const open = () => {
    if (isOverlayShown(OVERLAY)) return
    readSettings()
    showOverlay(OVERLAY, { back, hidden: closed, isPlace: true })
    void client.open()
  }

  // The keyboard takes its room from the top of a talk, not from its end.
  let height = window.innerHeight
  window.addEventListener('resize', () => {
    if (client.state.thread && window.innerHeight < height) scroller.scrollTop += height - window.innerHeight
    height = window.innerHeight
  })
  restWhileHidden(client, () => isOverlayShown(OVERLAY))

  return {
    open,
    openProfile() {
      open()
      view.showTab('profile')
    },
  }
}
