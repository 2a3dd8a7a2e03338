import { readFileSync } from 'node:fs'
import type { GeoFix, HttpFetch, Phone, PhoneEvents, PlatformName } from '#src/platform/phone'
import type { PhonePlugins } from '#src/platform/plugins/index'
import type { AppEvents } from '#src/runtime/events/types'
import { type Device, temporaryFolder } from './native/device'
import { type Native, startNative } from './native/native'
import { fileOnDevice } from './native/plugins/filesystem'
import { createPreferences } from './native/plugins/preferences'
import { createPluginEvents } from './plugin-events'
import { createPluginHandles } from './plugin-handles'
import { createTestClock, settle, type TestClock } from './test-clock'
import { shelfOn } from './test-shelf'

/** What people, servers and the phone's senses answer. Change a field whenever the test needs another answer. */
export interface Answers {
  confirm: (text: string) => boolean
  /** Both HTTP clients; a test that needs a real server gives `fetch`. */
  http: HttpFetch
  position: GeoFix | 'refused' | 'unavailable'
  speech: boolean
  timeZone: string
}

export interface SimulatedPhone extends Phone<AppEvents> {
  readonly native: Native
  readonly answers: Answers
  /** Texts of the dialogs shown, in their order. */
  readonly dialogTexts: string[]
  /** What was read aloud. */
  readonly spoken: string[]
  /** The texts of the files that the browser handed over, by their names. */
  readonly downloads: Map<string, string>
  /** How many listen now: to the plugins, to the page and to the app's own events. */
  listenerCount(): number
  /** Moves the clock; what becomes due runs, and promises settle. */
  advance(ms: number): Promise<void>
  /** Lets everything run that waits for no clock. */
  settle(): Promise<void>
  /** Moves the clock until the work is done. */
  finish<T>(work: Promise<T>): Promise<T>
  hide(): void
  show(): void
  setOnline(online: boolean): void
  /** Closes the page as its user does; false when the page asks to stay, for a save is not done. */
  leave(): boolean
  /** Ends the app, if it still runs, and starts it anew on the same phone: files, preferences and time go on. */
  restart(): SimulatedPhone
}

export interface SimulatedPhoneOptions {
  platform?: PlatformName
  /** Milliseconds since the epoch, or a text that `Date` reads. */
  now?: number | string
  seed?: number
  timeZone?: string
  answers?: Partial<Answers>
  /** Preferences that an earlier run of the app left; what is no text is stored as JSON. */
  stored?: Record<string, unknown>
}

