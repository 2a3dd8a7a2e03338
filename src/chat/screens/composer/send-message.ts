import type { AffectionateActionName, ChatSendPayload } from '#src/agent/types'
import type { WalletTransfer } from '#src/role-phone/types'
import { transferPromptText } from '#src/role-phone/wallet/wallet-rules'
import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import { markSeen } from '#src/ui/stored/last-seen'
import { toLocalDate } from '#src/ui/text/dates'
import { closeChatKeyboard } from '#src/ui/web-view/app-height'
import type { RecordedVoiceNote, VoiceNoteChat } from '#src/voice/types'
import type { ShownMessage } from '../../types'
import { chatState, isReplyShown, replyInFlight } from '../chat-state'
import { appendEventLine, appendMessage } from '../messages/message-list'
import { runReply } from '../reply-run'
import { inputElement } from './input'
import { hasPendingImage, takePendingImage } from './pending-image'
import { beginSending } from './unsent'

export interface SendOptions {
  transfer?: WalletTransfer
  interaction?: AffectionateActionName
  voiceNote?: RecordedVoiceNote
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

/** Sends what the composer holds, or the one thing that the options name. Never fails. */
export const sendMessage = async (options: SendOptions = {}): Promise<void> => {
  const { transfer, interaction, voiceNote } = options
  const isPlain = !transfer && !interaction && !voiceNote
  const text = textOf(options)
  if (replyInFlight() || (!text && !interaction && !(isPlain && hasPendingImage()))) return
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
  const row = gesture ? appendEventLine(gesture.eventLabel) : appendMessage(message)
  markSeen()
  void agent().rescheduleCheckIn()

  const payload: ChatSendPayload = {
    conversationId: chatState.openConversationId ?? undefined,
    message: text,
    localDate: toLocalDate(),
    ...(image && { image }),
    ...(interaction && { interaction }),
    ...(transfer && { transfer: { amount: transfer.amount, note: transfer.note } }),
    ...(voiceNote && { voiceNote }),
  }
  // The money of a transfer is on its way already; the stored chat says how it stands.
  const toast = transfer ? '转账已记录，但 TA 暂时没有回复' : ''
  const answered = await runReply(
    (callbacks) =>
      agent().chatStream(payload, {
        ...callbacks,
        onConversation(id) {
          sending?.stored()
          callbacks.onConversation?.(id)
        },
      }),
    { toast, readAloud: true },
  )
  if (gesture && !answered) row.remove()
  sending?.ended()
}

export const chatForVoiceNote = (): VoiceNoteChat => {
  const roleId = agent().getSettings().activeProfileId
  const place = { view: chatState.view, conversationId: chatState.openConversationId, bubble: null }
  return {
    isOpen: () => agent().getSettings().activeProfileId === roleId && isReplyShown(place),
    send: (voiceNote) => sendMessage({ voiceNote }),
  }
}
