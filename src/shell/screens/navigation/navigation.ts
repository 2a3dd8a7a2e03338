import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import { hidePlaces, refreshReach } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { closeChatKeyboard } from '#src/ui/web-view/app-height'
import { isAndroid } from '#src/ui/web-view/platform'
import { reducedEffectsActive, repaintWebView } from '#src/ui/web-view/render'
import { recordRenderEvent } from '#src/ui/web-view/render-events'
import { runAnimations } from '#src/ui/web-view/run-animations'
import { chatLayers, dimLayer, HOME_SHIFT, homeElement, resetNavLayers, slidingLayers } from './nav-layers'

const PUSH_MS = 380
const POP_MS = 320
const NAV_EASING = 'cubic-bezier(0.32,0.72,0,1)'
const COOL_DOWN_MS = 400

type Transition = 'push' | 'pop' | 'gest'

const TRANSITION_CLASSES = ['vemo-nav-push', 'vemo-nav-pop', 'vemo-nav-gest', 'vemo-nav-anim']

export const navAnimationsOn = (): boolean =>
  !reducedEffectsActive() && !window.matchMedia('(prefers-reduced-motion: reduce)').matches

/** Gets the focus back when the panel goes. */
let panelOpener: Element | null = null

/** A panel comes over the pages of the home. */
export const openHomePanel = (id: 'home-settings-full' | 'home-role-detail' | 'ios-recent-page'): void => {
  const panel = selectElement(`#${id}`)!
  panelOpener = document.activeElement
  panel.scrollTop = 0
  writeClass(panel, 'open', true)
  refreshReach()
  writeAttribute(panel, 'tabindex', '-1')
  panel.focus({ preventScroll: true })
  pages.refreshHomeBgLayers()
  pages.drawLookSettings()
}

export const homePanelIsOpen = (): boolean => selectElement('.home-panel.open') !== null

export const closeHomePanels = (): void => {
  // A call that came and went over the panel leaves the focus nowhere.
  const hadFocus = document.activeElement?.matches('body, .home-panel.open, .home-panel.open *')
  for (const panel of document.querySelectorAll('.home-panel.open')) writeClass(panel, 'open', false)
  refreshReach()
  if (hadFocus && homeIsShown() && panelOpener instanceof HTMLElement) panelOpener.focus({ preventScroll: true })
  panelOpener = null
  pages.refreshHomeBgLayers()
}

export interface Navigation {
  goHome(): void
  goChat(): void
  /** Ends a running transition at once: a way back at home, a way forward in the chat. */
  abortNavigation(): void
  /** The home at once, whatever state the page was in. */
  resetToHome(): void
  navBusy(): boolean
  /** Hands the layers to a finger; the answer tells whether it still holds them. */
  beginGesture(): () => boolean
  /** Lets the layers go from where the finger left them, to the home or back to the chat. */
  finishGesture(progress: number, complete: boolean): Promise<void>
}

type Moves = Parameters<typeof runAnimations>[0]

/** From and to which percentage of its width a layer moves. */
type Way = [from: number, to: number]

const slideLayers = (chat: Way, home: Way, timing: KeyframeAnimationOptions): Moves => {
  const frames = (way: Way) => way.map((percent) => ({ transform: `translateX(${percent}%)` }))
  return [
    [homeElement(), frames(home), timing],
    ...slidingLayers().map((layer): Moves[number] => [layer, frames(chat), timing]),
  ]
}

const showHome = (shown: boolean): void => {
  writeClass(document.body, 'vemo-home', shown)
  pages.refreshHomeBgLayers()
}

