import type { ChatMessage, ChatSendPayload, ListedTool } from '#src/agent/types'
import { every } from '#src/platform/every'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import { MESSAGES_ARRIVED } from '../arrival-rules'
import { withoutSecrets } from '../server/secret-rules'
import type { Delivery } from '../unprompted/proactive'
import { networkEvent, toolErrorEvent, toolResultEvent, userMessageEvent } from './event-rules'
import type { RuntimeAction } from './runtime-client'

/** What the app tells the continuous runtime, and what it does for it. Nobody waits for any of it. */
export interface ContinuousRuntime {
  /** Catches up with the server, and keeps in touch for the life of the page. */
  start(): void
  /** Fails when the action does, or its acknowledgement. */
  runNextRuntimeAction(): Promise<Delivery | { skipped: true; error?: string }>
  userMessageStored(message: ChatMessage, payload: ChatSendPayload): void
  replyStored(reply: ChatMessage): void
  toolRan(tool: ListedTool, outcome: { ok: boolean; error?: string }): void
}

export const createContinuousRuntime = (rt: Runtime): ContinuousRuntime => {
  const { clock, page, events } = rt.phone

  const carryOut = async ({ id, type, payload }: RuntimeAction): Promise<Delivery> => {
    if (type !== 'vemo_proactive_message') throw new Error(`不允许的连续运行时动作：${type}`)
    const result = await rt.proactive.deliverRuntimeMessage(payload, id)
    if ('conversationId' in result) events.emit(MESSAGES_ARRIVED, { conversationIds: [result.conversationId] })
    return result
  }

  const runNextRuntimeAction: ContinuousRuntime['runNextRuntimeAction'] = async () => {
    const { fetchNextRuntimeAction, ackRuntimeAction } = rt.runtimeClient
    const action = await fetchNextRuntimeAction().catch((error: Error) => error)
    if (action instanceof Error) return { skipped: true, error: action.message }
    if (!action) return { skipped: true }

    const result = await carryOut(action).catch(async (error: Error) => {
      // When only the save has failed, the server must keep the message and offer it again.
      const isUnsaved = rt.unprompted.findByOrigin({ field: 'runtimeActionId', id: action.id })
      if (!isUnsaved) await ackRuntimeAction(action.id, { ok: false, error: error.message }).catch(() => {})
      throw error
    })
    // When only this fails, the server offers the action again, and hears then that it was delivered.
    await ackRuntimeAction(action.id, { ok: !('skipped' in result), result })
    return result
  }

  const pull = () => void runNextRuntimeAction().catch(() => {})

  return {
    runNextRuntimeAction,

    start() {
      const { sendRuntimeEvent, flushRuntimeOutbox } = rt.runtimeClient
      void flushRuntimeOutbox()
      pull()
      every(clock, MINUTE_MS, () => page.hidden() || pull())
      page.onOnline(() => {
        void sendRuntimeEvent(networkEvent('online', clock.now()))
        void flushRuntimeOutbox()
      })
      page.onOffline(() => void sendRuntimeEvent(networkEvent('offline', clock.now())))
    },

    userMessageStored(message, payload) {
      const role = rt.roles.findRole(message.characterId)
      if (!role || !rt.runtimeClient.configured()) return
      void rt.runtimeClient.sendRuntimeEvent(userMessageEvent(message, payload, rt.emotions.emotionSnapshot(role)))
    },

    replyStored: ({ id, characterId }) =>
      rt.emotions.postStateSnapshot(characterId, {
        type: 'vemo.mood.changed',
        summary: 'Vemo 回复后心绪状态已更新',
        salience: 0.3,
        deduplicationKey: `vemo-mood:assistant:${id}`,
      }),

    toolRan(tool, { ok, error }) {
      if (!rt.runtimeClient.configured()) return
      void rt.runtimeClient.sendRuntimeEvent(
        error === undefined
          ? toolResultEvent(tool, ok, clock.now())
          : toolErrorEvent(tool, withoutSecrets(error, rt.records.settings()), clock.now()),
      )
    },
  }
}
