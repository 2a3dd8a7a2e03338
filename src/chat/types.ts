import type { ChatMessage, ChatSendPayload, ChatStreamCallbacks } from '#src/agent/types'

/** A stored message, or one that is only about to be stored. */
export type ShownMessage = Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>

export interface ReplyVersion {
  anchorKey: string
  index: number
  count: number
}

/** A message with all that its place in the chat adds to it. */
export interface MessageView {
  message: ShownMessage
  readStatus?: 'read' | 'delivered'
  version?: ReplyVersion
  pinned?: boolean
  /** A time above the message. */
  label?: string
}

/** What another screen says in the active role's chat. */
export interface ChatPosting
  extends Pick<ChatSendPayload, 'message' | 'journal' | 'libraryImageId' | 'music' | 'cityCard'>,
    Pick<ChatStreamCallbacks, 'signal' | 'onDelta'> {
  /** What has to wait while a reply or a call is under way, in words. */
  waiting?: string
  /** The message is stored; the reply is still to come. */
  onSaved?(): void
}
