import { bareAddress } from '#src/runtime/basics/text-rules'
import { isRecord, listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { randomBase36 } from '#src/runtime/ids'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { inTime, sendJson, UNREADABLE_ANSWER } from '../server/json-request'
import { type EventDraft, flushEvent, makeRuntimeEvent, wireText } from './event-rules'
import { createOutbox } from './outbox'

export interface RuntimeAction {
  id: string
  type: string
  payload: Record<string, unknown>
}

export type SendResult =
  { accepted: unknown[]; duplicates: unknown[] } | { queued: true; error: string } | { skipped: 'not_configured' }

/** Speaks to the continuous runtime: a server of the user's that hears what happens, and may let a role write. */
export interface RuntimeClient {
  configured(): boolean
  /** The event waits in the outbox until the server confirms it. Never fails. */
  sendRuntimeEvent(event: EventDraft): Promise<SendResult>
  flushRuntimeOutbox(): Promise<SendResult>
  fetchNextRuntimeAction(): Promise<RuntimeAction | null>
  ackRuntimeAction(actionId: string, result: object): Promise<unknown>
  /** Why the last request failed, in the user's words; empty when it did not, or went to another login. */
  lastFailure(): string
}

const NOT_CONFIGURED = { skipped: 'not_configured' } as const

const inWords = (failure: string): string =>
  failure.replace(/^runtime 40[13]$/, '运行时拒绝了设备令牌').replace(/^runtime /, '服务端返回 ')

export const createRuntimeClient = (rt: Runtime): RuntimeClient => {
  const { clock, preferences, random } = rt.phone
  // Apart from the posts: an event is safe on the phone at once, also while the server keeps an earlier one waiting.
  const outbox = createOutbox(preferences)
  const runtimeChain = createQueue()
  let last = { url: '', token: '', failure: '' }

  const config = () => rt.records.settings().continuousRuntime
  const configured = () => config().enabled && config().url !== ''
  const runtimeId = () => wireText(config().runtimeId) || 'default'

  const request = async (path: string, body?: object): Promise<Record<string, unknown>> => {
    if (!configured()) throw new Error('连续运行时已经关闭')
    const { url, token } = config()
    const sent = sendJson(rt, bareAddress(url) + path, {
      method: body ? 'POST' : 'GET',
      token,
      body: body && { runtime_id: runtimeId(), ...body },
    })
    try {
      const { ok, status, answer } = await inTime(clock, sent)
      if (!ok) throw new Error(`runtime ${status}`)
      if (!isRecord(answer)) throw new Error(UNREADABLE_ANSWER)
      last = { url, token, failure: '' }
      return answer
    } catch (error) {
      last = { url, token, failure: inWords((error as Error).message) }
      throw error
    }
  }

  const postOutbox = async () => {
    const events = await outbox.read()
    // An earlier post has taken this event along.
    if (events.length === 0) return { accepted: [], duplicates: [] }
    const reply = await request('/v1/events', { events })
    const [accepted, duplicates] = [listOf(reply.accepted), listOf(reply.duplicates)]
    await outbox.remove([...accepted, ...duplicates])
    return { accepted, duplicates }
  }

  const sendRuntimeEvent: RuntimeClient['sendRuntimeEvent'] = async (draft) => {
    if (!configured()) return NOT_CONFIGURED
    try {
      const now = clock.now()
      await outbox.add(makeRuntimeEvent(draft, now, `vemo_${now.toString(36)}_${randomBase36(random)}`))
      return await runtimeChain('', postOutbox)
    } catch (error) {
      const { message } = error as Error
      console.warn('[continuous-runtime] 事件已留在本地 outbox，稍后重试', message)
      return { queued: true, error: message }
    }
  }

  return {
    configured,
    sendRuntimeEvent,
    flushRuntimeOutbox: () => sendRuntimeEvent(flushEvent(clock.now())),

    async fetchNextRuntimeAction() {
      if (!configured()) return null
      const { action } = await request(`/v1/actions/next?runtime_id=${encodeURIComponent(runtimeId())}`)
      const { id, type, payload } = recordOf(action)
      // One without an id could never be acknowledged, and would be carried out every minute.
      return textOf(id) ? { id: textOf(id), type: textOf(type), payload: recordOf(payload) } : null
    },

    ackRuntimeAction: (actionId, result) => request(`/v1/actions/${encodeURIComponent(actionId)}/ack`, result),
    lastFailure: () => (last.url === config().url && last.token === config().token ? last.failure : ''),
  }
}
