import type { Runtime } from '#src/runtime/runtime'
import { tellAll } from '#src/runtime/tell-all'
import type { ChatSendPayload, ChatStreamCallbacks, ChatTurnResult } from '../types'
import { askRole, turnResult } from './ask-role'
import { newMessage } from './new-message'
import { callPrompt, gomokuPrompt } from './turn-prompt-rules'
import { storeUserMessage } from './user-message'

const turnPrompt = (rt: Runtime, { mode, activity }: ChatSendPayload, roleId: string): string => {
  const language = rt.roles.findRole(roleId)?.character.dialogueLanguage ?? 'auto'
  const playing = activity?.type === 'gomoku' && (rt.phone.platform !== 'android' || activity.characterId === roleId)
  return (mode === 'voice' ? callPrompt(language, rt.phone.platform) : '') + (playing ? gomokuPrompt(activity) : '')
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
  const context = { roleId, conversationId }
  tellAll(rt.joins.userMessageStored, userMessage, payload)
  callbacks.onConversation?.(conversationId)

  return rt.replies.withToolResults(async (toolExecutions) => {
    const { parts, gestures, unexecuted } = await askRole(rt, {
      ...context,
      messages: rt.conversations.conversationMessages(conversationId),
      localDate: payload.localDate,
      callbacks,
      toolExecutions,
      extraPrompt: turnPrompt(rt, payload, roleId),
      withheldTool: payload.mode === 'voice' && rt.phone.platform !== 'web' ? 'send_voice_message' : undefined,
      requiredToolName: userMessage.transfer && !whole ? 'respond_to_transfer' : undefined,
      whole,
    })

    const conversation = rt.conversations.requireConversation(conversationId)
    const role = 'assistant'
    const reply = newMessage(rt, context, { role, ...parts, ...(unexecuted && { unexecuted }) })
    const gestureLines = gestures.map(({ content, eventLabel, action }) =>
      newMessage(rt, context, { role, content, event: true, embodied: true, eventLabel, interaction: action }),
    )
    for (const message of [...gestureLines, reply]) {
      rt.messages.append(message)
      tellAll(rt.joins.chatMessageAdded, message)
    }
    conversation.updatedAt = reply.createdAt
    await rt.records.persistDb()
    tellAll(rt.joins.replyStored, reply, userMessage)
    return turnResult(conversationId, parts)
  })
}
