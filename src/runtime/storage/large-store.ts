import type { WriteFileResult } from '@capacitor/filesystem'
import { createQueue } from '../queue'
import type { Runtime } from '../runtime'
import type { AgentDb } from '../types'
import { createDataPieces, DB_STORE_KEY } from './data-pieces'
import { storageError, withReadTimeout } from './read-timeout'
import { takeGently } from './take-gently'
import { createTextFiles, type FileToWrite } from './text-files'
import { recordPieces, safeFileName, textFingerprint } from './text-rules'

const FOLDER = 'vemo-store'
const MANIFEST_KEY = 'vemo-large-store-v1'
const STORAGE_READ_TIMEOUT_MS = 8000
/** What is moved into files can be long. */
const LEGACY_TIMEOUT_MS = 60_000

export interface StoredText {
  text: string | null
  /** What the text says, when the store had to parse it anyway. */
  value?: unknown
  /** "legacy" is the phone's preferences; "legacy-unmigrated" a text there that could not become a file. */
  source: 'file' | 'bak' | 'legacy' | 'legacy-unmigrated' | 'pieces' | 'none'
}

/** Texts of many megabytes: files in the Android app, preferences elsewhere. */
export interface LargeStore {
  readonly enabled: boolean
  getText(key: string): Promise<StoredText>
  setText(key: string, text: string): Promise<void>
  /** The text under `DB_STORE_KEY`, or the pieces that a browser keeps in its stead. */
  getData(): Promise<StoredText>
  /** Stores the data record as it is now, without holding up the page. */
  setData(db: AgentDb): Promise<void>
  /** Keeps a text that makes no sense under a key of its own, before something takes its place. */
  keepAside(key: string, text: string): Promise<void>
  /** Writes a file in pieces that the bridge can carry. */
  writeLargeFile(file: FileToWrite): Promise<WriteFileResult>
  /** Adds to such a file; after a failure the file is gone. */
  appendLargeFile(file: FileToWrite): Promise<void>
  /** Hands over all texts that lie in files, piece by piece; fails when one cannot be read. */
  streamFiles(take: (piece: string) => void): Promise<void>
  /** Moves a preference into a file; false when there was nothing to move. */
  moveLegacyKeyToFile(key: string): Promise<boolean>
  pathOf(key: string): string
}

interface ManifestEntry {
  /** When the key came to live in a file. */
  migratedAt?: number
  fingerprint?: string
  chars?: number
  legacyRemovedAt?: number
}
interface LargeStoreManifest {
  keys: Record<string, ManifestEntry>
}

const unreadableError = (key: string, error: unknown) =>
  storageError(
    'STORAGE_FILE_UNREADABLE',
    `读取本地存储失败（${key}）：${error instanceof Error ? error.message : String(error)}`,
  )

