import type { PhonePlugins } from '../../src/platform/plugins'
import { createBluetoothHandle } from './bluetooth-handle'
import type { Native } from './native/native'

type Listener = (data: unknown) => void

/** Plugins as the page holds them. */
export const createPluginHandles = (native: Native): PhonePlugins => {
  const listeners = new Map<string, Listener[]>()
  const waiting = new Map<string, unknown[]>()
  native.onEvent(({ plugin, name, data, kept }) => {
    const key = `${plugin} ${name}`
    const heardBy = listeners.get(key) ?? []
    if (kept && heardBy.length === 0) waiting.set(key, [...(waiting.get(key) ?? []), data])
    for (const listener of heardBy) listener(data)
  })

  const addListener = (plugin: string) => async (name: string, listener: Listener) => {
    const key = `${plugin} ${name}`
    listeners.set(key, [...(listeners.get(key) ?? []), listener])
    for (const data of waiting.get(key) ?? []) listener(data)
    waiting.delete(key)
    const remove = async () => {
      listeners.set(
        key,
        (listeners.get(key) ?? []).filter((other) => other !== listener),
      )
    }
    return { remove }
  }
  const removeAllListeners = (plugin: string) => async () => {
    for (const key of listeners.keys()) if (key.startsWith(`${plugin} `)) listeners.delete(key)
  }

  const handleOf = (plugin: string) =>
    new Proxy(
      {},
      {
        get: (_target, method: string) => {
          if (method === 'addListener') return addListener(plugin)
          if (method === 'removeAllListeners') return removeAllListeners(plugin)
          return (options: unknown) => native.call(plugin, method, options)
        },
      },
    )
  const bluetooth = createBluetoothHandle(
    (method, options) => native.call('BluetoothLe', method, options),
    addListener('BluetoothLe'),
  )
  return new Proxy({} as PhonePlugins, {
    get: (_target, plugin: string) => (plugin === 'BluetoothLe' ? bluetooth : handleOf(plugin)),
  })
}
