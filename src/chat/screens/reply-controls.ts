import { selectElement, writeClass } from '#src/ui/elements'
import { shownReply, stopReply } from './chat-state'
import { refreshMissingReply } from './missing-reply'

const STARTERS = '#send, #continue-chip-btn, #missing-reply-retry, #interaction-chips button'
/** Whoever taps twice to send does not mean to stop. */
const DOUBLE_TAP_MS = 1000

/** What can be pressed in the chat that is shown now: while a reply is written there, it can only be stopped. */
export const refreshReplyControls = (): void => {
  const reply = shownReply()
  for (const control of document.querySelectorAll<HTMLButtonElement>(STARTERS)) control.disabled = !!reply
  writeClass(selectElement('#composer')!, 'answering', !!reply)
  const wait = reply ? reply.beganAt + DOUBLE_TAP_MS - Date.now() : 0
  if (wait > 0) setTimeout(refreshReplyControls, wait)
  selectElement<HTMLButtonElement>('#stop')!.disabled = !reply || wait > 0 || reply.stopping.signal.aborted
  refreshMissingReply()
}

export const stopShownReply = (): void => {
  stopReply(shownReply())
  refreshReplyControls()
}
