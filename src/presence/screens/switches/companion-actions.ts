import { HOUR_MS } from '#src/runtime/basics/date-rules'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { settings } from '#src/ui/controls/setting-rows'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { isIos } from '#src/ui/web-view/platform'

/*
 * A change holds even when it could not be written, so the phone hears of it either way.
 * A role takes its time over its own lines, and the user may switch off meanwhile:
 * what is sent or saved with the lines is read anew.
 */

const tellJealousy = async (more: { lines?: string[] } = {}): Promise<void> => {
  const { enabled, minutes } = settings().jealousy
  await agent()
    .getAppLockController()
    ?.setJealousyConfig({ enabled, minutes, ...more })
}

const writeJealousyLines = async (): Promise<void> => {
  const lines = await agent().generatePossessLines('jealousy')
  if (!settings().jealousy.enabled) return
  await tellJealousy({ lines })
  showToast('TA 写好了自己的吃醋通知文案')
}

export const saveJealousySettings = async (change: Partial<Settings['jealousy']>): Promise<void> => {
  await agent()
    .saveSettings({ jealousy: { ...settings().jealousy, ...change } })
    .finally(() => tellJealousy().catch(() => {}))
  if (!settings().jealousy.enabled) return
  const isWatching = agent().getAppLockStatus().health !== 'unauthorised'
  showToast(isWatching ? '吃醋监控已打开（依赖无障碍权限在跑）' : '吃醋已打开，开启无障碍权限后才会生效')
  writeJealousyLines().catch(() => {})
}

const saveCheckIn = (checkIn: Settings['checkIn']) =>
  agent().saveSettings({ checkIn }).finally(agent().rescheduleCheckIn)

const writeCheckInLines = async (): Promise<void> => {
  const linesBy = settings().activeProfileId
  const lines = await agent().generatePossessLines('checkin')
  if (!settings().checkIn.enabled) return
  await saveCheckIn({ ...settings().checkIn, lines, linesBy })
  showToast('TA 写好了自己的查岗通知文案')
}

/** Where the phone does not say, notices may well come. */
export const isRefused = ({ display }: { display: string }): boolean => !['granted', 'unknown'].includes(display)

/** A phone asks once or twice; then only its own settings help. */
export const allowNotices = async (): Promise<void> => {
  if (!isRefused(await agent().requestNotificationPermission())) return
  if (phone().hasPlugin('VemoAppLock')) await phone().plugins.VemoAppLock.openAppSettings()
  else showToast('请在系统设置里允许 Vemo 发送通知')
}

/** Earlier lines go: they may be another role's. Until new ones are written the app's own serve. */
export const saveCheckInSettings = async (change: { enabled?: boolean; idleMinutes?: number }): Promise<void> => {
  const { enabled, idleMinutes } = { ...settings().checkIn, ...change }
  await saveCheckIn({ enabled, idleMinutes, lastScheduledLine: '', lastScheduledCharacterId: '', lastScheduledAt: 0 })
  if (!enabled) return
  const isSilent = isRefused(await agent().checkNotificationPermission())
  showToast(isSilent ? '没有通知权限，你回到 Vemo 时 TA 才会来找你' : `冷落超过 ${idleMinutes} 分钟 TA 会来找你`)
  writeCheckInLines().catch(() => {})
}

/** The app lock hears of it with the save; the server that lets roles write must not wait for the next start. */
export const saveSleepSchedule = (change: Partial<Settings['possessSleep']>): Promise<unknown> =>
  agent()
    .saveSettings({ possessSleep: { ...settings().possessSleep, ...change } })
    .finally(() => {
      void agent().syncServerWakeSettings()
      return agent().rescheduleCheckIn()
    })

/** No hours end the nap. */
export const startNap = async (hours: number): Promise<void> => {
  await saveSleepSchedule({ napUntil: hours && phone().clock.now() + hours * HOUR_MS })
  showToast(hours ? `TA 休眠 ${hours} 小时，期间不吃醋不查岗` : '休眠已取消')
}

export const saveMorningCallSwitch = async (change: { enabled?: boolean; time?: string }): Promise<void> => {
  const { enabled, time } = { ...settings().morningCall, ...change }
  const { ok, message } = await agent().setMorningCall({ enabled, time })
  if (enabled) showToast(ok ? `每天 ${settings().morningCall.time} TA 会打电话叫你` : message || '只在手机上生效')
}

export const runMorningCallTest = async (): Promise<void> => {
  const { ok, message, scheduledAt = phone().clock.now() + 10_000 } = await agent().testMorningCall()
  if (ok && isIos() && phone().hasPlugin('VemoVoice')) {
    await phone()
      .plugins.VemoVoice.scheduleTestIncomingCall({ scheduledAt, characterId: settings().activeProfileId })
      .catch((error) => console.warn('[call-test-native]', error))
  }
  showToast(message || '10 秒后来电')
}
