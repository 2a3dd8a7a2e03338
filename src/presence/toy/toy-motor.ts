import type { Clock } from '#src/platform/phone'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import { pause } from '#src/runtime/basics/within'
import type { ToyLink } from './toy-link'
import type { ToyReason } from './toy-rules'
import { isStopFrame, levelOfFrame } from './wire-rules'

/**
 * The level of one connected device. It keeps one promise: while the device may be running, a stop is on its way,
 * by a timer or, after a failed write, again and again until one arrives.
 */
export interface ToyMotor {
  /** As last written. */
  level(): number
  isDrivenByRole(): boolean
  /** The level that the device has, or is about to get. */
  wanted(): number
  /** Something that can start the device was sent, or is about to be, and no stop has arrived since. */
  mayRun(): boolean
  /** The user's slider: at most one write in 100 ms, and the last level wins. */
  slide(level: number): Promise<void>
  driveByRole(level: number, seconds: number): Promise<void>
  /** Lowers the level without giving a role more time. */
  lowerTo(level: number): Promise<void>
  stop(reason?: ToyReason): Promise<void>
  /** At once and as they are. */
  sendBytes(bytes: number[]): Promise<void>
  /** Before a disconnection: nothing starts the device any more, and a stop gets its last tries. Never fails. */
  windDown(): Promise<void>
  /** The device is gone: nothing more is written or told. */
  release(): void
}

export interface MotorListener {
  changed(reason?: ToyReason): void
  failed(message: string): void
}

interface Order {
  level: number
  /** Set when a role gave the order. */
  roleUntil?: number
  reason?: ToyReason
}

const SLIDER_GAP_MS = 100
const AUTO_STOP_MS = 10 * MINUTE_MS
const STOP_AGAIN_MS = 1000
const LAST_TRIES = 3
const LAST_TRY_GAP_MS = 300

export const createToyMotor = (clock: Clock, link: ToyLink, listener: MotorListener): ToyMotor => {
  let written: Order = { level: 0 }
  let newest = written
  let writtenAt = Number.NEGATIVE_INFINITY
  let chain: Promise<unknown> = Promise.resolve()
  let released = false
  let windsDown = false
  /** Counted, for raw bytes may start the device while a stop is being written. */
  let starts = 0
  let startsStopped = 0
  let cancelStop = () => {}
  let cancelSlide = () => {}

  /** A failure has been told to the listener, and has set off the next try. */
  const sendUnasked = (order: Order) => void send(order).catch(() => {})

  const stopAfter = (ms: number, reason?: ToyReason) => {
    cancelStop()
    cancelStop = clock.after(ms, () => sendUnasked({ level: 0, reason }))
  }

  /** The order takes the place of all that was planned before. */
  const plan = (order: Order) => {
    newest = order
    cancelSlide()
    cancelStop()
    if (order.level === 0) return
    if (order.roleUntil) stopAfter(order.roleUntil - clock.now(), 'ai-duration-elapsed')
    else stopAfter(AUTO_STOP_MS, 'auto-stop-timeout')
  }

  const write = async (order: Order) => {
    if (released) throw new Error('设备未连接。')
    // On a slow connection a stop must not wait behind every place that the slider has passed.
    if (order !== newest && order.level > 0) {
      if (order.roleUntil) throw new Error('强度刚被重新设置，这次没有发送')
      return
    }
    writtenAt = clock.now()
    if (order.level > 0) starts += 1
    const startsSoFar = starts
    try {
      await link.writeLevel(order.level)
    } catch (error) {
      if (!released) {
        if (order.level > 0) sendUnasked({ level: 0 })
        else stopAfter(STOP_AGAIN_MS, order.reason)
        listener.failed(messageOf(error))
      }
      throw new Error(`发送指令失败：${messageOf(error)}`)
    }
    writtenAt = clock.now()
    written = order
    if (order.level === 0) startsStopped = startsSoFar
    if (!released) listener.changed(order.reason)
  }

  const send = (order: Order): Promise<void> => {
    plan(order)
    const done = chain.then(() => write(order))
    chain = done.catch(() => {})
    return done
  }

  const requireInUse = () => {
    if (windsDown) throw new Error('设备未连接')
  }

  const slide = async (level: number) => {
    requireInUse()
    const order = { level }
    const wait = writtenAt + SLIDER_GAP_MS - clock.now()
    written = { level: written.level }
    if (level === 0 || wait <= 0) return send(order)
    plan(order)
    cancelSlide = clock.after(Math.min(wait, SLIDER_GAP_MS), () => sendUnasked(order))
  }

  return {
    level: () => written.level,
    isDrivenByRole: () => written.level > 0 && Boolean(written.roleUntil),
    wanted: () => newest.level,
    mayRun: () => newest.level > 0 || starts > startsStopped,
    slide,
    async driveByRole(level, seconds) {
      requireInUse()
      return send({ level, roleUntil: clock.now() + seconds * 1000 })
    },
    lowerTo: (level) => (newest.roleUntil ? send({ level, roleUntil: newest.roleUntil }) : slide(level)),
    stop: (reason) => send({ level: 0, reason }),

    async sendBytes(bytes) {
      requireInUse()
      const before = newest
      if (!isStopFrame(bytes)) starts += 1
      const startsSoFar = starts
      try {
        await link.writeBytes(bytes)
      } catch (error) {
        if (!released) sendUnasked({ level: 0 })
        throw new Error(`发送原始指令失败：${messageOf(error)}`)
      }
      // An order given meanwhile reaches the device after these bytes.
      if (released || newest !== before) return
      const level = levelOfFrame(bytes)
      if (level !== undefined) {
        written = { level }
        plan(written)
        listener.changed()
      }
      if (isStopFrame(bytes)) startsStopped = startsSoFar
      // Bytes that we cannot read may have started it all the same.
      else if (newest.level === 0) stopAfter(AUTO_STOP_MS, 'auto-stop-timeout')
    },

    async windDown() {
      windsDown = true
      for (let tries = 0; tries < LAST_TRIES && !released; tries += 1) {
        try {
          return await send({ level: 0 })
        } catch {
          await pause(clock, LAST_TRY_GAP_MS)
        }
      }
    },

    release() {
      released = true
      plan({ level: 0 })
    },
  }
}
