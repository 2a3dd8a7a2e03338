import { isEnter } from '../../../ui/controls/keys'
import { selectElement, writeClass, writeStyle } from '../../../ui/elements'
import { isNativeApp } from '../../../ui/web-view/platform'
import { sendMessage } from './send-message'

const LOW_THEMES = ['minimal', 'chatblue']

/** The text box grows with its text, up to a limit; from there it scrolls. */
export const autosizeInput = (): void => {
  const input = selectElement<HTMLTextAreaElement>('#input')!
  const limit = LOW_THEMES.includes(document.body.dataset.theme ?? '') ? 96 : 132
  input.style.height = ''
  writeStyle(input, 'height', `${Math.min(input.scrollHeight, limit)}px`)
  writeClass(selectElement('#send')!, 'has-text', !!input.value.trim())
}

let clearing = 0

/** The last bubble and its buttons never lie under the composer. */
export const scheduleComposerClearance = (): void => {
  if (clearing) return
  clearing = requestAnimationFrame(() => {
    clearing = 0
    const height = selectElement('#composer')!.getBoundingClientRect().height
    writeStyle(selectElement('#chat')!, '--chat-composer-clearance', `${Math.max(96, Math.ceil(height) + 12)}px`)
  })
}

export const startComposer = (): void => {
  const input = selectElement<HTMLTextAreaElement>('#input')!
  input.addEventListener('input', autosizeInput)
  input.addEventListener('keydown', (event) => {
    if (!isEnter(event) || isNativeApp()) return
    event.preventDefault()
    void sendMessage()
    // Sending puts a phone's keyboard away; at a desk one goes on typing.
    if (matchMedia('(pointer: fine)').matches) input.focus()
  })
  selectElement('#send')!.addEventListener('click', () => sendMessage())
  window.addEventListener('resize', scheduleComposerClearance)
  if ('ResizeObserver' in window) new ResizeObserver(scheduleComposerClearance).observe(selectElement('#composer')!)
  scheduleComposerClearance()
}
