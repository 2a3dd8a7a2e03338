import { DATA_FOLDER } from '#src/platform/folders'
import type { Phone } from '#src/platform/phone'
import { bytesToBase64 } from '#src/voice/speech/pcm-rules'

const FOLDER = 'vemo-map-tiles'
const WRITES_AT_ONCE = 4
const MOST_WAITING = 48

export interface TileStore {
  /** An address that shows the tile: from memory, from its file, else fetched and kept. */
  find(key: string, url: string): Promise<string>
  /** The tile could not be shown: it is fetched anew next time. */
  forget(key: string): void
}

/** Keeps the tiles that were seen in the phone's files, by "zoom/column/row.png". */
export const createTileStore = ({ fetch, plugins: { Filesystem } }: Phone): TileStore => {
  const addresses = new Map<string, string>()
  const waiting = new Map<string, ArrayBuffer>()
  const writes = new Map<string, Promise<unknown>>()

  const fileOf = (key: string) => ({ path: `${FOLDER}/${key}`, directory: DATA_FOLDER })

  const writeNext = (): void => {
    for (const [key, tile] of waiting) {
      if (writes.size >= WRITES_AT_ONCE) return
      // One after the other for the same file.
      if (writes.has(key)) continue
      waiting.delete(key)
      const ended = () => {
        writes.delete(key)
        writeNext()
      }
      const data = bytesToBase64(new Uint8Array(tile))
      writes.set(key, Filesystem.writeFile({ ...fileOf(key), data, recursive: true }).then(ended, ended))
    }
  }

  const fetchTile = async (key: string, url: string): Promise<string> => {
    const reply = await fetch(url)
    if (!reply.ok) throw new Error(`tile ${reply.status}`)
    const tile = await reply.arrayBuffer()
    if (waiting.size < MOST_WAITING) waiting.set(key, tile)
    writeNext()
    return URL.createObjectURL(new Blob([tile], { type: 'image/png' }))
  }

  return {
    async find(key, url) {
      const known = addresses.get(key)
      if (known) return known
      const file = await Filesystem.readFile(fileOf(key)).catch(() => undefined)
      const address = file ? `data:image/png;base64,${file.data}` : await fetchTile(key, url)
      addresses.set(key, address)
      return address
    },
    forget(key) {
      addresses.delete(key)
      waiting.delete(key)
      void Promise.resolve(writes.get(key))
        .then(() => Filesystem.deleteFile(fileOf(key)))
        .catch(() => {})
    },
  }
}
