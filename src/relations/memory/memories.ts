import { mostForMemory } from '#src/agent/model/context-window-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { shortText } from '#src/runtime/basics/value-rules'
import { formerNamesText, promptUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { MemoryEntry } from '../types'
import {
  asTold,
  datedLines,
  LINE_LENGTH,
  lastLines,
  memoryWithin,
  roomAmong,
  roomForNews,
  withoutOldLooksBack,
} from './memory-rules'

/** What each role remembers for good, line by line. */
export interface Memories {
  /** The role's live lines, oldest first. */
  linesOf(roleId: string): MemoryEntry[]
  /**
   * So many of the last lines that it was told, and a little of its own days, below their dates; for a prompt outside
   * of its own chat. The first lines name its child, and what the user was called before: never beside desire, nor
   * where other people read the answer.
   */
  lastLinesOf(roleId: string, count: number, more?: { namesChild?: boolean }): string[]
  /**
   * The same with all lines that its model has room for; with `most`, only so many of the last ones that it was told, and
   * what it heard when it last met the user in the town.
   */
  fittingLinesOf(roleId: string, most?: number): string[]
  /** Whom it knows by an old name of the user's. */
  formerNamesOf(roleId: string): string
  /** What its prompt says of it, in so many tokens; when missing, as many as its model has room for at most. */
  promptText(roleId: string, mostTokens?: number): string
  /** How many lines a role still takes before its memory is full. What the user types comes in all the same. */
  roomOf(roleId: string): number
  /** The same for what the app notes of groups by itself. */
  roomForNewsOf(roleId: string): number
  /** Adds lines and saves them; when that fails they are taken back. */
  remember(roleId: string, source: MemoryEntry['source'], contents: string[]): Promise<MemoryEntry[]>
  /**
   * The role's one line of that source that begins so: added, or written anew when its text has changed. Saves nothing.
   */
  setLine(roleId: string, source: MemoryEntry['source'], beginning: string, text: string): void

  /* What the user does with the lines of the active role. */
  listMemoryEntries(): MemoryEntry[]
  /** The ids of those that its last request had no room for. */
  memoryEntriesLeftOut(): string[]
  addMemoryEntry(text: string): Promise<MemoryEntry>
  updateMemoryEntry(id: string, text: string): Promise<MemoryEntry>
  deleteMemoryEntry(id: string): Promise<{ ok: true }>
}

export const createMemories = (rt: Runtime): Memories => {
  const linesOf = (roleId: string) => rt.records.db().memoryEntries.filter(({ characterId }) => characterId === roleId)
  const ownLines = () => linesOf(rt.roles.activeRoleId())

  const mostFor = (roleId: string) => mostForMemory(rt.contextWindows.withFound(rt.roles.requireRole(roleId).provider))

  /** Outside of its own chat no tool tells a role of its child. It may live with a minor. */
  const childLineOf = (roleId: string): string[] => {
    if (!rt.nursery.isBabyCoParent(roleId)) return []
    const userName = promptUserName(rt.roles.requireRole(roleId).character, rt.records.settings())
    return [`- 你和${userName}一起养着一个宝宝，叫「${rt.nursery.babyOf(roleId, '').name}」。`]
  }

  const toldLinesOf = (roleId: string) => withoutOldLooksBack(linesOf(roleId)).map(asTold)

  const scenesWithUser = () =>
    rt.town
      .state()
      .scenes.filter(({ messages }) => messages.some(({ speaker }) => speaker === 'user'))
      .map(({ id }) => id)

  const formerNamesOf: Memories['formerNamesOf'] = (roleId) => {
    const settings = rt.records.settings()
    const persona = rt.roles.findRole(roleId)?.character.prompt ?? ''
    const lines = toldLinesOf(roleId).map(({ content }) => content)
    return formerNamesText(settings, [persona, settings.sharedMemory.content, ...lines].join('\n'))
  }

  /** What it has to know before it reads them. */
  const firstLinesOf = (roleId: string): string[] => {
    const formerNames = formerNamesOf(roleId)
    return [...childLineOf(roleId), ...(formerNames ? [`- ${formerNames}`] : [])]
  }

  const within = (roleId: string, mostTokens = mostFor(roleId), memoryEntries = toldLinesOf(roleId)) =>
    memoryWithin({ ...rt.records.db(), memoryEntries }, roleId, mostTokens)

  const remove = (lines: MemoryEntry[]) => {
    const db = rt.records.db()
    db.memoryEntries = db.memoryEntries.filter((line) => !lines.includes(line))
  }

  const newLine = (characterId: string, source: MemoryEntry['source'], content: string): MemoryEntry => ({
    id: rt.newId(),
    characterId,
    content,
    source,
    createdAt: rt.phone.clock.now(),
  })

  const remember: Memories['remember'] = async (roleId, source, contents) => {
    const lines = contents.map((content) => newLine(roleId, source, content))
    rt.records.db().memoryEntries.push(...lines)
    await saveOrUndo(rt.records.persistDb(), () => remove(lines))
    return deepClone(lines)
  }

  return {
    linesOf,
    formerNamesOf,
    lastLinesOf: (roleId, count, { namesChild = true } = {}) => [
      ...(namesChild ? firstLinesOf(roleId) : []),
      ...datedLines(lastLines(toldLinesOf(roleId), count)),
    ],
    fittingLinesOf(roleId, most) {
      const told = toldLinesOf(roleId)
      const lines = most ? lastLines(told, most, scenesWithUser()) : told
      const { leftOut } = within(roleId, undefined, lines)
      const fitting = lines.filter((line) => !leftOut.includes(line))
      return [...firstLinesOf(roleId), ...datedLines(fitting)]
    },
    promptText: (roleId, mostTokens) => within(roleId, mostTokens).text,
    roomOf: (roleId) => roomAmong(linesOf(roleId)),
    roomForNewsOf: (roleId) => roomForNews(linesOf(roleId)),
    remember,

    setLine(roleId, source, beginning, text) {
      const db = rt.records.db()
      const content = beginning + text
      const at = db.memoryEntries.findIndex(
        (line) => line.characterId === roleId && line.source === source && line.content.startsWith(beginning),
      )
      const stored = db.memoryEntries[at]
      if (!stored) db.memoryEntries.push(newLine(roleId, source, content))
      else if (stored.content !== content) {
        db.memoryEntries[at] = { ...newLine(roleId, source, content), id: stored.id }
      }
    },

    listMemoryEntries: () => deepClone(ownLines()),
    memoryEntriesLeftOut() {
      const { id: roleId, provider } = rt.roles.requireRole(rt.roles.activeRoleId())
      const last = rt.contextWindows.foundForMemory(roleId, provider)
      return within(roleId, Math.min(last, mostFor(roleId))).leftOut.map(({ id }) => id)
    },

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
