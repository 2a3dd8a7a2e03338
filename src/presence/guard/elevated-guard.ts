import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import { promptUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Settings } from '#src/runtime/types'
import { arrivedWords } from '../arrival-rules'
import { mayReachUser } from '../unprompted/proactive-rules'
import {
  type ElevatedGuardEvent,
  elevatedGuardPrompt,
  GUARD_QUESTION,
  GUARD_REASONS,
  type GuardVisit,
  guardDueText,
  guardMinutes,
  rivalSnippet,
  wroteOnlyByItself,
} from './guard-rules'

/** One chosen role notices when the user leaves it alone and chats with another. */
export interface ElevatedGuard {
  getElevatedGuard(): Settings['elevatedGuard']
  /** Only the given fields change; an empty `characterId` switches the guard off. */
  setElevatedGuard(change: { characterId?: string; minutes?: number | string }): Promise<{ ok: true }>
  /** Why the guard would come now, or why not. */
  diagnoseElevatedGuard(): { ok: boolean; reason: string }
  /** Lets the guard write when it is due. Of callers that overlap, only the first hears of it. */
  consumeElevatedGuardEvent(): Promise<GuardVisit | { pending: false }>
}

const NOTHING = { pending: false } as const
/** Whoever looks every half minute would ask a service that refuses, or a role without words, all evening. */
const RETRY_MS = 10 * MINUTE_MS

export const createElevatedGuard = (rt: Runtime): ElevatedGuard => {
  let checking: Promise<unknown> | undefined
  /** After a try that brought no words; 0 when there was none. */
  let retryAt = 0

  const guardSettings = () => rt.records.settings().elevatedGuard
  const change = (fields: Partial<Settings['elevatedGuard']>) => {
    rt.records.settings().elevatedGuard = { ...guardSettings(), ...fields }
    rt.records.dropSettingsSnapshot()
  }
  const minutesSince = (at: number) => (rt.phone.clock.now() - at) / MINUTE_MS

  /** The awake role with which the user has chatted last, if that was after the given time. */
  const findRival = (guardId: string, since: number): string | undefined =>
    rt.records
      .settings()
      .profiles.filter(({ id, character }) => id !== guardId && !character.dormant)
      .map(({ id }) => ({ id, at: rt.conversations.latestConversation(id)?.updatedAt ?? 0 }))
      .filter(({ id, at }) => at > since && !wroteOnlyByItself(rt.records.db().messages, id, since))
      .reduce<{ id: string; at: number } | undefined>(
        (latest, one) => (latest && latest.at >= one.at ? latest : one),
        undefined,
      )?.id

  /** The event that is due, or the reason why none is. */
  const judge = ({ needsConversation }: { needsConversation: boolean }): ElevatedGuardEvent | string => {
    const { characterId, minutes, lastTriggeredAt } = guardSettings()
    if (!characterId) return GUARD_REASONS.off
    const guard = rt.roles.findRole(characterId)
    if (!guard) return GUARD_REASONS.deleted
    const name = rt.roles.profileName(characterId)
    if (!guard.provider.apiKey) return GUARD_REASONS.noKey(name)
    if (guard.character.dormant) return GUARD_REASONS.dormant(name)
    if (guard.character.userBlocked) return GUARD_REASONS.blocked(name)
    if (rt.roles.isPossessAsleep()) return GUARD_REASONS.asleep
    const conversation = rt.conversations.latestConversation(characterId)
    if (needsConversation && !conversation) return GUARD_REASONS.noConversation(name)

    const last = conversation?.updatedAt || guard.createdAt
    const threshold = guardMinutes(minutes)
    const idle = minutesSince(last)
    if (idle < threshold) return GUARD_REASONS.tooEarly(idle, threshold)
    const rested = minutesSince(lastTriggeredAt)
    if (rested < threshold) return GUARD_REASONS.coolingDown(rested, threshold)
    const rivalCharacterId = findRival(characterId, last)
    if (!rivalCharacterId) return GUARD_REASONS.noRival
    const rest = -minutesSince(retryAt)
    if (rest > 0) return GUARD_REASONS.withoutWords(name, rest)
    const rivalName = rt.roles.profileName(rivalCharacterId)
    return { characterId, idleMinutes: Math.round(idle), rivalName, rivalCharacterId }
  }

  const dueElevatedGuardEvent = (): ElevatedGuardEvent | null => {
    const verdict = judge({ needsConversation: false })
    if (verdict === GUARD_REASONS.deleted) change({ characterId: '' })
    return typeof verdict === 'string' ? null : verdict
  }

  const writeElevatedGuardMessage = async (event: ElevatedGuardEvent) => {
    const { characterId: roleId, rivalCharacterId, rivalName } = event
    const guard = rt.roles.requireRole(roleId)
    const settings = rt.records.settings()
    const userName = promptUserName(guard.character, settings)
    // What grown-ups say to each other may be nothing for a minor.
    const mayLook = settings.crossCharacterChatVisible && !rt.roles.isWithMinor(roleId)
    const rivalChat = mayLook && rt.conversations.latestConversation(rivalCharacterId)
    const seen = rivalChat ? rt.conversations.conversationMessages(rivalChat.id) : []
    const ownChat = rt.conversations.latestConversation(roleId)
    const own = ownChat ? rt.conversations.conversationMessages(ownChat.id) : []
    const snippets = [rivalSnippet(seen, userName, rivalName), rivalSnippet(own, userName, '你')] as const
    const system = elevatedGuardPrompt(guard.character, userName, event, ...snippets)
    const sessionKey = `elevated-guard-${roleId}-${rt.phone.clock.now()}`
    const question = `现在是${weekdayStamp(rt.phone.clock.now())}。${GUARD_QUESTION}`
    const answer = await rt.models.askAsCharacter(guard, system, question, sessionKey, {
      participantIds: [rivalCharacterId],
    })

    const content = cutText(arrivedWords(answer.text, rt.roles.profileName(roleId)), 300)
    const writer = guardSettings().characterId === roleId && rt.roles.findRole(roleId)
    if (!content || !writer || !mayReachUser(writer)) return null
    const { message } = rt.unprompted.add({ roleId, content })
    await rt.records.persistDb()
    return message
  }

  const check = async (): Promise<GuardVisit | typeof NOTHING> => {
    const event = dueElevatedGuardEvent()
    if (!event) return NOTHING
    const message = await writeElevatedGuardMessage(event).finally(() => {
      retryAt = rt.phone.clock.now() + RETRY_MS
    })
    if (!message) return NOTHING
    retryAt = 0
    change({ lastTriggeredAt: rt.phone.clock.now() })
    await rt.records.persistSettings()
    return { pending: true, ...event, reply: message.content, conversationId: message.conversationId }
  }

  return {
    getElevatedGuard: () => ({ ...guardSettings() }),

    async setElevatedGuard({ characterId, minutes }) {
      retryAt = 0
      if (characterId !== undefined) change({ characterId: textOf(characterId) })
      if (minutes !== undefined) change({ minutes: guardMinutes(minutes) })
      await rt.records.persistSettings()
      return { ok: true }
    },

    diagnoseElevatedGuard() {
      const verdict = judge({ needsConversation: true })
      return typeof verdict === 'string' ? { ok: false, reason: verdict } : { ok: true, reason: guardDueText(verdict) }
    },

    consumeElevatedGuardEvent() {
      if (checking) return checking.then(() => NOTHING)
      const own = check().finally(() => {
        checking = undefined
      })
      checking = own.catch(() => {})
      return own
    },
  }
}
