/*
 * Plays the speech services that the app reaches with its own keys: ElevenLabs, MiniMax and
 * SiliconFlow. Settings and the user's own voices are kept with the device. Calls that speak,
 * generate or hand out a token first pass `need`, which refuses a missing or rejected key, and
 * only then is a hummed clip made or the shared speaker started. The microphone uses the same
 * `need` for its transcripts.
 */
import { randomUUID } from 'node:crypto'
import type { VemoVoicePlugin } from '#src/platform/plugins/voice/vemo-voice'
import { type Device, remembered } from '../../device'
import { type NativePlugin, refuse } from '../../plugin'
import { clipOf, type Speaker } from './speaker'

export type Service = 'ElevenLabs' | 'MiniMax' | 'SiliconFlow'
type Config = { apiKey?: string; voiceId?: string; modelId?: string }
type Spoken = { text: string; rate: number; voiceId?: string }

/**
 * The entries differ in shape: two spellings of the fields, a description as list or as text, and
 * a bare id. Whoever reads the list has to cope with each.
 */
const SYSTEM_VOICES = [
  { voice_id: 'calm-night', voice_name: '夜里的声音', description: ['低沉', '语速偏慢'] },
  { voice_id: 'clear-morning', voice_name: '早晨的声音', description: ['清亮'] },
  { voiceId: 'warm-afternoon', voiceName: '午后的声音', voice_description: '温和，带一点笑意' },
  'plain-reader',
]

/** The keys, and what is asked of the speech services with them. Any key will do but "wrong". */
export const createSpeechServices = (device: Device, speaker: Speaker) => {
  const configs = remembered<Partial<Record<Service, Config>>>(device, 'speech-services', {})
  const ownVoices = remembered(device, 'minimax-voices', {
    clonedVoices: [] as string[],
    designedVoices: [] as string[],
  })

  // The key itself stays behind; the app learns only whether there is one.
  const configOf = (service: Service) => {
    const { apiKey, ...config } = configs.get()[service] ?? {}
    return { configured: Boolean(apiKey), ...config }
  }
  const save = (service: Service) => (config: Config) => {
    const all = configs.get()
    // An empty key keeps the stored one, but the other fields are replaced as a whole. Saving
    // voiceId "b" over key "k" and modelId "m" leaves key "k" and voiceId "b", without a modelId.
    configs.set({ ...all, [service]: { ...config, apiKey: config.apiKey || all[service]?.apiKey } })
  }
  // A typed key goes before the stored one and is not saved by this. The result is the stored
  // config, at least an empty object, so it is truthy and callers can go on with `&&`.
  const need = (service: Service, typedKey = ''): Config => {
    const config = configs.get()[service] ?? {}
    const key = typedKey || config.apiKey || refuse(`请先保存 ${service} 的 API Key`)
    return key === 'wrong' ? refuse(`${service} 拒绝了这个 API Key`) : config
  }
  // The key is checked before the voice, so without either the user is asked for the key first. A
  // voice given with the call wins over the stored one.
  const voiceFor = (service: Service, { voiceId }: Spoken): string => {
    const stored = need(service).voiceId
    return voiceId || stored || refuse(`请先保存 ${service} 的 Voice ID`)
  }
  const speakWith = (service: Service) => (spoken: Spoken) =>
    speaker.speak({ ...spoken, voiceId: voiceFor(service, spoken) })
  const generateWith = (service: Service, length: 'duration' | 'estimatedDuration') => (spoken: Spoken) => {
    // Called for its refusals alone; the hummed clip does not depend on the voice.
    voiceFor(service, spoken)
    const { dataUrl, duration } = clipOf(spoken.text, spoken.rate)
    // The services name the length of the clip differently, hence the computed field.
    return { audioDataUrl: dataUrl, transcript: spoken.text, [length]: duration }
  }
  const addVoice = (list: 'clonedVoices' | 'designedVoices', voiceId: string): string => {
    const voices = ownVoices.get()
    // Looks through both lists, so a cloned voice and a designed one can't share an id.
    if (Object.values(voices).flat().includes(voiceId)) refuse('这个 Voice ID 已经存在')
    ownVoices.set({ ...voices, [list]: [...voices[list], voiceId] })
    return voiceId
  }

  const plugin: NativePlugin<VemoVoicePlugin> = {
    getElevenLabsConfig: () => configOf('ElevenLabs'),
    saveElevenLabsConfig: save('ElevenLabs'),
    getMinimaxConfig: () => configOf('MiniMax'),
    saveMinimaxConfig: save('MiniMax'),
    getSiliconFlowConfig: () => configOf('SiliconFlow'),
    saveSiliconFlowConfig: save('SiliconFlow'),

    speakElevenLabs: speakWith('ElevenLabs'),
    speakMinimax: speakWith('MiniMax'),
    generateElevenLabsVoiceMessage: generateWith('ElevenLabs', 'estimatedDuration'),
    generateMinimaxVoiceMessage: generateWith('MiniMax', 'duration'),
    createElevenLabsAsrToken: () => need('ElevenLabs') && { token: `listening-${randomUUID()}` },
    createElevenLabsTtsToken: () => {
      const { voiceId = '', modelId } = need('ElevenLabs')
      return { token: `speaking-${randomUUID()}`, voiceId, modelId }
    },

    listMinimaxVoices: ({ apiKey }) => need('MiniMax', apiKey) && { systemVoices: SYSTEM_VOICES, ...ownVoices.get() },
    // As a preview, this promise fails when another speech or a stop ends it early.
    previewMinimaxVoice: ({ apiKey, text, rate, voiceId }) =>
      need('MiniMax', apiKey) && speaker.speak({ text, rate, voiceId }, true),
    designMinimaxVoice: ({ apiKey, voiceId, previewText }) =>
      need('MiniMax', apiKey) && {
        voiceId: addVoice('designedVoices', voiceId || `designed-${randomUUID().slice(0, 8)}`),
        audioDataUrl: clipOf(previewText).dataUrl,
      },
    cloneMinimaxVoice: ({ apiKey, voiceId, audioBase64, previewText }) => {
      need('MiniMax', apiKey)
      // Refused before `addVoice`, so a failed clone leaves no voice behind.
      if (!audioBase64) refuse('音频是空的')
      return { voiceId: addVoice('clonedVoices', voiceId), previewUrl: previewText && clipOf(previewText).dataUrl }
    },
  }
  return { plugin, need }
}
