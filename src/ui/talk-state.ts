import type { GameInCall, GameVoice } from '#src/voice/call/talk-rules'
import { pauseSound } from './one-sound'

interface PageTalk extends GameVoice {
  hangUpCall(): void
  stopTalking(): void
}

/** The voice loop comes with the first call; until then nobody talks. */
let talk: PageTalk | undefined
let game: GameInCall | undefined
let wasOnThePhone = false
const listeners: (() => void)[] = []

export const currentTalk = (): GameVoice | undefined => talk

export const talkChanged = (current: PageTalk): void => {
  talk = current
  // A song would drown the ringing, and the microphone would take it for the user's words.
  if (userIsOnThePhone() && !wasOnThePhone) pauseSound()
  wasOnThePhone = userIsOnThePhone()
  for (const listener of listeners) listener()
}

export const onTalkChanged = (listener: () => void): void => void listeners.push(listener)

/** The loop listens by itself, or waits for the role's answer: nothing else may speak or write in the chat. */
export const voiceIsBusy = (): boolean => Boolean(talk?.state.liveMode || talk?.state.voiceBusy)

/** What the user has said by voice is still being answered, maybe after the hang-up. */
export const voiceIsAnswered = (): boolean => !!talk?.state.turnsUnderWay

/** A call is being connected, or runs. */
export const isCallActive = (): boolean => ['connecting', 'incall'].includes(talk?.state.activeCall?.state ?? '')

/** The user is on the phone, or it rings. */
export const userIsOnThePhone = (): boolean =>
  voiceIsBusy() || isCallActive() || talk?.state.activeCall?.state === 'incoming'

/** In a call or without one. */
export const endTalk = (): void => {
  talk?.hangUpCall()
  talk?.stopTalking()
}

/** The game that is open beside the talk. */
export const gameInCall = (): GameInCall | undefined => game

/** Until the answer is called, the voice loop asks this game. */
export const playInCall = (played: GameInCall): (() => void) => {
  game = played
  if (talk) talkChanged(talk)
  return () => {
    if (game !== played) return
    game = undefined
    if (talk) talkChanged(talk)
  }
}
