/*
 * Gives the page its plugins as proxies, so that no list of methods is needed. Calls go to the
 * native half, and events come back through `events`. Only `BluetoothLe` has a handle of its own.
 */
import type { PhonePlugins } from '#src/platform/plugins/index'
import { createBluetoothHandle } from './bluetooth-handle'
import type { Native } from './native/native'
import type { PluginEvents } from './plugin-events'

/** Plugins as the page holds them. */
export const createPluginHandles = (native: Native, events: PluginEvents): PhonePlugins => {
  native.onEvent(events.deliver)

  const addListener = (plugin: string) => async (name: string, listener: (data: unknown) => void) => {
    const stop = events.listen(plugin, name, listener)
    return { remove: async () => stop() }
  }
  const handleOf = (plugin: string) =>
    new Proxy(
      {},
      {
        // Any other name yields a function, so a method the plugin lacks fails when called, not
        // when looked up.
        get: (_target, method: string) => {
          if (method === 'addListener') return addListener(plugin)
          if (method === 'removeAllListeners') return async () => events.forget(plugin)
          return (options: unknown) => native.call(plugin, method, options)
        },
      },
    )
  const bluetooth = createBluetoothHandle(
    (method, options) => native.call('BluetoothLe', method, options),
    addListener('BluetoothLe'),
  )
  return new Proxy({} as PhonePlugins, {
    // Apart from Bluetooth, each access makes a new handle, so two of them are never the same
    // object.
    get: (_target, plugin: string) => (plugin === 'BluetoothLe' ? bluetooth : handleOf(plugin)),
  })
}
