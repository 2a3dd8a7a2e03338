import type { ChatMessage } from '#src/agent/types'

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
