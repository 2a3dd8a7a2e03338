import type { VemoAppLauncherPlugin } from '../../../../src/platform/plugins/vemo-app-launcher'
import type { NativeConversationLock, VemoAppLockPlugin } from '../../../../src/platform/plugins/vemo-app-lock'
import type { SystemCalendarEvent, VemoCalendarPlugin } from '../../../../src/platform/plugins/vemo-calendar'
import type { VemoContinuousRuntimePlugin } from '../../../../src/platform/plugins/vemo-continuous-runtime'
import type { VemoGroupMemoryPlugin } from '../../../../src/platform/plugins/vemo-group-memory'
import type { VemoMediaPlugin } from '../../../../src/platform/plugins/vemo-media'
import type { VemoRenderPlugin } from '../../../../src/platform/plugins/vemo-render'
import type { VemoUsagePlugin } from '../../../../src/platform/plugins/vemo-usage'
import { type Device, remembered } from '../device'
import type { NativePlugin } from '../plugin'
import type { System } from '../system'

/** Opening a system page stands for allowing there what the app asked for. */
const openSettings = (system: System, permission: string) => () => {
  system.show('settings', permission)
  system.askPermission(permission)
}

export const createAppLock = (device: Device, system: System): NativePlugin<VemoAppLockPlugin> => {
  const apps = remembered<string[]>(device, 'locked-apps', [])
  const conversation = remembered(device, 'conversation-lock', { until: 0, reason: '' })
  const lockOfConversation = (): NativeConversationLock => {
    const { until, reason } = conversation.get()
    const remainingSeconds = Math.ceil((until - system.clock.now()) / 1000)
    return remainingSeconds > 0 ? { active: true, remainingSeconds, reason } : { active: false }
  }
  const ok = () => ({ ok: true })
  return {
    getStatus: () => {
      const allowed = system.permission('accessibility') === 'granted'
      const lockedApps = apps.get().map((appName) => ({ appName, packageName: `app.${appName}` }))
      return {
        accessibilityEnabled: allowed,
        serviceAlive: allowed,
        active: lockedApps.length > 0,
        launchBlocked: false,
        lockedApps,
      }
    },
    lockApps: ({ appNames }) => {
      apps.set([...new Set([...apps.get(), ...appNames])])
      return { ok: true, locked: apps.get() }
    },
    unlockApps: () => {
      apps.set([])
      return { ok: true }
    },
    lockConversation: ({ minutes, reason }) => {
      conversation.set({ until: system.clock.now() + minutes * 60_000, reason })
      return { ok: true, ...lockOfConversation() }
    },
    unlockConversation: () => {
      conversation.set({ until: 0, reason: '' })
      return { ok: true }
    },
    getConversationLock: lockOfConversation,
    setForegroundCharacter: ok,
    setJealousyConfig: ok,
    setSleepConfig: ok,
    consumeLockdownPullbackEvent: () => ({ pending: false }),
    consumeJealousyEvent: () => ({ pending: false }),
    openAppSettings: openSettings(system, 'app'),
    openAccessibilitySettings: openSettings(system, 'accessibility'),
  }
}

export const createUsage = (system: System): NativePlugin<VemoUsagePlugin> => ({
  isPermitted: () => ({ permitted: system.permission('usage') === 'granted' }),
  openUsageSettings: openSettings(system, 'usage'),
  getUsageSummary: ({ hours }) => ({
    hours,
    apps: [
      { appName: '微信', minutes: 42 },
      { appName: '哔哩哔哩', minutes: 35 },
    ],
  }),
})

export const createMedia = (system: System): NativePlugin<VemoMediaPlugin> => ({
  isPermitted: () => ({ permitted: system.permission('notification-access') === 'granted' }),
  openNotificationSettings: openSettings(system, 'notification-access'),
  setMessageAccess: () => ({ ok: true }),
  getNowPlaying: () => ({ playing: false }),
  playFromSearch: ({ query, appName }) => {
    system.show('music', [query, appName].filter(Boolean).join(' · '))
    return { ok: true }
  },
  getRecentMessages: ({ limit }) => ({
    messages: [
      { app: '微信', title: '妈妈', text: '周末回来吃饭吗？' },
      { app: '日历', title: '牙医', text: '明天 15:30' },
    ].slice(0, limit),
  }),
})

export const createAppLauncher = (system: System): NativePlugin<VemoAppLauncherPlugin> => ({
  openApp: ({ appName }) => {
    system.show('app', appName)
    return { appName, packageName: `app.${appName}` }
  },
  openUrl: ({ url }) => {
    system.show('browser', url)
    return { ok: true }
  },
  openDownload: ({ url }) => system.show('download', url),
})

export const createCalendar = (device: Device): NativePlugin<VemoCalendarPlugin> => {
  const events = remembered<SystemCalendarEvent[]>(device, 'calendar', [])
  return {
    createEvent: ({ reminderMinutes: _, ...event }) => {
      const id = `${events.get().length + 1}`
      events.set([...events.get(), { ...event, id, calendarName: '我的日历' }])
      return { id, verified: true, calendarName: '我的日历' }
    },
    listEvents: ({ startAt, endAt }) => ({
      events: events
        .get()
        .filter((event) => event.endAt >= startAt && event.startAt <= endAt)
        .sort((a, b) => a.startAt - b.startAt),
    }),
  }
}

export const createGroupMemory = (device: Device): NativePlugin<VemoGroupMemoryPlugin> => {
  const texts = remembered<Record<string, string>>(device, 'group-memory', {})
  return {
    get: ({ key }) => ({ value: texts.get()[key] ?? null }),
    set: ({ key, value }) => texts.set({ ...texts.get(), [key]: value }),
    remove: ({ key }) => {
      const { [key]: _, ...others } = texts.get()
      texts.set(others)
    },
    keys: () => ({ keys: Object.keys(texts.get()) }),
    clear: () => texts.set({}),
  }
}

export const reducedEffects = (device: Device) => remembered(device, 'reduced-effects', false)

export const createRender = (device: Device): NativePlugin<VemoRenderPlugin> => ({
  repaint: () => {},
  recordEvent: () => {},
  setReducedEffects: ({ enabled }) => reducedEffects(device).set(enabled),
  getState: () => ({ reducedEffects: reducedEffects(device).get() }),
  copyDiagnostics: () => {},
})

export const createContinuousRuntime = (): NativePlugin<VemoContinuousRuntimePlugin> => ({ setConfig: () => {} })
