import type { PluginListenerHandle } from '@capacitor/core'
import type { BleClientInterface } from '@capacitor-community/bluetooth-le'

type Call = (method: string, options?: object) => Promise<unknown>
type Listen = (event: string, listener: (data: unknown) => void) => Promise<PluginListenerHandle>

const hexOf = (bytes: DataView) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('hex')
const bytesOf = (hex: string) => new DataView(Uint8Array.from(Buffer.from(hex, 'hex')).buffer)

/** The Bluetooth client's own calls, over the plugin below it. */
export const createBluetoothHandle = (call: Call, listen: Listen) => {
  let scan: PluginListenerHandle | undefined
  const client: Partial<BleClientInterface> = {
    initialize: async (options) => void (await call('initialize', options)),
    isEnabled: async () => ((await call('isEnabled')) as { value: boolean }).value,
    requestEnable: async () => void (await call('requestEnable')),
    requestLEScan: async (options, found) => {
      scan = await listen('onScanResult', found as (data: unknown) => void)
      await call('requestLEScan', options)
    },
    stopLEScan: async () => {
      await scan?.remove()
      await call('stopLEScan')
    },
    connect: async (deviceId, lost) => {
      await listen(`disconnected|${deviceId}`, () => lost?.(deviceId))
      await call('connect', { deviceId })
    },
    disconnect: async (deviceId) => void (await call('disconnect', { deviceId })),
    discoverServices: async (deviceId) => void (await call('discoverServices', { deviceId })),
    getServices: async (deviceId) =>
      (
        (await call('getServices', { deviceId })) as {
          services: Awaited<ReturnType<BleClientInterface['getServices']>>
        }
      ).services,
    startNotifications: async (deviceId, service, characteristic, heard) => {
      await listen(`notification|${deviceId}|${service}|${characteristic}`, (data) =>
        heard(bytesOf((data as { value: string }).value)),
      )
      await call('startNotifications', { deviceId, service, characteristic })
    },
    write: async (deviceId, service, characteristic, value) =>
      void (await call('write', { deviceId, service, characteristic, value: hexOf(value) })),
    writeWithoutResponse: async (deviceId, service, characteristic, value) =>
      void (await call('writeWithoutResponse', { deviceId, service, characteristic, value: hexOf(value) })),
  }
  return client
}
