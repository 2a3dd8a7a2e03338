import type { BleCharacteristic, BluetoothLePlugin } from '@capacitor-community/bluetooth-le'
import { type NativePlugin, refuse } from '../plugin'
import type { System } from '../system'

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

/** The phone's Bluetooth with one toy device near it; the log of calls shows what was written to it. */
export const createBluetooth = (system: System): NativePlugin<BluetoothLePlugin> => {
  let connected = ''
  const needConnection = () => {
    if (!connected) refuse('Not connected to device.')
  }
  return {
    initialize: () => {},
    isEnabled: () => ({ value: system.permission('bluetooth') === 'granted' }),
    requestEnable: () => {
      system.askPermission('bluetooth')
    },
    requestLEScan: () =>
      system.emit('BluetoothLe', 'onScanResult', { device: toy, localName: toy.name, rssi: -52, uuids: [] }),
    stopLEScan: () => {},
    connect: ({ deviceId }) => {
      if (deviceId !== toy.deviceId) refuse('Device not found.')
      connected = deviceId
    },
    disconnect: () => {
      connected = ''
    },
    discoverServices: needConnection,
    getServices: () => {
      needConnection()
      const status = characteristic('9001', ['write', 'notify'])
      const control = characteristic('9002', ['writeWithoutResponse'])
      return { services: [{ uuid: long('9000'), characteristics: [status, control] }] }
    },
    startNotifications: needConnection,
    stopNotifications: () => {},
    write: needConnection,
    writeWithoutResponse: needConnection,
  }
}
