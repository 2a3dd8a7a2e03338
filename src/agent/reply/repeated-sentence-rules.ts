import type { ChatMessage } from '../types'

/** Shorter sentences ("好的。") may well be said twice. */
const LONG_ENOUGH = 6
const PARTS = /^[”’」』）)]+|[。！？!?…\n]+[”’」』"'）)]*|[^。！？!?…\n]+/g
const CLOSING = /^[”’」』）)]+$/
const OPEN = /[“‘「『（(][^”’」』）)]*$/
const END = /^[。！？!?…\n]/
const REST_OF_END = /^[。！？!?…\n”’」』"'）)]+/

/** The sentence without blanks, punctuation and symbols. */
const sentenceKey = (text: string): string => text.replace(/[\s\p{P}\p{S}]/gu, '')

const characters = (text: string): number => [...text].length

const isLong = (key: string): boolean => characters(key) >= LONG_ENOUGH

/**
 * Models repeat themselves after a tool call: of what comes next, longer sentences that were said before are left out,
 * and a "好的。" that leads in to one. A song, or a promise made three times in one go, may repeat itself.
 * What may still turn out to be said again is held back.
 */
export const dropRepeatedSentences = (before: string) => {
  const said = before.split(/[。！？!?…\n]+/).map(sentenceKey)
  let active = said.some(isLong) && !before.includes('```')
  /** "啊好的" says "好的", too. */
  const anything = said.flatMap((one) => [0, 1, 2].map((skipped) => ({ one, skipped })))
  let leadIn = ''
  let sentence = ''
  let key = ''
  /** What the sentence may still say again. */
  let repeats = anything
  let isNew = false
  let wasDropped = false

  const begin = (): void => {
    sentence = key = ''
    repeats = anything
  }

  const release = (): string => {
    const held = leadIn + sentence
    leadIn = ''
    begin()
    wasDropped = false
    return held
  }

  const endSentence = (): string => {
    const whole = repeats.filter(({ one, skipped }) => skipped + one.length === key.length)
    const isRepeated = isLong(key) && whole.some(({ skipped }) => !skipped)
    const leadsIn = !isLong(key) && whole.some(({ one }) => characters(one) > 1)
    if (!isRepeated && !leadsIn) return release()
    // A quotation that goes on needs its beginning.
    leadIn = !isRepeated ? leadIn + sentence : OPEN.test(sentence) ? sentence : ''
    begin()
    wasDropped = isRepeated
    return ''
  }

  /** What closes behind a sentence goes where that went. */
  const close = (part: string): string => {
    if (wasDropped) leadIn = ''
    else if (leadIn) leadIn += part
    else return part
    return ''
  }

  const take = (part: string): string => {
    active &&= !(sentence + part).includes('```')
    if (!active) return release() + part
    if (isNew) {
      isNew = !END.test(part)
      return part
    }
    if (!sentence && CLOSING.test(part)) return close(part)
    sentence += wasDropped && !sentence ? part.replace(REST_OF_END, '') : part
    const from = key.length
    key += sentenceKey(part)
    if (key && END.test(part)) return endSentence()
    repeats = repeats.filter(({ one, skipped }) =>
      one.startsWith(key.slice(Math.max(from, skipped)), Math.max(from - skipped, 0)),
    )
    isNew = !repeats.length
    return isNew ? release() : ''
  }

  return {
    push: (piece: string): string => (active ? (piece.match(PARTS) ?? []).map(take).join('') : piece),
    /** What is still held back when the text ends. */
    rest: (): string => endSentence() + release(),
  }
}

type Reply = Pick<ChatMessage, 'role' | 'content' | 'createdAt' | 'event' | 'transfer' | 'image'>

/** The role said the same thing twice in a row. */
export const isDuplicateReply = (previous?: Reply, reply?: Reply, windowMs = 600_000): boolean => {
  if (previous?.role !== 'assistant' || reply?.role !== 'assistant') return false
  if (previous.event || reply.event || reply.transfer || reply.image) return false
  if (Math.abs(reply.createdAt - previous.createdAt) > windowMs) return false
  const key = sentenceKey(reply.content)
  return characters(key) >= LONG_ENOUGH && key === sentenceKey(previous.content)
}
