import { messageOf } from '#src/runtime/basics/value-rules'
import type { RecognitionHandle } from '../types'
import { isActive } from './call-rules'
import { isEchoOfReply, isStopWord, shouldDropHeard } from './echo-rules'
import type { Shared } from './shared'
import type { TalkLine } from './talk-rules'

/** Whom the ears tell. */
interface Listener {
  /** The user has finished a sentence. */
  said(text: string): void
  /** The user speaks into the role's words. */
  bargeIn(): void
  /** The microphone is about to open. */
  silenceRole(): void
  /** Android's recogniser would only fail again. */
  leaveLiveMode(): void
}

/** One opening of the microphone for one utterance. */
interface Turn {
  /** Hands-free, not with the button held. */
  auto: boolean
  text: string
  lastTextAt: number
  duringPlayback: boolean
  handle?: RecognitionHandle | null
  released?: boolean
}

/** ElevenLabs listens on and on. Without a handle it is still being opened. */
interface Stream {
  handle?: RecognitionHandle
  draft?: TalkLine
  error?: string
}

const NOTHING_HEARD = '没有听清'
const IOS_SILENCE_MS = 2600
const IOS_TURN_MS = 15_000

/**
 * The listening half of the voice loop. The microphone is open exactly while there is a `turn` or a `stream`,
 * and whatever an earlier one still reports is dropped.
 */
