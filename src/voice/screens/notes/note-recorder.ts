import type { Phone } from '#src/platform/phone'
import type { RecordedClip } from '#src/platform/plugins/voice/vemo-voice'
import type { AppEvents } from '#src/runtime/events/types'
import type { HeardVoice, VoiceClip } from '../../notes/listen-rules'
import type { RecordedVoiceNote, VoiceNoteChat } from '../../types'
import { isUnimplemented } from '../recognition/speech-input'
import { type Recorder, startRecorder } from './wav-recorder'

export const VOICE_NOTE_LIMITS = { shortestSeconds: 0.6, longestSeconds: 60 }

const HOLD_MS = 350
const TICK_MS = 250
const CANCEL_RISE_PX = 70
/** A phone call takes the finger's touch away a moment before it hides the page. */
const COVERED_MS = 500

export interface NoteView {
  state: 'rec' | 'cancel' | 'listening'
  /** Whole seconds since the recording began. */
  seconds: number
}

export interface NotePage {
  /** The chat that is open now. */
  openChat(): VoiceNoteChat
  replyInFlight(): boolean
  isOnThePhone(): boolean
  isDictating(): boolean
  /** The app makes no sound until the answer is called. */
  beQuiet(): () => void
  /** Phones end the app at any moment: what was recorded is kept until the answer is called. */
  keep(chat: VoiceNoteChat, clip: RecordedClip): () => void
  listenVoice(clip: VoiceClip): Promise<HeardVoice>
  toast(text: string): void
  draw(view: NoteView | null): void
}

/** From the moment the finger has been held long enough until the microphone is off again. */
interface Recording {
  chat: VoiceNoteChat
  /** Null when the microphone could not be opened. */
  recorder: Promise<Recorder | null>
  endQuiet(): void
  startedAt?: number
  isEnding?: boolean
}

const wordsOf = (error: unknown, fallback: string): string => Object(error).message || fallback

const openMicrophone = async (phone: Phone): Promise<Recorder> => {
  if (!phone.hasPlugin('VemoVoice')) return startRecorder(phone.clock)
  const voice = phone.plugins.VemoVoice
  try {
    await voice.startVoiceNote()
  } catch (error) {
    if (isUnimplemented(error)) return startRecorder(phone.clock)
    throw error
  }
  return { stop: () => voice.stopVoiceNote(), cancel: () => void voice.cancelVoiceNote().catch(() => {}) }
}

