import type { Runtime } from '../runtime/runtime'
import { setMessageAccess } from './notices/message-access'

export const createPresenceMembers = (rt: Runtime) => ({
  isPossessAsleep: rt.roles.isPossessAsleep,
  proactiveReply: rt.proactive.proactiveReply,
  rescheduleCheckIn: rt.checkIn.rescheduleCheckIn,
  deliverScheduledCheckIn: rt.checkIn.deliverScheduledCheckIn,
  generatePossessLines: rt.checkIn.generatePossessLines,
  ...rt.elevatedGuard,
  offlinePushConfigured: rt.offlinePush.configured,
  activateOfflinePush: rt.offlinePush.activate,
  disableOfflinePush: rt.offlinePush.disable,
  offlinePushRequest: rt.offlinePush.request,
  proactivePushConfigured: rt.pushRelay.proactivePushConfigured,
  syncProactivePushState: rt.pushRelay.syncProactivePushState,
  drainProactivePushMessages: rt.pushRelay.drainProactivePushMessages,
  continuousRuntimeFailure: rt.runtimeClient.lastFailure,
  checkNotificationPermission: rt.notifications.checkNotificationPermission,
  requestNotificationPermission: rt.notifications.requestNotificationPermission,
  consumeNotificationTap: rt.notifications.consumeNotificationTap,
  consumePendingCall: rt.notifications.consumePendingCall,
  testNotification: rt.notifications.testNotification,
  setMorningCall: rt.morningCall.setMorningCall,
  testMorningCall: rt.morningCall.testMorningCall,
  registerPushNotifications: rt.systemPush.registerPushNotifications,
  setMessageAccess: (on: boolean) => setMessageAccess(rt, on),
})
