/*
 * Simulates the microphone in its three uses: recognition, streaming recognition and voice notes.
 * The app opens and closes it through `plugin`, while a hand supplies the words through `hear`,
 * `say` and the failures. Both sides meet in the shared `use` and `heard`: `use` decides which
 * events a word causes, and `heard` keeps the latest words until the microphone is opened again.
 */
import { SECONDS_PER_CHARACTER } from '#dev/services/hum'
import type { VemoVoicePlugin } from '#src/platform/plugins/voice/vemo-voice'
import { type NativePlugin, refuse } from '../../plugin'
import type { System } from '../../system'
import { clipOf } from './speaker'
import type { Service } from './speech-services'

export type MicrophoneUse = 'off' | 'recognition' | 'streaming' | 'note'

/** The user at the microphone. While it is off, nothing of this reaches the app. */
export interface Microphone {
  plugin: NativePlugin<VemoVoicePlugin>
  microphone(): MicrophoneUse
  /** The words so far of a sentence that goes on. */
  hear(text: string): void
  /** A whole sentence. It is final at once where the recogniser finds ends itself, else when the app stops it. */
  say(text: string): void
  /** The recogniser gives up on a silence. */
  sayNothing(): void
  failRecognition(message?: string): void
}

export const createMicrophone = (system: System, need: (service: Service) => unknown): Microphone => {
  const emit = (name: string, data: unknown) => system.emit('VemoVoice', name, data)
  let use: MicrophoneUse = 'off'
  let heard = ''
  let stopsItself = false
  let openedAt = 0

  // Sets `use` before the event goes out, so that whoever asks `microphone()` on hearing it finds
  // the new state.
  const change = (next: MicrophoneUse) => {
    use = next
    system.emit('Hand', 'microphone', use)
  }
  // Gives true or throws, which is why callers can chain a result to it with `&&`.
  const permit = () => system.askPermission('microphone') === 'granted' || refuse('没有麦克风权限，请在系统设置里允许')
  // Permission comes first: a refused start leaves the current use and the heard words as they
  // were.
  const open = (next: MicrophoneUse) => {
    permit()
    heard = ''
    openedAt = system.clock.now()
    change(next)
  }
  // Builds a handler that closes one use only. Cancelling a recognition therefore does nothing to
  // a voice note in progress.
  const close = (opened: MicrophoneUse) => () => {
    if (use === opened) change('off')
  }
  // Ends a recognition with whatever was heard, which is an empty text after silence. A second
  // call finds the microphone off and sends nothing, so stopping twice gives one final result.
  const finish = () => {
    if (use !== 'recognition') return
    change('off')
    emit('recognitionState', { state: 'processing' })
    emit('recognitionFinal', { text: heard })
  }
  // `text` replaces what was heard before, so it has to be the sentence from its beginning. During
  // a voice note it is stored without any event.
  const hear = (text: string) => {
    if (use === 'off') return
    heard = text
    if (use === 'streaming') emit('streamingRecognitionPartial', { text })
    if (use !== 'recognition') return
    emit('recognitionState', { state: 'hearing' })
    emit('recognitionPartial', { text })
  }

  return {
    microphone: () => use,
    hear,
    say(text) {
      hear(text)
      if (use === 'streaming') emit('streamingRecognitionFinal', { text })
      else if (stopsItself) finish()
    },
    sayNothing() {
      heard = ''
      finish()
    },
    failRecognition(message = '网络断开了，没能识别') {
      // Remembered because `change('off')` overwrites `use`, and the kind of error event depends
      // on it.
      const failed = use
      if (failed !== 'recognition' && failed !== 'streaming') return
      change('off')
      emit(failed === 'streaming' ? 'streamingRecognitionError' : 'recognitionError', { message })
      if (failed === 'streaming') emit('streamingRecognitionEnded', {})
    },
    plugin: {
      requestMicrophonePermission: () => permit() && { microphone: 'granted' },
      startRecognition: ({ autoStop }) => {
        open('recognition')
        stopsItself = autoStop
        emit('recognitionState', { state: 'listening' })
      },
      stopRecognition: finish,
      endRecognitionAudio: finish,
      cancelRecognition: close('recognition'),
      startElevenLabsStreamingRecognition: ({ token }) => {
        if (!token) refuse('缺少识别令牌')
        open('streaming')
        emit('streamingRecognitionState', { state: 'listening' })
      },
      stopElevenLabsStreamingRecognition: close('streaming'),

      startVoiceNote: () => open('note'),
      stopVoiceNote: () => {
        if (use !== 'note') refuse('没有正在进行的录音')
        change('off')
        const duration = (system.clock.now() - openedAt) / 1000
        // Repeats or cuts the words until the clip is about as long as the recording: for 5
        // characters, "abc" becomes "abcab".
        const notes = ''.padEnd(Math.round(duration / SECONDS_PER_CHARACTER), heard || '今天有点想你')
        return { base64: clipOf(notes).base64, mimeType: 'audio/wav', duration }
      },
      cancelVoiceNote: close('note'),
      // Looks at no audio. The transcript is what was last heard, which outlasts the end of a
      // voice note.
      transcribeSiliconFlowAudio: () => {
        need('SiliconFlow')
        return { transcript: heard || '今天有点想你', tone: '平静' }
      },
    },
  }
}
