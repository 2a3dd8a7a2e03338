import type { PluginListenerHandle } from '@capacitor/core'

export type MinimaxRegion = 'cn' | 'global'

export interface ElevenLabsConfig {
  /** A key is stored; the page never sees it. */
  configured: boolean
  voiceId?: string
  modelId?: string
}

export interface MinimaxConfig extends ElevenLabsConfig {
  region?: MinimaxRegion
}

/** An empty key stands for the stored one. */
export interface MinimaxAccount {
  apiKey: string
  region: MinimaxRegion
}

/** A bare id, or an object whose field names differ between versions of the service. */
export type MinimaxVoiceEntry = string | Record<string, unknown>

export interface GeneratedVoiceMessage {
  audioDataUrl: string
  transcript: string
  /** In seconds. */
  duration?: number
  estimatedDuration?: number
}

export interface RecordedClip {
  base64: string
  mimeType?: string
  /** In seconds. */
  duration?: number
}

interface SpokenText {
  text: string
  rate: number
}

interface VoiceEvents {
  recognitionPartial: { text?: string }
  recognitionFinal: { text?: string }
  recognitionError: { message?: string }
  recognitionState: { state: string }
  streamingRecognitionPartial: { text?: string }
  streamingRecognitionFinal: { text?: string }
  streamingRecognitionError: { message?: string }
  streamingRecognitionState: { state?: string }
  streamingRecognitionEnded: Record<string, unknown> | null
  /** The role's voice can be heard now. */
  voicePlaybackStarted: Record<string, unknown> | null
  testIncomingCall: { firedAt?: number; characterId?: string } | null
}

/** Speaking and listening of the phone apps. Keys of speech services stay inside. */
export interface VemoVoicePlugin {
  /** These three settle when the speech has ended. */
  speak(options: SpokenText): Promise<void>
  speakElevenLabs(options: SpokenText): Promise<void>
  speakMinimax(options: SpokenText): Promise<void>
  stopSpeaking(): Promise<void>
  isVoiceSpeaking(): Promise<{ speaking: boolean; synthesizing: boolean }>

  /** An empty key keeps the stored one. */
  getElevenLabsConfig(): Promise<ElevenLabsConfig>
  saveElevenLabsConfig(options: { apiKey: string; voiceId: string; modelId: string }): Promise<void>
  getMinimaxConfig(): Promise<MinimaxConfig>
  saveMinimaxConfig(options: MinimaxAccount & { voiceId: string; modelId: string }): Promise<void>
  getSiliconFlowConfig(): Promise<{ configured: boolean }>
  saveSiliconFlowConfig(options: { apiKey: string }): Promise<void>

  listMinimaxVoices(options: MinimaxAccount): Promise<{
    systemVoices?: MinimaxVoiceEntry[]
    clonedVoices?: MinimaxVoiceEntry[]
    designedVoices?: MinimaxVoiceEntry[]
  }>
  previewMinimaxVoice(options: MinimaxAccount & SpokenText & { voiceId: string; modelId: string }): Promise<void>
  designMinimaxVoice(
    options: MinimaxAccount & { prompt: string; previewText: string; voiceId: string },
  ): Promise<{ voiceId: string; audioDataUrl: string }>
  cloneMinimaxVoice(
    options: MinimaxAccount & {
      fileName: string
      audioBase64: string
      voiceId: string
      previewText: string
      modelId: string
      needNoiseReduction: boolean
      needVolumeNormalization: boolean
    },
  ): Promise<{ voiceId?: string; previewUrl?: string }>

  /** Without a voice the stored one speaks. */
  generateMinimaxVoiceMessage(options: SpokenText & { voiceId?: string }): Promise<GeneratedVoiceMessage>
  generateElevenLabsVoiceMessage(options: SpokenText & { voiceId?: string }): Promise<GeneratedVoiceMessage>

  requestMicrophonePermission(): Promise<unknown>
  startRecognition(options: { language: string; autoStop: boolean }): Promise<void>
  /** The final text follows as an event. */
  stopRecognition(): Promise<void>
  cancelRecognition(): Promise<void>
  /** No more sound comes; iOS. */
  endRecognitionAudio(): Promise<void>
  createElevenLabsAsrToken(): Promise<{ token: string }>
  startElevenLabsStreamingRecognition(options: { token: string; language: string }): Promise<void>
  stopElevenLabsStreamingRecognition(): Promise<void>
  /** The token is good for one connection. */
  createElevenLabsTtsToken(): Promise<{ token: string; voiceId: string; modelId?: string }>

  startVoiceNote(): Promise<void>
  stopVoiceNote(): Promise<RecordedClip>
  cancelVoiceNote(): Promise<void>
  transcribeSiliconFlowAudio(options: {
    base64: string
    mimeType: string
  }): Promise<{ transcript: string; tone: string }>

  /** Android. */
  setCallAudioRoute(options: { speaker: boolean }): Promise<void>
  /** iOS. */
  scheduleTestIncomingCall(options: { scheduledAt: number; characterId: string }): Promise<void>
  debugLog(options: { message: string }): Promise<void>

  addListener<Name extends keyof VoiceEvents>(
    event: Name,
    listener: (data: VoiceEvents[Name]) => void,
  ): Promise<PluginListenerHandle>
}
