import { selectElement } from '#src/ui/elements'
import { shownHistory } from './message-list'
import { speakerName, wordsOf } from './message-row'

const TOLD_MS = 3000

/** Whoever hears the page has no other sign that a reply has come. */
export const tellReply = (): void => {
  const newest = shownHistory().history.messages.at(-1)
  if (newest?.role !== 'assistant' || newest.event) return
  const place = selectElement('#chat-told')!
  const told = `${speakerName(newest.role)}：${wordsOf(newest).text}`
  place.textContent = told
  // It would be read once more by those who read on from there.
  setTimeout(() => place.textContent === told && place.replaceChildren(), TOLD_MS)
}
