import type { RecordedClip } from '#src/platform/plugins/voice/vemo-voice'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { keepVoiceNote, readVoiceNotes } from '#src/ui/stored/unsent-voice-notes'
import { onTalkChanged, userIsOnThePhone } from '#src/ui/talk-state'
import { isDictating } from '../recognition/mic-button'
import { quietForMicrophone } from '../speech/quiet-for-microphone'
import { createNoteOverlay } from './note-overlay'
import { createVoiceNoteRecorder } from './note-recorder'

type Recorder = ReturnType<typeof createVoiceNoteRecorder>

/** The page may have ended between the save of a note and the word of it. */
const isStored = (conversationId: string, recordedAt: number, { duration = 0 }: RecordedClip): boolean =>
  agent()
    .readConversation(conversationId)
    .messages.some(({ voiceNote, createdAt }) => createdAt >= recordedAt && voiceNote?.duration === duration)

const sendKeptNotes = async (recorder: Recorder): Promise<void> => {
  for (const { conversationId, recordedAt, clip, forget } of await readVoiceNotes()) {
    try {
      if (isStored(conversationId, recordedAt, clip)) forget()
      else void recorder.sendKept(clip, pages.chatForVoiceNote(conversationId), forget)
    } catch {
      // The chat is gone.
      forget()
    }
  }
}

/** A tap on the chat's microphone dictates; held, it records a note. */
export const bindVoiceNotes = () => {
  const button = selectElement('#btn-mic')!
  const recorder = createVoiceNoteRecorder(phone(), {
    openChat: pages.chatForVoiceNote,
    replyInFlight: pages.replyInFlight,
    isOnThePhone: userIsOnThePhone,
    isDictating,
    beQuiet: quietForMicrophone,
    keep: ({ conversationId }, clip) =>
      conversationId ? keepVoiceNote(conversationId, phone().clock.now(), clip) : () => {},
    listenVoice: (clip) => agent().listenVoice(clip),
    toast: showToast,
    draw: createNoteOverlay(button),
  })

  /** Other fingers on the screen have no say. */
  let pressedBy: number | undefined
  const ofThatFinger = (act: (y: number) => void) => (event: PointerEvent) => {
    if (event.pointerId === pressedBy) act(event.clientY)
  }
  // While a reply is written its stop lies there, and whoever holds it wants to speak.
  const buttons = [button, selectElement('#stop')!]
  for (const one of buttons) {
    one.addEventListener('pointerdown', ({ pointerId, clientY }) => {
      if (recorder.press(clientY)) pressedBy = pointerId
    })
  }
  document.addEventListener('pointermove', ofThatFinger(recorder.move))
  document.addEventListener('pointerup', ofThatFinger(recorder.release))
  document.addEventListener('pointercancel', ofThatFinger(recorder.discard))
  document.addEventListener(
    'click',
    (event) => {
      if (buttons.some((one) => one.contains(event.target as Node)) && recorder.takesClick()) event.stopPropagation()
    },
    true,
  )
  button.addEventListener('contextmenu', (event) => event.preventDefault())
  writeAttribute(button, 'aria-label', '语音输入：轻点转文字，按住发语音')
  onTalkChanged(() => (userIsOnThePhone() ? recorder.discard() : recorder.tellBrokenOff()))
  sendKeptNotes(recorder).catch(() => {})
  return recorder
}
