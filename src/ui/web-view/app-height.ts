import { selectElement, writeClass, writeStyle } from '../elements'
import { movePageBack, showField } from './field-in-sight'
import { isAndroid, isIos } from './platform'

/*
 * The page is as high as what the person sees of it: `--vemo-app-height`. Web views tell this in
 * different ways, and some tell it wrongly while they start or while the keyboard moves.
 */

/** The height without a keyboard. */
let fullAppHeight = 0
/** What the page has now; 0 when it simply fills the view. */
let appHeightPx = 0
/** Whether the system itself makes the view smaller for the keyboard; known once it was up. */
let keyboardResizesView: boolean | undefined
let chatWasNearBottom = true
let remeasuring: ReturnType<typeof setTimeout> | undefined
let scrolling: ReturnType<typeof setTimeout> | undefined

const windowHeight = (): number => Math.max(document.documentElement.clientHeight, window.innerHeight)

const isField = (target: EventTarget | null): boolean =>
  target instanceof Element && ['INPUT', 'TEXTAREA', 'SELECT'].includes(target.tagName)

export const isEditingField = (): boolean => isField(document.activeElement)

const composerHasFocus = (): boolean => document.activeElement?.id === 'input'

const trackChatKeyboard = (): void => {
  const visible = Math.min(window.innerHeight, window.visualViewport?.height ?? Number.POSITIVE_INFINITY)
  const open = composerHasFocus() && visible < fullAppHeight * 0.92
  writeClass(document.body, 'vemo-chat-keyboard-open', open)
  if (!open || !chatWasNearBottom) return
  clearTimeout(scrolling)
  scrolling = setTimeout(() => {
    const chat = selectElement('#chat')
    if (chat && composerHasFocus()) chat.scrollTop = chat.scrollHeight
  }, 90)
}

const fillView = (): void => {
  appHeightPx = 0
  writeStyle(document.documentElement, '--vemo-app-height', '')
}

const detectKeyboardResize = (): void => {
  const visible = window.visualViewport?.height
  if (keyboardResizesView !== undefined || !visible || !window.innerHeight || !isEditingField()) return
  if (visible > fullAppHeight * 0.99) return
  keyboardResizesView = Math.abs(window.innerHeight - visible) <= 8
  if (keyboardResizesView) fillView()
}

/** The highest the page can be. */
const heightLimit = (): number => {
  // iOS tells too little for a while after the keyboard has gone.
  if (isIos()) return Number.POSITIVE_INFINITY
  // A browser that is zoomed out shows more than its screen is high.
  return isAndroid() ? Math.min(windowHeight(), screen.height + 2) : windowHeight()
}

/** `force` measures the whole height even while a field has the focus. */
const updateAppHeight = (force = false): void => {
  trackChatKeyboard()
  detectKeyboardResize()
  const editing = isEditingField()
  // No keyboard makes a window higher: at a desk it was enlarged.
  if (keyboardResizesView === undefined && editing && windowHeight() > fullAppHeight) fillView()
  if (keyboardResizesView || (keyboardResizesView === undefined && editing)) return

  const view = window.visualViewport
  const unscaled = !isAndroid() || Math.abs((view?.scale || 1) - 1) <= 0.01
  const visible = unscaled ? (view?.height ?? 0) : 0
  const height = Math.max(windowHeight(), visible)
  if (!editing && height > fullAppHeight * 0.82) {
    fullAppHeight = isIos() ? Math.max(fullAppHeight, height) : height
  }

  const keyboardUp = editing && !force
  const tooHigh = !keyboardUp && fullAppHeight > heightLimit() + 2
  if (tooHigh) {
    fullAppHeight = heightLimit()
    clearTimeout(remeasuring)
    remeasuring = setTimeout(updateAppHeight, 350)
  }
  const target = Math.round((keyboardUp && visible) || fullAppHeight)
  if (target !== appHeightPx && target > 0) {
    appHeightPx = target
    writeStyle(document.documentElement, '--vemo-app-height', `${target}px`)
  }
  if (keyboardUp && target < fullAppHeight) showField()
}

export const closeChatKeyboard = (): void => {
  writeClass(document.body, 'vemo-chat-keyboard-open', false)
  updateAppHeight(true)
  // By then another field may have opened it again.
  setTimeout(() => updateAppHeight(!isEditingField()), 320)
}

export const startAppHeight = (): void => {
  fullAppHeight = windowHeight()
  const afterResize = () => requestAnimationFrame(() => updateAppHeight())
  window.visualViewport?.addEventListener('resize', afterResize)
  window.addEventListener('resize', afterResize)
  document.addEventListener('focusin', () => {
    if (composerHasFocus()) {
      const chat = selectElement('#chat')
      chatWasNearBottom = !chat || chat.scrollHeight - chat.scrollTop - chat.clientHeight <= 160
    }
    setTimeout(updateAppHeight, 30)
  })
  document.addEventListener('focusout', ({ relatedTarget }) => {
    // From field to field the keyboard stays.
    if (isField(relatedTarget)) return
    // Not before the tap that took the focus has reached its button, which moves with the page.
    setTimeout(() => isEditingField() || closeChatKeyboard())
    setTimeout(() => {
      if (isEditingField()) return
      movePageBack()
      updateAppHeight(true)
    }, 80)
  })
  window.addEventListener('orientationchange', () => {
    setTimeout(() => {
      fullAppHeight = windowHeight()
      appHeightPx = 0
      updateAppHeight(true)
    }, 120)
  })
  updateAppHeight(true)
}