/** Hold to record, slide up to cancel, let go to send. Needs no page where the phone records. */
export const createVoiceNoteRecorder = (phone: Phone<AppEvents>, page: NotePage) => {
  const { clock } = phone
  let finger = { downAt: 0, cancels: false, wasHeld: false }
  let recording: Recording | undefined
  /** The chats of the notes that are listened to, or wait for their turn or for their chat, oldest first. */
  const waiting: VoiceNoteChat[] = []
  let cancelHold = () => {}
  let cancelTick = () => {}

  const aMoment = () => new Promise<void>((resolve) => clock.after(TICK_MS, resolve))
  const secondsOf = ({ startedAt = clock.now() }: Recording) => (clock.now() - startedAt) / 1000
  const running = () => (recording?.startedAt !== undefined && !recording.isEnding ? recording : undefined)

  const draw = (): void => {
    const current = running()
    cancelTick()
    if (current || waiting.length) cancelTick = clock.after(TICK_MS, tick)
    if (current) page.draw({ state: finger.cancels ? 'cancel' : 'rec', seconds: Math.floor(secondsOf(current)) })
    else page.draw(waiting.some((chat) => chat.isOpen()) ? { state: 'listening', seconds: 0 } : null)
  }
  const tick = (): void => {
    const current = running()
    if (current && secondsOf(current) >= VOICE_NOTE_LIMITS.longestSeconds) void end(true)
    else draw()
  }

  const hear = async ({ base64, mimeType, duration = 0 }: RecordedClip): Promise<RecordedVoiceNote> => {
    const clip = { base64, mimeType: mimeType || 'audio/wav' }
    const note = { audio: `data:${clip.mimeType};base64,${base64}`, duration, transcript: '', tone: '', failed: '' }
    try {
      const { transcript, tone } = await page.listenVoice(clip)
      return { ...note, transcript: transcript || '', tone: tone || '' }
    } catch (error) {
      return { ...note, failed: wordsOf(error, '没有听清') }
    }
  }

  /** The oldest note of the chat that is open, once nobody else speaks there. */
  const isNext = (chat: VoiceNoteChat): boolean =>
    waiting.find((one) => one.isOpen()) === chat && !page.replyInFlight() && !page.isOnThePhone()

  /** True when it may be sent; a chat that the user has left is waited for. */
  const untilNext = async (chat: VoiceNoteChat): Promise<boolean> => {
    let isTold = false
    while (!isNext(chat)) {
      if (chat.isGone()) return false
      if (!isTold && !chat.isOpen()) {
        isTold = true
        page.toast('刚才那条语音，等你回到那段聊天就发')
      }
      await aMoment()
    }
    return true
  }

  /** A note that could not be understood is sent all the same; but never into another chat than its own. */
  const sendVoiceNote = async (
    clip: RecordedClip,
    chat = page.openChat(),
    forget = page.keep(chat, clip),
  ): Promise<void> => {
    waiting.push(chat)
    draw()
    const note = await hear(clip)
    const mayBeSent = await untilNext(chat)
    waiting.splice(waiting.indexOf(chat), 1)
    draw()
    if (!mayBeSent) {
      forget()
      return page.toast('已经换了聊天，刚才那条语音没有发出')
    }
    if (note.failed) page.toast(`语音已发出，但没听清：${note.failed}`)
    await chat.send(note, forget)
  }

  /** A note that an earlier page kept is listened to once its chat is open. */
  const sendKept = async (clip: RecordedClip, chat: VoiceNoteChat, forget: () => void): Promise<void> => {
    while (!chat.isOpen()) {
      if (chat.isGone()) return forget()
      await aMoment()
    }
    await sendVoiceNote(clip, chat, forget)
  }

  const takeClip = async (ended: Recording, recorder: Recorder): Promise<RecordedClip | undefined> => {
    const heldFor = secondsOf(ended)
    try {
      const clip = await recorder.stop()
      const duration = clip.duration || heldFor
      if (clip.base64 && duration >= VOICE_NOTE_LIMITS.shortestSeconds) return { ...clip, duration }
      page.toast('太短了，按住说点什么再松手')
    } catch (error) {
      recorder.cancel()
      page.toast(wordsOf(error, '录音数据没了，再来一次'))
    }
  }

  /** A microphone that is still being opened is closed as soon as it is open. */
  const end = async (isSent: boolean): Promise<void> => {
    cancelHold()
    const ended = recording
    if (!ended || ended.isEnding) return
    ended.isEnding = true
    const recorder = await ended.recorder
    const clip = recorder && isSent ? await takeClip(ended, recorder) : recorder?.cancel()
    recording = undefined
    ended.endQuiet()
    if (clip) await sendVoiceNote(clip, ended.chat)
    else draw()
  }

  const start = async (): Promise<void> => {
    finger.wasHeld = true
    if (page.isOnThePhone()) return page.toast('正在通话，直接说就好')
    if (page.replyInFlight()) return page.toast('TA 还在回话，等这句说完再发语音')
    const isListenedTo = phone.platform === 'android' && waiting.some((chat) => chat.isOpen())
    if (recording || isListenedTo) return page.toast('上一条还没听完，等一下再说')
    const endQuiet = page.beQuiet()
    const recorder = openMicrophone(phone).catch((error) => {
      page.toast(wordsOf(error, '录音没能开始'))
      return null
    })
    const started: Recording = { chat: page.openChat(), recorder, endQuiet }
    recording = started
    if (!(await recorder) && !started.isEnding) return end(false)
    started.startedAt = clock.now()
    draw()
  }

  let isBrokenOff = false
  /** Once the call is over that has broken it off. */
  const tellBrokenOff = () => {
    if (!isBrokenOff || phone.page.hidden() || page.isOnThePhone()) return
    isBrokenOff = false
    page.toast('录音被打断了，刚才那条没有发出')
  }
  const discard = () => {
    if (running()) {
      isBrokenOff = true
      clock.after(COVERED_MS, tellBrokenOff)
    }
    void end(false)
  }
  phone.page.onShow(tellBrokenOff)
  phone.page.onHide(discard)
  phone.events.on('morvik-profile-changed', discard)

  return {
    sendVoiceNote: (clip: RecordedClip) => sendVoiceNote(clip),
    sendKept,
    isRecording: () => running() !== undefined,
    /** False when the press is not one that could record. */
    press(y: number): boolean {
      if (page.isDictating() || (recording && !recording.isEnding)) return false
      finger = { downAt: y, cancels: false, wasHeld: false }
      cancelHold()
      cancelHold = clock.after(HOLD_MS, start)
      return true
    },
    move(y: number): void {
      const cancels = finger.downAt - y > CANCEL_RISE_PX
      if (cancels === finger.cancels) return
      finger.cancels = cancels
      if (running()) draw()
    },
    release: () => void end(!finger.cancels),
    discard,
    tellBrokenOff,
    /** True once after a long press: the click that ends it is no tap. */
    takesClick(): boolean {
      const { wasHeld } = finger
      finger.wasHeld = false
      return wasHeld
    },
  }
}
