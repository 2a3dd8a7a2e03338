import type { Shelf } from '#src/platform/phone'
import type { Device } from './native/device'

const stored = new WeakMap<Device, Map<string, unknown>>()

/** Stands for a database of the page: it outlives a restart, and hands out copies. */
export const shelfOn = <Value>(device: Device, name: string): Shelf<Value> => {
  const values = stored.get(device) ?? new Map<string, unknown>()
  stored.set(device, values)
  const copyOf = (key: string) => structuredClone(values.get(`${name}/${key}`)) as Value | undefined
  return {
    read: async (key) => copyOf(key),
    async update(key, change) {
      const value = change(copyOf(key))
      values.set(`${name}/${key}`, structuredClone(value))
      return value
    },
    async remove(key) {
      values.delete(`${name}/${key}`)
    },
  }
}
