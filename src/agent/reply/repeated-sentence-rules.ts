import type { ChatMessage } from '../types'

/** Shorter sentences ("好的。") may well be said twice. */
const LONG_ENOUGH = 6
const ENDS = '。！？!?…\n'
const OPENING = '“‘「『（(【《["`'
const CLOSING = '”’」』）)】》]"`'

/** A status has several: 【状态栏】, "好感度：52". One that stays the same must not go from among the others. */
const STATUS_LINE = /^[*# ]*(?:【|[^\n\d：:，。！？…]{1,12}[：:])/

/** The text without blanks, punctuation and symbols. */
const sentenceKey = (text: string): string => text.replace(/[\s\p{P}\p{S}]/gu, '')

/** Four letters say as much as one Chinese character. */
const isLong = (key: string): boolean => [...key.replace(/[a-z]{4}/gi, '字')].length >= LONG_ENOUGH

/** A story has paragraphs, and somebody speaks in it: “坐。” Chats have paragraphs, too, and quote “周五交房租”. */
const isStory = (text: string): boolean => /\n\s*\n/.test(text) && /[。！？…～，!?.,—][”」』"]/.test(text)

/** Tells of each sign whether a sentence begins with it. What stands in brackets, quotation marks or asterisks is whole. */
const createCutter = () => {
  const open: string[] = []
  /** As many asterisks close as have opened. */
  let stars = 0
  let opensStars = false
  let last = ''
  let hasEnded = false

  return (sign: string): boolean => {
    const isLineStart = last === '\n' && sign !== '\n'
    const begins = hasEnded && !open.length && !stars && (isLineStart || !ENDS.includes(sign))
    last = sign
    opensStars = sign === '*' && (opensStars || !stars)
    if (sign === '*') stars += opensStars ? 1 : -1
    const closed = CLOSING.includes(sign) ? open.lastIndexOf(sign) : -1
    if (closed >= 0) open.splice(closed)
    else if (OPENING.includes(sign)) open.push(CLOSING[OPENING.indexOf(sign)]!)
    // What closes behind a sentence belongs to it.
    if (closed < 0 && (sign !== '*' || opensStars)) hasEnded = ENDS.includes(sign)
    return begins
  }
}

const sentencesOf = (text: string): string[] => {
  const begins = createCutter()
  const sentences = ['']
  for (const sign of text) {
    if (begins(sign)) sentences.push('')
    sentences[sentences.length - 1] += sign
  }
  return sentences
}

/**
 * Models repeat themselves after a tool call: of what comes next, longer sentences that were said before are left out,
 * and a "好的。" that leads in to one. A short one goes if it only says the last again, word for word. A song, or a
 * promise made three times in one go, may repeat itself, and behind a new sentence a story may return to an old one.
 * What may still turn out to be said again is held back. Code and the lines of a status stay as they are.
 */
export const dropRepeatedSentences = (before: string) => {
  const parts = before.split('```')
  let said = parts.flatMap((part, at) => (at % 2 ? [] : sentencesOf(part).map(sentenceKey))).filter(Boolean)
  const active = said.length > 0
  /** Until the first sentence has ended. */
  let lastSaid = sentencesOf(parts[parts.length - 1]!).pop()
  const begins = createCutter()
  const mayReturn = isStory(before)
  const hasStatus = before.split('\n').filter((line) => STATUS_LINE.test(line)).length > 1
  let news = ''
  let leadIn = ''
  let sentence = ''
  let key = ''
  /** It says something else, and comes as it is written. */
  let isNew = false
  let backticks = 0
  let isCode = parts.length % 2 === 0
  let isLineStart = before.endsWith('\n')

  const release = (): string => {
    const held = leadIn + sentence
    leadIn = sentence = ''
    isLineStart = held ? held.endsWith('\n') : isLineStart
    return held
  }

  /** "啊好的" says "好的", too. */
  const leadsIn = () => said.some((one) => one.length > 1 && key.endsWith(one) && key.length - one.length <= 2)

  const endSentence = (): string => {
    const isSaid = !isNew && said.includes(key)
    const isRepeated =
      isSaid && (isLong(key) ? !(hasStatus && STATUS_LINE.test(sentence.trim())) : sentence.trim() === lastSaid?.trim())
    const isHeld = !isNew && !isRepeated && !isLong(key) && leadsIn()
    // Its line ends all the same.
    if (isRepeated) leadIn = isLineStart ? '' : /\n*$/.exec(sentence)![0]
    else if (isHeld) leadIn += sentence
    else if (!isCode) news += key
    const fresh = isRepeated || isHeld ? '' : release()
    sentence = key = ''
    isNew = false
    if (mayReturn && isLong(news)) said = []
    lastSaid = undefined
    return fresh
  }

  const take = (sign: string): string => {
    const ended = begins(sign) && key ? endSentence() : ''
    backticks = sign === '`' ? backticks + 1 : 0
    if (backticks === 3) isCode = !isCode
    sentence += sign
    key += sentenceKey(sign)
    const passes = isCode || backticks === 3 || !said.length
    isNew ||= key !== '' && (passes || (isLong(key) && !said.some((one) => one.startsWith(key))))
    return ended + (isNew || passes ? release() : '')
  }

  return {
    push: (piece: string): string => (active ? [...piece].map(take).join('') : piece),
    /** What is still held back when the text ends. */
    rest: (): string => (endSentence() + release()).trimEnd(),
  }
}

type Reply = Pick<ChatMessage, 'role' | 'content' | 'createdAt' | 'event' | 'transfer' | 'image'>

/** The role said the same thing twice in a row. */
export const isDuplicateReply = (previous?: Reply, reply?: Reply, windowMs = 600_000): boolean => {
  if (previous?.role !== 'assistant' || reply?.role !== 'assistant') return false
  if (previous.event || reply.event || reply.transfer || reply.image) return false
  if (Math.abs(reply.createdAt - previous.createdAt) > windowMs) return false
  const key = sentenceKey(reply.content)
  return isLong(key) && key === sentenceKey(previous.content)
}
