/*
 * Carries levels and raw bytes to one Bluetooth device. Opening connects, chooses a GATT path,
 * subscribes and shakes hands where the channels allow it, and ends by writing level 0. The path
 * is kept for later writes, which throw as long as there is none.
 */
import type { Phone } from '#src/platform/phone'
import { messageOf } from '#src/runtime/basics/value-rules'
import { pause } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import { canNotify, chooseGattPath, type GattPath, HANDSHAKE, intensityFrame } from './wire-rules'

/** One connection to one device. It knows frames, and nothing of who may send them when. */
export interface ToyLink {
  deviceId: string
  deviceName: string
  /** Connects, finds the way to the motor and stops it. */
  open(lost: () => void): Promise<void>
  writeLevel(level: number): Promise<void>
  writeBytes(bytes: number[]): Promise<void>
  /** Never fails. */
  close(): Promise<void>
}

export const TOY_TAG = '[MonsterPub]'

/** The phone needs a moment before it tells a device's services. */
const DISCOVERY_MS = 250
const AFTER_HANDSHAKE_MS = 80

/**
 * `Uint8Array` keeps the low eight bits of a number, so 256 would be sent as 0.
 */
const viewOf = (bytes: number[]) => new DataView(Uint8Array.from(bytes).buffer)

export const createToyLink = (phone: Phone, deviceId: string, deviceName: string): ToyLink => {
  const ble = phone.plugins.BluetoothLe
  let path: GattPath | undefined

  const readPath = async () => {
    await pause(phone.clock, DISCOVERY_MS)
    return chooseGattPath(await ble.getServices(deviceId))
  }

  // Has the phone look up the services afresh, where `readPath` alone takes those it already
  // knows.
  const rediscover = async () => {
    await ble.discoverServices(deviceId)
    return readPath()
  }

  /** Nothing of what the device tells is used, but some only obey who listens. */
  const listen = async ({ service, status, control }: GattPath) => {
    const channels = [
      [status, '订阅状态通道失败，继续连接流程'],
      [control, '订阅控制通道通知失败，不影响写入'],
    ] as const
    for (const [channel, failure] of channels) {
      // Either channel may be missing or unable to notify; a failed subscription is logged and the
      // next one still tried.
      if (!channel || !canNotify(channel)) continue
      await logFailure(`${TOY_TAG} ${failure}`, () => ble.startNotifications(deviceId, service, channel.uuid, () => {}))
    }
  }

  const shakeHands = async ({ service, status }: GattPath) => {
    if (!status?.properties.write) return
    for (const frame of HANDSHAKE) await ble.write(deviceId, service, status.uuid, viewOf(frame))
    await pause(phone.clock, AFTER_HANDSHAKE_MS)
  }

  const writeBytes = async (bytes: number[]) => {
    if (!path) throw new Error('当前玩具控制特征不可写')
    const { service, control } = path
    const method = control.properties.writeWithoutResponse ? 'writeWithoutResponse' : 'write'
    await ble[method](deviceId, service, control.uuid, viewOf(bytes))
  }

  const writeLevel = async (level: number) => {
    try {
      await writeBytes(intensityFrame(level))
    } catch (error) {
      // Only a missing characteristic earns a second try here; other errors go straight to the
      // caller. The new path also serves later writes, raw bytes included, which have no retry of
      // their own.
      if (!/characteristic\s*not\s*found/i.test(messageOf(error))) throw error
      console.warn(`${TOY_TAG} 写入时 GATT 特征缺失，刷新服务后重试一次`)
      path = await rediscover()
      await writeBytes(intensityFrame(level))
    }
  }

  return {
    deviceId,
    deviceName,
    async open(lost) {
      // A report without an id is taken to mean this device.
      await ble.connect(deviceId, (goneId) => (!goneId || goneId === deviceId) && lost())
      const found = await readPath().catch(rediscover)
      path = found
      await listen(found)
      await logFailure(`${TOY_TAG} 设备信息握手失败，继续尝试控制`, () => shakeHands(found))
      // Not caught, unlike the handshake: a device that cannot be told to stop does not count as
      // open.
      await writeLevel(0)
    },
    writeLevel,
    writeBytes,
    close: () => logFailure(`${TOY_TAG} 断开连接失败`, () => ble.disconnect(deviceId)),
  }
}
