import { APP_MARKER, TRANSLATION_LABEL } from '#src/agent/reply/translation-rules'
import { bareText, cutText } from '#src/runtime/basics/text-rules'
import type { DialogueLanguage } from '../types'

const CJK = /[\u3400-\u9fff]/

interface TranslationStart {
  index: number
  length: number
}

const findMarker = (text: string): TranslationStart | null => {
  const marker = TRANSLATION_LABEL.exec(text)
  return marker && { index: marker.index, length: marker[0].length }
}

/** At "中文：" and the like; without such a marker, where Chinese follows Latin letters. */
const findTranslationStart = (text: string): TranslationStart | null => {
  const index = text.search(CJK)
  return findMarker(text) ?? (index > 0 && /[A-Za-z]/.test(text.slice(0, index)) ? { index, length: 0 } : null)
}

const splitAt = (text: string, start: TranslationStart | null) => ({
  primary: text.slice(0, start?.index).trim(),
  translation: start ? text.slice(start.index + start.length).trim() : '',
})

const splitPrimaryTranslation = (text: string) => splitAt(text, findTranslationStart(text))

/** For a text that may be Chinese itself: "OK，我马上来。" has no translation. */
export const splitAtMarker = (text: string) => splitAt(text, findMarker(text))

const skipCode = (text: string): string => text.replace(/```[\s\S]*?```/g, '，代码部分略过，')

/** Signs of layout. A minus, and what stands between two digits, belongs to the number. */
const LAYOUT = /((?:\d[~*>]|-)(?=\d))|[*`#_~>|-]/g

/** Phones read their names aloud: 晚安，飞吻. The 1 of a keycap and the signs ©, ® and ™ are words. */
const EMOJIS = /(?:(?![©®™])\p{Extended_Pictographic}|[\u{1f1e6}-\u{1f1ff}\u{1f3fb}-\u{1f3ff}]|\u200d|\ufe0f|\u20e3)+/gu

/** A text as a voice reads it; empty when it holds no words. */
export const cleanForSpeech = (text: string): string => {
  const spoken = skipCode(text)
    .replace(APP_MARKER, '')
    .replace(LAYOUT, '$1')
    .replace(EMOJIS, ' ')
    .replace(/https?:\/\/\S+/g, '一个链接')
  return bareText(spoken) && spoken.trim()
}

/** What is spoken of a text; empty when nothing is. */
export const speechTextFor = (written: string, language: DialogueLanguage): string => {
  const text = skipCode(written)
  const { primary, translation } = language === 'en' ? splitPrimaryTranslation(text) : splitAtMarker(text)
  if (language === 'zh' && translation) return cleanForSpeech(translation)
  const spoken = cleanForSpeech(primary || (language === 'en' ? text : translation || text))
  return (language === 'en' ? spoken.split(CJK, 1)[0]! : spoken).trim()
}

/** What a sentence says before a translation marker; null when it has none. */
export const beforeMarker = (sentence: string): string | null => {
  const text = skipCode(sentence)
  const marker = findMarker(text)
  return marker && text.slice(0, marker.index)
}

export const speechLang = (language: DialogueLanguage): string => (language === 'en' ? 'en-US' : 'zh-CN')

/** What a finished reply says beyond the text that was streamed. */
export const unstreamedTail = (streamed: string, reply: string): string =>
  reply.startsWith(streamed) ? reply.slice(streamed.length) : ''

const CLOSING: Record<string, string> = { '（': '）', '(': ')' }

/** Drops what stands in parentheses, also when they open in one chunk and close in another. */
export const createParenStripper = () => {
  const expected: string[] = []
  let held = ''
  const isSpoken = (sign: string): boolean => {
    const closing = CLOSING[sign]
    if (closing) expected.push(closing)
    if (!expected.length) return true
    held += sign
    if (sign === expected[expected.length - 1]) expected.pop()
    if (!expected.length) held = ''
    return false
  }
  return {
    pass: (chunk: string): string => chunk.split('').filter(isSpoken).join(''),
    /** Behind a parenthesis that never closed, as in ":(", the role has gone on speaking. */
    rest: () => held,
  }
}

/** Long enough for any marker, which may come in two chunks. */
const TRANSLATION_HOLDBACK = 36

/** Behind a tool call the role speaks on, though its first words were translated: 我会记住的。I've saved it. */
const ENGLISH_AGAIN = /[。！？…”」*\n]\s*(["(*]*[A-Z][^\u3400-\u9fff\uff01-\uff5e]{6,}[.!?~\p{Extended_Pictographic}])/u

/** Lets a streamed text through up to its translation, and again where English goes on behind it. */
export const createEnglishCut = ({ mayGoOn = false } = {}) => {
  let held = ''
  let found = false
  const pass = (chunk: string): string => {
    const text = held + chunk
    if (found) {
      const [, again] = (mayGoOn && ENGLISH_AGAIN.exec(text)) || []
      found = !again
      held = again ? '' : text
      return again ? pass(again) : ''
    }
    const start = findTranslationStart(text)
    const end = start ? start.index : Math.max(0, text.length - TRANSLATION_HOLDBACK)
    found = start !== null
    held = text.slice(end)
    return text.slice(0, end)
  }
  return {
    found: () => found,
    pass,
    /** What is still held back when the text ends. */
    rest: () => (found ? '' : held),
  }
}

/**
 * Code, links, markers and numbers are spoken as a whole or not at all. A link ends with a Chinese sentence, too,
 * and a point at the end may be followed by the rest of its number.
 */
const UNCUT = /```[\s\S]*?(?:```|$)|https?:\/\/[^\s。！？；]+|\[\[[^\]]*(?:\]\]|$)|\d+(?:[.,]\d+|\.$)*/g
const HIDDEN = '\ue000'
const SENTENCE = /[^。！？.!?；;\r\n]*[。！？.!?；;\r\n]+/y
const LONGEST_RUN = 90

/** Where a long run without a full stop is cut: after a comma if there is a late one, and before what stays whole. */
const endOfRun = (run: string): number => {
  let end = Math.max(run.lastIndexOf('，', 72), run.lastIndexOf(',', 72), 60) + 1
  while (end > 0 && run[end] === HIDDEN && run[end - 1] === HIDDEN) end -= 1
  return cutText(run, end).length
}

/** The complete sentences at the start of a streamed text, and what has to wait for more. */
export const cutSentences = (text: string): { sentences: string[]; rest: string } => {
  const plain = text.replace(UNCUT, (whole) => HIDDEN.repeat(whole.length))
  const ends = [0]
  SENTENCE.lastIndex = 0
  while (SENTENCE.test(plain)) ends.push(SENTENCE.lastIndex)
  const last = ends[ends.length - 1]!
  if (plain.length - last > LONGEST_RUN) ends.push(last + endOfRun(plain.slice(last)))
  const pieces = ends.map((start, at) => text.slice(start, ends[at + 1]))
  const rest = pieces.pop()!
  return { sentences: pieces.filter((piece) => piece.trim()), rest }
}
