import { closeGaps } from '#src/chat/text/look-marker-rules'
import { cutText } from '#src/runtime/basics/text-rules'

/* What a role writes into a reply to change the user's home. Nobody reads it there. */

export const HOME_PAGE_NAMES = { ear: '耳边', touch: '触点', mine: '我的' } as const

export type HomeBgPage = keyof typeof HOME_PAGE_NAMES

/** The theme's own background, in place of a picture's code. */
export const DEFAULT_BG = 'DEFAULT'

export type HomeMarker =
  { kind: 'design'; instruction: string } | { kind: 'undo' } | { kind: 'bg'; page: HomeBgPage; code: string }

const NAMES = ['design_home', 'undo_home', 'set_page_bg']
const MOST_WRITTEN = 400
const DESIGN_INSTRUCTION_MAX = 200

/** The name and all that follows it, which is taken apart afterwards, so that no text makes the search slow. */
const MARKER = /\[\[\s*(design_home|undo_home|set_page_bg)([^\]]{0,440})\]\]/gi
const PAGE_BG = /^(ear|touch|mine|耳边|触点|我的)\s*[:：]\s*(?:([a-z])\s*(\d+)|默认|none|default)$/i

export const hasHomeMarkers = (text: string): boolean =>
  text.includes('[[') && /\[\[\s*(?:design_home|undo_home|set_page_bg)/i.test(text)

/** What a marker says behind its colon; undefined when the brackets hold no marker. */
const saidIn = (rest: string): string | undefined => {
  const [matches, said = ''] = /^\s*(?:[:：](.*))?$/s.exec(rest) ?? []
  const isOne = matches !== undefined && said.length <= MOST_WRITTEN && !/[\r\n]/.test(said.trim())
  return isOne ? said.trim() : undefined
}

const readMarker = (name: string, rest: string): HomeMarker | undefined => {
  const said = saidIn(rest)
  if (said === undefined) return undefined
  if (name === 'undo_home') return { kind: 'undo' }
  if (name === 'design_home') {
    return said ? { kind: 'design', instruction: cutText(said, DESIGN_INSTRUCTION_MAX) } : undefined
  }
  const [, written, letter, number] = PAGE_BG.exec(said) ?? []
  if (!written) return undefined
  const pages = Object.entries(HOME_PAGE_NAMES) as [HomeBgPage, string][]
  const [page] = pages.find((names) => names.includes(written.toLowerCase()))!
  return { kind: 'bg', page, code: letter ? `${letter}${number}`.toUpperCase() : DEFAULT_BG }
}

/** In the order in which they stand. */
export const parseHomeMarkers = (text: string): HomeMarker[] =>
  [...text.matchAll(MARKER)].flatMap(([, name, rest]) => readMarker(name!.toLowerCase(), rest!) ?? [])

/** From the first bracket on that may still become a marker. */
const dropUnfinished = (text: string): string => {
  const from = Math.max(text.lastIndexOf('\n'), text.lastIndexOf(']', text.length - 2)) + 1
  for (let at = text.indexOf('[', from); at >= 0; at = text.indexOf('[', at + 1)) {
    const name = text
      .slice(at, at + 40)
      .replace(/^\[{1,2}|\]$/g, '')
      .split(/[:：]/)[0]!
      .trim()
      .toLowerCase()
    if (NAMES.some((one) => one.startsWith(name))) return text.slice(0, at).trimEnd()
  }
  return text
}

/** The text without markers, also without those that made no sense. `partial`: it is still being written. */
export const stripHomeMarkers = (text: string, { partial = false } = {}): string => {
  const shown = closeGaps(text.replace(MARKER, (all, _, rest: string) => (saidIn(rest) === undefined ? all : '\0')))
  return partial ? dropUnfinished(shown) : shown
}