export const createNavigation = (refreshHomeParts: () => void): Navigation => {
  let navBusy = false
  let navGeneration = 0
  let navCooldownUntil = 0
  let homeRefreshPending = false
  let navAnimations: ReturnType<typeof runAnimations> | undefined

  /** Whatever was under way does nothing more. */
  const endTransition = () => {
    navGeneration++
    navAnimations?.cancel()
    navAnimations = undefined
    for (const name of TRANSITION_CLASSES) writeClass(document.body, name, false)
    resetNavLayers()
    navBusy = false
  }

  const refreshIfPending = () => {
    if (!homeRefreshPending) return
    homeRefreshPending = false
    refreshHomeParts()
  }

  const abortNavigation = () => {
    if (!navBusy) return
    const wasGoingBack = ['vemo-nav-pop', 'vemo-nav-gest'].some((name) => document.body.classList.contains(name))
    endTransition()
    if (!wasGoingBack) return
    showHome(true)
    homeRefreshPending = false
    refreshHomeParts()
  }

  const begin = (kind: Transition) => {
    const mine = ++navGeneration
    navBusy = true
    writeClass(document.body, `vemo-nav-${kind}`, true)
    writeClass(document.body, 'vemo-nav-anim', true)
    pages.refreshHomeBgLayers()
    return () => mine === navGeneration
  }

  /** `done` runs at the end, unless something newer has taken over the page. */
  const runNavAnimation = async (moves: Moves, done: () => void) => {
    const mine = navGeneration
    navAnimations = runAnimations(moves)
    const end = await navAnimations.finished
    if (mine !== navGeneration) return
    if (end === 'timeout' || end === 'unavailable') recordRenderEvent(`navigation_${end}`)
    done()
    repaintWebView()
  }

  const animatePushToChat = () => {
    abortNavigation()
    if (!navAnimationsOn() || !homeIsShown()) return
    begin('push')
    recordRenderEvent('push')
    const timing = { duration: PUSH_MS, easing: NAV_EASING, fill: 'both' } as const
    const moves = slideLayers([100, 0], [0, HOME_SHIFT], timing)
    const dim = dimLayer()
    if (dim) moves.push([dim, [{ opacity: 0 }, { opacity: 0.38 }], timing])
    void runNavAnimation(moves, endTransition)
  }

  const finishPop = () => {
    showHome(true)
    endTransition()
    requestAnimationFrame(refreshIfPending)
  }

  /** False when the home has to come without motion. */
  const animatePopToHome = (): boolean => {
    abortNavigation()
    if (!navAnimationsOn() || homeIsShown() || Date.now() < navCooldownUntil) return false
    if (!chatLayers().some((layer) => layer.getClientRects().length > 0)) return false
    begin('pop')
    recordRenderEvent('pop')
    const timing = { duration: POP_MS, easing: NAV_EASING, fill: 'both' } as const
    void runNavAnimation(slideLayers([0, 100], [HOME_SHIFT, 0], timing), finishPop)
    return true
  }

  const goHome = () => {
    pages.chatLeft()
    pages.showThemeColor()
    if (isAndroid()) hidePlaces()
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    closeChatKeyboard()
    homeRefreshPending = animatePopToHome()
    closeHomePanels()
    if (homeRefreshPending) return
    showHome(true)
    refreshHomeParts()
  }

  const resetToHome = () => {
    endTransition()
    navCooldownUntil = Date.now() + COOL_DOWN_MS
    goHome()
  }

  return {
    goHome,
    abortNavigation,
    resetToHome,
    navBusy: () => navBusy,
    beginGesture: () => begin('gest'),

    goChat() {
      pages.showThemeColor()
      hidePlaces()
      animatePushToChat()
      showHome(false)
      closeHomePanels()
      requestAnimationFrame(pages.chatShown)
    },

    finishGesture(progress, complete) {
      if (!isAndroid()) writeClass(document.body, 'vemo-nav-anim', false)
      recordRenderEvent('gesture')
      const easing = complete && !isAndroid() ? 'cubic-bezier(0.2,0.7,0.3,1)' : NAV_EASING
      const timing = { duration: complete ? 200 : 170, easing, fill: 'both' } as const
      const moves = slideLayers([progress * 100, complete ? 100 : 0], [HOME_SHIFT * (1 - progress), 0], timing)
      return runNavAnimation(moves, complete ? resetToHome : endTransition)
    },
  }
}
