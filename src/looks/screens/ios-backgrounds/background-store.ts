import { createDatabase } from '#src/platform/database'
import { readFileBytes } from '#src/ui/controls/files'
import { phone } from '#src/ui/phone'
import { pictureBlob } from '#src/ui/pictures/picture-blob'
import { assertHomeEditable, FLORAL_HOME_CHANGED } from '#src/ui/stored/floral-home'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import {
  normalizeBgParams,
  planBgMigration,
  type Slot,
  type ThemeBackgroundParams,
  type ThemeBgUndo,
  themeBgKey,
} from '../../backgrounds/theme-bg-rules'
import { HOME_BG_KEYS, SINGLE_HOME_BG_KEY } from '../../look-key-rules'
import { readBackground } from '../look-rows'
import { currentIosTheme, readStoredMap, readThemeEntry, saveThemeEntry } from './theme-store'

const PARAMS = 'vemo_ios_theme_bg_v1'
const MIGRATED = 'vemo_ios_theme_bg_migrated_v2'
const IMAGES = 'images'

const database = createDatabase('vemo-theme-backgrounds', { [IMAGES]: {} })

export const readThemeBgParams = ({ theme, kind }: Slot): ThemeBackgroundParams =>
  normalizeBgParams(readThemeEntry(PARAMS, theme, kind))

export const saveThemeBgParams = ({ theme, kind }: Slot, params: ThemeBackgroundParams): boolean =>
  saveThemeEntry(PARAMS, theme, kind, normalizeBgParams(params))

export const newThemeImageId = (): string => Date.now().toString(36) + Math.random().toString(36).slice(2, 8)

type StoredImage = Blob | { type: string; bytes: ArrayBuffer }

/** A copy in memory: an iPhone's stored blob can no longer be read once its record is replaced. */
const readImage = async (key: string): Promise<Blob | null> => {
  const stored: StoredImage | undefined = await database((db) => db.get(IMAGES, key))
  if (!stored) return null
  return new Blob([stored instanceof Blob ? await readFileBytes(stored) : stored.bytes], { type: stored.type })
}

export const readThemeImage = async (slot: Slot): Promise<Blob | null> =>
  readThemeBgParams(slot).hasImage ? readImage(themeBgKey(slot.theme, slot.kind)) : null

/** Null takes the picture away. With an epoch, the write is given up when the floral home is switched. */
const writeRecord = ({ theme, kind }: Slot, image: StoredImage | null, epoch?: number): Promise<void> =>
  database(async (db) => {
    if (epoch !== undefined) assertHomeEditable(epoch)
    const change = db.transaction(IMAGES, 'readwrite')
    let switched = false
    const abort = () => {
      switched = true
      try {
        change.abort()
      } catch {
        // It is through already.
      }
    }
    const unguard = epoch === undefined ? undefined : phone().events.on(FLORAL_HOME_CHANGED, abort)
    const key = themeBgKey(theme, kind)
    try {
      await Promise.all([change.done, image ? change.store.put(image, key) : change.store.delete(key)])
    } catch (error) {
      throw switched ? new Error('首页主题已切换') : error
    } finally {
      unguard?.()
    }
  })

/** WebKit keeps a blob as a file of its own, and where it cannot make one it still takes the bytes. */
const writeImage = (slot: Slot, blob: Blob | null, epoch?: number): Promise<void> =>
  writeRecord(slot, blob, epoch).catch(async (error) => {
    if (!blob) throw error
    await writeRecord(slot, { type: blob.type, bytes: await readFileBytes(blob) }, epoch)
  })

const blobOf = (dataUrl: string): Blob => {
  const blob = pictureBlob(dataUrl)
  if (!blob?.size) throw new Error('encode')
  return blob
}

export const prepareThemeBgImage = async (picture: Blob): Promise<Blob> =>
  // A blob that another feature has read from a file may not know its type.
  blobOf(await readBackground(picture.type ? picture : picture.slice(0, picture.size, 'image/jpeg'), 1600, 0.85))

export interface BackgroundChange extends Slot {
  blob: Blob | null
  /** Without them blur and dim stay. */
  params?: Pick<ThemeBackgroundParams, 'blur' | 'dim'>
  /** Of the floral home, when the change began; the chat's background needs none. */
  epoch?: number
  /** Nobody will undo this change, so an old picture that cannot be read does not stop it. */
  final?: boolean
}

const write = async ({ theme, kind, blob, params, epoch, final }: BackgroundChange): Promise<ThemeBgUndo<Blob>> => {
  const slot = { theme, kind }
  const reading = readThemeImage(slot)
  const before = { ...slot, params: readThemeBgParams(slot), blob: await (final ? reading.catch(() => null) : reading) }
  await writeImage(slot, blob, epoch).catch((error) => {
    // A picture that could not be deleted is out of sight all the same.
    if (blob || final) throw error
  })
  try {
    if (epoch !== undefined) assertHomeEditable(epoch)
    const { blur, dim } = params ?? readThemeBgParams(slot)
    if (!saveThemeBgParams(slot, { blur, dim, hasImage: !!blob, imageId: newThemeImageId() }))
      throw new Error('存储空间不足，背景没能保存')
  } catch (error) {
    await writeImage(slot, before.blob).catch(() => {})
    throw error
  }
  return before
}

let lastChange: Promise<unknown> = Promise.resolve()

/** Picture and params change together or not at all, one change after another. Answers what was there. */
export const changeBackground = (change: BackgroundChange): Promise<ThemeBgUndo<Blob>> => {
  const result = lastChange.then(() => write(change))
  lastChange = result.catch(() => {})
  return result
}

export const migrateThemeBackgrounds = async (): Promise<void> => {
  if (localStore.getItem(MIGRATED) === '1') return
  const stored = (key: string) => localStore.getItem(key) ?? ''
  const legacy = {
    ear: stored(HOME_BG_KEYS['home-ear']),
    touch: stored(HOME_BG_KEYS['home-touch']) || stored(SINGLE_HOME_BG_KEY),
    mine: stored(HOME_BG_KEYS['home-settings']),
  }
  for (const step of planBgMigration(readStoredMap(PARAMS), legacy, currentIosTheme())) {
    try {
      const blob = step.legacy ? blobOf(step.legacy) : await readImage(themeBgKey(step.theme, 'home'))
      if (blob) await changeBackground({ ...step, blob })
    } catch (error) {
      console.warn('[ios-theme-system] 旧背景没能搬过来', error)
    }
  }
  storeIfRoom(MIGRATED, '1')
}
