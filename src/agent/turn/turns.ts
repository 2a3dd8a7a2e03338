import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import type { ChatMessage, ChatSendPayload, ChatStreamCallbacks, ChatTurnResult, ModelReply } from '../types'
import { answerChat, type ChatQuestion } from './answer-chat'
import { askWithRoom, type RoleQuestion } from './ask-with-room'
import { runChatTurn } from './chat-turn'
import { createVersionTurns } from './reply-versions'

export interface ReplyRequest {
  conversationId: string
  /** Today on the screen, "YYYY-MM-DD". */
  localDate?: string
}

export interface BranchRequest {
  conversationId: string
  /** The id of the message after which the versions differ; the chat's start when missing. */
  anchorKey?: string
}

export interface BranchState {
  conversationId: string
  activeIndex: number
  versionCount: number
}

/** What a person does with a chat. A turn belongs to its conversation's role from first to last. */
export interface Turns {
  chatStream(payload: ChatSendPayload, callbacks?: ChatStreamCallbacks): Promise<ChatTurnResult>
  /** The second half of it, for words that are stored. */
  answerChat(question: ChatQuestion, callbacks: ChatStreamCallbacks, userMessage: ChatMessage): Promise<ChatTurnResult>
  regenerateReply(
    request: ReplyRequest & { messageId: string },
    callbacks?: ChatStreamCallbacks,
  ): Promise<ChatTurnResult>
  editMessageAndResend(
    request: ReplyRequest & { messageId: string; content: string },
    callbacks?: ChatStreamCallbacks,
  ): Promise<ChatTurnResult>
  /** The role goes on without a word of the user. */
  continueReply(request: ReplyRequest, callbacks?: ChatStreamCallbacks): Promise<ChatTurnResult>
  switchBranch(request: BranchRequest & { direction: 'prev' | 'next' }): Promise<BranchState>
  /** Removes the version that is shown. */
  deleteBranch(request: BranchRequest): Promise<BranchState>
  /** Asks a role, for whatever reason, with as much as its model reads. Stores nothing. */
  askWithRoom(question: RoleQuestion): Promise<ModelReply>
  /** One task after another for each key. */
  runInConversationQueue<T>(key: string, task: () => Promise<T>): Promise<T>
}

/**
 * The way of a message: `user-message.ts` stores it, and `chat-turn.ts` adds what its moment asks for, once an earlier
 * reply has ended.
 * `ask-role.ts` decides what the role is told, and which tools it has.
 * `ask-with-room.ts` fits that into what the model reads, and asks it through `rt.models`.
 * `reply/replies.ts` makes the message out of what the model has answered.
 * `answer-chat.ts`, which has asked for all this, stores the reply, or what has come of it.
 * `reply-versions.ts` asks the same way where a reply takes another one's place.
 */
export const createTurns = (rt: Runtime): Turns => {
  const runInConversationQueue = createQueue()
  return {
    runInConversationQueue,
    askWithRoom: (question) => askWithRoom(rt, question),
    chatStream: (payload, callbacks = {}) => runChatTurn(rt, payload, callbacks),
    answerChat: (...asked) => answerChat(rt, ...asked),
    ...createVersionTurns(rt, runInConversationQueue),
  }
}
