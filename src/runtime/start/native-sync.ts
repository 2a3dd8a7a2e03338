import { appLockSleepConfig } from '#src/presence/sleep-rules'
import { mayReachUser } from '#src/presence/unprompted/proactive-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'

/** Mirrors of runtime state in native plugins. None of these fails: a failure is logged. */
export interface NativeSync {
  syncNotifyAvatar(): Promise<void>
  syncAppLockRole(): Promise<void>
  syncAppLockSleep(): Promise<void>
  syncMessageAccess(): Promise<void>
  syncRuntimeNativeConfig(): Promise<void>
}

export const createNativeSync = (rt: Runtime): NativeSync => {
  let sentAvatar = ''
  const plugins = () => rt.phone.plugins

  const onAndroid = async (tag: string, sync: () => unknown): Promise<void> => {
    if (rt.phone.platform === 'android') await logFailure(tag, sync)
  }

  return {
    syncNotifyAvatar: () =>
      onAndroid('[notify-avatar]', async () => {
        const { name, avatar } = rt.records.settings().character
        const key = `${name}|${avatar.length}|${avatar.slice(-24)}`
        if (key === sentAvatar) return
        sentAvatar = key
        await plugins()
          .VemoNotify.setAvatar({ dataUrl: avatar, name })
          .catch((error) => {
            sentAvatar = ''
            throw error
          })
      }),

    syncAppLockRole: () =>
      logFailure('[app-lock-character-sync]', () =>
        rt.controllers.appLock()?.setForegroundCharacter(rt.roles.activeRoleId()),
      ),

    syncAppLockSleep: () =>
      onAndroid('[app-lock-quiet]', () => {
        // A jealous role locks apps and writes on the lock: a blocked one may no more than one that is dormant.
        const isQuiet = !mayReachUser(rt.roles.activeRole())
        return rt.controllers.appLock()?.setSleepConfig(appLockSleepConfig(rt.records.settings(), isQuiet))
      }),

    syncMessageAccess: () =>
      onAndroid('[message-access-sync]', () =>
        plugins().VemoMedia.setMessageAccess({ enabled: Boolean(rt.records.settings().messageAccess.aiEnabled) }),
      ),

    syncRuntimeNativeConfig: () =>
      onAndroid('[continuous-runtime-native-sync]', () => {
        const { enabled, url, token, runtimeId } = rt.records.settings().continuousRuntime
        return plugins().VemoContinuousRuntime.setConfig({
          enabled: Boolean(enabled),
          url: String(url ?? ''),
          token: String(token ?? ''),
          runtimeId: String(runtimeId || 'default'),
        })
      }),
  }
}
