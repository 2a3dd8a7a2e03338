import { logFailure } from '#src/runtime/log-failure'
import { heedTone } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import { declinedOccasion, isActive, isUnderWay, OPENINGS, openingLabel, shortVoiceState } from './call-rules'
import { createShared, type TalkPage } from './shared'
import type { CallKind, VoiceCall } from './talk-rules'
import { createVoiceLoop } from './voice-loop'

const RING_EVERY_MS = 1500
const NO_ANSWER_MS = 45_000
const CONNECT_LIMIT_MS = 20_000
const END_SCREEN_MS = 1800
const MISSED = '未接来电'

/**
 * Talking by voice, in a call or without one. A call goes from incoming (or straight from the dial) through
 * connecting and incall to ended, and every way out of it leads through `stopTalking`.
 */
export const createTalk = (rt: Runtime, page: TalkPage) => {
  const shared = createShared(rt, page)
  const { state, set, timers, setVoiceStatus } = shared
  const { platform, clock, plugins, events } = rt.phone
  const loop = createVoiceLoop(shared, () => enterInCall())
  const { ears } = loop

  const setSpeaker = (speakerOn: boolean): void => {
    set({ speakerOn })
    if (platform === 'android') plugins.VemoVoice.setCallAudioRoute({ speaker: speakerOn }).catch(() => {})
  }

  /** Nothing listens, speaks or is sent after this. */
  const stopTalking = (): void => {
    loop.setLiveMode(false)
    page.output.stopSpeaking()
    const conversationId = page.openConversationId()
    if (!conversationId || !state.lines.length) return
    heedTone(rt, conversationId)
    page.showConversation(conversationId)
  }

  const enter = (call: VoiceCall, next: VoiceCall['state']): void => {
    timers.clear('ring', 'no answer', 'watchdog', 'end screen')
    call.state = next
    page.saveCallState(next === 'ended' ? 'ended' : 'ringing')
    set({ activeCall: call })
  }

  const newCall = (kind: CallKind, characterId = '', id = clock.now()): VoiceCall => ({
    id,
    kind,
    state: 'incoming',
    characterId: rt.roles.findRole(characterId)?.id ?? rt.roles.activeRoleId(),
    nativeCallId: '',
    lastProgress: clock.now(),
  })

  /** A call begins in silence, whatever went on before it. */
  const beginCall = (call: VoiceCall, first: VoiceCall['state']): void => {
    stopTalking()
    set({ lines: [], status: '' })
    void logFailure('[call] 停止设备', rt.toy.stop)
    enter(call, first)
  }

  const showEnd = (call: VoiceCall, endText: string): void => {
    call.endText = endText
    enter(call, 'ended')
    timers.after('end screen', END_SCREEN_MS, () => set({ activeCall: null }))
  }

  const endCall = (endText: string): void => {
    const call = state.activeCall
    if (!call || call.state === 'ended') return
    if (call.nativeCallId) plugins.VemoCall.end().catch(() => {})
    if (call.state === 'incall') setSpeaker(true)
    if (call.state === 'incall' && platform === 'ios') loop.letTurnFinishUnheard()
    call.nativeCallId = ''
    timers.clear('clock')
    stopTalking()
    set({ callMuted: false })
    showEnd(call, endText)
  }

  const hangUpCall = (): void => endCall('通话已结束')

  const startCallTimer = (call: VoiceCall): void => {
    if (call.answeredAt) return
    call.answeredAt = clock.now()
    page.log('[call] 计时开始（接听时刻起，含开场白播放时间）')
    timers.every('clock', 1000, page.changed)
    page.changed()
  }

  const enterInCall = (): void => {
    const call = state.activeCall
    if (call?.state !== 'connecting') return
    enter(call, 'incall')
    setSpeaker(true)
    startCallTimer(call)
  }

  /** Waiting for the model or for the role's voice never takes too long. */
  const watchConnecting = (call: VoiceCall): void =>
    timers.every('watchdog', 500, () => {
      if (state.voiceBusy || shared.activeSpeaker || clock.now() - call.lastProgress <= CONNECT_LIMIT_MS) return
      page.log('[call] 连接超时（20 秒无任何进展）')
      endCall('连接超时')
    })

  /**
   * The active role speaks, whoever is shown. But a system call is the caller's own, and behind a face that is
   * under the rule for minors no role may speak that is not.
   */
  const speaksItself = ({ characterId, nativeCallId }: VoiceCall): boolean =>
    characterId !== rt.roles.activeRoleId() && (nativeCallId !== '' || rt.roles.isWithMinor(characterId))

  const connectCall = async (call: VoiceCall): Promise<void> => {
    if (!page.input.voiceInputAvailable) return endCall('这台设备没有可用的语音服务')
    call.lastProgress = clock.now()
    watchConnecting(call)
    const onFail = () => {
      if (call.state !== 'connecting') return
      page.log('[call] 连接失败（开场白链路报错）')
      endCall('连接失败')
    }
    if (speaksItself(call)) {
      shared.partnerId = call.characterId
      // A roster that could not be saved has changed all the same.
      await logFailure('[call] 切换角色', () => rt.roles.switchProfile(call.characterId))
      shared.partnerId = rt.roles.activeRoleId()
      if (shared.partnerId !== call.characterId) onFail()
      if (call.state !== 'connecting') return
    }
    await loop.runCallOpening(call, OPENINGS[call.kind], openingLabel(call), onFail)
  }

  page.output.onAudible(() => {
    const call = state.activeCall
    if (!isActive(call)) return
    if (call.nativeCallId) plugins.VemoCall.connected().catch(() => {})
    if (platform !== 'ios') startCallTimer(call)
  })

  /** What is said to one role reaches no other, and nobody talks to one that is gone. */
  events.on('morvik-profile-changed', () => {
    const call = state.activeCall
    const isSwitched = shared.partnerId !== rt.roles.activeRoleId()
    shared.partnerId = rt.roles.activeRoleId()
    if (call && (!rt.roles.findRole(call.characterId) || (isSwitched && isActive(call)))) hangUpCall()
    if (!isSwitched) return
    if (!isUnderWay(state.activeCall)) loop.setLiveMode(false)
    set({ lines: [] })
  })

  // The phone's microphone and its own call screen would outlive a page that is loaded anew.
  rt.phone.page.onLeave(() => (isUnderWay(state.activeCall) ? hangUpCall() : stopTalking()))
  rt.phone.page.onHide(() => ears.isOutOfSight() && ears.close())
  rt.phone.page.onShow(() => shared.activeSpeaker || ears.resume(260))

  return {
    state: state as Readonly<typeof state>,
    setVoiceStatus,
    setLiveMode: loop.setLiveMode,
    setCallMuted: loop.setCallMuted,
    setTypingPaused: loop.setTypingPaused,
    sendTyped: loop.sendTyped,
    sayAside: loop.sayAside,
    isQuiet: loop.isQuiet,
    holdToTalkStart: loop.holdToTalkStart,
    holdToTalkEnd: ears.release,
    isRecording: ears.isRecording,
    stopTalking,
    hangUpCall,

    /** The iPhone rings for its own calls, and knows when to give up. */
    showIncomingCall(kind: CallKind, id?: number, characterId?: string, nativeCallId = ''): void {
      if (isUnderWay(state.activeCall)) return
      beginCall({ ...newCall(kind, characterId, id), nativeCallId }, 'incoming')
      if (nativeCallId) return
      page.ring()
      timers.every('ring', RING_EVERY_MS, page.ring)
      timers.after('no answer', NO_ANSWER_MS, () => endCall(MISSED))
    },

    showMissedCall(characterId: string): void {
      if (!isUnderWay(state.activeCall)) showEnd(newCall('proactive', characterId, 0), MISSED)
    },

    /** A system call is answered on the phone's side, which comes back here once it has the sound. */
    answerCall(fromNative = false): void {
      const call = state.activeCall
      if (call?.state !== 'incoming') return
      if (call.nativeCallId && !fromNative) return void plugins.VemoCall.answer().catch(() => {})
      enter(call, 'connecting')
      page.log('[call] 接听，等待流式连接')
      void connectCall(call)
    },

    declineCall(): void {
      const call = state.activeCall
      if (call?.state !== 'incoming') return
      endCall(MISSED)
      page.runProactiveReply(...declinedOccasion(call.kind))
    },

    /** The user dials, or has taken the morning call outside the app: that one takes the place of one that rings. */
    startCall(kind: 'outgoing' | 'morning'): void {
      if (isActive(state.activeCall) || (kind === 'outgoing' && isUnderWay(state.activeCall))) return
      const call = newCall(kind)
      beginCall(call, 'connecting')
      void connectCall(call)
    },

    /** The iPhone has ended its call, and need not be told so. */
    endSystemCall(): void {
      if (state.activeCall) state.activeCall.nativeCallId = ''
      hangUpCall()
    },

    toggleSpeaker(): void {
      setSpeaker(!state.speakerOn)
      setVoiceStatus(state.speakerOn ? '已切到扬声器' : '已切到听筒')
    },

    voiceState: () =>
      shortVoiceState(state.status, {
        platform,
        connecting: state.activeCall?.state === 'connecting',
        microphoneOpen: ears.microphoneOpen(),
      }),

    /** Android's button for speaking by hand, and for interrupting the role. */
    offersHold(): boolean {
      if (platform !== 'android' || state.activeCall?.state !== 'incall' || state.callMuted) return false
      return !state.liveMode || (!ears.isListening() && (!state.voiceBusy || state.lastReplyTail !== ''))
    },
  }
}

export type Talk = ReturnType<typeof createTalk>
