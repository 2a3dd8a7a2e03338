import { plainWords } from '#src/chat/text/markdown-rules'
import { clockText, daysBetween, localToday, monthDayOf } from '#src/runtime/basics/date-rules'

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
  event?: boolean
}

/** Where the last words of a chat are read. */
export interface ChatReader {
  getConversationPreview(id: string): LastMessage | null
  getGroupMessages(id: string): readonly LastMessage[]
}

/** The last words are read when they are asked for: for an old chat that may take a pass over all messages. */
export interface RecentChat {
  chat: HomeChat
  /** Where it stands among the others: words that have no answer yet do not make a chat newer. */
  at: number
  readonly message: string
  readonly saidAt: number
}

const recentConversation = (chat: HomeChat, reader: ChatReader): RecentChat => ({
  chat,
  at: chat.updatedAt,
  get message() {
    const last = reader.getConversationPreview(chat.id)
    return last ? `${last.role === 'user' && !last.event ? '你：' : ''}${plainWords(last.content)}` : '还没有消息'
  },
  get saidAt() {
    return Math.max(chat.updatedAt, reader.getConversationPreview(chat.id)?.createdAt ?? 0)
  },
})

export const groupLine = ({ role, senderName, content }: LastMessage): string =>
  role === 'user' ? plainWords(content) : `${senderName || '成员'}：${plainWords(content)}`

/** Only what is said makes a group recent; a new name or picture does not. */
const recentGroup = (chat: HomeChat, reader: ChatReader): RecentChat => {
  const [last] = reader.getGroupMessages(chat.id).slice(-1)
  const message = !last ? chat.line : `${last.role === 'user' ? '你：' : ''}${groupLine(last)}`
  const at = last?.createdAt ?? 0
  return { chat, at, message, saidAt: at }
}

/** The newest first; the conversation where a group is as new. */
export const recentChats = (chats: readonly HomeChat[], reader: ChatReader): RecentChat[] => {
  const ofKind = (wanted: HomeChat['kind']) => chats.filter(({ kind }) => kind === wanted)
  return [
    ...ofKind('conv').map((chat) => recentConversation(chat, reader)),
    ...ofKind('group').map((chat) => recentGroup(chat, reader)),
  ].sort((a, b) => b.at - a.at)
}

/** "09:05" today, "昨天", else "3月3日". */
export const chatTimeLabel = (at: number, now: number): string => {
  if (!at) return ''
  const days = daysBetween(localToday(at), localToday(now))
  if (days === 0) return clockText(at)
  const date = new Date(at)
  return days === 1 ? '昨天' : monthDayOf(date)
}