export const createLargeStore = (rt: Runtime): LargeStore => {
  const enabled = rt.phone.platform === 'android'
  const files = createTextFiles(rt)
  const pieces = createDataPieces(rt)
  const inPieces = () => rt.phone.preferences.many !== undefined
  const runSerial = createQueue()
  /** Keys whose main file could not be read, so that its backup had to answer. */
  const unreadable = new Set<string>()
  let manifest: Promise<LargeStoreManifest> | undefined

  const now = () => rt.phone.clock.now()
  const pathOf = (key: string) => `${FOLDER}/${safeFileName(key)}.json`
  const asideKey = (key: string) => `${key}-unreadable-${now()}`
  const preference = (key: string) => {
    const limit = enabled ? LEGACY_TIMEOUT_MS : STORAGE_READ_TIMEOUT_MS
    return withReadTimeout(rt.phone.clock, rt.phone.preferences.get(key), limit, key)
  }

  const readManifest = async (): Promise<LargeStoreManifest> => {
    try {
      const stored = JSON.parse((await preference(MANIFEST_KEY)) || '{}')
      return { ...stored, keys: typeof stored.keys === 'object' && stored.keys ? stored.keys : {} }
    } catch (error) {
      console.warn('[large-store] 标记读取失败，按未迁移处理', error)
      return { keys: {} }
    }
  }
  const knownKeys = () => {
    manifest ??= readManifest()
    return manifest
  }
  const entryOf = async (key: string): Promise<ManifestEntry> => (await knownKeys()).keys[key] ?? {}
  const patchEntry = (key: string, patch: ManifestEntry): Promise<void> =>
    runSerial(MANIFEST_KEY, async () => {
      const known = await knownKeys()
      const next = { ...known, keys: { ...known.keys, [key]: { ...known.keys[key], ...patch } } }
      await rt.phone.preferences.set(MANIFEST_KEY, JSON.stringify(next))
      manifest = Promise.resolve(next)
    })

  /** At every moment either the file or its backup holds a whole text. */
  const writeAtomic = async (key: string, text: Iterable<string>): Promise<void> => {
    const path = pathOf(key)
    await files.makeFolder(FOLDER)
    await files.remove(`${path}.tmp`)
    await files.writeVerified(`${path}.tmp`, text)
    if ((await files.statSize(path)) !== null) {
      if (unreadable.has(key)) {
        // The backup is the only good text; what could not be read may still hold something newer.
        await files.rename(path, pathOf(asideKey(key)))
      } else {
        await files.remove(`${path}.bak`)
        await files.rename(path, `${path}.bak`)
      }
    }
    unreadable.delete(key)
    await files.rename(`${path}.tmp`, path)
  }

  const removeLegacyCopy = async (key: string): Promise<void> => {
    try {
      await rt.phone.preferences.remove(key)
      await patchEntry(key, { legacyRemovedAt: now() })
    } catch (error) {
      console.warn('[large-store] 旧副本清理失败，下次再试', key, error)
    }
  }

  /** Nothing when there is neither the file nor its backup. */
  const readFiles = async (key: string): Promise<StoredText | undefined> => {
    const errors: unknown[] = []
    const candidates = [
      { path: pathOf(key), source: 'file' },
      { path: `${pathOf(key)}.bak`, source: 'bak' },
    ] as const
    for (const { path, source } of candidates) {
      let text: string | null
      try {
        text = await files.readFileText(path)
        if (text === null) continue
      } catch (error) {
        console.error('[large-store] 文件读取失败', path, error)
        errors.push(error)
        continue
      }
      try {
        const value = JSON.parse(text)
        if (source === 'bak') {
          if (errors.length) unreadable.add(key)
          console.warn('[large-store] 主文件缺失或损坏，用上一版', key)
        }
        return { text, value, source }
      } catch (error) {
        console.error('[large-store] 文件不是有效 JSON', path, error)
        errors.push(error)
      }
    }
    if (!errors.length) return undefined
    throw unreadableError(key, errors[0])
  }

  /** The preference stays until its file was read at a later start. */
  const migrate = async (key: string, copy: string): Promise<StoredText> => {
    let value: unknown
    try {
      value = JSON.parse(copy)
    } catch {
      return { text: copy, source: 'legacy-unmigrated' }
    }
    const path = pathOf(key)
    try {
      await writeAtomic(key, [copy])
      if ((await files.readFileText(path)) !== copy) throw new Error('迁移读回内容不一致')
      await patchEntry(key, { migratedAt: now(), fingerprint: textFingerprint(copy), chars: copy.length })
      return { text: copy, value, source: 'legacy' }
    } catch (error) {
      console.error('[large-store] 迁移到文件失败，继续使用 Preferences 旧值', key, error)
      await files.remove(path)
      await files.remove(`${path}.tmp`)
      return { text: copy, value, source: 'legacy-unmigrated' }
    }
  }

  const getStoredFile = async (key: string): Promise<StoredText> => {
    const { migratedAt, legacyRemovedAt } = await entryOf(key)
    const stored = await readFiles(key)
    if (stored) {
      if (migratedAt && !legacyRemovedAt) void removeLegacyCopy(key)
      return stored
    }
    const copy = await preference(key)
    if (migratedAt) {
      if (!copy) {
        throw storageError('STORAGE_FILE_MISSING', `本地存储文件丢失（${key}），为避免空数据覆盖已停止`)
      }
      console.error('[large-store] 已迁移但文件全部不可用，回退到尚未删除的旧副本', key)
      return { text: copy, source: 'legacy' }
    }
    return copy ? migrate(key, copy) : { text: null, source: 'none' }
  }

  const setFile = async (key: string, text: Iterable<string>): Promise<void> => {
    await writeAtomic(key, text)
    if ((await entryOf(key)).migratedAt) return
    let chars = 0
    for (const piece of text) chars += piece.length
    await patchEntry(key, { migratedAt: now(), chars })
  }
  const setText = (key: string, text: string): Promise<void> =>
    runSerial(key, () => (enabled ? setFile(key, [text]) : rt.phone.preferences.set(key, text)))

  const setData = (db: AgentDb): Promise<void> =>
    runSerial(DB_STORE_KEY, async () => {
      if (inPieces()) return pieces.write(db)
      const text = recordPieces(db)
      if (enabled) return setFile(DB_STORE_KEY, text)
      const made: string[] = []
      await takeGently(rt, text, (piece) => made.push(piece))
      await rt.phone.preferences.set(DB_STORE_KEY, made.join(''))
    })

  const readable = async (key: string, read: () => Promise<StoredText>): Promise<StoredText> => {
    try {
      return await read()
    } catch (error) {
      // A browser's own errors carry a number there.
      const { code } = Object(error)
      throw String(code).startsWith('STORAGE_') ? error : unreadableError(key, error)
    }
  }
  const getText = (key: string): Promise<StoredText> =>
    readable(key, async () => {
      // In turn with the writes: a file that is exchanged while it is read in pieces would answer with a mixture.
      if (enabled) return runSerial(key, () => getStoredFile(key))
      const text = await preference(key)
      return { text, source: text === null ? 'none' : 'legacy' }
    })
  const getData = (): Promise<StoredText> =>
    readable(DB_STORE_KEY, async () => {
      const whole = await getText(DB_STORE_KEY)
      if (whole.text !== null || !inPieces()) return whole
      return (await withReadTimeout(rt.phone.clock, pieces.read(), LEGACY_TIMEOUT_MS, DB_STORE_KEY)) ?? whole
    })

  return {
    enabled,
    pathOf,
    getText,
    setText,
    getData,
    setData,
    keepAside: (key, text) => setText(asideKey(key), text),
    writeLargeFile: files.writeChunks,
    appendLargeFile: files.appendChunks,
    streamFiles: (take) => (enabled ? files.streamFolder(FOLDER, take) : Promise.resolve()),
    async moveLegacyKeyToFile(key) {
      const copy = enabled ? await preference(key) : null
      if (!copy) return false
      await runSerial(key, async () => {
        await writeAtomic(key, [copy])
        if ((await files.readFileText(pathOf(key))) !== copy) throw new Error('搬家读回内容不一致')
      })
      await rt.phone.preferences.remove(key)
      return true
    },
  }
}
