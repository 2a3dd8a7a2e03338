import { EMPTY_REPLY } from '../types'

/** What a model said, trimmed; empty when its reply had no words. */
export const spokenText = (text: string): string => {
  const said = text.trim()
  return said === EMPTY_REPLY ? '' : said
}

/** No words, or the PASS with which a role that may keep quiet does so. */
export const isSilence = (text: string): boolean => /^(?:pass[.。!！]?)?$/i.test(spokenText(text))
