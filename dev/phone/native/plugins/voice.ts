import type { NativeCallState, VemoCallPlugin } from '../../../../src/platform/plugins/voice/vemo-call'
import type { GeneratedVoiceMessage, VemoVoicePlugin } from '../../../../src/platform/plugins/voice/vemo-voice'
import { type Device, remembered } from '../device'
import { type NativePlugin, refuse } from '../plugin'
import type { System } from '../system'
import { APPLE_PUSH_TOKEN } from './apple-push'

/** Silence of some seconds, as a file that every page can play. */
const silentWav = (seconds: number): string => {
  const rate = 8000
  const file = Buffer.alloc(44 + Math.round(rate * seconds), 0x80)
  file.write('RIFF', 0)
  file.writeUInt32LE(file.length - 8, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate, 28)
  file.writeUInt16LE(1, 32)
  file.writeUInt16LE(8, 34)
  file.write('data', 36)
  file.writeUInt32LE(file.length - 44, 40)
  return file.toString('base64')
}

const secondsOf = ({ text, rate }: { text: string; rate: number }) => (text.length * 0.2) / (rate || 1)

export const createVoice = (device: Device, system: System): NativePlugin<VemoVoicePlugin> => {
  const emit = (name: string, data: unknown) => system.emit('VemoVoice', name, data)
  const services = remembered<Record<string, Record<string, string>>>(device, 'speech-services', {})
  const configOf = (service: string) => {
    const { apiKey, ...config } = services.get()[service] ?? {}
    return { configured: Boolean(apiKey), ...config }
  }
  const save = (service: string, { apiKey, ...config }: Record<string, string>) => {
    const { apiKey: stored = '' } = services.get()[service] ?? {}
    services.set({ ...services.get(), [service]: { ...config, apiKey: apiKey || stored } })
  }
  const need = (service: string) => configOf(service).configured || refuse(`请先保存 ${service} 的 API Key`)

  let endSpeech = () => {}
  const speak = (spoken: { text: string; rate: number }) => {
    endSpeech()
    emit('voicePlaybackStarted', {})
    return new Promise<void>((resolve) => {
      const cancelTimer = system.clock.after(secondsOf(spoken) * 1000, () => endSpeech())
      endSpeech = () => {
        cancelTimer()
        endSpeech = () => {}
        resolve()
      }
    })
  }
  const speakWith = (service: string) => (spoken: { text: string; rate: number }) => {
    need(service)
    return speak(spoken)
  }
  const generateWith =
    (service: string) =>
    (spoken: { text: string; rate: number }): GeneratedVoiceMessage => {
      need(service)
      const duration = secondsOf(spoken)
      return { audioDataUrl: `data:audio/wav;base64,${silentWav(duration)}`, transcript: spoken.text, duration }
    }

  let recordingSince = 0
  return {
    speak,
    speakElevenLabs: speakWith('ElevenLabs'),
    speakMinimax: speakWith('MiniMax'),
    previewMinimaxVoice: speak,
    stopSpeaking: () => endSpeech(),

    getElevenLabsConfig: () => configOf('ElevenLabs'),
    saveElevenLabsConfig: (config) => save('ElevenLabs', config),
    getMinimaxConfig: () => configOf('MiniMax'),
    saveMinimaxConfig: (config) => save('MiniMax', { ...config }),
    getSiliconFlowConfig: () => configOf('SiliconFlow'),
    saveSiliconFlowConfig: (config) => save('SiliconFlow', config),

    listMinimaxVoices: () => ({
      systemVoices: [
        { voice_id: 'calm-night', voice_name: '夜里的声音', description: ['低', '慢'] },
        { voice_id: 'clear-morning', voice_name: '早晨的声音', description: ['亮'] },
      ],
      clonedVoices: [],
      designedVoices: [],
    }),
    designMinimaxVoice: ({ voiceId, previewText }) => ({
      voiceId: voiceId || 'designed-voice',
      audioDataUrl: `data:audio/wav;base64,${silentWav(secondsOf({ text: previewText, rate: 1 }))}`,
    }),
    cloneMinimaxVoice: ({ voiceId }) => ({ voiceId }),
    generateElevenLabsVoiceMessage: generateWith('ElevenLabs'),
    generateMinimaxVoiceMessage: generateWith('MiniMax'),

    requestMicrophonePermission: () => ({ microphone: system.askPermission('microphone') }),
    startRecognition: () => emit('recognitionState', { state: 'listening' }),
    // The simulated phone hears nothing by itself: a test emits what was said.
    stopRecognition: () => emit('recognitionFinal', { text: '' }),
    endRecognitionAudio: () => emit('recognitionFinal', { text: '' }),
    cancelRecognition: () => {},
    createElevenLabsAsrToken: () => ({ token: `${need('ElevenLabs') && 'listening-token'}` }),
    createElevenLabsTtsToken: () => ({ token: `${need('ElevenLabs') && 'speaking-token'}`, voiceId: 'voice' }),
    startElevenLabsStreamingRecognition: () => emit('streamingRecognitionState', { state: 'listening' }),
    stopElevenLabsStreamingRecognition: () => {},

    startVoiceNote: () => {
      recordingSince = system.clock.now()
    },
    stopVoiceNote: () => {
      const duration = (system.clock.now() - recordingSince) / 1000
      return { base64: silentWav(duration), mimeType: 'audio/wav', duration }
    },
    cancelVoiceNote: () => {},
    transcribeSiliconFlowAudio: () => ({ transcript: `${need('SiliconFlow') && '今天有点想你'}`, tone: '平静' }),

    setCallAudioRoute: () => {},
    scheduleTestIncomingCall: ({ scheduledAt, characterId }) => {
      system.clock.after(scheduledAt - system.clock.now(), () =>
        emit('testIncomingCall', { kind: 'call', firedAt: system.clock.now(), scheduledAt, characterId }),
      )
    },
    debugLog: () => {},
  }
}

export const createCall = (system: System): NativePlugin<VemoCallPlugin> => {
  let state: NativeCallState = { token: 'call-token', pushToken: APPLE_PUSH_TOKEN, environment: 'sandbox' }
  const change = (next: NativeCallState) => {
    state = { ...state, ...next }
    system.emit('VemoCall', 'callState', state)
  }
  return {
    getState: () => state,
    register: () => change({}),
    answer: () => change({ state: 'answered', answeredAt: system.clock.now(), audioActive: true }),
    connected: () => change({ state: 'connected', connectedAt: system.clock.now() }),
    end: () => change({ state: 'ended', audioActive: false }),
    recordStage: () => {},
  }
}
