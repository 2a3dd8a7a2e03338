import { followRole } from '#src/ui/controls/follow-role'
import { isEnter } from '#src/ui/controls/keys'
import { selectElement, writeClass, writeStyle } from '#src/ui/elements'
import { afterReady } from '#src/ui/ready'
import { isNativeApp } from '#src/ui/web-view/platform'
import { stopShownReply } from '../reply-controls'
import { goOnTyping, inputElement } from './input'
import { sendMessage } from './send-message'
import { fillBox, keepWords } from './unsent'

const LOW_THEMES = ['minimal', 'chatblue']

/** The card of the phone apps ends at five lines by its own style. */
const tallestInput = (): number => {
  if (isNativeApp()) return Infinity
  return LOW_THEMES.includes(document.body.dataset.theme ?? '') ? 96 : 132
}

/** The text box grows with its text, up to a limit; from there it scrolls. */
const autosizeInput = (): void => {
  const input = inputElement()
  input.style.height = ''
  // A hidden box has no height to measure, and keeps that of one line.
  if (input.scrollHeight) writeStyle(input, 'height', `${Math.min(input.scrollHeight, tallestInput())}px`)
  for (const part of ['#send', '#composer > .line']) writeClass(selectElement(part)!, 'has-text', !!input.value.trim())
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

/** Words that came while the chat was hidden could not be measured, and on a turned phone they break anew. */
const followComposerSize = (input: HTMLTextAreaElement): void => {
  let width = 0
  new ResizeObserver(([size]) => {
    if (size!.contentRect.width !== width && input.value) requestAnimationFrame(autosizeInput)
    width = size!.contentRect.width
    scheduleComposerClearance()
  }).observe(selectElement('#composer')!)
}

export const startComposer = (): void => {
  const input = inputElement()
  input.addEventListener('input', autosizeInput)
  input.addEventListener('keydown', (event) => {
    if (!isEnter(event) || isNativeApp()) return
    event.preventDefault()
    // Held a moment too long, the Enter that has opened the chat would send what waits in the field.
    if (event.repeat) return
    void sendMessage()
    // Sending puts a phone's keyboard away.
    goOnTyping()
  })
  afterReady(() => {
    followRole(fillBox)
    input.addEventListener('input', keepWords)
  })
  selectElement('#send')!.addEventListener('click', () => sendMessage())
  selectElement('#stop')!.addEventListener('click', () => {
    stopShownReply()
    goOnTyping()
  })
  window.addEventListener('resize', scheduleComposerClearance)
  if ('ResizeObserver' in window) followComposerSize(input)
  scheduleComposerClearance()
}
