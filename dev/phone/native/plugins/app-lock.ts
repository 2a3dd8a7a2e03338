/*
 * Simulates an app lock that sends the user back from locked apps, holds them in a conversation
 * and reacts when they linger elsewhere. Plugin methods set the rules, `leaveApp` and `lingerIn`
 * play the user against them, and what happened waits in two queues until the app consumes it.
 * Locked apps, the conversation lock and the jealousy settings are kept on the device; the sleep
 * settings, troubles, queues and role in front last no longer than this object.
 */
import type {
  JealousyEvent,
  LockdownPullbackEvent,
  NativeConversationLock,
  VemoAppLockPlugin,
} from '#src/platform/plugins/vemo-app-lock'
import { type Device, remembered } from '../device'
import type { NativePlugin } from '../plugin'
import { openSettings, type System } from '../system'

/** The system ends the service to save power, or keeps the lock page from opening. Its settings page mends either. */
export type AppLockTrouble = 'dies' | 'blocked'

export interface AppLock {
  plugin: NativePlugin<VemoAppLockPlugin>
  /** The user goes to that app, or to the phone's home screen, as far as the locks let them. */
  leaveApp(appName?: string): void
  /** The user stays in that app for longer than a jealous role bears. */
  lingerIn(appName: string): void
  trouble(trouble: AppLockTrouble): void
}

type SleepConfig = Parameters<VemoAppLockPlugin['setSleepConfig']>[0]

/**
 * Counts minutes from the start of the window, so that it may run past midnight. With a start of
 * 1380 and an end of 420, minute 30 lies 90 after the start and the end 480, so it is quiet. The
 * end itself is outside, and equal start and end make an empty window.
 */
const isQuiet = ({ enabled, startMin, endMin, napUntil, actorDormant }: SleepConfig, now: number): boolean => {
  const sinceStart = (minute: number) => (minute - startMin + 1440) % 1440
  const minute = new Date(now).getHours() * 60 + new Date(now).getMinutes()
  return actorDormant || now < napUntil || (enabled && sinceStart(minute) < sinceStart(endMin))
}

export const createAppLock = (device: Device, system: System, comeToFront: () => void): AppLock => {
  const apps = remembered<string[]>(device, 'locked-apps', [])
  const conversation = remembered(device, 'conversation-lock', { until: 0, reason: '', ownerProfileId: '' })
  const jealousy = remembered(device, 'jealousy', { enabled: false, minutes: 0 })
  const troubles = new Set<AppLockTrouble>()
  const pullbacks: LockdownPullbackEvent[] = []
  const jealousies: JealousyEvent[] = []
  let sleep: SleepConfig | undefined
  let roleInFront = ''

  const allowed = () => system.permission('accessibility') === 'granted'
  const watches = () => allowed() && !troubles.has('dies')
  // Stepping in needs more than watching: a blocked service still accepts locks through `watches`,
  // but they hold nobody back.
  const canStepIn = () => watches() && !troubles.has('blocked')
  const refusal = () => ({ ok: false, error: allowed() ? '锁定服务没有响应' : '无障碍权限未开启' })
  const lock = (appNames: string[]) => apps.set([...new Set([...apps.get(), ...appNames])])

  const getConversationLock = (): NativeConversationLock => {
    const { until, reason } = conversation.get()
    // Rounds up, so a lock with 200 ms left still reports 1 second and turns inactive exactly when
    // its time is over.
    const remainingSeconds = Math.ceil((until - system.clock.now()) / 1000)
    return remainingSeconds > 0 ? { active: true, remainingSeconds, reason } : { active: false }
  }

  // Returns the plugin method itself. Opening the page is enough to end the trouble; the user need
  // not do anything there.
  const mendedIn = (page: string, trouble: AppLockTrouble) => () => {
    troubles.delete(trouble)
    openSettings(system, page)()
  }

  const plugin: AppLock['plugin'] = {
    getStatus: () => ({
      accessibilityEnabled: allowed(),
      serviceAlive: watches(),
      active: apps.get().length > 0,
      launchBlocked: troubles.has('blocked'),
      lockedApps: apps.get().map((appName) => ({ appName, packageName: `app.${appName}` })),
    }),
    lockApps: ({ appNames }) => {
      if (!watches()) return refusal()
      lock(appNames)
      return { ok: true, locked: apps.get() }
    },
    unlockApps: () => {
      apps.set([])
      return { ok: true }
    },
    lockConversation: ({ minutes, ...said }) => {
      if (!watches()) return refusal()
      // Replaces an earlier lock instead of adding to its time.
      conversation.set({ until: system.clock.now() + minutes * 60_000, ...said })
      return { ok: true, ...getConversationLock() }
    },
    unlockConversation: () => {
      conversation.set({ ...conversation.get(), until: 0 })
      return { ok: true }
    },
    getConversationLock,
    setForegroundCharacter: ({ profileId }) => {
      roleInFront = profileId
      return { ok: true }
    },
    setJealousyConfig: (config) => {
      jealousy.set(config)
      return { ok: true }
    },
    setSleepConfig: (config) => {
      sleep = config
      return { ok: true }
    },
    // Empties the queue but hands over the newest event alone; older ones are dropped.
    consumeLockdownPullbackEvent: () => pullbacks.splice(0).pop() ?? { pending: false },
    consumeJealousyEvent: () => jealousies.splice(0).pop() ?? { pending: false },
    openAppSettings: mendedIn('app', 'blocked'),
    openAccessibilitySettings: mendedIn('accessibility', 'dies'),
  }

  /** Whether the user has got there. */
  const leaveApp = (appName?: string): boolean => {
    // The app goes to the background even if the lock pulls the user back at once, so it sees
    // itself leave and return.
    system.sendToBackground()
    if (canStepIn() && getConversationLock().active) {
      const { ownerProfileId } = conversation.get()
      // Queued before the app returns, so the event is there when the app hears that it is in
      // front again.
      pullbacks.push({ pending: true, ownerProfileId, observerProfileId: roleInFront })
      comeToFront()
      return false
    }
    if (!appName) return true
    const isLocked = canStepIn() && apps.get().includes(appName)
    if (isLocked) system.show('lock', `${appName}已被锁定，回到了桌面`)
    else system.show('app', appName)
    return !isLocked
  }

  return {
    plugin,
    leaveApp: (appName) => void leaveApp(appName),
    lingerIn(appName) {
      const { enabled, minutes } = jealousy.get()
      // `leaveApp` stands first because the user goes to the app whatever the jealousy settings
      // say. An app that is already locked ends it here, so lingering there again adds no second
      // event. Without sleep settings no time is quiet.
      if (!leaveApp(appName) || !enabled || !canStepIn() || (sleep && isQuiet(sleep, system.clock.now()))) return
      lock([appName])
      jealousies.push({ pending: true, appName, minutes })
      comeToFront()
    },
    trouble: (trouble) => void troubles.add(trouble),
  }
}
