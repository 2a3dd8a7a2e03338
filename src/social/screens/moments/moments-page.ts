import { html, nothing, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { markMomentsRead } from '#src/ui/stored/read-marks'
import { isAndroid } from '#src/ui/web-view/platform'
import './moments-page.css'
import { createComposer } from '../moments-composer/composer'
import { refreshFromServer } from '../moments-feed/actions'
import { createFeed } from '../moments-feed/feed'
import { createLook } from './look'
import markup from './moments-page.html?raw'
import { createPageMenu } from './page-menu'
import { type People, readPeople } from './people'

const PAGE = 'moments-page'
const COVER_GONE_PX = 150
const ROOM_TO_SCROLL_PX = 40

/** Everyone's moments, or one role's. The page is one template, so a redraw touches only what has changed. */
export const createMomentsPage = () => {
  addMarkup(markup)
  const page = selectElement(`#${PAGE}`)!
  const scroller = () => selectElement('.mp-scroll')!
  /** The role whose feed is shown; empty for everyone's. */
  let momentsAuthorFilter = ''

  const draw = () => {
    if (!isOverlayShown(PAGE)) return
    look.applyMomentsPageLook()
    render(pageHtml(readPeople()), selectElement('#mp-content')!)
    requestAnimationFrame(followScroll)
    // Each time: the app may end while the page is open.
    if (!momentsAuthorFilter && !document.hidden) markMomentsRead()
  }

  /** Past the cover the head gets paper behind it, and below a reader who has set off a screenful of cards waits. */
  const followScroll = () => {
    const { scrollHeight, scrollTop, clientHeight } = scroller()
    writeClass(page, 'mp-past-cover', scrollTop > COVER_GONE_PX)
    if (scrollHeight - scrollTop - clientHeight < (scrollTop > 0 ? clientHeight : ROOM_TO_SCROLL_PX)) feed.showMore()
  }

  const scrollToTop = () => {
    scroller().scrollTop = 0
  }

  const look = createLook(page, () => momentsAuthorFilter, draw)
  const menu = createPageMenu(look, draw, scrollToTop)
  const composer = createComposer(draw, menu.hideParticipants)
  const feed = createFeed(draw)

  const compose = (withPicker: boolean) => () => {
    scrollToTop()
    menu.hideParticipants()
    composer.openComposer(withPicker)
  }

  const headHtml = (title: string) => html`
    <header class="mp-head">
      <div class="mp-slip">
        <button class="icon-button" id="mp-close" aria-label="返回" data-close>${icon('back')}</button>
        <h1 class="cut">${title}</h1>
      </div>
      <div class="mp-slip">
        <button class="icon-button" id="mp-camera-btn" aria-label="发图片动态" ?hidden=${momentsAuthorFilter} @click=${compose(true)}>${icon('camera')}</button>
        <button class="icon-button" id="mp-more-btn" aria-label="更多" aria-expanded=${menu.isOpen()} @click=${menu.toggle}>${icon('more')}</button>
      </div>
    </header>
  `

  const ownerHtml = (people: People, name: string) => {
    const face = people.momentAvatarHtml(momentsAuthorFilter || 'user', name)
    const openProfile = () => attempt(pages.openSocialProfile, '暂时打不开')
    return html`
      <div class="mp-me">
        ${
          isAndroid() && !momentsAuthorFilter
            ? html`<button class="mp-face" aria-label="我的资料" @click=${openProfile}>${face}</button>`
            : html`<span class="mp-face">${face}</span>`
        }
        <p class="say cut">${name}</p>
        <button class="mp-compose-open reach" id="mp-compose-open" ?hidden=${momentsAuthorFilter || composer.isOpen()} @click=${compose(false)}>${icon('pen')}分享此刻…</button>
      </div>
    `
  }

  const pageHtml = (people: People) => {
    const name = people.nameOf(momentsAuthorFilter || 'user', 'TA')
    return html`
      ${look.backdropHtml()} ${headHtml(momentsAuthorFilter ? `${name}的朋友圈` : '朋友圈')} ${menu.html(!momentsAuthorFilter)}
      <div class="mp-scroll" @scroll=${followScroll}>
        <div class="mp-cover">${look.coverHtml()}${ownerHtml(people, name)}</div>
        <div class="mp-feed">
          ${composer.html(people)} ${momentsAuthorFilter ? nothing : menu.panelsHtml(people)}
          ${feed.html(momentsAuthorFilter, people)}
        </div>
      </div>
    `
  }

  // The path, because what was tapped may have been drawn away by now.
  page.addEventListener('click', (event) => {
    const isIn = (selector: string) => event.composedPath().some((at) => at instanceof Element && at.matches(selector))
    if (!isIn('.mp-menu, #mp-more-btn')) menu.close()
    if (!isIn('.mp-card-more')) feed.closeMenu()
  })
  const heedRecords = () => {
    // Android's keyboards lose their candidates when the field moves; closing it draws what has come.
    if (!(isAndroid() && feed.isCommenting())) draw()
  }
  phone().events.on('morvik-settings-changed', heedRecords)
  phone().events.on('morvik-moments-changed', heedRecords)

  const hidden = () => {
    // What came while the person was reading is no news.
    if (!momentsAuthorFilter) markMomentsRead()
    pages.refreshUnreadBadges()
    feed.reset()
    menu.reset()
    composer.close()
  }

  return {
    openMomentsPage(roleId = '') {
      pages.goToEar()
      momentsAuthorFilter = roleId
      showOverlay(PAGE, { isPlace: true, hidden, back: () => menu.close() || feed.closeMenu() || composer.putAway() })
      draw()
      scrollToTop()
      if (!roleId && agent().serverMomentsEnabled()) void refreshFromServer()
    },
  }
}
