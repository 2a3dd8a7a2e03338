import type { AffectionateActionName, ChatSendPayload, UnsavedError } from '#src/agent/types'
import type { WalletTransfer } from '#src/role-phone/types'
import { transferPromptText } from '#src/role-phone/wallet/wallet-rules'
import { agent, findRole } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import { markSeen } from '#src/ui/stored/last-seen'
import { isCallActive } from '#src/ui/talk-state'
import { toLocalDate } from '#src/ui/text/dates'
import { closeChatKeyboard } from '#src/ui/web-view/app-height'
import type { RecordedVoiceNote, VoiceNoteChat } from '#src/voice/types'
import type { ShownMessage } from '../../types'
import { chatPlace, chatState, isShown, replyInFlight } from '../chat-state'
import { isOpening } from '../conversation'
import { appendEventLine, appendMessage } from '../messages/message-list'
import { runReply } from '../reply-run'
import { inputElement } from './input'
import { hasPendingImage, takePendingImage } from './pending-image'
import { beginSending } from './unsent'

export interface SendOptions {
  transfer?: WalletTransfer
  interaction?: AffectionateActionName
  voiceNote?: RecordedVoiceNote
  /** The message stands in the record. */
  stored?(): void
}

const userName = (): string => {
  const { character, userProfile } = agent().getSettings()
  return (userProfile.name || character.userName).trim() || '你'
}

const textOf = ({ transfer, interaction, voiceNote }: SendOptions): string => {
  if (voiceNote) return voiceNote.transcript.trim() || '[语音]'
  if (transfer) return transferPromptText(transfer, userName())
  return interaction ? '' : inputElement().value.trim()
}

/**
 * Sends what the composer holds, or the one thing that the options name. Never fails.
 * People say one thing in several messages, so what they type is also sent while a reply is written.
 */
export const sendMessage = async (options: SendOptions = {}): Promise<void> => {
  const { transfer, interaction, voiceNote } = options
  const isPlain = !transfer && !interaction && !voiceNote
  const text = textOf(options)
  if ((replyInFlight() && !isPlain) || (!text && !interaction && !(isPlain && hasPendingImage()))) return
  inputElement().blur()
  closeChatKeyboard()
  const image = isPlain ? takePendingImage() : ''
  if (isPlain) pages.dropDictation()
  const sending = isPlain ? beginSending(text) : undefined

  const gesture = interaction && agent().affectionateAction(interaction)
  if (interaction && !gesture) return
  const message: ShownMessage = {
    role: 'user',
    content: text,
    image,
    transfer,
    createdAt: Date.now(),
    ...(voiceNote && { voiceNote: { audioDataUrl: voiceNote.audio, duration: voiceNote.duration, tone: '' } }),
  }
  if (gesture) appendEventLine(gesture.eventLabel)
  else appendMessage(message)
  markSeen()
  void agent().rescheduleCheckIn()

  const payload: ChatSendPayload = {
    message: text,
    localDate: toLocalDate(),
    ...(image && { image }),
    ...(interaction && { interaction }),
    ...(transfer && { transfer: { amount: transfer.amount, note: transfer.note } }),
    ...(voiceNote && { voiceNote }),
    ...(isCallActive() && { mode: 'voice' }),
  }
  let isUnsaved = false
  await runReply(
    (callbacks, conversationId) =>
      agent()
        .chatStream(
          { ...payload, conversationId: conversationId ?? undefined },
          {
            ...callbacks,
            onConversation(...stored) {
              sending?.stored()
              options.stored?.()
              callbacks.onConversation?.(...stored)
            },
          },
        )
        .catch((error) => {
          isUnsaved = !!(error as UnsavedError).unsavedIn
          throw error
        }),
    // What else was sent is answered by itself: a picture stays in sight, and money is taken or sent back.
    { readAloud: true, givesWay: isPlain && !image },
  )
  // It stands in the chat. If the page ends before it is stored, the box has it again.
  if (!isUnsaved) sending?.ended()
}

/** The chat on the page, or the one that a note of an earlier page was meant for. */
export const chatForVoiceNote = (conversationId?: string): VoiceNoteChat => {
  const place = conversationId ? { view: -1, conversationId } : chatPlace()
  const roleId = conversationId
    ? agent().readConversation(conversationId).characterId
    : agent().getSettings().activeProfileId
  const isOpen = () => agent().getSettings().activeProfileId === roleId && isShown(place) && !isOpening()
  return {
    conversationId: place.conversationId,
    isOpen,
    isGone: () =>
      !findRole(roleId) ||
      (place.conversationId === null ? !isShown(place) : chatState.deleted.has(place.conversationId)),
    send: (voiceNote, stored) => sendMessage({ voiceNote, stored }),
  }
}
