const FLAG_LETTERS = /^(?:\ud83c[\udde6-\uddff])+$/

/** Whether a cut here would part a flag: its two letters stand side by side, after other flags perhaps. */
const partsFlag = (text: string, at: number): boolean => {
  let letters = 0
  while (FLAG_LETTERS.test(text.slice(at - 2 * letters - 2, at - 2 * letters))) letters += 1
  return letters % 2 === 1 && FLAG_LETTERS.test(text.slice(at, at + 2))
}

const partsEmoji = (text: string, at: number): boolean =>
  /^(?:[\udc00-\udfff]|\u200d|\ufe0f|\u20e3|\ud83c[\udffb-\udfff])/.test(text.slice(at, at + 2)) ||
  text[at - 1] === '\u200d' ||
  partsFlag(text, at)

/** At most so many characters from the start; an emoji at the edge goes whole, never in halves. */
export const cutText = (text: string, max: number): string => {
  if (text.length <= max) return text
  let end = max
  while (end > 0 && partsEmoji(text, end)) end -= 1
  return text.slice(0, end)
}

/** White space runs become one blank. */
export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** A typed address, ready for a path to be added. */
export const bareAddress = (typed = ''): string => typed.trim().replace(/\/+$/, '')

/** For telling whether two texts say the same: lower case, without blanks, punctuation and symbols. */
export const bareText = (text: string): string => text.toLowerCase().replace(/[\s\p{P}\p{S}]/gu, '')

/** A number that is always the same for a text: for colours and the like. */
export const textHash = (text: string): number =>
  [...text].reduce((hash, sign) => (Math.imul(hash, 31) + sign.codePointAt(0)!) >>> 0, 0)

/** Only tells changes apart. What it answers is stored, so it must stay as it is. */
export const djb2 = (text: string): number => {
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (hash * 33 + text.charCodeAt(at)) >>> 0
  return hash
}

/** 32-bit FNV-1a over the text's 16-bit units: what it answers is spread evenly. */
export const fnv1a32 = (text: string): number => {
  let hash = 2_166_136_261
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619)
  return hash >>> 0
}

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** For texts in which brackets and quotes mean something. */
export const escapeMarkup = (value: unknown): string => String(value ?? '').replace(/[&<>"']/g, (sign) => SIGNS[sign]!)

/** A pattern that matches exactly this text. */
export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
