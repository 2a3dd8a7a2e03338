import { phoneFacts } from '#src/platform/phone'
import { deepClone } from '../basics/clone-rules'
import { isRecord, listOf, numberOf } from '../basics/value-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'
import { DB_STORE_KEY } from '../storage/data-pieces'
import { createImportNote, type ImportNote, type Leftovers } from '../storage/import-note'
import type { StoredText } from '../storage/large-store'
import { notSaved } from '../storage/not-saved-rules'
import { createDebouncedSaver } from '../storage/saver'
import { recordText, textFingerprint } from '../storage/text-rules'
import { tellAll } from '../tell-all'
import type { AgentDb, Note, Settings } from '../types'
import { normalizeData } from './data-rules'
import { normalizeSettings, SETTINGS_MIGRATION_VERSION } from './settings-rules'

export const SETTINGS_STORE_KEY = 'morvik-agent-settings-v1'
export { DB_STORE_KEY }

export interface LoadedRecords {
  /** A settings text with roles in it was read. Otherwise the roster says nothing of which roles exist. */
  rosterWasStored: boolean
  /** When both records were read; missing unless each lay whole in its own place. */
  wholeAt?: number
  /** These records came by an import, and `forgetLeftovers` has not been called since. */
  leftovers?: Leftovers
}

/**
 * The two live records. Fetch them anew after every await: the settings become a new object
 * at each normalisation. Nothing is written before both were read, nor after a failed start.
 */
export interface Records {
  settings(): Settings
  db(): AgentDb
  /** Puts normalised settings in place and forgets the snapshot. */
  replaceSettings(next: Settings): void
  /** The read-only copy that screens share until the next change. */
  getSettings(): Settings
  dropSettingsSnapshot(): void
  /** Saves the settings; settles when the write that covers this call is done. */
  persistSettings(): Promise<void>
  persistDb(): Promise<void>
  /** Writes what is pending at once; never rejects. */
  flush(): Promise<void>
  /** Something would be lost if the page went now. */
  unsaved(): boolean
  /** Reads both records, once. */
  load(): Promise<LoadedRecords>
  /**
   * Saves wait from now on, while an import puts other texts in place of the records. After it the page
   * must be loaded anew; when it fails, the answer lets the saves go on.
   */
  suspend(): () => void
  isSuspended(): boolean
  /**
   * Stores these texts in place of the records and suspends the saves. Wherever the power goes, the next start
   * finds both old records or both new ones; after a failure the old ones go on.
   */
  replaceStored(texts: { db: string; settings: string }, leftovers?: Leftovers): Promise<void>
  forgetLeftovers(): Promise<void>
  /** Nothing was stored at the start, and nothing has been saved since. */
  isBlank(): boolean
}