export const createEars = (shared: Shared, listener: Listener) => {
  const { rt, page, state, set, timers, setVoiceStatus } = shared
  const { platform, clock, plugins } = rt.phone
  const hasPlugin = rt.phone.hasPlugin('VemoVoice')
  let turn: Turn | null = null
  let stream: Stream | null = null
  let streamingFailed = false
  /** Why the last turn failed. It stays on the screen while the next ones are tried. */
  let trouble = ''

  /** Only the iPhone's own calls are made with the app out of sight. */
  const isOutOfSight = () => rt.phone.page.hidden() && !state.activeCall?.nativeCallId
  const mayListen = () => state.liveMode && !state.callMuted && !state.typingPaused && !isOutOfSight()
  const mayHearRole = () => shared.activeSpeaker !== null || clock.now() < shared.echoGuardUntil
  const isEcho = (text: string, final: boolean) => mayHearRole() && shouldDropHeard(text, state.lastReplyTail, final)

  const showListening = (): void => {
    if (state.callMuted) setVoiceStatus('麦克风已静音')
    else setVoiceStatus(state.typingPaused ? '正在打字，语音聆听暂时暂停' : trouble || '聆听中…')
  }
  const showListeningIfQuiet = (): void => {
    if (!state.voiceBusy && !shared.activeSpeaker) showListening()
  }
  const showHeard = (text: string): void =>
    set({ heard: text.trim(), status: text ? `听到：${text.slice(-26)}` : '聆听中…' })

  const gameTakes = (text: string, final: boolean): boolean => {
    const game = page.game()
    if (!game?.acceptsSpeech?.()) return false
    if (text) game.putSpeech?.(text, final)
    return true
  }

  const scheduleRelisten = (delay = 260): void => {
    timers.clear('relisten')
    if (!mayListen() || state.voiceBusy || stream || (platform === 'ios' && shared.activeSpeaker)) return
    timers.after('relisten', delay, () => startListening(true))
  }

  const closeTurn = (): void => {
    const closed = turn
    turn = null
    timers.clear('relisten', 'silence')
    closed?.handle?.cancel()
    page.changed()
  }

  /** The iPhone's recogniser never ends by itself. */
  const watchForSilence = (watched: Turn): void =>
    timers.every('silence', 500, () => {
      const silence = clock.now() - watched.lastTextAt
      if (silence <= (watched.text.trim() ? IOS_SILENCE_MS : IOS_TURN_MS)) return
      timers.clear('silence')
      plugins.VemoVoice.endRecognitionAudio().catch(() => {})
    })

  const isEchoOfTurn = ({ auto, duringPlayback }: Turn, text: string): boolean => {
    if (platform === 'ios') return duringPlayback && isEcho(text, true)
    const isGuarded = platform === 'android' && auto && clock.now() < shared.echoGuardUntil
    return isGuarded && !isStopWord(text) && isEchoOfReply(text, state.lastReplyTail)
  }

  const onTurnText = (heard: Turn, text: string): void => {
    heard.text = text
    heard.duringPlayback ||= shared.activeSpeaker !== null
    if (text.trim()) heard.lastTextAt = clock.now()
    if (text.trim()) trouble = ''
    if (!gameTakes(text.trim(), false)) showHeard(text)
  }

  const onTurnError = (error: unknown): void => {
    const message = messageOf(error)
    page.log('[voice] ASR 错误')
    if (message.includes(NOTHING_HEARD)) return
    if (platform === 'android') {
      listener.leaveLiveMode()
      setVoiceStatus(`${message}；自动识别已暂停，可按住说话重试`)
    } else {
      trouble = message
      setVoiceStatus(message)
    }
  }

  const onTurnEnd = (ended: Turn): void => {
    const text = ended.text.trim()
    turn = null
    timers.clear('silence')
    set({ heard: platform === 'android' ? text : '' })
    if (!text) {
      if (state.liveMode) scheduleRelisten(500)
      else setVoiceStatus(trouble || '没听清，再按住说一次')
    } else if (gameTakes(text, true)) {
      set({ heard: '' })
      scheduleRelisten()
    } else if (isEchoOfTurn(ended, text)) {
      page.log(`[voice] 丢弃疑似回声识别，长度 ${text.length}`)
      set({ heard: '' })
      scheduleRelisten(500)
    } else {
      shared.appendLine('me', text)
      listener.said(text)
    }
  }

  const startListening = (auto: boolean): void => {
    if (state.voiceBusy || turn || stream || (!auto && state.liveMode)) return
    if (state.callMuted || (auto && !mayListen())) return void showListening()
    if (platform === 'ios' && shared.activeSpeaker) return void page.log('[voice] TA 正在朗读，识别启动推迟')
    listener.silenceRole()
    if (!auto) trouble = ''
    const mine: Turn = { auto, text: '', lastTextAt: clock.now(), duringPlayback: false }
    turn = mine
    if (platform === 'ios' && hasPlugin && auto) watchForSilence(mine)
    showListening()
    page.log(`[voice] ASR 会话开始 autoMode=${auto} engine=${hasPlugin ? 'native' : 'webkit'}`)
    mine.handle = page.input.openRecognition({
      continuous: !hasPlugin && !auto,
      autoStop: auto,
      onText: (text) => mine === turn && onTurnText(mine, text),
      onError: (error) => mine === turn && onTurnError(error),
      onEnd: () => mine === turn && onTurnEnd(mine),
    })
  }

  const dropDraftLine = (of: Stream): void => {
    if (of.draft) shared.removeLine(of.draft)
    of.draft = undefined
  }

  const stopStreamingAsr = (): void => {
    const stopped = stream
    stream = null
    timers.clear('reconnect')
    if (stopped) dropDraftLine(stopped)
    stopped?.handle?.stop()
  }

  const onStreamText = (of: Stream, text: string, final: boolean): void => {
    if (!text) return
    if (isEcho(text, final) || gameTakes(text, final)) return void dropDraftLine(of)
    listener.bargeIn()
    of.draft ??= shared.appendLine('me draft', text)
    of.draft.text = text
    showHeard(text)
    if (!final) return
    of.draft.kind = 'me'
    of.draft = undefined
    listener.said(text)
  }

  /** Until live mode is switched on again, the phone's own recogniser listens. */
  const giveUpStreaming = (message: string): void => {
    stopStreamingAsr()
    streamingFailed = true
    setVoiceStatus(message)
    shared.appendLine('ai', `⚠ ${message}`)
    // That recogniser would cut the role short; it opens after the role's last word.
    if (!shared.activeSpeaker) scheduleRelisten(400)
  }

  const onStreamEnd = (ended: Stream): void => {
    if (ended.error) return void giveUpStreaming(ended.error)
    stopStreamingAsr()
    setVoiceStatus('正在重新连接麦克风…')
    timers.after('reconnect', 700, listen)
  }

  /** Android's own recogniser is better off with this service than the stream is. */
  const prefersPlainListening = async (): Promise<boolean> =>
    platform === 'android' && (await plugins.VemoVoice.getSiliconFlowConfig().catch(() => null))?.configured === true

  const startStreamingListen = async (): Promise<void> => {
    closeTurn()
    const mine: Stream = {}
    stream = mine
    try {
      const isPlain = await prefersPlainListening()
      if (mine !== stream) return
      if (isPlain) {
        stream = null
        streamingFailed = true
        return startListening(true)
      }
      const handle = await page.input.openWebStreamingAsr({
        onState: (told) => mine === stream && told === 'listening' && showListeningIfQuiet(),
        onPartial: (text) => mine === stream && onStreamText(mine, text.trim(), false),
        onCommitted: (text) => mine === stream && onStreamText(mine, text.trim(), true),
        onError(error) {
          mine.error = error.message || '流式识别暂时不可用'
          if (mine === stream) setVoiceStatus(mine.error)
        },
        onEnd: () => mine === stream && onStreamEnd(mine),
      })
      if (mine !== stream) return handle.stop()
      mine.handle = handle
      showListeningIfQuiet()
    } catch (error) {
      if (mine === stream) giveUpStreaming(messageOf(error) || '实时识别启动失败')
    }
  }

  const wouldStream = () => page.ttsSource() === 'elevenlabs' && hasPlugin && !streamingFailed

  /** Opens the microphone in the way that suits the role's voice. */
  const listen = (): void => {
    if (!wouldStream() || !mayListen()) startListening(true)
    else if (!stream) void startStreamingListen()
  }

  const userIsSpeaking = (): boolean => Boolean(turn?.text.trim() || stream?.draft)

  const close = (): void => {
    // Half a sentence is never sent, and must not look as if it had been.
    if (userIsSpeaking()) set({ heard: '' })
    stopStreamingAsr()
    closeTurn()
  }

  page.input.onRecognitionState((told) => {
    if (told === 'listening' || told === 'hearing') trouble = ''
    if (!turn || !isActive(state.activeCall) || state.voiceBusy || shared.activeSpeaker) return page.changed()
    if (told === 'processing') setVoiceStatus('识别中…')
    else if (told) showListening()
  })

  return {
    scheduleRelisten,
    showListening,
    closeTurn,
    close,
    holdToTalk: () => startListening(false),
    /** The final text follows. */
    release(): void {
      if (!turn || turn.auto) return
      turn.released = true
      turn.handle?.stop()
      page.changed()
    },
    /** Live mode begins. */
    start(): void {
      streamingFailed = false
      trouble = ''
      listen()
    },
    /** After a pause; a stream that was given up stays so. */
    resume(delay: number): void {
      if (wouldStream() && mayListen()) listen()
      else scheduleRelisten(delay)
    },
    isOutOfSight,
    isRecording: (): boolean => turn?.auto === false && !turn.released,
    userIsSpeaking,
    /** As far as the phone has said so. */
    microphoneOpen: (): boolean =>
      !hasPlugin ||
      stream?.handle !== undefined ||
      ['listening', 'hearing'].includes(page.input.nativeRecognitionState) ||
      (platform === 'android' && page.input.nativeListeningSeen),
    /** Or about to. */
    isListening: (): boolean =>
      turn !== null || stream !== null || timers.isPending('reconnect') || timers.isPending('relisten'),
  }
}
