import { every } from '#src/platform/every'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { unlockAll } from '../app-lock/app-lock-status'
import { lockdownText } from './switch-rules'

const REFRESH_MS = 15_000

const refreshLockdownBanner = async (): Promise<void> => {
  const lock = await agent()
    .getAppLockController()
    ?.getConversationLock()
    .catch(() => undefined)
  if (lock?.active) writeText('lockdown-text', lockdownText(lock.reason, lock.remainingSeconds))
  writeAttribute(selectElement('#lockdown-banner')!, 'hidden', lock?.active ? null : '')
}

/** While a role keeps the user in the chat, a line under its head says why and for how long, and lets the user out. */
export const startLockdownBanner = (): void => {
  selectElement('#lockdown-unlock')!.addEventListener('click', unlockAll)
  phone().events.on('morvik-lockdown-changed', refreshLockdownBanner)
  phone().page.onShow(refreshLockdownBanner)
  if (phone().hasPlugin('VemoAppLock')) every(phone().clock, REFRESH_MS, refreshLockdownBanner)
  void refreshLockdownBanner()
}
