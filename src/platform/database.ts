import { type IDBPDatabase, openDB } from 'idb'

/** Runs work on a database. The work may run twice, so it is one transaction or can be repeated. */
export type Database = <Result>(work: (db: IDBPDatabase) => Promise<Result>) => Promise<Result>

/** How a web view tells that it has closed the connection, as iPhones do in the background. */
const LOST = ['InvalidStateError', 'UnknownError']

/** An indexed database of the page. It is opened at its first use, and anew when the connection was lost. */
export const createDatabase = (name: string, stores: Record<string, IDBObjectStoreParameters>): Database => {
  let connection: Promise<IDBPDatabase> | undefined

  const forget = (known: typeof connection) => {
    if (connection === known) connection = undefined
    known?.then(
      (db) => db.close(),
      () => {},
    )
  }

  const connect = () => {
    if (connection) return connection
    const opening: Promise<IDBPDatabase> = openDB(name, undefined, {
      upgrade(db) {
        for (const [store, options] of Object.entries(stores)) db.createObjectStore(store, options)
      },
      blocking: () => forget(opening),
      terminated: () => forget(opening),
    })
    opening.catch(() => forget(opening))
    connection = opening
    return opening
  }

  return async (work) => {
    const used = connect()
    try {
      return await work(await used)
    } catch (error) {
      if (!LOST.includes((error as Error | null)?.name ?? '')) throw error
      forget(used)
      return work(await connect())
    }
  }
}
