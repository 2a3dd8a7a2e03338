import { hum, SECONDS_PER_CHARACTER } from '#dev/services/hum'
import { bytesToBase64, encodeWav } from '#src/voice/speech/pcm-rules'
import type { System } from '../../system'

export interface Speech {
  id: number
  text: string
  rate: number
  /** Of a speech service; none for the phone's own voice. */
  voiceId?: string
}

export interface Speaker {
  /** Settles when the speech has ended. A preview fails when something ends it early. */
  speak(speech: Omit<Speech, 'id'>, isPreview?: boolean): Promise<void>
  stop(): void
  speaking(): Speech | null
  /** A browser that really speaks it says when it ends, in place of the estimate. */
  followSpeech(id: number, ended: boolean): void
}

const CLIP_RATE = 8000
const LONGEST_SPEECH_MS = 120_000

/** A file that every page can play. */
export const clipOf = (text: string, rate = 1) => {
  const samples = hum(text, CLIP_RATE, rate)
  const base64 = bytesToBase64(encodeWav(samples, CLIP_RATE))
  return { base64, dataUrl: `data:audio/wav;base64,${base64}`, duration: samples.length / CLIP_RATE }
}

export const createSpeaker = (system: System): Speaker => {
  let lastId = 0
  let open: { speech: Speech; settle(whyEarly?: string): void } | null = null
  let cancelTimer = () => {}

  const end = (whyEarly?: string) => {
    if (!open) return
    cancelTimer()
    open.settle(whyEarly)
    open = null
    system.emit('Hand', 'speech', null)
  }
  const endAfter = (ms: number) => {
    cancelTimer()
    cancelTimer = system.clock.after(ms, () => end())
  }

  return {
    speak: (given, isPreview = false) =>
      new Promise((resolve, reject) => {
        end(isPreview ? '新试听已开始' : '语音已停止')
        const speech = { ...given, id: ++lastId }
        open = { speech, settle: (whyEarly) => (isPreview && whyEarly ? reject(new Error(whyEarly)) : resolve()) }
        endAfter((speech.text.length * SECONDS_PER_CHARACTER * 1000) / (speech.rate || 1))
        system.emit('Hand', 'speech', speech)
        system.emit('VemoVoice', 'voicePlaybackStarted', {})
      }),
    stop: () => end('语音已停止'),
    speaking: () => open?.speech ?? null,
    followSpeech: (id, ended) => {
      if (id === open?.speech.id) endAfter(ended ? 0 : LONGEST_SPEECH_MS)
    },
  }
}
