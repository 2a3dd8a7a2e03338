import { every } from '#src/platform/every'
import { HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { agent } from '#src/ui/agent'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import type { Step } from './foreground-steps'

const FIRST_SYNC_MS = 1000

const logged = (work: Promise<unknown>) => work.catch(({ message }: Error) => console.warn('[offline-sync]', message))

export const collectPushed: Step = async () => {
  if (!agent().proactivePushConfigured()) return false
  const { drained } = await agent().drainProactivePushMessages()
  if (!drained) return false
  await agent().saveSettings({ character: { nextProactiveAt: phone().clock.now() + 4 * HOUR_MS } })
  void logged(agent().syncProactivePushState())
  showToast(`TA 刚才找过你 ${drained} 次`)
  return true
}

/** Keeps the iPhone's backend informed, and fetches what it writes while the app is open. */
export const startPushSync = (chainEnded: () => Promise<void>): void => {
  const { platform, clock, page } = phone()
  if (platform !== 'ios') return

  let underWay = false
  const step = async () => {
    // A slow backend would otherwise get a longer line of requests with every minute.
    if (underWay || !agent().offlinePushConfigured()) return
    underWay = true
    // What came while the user was away is the chain's to find, and to announce.
    await chainEnded()
    if (!page.hidden()) await logged(agent().drainProactivePushMessages())
    await logged(agent().syncProactivePushState())
    underWay = false
  }

  clock.after(FIRST_SYNC_MS, step)
  every(clock, MINUTE_MS, step)
  page.onShow(step)
  page.onHide(() => agent().proactivePushConfigured() && logged(agent().syncProactivePushState()))
}
