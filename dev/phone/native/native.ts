import type { PermissionState } from '@capacitor/core'
import type { Clock, HttpFetch } from '#src/platform/phone'
import { type Device, remembered } from './device'
import { createNotificationTray, type NotificationTray } from './notification-tray'
import { createOutside, type Outside } from './outside'
import { createPlugins } from './plugins'
import { createScheduler } from './plugins/notices/scheduler'
import { createSurroundings, type Surroundings } from './surroundings'
import type { NativeEvent, Shown, System } from './system'

export interface NativeCall {
  plugin: string
  method: string
  /** As the native side got them; long texts are cut. */
  options: Record<string, unknown>
  at: number
}

/** What goes wrong, once. */
export interface Fault {
  /** Any plugin or method when missing. */
  plugin?: string
  method?: string
  /** The nth such call from now on; the next one when missing. */
  nth?: number
  /** The call fails; it never answers; or the phone loses its power, and the page with it. */
  how: 'reject' | 'hang' | 'power-cut'
  error?: { message: string; code?: string }
  /**
   * How much of the call still reaches the disk: nothing (0, also when missing), all but the answer (1),
   * or a part of the data of a write. What is whole or not at all, such as a rename, then doesn't happen.
   */
  share?: number
}

type Methods = Record<string, (options: Record<string, unknown>, share: number) => unknown>

/** The native half of the app while it runs. It ends with the app or with the power. */
export interface Native {
  readonly running: boolean
  /** Settles when the app has ended or the power is gone. */
  readonly ended: Promise<void>
  readonly calls: NativeCall[]
  readonly shown: Shown[]
  readonly tray: NotificationTray
  readonly outside: Outside
  readonly surroundings: Surroundings
  readonly clock: Clock
  methodsOf(plugin: string): string[]
  plugins(): string[]
  call(plugin: string, method: string, options: unknown): Promise<unknown>
  onEvent(listener: (event: NativeEvent) => void): void
  emit(plugin: string, name: string, data: unknown): void
  setBackground(background: boolean): void
  /** What the user answered, or will have answered, when asked for notifications, bluetooth, … */
  setPermission(name: string, state: PermissionState): void
  fail(fault: Fault): void
  /** Answers a method's calls from now on, in place of the simulated plugin. */
  answer(plugin: string, method: string, answer: (options: never) => unknown): void
  end(): void
}

const keptEvents = [
  'backButton',
  'localNotificationActionPerformed',
  'pushNotificationActionPerformed',
  'pushTap',
  'pushToken',
  'registration',
  'registrationError',
]

/** A cut amid one of these leaves a part of its data; every other method happens whole or not at all. */
export const writesInParts = ['writeFile', 'appendFile', 'copy']

const forever = new Promise<never>(() => {})

const throughBridge = (value: unknown) => (value === undefined ? undefined : JSON.parse(JSON.stringify(value)))

const shorten = (options: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(options).map(([name, value]) => [
      name,
      typeof value === 'string' && value.length > 1000 ? `${value.slice(0, 1000)}…` : value,
    ]),
  )

export const startNative = (device: Device, http: HttpFetch): Native => {
  let running = true
  let background = false
  let reportEnd = () => {}
  const ended = new Promise<void>((resolve) => {
    reportEnd = resolve
  })
  const listeners: ((event: NativeEvent) => void)[] = []
  const faults: Fault[] = []
  const answers = new Map<string, (options: never) => unknown>()
  const calls: NativeCall[] = []
  const shown: Shown[] = []
  const permissions = remembered<Record<string, PermissionState>>(device, 'permissions', {})

  const clock: Clock = {
    now: device.clock.now,
    after: (ms, task) => device.clock.after(ms, () => running && task()),
  }
  const end = () => {
    running = false
    reportEnd()
  }
  const emit = (plugin: string, name: string, data: unknown) => {
    const event = { plugin, name, data: throughBridge(data), kept: keptEvents.includes(name) }
    if (running) for (const listener of listeners) listener(event)
  }
  const setBackground = (next: boolean) => {
    if (next === background) return
    background = next
    emit('App', 'appStateChange', { isActive: !background })
    emit('App', background ? 'pause' : 'resume', null)
  }
  const setPermission = (name: string, state: PermissionState) =>
    permissions.set({ ...permissions.get(), [name]: state })
  const system: System = {
    platform: device.platform,
    clock,
    http,
    inBackground: () => background,
    sendToBackground: () => setBackground(true),
    closeApp: () => {
      emit('Hand', 'closed', null)
      end()
    },
    show: (what, text) => {
      shown.push({ what, text })
      emit('Hand', 'shown', { what, text })
    },
    permission: (name) => permissions.get()[name] ?? 'prompt',
    askPermission: (name) => {
      const state = permissions.get()[name] ?? 'prompt'
      if (state !== 'prompt') return state
      setPermission(name, 'granted')
      return 'granted'
    },
    emit,
  }
  const tray = createNotificationTray({ ...device, clock })
  const scheduler = createScheduler(device, system, tray)
  const surroundings = createSurroundings(device, system, () => setBackground(false))
  const plugins = createPlugins(device, system, tray, scheduler, surroundings) as Record<string, Methods>
  const outside = createOutside(device, system, tray, scheduler, surroundings.call, () => setBackground(false))

  const nextFault = (plugin: string, method: string): Fault | undefined => {
    const matching = faults.filter(
      (fault) => (fault.plugin ?? plugin) === plugin && (fault.method ?? method) === method,
    )
    for (const fault of matching) fault.nth = (fault.nth ?? 1) - 1
    const due = matching.find((fault) => fault.nth === 0)
    if (due) faults.splice(faults.indexOf(due), 1)
    return due
  }

  const run = async (plugin: string, method: string, options: Record<string, unknown>) => {
    const carryOut = answers.get(`${plugin}.${method}`) ?? plugins[plugin]?.[method]
    if (!carryOut) {
      throw Object.assign(new Error(`"${plugin}.${method}()" is not implemented on ${device.platform}`), {
        code: 'UNIMPLEMENTED',
      })
    }
    const fault = nextFault(plugin, method)
    if (fault?.how === 'reject') throw Object.assign(new Error(fault.error?.message ?? '模拟的失败'), fault.error)
    if (fault?.how === 'hang') return forever
    if (fault?.how === 'power-cut') {
      const share = fault.share ?? 0
      try {
        if (share === 1 || (share > 0 && writesInParts.includes(method))) carryOut(options as never, share)
      } finally {
        // Nobody is left to hear of a failure.
        end()
      }
      return forever
    }
    return throughBridge(await carryOut(options as never, 1))
  }

  return {
    get running() {
      return running
    },
    ended,
    calls,
    shown,
    tray,
    outside,
    surroundings,
    clock,
    plugins: () => Object.keys(plugins),
    methodsOf: (plugin) => Object.keys(plugins[plugin] ?? {}),
    call: (plugin, method, given) => {
      if (!running) return forever
      const options = throughBridge(given) ?? {}
      calls.push({ plugin, method, options: shorten(options), at: clock.now() })
      // What was still under way when the power went never answers.
      return run(plugin, method, options).then(
        (answer) => (running ? answer : forever),
        (error) => (running ? Promise.reject(error) : forever),
      )
    },
    onEvent: (listener) => listeners.push(listener),
    emit,
    setBackground,
    setPermission,
    fail: (fault) => faults.push({ ...fault }),
    answer: (plugin, method, answer) => answers.set(`${plugin}.${method}`, answer),
    end,
  }
}
