import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { phone } from '../phone'
import type { DraftPlace } from './drafts'

interface Unsent {
  words: string
  /** They have left their field, and are not stored yet. */
  sending: { text: string; at: number }[]
}

interface Said {
  role: string
  content: string
  createdAt: number
}

/** Words that are sent rather than saved: their field is empty at once, but they are kept until they are stored. */
export const unsentIn = (place: DraftPlace) => {
  const read = (): Unsent => {
    const { words, sending } = recordOf(place.read())
    const lines = listOf(sending).map(recordOf)
    return { words: textOf(words), sending: lines.map(({ text, at }) => ({ text: textOf(text), at: numberOf(at) })) }
  }
  const keep = (unsent: Unsent) => place.keep((unsent.words || unsent.sending.length) && unsent)

  return {
    words: () => read().words,
    keepWords: (words: string) => keep({ ...read(), words }),
    isSending: () => read().sending.length > 0,

    /** Answers what there is to do once the text is stored. */
    beginSending(text: string): () => void {
      const at = phone().clock.now()
      keep({ words: '', sending: [...read().sending, { text, at }] })
      return () => {
        const { words, sending } = read()
        keep({ words, sending: sending.filter((one) => one.text !== text || one.at !== at) })
      }
    },

    /**
     * Puts what was never stored back before the words in the field; false when there was nothing. The page may have
     * ended between the save and the word of it, so `stored` has to be looked through.
     */
    takeBack(stored: readonly Said[]): boolean {
      const { words, sending } = read()
      const isStored = ({ text, at }: Unsent['sending'][number]) =>
        stored.some(({ role, content, createdAt }) => role === 'user' && createdAt >= at && content === text)
      const lost = sending.filter((one) => !isStored(one))
      keep({ words: [...lost.map(({ text }) => text), words].filter(Boolean).join('\n'), sending: [] })
      return lost.length > 0
    },
  }
}
