import type { ReadMarks } from '#src/chat/message-count-rules'
import { pages } from '../pages'
import { readStoredJson, storeIfRoom } from './local-store'

const KEY = 'vemo_unread_reads'

export const readReadMarks = (): ReadMarks => (readStoredJson(KEY) ?? {}) as ReadMarks

type Change = (marks: ReadMarks) => ReadMarks

const store = (change: Change): void => storeIfRoom(KEY, JSON.stringify(change(readReadMarks())))

const mark = (change: Change): void => {
  store(change)
  pages.refreshUnreadBadges()
}

export const markConversationRead = (id: string, until = Date.now()): void => {
  if (id) mark((marks) => ({ ...marks, conversations: { ...marks.conversations, [id]: until } }))
}

/** Counts nothing anew: the badges lie beneath the group's page, which refreshes them when it goes. */
export const markGroupRead = (id: string): void => {
  if (id) store((marks) => ({ ...marks, groups: { ...marks.groups, [id]: Date.now() } }))
}

/** As for a group: the page refreshes the badges when it goes. */
export const markMomentsRead = (): void => store((marks) => ({ ...marks, momentsAt: Date.now() }))

/** Chats that came with one's own backup are not news. */
export const markAllRead = (): void => store(() => ({ allAt: Date.now() }))
