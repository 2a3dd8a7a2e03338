import { bareText } from '#src/runtime/basics/text-rules'
import type { TokenUsage } from '../types'

/** "中文：", "译文（意译）:", "**中文：**" and the like. Behind a plain one an asterisk belongs to the translation. */
export const TRANSLATION_LABEL =
  /(\*{0,2})(?:中文(?:翻译|译文)?|译文|Chinese translation) *(?:[（(][^（()）\n]{0,12}[)）] *)?(?:\1[：:]|[：:]\1?) */i

/** What a role writes for the app, such as "[[set_bg:G2]]": neither shown nor spoken nor translated. */
export const APP_MARKER = /\[\[[a-z_ ]+(?:[:：][^\]]*)?\]\]/gi

/** What is neither English nor Chinese: code, addresses, tags (but no "<3"), Markdown signs. */
const NOT_LANGUAGE = /```[\s\S]*?```|`[^`\n]*`|https?:\/\/\S+|<(?!3)[^<>\n]*>|[_*#>|~-]+/gi

const languageOf = (text: string): string => text.replace(APP_MARKER, ' ').replace(NOT_LANGUAGE, ' ')

const countLetters = (text: string): { latin: number; chinese: number; latinFirst: boolean } => {
  const letters = languageOf(text).replace(/[^A-Za-z\u3400-\u9fff]/g, '')
  const latin = letters.replace(/[^A-Za-z]/g, '').length
  return { latin, chinese: letters.length - latin, latinFirst: /^[A-Za-z]/.test(letters) }
}

/** Nobody translates "hhhhh", "emmm" or "Zzz". */
const hasWord = (text: string): boolean =>
  (languageOf(text).match(/[a-z]+/gi) ?? []).some((word) => /[aeiouy]/i.test(word) && !/(.)\1\1/i.test(word))

/** Behind or below the English stands Chinese, and not as a name: "Come here, 小满." */
const CHINESE_BEHIND = /[a-z](?![,， ]*[\u3400-\u9fff])[^a-z]*[\u3400-\u9fff][^a-z]*$/i

/** "Come here.（过来。）": each line with English brings as much Chinese as it takes to say the same. */
const isBilingual = (text: string): boolean =>
  languageOf(text)
    .trim()
    .split(/\n+(?=.*[a-z])/i)
    .every((lines) => {
      const { latin, chinese } = countLetters(lines)
      return latin < 6 * chinese && CHINESE_BEHIND.test(lines)
    })

/** The reply needs a Chinese translation. */
export const looksEnglish = (text: string): boolean => {
  if (TRANSLATION_LABEL.test(text)) return false
  const { latin, chinese, latinFirst } = countLetters(text)
  if (!chinese) return latin >= 2 && hasWord(text)
  return latinFirst && latin >= 8 && latin > 3 * chinese && !isBilingual(text)
}

/** In "今日は何をしていたの？" Chinese characters are Japanese, and in "唔好喊啦，有我喺度。" Cantonese. */
const isOtherTongue = (text: string): boolean =>
  /^[^，]*[\u3041-\u30fa][^，]*$|[嘅咗喺佢哋冇嘢睇咁啲嚟]|唔[\u3400-\u9fff]/.test(text)

/** "（握紧你的手）You should hate me." begins with what the role does. */
const STAGE_DIRECTIONS = /^(?:(?:（[^（）]*）|\([^()]*\)|\*[^*]+\*)\s*)+(?=[^\u3400-\u9fff]*[A-Za-z])/

/** "Good night.（中文：晚安。）", but not where it goes on behind them and ends with（笑）. */
const IN_BRACKETS = /[（(](\**(?:中文|译文)[^）):：]*[：:](?:(?![）)][^）)]*[（(])[\s\S])*)[）)]$/

/** Sentences and their translation, twice, as round a tool call. A word to learn has no full stop. */
const TRANSLATED_TWICE =
  /^([^\u3400-\u9fff]*[^\w\s\u3400-\u9fff]\s*\n)(中文：[\s\S]*?\n)(?=\S)([^\u3400-\u9fff]*[^\w\s\u3400-\u9fff]\s*\n)中文：/

/** The text before the first label, and what follows it. A lesson has several, or one in brackets. */
const splitAtLabel = (text: string): { before: string; after: string } => {
  const bare = text.replace(IN_BRACKETS, '$1').replace(TRANSLATED_TWICE, '$1$3$2')
  const label = TRANSLATION_LABEL.exec(bare)
  const before = bare.slice(0, label?.index).trim()
  const after = label ? bare.slice(label.index + label[0].length).trim() : ''
  return /[^（(]$/.test(before) && !TRANSLATION_LABEL.test(after) ? { before, after } : { before: text, after: '' }
}

/** "日文：会いたい" above "中文：我想你": both are the reply. */
const MARKS = '[^\\w\u3400-\u9fff\\n]*'
const IN_LIST = new RegExp(`^${MARKS}(?:[英日韩韓法德俄粤粵]|日本|西班牙)[文语語]\\**[：:].*\\n+${MARKS}中文`, 'm')

/** "小满, good night." begins with whom it speaks to. */
const ADDRESSED = /^["“（(*]?[\u3400-\u9fff]{1,4}[,，!！~] */

/** Behind a tool call the role speaks on, though its first words were translated. */
const LAST_FOREIGN_LINES = /\n *([^\n\u3400-\u9fff]*[a-z][^\u3400-\u9fff]*)$/i

/** A reply and the Chinese translation below it. A Chinese one may speak of "中文：" anywhere, as in a lesson. */
export const splitTranslation = (reply: string): { primary: string; translation: string } => {
  const text = stripMisplacedTranslation(reply)
  const { before, after } = splitAtLabel(text)
  const { latinFirst, chinese } = countLetters(before.replace(STAGE_DIRECTIONS, '').replace(ADDRESSED, ''))
  const isForeign = latinFirst || !chinese || isOtherTongue(before)
  if (!isForeign || countLetters(after).chinese < 2 || IN_LIST.test(text)) return { primary: text, translation: '' }
  const foreign = LAST_FOREIGN_LINES.exec(after)?.[1] ?? ''
  // A status or a song may stand untranslated in both.
  const more = bareText(before).includes(bareText(foreign)) ? '' : foreign
  return { primary: `${before}\n${more}`.trim(), translation: after.slice(0, after.length - more.length).trim() }
}

const looksChinese = (text: string): boolean => {
  const { latin, chinese } = countLetters(text)
  return chinese >= 2 && chinese * 2 >= latin
}

/** Without these "很开心" and "非常开心" are one. */
const SMALL_WORDS = /非常|十分|特别|真的?|[很太好的了呢啊呀吧哦嘛]/g
const coreOf = (text: string): string => bareText(text).replace(SMALL_WORDS, '')

/**
 * A Chinese reply sometimes carries a "translation" that says it again, perhaps without its first gesture. One that
 * says anything else may be asked for: "我会一直陪住你。中文：我会一直陪着你。"
 */
export const stripMisplacedTranslation = (reply: string): string => {
  const text = reply.trim()
  const { before, after } = splitAtLabel(text)
  const again = looksChinese(before) && looksChinese(after) && coreOf(after)
  return again && coreOf(before).endsWith(again) ? before : text
}

/** The bare translation out of an answer that may be fenced, labelled or quoted as a whole. */
export const cleanTranslation = (answer: string, original = ''): string => {
  const text = answer
    .trim()
    .replace(/^```(?:markdown|md|text)?((?:(?!```)[\s\S])*)```$/i, '$1')
    .trim()
  const label = TRANSLATION_LABEL.exec(text)
  const bare = (label && label.index < 12 ? text.slice(label.index + label[0].length) : text).trim()
  return /^[“"]/.test(original) ? bare : bare.replace(/^[“"]([^“”"]*)[”"]$/, '$1').trim()
}

export const hasChinese = (text: string): boolean => /[\u3400-\u9fff]/.test(text)

const sum = (one?: number, other?: number): number => (one || 0) + (other || 0)

export const addTranslationUsage = (usage: TokenUsage | null, translation: TokenUsage | null): TokenUsage | null => {
  if (!translation) return usage
  return {
    tin: sum(usage?.tin, translation.tin),
    tout: sum(usage?.tout, translation.tout),
    cacheRead: sum(usage?.cacheRead, translation.cacheRead),
    cacheWrite: sum(usage?.cacheWrite, translation.cacheWrite),
    ...((usage?.estimated || translation.estimated) && { estimated: true }),
    translationFallback: true,
  }
}
