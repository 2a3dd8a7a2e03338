import type { ChatMessage } from '../types'

/** Shorter sentences ("好的。") may well be said twice. */
const LONG_ENOUGH = 6
const ENDS = '。！？!?…\n'
const OPENING = '“‘「『（(【《["`'
const CLOSING = '”’」』）)】》]"`'

/** "【状态栏】" and the lines below it, such as "地点：书房". */
const HEADING = '[*# ]*【[^】\\n]*】[* ]*\\n+'
const NAME = '[^【\\n：:，。！？…]{1,12}'
const LINE = `${NAME}[：:][^\\n]*`
const STATUS = new RegExp(`^${HEADING}(?:${LINE}(?:\\n+|$))+`)
const STATUS_SO_FAR = new RegExp(
  `^(?:[*# ]*(?:【[^】\\n]*(?:】[* ]*)?)?|${HEADING}(?:${LINE}\\n+)*(?:${NAME}|${LINE})?)$`,
)

/** "好感度：5" is not what "好感度：52" says. */
const wholeLines = (text: string): string => `${text.trim().replace(/ *\n */g, '\n')}\n\n`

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
 * What may still turn out to be said again is held back. Code stays as it is, and a status stays or goes as a whole.
 */
export const dropRepeatedSentences = (before: string) => {
  const parts = before.split('```')
  const said = parts.flatMap((part, at) => (at % 2 ? [] : sentencesOf(part).map(sentenceKey)))
  const active = said.some(Boolean)
  /** Until the first sentence has ended. */
  let lastSaid = sentencesOf(parts[parts.length - 1]!).pop()
  /** "啊好的" says "好的", too. */
  let anything = said.flatMap((one) => [0, 1, 2].map((skipped) => ({ one, skipped })))
  const begins = createCutter()
  let leadIn = ''
  let sentence = ''
  let key = ''
  /** What the sentence may still say again. */
  let repeats = anything
  const mayReturn = isStory(before)
  /** What was not said before. */
  let news = ''
  let backticks = 0
  let isCode = parts.length % 2 === 0
  let isLineStart = before.endsWith('\n')
  let status = ''
  let last = '\n'

  const release = (): string => {
    const held = leadIn + sentence
    leadIn = sentence = ''
    isLineStart = held ? held.endsWith('\n') : isLineStart
    return held
  }

  const endSentence = (): string => {
    const whole = repeats.filter(({ one, skipped }) => skipped + one.length === key.length)
    const isRepeated = (isLong(key) || sentence.trim() === lastSaid?.trim()) && whole.some(({ skipped }) => !skipped)
    const leadsIn = !isLong(key) && whole.some(({ one }) => one.length > 1)
    // Its line ends all the same.
    if (isRepeated) leadIn = isLineStart ? '' : /\n*$/.exec(sentence)![0]
    else if (leadsIn) leadIn += sentence
    else if (!isCode) news += key
    const fresh = isRepeated || leadsIn ? '' : release()
    sentence = key = ''
    if (mayReturn && isLong(news)) anything = []
    repeats = anything
    lastSaid = undefined
    return fresh
  }

  const takeSign = (sign: string): string => {
    last = sign
    const ended = begins(sign) && key ? endSentence() : ''
    backticks = sign === '`' ? backticks + 1 : 0
    if (backticks === 3) isCode = !isCode
    sentence += sign
    const letter = sentenceKey(sign)
    if (letter)
      repeats = repeats.filter(
        ({ one, skipped }) => key.length < skipped || one.startsWith(letter, key.length - skipped),
      )
    key += letter
    return ended + (repeats.length && !isCode && backticks < 3 ? '' : release())
  }

  const endStatus = (): string => {
    const whole = STATUS.exec(status)?.[0]
    const rest = status.slice(whole?.length)
    status = ''
    if (!whole) return takeSign(rest[0]!) + takeAll(rest.slice(1))
    if (wholeLines(before).includes(wholeLines(whole))) return takeAll(rest)
    const held = endSentence() + release()
    isLineStart = true
    return held + whole + takeAll(rest)
  }

  const take = (sign: string): string => {
    const held = status + sign
    const mayBeStatus = !isCode && (status || last === '\n') && STATUS_SO_FAR.test(held)
    if (!mayBeStatus && !status) return takeSign(sign)
    status = held
    return mayBeStatus ? '' : endStatus()
  }

  const takeAll = (text: string): string => [...text].map(take).join('')

  return {
    push: (piece: string): string => (active ? takeAll(piece) : piece),
    /** What is still held back when the text ends. */
    rest: (): string => {
      let held = ''
      while (status) held += endStatus()
      return (held + endSentence() + release()).trimEnd()
    },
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
