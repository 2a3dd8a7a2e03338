import { splitAtMarker } from '../speech/speech-text-rules'

const STOP_WORD = /^(?:等|先停|停|暂停|打住|别说|wait|hold on|stop|pause|no\b)/

const plain = (text: string): string => text.normalize('NFKC').toLowerCase()

const echoWords = (text: string): string[] => plain(text).match(/[\p{L}\p{N}]+/gu) ?? []

/** Letters and digits only, without the translation, which is never spoken. */
const normalizeForEcho = (text: string): string => echoWords(splitAtMarker(text).primary).join('')

/** The user wants the role to stop: that gets through whatever the role has just said. */
export const isStopWord = (text: string): boolean => STOP_WORD.test(plain(text).trim())

const isMostlyLatin = (text: string): boolean => {
  const letters = text.match(/[a-z]/gi)?.length ?? 0
  return letters >= 2 && letters >= 0.65 * text.replace(/\s/g, '').length
}

/** A recogniser garbles the role's English too much for any comparison. */
const bothMostlyLatin = (heard: string, reply: string): boolean =>
  isMostlyLatin(heard) && isMostlyLatin(splitAtMarker(reply).primary)

const shareOf = (pieces: string[], isKnown: (piece: string) => boolean): number =>
  pieces.length && pieces.filter(isKnown).length / pieces.length

/** What the microphone has heard looks like the role's own voice. */
export const isEchoOfReply = (heard: string, reply: string): boolean => {
  const [h, r] = [normalizeForEcho(heard), normalizeForEcho(reply)]
  if (!h || !r) return false
  if (h.length >= 3 && r.includes(h)) return true
  // Who answers takes up the role's last words, and a short "好" is in many a sentence.
  if (r.length >= 3 && r.length >= 0.7 * h.length && h.includes(r)) return true
  const replyWords = new Set(echoWords(splitAtMarker(reply).primary))
  const heardWords = echoWords(heard).filter((word) => word.length > 1)
  if (shareOf(heardWords, (word) => replyWords.has(word)) >= 0.72) return true
  const windows = Array.from({ length: h.length - 2 }, (_, at) => h.slice(at, at + 3))
  return h.length >= 6 && shareOf(windows, (window) => r.includes(window)) >= 0.7
}

/** For what is heard while the role speaks, or just after. */
export const shouldDropHeard = (heard: string, reply: string, final: boolean): boolean => {
  if (isStopWord(heard)) return false
  return isEchoOfReply(heard, reply) || bothMostlyLatin(heard, reply) || (!final && normalizeForEcho(heard).length < 2)
}
