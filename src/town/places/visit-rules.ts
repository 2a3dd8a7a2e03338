import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import { livePosition } from '../state-rules'
import type { CityMemory, CityPersonId, CityState, CityVisit } from '../types'
import { isPlaceUnlocked } from './place-rules'

const STAY_MS = 4 * HOUR_MS

export type VisitInput = Pick<CityVisit, 'actor' | 'placeId' | 'at' | 'key'> &
  Partial<Pick<CityVisit, 'source' | 'visibility'>> & { note?: unknown }

/** Who is at a place already stays there; only a role that tells of its arrival begins its stay anew. */
export const recordVisit = (state: CityState, input: VisitInput): CityState => {
  const { actor, placeId, at, key, source = 'checkin', note } = input
  if (!actor || !placeId || !key) throw new Error('到访记录不完整')
  if (!isPlaceUnlocked(state, placeId, actor)) throw new Error('这里尚未开放，需要与你确认的共同地点回忆')
  if (state.visits.some((visit) => visit.key === key)) return state

  const until = at + STAY_MS
  const here = livePosition(state, actor, at)
  if (here?.placeId === placeId) {
    if (source !== 'conversation' || here.source === source) return state
    return { ...state, positions: { ...state.positions, [actor]: { ...here, at, until, source } } }
  }
  const visibility = actor !== 'user' || input.visibility === 'public' ? 'public' : 'private'
  return {
    ...state,
    visits: [...state.visits, { id: key, key, actor, placeId, at, source, visibility, note: shortText(note, 300) }],
    positions: { ...state.positions, [actor]: { placeId, at, until, source, visibility } },
  }
}

export interface MemoryInput {
  id: string
  placeId: string
  actor: CityPersonId
  title: unknown
  content: unknown
  /** With the user. When a role says so, the user is asked. */
  shared?: boolean
  sourceMessageId?: string
  at: number
}

export const addCityMemory = (state: CityState, input: MemoryInput): CityState => {
  const { id, placeId, actor, shared = false, sourceMessageId = '', at } = input
  const title = shortText(input.title, 80)
  const content = shortText(input.content, 2000)
  if (!title || !content) throw new Error('写下回忆的名字和内容')
  const isSame = (memory: CityMemory) =>
    memory.actor === actor &&
    memory.placeId === placeId &&
    memory.title === title &&
    memory.content === content &&
    memory.status !== 'rejected'
  if (state.memories.some(isSame)) return state
  const memory: CityMemory = {
    id,
    placeId,
    actor,
    title,
    content,
    participants: shared ? ['user', actor] : [actor],
    status: shared && actor !== 'user' ? 'pending' : 'saved',
    sourceMessageId,
    createdAt: at,
  }
  return { ...state, memories: [...state.memories, memory] }
}
