import { clockText, daysBetween, localToday, monthDayOf } from '../runtime/basics/date-rules'

/** A conversation or the pinned group, as the home lists it. */
export interface HomeChat {
  kind: 'conv' | 'group'
  id: string
  name: string
  avatar: string
  /** Under the name in the list: a conversation's title, a group's last words. */
  line: string
  updatedAt: number
}

export interface LastMessage {
  role: string
  content: string
  senderName?: string
  createdAt: number
}

/** Where the last words of a chat are read. */
export interface ChatReader {
  getConversationPreview(id: string): LastMessage | null
  getGroupMessages(id: string): readonly LastMessage[]
}

export interface RecentChat {
  chat: HomeChat
  at: number
  message: string
}

const recentConversation = (chat: HomeChat, reader: ChatReader): RecentChat => {
  const last = reader.getConversationPreview(chat.id)
  const message = last ? `${last.role === 'user' ? '你：' : ''}${last.content}` : '还没有消息'
  return { chat, at: chat.updatedAt, message }
}

export const groupLine = ({ role, senderName, content }: LastMessage): string =>
  role === 'user' ? content : `${senderName || '成员'}：${content}`

/** Only what is said makes a group recent; a new name or picture does not. */
const recentGroup = (chat: HomeChat, reader: ChatReader): RecentChat => {
  const [last] = reader.getGroupMessages(chat.id).slice(-1)
  return { chat, at: last?.createdAt ?? 0, message: last ? groupLine(last) : chat.line }
}

/** The newer of the first conversation and the first group; the conversation where they are equally new. */
export const newestChat = (chats: HomeChat[], reader: ChatReader): RecentChat | undefined => {
  const [conversation, group] = ['conv', 'group'].map((kind) => chats.find((chat) => chat.kind === kind))
  const ofGroup = group && recentGroup(group, reader)
  if (!conversation || (ofGroup && ofGroup.at > conversation.updatedAt)) return ofGroup
  return recentConversation(conversation, reader)
}

/** "09:05" today, "昨天", else "3月3日". */
export const chatTimeLabel = (at: number, now: number): string => {
  if (!at) return ''
  const days = daysBetween(localToday(at), localToday(now))
  if (days === 0) return clockText(at)
  const date = new Date(at)
  return days === 1 ? '昨天' : monthDayOf(date)
}
