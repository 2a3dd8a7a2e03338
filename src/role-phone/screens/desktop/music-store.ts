/*
 * Keeps imported audio files in a browser database, with the owner as the first part of each key,
 * so one owner's tracks can be listed or deleted as a range.
 */
import { createDatabase } from '#src/platform/database'
import { randomUuid } from '#src/runtime/basics/uuid-rules'
import { phone } from '#src/ui/phone'

export interface PhoneMusicTrack {
  owner: string
  id: string
  title: string
  file: Blob
  createdAt: number
}

const MOST_BYTES = 50 * 1024 * 1024

const database = createDatabase('vemo-phone-music', { tracks: { keyPath: ['owner', 'id'] } })

/** Among keys a list comes after every text. */
const ownedBy = (owner: string) => IDBKeyRange.bound([owner], [owner, []])

export const listPhoneTracks = (owner: string): Promise<PhoneMusicTrack[]> =>
  database((db) => db.getAll('tracks', ownedBy(owner)))

export const savePhoneTrack = async (owner: string, file: File): Promise<void> => {
  if (!owner || !file.type.startsWith('audio/') || file.size > MOST_BYTES) throw new Error('请选择50MB以内的音频文件')
  // Drops only the last extension: "a.b.mp3" becomes "a.b". A name such as ".mp3" would leave
  // nothing, so it is kept whole.
  const title = file.name.replace(/\.[^.]*$/, '') || file.name
  const track: PhoneMusicTrack = { owner, id: randomUuid(phone()), title, file, createdAt: Date.now() }
  await database((db) => db.put('tracks', track)).catch((cause) => {
    // The real cause goes to the console, since the caller gets only the short message.
    console.warn('[phone-music]', cause)
    throw new Error('音乐保存失败')
  })
}

export const deletePhoneTracks = (owner: string): Promise<void> => database((db) => db.delete('tracks', ownedBy(owner)))
