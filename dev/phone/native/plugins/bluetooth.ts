/*
 * Simulates Bluetooth with one toy that can be found, connected and driven by writes, and two
 * devices that can merely be found. The plugin methods and `trouble` share one state object, so a
 * toy that drops out of reach also fails later connects and writes. Scan results and
 * disconnections reach the app as events, while a change of the motor is shown to the user.
 */
import type { BleCharacteristic, BluetoothLePlugin } from '@capacitor-community/bluetooth-le'
import { type NativePlugin, refuse } from '../plugin'
import type { System } from '../system'

/**
 * Puts a short id of four hex digits into the standard Bluetooth base UUID: `9001` becomes
 * `00009001-0000-1000-8000-00805f9b34fb`.
 */
const long = (uuid: string) => `0000${uuid}-0000-1000-8000-00805f9b34fb`

const characteristic = (uuid: string, abilities: string[]): BleCharacteristic => ({
  uuid: long(uuid),
  descriptors: [],
  properties: {
    broadcast: false,
    read: abilities.includes('read'),
    writeWithoutResponse: abilities.includes('writeWithoutResponse'),
    write: abilities.includes('write'),
    notify: abilities.includes('notify'),
    indicate: false,
    authenticatedSignedWrites: false,
    extendedProperties: false,
  },
})

const toy = { deviceId: '5A:3E:00:00:90:00', name: 'MONSTERPUB' }
/**
 * The second has no name, so an app that scans also meets a result without one.
 */
const others = [{ deviceId: 'C8:0F:10:2B:77:41', name: '客厅音箱' }, { deviceId: '7D:42:9A:E0:15:C3' }]

export type ToyTrouble = 'drops' | 'appears' | 'fails a write'

export interface Bluetooth {
  plugin: NativePlugin<BluetoothLePlugin>
  /** What the toy's motor really does. It keeps running until it is told otherwise or switched off. */
  level(): number
  trouble(trouble: ToyTrouble): void
}

/** The phone's Bluetooth, with one toy and two other devices near it. */
export const createBluetooth = (system: System): Bluetooth => {
  const now = { near: true, scanning: false, connected: false, failsNext: false, level: 0 }

  const report = (device: { deviceId: string; name?: string }, rssi: number) =>
    system.emit('BluetoothLe', 'onScanResult', { device, localName: device.name, rssi, uuids: [] })
  // `refuse` throws, so nothing after this check runs without a connection.
  const needConnection = () => {
    if (!now.connected) refuse('Not connected to device.')
  }
  const run = (level: number) => {
    // Repeating the current level shows nothing; just a change does.
    if (level !== now.level) system.show('toy', level ? `正在以强度 ${level} 运行` : '停下了')
    now.level = level
  }
  const hangUp = () => {
    // Hanging up twice sends one event. The motor's level is left alone here.
    if (now.connected) system.emit('BluetoothLe', `disconnected|${toy.deviceId}`, null)
    now.connected = false
  }

  const plugin: Bluetooth['plugin'] = {
    initialize: () => {},
    isEnabled: () => ({ value: system.permission('bluetooth') === 'granted' }),
    requestEnable: () => {
      if (system.askPermission('bluetooth') !== 'granted') refuse('requestEnable failed.')
    },
    requestLEScan: () => {
      now.scanning = true
      // The results are sent during the call itself, so a listener has to be in place before the
      // scan starts.
      for (const device of others) report(device, -78)
      if (now.near) report(toy, -52)
    },
    stopLEScan: () => {
      now.scanning = false
    },
    connect: ({ deviceId }) => {
      if (deviceId !== toy.deviceId || !now.near) refuse('Connection timeout.')
      now.connected = true
    },
    disconnect: hangUp,
    discoverServices: needConnection,
    getServices: () => {
      needConnection()
      const status = characteristic('9001', ['write', 'notify'])
      const control = characteristic('9002', ['writeWithoutResponse'])
      return { services: [{ uuid: long('9000'), characteristics: [status, control] }] }
    },
    startNotifications: needConnection,
    stopNotifications: () => {},
    write: ({ characteristic }) => {
      needConnection()
      if (characteristic !== long('9001')) refuse('Writing characteristic failed.')
    },
    writeWithoutResponse: ({ characteristic, value }) => {
      needConnection()
      if (characteristic !== long('9002')) refuse('Characteristic not found.')
      // Fails one write and then clears itself. The level stays as it was, and a write to a wrong
      // characteristic doesn't use the failure up.
      if (now.failsNext) {
        now.failsNext = false
        refuse('Writing characteristic failed.')
      }
      // Spaces are dropped and the last two bytes must be equal: `a0 98 02 0a 0a` gives `0a`,
      // level 10. Other data are accepted without effect. `00` is a non-empty string, so it passes
      // the check below and stops the motor.
      const level = /^a09802(..)\1$/i.exec(String(value).replaceAll(' ', ''))?.[1]
      if (level) run(Number.parseInt(level, 16))
    },
  }

  return {
    plugin,
    level: () => now.level,
    trouble(trouble) {
      if (trouble === 'fails a write') now.failsNext = true
      else now.near = trouble === 'appears'
      // A running scan reported its devices when it began, so a toy that turns up later needs a
      // report of its own.
      if (trouble === 'appears' && now.scanning) report(toy, -52)
      if (trouble !== 'drops') return
      // The motor stops before the connection ends, so the app hears of the disconnection when the
      // level is already 0.
      run(0)
      hangUp()
    },
  }
}
