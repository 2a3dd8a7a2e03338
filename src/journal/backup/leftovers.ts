import { RUNTIME_OUTBOX_KEY } from '#src/presence/arrival-rules'
import { CHECK_IN_NOTICE_ID, MORNING_CALL_NOTICE_ID } from '#src/presence/notices/notice-rules'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { Leftovers } from '#src/runtime/storage/import-note'
import { PUBLIC_PERSONAS_KEY } from '#src/social/privacy/persona-reading-rules'
import { orderReminderNotices } from '../calendar/reminder-notices'

// Servers and the phone's own schedulers go on speaking for roles whose records an import has replaced.

const TIME_LIMIT_MS = 8000

/** Words of the replaced chats that still wait to be sent, and what others may read of the replaced roles. */
const WAITING_TEXTS = [RUNTIME_OUTBOX_KEY, PUBLIC_PERSONAS_KEY]

const idsOf = (events: unknown): string[] => listOf(events).map((event) => textOf(recordOf(event).id))

/** Side by side; none fails, and none is waited for long. */
const tryAll = (rt: Runtime, steps: (false | (() => unknown))[]) =>
  within(rt.phone.clock, TIME_LIMIT_MS, Promise.all(steps.map((step) => step && logFailure('[backup]', step))))

/** By the page that imported: only it still knows the keys. */
export const takeLeaveOfServers = async (rt: Runtime): Promise<void> => {
  const { companionServer, offlinePush } = rt
  const hadBackend = offlinePush.configured()
  const hadPush = companionServer.pushConfigured()
  // The live settings are never saved again. What is changed here only keeps this page from undoing its leave.
  const live = () => rt.records.settings()
  if (hadBackend) live().offlinePush = { ...live().offlinePush, enabled: false }
  live().serverWake = { dailyLimit: 0 }

  await tryAll(rt, [
    hadBackend &&
      (async () => {
        await offlinePush.request('/disable')
        const ids = idsOf((await offlinePush.request('/pending')).events)
        if (ids.length) await offlinePush.request('/ack', { ids })
      }),
    hadPush &&
      (async () => {
        await rt.wakeSettings.pushWakeSettings()
        const ids = idsOf((await companionServer.request('/v1/pending?limit=100')).events)
        const body = { requestId: `req_ack_${rt.newId()}`, ids }
        if (ids.length) await companionServer.request('/v1/ack', { method: 'POST', body })
      }),
  ])
}

/** By the first start over the imported records, before anything is fetched from the phone's schedulers. */
export const clearLeftovers = async (rt: Runtime, { noticeIds }: Leftovers): Promise<void> => {
  const { platform, plugins, preferences } = rt.phone
  const ids = [...noticeIds, CHECK_IN_NOTICE_ID, MORNING_CALL_NOTICE_ID]
  const onAndroid = platform === 'android'

  await tryAll(rt, [
    ...WAITING_TEXTS.map((key) => () => preferences.remove(key)),
    platform !== 'web' && (() => plugins.LocalNotifications.cancel({ notifications: ids.map((id) => ({ id })) })),
    ...ids.map((id) => onAndroid && (() => plugins.VemoNotify.cancelNotification({ id }))),
    onAndroid && (() => plugins.VemoNotify.setMorningCall({ enabled: false, hour: 0, minute: 0 })),
    rt.proactiveBridge.configured() &&
      (async () => {
        await plugins.VemoProactive.sync({ profiles: [] })
        await plugins.VemoProactive.ack({ ids: idsOf((await plugins.VemoProactive.pending()).events) })
      }),
  ])

  // A browser orders these at every start.
  if (platform === 'web') return
  rt.startUp.afterReady(async () => {
    const { morningCall, jealousy } = rt.records.settings()
    const { enabled, minutes } = jealousy
    await logFailure('[jealousy]', () => rt.controllers.appLock()?.setJealousyConfig({ enabled, minutes }))
    if (morningCall.enabled) await logFailure('[morning-call]', () => rt.morningCall.setMorningCall(morningCall))
    await orderReminderNotices(rt)
  })
}
