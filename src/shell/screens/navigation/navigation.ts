import { writeClass } from '../../../ui/elements'
import { closeChatKeyboard } from '../../../ui/web-view/app-height'
import { isAndroid } from '../../../ui/web-view/platform'
import { reducedEffectsActive, repaintWebView } from '../../../ui/web-view/render'
import { recordRenderEvent } from '../../../ui/web-view/render-events'
import { runAnimations } from '../../../ui/web-view/run-animations'
import { chatLayers, dimLayer, homeElement, releaseLayers, slidingLayers } from './nav-layers'

const PUSH_MS = 380
const POP_MS = 320
export const NAV_EASING = 'cubic-bezier(0.32,0.72,0,1)'
const COOL_DOWN_MS = 400

export type Transition = 'push' | 'pop' | 'gest'

const TRANSITION_CLASSES = ['vemo-nav-push', 'vemo-nav-pop', 'vemo-nav-gest', 'vemo-nav-anim']

export const navAnimationsOn = (): boolean =>
  !reducedEffectsActive() && !window.matchMedia('(prefers-reduced-motion: reduce)').matches

export const homeIsShown = (): boolean => document.body.classList.contains('vemo-home')

export const closeHomePanels = (): void => {
  for (const panel of document.querySelectorAll('.home-panel.open')) writeClass(panel, 'open', false)
}

export interface Navigation {
  goHome(): void
  goChat(): void
  /** Ends a running transition at once: a way back at home, a way forward in the chat. */
  abortNavigation(): void
  /** Starts a transition by hand; the answer tells whether it is still the newest one. */
  begin(kind: Transition): () => boolean
  /** Lets the layers go from where they are to the home (1) or back to the chat (0). */
  settleGesture(from: number, to: 0 | 1, milliseconds: number, easing: string): Promise<void>
  busy(): boolean
}

export interface NavigationHooks {
  /** Draws the home anew, in the order in which its parts stand. */
  refreshHome(): void
  /** The chat is about to be shown. */
  beforeChat?(): void
  /** The chat is shown and laid out. */
  chatShown?(): void
  /** The home is about to be shown. */
  beforeHome?(): void
}

const slide = (from: string, to: string): Keyframe[] => [{ transform: from }, { transform: to }]

export const createNavigation = (hooks: NavigationHooks): Navigation => {
  let busy = false
  let generation = 0
  let coolDownUntil = 0
  let refreshPending = false
  let running: ReturnType<typeof runAnimations> | undefined

  const clearTransition = () => {
    running?.cancel()
    running = undefined
    for (const name of TRANSITION_CLASSES) writeClass(document.body, name, false)
    releaseLayers()
    busy = false
  }

  const refreshIfPending = () => {
    if (!refreshPending) return
    refreshPending = false
    hooks.refreshHome()
  }

  const abortNavigation = () => {
    if (!busy) return
    generation++
    const wasGoingBack = ['vemo-nav-pop', 'vemo-nav-gest'].some((name) => document.body.classList.contains(name))
    clearTransition()
    if (wasGoingBack) writeClass(document.body, 'vemo-home', true)
    refreshIfPending()
  }

  const begin = (kind: Transition) => {
    const mine = ++generation
    busy = true
    writeClass(document.body, `vemo-nav-${kind}`, true)
    writeClass(document.body, 'vemo-nav-anim', true)
    return () => mine === generation
  }

  const run = async (moves: Parameters<typeof runAnimations>[0]) => {
    running = runAnimations(moves)
    const end = await running.finished
    if (end === 'timeout' || end === 'unavailable') recordRenderEvent(`navigation_${end}`)
    repaintWebView()
  }

  const canSlide = (toHome: boolean): boolean => {
    if (!navAnimationsOn() || homeIsShown() === toHome || !homeElement()) return false
    if (!toHome) return chatLayers().length > 0
    return Date.now() >= coolDownUntil && chatLayers().some((layer) => layer.getClientRects().length > 0)
  }

  /** Starts to slide the chat in or out; false when the switch has to be made without motion. */
  const animate = (kind: 'push' | 'pop', done: () => void): boolean => {
    abortNavigation()
    if (!canSlide(kind === 'pop')) return false
    const isCurrent = begin(kind)
    const timing = {
      duration: kind === 'push' ? PUSH_MS : POP_MS,
      easing: NAV_EASING,
      fill: 'both',
    } as const
    const [chat, home] =
      kind === 'push'
        ? [slide('translateX(100%)', 'none'), slide('none', 'translateX(-28%)')]
        : [slide('none', 'translateX(100%)'), slide('translateX(-28%)', 'none')]
    const dim = kind === 'push' && dimLayer()
    recordRenderEvent(kind)
    run([
      [homeElement()!, home, timing],
      ...slidingLayers().map((layer): [Element, Keyframe[], KeyframeAnimationOptions] => [layer, chat, timing]),
      ...(dim ? [[dim, [{ opacity: 0 }, { opacity: 0.38 }], timing] as [Element, Keyframe[], typeof timing]] : []),
    ]).then(() => {
      if (isCurrent()) done()
    })
    return true
  }

  const finishPop = () => {
    writeClass(document.body, 'vemo-home', true)
    clearTransition()
    if (refreshPending) requestAnimationFrame(refreshIfPending)
  }

  return {
    abortNavigation,
    begin,
    busy: () => busy,

    goChat() {
      hooks.beforeChat?.()
      animate('push', clearTransition)
      writeClass(document.body, 'vemo-home', false)
      closeHomePanels()
      requestAnimationFrame(() => hooks.chatShown?.())
    },

    goHome() {
      hooks.beforeHome?.()
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      closeChatKeyboard()
      const started = animate('pop', finishPop)
      closeHomePanels()
      if (started) {
        refreshPending = true
      } else {
        writeClass(document.body, 'vemo-home', true)
        hooks.refreshHome()
      }
    },

    async settleGesture(from, to, duration, easing) {
      const isCurrent = begin('gest')
      if (!isAndroid()) writeClass(document.body, 'vemo-nav-anim', false)
      recordRenderEvent('gesture')
      const timing = { duration, easing, fill: 'both' } as const
      const chat = slide(`translateX(${from * 100}%)`, `translateX(${to * 100}%)`)
      const home = slide(`translateX(${-28 * (1 - from)}%)`, 'none')
      await run([
        [homeElement()!, home, timing],
        ...slidingLayers().map((layer): [Element, Keyframe[], KeyframeAnimationOptions] => [layer, chat, timing]),
      ])
      if (!isCurrent()) return
      clearTransition()
      if (!to) return
      coolDownUntil = Date.now() + COOL_DOWN_MS
      this.goHome()
    },
  }
}
