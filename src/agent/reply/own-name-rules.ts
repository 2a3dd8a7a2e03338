import { escapeRegExp } from '#src/runtime/basics/text-rules'

/** Models put a name before what they say, as in a play: 林：, **林**：, [林]: */
export const ownNameBefore = (name: string): RegExp =>
  new RegExp(`^(?:\\s*(\\**)\\[?(?:${escapeRegExp(name)}|回复)\\]?(?:\\1[:：]|[:：]\\1)(?:\\*\\*(?=\\s))?\\s*)+`)

const NEXT_SPEAKER = /\n[^\S\n]*\**\[?(?!中文|译文|\d|http)[\p{L}\p{N}·]{1,12}\]?\**[:：]/u

/** A dialogue that the user wants to read keeps its names. */
export const withoutOwnName = (text: string, name: string): string => {
  const said = text.replace(ownNameBefore(name), '')
  return !said || (said !== text && NEXT_SPEAKER.test(said)) ? text : said
}
