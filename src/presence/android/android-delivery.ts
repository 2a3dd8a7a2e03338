import { logFailure } from '../../runtime/log-failure'
import type { Runtime } from '../../runtime/runtime'

const REFRESH_EVERY_MS = 60_000

/** On Android roles reach the closed app in one of two ways: by the server's push, else by the phone's scheduler. */
export interface AndroidDelivery {
  /** Chooses the way, and keeps it going for the life of the page. */
  start(): Promise<void>
  /** Settings or data were written. Holds up no save. */
  recordsWritten(): Promise<void>
}

export const createAndroidDelivery = (rt: Runtime): AndroidDelivery => {
  let started = false

  const sync = (tag: string) => logFailure(`[android-proactive] ${tag}`, rt.proactiveBridge.sync)

  /** What the scheduler wrote before the server took over must still arrive. */
  const refresh = () => {
    const { drain, refresh } = rt.proactiveBridge
    return logFailure(
      '[android-proactive] 排期或领取失败，下次重试',
      rt.serverPush.serverPushActive() ? drain : refresh,
    )
  }
  const keepRefreshing = () =>
    rt.phone.clock.after(REFRESH_EVERY_MS, () => {
      if (!rt.phone.page.hidden()) void refresh()
      keepRefreshing()
    })

  /** Not every pushed notification is tapped, and the fetch after a tap may have failed. */
  const catchUp = () => {
    void refresh()
    if (rt.serverPush.serverPushActive()) void rt.serverPush.collect()
  }

  return {
    async start() {
      if (!rt.proactiveBridge.configured()) return
      const { page } = rt.phone
      rt.serverPush.listen()
      page.onOnline(rt.serverPush.startServerPush)
      await rt.serverPush.startServerPush()
      started = true
      catchUp()
      keepRefreshing()
      page.onShow(catchUp)
      page.onHide(() => sync('后台快照保存失败'))
      page.onLeave(() => sync('后台快照保存失败'))
    },

    async recordsWritten() {
      if (!started) return
      void sync('排期保存失败，下次重试')
      rt.wakeSettings.withdrawDesire()
    },
  }
}
