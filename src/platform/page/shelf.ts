import { createDatabase } from '../database'
import type { Shelf } from '../phone'

export const createShelf = <Value>(name: string, store: string): Shelf<Value> => {
  const database = createDatabase(name, { [store]: {} })
  return {
    read: (key) => database((db) => db.get(store, key)),
    update: (key, change) =>
      database(async (db) => {
        const transaction = db.transaction(store, 'readwrite')
        const write = async () => {
          const value = change(await transaction.store.get(key))
          await transaction.store.put(value, key)
          return value
        }
        const [value] = await Promise.all([write(), transaction.done])
        return value
      }),
    remove: (key) => database((db) => db.delete(store, key)),
  }
}
