import type { ReadMarks } from '../chat/message-count-rules'
import { localStore, storeIfRoom } from './local-store'
import { pages } from './pages'

const KEY = 'vemo_unread_reads'

export const readReadMarks = (): ReadMarks => {
  try {
    return JSON.parse(localStore.getItem(KEY) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

const mark = (change: (marks: ReadMarks) => ReadMarks): void => {
  storeIfRoom(KEY, JSON.stringify(change(readReadMarks())))
  pages.refreshUnreadBadges()
}

export const markConversationRead = (id: string): void => {
  if (id) mark((marks) => ({ ...marks, conversations: { ...marks.conversations, [id]: Date.now() } }))
}

export const markGroupRead = (id: string): void => {
  if (id) mark((marks) => ({ ...marks, groups: { ...marks.groups, [id]: Date.now() } }))
}

export const markMomentsRead = (): void => mark((marks) => ({ ...marks, momentsAt: Date.now() }))
