import { explainFailure } from '#src/agent/model/model-advice-rules'
import { spokenText } from '#src/agent/model/silence-rules'
import type { ChatStreamCallbacks } from '#src/agent/types'
import { shownReplyText } from '#src/chat/text/reply-text-rules'
import { localToday } from '#src/runtime/basics/date-rules'
import { unstreamedTail } from '../speech/speech-text-rules'
import type { SpeechQueueOptions } from '../types'
import { createEars } from './ears'
import type { Shared } from './shared'
import type { AsideTexts, TalkLine, VoiceCall } from './talk-rules'

const REPLY_TAIL = 2400
const ECHO_GUARD_MS = { afterReply: 1400, afterBargeIn: 650 }
const WAITING = '…'
/** For the words of a call that is over, before the next call's take their place. */
const LAST_WORDS_MS = 5000

interface Speech {
  options?: SpeechQueueOptions
  /** All is written and all is said. */
  onDone(): void
  onError(message: string): void
}

/**
 * Turn by turn: listening, the role's answer being written, the rest of it being spoken, listening again.
 * Whatever takes the word raises `voiceTurnSeq` first; nothing of an earlier turn touches the state after that.
 */
export const createVoiceLoop = (shared: Shared, onLive: () => void) => {
  const { rt, page, state, set, setVoiceStatus } = shared
  const { platform, clock, plugins } = rt.phone
  let voiceTurnSeq = 0
  let voiceAbort: AbortController | null = null
  let openingAbort: AbortController | null = null
  /** The sentence that the role is speaking, or was broken off at. */
  let lastSpoken = ''

  const character = () => rt.roles.activeRole()?.character
  const language = () => character()?.dialogueLanguage ?? 'auto'
  const isSystemCall = () => Boolean(state.activeCall?.nativeCallId)
  const roleHasTheWord = () => state.voiceBusy || shared.activeSpeaker !== null

  /** The captions and the log are read like the chat, and compared with what is heard. */
  const readable = (reply: string, partial = false) => shownReplyText(reply, platform, { partial })

  const endTurn = (): void => {
    voiceTurnSeq += 1
    const speaker = shared.activeSpeaker
    shared.activeSpeaker = null
    voiceAbort?.abort()
    voiceAbort = null
    speaker?.cancel()
    set({ voiceBusy: false })
  }

  const silenceRole = (): void => {
    if (shared.activeSpeaker) shared.echoGuardUntil = clock.now() + ECHO_GUARD_MS.afterBargeIn
    endTurn()
    page.output.stopSpeaking()
  }

  const bargeIn = (): void => {
    if (!roleHasTheWord()) return
    page.log(`[call] 打断处理触发 busy=${state.voiceBusy} speaking=${shared.activeSpeaker !== null}`)
    silenceRole()
    setVoiceStatus('我停下了，听你说…')
    ears.scheduleRelisten(300)
  }

  const ears = createEars(shared, {
    said: (text) => void sendVoiceTurn(text),
    bargeIn,
    silenceRole,
    leaveLiveMode: () => setLiveMode(false),
  })

  const setLiveMode = (liveMode: boolean): void => {
    page.log(`[voice] setWLive ${liveMode}`)
    if (liveMode) {
      set({ liveMode, status: '正在打开麦克风…' })
      ears.closeTurn()
      ears.start()
      return void onLive()
    }
    set({ liveMode, typingPaused: false, lastReplyTail: '', heard: '', status: '流式通话已暂停' })
    ears.close()
    endTurn()
    lastSpoken = ''
    shared.echoGuardUntil = 0
    page.input.nativeListeningSeen = false
  }

  /** The role takes the word. What it says is spoken while the rest is still being written. */
  const beginTurn = (status: string, { options, onDone, onError }: Speech) => {
    endTurn()
    ears.closeTurn()
    set({ voiceBusy: true, status })
    const turn = voiceTurnSeq
    const isCurrent = () => turn === voiceTurnSeq
    let streamed = ''

    const doneIfOver = () => {
      if (isCurrent() && !roleHasTheWord()) onDone()
    }
    const onIdle = () => {
      if (!isCurrent()) return
      shared.activeSpeaker = null
      lastSpoken = ''
      doneIfOver()
    }
    const queue = page.output.createSpeechQueue(true, onIdle, (error) => isCurrent() && onError(error.message), {
      language: language(),
      name: character()?.name.trim(),
      dialogueOnly: true,
      onSentence: (text) => (lastSpoken = text),
      ...options,
    })
    shared.activeSpeaker = queue

    return {
      isCurrent,
      say(piece: string, fullText: string): void {
        // Until then a turn may fail, or be talked over, and the next one has to know.
        if (!streamed) lastSpoken = ''
        streamed = fullText
        queue.push(piece)
        set({ lastReplyTail: readable(fullText, true).slice(-REPLY_TAIL) })
      },
      finish(reply: string): void {
        voiceAbort = null
        // Not once all is said: the phone may end the app before that.
        page.heard()
        set({ voiceBusy: false, lastReplyTail: readable(reply || streamed).slice(-REPLY_TAIL) })
        // Somebody else may have taken the loudspeaker meanwhile.
        if (!shared.activeSpeaker) return void doneIfOver()
        const tail = unstreamedTail(streamed, reply)
        if (tail) queue.push(tail)
        queue.finish()
      },
    }
  }

  /** The turn follows the model, and so does its line in the log. */
  const follow = (turn: ReturnType<typeof beginTurn>, line: TalkLine, onText: () => void): ChatStreamCallbacks => ({
    onConversation: (id) => turn.isCurrent() && page.followConversation(id),
    onDelta(piece, fullText) {
      if (!turn.isCurrent() || !spokenText(fullText)) return
      line.text = readable(fullText, true) || WAITING
      onText()
      turn.say(piece, fullText)
    },
  })

  const settleLine = (line: TalkLine, reply: string): void => {
    line.text = readable(reply) || line.text
    if (line.text === WAITING) shared.removeLine(line)
    page.changed()
  }

  const listenAfterReply = (): void => {
    shared.echoGuardUntil = clock.now() + ECHO_GUARD_MS.afterReply
    if (!state.liveMode) return void setVoiceStatus('按住圆钮继续说话')
    ears.showListening()
    ears.resume(220)
  }

  const sendVoiceTurn = async (message: string): Promise<void> => {
    // A change of role is told only once it is saved.
    if (shared.partnerId !== rt.roles.activeRoleId()) return
    const streams = page.ttsSource() === 'elevenlabs'
    const nativeSystemCall = isSystemCall()
    let failure = ''
    const brokenOffAt = lastSpoken
    const turn = beginTurn(`${character()?.name.trim() || 'TA'}在想…`, {
      options: {
        englishOnly: streams && language() === 'en',
        realtime: streams && platform !== 'android' && !nativeSystemCall,
      },
      onDone() {
        listenAfterReply()
        if (failure && !state.liveMode) setVoiceStatus(failure)
      },
      onError(error) {
        failure = error || '手机系统朗读失败，请先到声音设置里试听'
        // The status soon tells that the microphone is open again.
        page.toast(failure)
        setVoiceStatus(failure)
        if (platform === 'android') ears.scheduleRelisten(400)
      },
    })
    voiceAbort = new AbortController()
    shared.echoGuardUntil = 0
    set({ lastReplyTail: '', turnsUnderWay: state.turnsUnderWay + 1 })
    const line = shared.appendLine('ai', WAITING)
    const onText = () => set({ status: '一边想，一边说…', ...(platform === 'android' && { heard: '' }) })
    try {
      const { conversationId, reply } = await rt.turns.chatStream(
        {
          conversationId: page.openConversationId() ?? undefined,
          message,
          mode: 'voice',
          brokenOffAt,
          activity: page.game()?.activity?.(),
          localDate: localToday(clock.now()),
        },
        { ...follow(turn, line, onText), nativeSystemCall, signal: voiceAbort.signal },
      )
      settleLine(line, spokenText(reply))
      if (!turn.isCurrent()) {
        page.log('[voice] wSend：流结束时 generation 已变（中途被打断），尾段未送读')
        return page.showConversation(conversationId)
      }
      setVoiceStatus('正在播放…')
      turn.finish(spokenText(reply))
    } catch (error) {
      if (!turn.isCurrent()) {
        settleLine(line, '')
        // What was read of the reply is stored by now.
        const conversationId = page.openConversationId()
        return void (conversationId && page.showConversation(conversationId))
      }
      line.text = `⚠ ${explainFailure(error as Error)}`
      endTurn()
      setVoiceStatus('出错了，再试一次')
      ears.scheduleRelisten(900)
    } finally {
      set({ turnsUnderWay: state.turnsUnderWay - 1 })
    }
  }

  const goLive = (): void => {
    page.log('[voice] 开场白播放完毕 → 开启流式通话（wLive 置真）')
    if (!state.liveMode) return void setLiveMode(true)
    ears.showListening()
    ears.resume(300)
  }

  /** The role speaks first. Hanging up takes that back; but words that have begun are stored, save in a system call. */
  const runCallOpening = async (call: VoiceCall, instruction: string, eventLabel: string, onFail: () => void) => {
    const nativeSystemCall = isSystemCall()
    const recordStage = (stage: string) => nativeSystemCall && plugins.VemoCall.recordStage({ stage }).catch(() => {})
    recordStage('web-model-start')
    const turn = beginTurn('接通了，TA 要说话…', {
      onDone: goLive,
      onError(error) {
        page.log('[voice] 开场白朗读失败')
        page.toast(error || '通话声音播放失败，请到声音设置里试听')
        setVoiceStatus(error || '朗读失败，先到声音设置里试听一下')
      },
    })
    const earlier = openingAbort
    clock.after(LAST_WORDS_MS, () => earlier?.abort())
    openingAbort = voiceAbort = new AbortController()
    const { signal } = openingAbort
    call.lastProgress = clock.now()
    const line = shared.appendLine('ai', WAITING)
    const onText = () => {
      call.lastProgress = clock.now()
      if (state.lastReplyTail) return
      recordStage('web-first-text')
      page.log('[voice] 开场白开始流式生成')
      if (!nativeSystemCall) letTurnFinishUnheard()
    }
    try {
      const { conversationId, reply } = await rt.proactive.proactiveReply(
        { instruction, eventLabel, voiceCall: true, nativeSystemCall },
        { ...follow(turn, line, onText), signal },
      )
      settleLine(line, reply)
      if (turn.isCurrent()) turn.finish(reply)
      page.showConversation(conversationId)
    } catch (error) {
      if (!turn.isCurrent()) return settleLine(line, '')
      const failure = explainFailure(error as Error)
      settleLine(line, failure || '接通失败')
      recordStage('web-failed')
      page.log('[voice] 开场白生成失败')
      endTurn()
      onFail()
      page.toast(failure)
    }
  }

  /** The answer that is being written is stored, but no longer spoken. */
  const letTurnFinishUnheard = (): void => {
    voiceAbort = null
  }

  const sayAside = async (words: () => Promise<string> | string, texts: AsideTexts): Promise<string> => {
    let failure = ''
    const onDone = () => {
      if (state.activeCall?.state === 'connecting') goLive()
      else listenAfterReply()
      if (failure) setVoiceStatus(failure)
    }
    const onError = (error: string) => {
      failure = error || texts.failed
    }
    letTurnFinishUnheard()
    const turn = beginTurn(texts.thinking ?? texts.speaking, { onDone, onError })
    let text = ''
    try {
      text = await words()
      return text
    } finally {
      if (turn.isCurrent()) {
        setVoiceStatus(texts.speaking)
        turn.finish(text)
      }
    }
  }

  return {
    ears,
    setLiveMode,
    runCallOpening,
    letTurnFinishUnheard,
    sayAside,
    isQuiet: (): boolean => !roleHasTheWord() && !ears.userIsSpeaking(),

    /** In live mode the button only interrupts the role: the loop listens again by itself. */
    holdToTalkStart(): void {
      if (!state.liveMode || !roleHasTheWord()) return void ears.holdToTalk()
      bargeIn()
      setVoiceStatus('我停下了，正在听你说…')
    },

    setCallMuted(callMuted: boolean): void {
      set({ callMuted })
      if (callMuted) ears.close()
      else ears.resume(200)
      if (state.liveMode && !roleHasTheWord()) ears.showListening()
    },

    setTypingPaused(typingPaused: boolean): void {
      if (typingPaused === state.typingPaused) return
      set({ typingPaused })
      if (typingPaused) {
        ears.close()
        setVoiceStatus('正在打字，语音聆听暂时暂停')
      } else if (state.liveMode && !state.voiceBusy && !state.callMuted) {
        setVoiceStatus('正在重新打开麦克风…')
        ears.resume(180)
      }
    },

    /** Null while the role has the word. */
    sendTyped(text: string): Promise<void> | null {
      if (roleHasTheWord()) {
        setVoiceStatus('TA 还在回应，等他说完就能继续打字')
        return null
      }
      shared.appendLine('me', text)
      return sendVoiceTurn(text)
    },
  }
}
