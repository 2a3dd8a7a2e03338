import { escapeRegExp } from '#src/runtime/basics/text-rules'

/** Whom it answers is no part of what it says; what it does while it speaks is. */
const ASIDE = '(?: ?[（(]回复[^（）()\\n]*[）)]| ?([（(][^（）()\\n]{1,40}[）)]))'

/** Models put a name before what they say, as in a play: 林：, **林**：, [林]:, 林（低头）：, 林（回复小满）: */
export const ownNameBefore = (name: string): RegExp => {
  const label = `\\s*(\\**)\\[?(?:${escapeRegExp(name)}|回复)\\]?`
  const colon = `(?:${ASIDE}?(?:\\1[:：]|[:：]\\1)|\\1${ASIDE}[:：])`
  return new RegExp(`^(?:${label}${colon}(?:\\*\\*(?=\\s))?)+(\\s*)`)
}

/** But 明早8:00 is a time. */
const NEXT_SPEAKER =
  /\n[^\S\n]*\**\[?(?!中文|译文|\d|http)[\p{L}\p{N}·]{1,12}\]?\**(?: ?[（(][^（）()\n]{1,40}[）)])?\**[:：](?!\d)/u

/** 林（低头）：早 becomes （低头）早. */
export const afterOwnName = (text: string, name: string): string =>
  text.replace(ownNameBefore(name), '$2$3$4').trimStart()

/** A dialogue that the user wants to read keeps its names. */
export const withoutOwnName = (text: string, name: string): string => {
  const label = ownNameBefore(name)
  if (!label.test(text)) return text
  // Some put it before each paragraph.
  const lines = afterOwnName(text, name).split('\n')
  const said = lines.map((line) => (label.test(line) ? afterOwnName(line, name) : line)).join('\n')
  return !said || NEXT_SPEAKER.test(said) ? text : said
}
