import type { DialogueLanguage } from '#src/runtime/types'

/** A shared song, or one marked moment of it, on a message. */
export interface SongCard {
  trackId: string
  title: string
  artist: string
  link: string
  lyrics: string
  cover: string
  seconds: number | null
  line: string
  surrounding: string
  kind: 'share' | 'mark' | 'chat'
  playing: boolean
}

/** A song of the library on the phone. Without audio it is only a link. */
export interface ListenTrack extends Pick<SongCard, 'title' | 'artist' | 'lyrics' | 'link' | 'cover'> {
  id: string
  audio?: Blob
  filename?: string
  createdAt: number
}

export interface FavoriteSong {
  id: string
  title: string
  artist: string
  createdAt: number
}

export interface RoleVoice {
  source: 'system' | 'elevenlabs' | 'minimax' | ''
  elevenVoiceId: string
  minimaxVoiceId: string
}

export type SpeechSource = Exclude<RoleVoice['source'], ''>
export type CloudSource = Exclude<SpeechSource, 'system'>
export type { DialogueLanguage }

export const SERVICE_NAMES = { elevenlabs: 'ElevenLabs', minimax: 'MiniMax' }

export interface SpeechQueueOptions {
  /** The active role's when missing. */
  language?: DialogueLanguage
  /** Only what stands before the Chinese translation is spoken. */
  englishOnly?: boolean
  /** With ElevenLabs as the source: over its streaming socket. */
  realtime?: boolean
  /** What stands in parentheses is not spoken. */
  dialogueOnly?: boolean
  /** The role's. Where it stands before the words, as in a play, it is not spoken. */
  name?: string
  /** A sentence begins to be spoken. The streaming socket cannot tell. */
  onSentence?(text: string): void
}

/** Speaks a reply while it still streams in. */
export interface SpeechQueue {
  push(text: string): void
  /** No more text comes; `onIdle` follows when all is spoken. */
  finish(): void
  /** Silence at once. `onIdle` is called before this returns, except by a realtime queue. */
  cancel(): void
}

/** Reads one reply of the chat aloud. */
export interface ReplyReader {
  push(delta: string): void
  /** With the whole reply, which may say more than was streamed. */
  finish(reply: string): void
  /** Falls silent. */
  cancel(): void
}

export interface SpeechOutput {
  /** The newest queue wins: one that still speaks is cancelled. `onIdle` comes at most once. */
  createSpeechQueue(
    enabled: boolean,
    onIdle?: () => void,
    onError?: (error: Error) => void,
    options?: SpeechQueueOptions,
  ): SpeechQueue
  /** One finished text. In the phone apps it settles when the speech has ended, on the web when it is queued. */
  speakText(
    text: string,
    force?: boolean,
    source?: SpeechSource | null,
    manner?: { rate: number; voiceName: string },
  ): Promise<void>
  /** Ends whatever is being spoken, by a queue or not. */
  stopSpeaking(): void
  /** Tells whenever a voice has really begun to sound; the answer ends that. */
  onAudible(listener: () => void): () => void
}

export interface RecognitionOptions {
  onText(text: string, isFinal: boolean): void
  /** Exactly once, however the recognition ends. */
  onEnd(): void
  onError(error: Error): void
  /** The web view's recogniser goes on after a pause. */
  continuous?: boolean
  /** Android's recogniser ends by itself when the speech does. */
  autoStop?: boolean
}

export interface RecognitionHandle {
  /** The final text may still come. */
  stop(): void
  cancel(): void
}

export interface StreamingRecognitionCallbacks {
  onState?(state: string): void
  /** The first words of an utterance. */
  onSpeechStart?(): void
  onPartial?(text: string): void
  onCommitted?(text: string): void
  onError?(error: Error): void
  /** It ended without the caller's stop. */
  onEnd?(info: unknown): void
}

export interface SpeechInput {
  readonly voiceInputAvailable: boolean
  /** "listening", "hearing" or "processing"; empty whenever a recognition opens or ends. */
  readonly nativeRecognitionState: string
  /** The phone has said that the microphone is open, since somebody last set this to false. */
  nativeListeningSeen: boolean
  /** Null when the device has no recogniser. One that is still open ends. */
  openRecognition(options: RecognitionOptions): RecognitionHandle | null
  /** Listens on and on through ElevenLabs; stop and cancel are the same. */
  openWebStreamingAsr(callbacks: StreamingRecognitionCallbacks): Promise<RecognitionHandle>
  /** Tells every state that the phone's recogniser reports; the answer ends that. */
  onRecognitionState(listener: (state: string) => void): () => void
}

export interface RecordedVoiceNote {
  /** A data URL. */
  audio: string
  /** In seconds. */
  duration: number
  transcript: string
  tone: string
  /** Why it was not understood; empty when it was. */
  failed: string
}

/** The chat that a voice note is meant for. */
export interface VoiceNoteChat {
  /** Null for a chat that was empty when the note was recorded. */
  conversationId: string | null
  /** The chat page shows it, still or again. */
  isOpen(): boolean
  /** It never will: the role or the chat was deleted, or the chat was left before anything stood in it. */
  isGone(): boolean
  /** Only while it is open and no reply is in flight. Never fails; `stored` hears that the note stands in the chat. */
  send(note: RecordedVoiceNote, stored: () => void): Promise<void>
}
