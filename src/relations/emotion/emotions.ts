import { deepClone } from '#src/runtime/basics/clone-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character, RoleProfile } from '#src/runtime/types'
import { withoutDesire } from '../body/embodied-rules'
import { advanceDesire } from '../desire/desire-rules'
import type { EmbodiedState, EmotionCard, EmotionKey, EmotionState } from '../types'
import {
  emotionDimensions,
  emotionKeys,
  emotionStateFromHistory,
  normalizeEmotionState,
  strongestEmotion,
  withoutDesireFeeling,
} from './emotion-rules'

/** How a role stands with everybody and how it feels, as the continuous runtime is told. */
export interface EmotionSnapshot {
  profile_id: string
  emotion_scores: Pick<Character, 'aiAffection' | 'userAffection' | 'characterAffection'>
  emotion_panel_state: EmotionState
  mood_state: EmbodiedState
}

export interface SnapshotOccasion {
  type?: string
  summary?: string
  salience?: number
  deduplicationKey?: string
}

/** What the roles feel at the moment. They change it themselves, through their tool. */
export interface Emotions {
  /** The feelings that this role can have, beside a child or not. */
  keysFor(roleId: string, ofChild?: boolean): readonly EmotionKey[]
  emotionStateOf(role: RoleProfile): EmotionState
  /** The same with the desire meter in place of the desire, where the role has one. */
  feltNow(role: RoleProfile): EmotionState
  /** Of that role, or of the active one. */
  getEmotionState(roleId: string): EmotionCard
  deleteEmotionHistoryEntry(roleId: string, entryId: string): Promise<{ ok: true; state: EmotionState }>
  emotionSnapshot(role: RoleProfile): EmotionSnapshot
  /** Tells the continuous runtime, where there is one. Nobody waits for it. */
  postStateSnapshot(roleId: string, occasion?: SnapshotOccasion): void
}

const innocentKeys = emotionKeys.filter((key) => key !== 'desire')

export const createEmotions = (rt: Runtime): Emotions => {
  const isInnocent = (roleId: string) => rt.desires.refused() || rt.roles.isWithMinor(roleId)

  const emotions: Emotions = {
    keysFor: (roleId, ofChild = false) => (ofChild || isInnocent(roleId) ? innocentKeys : emotionKeys),

    emotionStateOf(role) {
      const state = normalizeEmotionState(role.character.emotionState)
      return isInnocent(role.id) ? withoutDesireFeeling(state) : state
    },

    feltNow(role) {
      const state = emotions.emotionStateOf(role)
      if (!rt.desires.desireAllowed(role.id)) return state
      const { level } = advanceDesire(role.character.desireState, rt.phone.clock.now())
      return { ...state, values: { ...state.values, desire: level } }
    },

    getEmotionState(roleId) {
      const role = rt.roles.findRole(roleId) ?? rt.roles.requireRole()
      const state = emotions.feltNow(role)
      const { reason, trigger, updatedAt, history } = state
      const metered = rt.desires.desireAllowed(role.id)
      return {
        dimensions: emotionDimensions.map(({ key, label }) => ({
          key,
          label,
          value: state.values[key] ?? 0,
          ...(metered && key === 'desire' && { source: 'desire' }),
        })),
        strongest: strongestEmotion(state),
        reason,
        trigger,
        updatedAt,
        history: deepClone(history).reverse(),
        enabled: rt.records.settings().emotionCardEnabled,
      }
    },

    async deleteEmotionHistoryEntry(roleId, entryId) {
      const { history } = normalizeEmotionState(rt.roles.requireRole(roleId).character.emotionState)
      const kept = history.filter(({ id }) => id !== entryId)
      if (kept.length === history.length) throw new Error('这条心绪变化已经不在了')
      const emotionState = emotionStateFromHistory(kept)
      rt.roles.patchCharacter(roleId, { emotionState })
      await rt.records.persistSettings()
      rt.phone.events.emit('morvik-emotion-changed', { profileId: roleId, changes: [], deletedEntryId: entryId })
      emotions.postStateSnapshot(roleId, {
        type: 'vemo.emotion_panel.changed',
        summary: '用户删除了一条情绪状态变化记录',
        deduplicationKey: `vemo-panel-delete:${roleId}:${entryId}`,
      })
      return { ok: true, state: deepClone(emotionState) }
    },

    emotionSnapshot(role) {
      const { aiAffection, userAffection, characterAffection, embodiedState } = role.character
      return deepClone({
        profile_id: role.id,
        emotion_scores: { aiAffection, userAffection, characterAffection },
        emotion_panel_state: emotions.emotionStateOf(role),
        mood_state: isInnocent(role.id) ? withoutDesire(embodiedState) : embodiedState,
      })
    },

    postStateSnapshot(roleId, occasion = {}) {
      const role = rt.roles.findRole(roleId)
      if (!role || !rt.runtimeClient.configured()) return
      const { type = 'vemo.state.snapshot', summary = 'Vemo 状态快照已更新', salience = 0.2 } = occasion
      const deduplication_key = occasion.deduplicationKey || `vemo-state:${roleId}:${rt.phone.clock.now()}`
      const payload = emotions.emotionSnapshot(role)
      void rt.runtimeClient.sendRuntimeEvent({ type, payload, summary, salience, deduplication_key })
    },
  }
  return emotions
}
