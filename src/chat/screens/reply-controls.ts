import { selectElement, writeClass } from '#src/ui/elements'
import { shownReplies, stopReply } from './chat-state'
import { refreshMissingReply } from './missing-reply'

const STARTERS = '#continue-chip-btn, #missing-reply-retry, #interaction-chips button'
/** Whoever taps twice to send does not mean to stop, nor means the next reply with the second tap on 停止. */
const DOUBLE_TAP_MS = 1000
let stoppedAt = 0

/** What can be pressed in the chat that is shown now: while a reply is written there, it can be stopped or more be said. */
export const refreshReplyControls = (): void => {
  const replies = shownReplies()
  const [reply] = replies
  for (const control of document.querySelectorAll<HTMLButtonElement>(STARTERS)) control.disabled = !!reply
  writeClass(selectElement('#composer')!, 'answering', !!reply)
  const wait = reply ? Math.max(replies.at(-1)!.beganAt, stoppedAt) + DOUBLE_TAP_MS - Date.now() : 0
  if (wait > 0) setTimeout(refreshReplyControls, wait)
  selectElement<HTMLButtonElement>('#stop')!.disabled = !reply || wait > 0 || reply.stopping.signal.aborted
  refreshMissingReply()
}

export const stopShownReply = (): void => {
  const [reply, ...waiting] = shownReplies()
  stopReply(reply)
  // Before its first word, nobody can tell it from those that wait behind it.
  if (reply?.givesWay) waiting.forEach(stopReply)
  stoppedAt = Date.now()
  refreshReplyControls()
}
