import type { Phone } from '#src/platform/phone'
import { messageOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import { TOY_TAG } from './toy-link'
import { type ScannedDevice, TOY_NAME_PATTERN } from './toy-rules'

/** The phone's Bluetooth before there is a connection. */
export interface ToyRadio {
  /** Makes sure that Bluetooth is ready and on; asks the user where it is off. */
  prepare(): Promise<void>
  /** Listens for ten seconds, or until `ended` settles. */
  scan(onDeviceFound: (device: ScannedDevice) => void, ended: Promise<void>): Promise<ScannedDevice[]>
}

const SCAN_MS = 10_000

export const createToyRadio = (phone: Phone): ToyRadio => {
  let initialised: Promise<void> | undefined
  const ble = () => phone.plugins.BluetoothLe

  return {
    async prepare() {
      const client = ble()
      initialised ??= client.initialize({ androidNeverForLocation: true }).catch((error) => {
        initialised = undefined
        throw new Error(`蓝牙初始化失败：${messageOf(error)}`)
      })
      await initialised
      if (await client.isEnabled().catch(() => false)) return
      await client.requestEnable().catch(() => {
        throw new Error('蓝牙未开启，且用户未同意开启。请手动打开蓝牙后重试。')
      })
    },

    async scan(onDeviceFound, ended) {
      const seen = new Map<string, ScannedDevice>()
      await ble().requestLEScan({ allowDuplicates: false }, ({ device, localName, rssi }) => {
        const { deviceId } = device
        // A device tells its name in some of its reports only.
        const name = device.name || localName || seen.get(deviceId)?.name || ''
        const found = { deviceId, name, rssi, isTarget: TOY_NAME_PATTERN.test(name) }
        seen.set(deviceId, found)
        void logFailure(TOY_TAG, () => onDeviceFound(found))
      })
      await within(phone.clock, SCAN_MS, ended)
      await logFailure(`${TOY_TAG} 停止扫描失败`, () => ble().stopLEScan())
      return [...seen.values()]
    },
  }
}
