import { EMPTY_REPLY } from '../types'

/** What a model said, trimmed; empty when its reply had no words. */
export const spokenText = (text: string): string => {
  const said = text.trim()
  return said === EMPTY_REPLY ? '' : said
}

/** Models dress it up, as in **PASS**, or say why in brackets or on a new line. */
const PASS = /^[*_`"“「【[（(]*pass[.。!！…]*[*_`"”」】\]）)]*(?:$| *[（(【[—\n])/i
/** The same in the next sentence, or within the brackets. In small letters that is something to say: "Pass. Not tonight." */
const PASS_WITH_REASON = /^(?:[*_`"“「]*PASS[*_`"”」】\]）)]* ?[.。:：]|[【[（(]PASS(?![A-Za-z]))/

/** No words, or the PASS with which a role that may keep quiet does so. */
export const isSilence = (text: string): boolean => {
  const said = spokenText(text)
  return !said || PASS.test(said) || PASS_WITH_REASON.test(said)
}

/**
 * PASS in capitals, whatever follows: tags, or why. "Pass me the salt" is none. Of a reply that still grows: it may yet
 * say so.
 */
export const saysPass = (text: string): boolean =>
  /^[\s*_`"“「【[（(]*(?:P|PA|PAS|PASS(?![A-Za-z])[\s\S]*)?$/.test(text)