export const seededRandom = (seed: number) => {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const servedFiles = 'http://localhost/_capacitor_file_'

const positionFailure = { refused: 1, unavailable: 2 }

/** The phone's own stack hands over whole bodies, and a request that sends one cannot be stopped. */
const wholeBodies =
  (http: HttpFetch): HttpFetch =>
  async (url, init = {}) => {
    const { signal, ...unstoppable } = init
    const response = await http(url, init.body ? unstoppable : init)
    const { status, statusText, headers } = response
    const body = [204, 205, 304].includes(status) ? null : await response.arrayBuffer()
    return new Response(body, { status, statusText, headers })
  }

const startPhone = (device: Device, clock: TestClock, given: SimulatedPhoneOptions): SimulatedPhone => {
  const native = startNative(device, (url, init) => http(url, init))
  const random = seededRandom(given.seed ?? 1)
  const forever = new Promise<never>(() => {})
  const whileRunning = <Value>(work: () => Promise<Value>): Promise<Value> =>
    native.running ? work().finally(() => (native.running ? undefined : forever)) : forever

  const answers: Answers = {
    confirm: () => true,
    http: async (url) => {
      throw new TypeError(`The test gives no answer to ${url}`)
    },
    position: { latitude: 31.2304, longitude: 121.4737, accuracy: 20, at: device.clock.now() },
    speech: true,
    timeZone: given.timeZone ?? 'Asia/Shanghai',
    ...given.answers,
  }
  const dialogTexts: string[] = []
  const spoken: string[] = []
  const screenTexts = new Map<string, string>()
  const downloads = new Map<string, string>()
  const page = { hidden: false, online: true, held: false }

  const pluginEvents = createPluginEvents()
  const listeners = new Map<string, Set<(detail: unknown) => void>>()
  const emit = (name: string, detail?: unknown) => {
    if (native.running) for (const listener of [...(listeners.get(name) ?? [])]) listener(detail)
  }
  const on = (name: string, listener: (detail: unknown) => void) => {
    const all = listeners.get(name) ?? new Set()
    listeners.set(name, all.add(listener))
    return () => {
      all.delete(listener)
    }
  }
  const events: PhoneEvents<Record<string, unknown>> = { emit, on }
  // The page's own changes; a blank keeps them apart from the app's events.
  const onPage = (change: string) => (listener: () => void) => {
    on(`page ${change}`, listener)
  }

  native.onEvent(({ name, data }) => {
    if (name !== 'appStateChange') return
    page.hidden = !(data as { isActive: boolean }).isActive
    emit(page.hidden ? 'page hide' : 'page show')
  })

  const http: HttpFetch = (url, init) =>
    whileRunning(async () => {
      if (!page.online) throw new TypeError('Failed to fetch')
      return answers.http(url, init)
    })
  const readServedFile = (url: string): Response => {
    const path = decodeURIComponent(new URL(url).pathname.replace('/_capacitor_file_', ''))
    try {
      return new Response(readFileSync(fileOnDevice(device, path)))
    } catch {
      return new Response('', { status: 404 })
    }
  }

  const callPreferences = (method: string, options: object) =>
    native.call('Preferences', method, options) as Promise<{ value: string | null; keys: string[] }>

  return {
    platform: device.platform,
    plugins: createPluginHandles(native, pluginEvents),
    hasPlugin: (name: keyof PhonePlugins) => native.plugins().includes(name),
    clock: native.clock,
    random,
    randomBytes: (count) => Uint8Array.from({ length: count }, () => Math.floor(random() * 256)),
    timeZone: () => answers.timeZone,
    preferences: {
      get: async (key) => (await callPreferences('get', { key })).value,
      set: async (key, value) => {
        await callPreferences('set', { key, value })
      },
      remove: async (key) => {
        await callPreferences('remove', { key })
      },
      keys: async () => (await callPreferences('keys', {})).keys,
    },
    screenStore: {
      getItem: (key) => screenTexts.get(key) ?? null,
      setItem: (key, value) => void screenTexts.set(key, value),
      texts: () => [...screenTexts.values()],
    },
    shelf: (database, store) => shelfOn(device, `${database}/${store}`),
    fileUrl: (uri) => uri.replace(/^file:\/\//, servedFiles),
    fetch: device.platform === 'web' ? http : wholeBodies(http),
    pageFetch: (url, init) =>
      url.startsWith(servedFiles) ? whileRunning(async () => readServedFile(url)) : http(url, init),
    events,
    page: {
      alone: () => Promise.resolve(),
      hidden: () => page.hidden,
      online: () => page.online,
      breathe: () => Promise.resolve(),
      onHide: onPage('hide'),
      onShow: onPage('show'),
      onLeave: onPage('leave'),
      onOnline: onPage('online'),
      onOffline: onPage('offline'),
      guardLeaving: (busy, finish) => {
        on('page before leaving', () => {
          if (busy()) {
            finish()
            page.held = true
          }
        })
      },
    },
    dialogs: {
      confirm: (text) =>
        whileRunning(async () => {
          dialogTexts.push(text)
          return answers.confirm(text)
        }),
      alert: (text) =>
        whileRunning(async () => {
          dialogTexts.push(text)
        }),
    },
    position: () =>
      whileRunning(async () => {
        if (typeof answers.position === 'object') return answers.position
        throw Object.assign(new Error(answers.position), { code: positionFailure[answers.position] })
      }),
    speak: (text) => {
      if (answers.speech && native.running) spoken.push(text)
      return answers.speech
    },
    download: (name, pieces) => void downloads.set(name, pieces.join('')),
    scaleImage: async (dataUrl) => dataUrl,

    native,
    answers,
    dialogTexts,
    spoken,
    downloads,
    listenerCount: () => [...listeners.values()].reduce((sum, { size }) => sum + size, pluginEvents.count()),
    advance: clock.advance,
    settle,
    finish: async (work) => {
      let done = false
      const end = () => {
        done = true
      }
      work.then(end, end)
      // Without power nothing ends any more, and the clock belongs to the next start.
      for (await settle(); !done && native.running; ) await clock.advance(10)
      return work
    },
    hide: () => native.setBackground(true),
    show: () => native.setBackground(false),
    setOnline: (online) => {
      page.online = online
      emit(online ? 'page online' : 'page offline')
    },
    leave: () => {
      page.held = false
      emit('page before leaving')
      if (!page.held) emit('page leave')
      return !page.held
    },
    restart: () => {
      native.end()
      return startPhone(device, clock, { ...given, answers })
    },
  }
}

/** A phone for tests: real files in a folder of its own, and time that only the test moves. */
export const simulatePhone = (given: SimulatedPhoneOptions = {}): SimulatedPhone => {
  const clock = createTestClock(new Date(given.now ?? '2026-03-02T10:00:00+08:00').getTime())
  const device: Device = { platform: given.platform ?? 'web', folder: temporaryFolder(), clock }
  const preferences = createPreferences(device)
  for (const [key, value] of Object.entries(given.stored ?? {})) {
    preferences.set?.({ key, value: typeof value === 'string' ? value : JSON.stringify(value) }, 1)
  }
  return startPhone(device, clock, given)
}
