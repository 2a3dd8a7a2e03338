import type { DesireTag } from '#src/agent/types'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'

/** The hidden tag at the end of a reply: <desire delta="+3" event="none" note=""/>. */
const WELL_QUOTED = /<\/?desire(?=[\s/>])(?:"[^"]*"|'[^']*'|[^'">])*>/gi
/** Models forget a quote now and then. */
const ANY_TAG = new RegExp(`${WELL_QUOTED.source}|<\\/?desire(?=[\\s/>])[^>]*>`, 'gi')
const UNFINISHED = /<\/?(?:d(?:e(?:s(?:i(?:re?)?)?)?)?)?$|<\/?desire[\s/]/i
const ATTRIBUTE = /\b(delta|event|note)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s/>]*))/gi
const EVENTS = ['edge', 'release', 'self'] as const

/** The last tag of the text. */
export const parseDesireTag = (text: string): DesireTag | null => {
  const tags = (text.match(ANY_TAG) ?? []).filter((tag) => !tag.startsWith('</'))
  const last = tags[tags.length - 1]
  if (!last) return null
  const values: Record<string, string> = {}
  for (const [, name = '', double, single, bare] of last.matchAll(ATTRIBUTE)) {
    values[name.toLowerCase()] = double ?? single ?? bare ?? ''
  }
  return {
    delta: clamp(Math.round(numberOf(values.delta)), -40, 25),
    event: EVENTS.find((event) => event === values.event?.trim().toLowerCase()) ?? 'none',
    note: cutText(oneLine(values.note ?? ''), 80),
  }
}

/** Where a tag begins that has not ended yet; the length of the text when there is none. */
const unfinishedTag = (text: string): number => {
  const start = text.search(UNFINISHED)
  return start < 0 ? text.length : start
}

export const stripPartialDesireTag = (text: string): string => {
  const shown = text.replace(WELL_QUOTED, '')
  return shown.slice(0, unfinishedTag(shown))
}

/** For finished text: a lone "<" at its end belongs to a face like ">_<". */
export const stripDesireTags = (text: string): string => {
  const shown = text.replace(ANY_TAG, '')
  const end = shown.endsWith('<') ? shown.length : unfinishedTag(shown)
  if (end === text.length) return text
  return shown
    .slice(0, end)
    .replace(/[ \t]+$/gm, '')
    .trimEnd()
}

/** `stripPartialDesireTag` for a stream: looks only at what is new, however long the reply grows. */
export const createDesireTagFilter = () => {
  let received = 0
  let held = ''
  let shown = ''
  return (piece: string, fullText: string): { piece: string; fullText: string } => {
    const goesOn = fullText.length === received + piece.length
    received = fullText.length
    if (!goesOn) shown = ''
    const fresh = (goesOn ? held + piece : fullText).replace(WELL_QUOTED, '')
    const end = unfinishedTag(fresh)
    held = fresh.slice(end)
    shown += fresh.slice(0, end)
    return { piece: fresh.slice(0, end), fullText: shown }
  }
}
