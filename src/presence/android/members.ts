import type { Runtime } from '#src/runtime/runtime'

const ANDROID_ONLY = { ok: false, reason: '仅安卓' } as const

/** They exist on every platform, and do something on Android. */
export const createAndroidDeliveryMembers = (rt: Runtime) => {
  const whenReady =
    <Given extends unknown[], Answer, Neutral>(
      applies: () => boolean,
      work: (...given: Given) => Promise<Answer>,
      neutral: Neutral,
    ) =>
    async (...given: Given): Promise<Answer | Neutral> => {
      if (!applies()) return neutral
      await rt.startUp.ready()
      return work(...given)
    }
  const onAndroid = () => rt.phone.platform === 'android'
  const { configured, drain, status } = rt.proactiveBridge
  return {
    androidProactiveConfigured: configured,
    refreshAndroidProactive: whenReady(configured, rt.androidDelivery.check, undefined),
    drainAndroidProactive: whenReady(configured, drain, undefined),
    getAndroidProactiveStatus: whenReady(configured, status, null),
    applyServerPushToggle: whenReady(onAndroid, rt.serverPush.applyServerPushToggle, ANDROID_ONLY),
    serverPushStatus: rt.serverPush.serverPushStatus,
    syncServerWakeSettings: whenReady(onAndroid, rt.wakeSettings.pushWakeSettings, ANDROID_ONLY),
    serverWakeStatus: rt.wakeSettings.serverWakeStatus,
    registerServerCredential: rt.companionServer.registerServerCredential,
  }
}
