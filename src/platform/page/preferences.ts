import { Preferences as NativePreferences } from '@capacitor/preferences'
import type { IDBPObjectStore } from 'idb'
import { createDatabase, type Database } from '../database'
import type { ManyTexts, Preferences } from '../phone'

export const phonePreferences: Preferences = {
  get: async (key) => (await NativePreferences.get({ key })).value,
  set: (key, value) => NativePreferences.set({ key, value }),
  remove: (key) => NativePreferences.remove({ key }),
  keys: async () => (await NativePreferences.keys()).keys,
}

/** So many at a time: a browser's processes hand over no message of any length. */
const READ_TOGETHER = 32

/** An earlier page kept its texts in local storage, under keys that begin so. */
const EARLIER = 'CapacitorStorage.'
/** Who has data here lives here already. Settings tell nothing: every first start stores some. */
const DATA = 'morvik-agent-db-v1'
const SETTINGS = 'morvik-agent-settings-v1'

const earlierTexts = (): Map<string, string> => {
  try {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(EARLIER))
    return new Map(keys.map((key) => [key.slice(EARLIER.length), localStorage.getItem(key)!]))
  } catch {
    // A browser may refuse its local storage; the app goes on without.
    return new Map()
  }
}

/** Local storage loses only what the database then holds, so a power cut at any moment costs nothing. */
const takeOverEarlierTexts = async (database: Database): Promise<void> => {
  const texts = earlierTexts()
  if (!texts.size) return
  const held = await database(async (db) => {
    const { store, done } = db.transaction('texts', 'readwrite', { durability: 'strict' })
    const move = async () => {
      if (!(await store.count(IDBKeyRange.bound(DATA, `${DATA}\uffff`)))) {
        const replaced = await store.get(SETTINGS)
        // Somebody may have described a role to the empty page.
        if (replaced && replaced !== texts.get(SETTINGS)) await store.put(replaced, `${SETTINGS}-replaced`)
        await Promise.all(Array.from(texts, ([key, text]) => store.put(text, key)))
      }
      return Promise.all(Array.from(texts.keys(), (key) => store.get(key)))
    }
    return (await Promise.all([move(), done]))[0]
  }).catch((cause) => {
    throw Object.assign(new Error('存储空间可能不足，请腾出一些空间再试'), { cause })
  })
  const keys = Array.from(texts.keys(), (key) => EARLIER + key)
  if (keys.every((key, at) => localStorage.getItem(key) === held[at])) {
    for (const key of keys) localStorage.removeItem(key)
  }
}

type Texts = IDBPObjectStore<unknown, ['texts'], 'texts'>

/** The records hold pictures on the web, far more than local storage takes. */
export const createWebPreferences = (): Preferences => {
  const opened = createDatabase('vemo-preferences', { texts: {} })
  let ready: Promise<void> | undefined
  const database: Database = async (work) => {
    ready ??= takeOverEarlierTexts(opened)
    await ready
    return opened(work)
  }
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

  /** Left open, it would hold up the last save of a page that stands still while the browser asks whether to leave. */
  const readOnce = <Value>(ask: (texts: Texts) => Promise<Value>): Promise<Value> =>
    database((db) => {
      const transaction = db.transaction('texts')
      const answer = ask(transaction.store)
      transaction.commit?.()
      return answer
    })

  return {
    get: async (key) => (await readOnce((texts) => texts.get(key))) ?? null,
    set: (key, value) => change(new Map([[key, value]])),
    remove: (key) => change(new Map([[key, null]])),
    keys: async () => (await readOnce((texts) => texts.getAllKeys())).map(String),
    many: { read, change },
  }
}
