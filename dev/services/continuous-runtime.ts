/*
 * Plays a continuous runtime whose whole state lives in memory for one service start. Posted
 * events are checked, sorted into new ones and duplicates, and kept in order; in talkative mode an
 * event that names a character can also queue an action. Clients poll for queued actions one at a
 * time, and an action stays on offer until an acknowledgement stores its outcome. Whoever started
 * the service reads the same event list and can queue actions directly.
 */
import type { RuntimeEvent } from '#src/presence/continuous/event-rules'
import { need, type PracticeService, refusal, startPracticeService } from './practice-service'

export const RUNTIME_ADDRESS = 'https://runtime.test'
export const RUNTIME_TOKEN = 'practice-device'

interface Action {
  id: string
  runtimeId: string
  type: string
  payload: object
  /** The app's acknowledgement; until it comes the action is offered again and again. */
  outcome?: { ok: boolean; result?: unknown; error?: string }
}

export interface PracticeRuntime extends PracticeService {
  /** Each once, oldest first. */
  events: RuntimeEvent[]
  offer(payload: object, more?: Partial<Action>): Action
}

/**
 * A timestamp that does not parse gives NaN, which fails the comparison. A salience of exactly 0
 * or 1 passes.
 */
const isEvent = (event: RuntimeEvent): boolean =>
  [event.id, event.source, event.type, event.summary, event.deduplication_key].every(
    (text) => typeof text === 'string' && text && text.length <= 2000,
  ) &&
  Date.parse(event.timestamp) > 0 &&
  event.salience >= 0 &&
  event.salience <= 1

/** A continuous runtime. A `talkative` one lets each role write once after the user has spoken to it. */
export const startContinuousRuntime = async ({ talkative = false } = {}): Promise<PracticeRuntime> => {
  const events: RuntimeEvent[] = []
  const actions: Action[] = []
  const spokenTo = new Set<string>()

  const offer: PracticeRuntime['offer'] = (payload, more) => {
    // The running count keeps ids apart when two actions are made in the same millisecond.
    const id = `action/${Date.now().toString(36)}/${actions.length}`
    const action = { id, runtimeId: 'default', type: 'vemo_proactive_message', payload, ...more }
    actions.push(action)
    return action
  }

  const hear = (runtimeId: string, event: RuntimeEvent) => {
    events.push(event)
    const { character_id } = (event.payload ?? {}) as { character_id?: string }
    // The set is keyed by the character alone, so speaking to the same one through another runtime
    // id earns no second message.
    if (!talkative || !character_id || spokenTo.has(character_id)) return
    spokenTo.add(character_id)
    offer({ character_id, text: '你刚才那句话，我又想了一会儿。' }, { runtimeId })
  }

  const service = await startPracticeService({
    address: RUNTIME_ADDRESS,
    identify: (token) => token === RUNTIME_TOKEN || undefined,
    routes: {
      'POST /v1/events': ({ body }) => {
        need(body.runtime_id, 'runtime_id')
        need(Array.isArray(body.events) && body.events.length <= 300 && body.events.every(isEvent), 'events')
        const reply = { accepted: [] as string[], duplicates: [] as string[] }
        for (const event of body.events as RuntimeEvent[]) {
          const { id, deduplication_key: key } = event
          // An accepted event joins the list at once, so a repeat within the same batch is caught
          // too. Duplicates are reported by key, accepted events by id.
          if (events.some((known) => known.id === id || known.deduplication_key === key)) reply.duplicates.push(key)
          else {
            hear(body.runtime_id, event)
            reply.accepted.push(id)
          }
        }
        return reply
      },

      'GET /v1/actions/next': ({ query }) => {
        need(query.get('runtime_id'), 'runtime_id')
        // Polling changes nothing: the oldest open action comes back each time and holds up those
        // behind it. An acknowledgement with ok false settles it as well.
        const next = actions.find(({ runtimeId, outcome }) => runtimeId === query.get('runtime_id') && !outcome)
        return { action: next ? { id: next.id, type: next.type, payload: next.payload } : null }
      },

      'POST /v1/actions/:id/ack': ({ ids, body: { runtime_id, ...outcome } }) => {
        const action = actions.find(({ id, runtimeId }) => id === ids[0] && runtimeId === runtime_id)
        if (!action) throw refusal(404, 'NOT_FOUND', '没有这个动作')
        need(typeof outcome.ok === 'boolean', 'ok')
        action.outcome = outcome
        return { ok: true }
      },
    },
  })
  return { ...service, events, offer }
}
