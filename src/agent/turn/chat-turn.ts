import { throwIfAborted } from '#src/runtime/basics/aborted'
import type { Runtime } from '#src/runtime/runtime'
import { tellAll } from '#src/runtime/tell-all'
import type { ChatSendPayload, ChatStreamCallbacks, ChatTurnResult } from '../types'
import { brokenOffPrompt, callPrompt, gomokuPrompt } from './turn-prompt-rules'
import { storeUserMessage } from './user-message'

const turnPrompt = (rt: Runtime, { mode, brokenOffAt, activity }: ChatSendPayload, roleId: string): string => {
  const language = rt.roles.findRole(roleId)?.character.dialogueLanguage ?? 'auto'
  const playing = activity?.type === 'gomoku' && (rt.phone.platform !== 'android' || activity.characterId === roleId)
  const call = mode === 'voice' ? callPrompt(language, rt.phone.platform) + brokenOffPrompt(brokenOffAt) : ''
  return call + (playing ? gomokuPrompt(activity) : '')
}

/** One turn of a chat: the user's message is stored, the role answers, the reply is stored. */
export const runChatTurn = async (
  rt: Runtime,
  payload: ChatSendPayload,
  callbacks: ChatStreamCallbacks,
  { whole = false } = {},
): Promise<ChatTurnResult> => {
  const userMessage = await storeUserMessage(rt, payload)
  const { conversationId, characterId: roleId } = userMessage
  tellAll(rt.joins.userMessageStored, userMessage, payload)
  callbacks.onConversation?.(conversationId, rt.records.db().unreadAges?.includes(userMessage.id))
  await callbacks.earlier
  throwIfAborted(callbacks.signal)
  const chat = rt.conversations.conversationMessages(conversationId)
  // What was said since is answered after this.
  const heard = chat.findIndex(({ id }) => id === userMessage.id) + 1 || chat.length

  const question = {
    roleId,
    conversationId,
    messages: chat.slice(0, heard),
    localDate: payload.localDate,
    extraPrompt: turnPrompt(rt, payload, roleId),
    // In a call every word is spoken already.
    withheldTools: payload.mode === 'voice' ? ['send_voice_message', 'voice_speak'] : [],
    inCall: payload.mode === 'voice',
    whole,
  }
  return rt.turns.answerChat(question, callbacks, userMessage)
}
