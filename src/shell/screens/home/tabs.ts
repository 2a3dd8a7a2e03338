import { selectElement, writeAttribute, writeClass, writeStyle } from '../../../ui/elements'
import { reducedEffectsActive } from '../../../ui/web-view/render'
import { runAnimations } from '../../../ui/web-view/run-animations'
import { closeHomePanels } from '../navigation/navigation'

export type HomePage = 'home-ear' | 'home-touch' | 'home-settings' | 'home-roster'

const tabs = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.home-tab')]

/** The roster belongs to the touch page and has no tab of its own. */
const tabOf = (page: HomePage): number =>
  tabs().findIndex(({ dataset }) => dataset.homePage === (page === 'home-roster' ? 'home-touch' : page))

let slide: ReturnType<typeof runAnimations> | undefined

/** Puts the highlight of the tab bar under the active tab. */
export const placeTabIndicator = (): void => {
  const tab = tabs().find(({ classList }) => classList.contains('active'))
  if (!tab?.parentElement || !tab.offsetWidth) return
  writeStyle(tab.parentElement, '--glass-tab-left', `${tab.offsetLeft}px`)
  writeStyle(tab.parentElement, '--glass-tab-width', `${tab.offsetWidth}px`)
}

const slideIn = (page: HTMLElement, direction: 1 | -1): void => {
  slide?.cancel()
  const reduced = reducedEffectsActive() || window.matchMedia('(prefers-reduced-motion: reduce)').matches
  slide = runAnimations(
    [
      [
        page,
        [
          { transform: `translateX(${direction * 36}px)`, opacity: 0.35 },
          { transform: 'none', opacity: 1 },
        ],
        { duration: 380, easing: 'cubic-bezier(.22,.8,.22,1)' },
      ],
    ],
    { reduced },
  )
}

export const activeHomePage = (): string | undefined => document.querySelector('.home-page.active')?.id

/** Shows one page of the home; it comes from the side on which its tab lies. */
export const showHomePage = (page: HomePage): void => {
  const before = tabs().findIndex(({ classList }) => classList.contains('active'))
  const now = tabOf(page)
  closeHomePanels()
  writeClass(document.body, 'vemo-roster-open', page === 'home-roster')
  for (const [at, tab] of tabs().entries()) {
    writeClass(tab, 'active', at === now)
    writeAttribute(tab, 'aria-current', at === now ? 'page' : null)
  }
  for (const element of document.querySelectorAll('.home-page')) writeClass(element, 'active', element.id === page)
  placeTabIndicator()
  const shown = selectElement(`#${page}`)
  if (shown && before !== now) slideIn(shown, now > before ? 1 : -1)
}

/** `shown` hears of every page that a tab has opened. */
export const startHomeTabs = (shown: (page: HomePage) => void): void => {
  for (const tab of tabs()) {
    tab.addEventListener('click', () => {
      const page = tab.dataset.homePage as HomePage
      showHomePage(page)
      shown(page)
    })
  }
  selectElement('#home-roster-back')?.addEventListener('click', () => showHomePage('home-touch'))
  window.addEventListener('resize', placeTabIndicator)
  document.fonts?.ready.then(placeTabIndicator)
  placeTabIndicator()
}
