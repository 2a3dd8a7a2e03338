/*
 * Holds the smaller phone plugins, each on its own. The launcher only shows what would open; the
 * calendar, the group memory and the reduced effects keep their values with the device through
 * remembered. Calls that have no effect here are still present, so the app can make them.
 */
import type { VemoAppLauncherPlugin } from '#src/platform/plugins/vemo-app-launcher'
import type { SystemCalendarEvent, VemoCalendarPlugin } from '#src/platform/plugins/vemo-calendar'
import type { VemoContinuousRuntimePlugin } from '#src/platform/plugins/vemo-continuous-runtime'
import type { VemoGroupMemoryPlugin } from '#src/platform/plugins/vemo-group-memory'
import type { VemoRenderPlugin } from '#src/platform/plugins/vemo-render'
import { type Device, remembered } from '../device'
import type { NativePlugin } from '../plugin'
import type { System } from '../system'

export const createAppLauncher = (system: System): NativePlugin<VemoAppLauncherPlugin> => ({
  openApp: ({ appName }) => {
    system.show('app', appName)
    // No list of apps is consulted: each name succeeds, and 'x' gives the package app.x.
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
    // The reminder is taken out so that it is not stored. The id is the count plus one, so after
    // two events comes '3'; this stays unique as long as events are only added.
    createEvent: ({ reminderMinutes: _, ...event }) => {
      const id = `${events.get().length + 1}`
      events.set([...events.get(), { ...event, id, calendarName: '我的日历' }])
      return { id, verified: true, calendarName: '我的日历' }
    },
    // Lists what overlaps the span, not just what starts in it: an event from 10 to 12 is found
    // for 11 to 13, and touching ends count. The filter makes a new array, so sorting leaves the
    // stored order alone.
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
    // Only a missing key gives null; a stored empty text comes back as it is.
    get: ({ key }) => ({ value: texts.get()[key] ?? null }),
    set: ({ key, value }) => texts.set({ ...texts.get(), [key]: value }),
    remove: ({ key }) => {
      // Copies all entries but this one; an unknown key leaves the content as it was.
      const { [key]: _, ...others } = texts.get()
      texts.set(others)
    },
    keys: () => ({ keys: Object.keys(texts.get()) }),
    clear: () => texts.set({}),
  }
}

/**
 * Exported so that code outside the plugin can reach the same setting under the same key.
 */
export const reducedEffects = (device: Device) => remembered(device, 'reduced-effects', false)

export const createRender = (device: Device): NativePlugin<VemoRenderPlugin> => ({
  repaint: () => {},
  recordEvent: () => {},
  setReducedEffects: ({ enabled }) => reducedEffects(device).set(enabled),
  getState: () => ({ reducedEffects: reducedEffects(device).get() }),
  copyDiagnostics: () => {},
})

export const createContinuousRuntime = (): NativePlugin<VemoContinuousRuntimePlugin> => ({ setConfig: () => {} })
