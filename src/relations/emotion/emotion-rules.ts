import { clamp, listOf, nonNegative, numberOf, recordOf, shortText } from '../../runtime/basics/value-rules'
import type { EmotionHistoryEntry, EmotionKey, EmotionState } from '../types'

export const emotionDimensions: readonly { key: EmotionKey; label: string }[] = [
  { key: 'longing', label: '思念' },
  { key: 'heartache', label: '心疼' },
  { key: 'tenderness', label: '心软' },
  { key: 'curiosity', label: '好奇' },
  { key: 'regret', label: '后悔' },
  { key: 'desire', label: '情欲' },
  { key: 'jealousy', label: '吃醋' },
  { key: 'gloom', label: '低落' },
  { key: 'anger', label: '愤怒' },
  { key: 'mania', label: '狂躁' },
  { key: 'loss_of_control', label: '失控' },
  { key: 'possessiveness', label: '占有欲' },
  { key: 'malice', label: '邪恶' },
  { key: 'corruption', label: '黑化值' },
]

export const emotionKeys: readonly EmotionKey[] = emotionDimensions.map(({ key }) => key)

export const emotionLabels = Object.fromEntries(emotionDimensions.map(({ key, label }) => [key, label])) as Record<
  EmotionKey,
  string
>

const KEPT_HISTORY = 60

export const newEmotionState = (): EmotionState => ({ values: {}, reason: '', trigger: '', updatedAt: 0, history: [] })

export const emotionValue = (value: unknown, fallback = 0): number =>
  clamp(Math.round(numberOf(value, fallback)), 0, 100)

export const normalizeEmotionState = (value: unknown): EmotionState => {
  const stored = recordOf(value)
  const values = recordOf(stored.values)
  const felt = emotionKeys.filter((key) => values[key] !== undefined && values[key] !== null && values[key] !== '')
  return {
    values: Object.fromEntries(felt.map((key) => [key, emotionValue(values[key])])),
    reason: shortText(stored.reason, 200),
    trigger: shortText(stored.trigger, 120),
    updatedAt: nonNegative(stored.updatedAt),
    history: listOf<EmotionHistoryEntry>(stored.history).slice(-KEPT_HISTORY),
  }
}
