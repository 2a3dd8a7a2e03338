import { Preferences as NativePreferences } from '@capacitor/preferences'
import { createDatabase } from '../database'
import type { Preferences } from '../phone'

export const phonePreferences: Preferences = {
  get: async (key) => (await NativePreferences.get({ key })).value,
  set: (key, value) => NativePreferences.set({ key, value }),
  remove: (key) => NativePreferences.remove({ key }),
  keys: async () => (await NativePreferences.keys()).keys,
}

/** The records hold pictures on the web, far more than local storage takes. */
export const createWebPreferences = (): Preferences => {
  const database = createDatabase('vemo-preferences', { texts: {} })
  let keptForGood = false
  return {
    get: async (key) => (await database((db) => db.get('texts', key))) ?? null,
    set: async (key, value) => {
      await database((db) => {
        // Browsers otherwise call a write done that a power cut would still undo.
        const change = db.transaction('texts', 'readwrite', { durability: 'strict' })
        const written = Promise.all([change.store.put(value, key), change.done])
        try {
          // Once that is said, the text outlives a page that is closed this very moment.
          change.commit?.()
        } catch {
          // A text that is too long has ended the transaction already, and `written` tells why.
        }
        return written
      })
      // Otherwise the browser may throw everything away when the disk gets full.
      if (!keptForGood) navigator.storage?.persist?.().catch(() => {})
      keptForGood = true
    },
    remove: (key) => database((db) => db.delete('texts', key)),
    keys: async () => (await database((db) => db.getAllKeys('texts'))).map(String),
  }
}
