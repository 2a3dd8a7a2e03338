import { renderAffectionMarkers } from '#src/agent/history/message-text-rules'
import type { PlatformName } from '#src/platform/types'
import { stripHomeMarkers } from '#src/widgets/design/home-marker-rules'
import { stripLookMarkers } from './look-marker-rules'

/** What is read of a reply: no markers. `partial`: it is still being written. */
export const shownReplyText = (text: string, platform: PlatformName, { partial = false } = {}): string => {
  if (platform === 'web') return text
  const shown = platform === 'ios' ? stripHomeMarkers(stripLookMarkers(text, { partial }), { partial }) : text
  return renderAffectionMarkers(shown, { partial })
}

const FENCE = '```'
/** A shorter sentence joins the one before, also across a line's end. */
const OWN_SENTENCE = /^\s*[^\s。！？!?~…；;]{4}/

/**
 * How much of a text that still grows is drawn for good: whole lines outside of code, when what
 * follows begins a sentence of its own. Counted from `from`, where the last answer ended.
 */
export const settledEnd = (text: string, from: number): number => {
  let end = from
  let inCode = false
  let at = from
  while (at < text.length) {
    const lineEnd = text.indexOf('\n', at)
    if (lineEnd < 0) break
    if (text.slice(at, lineEnd).split(FENCE).length % 2 === 0) inCode = !inCode
    at = lineEnd + 1
    if (!inCode && OWN_SENTENCE.test(text.slice(at, at + 40))) end = at
  }
  return end
}
