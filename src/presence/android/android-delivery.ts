import { every } from '#src/platform/every'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'

/** On Android roles reach the closed app in one of two ways: by the server's push, else by the phone's scheduler. */
export interface AndroidDelivery {
  /** Chooses the way, and keeps it going for the life of the page. */
  start(): Promise<void>
  /** Fetches what either way holds, and lets the scheduler check what is due. Fails when the scheduler does. */
  check(): Promise<void>
  /** Settings or data were written. Holds up no save. */
  recordsWritten(): Promise<void>
}

export const createAndroidDelivery = (rt: Runtime): AndroidDelivery => {
  let started = false

  const sync = (tag: string) => logFailure(`[android-proactive] ${tag}`, rt.proactiveBridge.sync)

  const fetchWith = (work: () => unknown) => logFailure('[android-proactive] 排期或领取失败，下次重试', work)

  const catchUp = () => {
    void rt.wakeSettings.withdrawDesire()
    // What the scheduler wrote before the server took over must still arrive.
    void fetchWith(rt.serverPush.serverPushActive() ? rt.proactiveBridge.drain : rt.proactiveBridge.refresh)
    // Not every pushed notification is tapped, and the fetch after a tap may have failed. The server knows this
    // phone from earlier starts, even when it could not register at this one.
    void rt.serverPush.collect()
  }

  return {
    async start() {
      if (!rt.proactiveBridge.configured()) return
      const { page, clock } = rt.phone
      rt.serverPush.listen()
      page.onOnline(rt.serverPush.startServerPush)
      // What is on the phone already does not wait for a slow server.
      if (rt.companionServer.pushConfigured()) void fetchWith(rt.proactiveBridge.drain)
      await rt.serverPush.startServerPush()
      started = true
      catchUp()
      every(clock, MINUTE_MS, () => page.hidden() || catchUp())
      page.onShow(catchUp)
      // A weak signal that grows stronger tells of no new connection.
      page.onShow(rt.serverPush.startServerPush)
      page.onHide(() => sync('后台快照保存失败'))
      page.onLeave(() => sync('后台快照保存失败'))
    },

    async check() {
      await Promise.all([rt.proactiveBridge.refresh(), rt.serverPush.collect()])
    },

    async recordsWritten() {
      if (!started) return
      void sync('排期保存失败，下次重试')
      void rt.wakeSettings.withdrawDesire()
    },
  }
}
