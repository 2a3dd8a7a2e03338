import { Preferences as NativePreferences } from '@capacitor/preferences'
import { createDatabase } from '../database'
import type { ManyTexts, Preferences } from '../phone'

export const phonePreferences: Preferences = {
  get: async (key) => (await NativePreferences.get({ key })).value,
  set: (key, value) => NativePreferences.set({ key, value }),
  remove: (key) => NativePreferences.remove({ key }),
  keys: async () => (await NativePreferences.keys()).keys,
}

/** So many at a time: a browser's processes hand over no message of any length. */
const READ_TOGETHER = 32

/** The records hold pictures on the web, far more than local storage takes. */
export const createWebPreferences = (): Preferences => {
  const database = createDatabase('vemo-preferences', { texts: {} })
  let keptForGood = false

  const change: ManyTexts['change'] = async (texts) => {
    await database((db) => {
      // Browsers otherwise call a write done that a power cut would still undo.
      const transaction = db.transaction('texts', 'readwrite', { durability: 'strict' })
      const { store } = transaction
      const changes = Array.from(texts, ([key, text]) => (text === null ? store.delete(key) : store.put(text, key)))
      const written = Promise.all([...changes, transaction.done])
      try {
        // Once that is said, the texts outlive a page that is closed this very moment.
        transaction.commit?.()
      } catch {
        // A text that is too long has ended the transaction already, and `written` tells why.
      }
      return written
    })
    // Otherwise the browser may throw everything away when the disk gets full.
    if (!keptForGood) navigator.storage?.persist?.().catch(() => {})
    keptForGood = true
  }

  const read: ManyTexts['read'] = (start) =>
    database(async (db) => {
      const { store, done } = db.transaction('texts')
      const keys = await store.getAllKeys(IDBKeyRange.bound(start, `${start}\uffff`))
      const groups = Array.from({ length: Math.ceil(keys.length / READ_TOGETHER) }, (_, at) =>
        keys.slice(at * READ_TOGETHER, (at + 1) * READ_TOGETHER),
      )
      const texts = await Promise.all(groups.map((few) => store.getAll(IDBKeyRange.bound(few[0], few[few.length - 1]))))
      await done
      return new Map(texts.flat().map((text, at) => [String(keys[at]), text]))
    })

  return {
    get: async (key) => (await database((db) => db.get('texts', key))) ?? null,
    set: (key, value) => change(new Map([[key, value]])),
    remove: (key) => database((db) => db.delete('texts', key)),
    keys: async () => (await database((db) => db.getAllKeys('texts'))).map(String),
    many: { read, change },
  }
}
