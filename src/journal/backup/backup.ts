import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { likeDefaults, makeSound, map, optional, record, text, texts, time } from '#src/runtime/shapes/shape-rules'
import type { Notion } from '../notion/notion'
import { buildArchive, type ChatArchive, describeSnapshot } from './archive-rules'
import { type BackupConfig, defaultBackupConfig, parseNotionId } from './config-rules'
import type { ExportOptions, FullExport, ReadableExport } from './export'
import type { ShareOptions } from './export-file'
import type { ImportOptions } from './import'
import type { FurtherImport, FurtherImportOptions } from './import-further'
import { buildMarkdown } from './markdown-rules'
import { type AppData, validateSnapshot } from './snapshot-rules'

const CONFIG_KEY = 'vemo-backup-config-v1'

/** Copies of what people keep here: a file that can be imported again, a readable one, and an archive in Notion. */
export interface Backup extends Notion {
  /** Fails when the phone does not answer: defaults would be saved over the user's secret. */
  loadBackupConfig(): Promise<BackupConfig>
  saveBackupConfig(patch: Partial<BackupConfig>): Promise<BackupConfig>
  /** The live records, not copies: use them before the next await. */
  readAppData(options?: { settle?: boolean }): Promise<AppData>
  buildArchive(data: AppData): ChatArchive
  buildMarkdown: typeof buildMarkdown
  exportSnapshot(options?: ExportOptions): Promise<FullExport>
  exportReadable(options?: ShareOptions): Promise<ReadableExport>
  /** What the JSON of a chosen file holds; `onProgress` hears the share that is read. */
  readFile(file: Blob, onProgress?: (share: number) => unknown): Promise<unknown>
  validateSnapshot: typeof validateSnapshot
  describeSnapshot: typeof describeSnapshot
  /** Nothing is saved after it: the page must be loaded anew. */
  importSnapshot(snapshot: unknown, options?: ImportOptions): Promise<{ ok: true; rollbackSaved: boolean }>
  /** Takes what `readFile` found in a file with pictures that had no room in the backup which was imported before. */
  importFurther(given: unknown, options?: FurtherImportOptions): Promise<FurtherImport>
  parseNotionId: typeof parseNotionId
}

const readConfig = (stored: string | null): BackupConfig => {
  const notionPages = map(record<BackupConfig['notionPages'][string]>({ pageId: text, sig: text, updatedAt: time }))
  return makeSound(
    likeDefaults(defaultBackupConfig(), { notionPages, awaitedFiles: optional(texts) }),
    recordOf(parseJson(stored ?? '')),
  )
}

export const createBackup = (rt: Runtime): Backup => {
  const { preferences, clock } = rt.phone
  const inTurn = createQueue()
  const load = async () => readConfig(await preferences.get(CONFIG_KEY))

  let connection: Promise<Notion> | undefined
  const notion = () => {
    connection ??= import('../notion/notion').then(({ createNotion }) => createNotion(rt))
    return connection
  }

  return {
    loadBackupConfig: () => inTurn('', load),
    saveBackupConfig: (patch) =>
      inTurn('', async () => {
        const config = { ...(await load()), ...patch }
        await preferences.set(CONFIG_KEY, JSON.stringify(config))
        return config
      }),

    // Not the stored texts: on a full disk, when a backup is needed most, they lack the last words.
    async readAppData({ settle = true } = {}) {
      await rt.startUp.ready()
      if (settle) await rt.records.flush()
      if (rt.records.isBlank()) throw new Error('还没有任何本地数据可以备份')
      return { db: rt.records.db(), settings: rt.records.settings() }
    },

    buildArchive: (data) => buildArchive(data, clock.now()),
    buildMarkdown,
    validateSnapshot,
    describeSnapshot,
    parseNotionId,

    exportSnapshot: async (options) => (await import('./export')).exportSnapshot(rt, options),
    exportReadable: async (options) => (await import('./export')).exportReadable(rt, options),
    readFile: async (file, onProgress) => (await import('./read-backup-file')).readBackupFile(file, onProgress),
    importSnapshot: async (snapshot, options) => (await import('./import')).importSnapshot(rt, snapshot, options),
    importFurther: async (given, options) => (await import('./import-further')).importFurther(rt, given, options),

    testNotion: async (config) => (await notion()).testNotion(config),
    backupToNotion: async (options) => (await notion()).backupToNotion(options),
    notionSearchPages: async (query, limit) => (await notion()).notionSearchPages(query, limit),
    notionReadPage: async (link) => (await notion()).notionReadPage(link),
    notionCreatePage: async (page) => (await notion()).notionCreatePage(page),
  }
}
