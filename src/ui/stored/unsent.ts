import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { phone } from '../phone'
import type { DraftPlace } from './drafts'

interface Words {
  text: string
  /** When they were written, or left their field. */
  at: number
}

interface Unsent {
  /** They stand in the field. */
  typed: Words
  /** They have left it, and are not stored yet. */
  sending: Words[]
}

interface Said {
  role: string
  content: string
  createdAt: number
}

const wordsOf = (value: unknown): Words => {
  const { text, at } = recordOf(value)
  return { text: textOf(text), at: numberOf(at) }
}

/** Words that are sent rather than saved: their field is empty at once, but they are kept until they are stored. */
export const unsentIn = (place: DraftPlace) => {
  const read = (): Unsent => {
    const { typed, sending } = recordOf(place.read())
    return { typed: wordsOf(typed), sending: listOf(sending).map(wordsOf) }
  }
  const keep = (unsent: Unsent) => place.keep((unsent.typed.text || unsent.sending.length) && unsent)
  const now = (text: string): Words => ({ text, at: phone().clock.now() })

  return {
    words: () => read().typed.text,
    keepWords(words: string) {
      const unsent = read()
      if (words !== unsent.typed.text) keep({ ...unsent, typed: now(words) })
    },
    isSending: () => read().sending.length > 0,
    isEmpty: () => place.read() === undefined,

    /** Answers what there is to do once the text is stored. */
    beginSending(text: string): () => void {
      const sent = now(text)
      keep({ typed: now(''), sending: [...read().sending, sent] })
      return () => {
        const { typed, sending } = read()
        keep({ typed, sending: sending.filter((one) => one.text !== text || one.at !== sent.at) })
      }
    },

    /**
     * Puts what was never stored back before the words in the field. The page may have ended between the save and the
     * word of it, so `stored` has to be looked through. False when all that had left the field is stored.
     */
    takeBack(stored: readonly Said[]): boolean {
      const { typed, sending } = read()
      const saidSince = (at: number) => stored.filter(({ role, createdAt }) => role === 'user' && createdAt >= at)
      const lost = sending.filter(({ text, at }) => !saidSince(at).some(({ content }) => content === text))
      // Phones write down seconds later what a page stores: these may be the first words of what was sent then.
      const isSent = saidSince(typed.at).some(({ content }) => content.startsWith(typed.text.trim()))
      const words = [...lost.map(({ text }) => text), isSent ? '' : typed.text].filter(Boolean).join('\n')
      keep({ typed: { ...typed, text: words }, sending: [] })
      return lost.length > 0 || !sending.length
    },
  }
}
