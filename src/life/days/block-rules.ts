import { clamp } from '#src/runtime/basics/value-rules'
import type { TimelineEntry } from '../types'

/** A stretch of a day that is still being laid out, in minutes of that day. */
export interface Block
  extends Pick<
    TimelineEntry,
    | 'activityType'
    | 'title'
    | 'description'
    | 'location'
    | 'source'
    | 'sourceEventIds'
    | 'isUserPresent'
    | 'moodType'
    | 'moodText'
  > {
  startMinute: number
  endMinute: number
  /** It stood in the day before this one is laid out, and stays as it is. */
  id?: string
  cityLifeVersion?: number
}

type Range = Pick<Block, 'startMinute' | 'endMinute'>

export const lengthOf = ({ startMinute, endMinute }: Range): number => endMinute - startMinute

export const minuteOfDay = (minute: number): number => clamp(Math.round(minute), 0, 1440)

/** What the role does by itself. */
export const ownBlock = (
  block: Pick<Block, 'startMinute' | 'endMinute' | 'activityType' | 'title' | 'description' | 'location'>,
): Block => ({
  ...block,
  source: 'identity_generated',
  sourceEventIds: [],
  isUserPresent: false,
  moodType: '',
  moodText: '',
})

/** The role's habits put it there: it may still be divided, joined to its neighbour, or given a mood. */
export const isOwn = ({ source, id }: Block): boolean => source === 'identity_generated' && !id

export const inOrder = <Item extends Range>(blocks: readonly Item[]): Item[] =>
  [...blocks].sort((one, other) => one.startMinute - other.startMinute || one.endMinute - other.endMinute)

/** What is left of the range where nothing of the others lies. */
export const piecesOf = <Item extends Range>(range: Item, others: readonly Range[]): Item[] => {
  const pieces: Item[] = []
  let startMinute = range.startMinute
  for (const other of inOrder(others)) {
    if (other.endMinute <= startMinute || other.startMinute >= range.endMinute) continue
    if (other.startMinute > startMinute) pieces.push({ ...range, startMinute, endMinute: other.startMinute })
    startMinute = other.endMinute
  }
  if (startMinute < range.endMinute) pieces.push({ ...range, startMinute })
  return pieces
}
