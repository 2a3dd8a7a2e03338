import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { isRecord, listOf, recordOf } from '#src/runtime/basics/value-rules'
import { isAudioDataUrl, isLongImage } from '#src/runtime/storage/media/media-rules'
import type { Settings } from '#src/runtime/types'
import { type AppData, sanitizeSettings } from './snapshot-rules'

/** Versions of a chat nest, but far less deep than what would stop every later start. */
const MAX_DEPTH = 1000

export const isTooDeep = (value: unknown, depth = 0): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (depth > MAX_DEPTH || Object.values(value).some((inner) => isTooDeep(inner, depth + 1)))

/**
 * The settings of a backup as they hold on this phone. Its own pairings stay, switched off. Its account at the
 * companion server stays only with a backup of the same roles: the server speaks for them under that account.
 */
export const settingsForThisPhone = (imported: object, own: Settings): Record<string, unknown> => {
  const settings = sanitizeSettings(imported)
  const { offlinePush, pushEndpoint, pushToken, serverPush, socialModelSyncConsent } = own
  const isOwnRole = (role: Record<string, unknown>) =>
    own.profiles.some(({ id, createdAt }) => id === role.id && createdAt === role.createdAt)
  const keepsAccount = serverPush.token !== '' && listOf(settings.profiles).map(recordOf).some(isOwnRole)
  return {
    ...settings,
    pushEndpoint,
    pushToken,
    offlinePush: offlinePush && { ...offlinePush, enabled: false, callStates: undefined },
    ...(keepsAccount && { serverPush: { ...serverPush, enabled: false }, socialModelSyncConsent }),
  }
}

type Exchange = (media: string) => string

const belongsInFile = (field: string, value: string): boolean =>
  (/^images?$/.test(field) && isLongImage(value)) || (field === 'audioDataUrl' && isAudioDataUrl(value))

const exchangeIn = (value: unknown, exchange: Exchange): unknown =>
  exchangeTexts(value, (text, field) => (belongsInFile(field, text) ? exchange(text) : text))

const exchangeAt = (record: object, fields: string[], exchange: Exchange) => ({
  ...record,
  ...Object.fromEntries(fields.map((field) => [field, exchangeIn(recordOf(record)[field], exchange)])),
})

/** Exchanges what a phone keeps as files: media of messages and their versions, of posts, places and galleries. */
export const exchangeMedia = ({ db, settings }: AppData, exchange: Exchange): AppData => {
  const inRole = (role: unknown) =>
    isRecord(role) && isRecord(role.character)
      ? { ...role, character: exchangeAt(role.character, ['lookGallery', 'selfBg', 'selfAvatar'], exchange) }
      : role
  const { profiles } = recordOf(settings)
  return {
    db: exchangeAt(db, ['messages', 'conversations', 'moments', 'mapPlaces'], exchange),
    settings: { ...recordOf(inRole(settings)), profiles: Array.isArray(profiles) ? profiles.map(inRole) : profiles },
  }
}
