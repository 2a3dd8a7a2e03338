import type { WalletTransfer } from '#src/role-phone/types'
import { transferPromptText } from '#src/role-phone/wallet/wallet-rules'
import { localToday } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { tellAll } from '#src/runtime/tell-all'
import { normalizeSongCard } from '#src/voice/music/song-card-rules'
import type { ChatMessage, ChatSendPayload, JournalRef, VoiceNote } from '../types'
import { titleFrom } from './chat-title-rules'
import { newMessage } from './new-message'
import { saveChat } from './save-chat'

type Recording = NonNullable<ChatSendPayload['voiceNote']>

const journalPage = (rt: Runtime, payload: ChatSendPayload, roleId: string): JournalRef | undefined => {
  if (!payload.journal || rt.phone.platform === 'web') return undefined
  const { entryId, date } = payload.journal
  const page = rt.records
    .db()
    .notes.find((note) => note.kind === 'diary' && note.id === entryId && note.characterId === roleId)
  if (entryId && !page) throw new Error('找不到这篇共同手账')
  const day = (page?.date || date || localToday(rt.phone.clock.now())).slice(0, 10)
  return page ? { date: day, entryId: page.id, content: page.content } : { date: day }
}

const storeVoiceNote = async (rt: Runtime, recording: Recording): Promise<VoiceNote> => ({
  audioDataUrl: await rt.chatMedia.storeChatMedia(recording.audio),
  duration: clamp(numberOf(recording.duration), 0, 600),
  tone: cutText(recording.tone ?? '', 300),
  ...(recording.failed && { failed: cutText(recording.failed, 120) }),
})

/** Checks what the user sends and stores it. Of a message that is refused nothing remains. */
export const storeUserMessage = async (rt: Runtime, payload: ChatSendPayload): Promise<ChatMessage> => {
  const roleId = rt.roles.activeRoleId()
  const journal = journalPage(rt, payload, roleId)
  const music = rt.phone.platform === 'ios' && normalizeSongCard(payload.music)
  const recording = payload.voiceNote?.audio?.startsWith('data:audio/') ? payload.voiceNote : undefined
  const gesture = rt.bodies.affectionateAction(roleId, payload.interaction, 'user')

  const fromLibrary = rt.phone.platform !== 'web' && payload.libraryImageId
  const wordless = payload.image || fromLibrary || payload.transfer
  const typed = (payload.message ?? '').trim()
  const text = typed || (recording && '[语音]') || (!wordless && gesture?.content) || ''
  if (!text && !wordless) throw new Error('消息不能为空')
  if (payload.conversationId) {
    rt.conversations.requireConversation(payload.conversationId)
    rt.conversations.requireOwnConversation(payload.conversationId)
  }
  const image = fromLibrary
    ? rt.imageLibrary.findLibraryImage(roleId, fromLibrary).image
    : await rt.chatMedia.storeChatMedia(payload.image ?? '')
  const voiceNote = recording && (await storeVoiceNote(rt, recording))
  const cityCard = payload.cityCard && rt.phone.platform !== 'web' && rt.town.userCard(payload.cityCard, roleId)

  /** Nothing waits in here: the conversation and the message come together or not at all. */
  const put = (transfer: WalletTransfer | null): ChatMessage => {
    const known = payload.conversationId ? rt.conversations.requireConversation(payload.conversationId) : undefined
    const content = transfer ? transferPromptText(transfer, rt.roles.userDisplayName()) : text
    const title = journal ? '共同手账' : titleFrom(content) || '[图片]'
    const conversation = known ?? rt.conversations.beginConversation(roleId, title)
    const conversationId = conversation.id
    conversation.title ||= title
    const message = newMessage(
      rt,
      { roleId, conversationId },
      {
        role: 'user',
        content,
        image,
        transfer,
        ...(voiceNote && { voiceNote }),
        ...(cityCard && { cityCard }),
        ...(journal && { journal }),
        ...(music && { music }),
        ...(gesture && { event: true, embodied: true, eventLabel: gesture.eventLabel, interaction: gesture.action }),
      },
    )
    rt.messages.append(message)
    tellAll(rt.joins.chatMessageAdded, message)
    return message
  }
  const message = payload.transfer ? await rt.wallet.createUserTransfer(roleId, payload.transfer, put) : put(null)

  await saveChat(rt, message.conversationId)
  return message
}
