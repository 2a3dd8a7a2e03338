import { isRecord, recordOf } from '#src/runtime/basics/value-rules'
import { mediaIn } from './media-text-rules'

/** The two records. Out of a file, anything may stand anywhere in them. */
export interface AppData {
  db: object
  settings: object
}

export interface BackupSnapshot extends AppData {
  format: 'vemo-backup'
  version: number
  exportedAt: number
  /** The names of the files with the pictures and voices that had no room in this one. */
  followedBy?: string[]
}

/** An import reads the file as one text, and web views make none much longer. */
export const MAX_BACKUP_BYTES = 400 * 1024 * 1024

export const BROKEN_STRUCTURE = '备份里的聊天数据结构不对，拒绝导入以免覆盖现有记录'

const NOT_JSON = '这个文件不是合法的 JSON，可能选错文件或者传输时损坏了'
export const TOO_NEW = '这个备份来自更新版本的 vemo，当前版本读不了，请先升级 App'

export const sanitizeSettings = (settings: object): Record<string, unknown> => {
  const copy: Record<string, unknown> = JSON.parse(JSON.stringify(settings))
  const { continuousRuntime } = copy
  if (isRecord(continuousRuntime)) {
    Object.assign(continuousRuntime, { enabled: false, url: '', runtimeId: 'default', token: '' })
  }
  return copy
}

/** The active role stands in the settings a second time, and would bring its pictures along twice. */
const withoutSecondPictures = (settings: object): object => {
  const character = Object.entries(recordOf(recordOf(settings).character))
  return { ...settings, character: Object.fromEntries(character.filter(([, value]) => mediaIn(value).size === 0)) }
}

export const makeSnapshot = ({ db, settings }: AppData, now: number): BackupSnapshot => ({
  format: 'vemo-backup',
  version: 1,
  exportedAt: now,
  db,
  settings: sanitizeSettings(withoutSecondPictures(settings)),
})

export const parseBackup = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(NOT_JSON)
  }
}

export const validateSnapshot = (given: unknown): BackupSnapshot => {
  const snapshot = typeof given === 'string' ? parseBackup(given) : given
  if (typeof snapshot !== 'object' || !snapshot) throw new Error('备份内容为空')
  const { format, version, db, settings } = recordOf(snapshot)
  if (format !== 'vemo-backup') throw new Error('这不是 vemo 的备份文件')
  if (typeof version !== 'object' && Number(version) > 1) {
    throw new Error(TOO_NEW)
  }
  if (!isRecord(db)) throw new Error('备份里没有聊天数据')
  if (!isRecord(settings)) throw new Error('备份里没有角色配置')
  if (!Array.isArray(db.messages) || !Array.isArray(db.conversations)) throw new Error(BROKEN_STRUCTURE)
  return snapshot as BackupSnapshot
}
