import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { clamp, numberOf, recordOf } from '#src/runtime/basics/value-rules'
import type { RoleProfile } from '#src/runtime/types'
import { bySeq } from '../../server/seq-rules'
import { rawWindow } from '../memory/ingest-rules'
import type { GroupMemoryScope } from '../memory/scope-rules'

/** When a role may speak in a server group, and when it has something to say. */

const DEFAULT_GROUP_TURN_SETTINGS = {
  /** Messages of roles in a row after which none may speak. */
  maxGroupAiReplies: 3,
  /** Messages of this role among those. */
  maxRoleConsecutive: 1,
  /** Changes of speaker among those. */
  maxChainDepth: 2,
  minIntervalSec: 20,
  maxPerHour: 30,
}

export type GroupTurnSettings = typeof DEFAULT_GROUP_TURN_SETTINGS

const GROUP_TURN_LIMITS: Record<keyof GroupTurnSettings, [min: number, max: number]> = {
  maxGroupAiReplies: [1, 3],
  maxRoleConsecutive: [1, 1],
  maxChainDepth: [1, 2],
  minIntervalSec: [20, 3600],
  maxPerHour: [1, 30],
}

export const normalizeTurnSettings = (given: unknown): GroupTurnSettings => {
  const settings = { ...DEFAULT_GROUP_TURN_SETTINGS }
  for (const name of Object.keys(settings) as (keyof GroupTurnSettings)[]) {
    const value = recordOf(given)[name]
    settings[name] = clamp(Math.round(value === '' ? 0 : numberOf(value, settings[name])), ...GROUP_TURN_LIMITS[name])
  }
  return settings
}

interface TurnState {
  lastSentAt?: number
  windowStart?: number
  /** Also those that were never sent: each costs the user a model call, and any member can bring one about. */
  draftsThisHour?: number
}

const isWithin = (ms: number, since: number | undefined, now: number) => since !== undefined && now - since < ms

export const createTurnTracker = () => {
  const states = new Map<string, TurnState>()
  const state = (groupId: string, key: string): TurnState => states.get(`${groupId}|${key}`) ?? {}
  return {
    state,
    countDraft(groupId: string, key: string, now: number) {
      const old = state(groupId, key)
      const { windowStart = now, draftsThisHour = 0 } = isWithin(HOUR_MS, old.windowStart, now) ? old : {}
      states.set(`${groupId}|${key}`, { ...old, windowStart, draftsThisHour: draftsThisHour + 1 })
    },
    noteSent(groupId: string, key: string, now: number) {
      states.set(`${groupId}|${key}`, { ...state(groupId, key), lastSentAt: now })
    },
    reset: () => states.clear(),
  }
}

interface Speaker {
  userId: string
  characterId: string | null
}

export const isAiMessage = ({ characterId }: Speaker): boolean => Boolean(characterId)

export const turnKey = (speaker: Speaker): string =>
  isAiMessage(speaker) ? `c:${speaker.userId}:${speaker.characterId}` : `u:${speaker.userId}`

export type TurnRefusal =
  'group_ai_limit' | 'role_consecutive_limit' | 'chain_depth_limit' | 'min_interval' | 'hourly_limit'

export const evaluateGroupTurn = (turn: {
  recentMessages: (Speaker & { seq: string })[]
  characterKey: string
  nowMs: number
  settings: unknown
  state: TurnState
}): { allow: true } | { allow: false; reason: TurnRefusal; waitMs?: number } => {
  const { nowMs, state } = turn
  const settings = normalizeTurnSettings(turn.settings)
  const messages = [...turn.recentMessages].sort(bySeq)
  const run = messages.slice(messages.map(isAiMessage).lastIndexOf(false) + 1).map(turnKey)
  const switches = run.filter((key, at) => at > 0 && key !== run[at - 1]).length
  const own = run.filter((key) => key === turn.characterKey).length
  const intervalMs = settings.minIntervalSec * 1000

  if (run.length >= settings.maxGroupAiReplies) return { allow: false, reason: 'group_ai_limit' }
  if (own >= settings.maxRoleConsecutive) return { allow: false, reason: 'role_consecutive_limit' }
  if (switches >= settings.maxChainDepth) return { allow: false, reason: 'chain_depth_limit' }
  // Before the interval, which a role that was addressed may skip: else quick questions would lift the hour's limit.
  if (isWithin(HOUR_MS, state.windowStart, nowMs) && (state.draftsThisHour ?? 0) >= settings.maxPerHour) {
    return { allow: false, reason: 'hourly_limit' }
  }
  if (isWithin(intervalMs, state.lastSentAt, nowMs)) {
    return { allow: false, reason: 'min_interval', waitMs: state.lastSentAt! + intervalMs - nowMs }
  }
  return { allow: true }
}

const characterKeywords = ({ character }: RoleProfile): string[] => {
  const persona = character.prompt.toLowerCase()
  const signs = persona.match(/[\u3400-\u9fff]/g) ?? []
  const pairs = signs.slice(1).map((sign, at) => signs[at] + sign)
  const words = new Set([character.name.trim().toLowerCase(), ...(persona.match(/[a-z0-9_]{2,}/g) ?? []), ...pairs])
  return [...words].filter((word) => word.length >= 2).slice(0, 40)
}

export const topicRelevant = (scope: GroupMemoryScope, role: RoleProfile, triggerKind: string): boolean => {
  if (triggerKind === 'mention') return true
  const bodies = rawWindow(scope).map(({ body }) => body)
  const talk = bodies.slice(-6).join('\n').toLowerCase()
  return characterKeywords(role).some((word) => talk.includes(word))
}
