import { parseJson } from '#src/runtime/basics/loose-json-rules'

export type LocalStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

const memoryStore = (): LocalStore => {
  const texts = new Map<string, string>()
  return {
    getItem: (key) => texts.get(key) ?? null,
    setItem: (key, value) => {
      texts.set(key, String(value))
    },
    removeItem: (key) => {
      texts.delete(key)
    },
  }
}

/** What `pageStorage` gives, or a store that lasts until the page reloads when nothing can be kept there. */
export const chooseStore = (pageStorage: () => LocalStore & Pick<Storage, 'length'>): LocalStore => {
  let storage: ReturnType<typeof pageStorage> | undefined
  try {
    storage = pageStorage()
    storage.setItem('__t', '1')
    storage.removeItem('__t')
    return storage
  } catch {
    // One that is only full still holds all looks and drafts, and room can be made nowhere else.
    return storage?.length ? storage : memoryStore()
  }
}

export const createStore = (stored: LocalStore) => {
  const refused = new Map<string, string>()
  const localStore: LocalStore = {
    getItem: (key) => refused.get(key) ?? stored.getItem(key),
    setItem(key, value) {
      stored.setItem(key, value)
      refused.delete(key)
    },
    removeItem(key) {
      refused.delete(key)
      stored.removeItem(key)
    },
  }
  return {
    localStore,
    /** A full storage must not stop what the user is doing: what it refuses lasts until the page reloads. */
    storeIfRoom(key: string, value: string): void {
      try {
        localStore.setItem(key, value)
      } catch (error) {
        console.warn('[vemo] 本地存储已满', error)
        refused.set(key, value)
      }
    },
  }
}

/** Small preferences of the screens, under keys that begin with `vemo_`. */
export const { localStore, storeIfRoom } = createStore(chooseStore(() => localStorage))

/** Undefined when nothing is stored, or no JSON. */
export const readStoredJson = (key: string): unknown => parseJson(localStore.getItem(key) ?? '')
