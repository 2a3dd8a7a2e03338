import type { Runtime } from '#src/runtime/runtime'
import type { SpeechInput, SpeechOutput, SpeechQueue, SpeechSource } from '../types'
import type { GameInCall, TalkLine, TalkState } from './talk-rules'

/** What a talk needs of the page. */
export interface TalkPage {
  output: SpeechOutput
  input: SpeechInput
  ttsSource(): SpeechSource
  game(): GameInCall | undefined
  /** Where the next turn is stored; null starts a conversation. */
  openConversationId(): string | null
  followConversation(conversationId: string): void
  /** The chat shows what has been said. */
  showConversation(conversationId: string): void
  /** The user hears the last of what the role has said so far. */
  heard(): void
  runProactiveReply(instruction: string, label: string): void
  /** One ring. */
  ring(): void
  saveCallState(state: 'ringing' | 'ended'): void
  toast(text: string): void
  /** Never anybody's words. */
  log(line: string): void
  /** Something of the state is different now. */
  changed(): void
}

type TimerName = 'relisten' | 'reconnect' | 'silence' | 'ring' | 'no answer' | 'watchdog' | 'clock' | 'end screen'

/** What the ears, the loop and the call have in common. */
export const createShared = (rt: Runtime, page: TalkPage) => {
  const state: TalkState = {
    activeCall: null,
    liveMode: false,
    voiceBusy: false,
    turnsUnderWay: 0,
    callMuted: false,
    typingPaused: false,
    speakerOn: true,
    status: '',
    heard: '',
    lastReplyTail: '',
    lines: [],
  }

  /** A name has one timer at most, so none can be forgotten. */
  const timers = new Map<TimerName, () => void>()
  const clear = (...names: TimerName[]): void => {
    for (const name of names) {
      timers.get(name)?.()
      timers.delete(name)
    }
  }
  const after = (name: TimerName, ms: number, task: () => void): void => {
    clear(name)
    const run = () => {
      timers.delete(name)
      task()
      page.changed()
    }
    timers.set(name, rt.phone.clock.after(ms, run))
  }
  const every = (name: TimerName, ms: number, task: () => void): void =>
    after(name, ms, () => {
      every(name, ms, task)
      task()
    })

  const set = (change: Partial<TalkState>): void => {
    Object.assign(state, change)
    page.changed()
  }

  return {
    rt,
    page,
    state,
    set,
    timers: { after, every, clear, isPending: (name: TimerName) => timers.has(name) },
    /** Whose chat the turns belong to. */
    partnerId: rt.roles.activeRoleId(),
    /** The queue that speaks for the role now. */
    activeSpeaker: null as SpeechQueue | null,
    /** Until then the microphone may still hear the role. */
    echoGuardUntil: 0,
    setVoiceStatus: (status: string) => set({ status }),
    appendLine(kind: TalkLine['kind'], text: string): TalkLine {
      const line = { kind, text }
      set({ lines: [...state.lines, line] })
      return line
    },
    removeLine: (line: TalkLine) => set({ lines: state.lines.filter((other) => other !== line) }),
  }
}

export type Shared = ReturnType<typeof createShared>
