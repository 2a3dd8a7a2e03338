import type { ChatActivity } from '#src/agent/types'

/** What the chat shows of a call. The phone's own has been answered; whether anybody speaks is still to come. */
export const ANSWERED = '⚡ 已接听，正在连接语音'
export const CONNECTED = '⚡ 电话接通了'

export type CallKind = 'morning' | 'proactive' | 'outgoing'

export interface VoiceCall {
  id: number
  kind: CallKind
  state: 'incoming' | 'connecting' | 'incall' | 'ended'
  /** Who is shown. */
  characterId: string
  /** Of the iPhone's own call, where this is one. */
  nativeCallId: string
  /** The last sign of life while it connects. */
  lastProgress: number
  /** When its clock started. */
  answeredAt?: number
  /** Why it is over. */
  endText?: string
}

/** One utterance in the log. A draft is what the user is still saying. */
export interface TalkLine {
  kind: 'me' | 'ai' | 'me draft'
  text: string
}

/** All that the screens show of a talk. Only the loop and the call change it. */
export interface TalkState {
  activeCall: VoiceCall | null
  /** Hands-free: the microphone opens by itself after every reply. */
  liveMode: boolean
  /** The role's answer is still being written. */
  voiceBusy: boolean
  /** How many of the user's spoken words wait for their answer, even if nobody is to hear it any more. */
  turnsUnderWay: number
  callMuted: boolean
  typingPaused: boolean
  /** Android: the loudspeaker, not the earpiece. */
  speakerOn: boolean
  status: string
  /** What the user was last heard to say. */
  heard: string
  /** The end of what the role says, or said last. */
  lastReplyTail: string
  lines: TalkLine[]
}

/** What the voice loop asks of a game that is played during a talk. */
export interface GameInCall {
  /** The game goes on without the talk. */
  talkEnded(): void
  /** How the game stands, for the role. */
  activity?(): ChatActivity | undefined
  acceptsSpeech?(): boolean
  /** What the user says belongs to the game, and is no turn of the talk. */
  putSpeech?(text: string, final: boolean): void
}

/** The status line while the role thinks of its words, while it says them, and when it cannot. */
export interface AsideTexts {
  thinking?: string
  speaking: string
  failed: string
}

/** What a game may ask of the talk. */
export interface GameVoice {
  readonly state: Readonly<TalkState>
  setVoiceStatus(text: string): void
  /** Nobody speaks, and no answer is on its way. */
  isQuiet(): boolean
  /** The role takes the word for something of the game. Answers with the words, before they have been said. */
  sayAside(words: () => Promise<string> | string, texts: AsideTexts): Promise<string>
}
