import { clamp, isRecord, numberOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { EmotionHistoryEntry, EmotionKey, ServerEmotionState } from '../types'

/** The companion server knows fewer emotions, each with a surface and an inner layer from 0 to 10. */
const SERVER_EMOTION_KEYS: Partial<Record<EmotionKey, string>> = {
  longing: 'missing',
  jealousy: 'jealous',
  anger: 'angry',
  gloom: 'sad',
  heartache: 'wronged',
  curiosity: 'expectant',
}

export interface ServerEmotionUpdate {
  emotionId: string
  delta: { surface: 0; inner: number }
  reasonKind: 'explained'
  reason: string
  coax: false
}

export const toServerEmotionUpdates = ({ changes, trigger, reason }: EmotionHistoryEntry): ServerEmotionUpdate[] =>
  changes.flatMap(({ key, from, to }) => {
    const emotionId = SERVER_EMOTION_KEYS[key]
    const inner = Math.round((to - from) / 10)
    if (!emotionId || !inner) return []
    const told = shortText(`${trigger}：${reason}`, 500)
    return [{ emotionId, delta: { surface: 0, inner }, reasonKind: 'explained', reason: told, coax: false }]
  })

const layersOf = (score: unknown) => {
  const { surface, inner } = recordOf(score)
  return { surface: clamp(numberOf(surface), 0, 10), inner: clamp(numberOf(inner), 0, 10) }
}

/** A state as the server sends it; null for anything else. Without a revision of its own it keeps the known one. */
export const readServerEmotionState = (value: unknown, knownRevision = 0): ServerEmotionState | null => {
  const { characterId, scores, revision, updatedAt } = recordOf(value)
  if (!textOf(characterId) || !isRecord(scores)) return null
  return {
    characterId: textOf(characterId),
    scores: Object.fromEntries(Object.entries(scores).map(([key, score]) => [key, layersOf(score)])),
    revision: numberOf(revision, knownRevision),
    updatedAt: textOf(updatedAt),
  }
}

/** "2026-03-02T10:00:00+08:00", in the phone's own time zone. */
export const localIsoTime = (at: number): string => {
  const date = new Date(at)
  const offset = -date.getTimezoneOffset()
  const local = new Date(at + offset * 60_000).toISOString().slice(0, 19)
  const size = Math.abs(offset)
  const parts = [Math.floor(size / 60), size % 60].map((part) => String(part).padStart(2, '0'))
  return `${local}${offset < 0 ? '-' : '+'}${parts.join(':')}`
}
