import { numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { phone } from '#src/ui/phone'
import { storeIfRoom } from '#src/ui/stored/local-store'

/** A call's notification that comes while the app is in front rings in the app. */
const onLocalNotificationReceived = (notification: { extra?: unknown; data?: unknown }): void => {
  const extra = recordOf(notification.extra ?? notification.data)
  if (extra.kind !== 'call') return
  const call = { characterId: textOf(extra.characterId), scheduledAt: numberOf(extra.scheduledAt) }
  const now = phone().clock.now()
  storeIfRoom('vemo_call_state', JSON.stringify({ state: 'ringing', at: now, ...call }))
  console.info('[notify] 前台收到来电通知')
  phone().events.emit('morvik-call-incoming', { kind: 'call', firedAt: now, ...call })
}

export const listenForCalls = (): void => {
  phone()
    .plugins.LocalNotifications.addListener('localNotificationReceived', onLocalNotificationReceived)
    .catch((error) => console.warn('[notify-tap-listener]', error))
}
