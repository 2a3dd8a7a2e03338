/** The window event that tells the screens of messages from a server; its detail is `{ conversationIds }`. */
export const MESSAGES_ARRIVED = 'morvik-messages-arrived'
