import { selectElement, writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { hidePlaces } from '#src/ui/overlays/overlays'
import { type HomePage, pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isIos } from '#src/ui/web-view/platform'
import { runAnimations } from '#src/ui/web-view/run-animations'
import { homeElement } from '../navigation/nav-layers'
import { closeHomePanels, navAnimationsOn } from '../navigation/navigation'

/** How far the tab bar floats above the safe area. */
const TAB_BAR_LIFT = 14

const tabs = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.home-tab')]

const activeTab = (): number => tabs().findIndex(({ classList }) => classList.contains('active'))

export const activeHomePage = (): string | undefined => selectElement('.home-page.active')?.id

/** Puts the highlight of the tab bar under the active tab. */
const placeTabIndicator = (): void => {
  const tab = tabs()[activeTab()]
  if (!tab?.parentElement || !tab.offsetWidth) return
  writeStyle(tab.parentElement, '--glass-tab-left', `${tab.offsetLeft}px`)
  writeStyle(tab.parentElement, '--glass-tab-width', `${tab.offsetWidth}px`)
  if (isIos()) writeStyle(homeElement(), '--ios-tabbar-h', `${tab.parentElement.offsetHeight + TAB_BAR_LIFT}px`)
}

const SCROLL_MASK_THRESHOLD = 20

export const isScrolled = (page: Element | null): boolean => (page?.scrollTop ?? 0) > SCROLL_MASK_THRESHOLD

/** Frosts the iPhone's status bar once the page has moved under it. */
export const refreshTopMask = (): void => {
  const mask = selectElement('#ios-top-mask')
  if (mask) writeClass(mask, 'show', isScrolled(selectElement('.home-page.active')))
}

let slide: { page: HTMLElement; cancel(): void } | undefined

const clearTabSlide = (): void => {
  if (!slide) return
  slide.cancel()
  writeClass(slide.page, 'glass-page-enter', false)
  slide = undefined
}

const slidePageIn = async (page: HTMLElement, direction: number): Promise<void> => {
  clearTabSlide()
  if (!navAnimationsOn()) return
  writeStyle(page, '--glass-slide-direction', String(direction))
  writeClass(page, 'glass-page-enter', true)
  const frames = [
    { transform: `translateX(${direction * 36}px)`, opacity: isIos() ? 1 : 0.35 },
    { transform: 'translateX(0)', opacity: 1 },
  ]
  const { finished, cancel } = runAnimations([[page, frames, { duration: 380, easing: 'cubic-bezier(.22,.8,.22,1)' }]])
  const mine = { page, cancel }
  slide = mine
  await finished
  if (slide === mine) clearTabSlide()
}

/** Marks the tab; its page comes from the side on which the tab lies. */
const slideTabIndicator = (page: HomePage): void => {
  const before = activeTab()
  for (const tab of tabs()) {
    const active = tab.dataset.homePage === page
    writeClass(tab, 'active', active)
    writeAttribute(tab, 'aria-current', active ? 'page' : null)
  }
  placeTabIndicator()
  const direction = Math.sign(activeTab() - before)
  if (direction) void slidePageIn(selectElement(`#${page}`)!, direction)
}

export const switchHomeTab = (page: HomePage): void => {
  const isRoster = page === 'home-roster'
  hidePlaces()
  closeHomePanels()
  writeClass(document.body, 'vemo-roster-open', isRoster)
  for (const element of document.querySelectorAll('.home-page')) writeClass(element, 'active', element.id === page)
  pages.refreshHomeBgLayers()
  // The roster belongs to the touch page and has no tab of its own.
  slideTabIndicator(isRoster ? 'home-touch' : page)
  refreshTopMask()
  pages.refreshFloralHome()
}

export const openRosterPage = (): void => {
  switchHomeTab('home-roster')
  pages.refreshGroupList()
  pages.prepareRolePhone()
}

/** `switched` hears of every tap on a tab. */
export const startHomeTabs = (switched: () => void): void => {
  for (const tab of tabs()) {
    tab.addEventListener('click', () => {
      switchHomeTab(tab.dataset.homePage as HomePage)
      switched()
    })
  }
  // It lies over the pages: at a desk the mouse rests here after a click, and its wheel means the page.
  selectElement('.home-tabbar')!.addEventListener(
    'wheel',
    ({ deltaY }) => selectElement('.home-page.active')?.scrollBy(0, deltaY),
    { passive: true },
  )
  selectElement('#home-roster-back')!.addEventListener('click', () => switchHomeTab('home-touch'))
  window.addEventListener('resize', placeTabIndicator)
  phone().events.on('vemo-android-effects-changed', clearTabSlide)
  document.addEventListener('visibilitychange', clearTabSlide)
  new MutationObserver(() => {
    clearTabSlide()
    requestAnimationFrame(placeTabIndicator)
  }).observe(document.body, { attributeFilter: ['data-theme'] })
  document.fonts?.ready.then(placeTabIndicator)
  placeTabIndicator()
}
