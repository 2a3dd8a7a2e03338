import type { Runtime } from '../runtime/runtime'

export const createPresenceMembers = (rt: Runtime) => ({
  isPossessAsleep: rt.roles.isPossessAsleep,
  checkNotificationPermission: rt.notifications.checkNotificationPermission,
  requestNotificationPermission: rt.notifications.requestNotificationPermission,
  consumeNotificationTap: rt.notifications.consumeNotificationTap,
  consumePendingCall: rt.notifications.consumePendingCall,
})
