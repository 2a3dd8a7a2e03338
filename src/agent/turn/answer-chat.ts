import { throwIfAborted } from '#src/runtime/basics/aborted'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { tellAll } from '#src/runtime/tell-all'
import type { FinishedReply } from '../reply/replies'
import type { ChatMessage, ChatStreamCallbacks, ChatTurnResult } from '../types'
import { askRole, type Question, turnResult } from './ask-role'
import { newMessage } from './new-message'
import { putBehind } from './put-behind'
import { rememberDeeds, saveChat } from './save-chat'
import { lastingDeeds, withDeeds, withoutOpenMarker } from './unanswered-rules'

export type ChatQuestion = Omit<Question, 'toolExecutions' | 'requiredToolName' | 'callbacks'>

/** The role answers at the end of its chat. What has come of a reply that breaks off is stored too. */
export const answerChat = (
  rt: Runtime,
  question: ChatQuestion,
  callbacks: ChatStreamCallbacks,
  userMessage?: ChatMessage,
): Promise<ChatTurnResult> =>
  rt.replies.withToolResults(async (toolExecutions) => {
    const { conversationId, roleId } = question
    const role = 'assistant'
    const read = { text: '', thinking: '' }
    let isWhole = false
    const last = question.messages.at(-1)

    const store = async (
      { parts, gestures, unexecuted }: FinishedReply,
      more?: Pick<ChatMessage, 'brokenOff' | 'toolsRan'>,
    ) => {
      const conversation = rt.conversations.requireConversation(conversationId)
      const gestureLines = gestures.map(({ content, eventLabel, action }) =>
        newMessage(rt, question, { role, content, event: true, embodied: true, eventLabel, interaction: action }),
      )
      const reply = newMessage(rt, question, { role, ...parts, ...(unexecuted && { unexecuted }), ...more })
      for (const message of [...gestureLines, reply]) {
        rt.messages.append(message)
        tellAll(rt.joins.chatMessageAdded, message)
      }
      // In a call other words may have been answered before these.
      if (!question.inCall) putBehind(rt, reply, question.messages)
      conversation.updatedAt = reply.createdAt
      // From now on the reply itself tells of them.
      if (toolExecutions.length) {
        rt.messages.update(
          ({ id }) => id === last?.id,
          () => ({ toolsRan: last?.toolsRan }),
        )
      }
      await saveChat(rt, conversationId)
      tellAll(rt.joins.replyStored, reply, userMessage)
      return { ...turnResult(conversationId, parts), messageId: reply.id }
    }

    const storeWhatCame = async () => {
      if (!rt.conversations.findConversation(conversationId)) return
      const text = withoutOpenMarker(read.text)
      if (!text) return rememberDeeds(rt, last, toolExecutions)
      const reply = await rt.replies.finishBrokenOff({ ...read, text, usage: null, toolExecutions }, roleId)
      await store(reply, { ...(!isWhole && { brokenOff: true }), ...withDeeds(...lastingDeeds(toolExecutions, true)) })
    }

    const mustDecide = last?.role === 'user' && last.transfer?.status === 'pending' && !question.whole
    const finished = await askRole(rt, {
      ...question,
      toolExecutions,
      requiredToolName: mustDecide ? 'respond_to_transfer' : undefined,
      callbacks: {
        ...callbacks,
        onDelta(piece, fullText) {
          read.text = fullText
          isWhole = false
          callbacks.onDelta?.(piece, fullText)
        },
        onWhole() {
          isWhole = true
        },
        // The app may be ended before the reply is there.
        onToolRan: () => void logFailure('[deeds]', () => rememberDeeds(rt, last, toolExecutions)),
        onThinking(piece, thinking) {
          read.thinking = thinking
          callbacks.onThinking?.(piece, thinking)
        },
      },
    }).catch(async (error) => {
      await storeWhatCame()
      throw error
    })
    const result = await store(finished, withDeeds(...lastingDeeds(toolExecutions, finished.parts.brokenOff)))
    throwIfAborted(callbacks.signal)
    return result
  })
