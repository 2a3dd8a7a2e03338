import { Preferences as NativePreferences } from '@capacitor/preferences'
import { createStore, del, get, keys, promisifyRequest } from 'idb-keyval'
import type { Preferences } from '../phone'

export const phonePreferences: Preferences = {
  get: async (key) => (await NativePreferences.get({ key })).value,
  set: (key, value) => NativePreferences.set({ key, value }),
  remove: (key) => NativePreferences.remove({ key }),
  keys: async () => (await NativePreferences.keys()).keys,
}

/** The records hold pictures on the web, far more than local storage takes. */
export const createWebPreferences = (): Preferences => {
  const store = createStore('vemo-preferences', 'texts')
  let keptForGood = false
  return {
    get: async (key) => (await get<string>(key, store)) ?? null,
    set: async (key, value) => {
      await store('readonly', ({ name, transaction: opened }) => {
        opened.commit?.()
        // Browsers otherwise call a write done that a power cut would still undo.
        const change = opened.db.transaction(name, 'readwrite', { durability: 'strict' })
        change.objectStore(name).put(value, key)
        // Once that is said, the text outlives a page that is closed this very moment.
        change.commit?.()
        return promisifyRequest(change)
      })
      // Otherwise the browser may throw everything away when the disk gets full.
      if (!keptForGood) navigator.storage?.persist?.().catch(() => {})
      keptForGood = true
    },
    remove: (key) => del(key, store),
    keys: () => keys<string>(store),
  }
}
