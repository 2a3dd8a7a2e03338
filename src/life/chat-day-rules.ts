import type { ChatMessage } from '#src/agent/types'
import { boundsOfDate, localDateInZone } from './zone-rules'

/** The user wrote to the role, or sent something. */
export const countsAsUserMessage = ({ role, event, content, image, transfer }: ChatMessage): boolean =>
  role === 'user' && !event && Boolean(content.trim() || image || transfer)

/** The role answered; what it wrote unasked is no answer. */
export const countsAsCharacterReply = (message: ChatMessage): boolean => {
  const { role, event, proactive, content, image, transfer, voiceMessage, voiceMessages } = message
  if (role !== 'assistant' || event || proactive) return false
  return Boolean(content.trim() || image || transfer || voiceMessage || voiceMessages?.length)
}

/** By the local date on which they were written, each day's in the order of time. */
export const byLocalDate = (messages: ChatMessage[], zone: string): Map<string, ChatMessage[]> => {
  const days = new Map<string, ChatMessage[]>()
  let day = { start: 0, end: 0, messages: [] as ChatMessage[] }
  for (const message of [...messages].sort((one, other) => one.createdAt - other.createdAt)) {
    const { createdAt } = message
    if (createdAt < day.start || createdAt >= day.end) {
      const date = localDateInZone(createdAt, zone)
      day = { ...boundsOfDate(date, zone), messages: days.get(date) ?? [] }
      days.set(date, day.messages)
    }
    day.messages.push(message)
  }
  return days
}
