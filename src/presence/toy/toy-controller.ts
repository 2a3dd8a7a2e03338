/*
 * Joins scanning, connecting and level-setting for one device into a single status that listeners
 * follow. A connection is a link plus a motor, held together in `device`; slider and role levels
 * are fitted to `cap` before the motor gets them. Connecting first ends a running scan, then winds
 * down the device held so far, and only then opens the new link. The motor reports back through
 * `emit` and `showError`, so its timed stops and failed writes reach the listeners too.
 */
import { messageOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { createToyLink, TOY_TAG, type ToyLink } from './toy-link'
import { createToyMotor, type ToyMotor } from './toy-motor'
import { createToyRadio } from './toy-radio'
import {
  clampLevel,
  DEFAULT_CAP,
  DEFAULT_TOY_NAME,
  effectiveLevel,
  intensityResult,
  roleSeconds,
  type ScannedDevice,
  type ToyIntensityResult,
  type ToyReason,
  type ToyStatus,
} from './toy-rules'
import { parseHex, spellHex } from './wire-rules'

/** Drives one Bluetooth toy. Every failure is thrown as a sentence for the user. */
export interface ToyController {
  /** Takes the stored cap, and lends the driver to the roles' tool. */
  start(): void
  /** Lets go of the device when a minor has come to take part, and ends a role's level when the switch is off. */
  heedRecords(): void
  status(): ToyStatus
  onStatusChange(listener: (status: ToyStatus) => void): () => void
  scan(onDeviceFound: (device: ScannedDevice) => void): Promise<ScannedDevice[]>
  connect(deviceId: string, name?: string): Promise<{ deviceId: string; deviceName: string }>
  disconnect(): Promise<void>
  setMaxIntensity(level: number): void
  /** The user's slider; it takes the control back from the role. */
  setIntensity(level: number): Promise<void>
  stop(): Promise<void>
  /** The user's stop button: no role can start the device for a while. */
  manualStop(): Promise<void>
  sendRawHex(text: string): Promise<{ ok: true; bytesSent: number; message: string }>
  aiSetIntensity(level: number, durationSeconds?: number): Promise<ToyIntensityResult>
}

/**
 * Counted from `manualStop`: pressed at 100 000 ms, it has `aiSetIntensity` refuse until 115 000,
 * even for level 0.
 */
const LOCK_OUT_MS = 15_000

export const createToyController = (rt: Runtime): ToyController => {
  const radio = createToyRadio(rt.phone)
  const listeners = new Set<(status: ToyStatus) => void>()
  // Spread last in `status()`, so its fields win over the held device's; that is how a name can be
  // shown before `device` is set and after it is gone.
  let state: Pick<ToyStatus, 'status'> & Partial<ToyStatus> = { status: 'idle' }
  let device: { link: ToyLink; motor: ToyMotor } | undefined
  // `end` cuts the scan short; `done` settles when it is over and never rejects.
  let scanning: { end(): void; done: Promise<unknown> } | undefined
  let connecting = false
  let cap = DEFAULT_CAP
  let lockedOutUntil = 0
  let inFront = true
  let watchesApp = false

  const status = (): ToyStatus => ({
    deviceId: device?.link.deviceId ?? '',
    deviceName: device?.link.deviceName ?? '',
    holdsDevice: Boolean(device),
    intensity: device?.motor.level() ?? 0,
    maxIntensity: cap,
    controlSource: device?.motor.isDrivenByRole() ? 'ai' : null,
    ...state,
  })

  // The set is copied, so a listener may unsubscribe during the round. `reason` goes out with this
  // one report and is not kept in `state`.
  const emit = (reason?: ToyReason) => {
    for (const listener of [...listeners]) {
      void logFailure(TOY_TAG, () => listener({ ...status(), ...(reason && { reason }) }))
    }
  }

  // Replaces the state whole, so an old `error` or `leftRunning` does not outlive the next change.
  const become = (next: typeof state, reason?: ToyReason) => {
    state = next
    emit(reason)
  }

  // Leaves `device` held: after a failed write the motor must still be reachable for a stop.
  const showError = (error: unknown) => become({ status: 'error', error: messageOf(error) })

  const requireMotor = (refusal: string): ToyMotor => {
    if (!device) throw new Error(refusal)
    return device.motor
  }

  // The motor is released before it is dropped, which cancels its timers and makes its later
  // writes throw.
  const forgetDevice = () => {
    device?.motor.release()
    device = undefined
  }

  const stop = async (reason?: ToyReason) => device?.motor.stop(reason)

  const stopOnLeaving = () => {
    if (device?.motor.mayRun()) void logFailure(TOY_TAG, () => stop('background-auto-stop'))
  }

  /** An incoming call makes the app inactive too, though its page may stay visible. */
  const watchApp = async () => {
    if (watchesApp) return
    await rt.phone.plugins.App.addListener('appStateChange', ({ isActive }) => {
      inFront = isActive
      if (!isActive) stopOnLeaving()
    })
    // The phone keeps the connection when the page is loaded anew; the timers are gone then.
    rt.phone.page.onLeave(stopOnLeaving)
    // Set last, so that a failed registration is tried again at the next connection.
    watchesApp = true
  }

  const runScan = async (onDeviceFound: (device: ScannedDevice) => void, ended: Promise<void>) => {
    await radio.prepare().catch((error) => {
      showError(error)
      throw error
    })
    become({ status: 'scanning' })
    const found = await radio.scan(onDeviceFound, ended).catch((error) => {
      showError(error)
      throw new Error(`扫描失败：${messageOf(error)}`)
    })
    // A scan does not end a connection, so the status returns to 'connected' if a device is held.
    become({ status: device ? 'connected' : 'idle' })
    return found
  }

  // The wait matters: a scan sets the status once more as it ends, which would otherwise overwrite
  // 'connecting'.
  const stopScan = async () => {
    scanning?.end()
    await scanning?.done
  }

  // `held` is compared after the wait because the device may have been lost meanwhile. `mayRun()`
  // still answers after release, from its count of starts that no stop has followed.
  const disconnect = async () => {
    const held = device
    await held?.motor.windDown()
    // Forgotten first: the phone reports this end like the loss of a device.
    if (device === held) forgetDevice()
    await held?.link.close()
    if (held) lockedOutUntil = 0
    if (!device) become({ status: 'idle', leftRunning: held?.motor.mayRun() })
  }

  const openLink = async (link: ToyLink) => {
    const { deviceId, deviceName } = link
    // Catches a loss while the link is still opening, when the callback finds no `device` to
    // forget.
    let gone = false
    become({ status: 'connecting', deviceId, deviceName })
    try {
      await watchApp()
      await link.open(() => {
        gone = true
        // A late report from an earlier link must not drop the present device.
        if (device?.link !== link) return
        const { motor } = device
        forgetDevice()
        become({ status: 'disconnected', deviceName, leftRunning: motor.mayRun() }, 'device-lost')
      })
      if (gone) throw new Error('设备已断开连接')
    } catch (error) {
      showError(error)
      await link.close()
      throw new Error(`连接失败：${messageOf(error)}`)
    }
    // Made only once `open` has written level 0, which is the level a new motor assumes.
    device = { link, motor: createToyMotor(rt.phone.clock, link, { changed: emit, failed: showError }) }
    become({ status: 'connected' })
    return { deviceId, deviceName }
  }

  const setMaxIntensity = (level: number) => {
    cap = clampLevel(level)
    // With level 45 wanted, a new cap of 30 lowers it to 30, and a cap of 5 stops it, being below
    // the lowest level. A failed write has already been shown by the motor's listener.
    if (device && device.motor.wanted() > cap) device.motor.lowerTo(effectiveLevel(cap, cap)).catch(() => {})
    emit()
  }

  const aiSetIntensity = async (level: number, durationSeconds?: number) => {
    const motor = requireMotor('设备未连接')
    if (rt.phone.clock.now() < lockedOutUntil) throw new Error('用户已手动停止，当前不可用')
    const requested = clampLevel(level)
    // With a cap of 50, 80 becomes 50, 4 is raised to 10, and 0 stays 0, which passes the next two
    // checks.
    const applied = effectiveLevel(requested, cap)
    // A reply may go on after a failed write, or after the user has left; it does not undo those stops.
    if (applied > 0 && state.status === 'error') throw new Error('设备未连接')
    if (applied > 0 && !inFront) throw new Error('应用已切到后台，当前不可用')
    await motor.driveByRole(applied, roleSeconds(durationSeconds))
    return intensityResult(requested, applied, cap)
  }

  return {
    start() {
      setMaxIntensity(rt.records.settings().bleDevice.maxIntensity || DEFAULT_CAP)
      // Also false during a scan or after a failed write, though a device may be held.
      const isConnected = () => state.status === 'connected' && Boolean(device)
      rt.controllers.registerDeviceController({ isConnected, aiSetIntensity })
    },
    heedRecords() {
      if (!device) return
      // Disconnecting sends the stop itself. The branch below spares a level that the user's
      // slider has set.
      if (rt.roles.isWithMinor(rt.roles.activeRoleId())) void disconnect()
      else if (device.motor.isDrivenByRole() && !rt.records.settings().bleDevice.aiControlEnabled) {
        void logFailure(TOY_TAG, stop)
      }
    },
    status,
    onStatusChange(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    async scan(onDeviceFound) {
      if (scanning) throw new Error('正在扫描中，请稍候。')
      if (connecting) throw new Error('正在连接中，请稍候。')
      // The promise's executor runs at once, so `end` is the real resolver before `scanning`
      // stores it.
      let end = () => {}
      const found = runScan(onDeviceFound, new Promise((resolve) => (end = resolve))).finally(() => {
        scanning = undefined
      })
      scanning = { end, done: found.catch(() => {}) }
      return found
    },

    async connect(deviceId, name) {
      if (!deviceId) throw new Error('缺少 deviceId，无法连接。')
      if (connecting) throw new Error('正在连接中，请稍候。')
      // Set before the first wait, so that neither a second connection nor a scan can slip in
      // between.
      connecting = true
      try {
        await stopScan()
        // Comes before the disconnection: if Bluetooth is not ready, the held device stays
        // connected.
        await radio.prepare()
        if (device) await disconnect()
        return await openLink(createToyLink(rt.phone, deviceId, name || DEFAULT_TOY_NAME))
      } finally {
        connecting = false
      }
    },
    disconnect,

    setMaxIntensity,
    setIntensity: async (level) => requireMotor('设备未连接。').slide(effectiveLevel(level, cap)),
    stop: () => stop(),
    manualStop() {
      // Set before the stop is written, so a role's order arriving meanwhile is refused.
      lockedOutUntil = rt.phone.clock.now() + LOCK_OUT_MS
      return stop('manual-stop')
    },

    async sendRawHex(text) {
      const motor = requireMotor('设备未连接')
      const bytes = parseHex(text)
      // Sent through the motor, which counts a possible start and plans a stop for it.
      await motor.sendBytes(bytes)
      return { ok: true, bytesSent: bytes.length, message: `已发送 ${bytes.length} 字节: ${spellHex(bytes)}` }
    },
    aiSetIntensity,
  }
}
