import { MAX_MEMO_CHARS, MAX_MEMOS, MEMOS_CHANGED, makeHeartTraceMemo } from '#src/role-phone/traces/heart-trace-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { callStatusText } from '#src/voice/call-record-rules'
import { arrivedWords, MESSAGES_ARRIVED } from '../arrival-rules'
import { mayReachUser } from '../unprompted/proactive-rules'
import { mayStillRing, type OfflinePushEvent, stateAfterTrace } from './backend-rules'

/** Undefined: the event cannot be taken yet, and stays on the backend. */
type Taken = { isNew: boolean; conversationId?: string } | undefined

const NOTHING_NEW = { isNew: false }

const takeTrace = (rt: Runtime, event: OfflinePushEvent): Taken => {
  const { id, characterId, title, at, triggerKey } = event
  const { phoneMemos = [], heartTraceState = {} } = rt.roles.requireRole(characterId).character
  const content = shortText(event.text, MAX_MEMO_CHARS)
  if (!content || phoneMemos.some(({ offlineEventId }) => offlineEventId === id)) return NOTHING_NEW
  // It may have been written before the backend heard that it must not.
  if (!rt.heartTraces.backendMayWrite(characterId)) return NOTHING_NEW
  if (phoneMemos.length >= MAX_MEMOS) return undefined
  const memo = makeHeartTraceMemo({ title, content }, `offline-${id}`, at)
  rt.roles.patchCharacter(characterId, {
    phoneMemos: [...phoneMemos, { ...memo, offlineEventId: id, trigger: triggerKey }],
    heartTraceState: stateAfterTrace(heartTraceState, event),
  })
  return { isNew: true }
}

const takeLine = (rt: Runtime, { id, characterId, at }: OfflinePushEvent, content: string, fields = {}): Taken => {
  if (!content.trim()) return NOTHING_NEW
  const { message, isNew } = rt.unprompted.add({
    roleId: characterId,
    content,
    at,
    origin: { field: 'offlineEventId', id },
    fields: { id: `offline-${id}`, ...fields },
  })
  return { isNew, conversationId: message.conversationId }
}

/** A call has one line, which later news of it rewrite. */
const takeCall = (rt: Runtime, event: OfflinePushEvent): Taken => {
  if (mayStillRing(event, rt.phone.clock.now())) return undefined
  const answeredAt = event.answeredAt || rt.records.settings().offlinePush?.callStates?.[event.id]?.answeredAt
  const content = callStatusText({ ...event, answeredAt })
  const line = { content, event: true, eventLabel: content }
  rt.messages.update(
    ({ offlineEventId }) => offlineEventId === event.id,
    () => line,
  )
  return takeLine(rt, event, content, line)
}

const take = (rt: Runtime, event: OfflinePushEvent): Taken => {
  const role = rt.roles.findRole(event.characterId)
  if (!role) return undefined
  if (event.kind === 'trace') return takeTrace(rt, event)
  if (event.kind === 'call') return takeCall(rt, event)
  if (event.kind !== 'message') return undefined
  const words = arrivedWords(event.text, rt.roles.profileName(role.id))
  return mayReachUser(role) ? takeLine(rt, event, words) : NOTHING_NEW
}

/**
 * Stores the backend's events and tells the screens. It saves also what was there already, whose first save
 * may have failed. Once this has resolved, and no sooner, the answered `ids` may be acknowledged.
 * `drained` leaves out memos, which are for the user to find.
 */
export const storeEvents = async (
  rt: Runtime,
  events: OfflinePushEvent[],
): Promise<{ ids: string[]; drained: number }> => {
  const taken = events.flatMap((event) => {
    const outcome = take(rt, event)
    return outcome ? [{ ...event, ...outcome }] : []
  })
  const owners = new Set(taken.filter(({ kind }) => kind === 'trace').map(({ characterId }) => characterId))
  const conversationIds = [...new Set(taken.flatMap(({ conversationId }) => conversationId ?? []))]

  if (owners.size > 0) await rt.records.persistSettings()
  if (conversationIds.length > 0) {
    await rt.records.persistDb()
    rt.phone.events.emit(MESSAGES_ARRIVED, { conversationIds })
  }
  for (const owner of owners) rt.phone.events.emit(MEMOS_CHANGED, { owner })
  return {
    ids: taken.map(({ id }) => id),
    drained: taken.filter(({ isNew, kind }) => isNew && kind !== 'trace').length,
  }
}
