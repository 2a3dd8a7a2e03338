import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { createSharedRun } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { arrivalTime } from '../arrival-rules'
import { SERVER_PUSHES } from '../server/server-rules'
import { pastSleepWindow } from '../sleep-rules'
import { mayReachUser } from '../unprompted/proactive-rules'
import { buildProactiveProfiles } from './proactive-profiles'
import { type ProactiveStatusView, proactiveStatusText } from './scheduler-status'
import { storeDelivered } from './store-delivered'

/** The page's side of the Android app's own scheduler, which lets roles write while the app is closed. */
export interface ProactiveBridge {
  configured(): boolean
  /** Hands the scheduler the roles as they are now. Nothing while the server pushes: each role would write twice. */
  sync(): Promise<void>
  /**
   * Fetches what the scheduler wrote; answers how many messages are new.
   * What was written in the quiet hours waits there for their end, unless the user has just tapped a notification,
   * and so is awake.
   */
  drain(afterTap?: boolean): Promise<number>
  /** Drains, syncs, lets the scheduler check what is due, and drains again. One at a time. */
  refresh(): Promise<void>
  status(): Promise<ProactiveStatusView>
}

export const createProactiveBridge = (rt: Runtime): ProactiveBridge => {
  const native = () => rt.phone.plugins.VemoProactive

  const sync = async () => {
    if (!rt.serverPush.serverPushActive()) await native().sync({ profiles: buildProactiveProfiles(rt) })
  }

  /** What came of a check knows of nothing that was said since the check began. */
  const drain = async (afterTap = false, checkBegan?: number) => {
    const { events } = await native().pending()
    const now = rt.phone.clock.now()
    const mustWait = (at: number) => !afterTap && pastSleepWindow(rt.records.settings(), arrivalTime(at, now)) > now
    const texts = listOf(events)
      .map(recordOf)
      .map(({ id, characterId, conversationId, text, at }) => ({
        origin: { field: 'androidProactiveId' as const, id: textOf(id) },
        roleId: textOf(characterId),
        conversationId: textOf(conversationId),
        content: textOf(text),
        at: numberOf(at),
        readUntil: checkBegan,
      }))
      .filter(({ origin, roleId, content }) => origin.id && roleId && content.trim())
      // While the user sleeps the scheduler keeps what is still to be shown.
      .filter(({ roleId, at }) => !mustWait(at) || !mayReachUser(rt.roles.findRole(roleId)))
    if (texts.length === 0) return 0
    const stored = await storeDelivered(rt, texts)
    await native().ack({ ids: texts.map(({ origin }) => origin.id) })
    return stored
  }

  const refresh = async () => {
    const began = rt.phone.clock.now()
    try {
      await drain()
      await sync()
      await native().tick()
    } finally {
      await drain(false, began)
    }
  }

  return {
    configured: () => rt.phone.platform === 'android' && rt.phone.hasPlugin('VemoProactive'),
    sync,
    drain,
    refresh: createSharedRun(refresh).run,
    async status() {
      const view = proactiveStatusText(await native().status(), rt.records.settings(), rt.phone.clock.now())
      return rt.serverPush.serverPushActive() ? { ...view, summary: SERVER_PUSHES } : view
    },
  }
}
