import { clamp, listOf, nonNegative, numberOf, recordOf, shortText } from '#src/runtime/basics/value-rules'
import type { EmotionChange, EmotionHistoryEntry, EmotionKey, EmotionState } from '../types'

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

const emotionValue = (value: unknown, fallback = 0): number => clamp(Math.round(numberOf(value, fallback)), 0, 100)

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

/** The state that these changes lead to. What only older changes had set is not in it. */
export const emotionStateFromHistory = (history: EmotionHistoryEntry[]): EmotionState => {
  const values: Record<string, number> = {}
  for (const { key, to } of history.flatMap(({ changes }) => changes)) values[key] = emotionValue(to, values[key])
  const { trigger = '', reason = '', createdAt = 0 } = history[history.length - 1] ?? {}
  return normalizeEmotionState({ values, trigger, reason, updatedAt: createdAt, history })
}

/** The same state for a role that may feel no desire; changes that tell of it are left out whole, with their words. */
export const withoutDesireFeeling = (state: EmotionState): EmotionState => {
  const history = state.history.filter(({ changes }) => !changes.some(({ key }) => key === 'desire'))
  // Words that belong to no change may tell of anything.
  const { trigger, reason } = emotionStateFromHistory(history)
  return { ...state, trigger, reason, history, values: { ...state.values, desire: 0 } }
}

export interface StrongestEmotion {
  key: EmotionKey
  label: string
  value: number
}

export const strongestEmotion = ({ values }: Pick<EmotionState, 'values'>): StrongestEmotion | null =>
  emotionDimensions
    .map((dimension) => ({ ...dimension, value: values[dimension.key] ?? 0 }))
    .reduce<StrongestEmotion | null>((best, one) => (one.value > (best?.value ?? 0) ? one : best), null)

/** What the tool's input changes, in the order of the table. */
export const emotionChanges = (
  { values }: EmotionState,
  input: Record<string, unknown>,
  keys: readonly EmotionKey[],
): EmotionChange[] =>
  keys
    .map((key) => {
      const from = values[key] ?? 0
      return { key, label: emotionLabels[key], from, to: emotionValue(input[key], from) }
    })
    .filter(({ from, to }) => from !== to)

export const changesText = (changes: EmotionChange[]): string =>
  changes.map(({ label, from, to }) => `${label} ${from}→${to}`).join('、')
