import { isDateText } from '#src/runtime/basics/date-rules'
import { clamp, numberOf, oneOf, textOf } from '#src/runtime/basics/value-rules'
import type { Note } from '#src/runtime/types'
import type { JournalArt, JournalPageKey, JournalSticker, StickerPlacement, StickerTarget } from '../types'

/** The drawings that a role may use. */
export const STICKER_TYPES = [
  'bow',
  'heart',
  'flower',
  'moon',
  'cat',
  'letter',
  'coffee',
  'date',
  'miss',
  'music',
  'happy',
  'tape',
] as const

export const MOST_STICKERS = 12
export const MOST_ASSETS = 24

/** How a photo is scaled before it enters the record. PNG keeps what was cut out beforehand. */
export const JOURNAL_PHOTO = { maxSide: 900, type: 'image/png' } as const

const BOUNDS = {
  page: { x: [0, 100], y: [0, 100], size: [8, 70], rotation: [-45, 45] },
  legacy: { x: [8, 92], y: [12, 88], size: [16, 48], rotation: [-45, 45] },
} as const

type Measure = keyof typeof BOUNDS.page
type Loose<Fields> = { [Name in keyof Fields]?: unknown }

export const emptyJournalArt = (): JournalArt => ({ style: 'plain', assets: [], pages: {} })

export const isCalendarKey = (key: JournalPageKey): boolean => key.startsWith('calendar:')

export const boundsOf = (space: unknown) => BOUNDS[space === 'page' ? 'page' : 'legacy']

/** The placement within the bounds of the sticker's space. */
export const boundedPlacement = (
  sticker: Loose<JournalSticker>,
  fallback: Partial<StickerPlacement> = {},
): StickerPlacement => {
  const within = (name: Measure) => {
    const [least, most] = boundsOf(sticker.space)[name]
    return clamp(numberOf(sticker[name], fallback[name]), least, most)
  }
  return {
    x: within('x'),
    y: within('y'),
    size: within('size'),
    rotation: within('rotation'),
    frame: oneOf(sticker.frame, ['circle', 'photo']) ?? 'cut',
  }
}

/** Where a sticker from the library or from a role goes. */
export const normalizeStickerPlacement = (given: Loose<StickerPlacement>): StickerPlacement =>
  boundedPlacement({ ...given, space: 'page' }, { x: 70, y: 78, size: 25, rotation: -7 })

/** Where another one lies already, it goes a little down and to the side, so that both are in sight and in reach. */
export const besideOthers = (sticker: JournalSticker, others: readonly JournalSticker[]): JournalSticker => {
  const { x, y } = sticker
  const hidden = others.find((other) => Math.abs(other.x - x) < 6 && Math.abs(other.y - y) < 4)
  if (!hidden) return sticker
  // From an edge it goes on at the opposite one.
  const moved = { ...sticker, x: x < 76 ? x + 12 : x - 60, y: y < 80 ? y + 8 : y - 64 }
  return besideOthers(
    moved,
    others.filter((other) => other !== hidden),
  )
}

/** Fails with a sentence when the role's journal has no such surface. */
export const journalStickerTargetKey = (
  { target: given, book, entryId, page, date }: Loose<StickerTarget>,
  { notes, phoneDiary, characterId }: { notes: Note[]; phoneDiary: { id: string }[]; characterId: string },
): JournalPageKey => {
  const target = textOf(given) || 'shared'
  if (target === 'cover') return `cover:${book === 'phone' ? 'phone' : 'shared'}`
  if (target === 'calendar') {
    if (!isDateText(date)) throw new Error('请提供有效日历日期')
    return `calendar:${date}`
  }
  if (target !== 'shared' && target !== 'phone') throw new Error('不支持这个手账位置')
  const entries =
    target === 'phone' ? phoneDiary : notes.filter((note) => note.kind === 'diary' && note.characterId === characterId)
  if (!entries.some(({ id }) => id === entryId)) throw new Error('找不到本角色的这篇日记，请先写入或查找日记')
  const part = numberOf(page ?? 0, -1)
  if (!Number.isInteger(part) || part < 0 || part > 100) throw new Error('页码不正确')
  return `${target}:${entryId}:${part}`
}
