import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { isRecord, recordOf } from '#src/runtime/basics/value-rules'
import { isAudioDataUrl, isLongImage } from '#src/runtime/storage/media/media-rules'
import type { AppData } from './snapshot-rules'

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
