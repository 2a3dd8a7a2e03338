import { DATA_FOLDER } from '#src/platform/folders'
import { phoneFacts } from '#src/platform/phone'
import { noticeIdOf } from '#src/presence/notices/notice-rules'
import { listOf, messageOf, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { normalizeData } from '#src/runtime/records/data-rules'
import { normalizeSettings } from '#src/runtime/records/settings-rules'
import type { Runtime } from '#src/runtime/runtime'
import { recordText } from '#src/runtime/storage/text-rules'
import { type ForeignRoles, rolesIn, withRoles } from './foreign-roles-rules'
import { isTooDeep, settingsForThisPhone } from './import-rules'
import { takeLeaveOfServers } from './leftovers'
import { exchangeMedia } from './media-exchange-rules'
import { withoutForeignPictures } from './media-text-rules'
import { type AppData, BROKEN_STRUCTURE, makeSnapshot, validateSnapshot } from './snapshot-rules'
import { snapshotText } from './snapshot-text-rules'

export interface ImportOptions {
  /** The user's own backup takes the place of everything; out of somebody else's come roles, beside those that are here. */
  isOwn?: boolean
  onBeforeReload?(): unknown
  /** Counts pictures and voices. */
  onProgress?(progress: { done: number; total: number }): void
}

/** Records that the next start could not read would lock their owner out. */
const requireStartable = (rt: Runtime, { db, settings }: AppData): void => {
  try {
    if (isTooDeep({ db, settings })) throw new RangeError('nested too deep')
    const facts = phoneFacts(rt.phone)
    normalizeData(db, normalizeSettings(JSON.parse(JSON.stringify(settings)), facts), facts, () => '')
  } catch (error) {
    console.warn('[backup]', error)
    throw new Error(BROKEN_STRUCTURE)
  }
}

/** Before the records are written, not after: with all pictures in it, their text is more than a phone can store. */
const moveMediaToFiles = async (
  rt: Runtime,
  data: AppData,
  paths: Map<string, string>,
  onProgress: ImportOptions['onProgress'],
): Promise<AppData> => {
  if (rt.phone.platform === 'web') return data
  const inline = new Set<string>()
  exchangeMedia(data, (media) => {
    inline.add(media)
    return media
  })
  let done = 0
  for (const media of inline) {
    const path = await rt.chatMedia.storeChatMedia(media)
    if (path !== media) paths.set(media, path)
    onProgress?.({ done: ++done, total: inline.size })
  }
  return exchangeMedia(data, (media) => paths.get(media) ?? media)
}

const keepEmergencySnapshot = async (rt: Runtime): Promise<boolean> => {
  if (rt.records.isBlank()) return false
  const now = rt.phone.clock.now()
  const snapshot = makeSnapshot({ db: rt.records.db(), settings: rt.records.settings() }, now)
  await rt.largeStore.setText(`vemo-backup-rollback-${now}`, snapshotText(snapshot))
  return true
}

export const importSnapshot = async (
  rt: Runtime,
  given: unknown,
  { isOwn = true, onBeforeReload, onProgress }: ImportOptions = {},
) => {
  const snapshot = validateSnapshot(given)
  requireStartable(rt, snapshot)
  await rt.startUp.ready()
  const live = () => ({ db: rt.records.db(), settings: rt.records.settings() })
  const theirs = isOwn ? undefined : rolesIn(withoutForeignPictures(snapshot), live(), phoneFacts(rt.phone), rt.newId)

  const paths = new Map<string, string>()
  let rollbackSaved: boolean
  try {
    const imported = await moveMediaToFiles(rt, theirs ?? snapshot, paths, onProgress)
    await rt.records.flush()
    rollbackSaved = isOwn && (await keepEmergencySnapshot(rt))
    const own = live()
    const { db, settings } = isOwn
      ? { db: imported.db, settings: settingsForThisPhone(imported.settings, own.settings) }
      : withRoles(imported as ForeignRoles, own, rt.phone.clock.now())
    await rt.records.replaceStored(
      { db: recordText(db), settings: recordText(settings) },
      isOwn ? { noticeIds: rt.records.db().reminders.map(({ id }) => noticeIdOf(id)) } : undefined,
    )
  } catch (error) {
    // A full disk is the likely cause, and the old records need room to go on.
    for (const path of paths.values()) {
      await rt.phone.plugins.Filesystem.deleteFile({ path, directory: DATA_FOLDER }).catch(() => {})
    }
    await rt.records.flush()
    throw new Error(`没能导入，原来的记录都还在。可能是存储空间不够了（${messageOf(error)}）`)
  }

  const awaitedFiles = listOf(snapshot.followedBy).map(textOf)
  await logFailure('[backup]', () => rt.backup.saveBackupConfig({ awaitedFiles }))
  if (isOwn) await takeLeaveOfServers(rt)
  await onBeforeReload?.()
  return { ok: true as const, rollbackSaved }
}
