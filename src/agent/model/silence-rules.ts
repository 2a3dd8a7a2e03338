import { EMPTY_REPLY } from '../types'

/** What a model said, trimmed; empty when its reply had no words. */
export const spokenText = (text: string): string => {
  const said = text.trim()
  return said === EMPTY_REPLY ? '' : said
}

/** Models dress it up, as in **PASS**, or say why: PASS（没看懂）. "PASS 不了一点" is something to say. */
const PASS = /^[*_`"“「【[（(]*pass[.。!！…]*[*_`"”」】\]）)]*(?:$| *[（(【[—\n])/i
/** Why, in the next sentence or within the brackets. In small letters it is something to say: "Pass. Not tonight." */
const PASS_WITH_REASON = /^(?:[*_`"“「]*PASS[*_`"”」】\]）)]* ?[.。:：，,]|[【[（(]PASS(?![A-Za-z]))/

/** Who tells what it does tells that of its silence, too:（低头喝粥）…PASS */
const DEEDS = /^(?:[（(](?!PASS)[^（）()]*[）)]|\*(?!PASS)[^*\n]+\*(?!\*)|[^\p{L}\p{N}（(【[「“"*_`])+/u

/** No words, or the PASS with which a role that may keep quiet does so. */
export const isSilence = (text: string): boolean => {
  const said = spokenText(text)
  const words = said.replace(DEEDS, '')
  return !said || PASS.test(words) || PASS_WITH_REASON.test(words)
}

/** 这事和我无关。⏎⏎PASS, and 没什么想说的，PASS. But 加班？PASS and 科目二 PASS！ are something to say. */
const ENDS_WITH_PASS = /(?:^|[^\p{L}\p{N}？? ]|选择) *PASS[^\p{L}\p{N}]*$/u

/** For where roles talk among others. In its own chat with the user a role must not lose the words before it. */
export const unlessPassed = (text: string): string => (ENDS_WITH_PASS.test(text) ? '' : text)
