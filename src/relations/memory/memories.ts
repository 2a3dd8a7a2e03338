import { deepClone } from '../../runtime/basics/clone-rules'
import { saveOrUndo } from '../../runtime/basics/save-or-undo'
import { shortText } from '../../runtime/basics/value-rules'
import type { Runtime } from '../../runtime/runtime'
import type { MemoryEntry } from '../types'
import { LINE_LENGTH, MOST_LINES } from './memory-rules'

/** What each role remembers for good, line by line. */
export interface Memories {
  /** The role's live lines, oldest first. */
  linesOf(roleId: string): MemoryEntry[]
  /** How many lines a role still takes before its memory is full. What the user types comes in all the same. */
  roomOf(roleId: string): number
  /** Adds lines and saves them; when that fails they are taken back. */
  remember(roleId: string, source: MemoryEntry['source'], contents: string[]): Promise<MemoryEntry[]>

  /* What the user does with the lines of the active role. */
  listMemoryEntries(): MemoryEntry[]
  addMemoryEntry(text: string): Promise<MemoryEntry>
  updateMemoryEntry(id: string, text: string): Promise<MemoryEntry>
  deleteMemoryEntry(id: string): Promise<{ ok: true }>
}

export const createMemories = (rt: Runtime): Memories => {
  const linesOf = (roleId: string) => rt.records.db().memoryEntries.filter(({ characterId }) => characterId === roleId)
  const ownLines = () => linesOf(rt.roles.activeRoleId())

  const remove = (lines: MemoryEntry[]) => {
    const db = rt.records.db()
    db.memoryEntries = db.memoryEntries.filter((line) => !lines.includes(line))
  }

  const remember: Memories['remember'] = async (roleId, source, contents) => {
    const lines = contents.map((content) => ({
      id: rt.newId(),
      characterId: roleId,
      content,
      source,
      createdAt: rt.phone.clock.now(),
    }))
    rt.records.db().memoryEntries.push(...lines)
    await saveOrUndo(rt.records.persistDb(), () => remove(lines))
    return deepClone(lines)
  }

  return {
    linesOf,
    roomOf: (roleId) => Math.max(0, MOST_LINES - linesOf(roleId).length),
    remember,

    listMemoryEntries: () => deepClone(ownLines()),

    async addMemoryEntry(text) {
      const content = shortText(text, LINE_LENGTH)
      if (!content) throw new Error('记忆内容不能为空')
      const [line] = await remember(rt.roles.activeRoleId(), 'user', [content])
      return line!
    },

    async updateMemoryEntry(id, text) {
      const line = ownLines().find((own) => own.id === id)
      if (!line) throw new Error('这条记忆不存在')
      const changed = { ...line, content: shortText(text, LINE_LENGTH), updatedAt: rt.phone.clock.now() }
      const db = rt.records.db()
      db.memoryEntries = db.memoryEntries.map((one) => (one === line ? changed : one))
      await rt.records.persistDb()
      return deepClone(changed)
    },

    async deleteMemoryEntry(id) {
      remove(ownLines().filter((line) => line.id === id))
      await rt.records.persistDb()
      return { ok: true }
    },
  }
}
