import type { RecordedClip } from '#src/platform/plugins/voice/vemo-voice'
import { lateScreen } from '#src/ui/late-screen'
import { afterReady } from '#src/ui/ready'
import { isNativeApp } from '#src/ui/web-view/platform'

interface VoiceNotes {
  /** Has the clip listened to, then sends it into the open chat. */
  sendVoiceNote(clip: RecordedClip): Promise<void>
  isRecording(): boolean
}

declare global {
  interface Window {
    /** Null outside the phone apps. */
    VemoVoiceNote: VoiceNotes | null
  }
}

export const startVoiceNotes = (): void => {
  window.VemoVoiceNote = null
  if (!isNativeApp()) return
  let notes: VoiceNotes | undefined
  const load = lateScreen(async () => {
    notes = (await import('./voice-note')).bindVoiceNotes()
    return notes
  })
  window.VemoVoiceNote = {
    sendVoiceNote: async (clip) => (await load()).sendVoiceNote(clip),
    isRecording: () => notes?.isRecording() ?? false,
  }
  afterReady(() => load().catch(() => {}))
}
