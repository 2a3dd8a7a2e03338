import { eventText } from '#src/chat/history/history-view-rules'
import { isByRole } from '#src/relations/memory/memory-rules'
import { clockText, localToday } from '#src/runtime/basics/date-rules'
import { isRecord, listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { AppData, BackupSnapshot } from './snapshot-rules'

export interface ArchiveMessage {
  who: string
  time: string
  text: string
}

export interface ArchiveThread {
  id: string
  kind: '单聊' | '群聊' | 'AI 私聊'
  characterId: string
  characterName: string
  title: string
  createdAt: number
  updatedAt: number
  messages: ArchiveMessage[]
  /** Changes when the thread does. */
  sig: string
}

export interface ArchiveMemory {
  id: string
  characterName: string
  content: string
  source: 'TA 自己记的' | '你写的'
  createdAt: number
}

/** Chats and memories as people read them. */
export interface ChatArchive {
  userName: string
  generatedAt: number
  characters: { id: string; name: string }[]
  threads: ArchiveThread[]
  memories: ArchiveMemory[]
  counts: { characters: number; threads: number; messages: number; memories: number }
}

type Row = Record<string, unknown>

export const UNKNOWN_ROLE = '未知角色'

const rowsOf = (value: unknown): Row[] => listOf(value).filter(isRecord)
const trimmed = (value: unknown): string => textOf(value).trim()

/** 0 for what is no moment of the calendar. */
const timeOf = (value: unknown): number => (new Date(numberOf(value)).getTime() > 0 ? numberOf(value) : 0)

/** "2026-03-02 09:05" in local time; empty for what is no time. */
export const formatStamp = (value: unknown): string => {
  const at = timeOf(value)
  return at ? `${localToday(at)} ${clockText(at)}` : ''
}

/** "20260302-0905" */
export const exportFileStamp = (now: number): string => formatStamp(now).replace(/[-:]/g, '').replace(' ', '-')

/** Out of the address that a phone gives for a file. */
export const readablePath = (address: string): string => decodeURI(address.replace(/^file:\/\//, ''))

const roleDisplayName = (role: Row): string => trimmed(recordOf(role.character).name) || '未命名角色'

const archiveMessage = (message: Row, userName: string, characterName: string): ArchiveMessage => {
  const { role, senderName, content, image, createdAt, event, eventLabel } = message
  const time = formatStamp(createdAt)
  // Its content is an order for the model.
  if (event) return { who: '系统', time, text: eventText(textOf(eventLabel)) }
  return {
    who: role === 'user' ? userName : role === 'system' ? '系统' : trimmed(senderName) || characterName,
    time,
    text: [trimmed(content), image && '［图片］'].filter(Boolean).join('\n') || '［空消息］',
  }
}

const messagesByChat = (messages: Row[]): Map<string, Row[]> => {
  const chats = new Map<string, Row[]>()
  for (const message of messages) {
    const id = textOf(message.conversationId)
    if (!chats.has(id)) chats.set(id, [])
    chats.get(id)!.push(message)
  }
  for (const chat of chats.values()) chat.sort((a, b) => timeOf(a.createdAt) - timeOf(b.createdAt))
  return chats
}

export const buildArchive = (data: AppData, now: number): ChatArchive => {
  const [db, settings] = [recordOf(data.db), recordOf(data.settings)]
  const userName = trimmed(recordOf(settings.character).userName) || '我'
  const characters = rowsOf(settings.profiles).map((role) => ({ id: textOf(role.id), name: roleDisplayName(role) }))
  const names = new Map(characters.map(({ id, name }) => [id, name]))
  const nameOf = (id: unknown) => names.get(textOf(id))
  const chats = messagesByChat(rowsOf(db.messages))
  const hasMessages = ({ id }: Row) => chats.has(textOf(id))

  type Head = Pick<ArchiveThread, 'kind' | 'characterId' | 'characterName' | 'title'>
  const thread = (chat: Row, head: Head, speaker: string, changedAt = chat.updatedAt): ArchiveThread => {
    const id = textOf(chat.id)
    const stored = chats.get(id) ?? []
    const createdAt = timeOf(chat.createdAt)
    const updatedAt = Math.max(timeOf(changedAt) || createdAt, timeOf(stored[stored.length - 1]?.createdAt))
    const messages = stored.map((message) => archiveMessage(message, userName, speaker))
    return { id, ...head, createdAt, updatedAt, messages, sig: `${updatedAt}:${messages.length}` }
  }

  const ownChat = (chat: Row) => {
    const characterName = nameOf(chat.characterId) ?? (trimmed(chat.characterName) || UNKNOWN_ROLE)
    const title = trimmed(chat.title) || '未命名对话'
    return thread(chat, { kind: '单聊', characterId: textOf(chat.characterId), characterName, title }, characterName)
  }
  const group = (chat: Row) => {
    const characterName = listOf(chat.memberIds).map(nameOf).filter(Boolean).join('、') || '群聊'
    const title = trimmed(chat.title) || '未命名群聊'
    return thread(chat, { kind: '群聊', characterId: '', characterName, title }, '成员')
  }
  const amongRoles = (chat: Row) => {
    const [a = '角色A', b = '角色B'] = listOf(chat.memberIds).map((id) => nameOf(id) ?? UNKNOWN_ROLE)
    const head = { characterId: '', characterName: `${a} · ${b}`, title: `${a} 与 ${b} 的私聊` }
    return thread(chat, { kind: 'AI 私聊', ...head }, '对方', chat.lastChatAt ?? 0)
  }

  const threads = [
    ...rowsOf(db.conversations).map(ownChat),
    ...rowsOf(db.groupChats).filter(hasMessages).map(group),
    ...rowsOf(db.aiFriendships).filter(hasMessages).map(amongRoles),
  ].sort((a, b) => b.updatedAt - a.updatedAt)

  const memories = rowsOf(db.memoryEntries)
    .map(
      (entry): ArchiveMemory => ({
        id: textOf(entry.id),
        characterName: nameOf(entry.characterId) ?? UNKNOWN_ROLE,
        content: trimmed(entry.content),
        source: isByRole(entry) ? 'TA 自己记的' : '你写的',
        createdAt: timeOf(entry.createdAt),
      }),
    )
    .filter(({ content }) => content)
    .sort((a, b) => b.createdAt - a.createdAt)

  const messages = threads.reduce((sum, one) => sum + one.messages.length, 0)
  const counts = { characters: characters.length, threads: threads.length, messages, memories: memories.length }
  return { userName, generatedAt: now, characters, threads, memories, counts }
}

export const describeSnapshot = (snapshot: BackupSnapshot) => ({
  exportedAt: snapshot.exportedAt,
  exportedAtText: formatStamp(snapshot.exportedAt),
  counts: buildArchive(snapshot, 0).counts,
})
