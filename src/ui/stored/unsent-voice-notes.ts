import type { RecordedClip } from '#src/platform/plugins/voice/vemo-voice'
import { database, PICTURES } from './draft-pictures'

/** A note that was recorded for a chat and may not stand there yet. */
interface UnsentVoiceNote {
  conversationId: string
  recordedAt: number
  clip: RecordedClip
  forget(): void
}

type Key = ['voice', string, number]

/** Their keys are lists; those of the pictures are plain texts. */
const notes = () => IDBKeyRange.lowerBound([])

const attempt = (work: Promise<unknown>) => void work.catch((error) => console.warn('[drafts] 语音没能暂存', error))

const forgetVoiceNote = (key: Key) => attempt(database((db) => db.delete(PICTURES, key)))

/** The answer forgets it. */
export const keepVoiceNote = (conversationId: string, recordedAt: number, clip: RecordedClip): (() => void) => {
  const key: Key = ['voice', conversationId, recordedAt]
  attempt(database((db) => db.put(PICTURES, clip, key)))
  return () => forgetVoiceNote(key)
}

/** Oldest first in each chat. */
export const readVoiceNotes = (): Promise<UnsentVoiceNote[]> =>
  database(async (db) => {
    const { store } = db.transaction(PICTURES)
    const [keys, clips] = await Promise.all([store.getAllKeys(notes()), store.getAll(notes())])
    return (keys as Key[]).map((key, at) => {
      const [, conversationId, recordedAt] = key
      return { conversationId, recordedAt, clip: clips[at], forget: () => forgetVoiceNote(key) }
    })
  })
