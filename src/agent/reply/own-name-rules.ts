import { escapeRegExp } from '#src/runtime/basics/text-rules'

/** Models put a name before what they say, as in a play: 林：, **林**：, [林]: */
export const ownNameBefore = (name: string): RegExp =>
  new RegExp(`^(?:\\**\\[?(?:${escapeRegExp(name)}|回复)\\]?\\**[:：]\\**\\s*)+`)

const NEXT_SPEAKER = /\n\s*\**[^\s：:，。！？]{1,12}[:：]/

/** A dialogue that the user wants to read keeps its names. */
export const withoutOwnName = (text: string, name: string): string => {
  const said = text.replace(ownNameBefore(name), '')
  return !said || NEXT_SPEAKER.test(said) ? text : said
}
