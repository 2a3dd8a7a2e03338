import { selectElement } from '#src/ui/elements'
import { shownHistory } from './message-list'
import { speakerName, wordsOf } from './message-row'

const TOLD_MS = 3000

/** Whoever hears the page has no other sign that a reply has come. */
export const tellReply = (messageId = ''): void => {
  // Not simply the newest: a line of what came of the reply may stand behind it.
  const reply = shownHistory().history.messages.find(({ id }) => id === messageId)
  if (!reply) return
  const place = selectElement('#chat-told')!
  const told = `${speakerName(reply.role)}：${wordsOf(reply).text}`
  place.textContent = told
  // It would be read once more by those who read on from there.
  setTimeout(() => {
    if (place.textContent === told) place.textContent = ''
  }, TOLD_MS)
}
