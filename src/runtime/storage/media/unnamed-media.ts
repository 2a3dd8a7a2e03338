import { DATA_FOLDER } from '#src/platform/folders'
import { DAY_MS } from '../../basics/date-rules'
import { parseJson } from '../../basics/loose-json-rules'
import { listOf, numberOf, recordOf, textOf } from '../../basics/value-rules'
import { logFailure } from '../../log-failure'
import type { LoadedRecords } from '../../records/records'
import type { Runtime } from '../../runtime'
import { DB_STORE_KEY } from '../data-pieces'
import { takeGently } from '../take-gently'
import { recordPieces, recordText, splitUtf16Chunks } from '../text-rules'
import { CHAT_MEDIA_DIR } from './media-rules'

/** What the last start that looked found unnamed; of all stored texts this one names no file. */
const FOUND_KEY = 'vemo-unnamed-media'

/** One that an import has not written to its end has a further extension. */
const OWN_FILE = /^(media_(\d+)_\w+)\.[\w.]+$/
const NAMES = /media_\d+_\w+/g
/** Longer than any name. A name may be cut in two by the end of a piece. */
const OVERLAP = 100
const AT_A_TIME = 1_000_000

const stemOf = (file: string) => OWN_FILE.exec(file)?.[1]
const madeAt = (file: string) => Number(OWN_FILE.exec(file)?.[2])

/** Those that no stored text names, whatever the text is and wherever in it the name stands. */
const unnamedAmong = async (rt: Runtime, files: string[]): Promise<string[]> => {
  const { preferences, screenStore } = rt.phone
  const unnamed = new Set(files.map(stemOf))
  let end = ''
  const search = (piece: string) => {
    const text = end + piece
    for (const name of text.match(NAMES) ?? []) unnamed.delete(name)
    end = text.slice(-OVERLAP)
  }
  const searchWhole = (text: string) => takeGently(rt, splitUtf16Chunks(text, AT_A_TIME), search)

  await takeGently(rt, recordPieces(rt.records.db()), search)
  await searchWhole(recordText(rt.records.settings()))
  for (const text of screenStore.texts()) await searchWhole(text)
  // The preferences before the files, since texts move from there to here.
  for (const key of await preferences.keys()) {
    if (!unnamed.size) return []
    // An iPhone's data record was searched above. To fetch its text again would hold up the page.
    if (key === FOUND_KEY || (key === DB_STORE_KEY && !rt.largeStore.enabled)) continue
    await searchWhole((await preferences.get(key)) ?? '')
  }
  if (unnamed.size) await rt.largeStore.streamFiles(search)
  return files.filter((file) => unnamed.has(stemOf(file)))
}

const storedFiles = async ({ phone }: Runtime): Promise<string[]> => {
  const folder = { path: CHAT_MEDIA_DIR, directory: DATA_FOLDER }
  const found = await phone.plugins.Filesystem.readdir(folder).catch(() => null)
  return (found?.files ?? []).map(({ name }) => name).filter(stemOf)
}

/** Where the app begins, no earlier backup names a file. Files without records may yet get these from one. */
export const noteNewPhone = async (rt: Runtime): Promise<void> => {
  if (rt.phone.platform === 'web' || !rt.records.isBlank() || (await storedFiles(rt)).length) return
  await rt.phone.preferences.set(FOUND_KEY, JSON.stringify({ since: 0 }))
}

/**
 * Deletes the pictures and voices of what people have deleted. A file goes when two starts, at least a day apart,
 * found no text that names it: one that was written just now may belong to a message that is not stored yet.
 * Whatever cannot be read might name any of them, so then all stay. So does what was made before the first search:
 * a backup of an earlier version may name it, and does not hold it.
 */
export const removeUnnamedMedia = async (rt: Runtime, { wholeAt }: LoadedRecords): Promise<void> => {
  const { platform, preferences, plugins } = rt.phone
  if (platform === 'web' || !wholeAt) return
  const before = recordOf(parseJson((await preferences.get(FOUND_KEY)) ?? ''))
  const { since = wholeAt } = before
  const age = wholeAt - numberOf(before.startedAt)
  // Below zero the clock was set back.
  if (age >= 0 && age < DAY_MS) return
  const files = (await storedFiles(rt)).filter((file) => madeAt(file) >= numberOf(since))
  const found = new Set(files.length ? await unnamedAmong(rt, files) : [])

  const foundTwice =
    age < 0
      ? []
      : listOf(before.files)
          .map(textOf)
          .filter((file) => found.delete(file))
  for (const file of foundTwice) {
    // The records of an import may name what the replaced ones did not.
    if (rt.records.isSuspended()) return
    await logFailure('[storage]', () =>
      plugins.Filesystem.deleteFile({ path: `${CHAT_MEDIA_DIR}/${file}`, directory: DATA_FOLDER }),
    )
  }
  await preferences.set(FOUND_KEY, JSON.stringify({ startedAt: wholeAt, since, files: Array.from(found) }))
}
