import type { VoiceNote } from '#src/agent/types'

/** A recorded message as the model reads it. */
export const voiceNoteModelText = (note: Pick<VoiceNote, 'tone' | 'failed'>, transcript: string): string => {
  if (note.failed) return `（这是一条语音消息，但没能听清内容：${note.failed}）`
  const tone = note.tone?.trim()
  const head = `（这是一条语音消息，你听到了${tone ? `；TA 的语气：${tone}` : ''}）`
  return transcript.trim() ? `${head}\n${transcript}` : head
}