export const createRecords = (rt: Runtime): Records => {
  let settings: Settings | undefined
  let db: AgentDb | undefined
  let snapshot: Settings | undefined
  /** Stored texts that make no sense. Each is kept aside before its record is written. */
  const unreadable = new Map<string, string>()
  let loading: Promise<LoadedRecords> | undefined
  let loaded = false
  /** Set while an import replaces the stored texts. */
  let resumed: Promise<void> | undefined
  let blank = true
  const importNote = createImportNote(() => rt.largeStore)

  const liveSettings = (): Settings => {
    settings ??= normalizeSettings({}, phoneFacts(rt.phone))
    return settings
  }
  const liveDb = (): AgentDb => {
    db ??= normalizeData({}, liveSettings(), phoneFacts(rt.phone), rt.newId)
    return db
  }
  const getSettings = (): Settings => {
    snapshot ??= deepClone(liveSettings())
    return snapshot
  }

  const keepUnreadable = async (key: string): Promise<void> => {
    const text = unreadable.get(key)
    if (text !== undefined) await rt.largeStore.keepAside(key, text)
    unreadable.delete(key)
  }
  const store = async (key: string, write: () => Promise<void>): Promise<void> => {
    blank = false
    try {
      await keepUnreadable(key)
      await resumed
      await write()
    } catch (error) {
      throw notSaved(error)
    }
  }
  const storeSettings = () =>
    store(SETTINGS_STORE_KEY, () => rt.largeStore.setText(SETTINGS_STORE_KEY, recordText(liveSettings())))
  const storeDb = () =>
    store(DB_STORE_KEY, () => {
      tellAll(rt.joins.beforeDataSave)
      return rt.largeStore.setData(liveDb())
    })

  /** Nothing when there is no text, or none that makes sense. */
  const parseRecord = (
    key: string,
    { text, value }: Omit<StoredText, 'source'>,
  ): Record<string, unknown> | undefined => {
    if (!text && !value) return undefined
    blank = false
    try {
      const record = value ?? JSON.parse(text ?? '')
      if (isRecord(record)) return record
      throw new TypeError('not a record')
    } catch (error) {
      console.error(`[storage] ${key} 不是有效 JSON，回退默认数据`, error)
      unreadable.set(key, text ?? '')
      return undefined
    }
  }

  /** An import counts when its data is stored; its settings may not have followed yet. */
  const finishImport = async (dbText: string, settingsText: string | null): Promise<ImportNote> => {
    const note = await importNote.read()
    if (!note.settings) return note
    const taken = textFingerprint(dbText) === note.db ? note : {}
    try {
      const isMissing = taken.settings && taken.settings !== settingsText
      if (isMissing) await rt.largeStore.setText(SETTINGS_STORE_KEY, taken.settings!)
      await importNote.end(taken.leftovers)
    } catch (error) {
      throw notSaved(error)
    }
    return taken
  }

  const readBoth = async (): Promise<LoadedRecords> => {
    await rt.phone.page.alone()
    const settingsText = await rt.largeStore.getText(SETTINGS_STORE_KEY)
    const dbText = await rt.largeStore.getData()
    const { settings: imported, leftovers } = await finishImport(dbText.text ?? '', settingsText.text)
    const storedSettings = parseRecord(SETTINGS_STORE_KEY, imported ? { text: imported } : settingsText)
    settings = normalizeSettings(storedSettings ?? {}, phoneFacts(rt.phone))
    snapshot = undefined
    const storedDb = parseRecord(DB_STORE_KEY, dbText)
    const diaryLacksOwner =
      rt.phone.platform !== 'web' &&
      listOf<Partial<Note>>(storedDb?.notes).some((note) => note?.kind === 'diary' && !note.characterId)
    db = normalizeData(storedDb ?? {}, settings, phoneFacts(rt.phone), rt.newId)

    // On a full phone an updated app has to start all the same: what it makes of old records it can make again.
    if (diaryLacksOwner) await logFailure('[storage]', storeDb)
    const isOld = numberOf(storedSettings?.settingsMigrationVersion) < SETTINGS_MIGRATION_VERSION
    if (isOld && Object.keys(storedSettings ?? {}).length > 0) await logFailure('[storage]', storeSettings)
    loaded = true
    const place = rt.largeStore.enabled ? 'file' : 'legacy'
    const isWhole = storedSettings && storedDb && settingsText.source === place && dbText.source === place
    return {
      rosterWasStored: listOf(storedSettings?.profiles).length > 0,
      wholeAt: isWhole ? rt.phone.clock.now() : undefined,
      leftovers,
    }
  }
  const load = () => {
    loading ??= readBoth()
    return loading
  }

  const settingsSaver = createDebouncedSaver(rt, async () => {
    await load()
    await storeSettings()
  })
  const dbSaver = createDebouncedSaver(rt, async () => {
    await load()
    await storeDb()
    tellAll(rt.joins.afterDataWrite)
  })

  const suspend = () => {
    let resume = () => {}
    resumed = new Promise((resolve) => {
      resume = resolve
    })
    return () => {
      resumed = undefined
      resume()
    }
  }

  /** The settings first: as long as the imported data lies there, the note makes it whole. */
  const putLiveRecordsBack = async () => {
    try {
      for (const [key, live] of [
        [SETTINGS_STORE_KEY, liveSettings],
        [DB_STORE_KEY, liveDb],
      ] as const) {
        await keepUnreadable(key)
        await rt.largeStore.setText(key, recordText(live()))
      }
      await importNote.end()
    } catch (error) {
      console.error('[storage] 导入失败后旧数据没能写回，稍后再试', error)
      for (const saver of [settingsSaver, dbSaver]) saver.save().catch(() => {})
    }
  }

  const replaceStored: Records['replaceStored'] = async (texts, leftovers) => {
    await load()
    const resume = suspend()
    try {
      await keepUnreadable(SETTINGS_STORE_KEY)
      await keepUnreadable(DB_STORE_KEY)
      await importNote.begin(texts, leftovers)
      await rt.largeStore.setText(DB_STORE_KEY, texts.db)
      await rt.largeStore.setText(SETTINGS_STORE_KEY, texts.settings)
    } catch (error) {
      await putLiveRecordsBack()
      resume()
      throw error
    }
  }

  return {
    settings: liveSettings,
    db: liveDb,
    getSettings,
    replaceSettings(next) {
      settings = next
      snapshot = undefined
    },
    dropSettingsSnapshot() {
      snapshot = undefined
    },
    async persistSettings() {
      snapshot = undefined
      const saved = settingsSaver.save()
      void rt.nativeSync.syncNotifyAvatar()
      rt.phone.events.emit('morvik-settings-changed', getSettings())
      await saved
      for (const sync of rt.joins.afterSettingsWrite) await logFailure('[after-settings-write]', sync)
      await rt.nativeSync.syncAppLockSleep()
    },
    persistDb: dbSaver.save,
    async flush() {
      await Promise.all([dbSaver.flush(), settingsSaver.flush()])
    },
    unsaved: () => loaded && !resumed && (dbSaver.pending() || settingsSaver.pending()),
    load,
    suspend,
    isSuspended: () => resumed !== undefined,
    replaceStored,
    forgetLeftovers: () => importNote.end(),
    isBlank: () => blank,
  }
}
