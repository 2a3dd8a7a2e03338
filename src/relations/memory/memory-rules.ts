import { linesByDay, writtenOn } from '#src/agent/history/message-text-rules'
import { estimateContextTokens } from '#src/agent/history/token-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { AgentDb } from '#src/runtime/types'
import type { MemoryEntry } from '../types'

export const LINE_LENGTH = 500

const MOST_LINES = 200

/** When the line was written; 0 for an imported one, which is older than that. */
const timeOf = ({ source, createdAt, updatedAt }: MemoryEntry): number =>
  updatedAt ?? (source === 'import' ? 0 : createdAt)

/** "写于2026年10月8日 周四" */
const dateOf = (at: number): string => writtenOn(at).slice(1, -1)
const DATE_TOKENS = 13
const EMPTY_TOKENS = estimateContextTokens()

const lineText = ({ content }: Pick<MemoryEntry, 'content'>): string => `- ${content}`

const plainLines = (lines: MemoryEntry[]): string[] => lines.map(lineText)

/** A cold is long over when it is read again, and "tomorrow" has passed: the lines of each day stand below its date. */
export const datedLines = (lines: MemoryEntry[]): string[] => {
  const dated = lines.map((line) => ({ content: line.content, createdAt: timeOf(line) }))
  dated.sort((one, other) => one.createdAt - other.createdAt)
  return linesByDay(dated, 0, lineText, dateOf)
}

const CONFIDED = '（上面有些事只告诉过你，别人未必知道。看得出不想外传的，别说也别暗示，尤其别让事情里说到的人知道。）'

/** What a role remembers, for a prompt whose answer others than the user read. */
export const toldAmongOthers = (lines: string[]): string[] => (lines.length ? [...lines, CONFIDED] : lines)

/** All that a role remembers: its free memory text, then one line for each entry. */
export const memoryText = (
  { memoriesByCharacter, memoryEntries }: Pick<AgentDb, 'memoriesByCharacter' | 'memoryEntries'>,
  roleId: string,
  write = plainLines,
): string => {
  const lines = memoryEntries.filter(({ characterId }) => characterId === roleId)
  return [memoriesByCharacter[roleId]?.trim(), ...write(lines)].filter(Boolean).join('\n')
}

/**
 * Whether a line may say who the role or the user is. A role's look back on its day only retells what the app has made
 * up; the user may have written something else in its place.
 */
export const tellsOfPersons = ({ source, updatedAt }: MemoryEntry): boolean =>
  source !== 'world_reflection' || updatedAt !== undefined

/** A role looks back on every day of its life, and each request would carry them all. */
export const MOST_LOOKS_BACK = 30

export const withoutOldLooksBack = (lines: MemoryEntry[]): MemoryEntry[] => {
  const old = new Set(lines.filter((line) => !tellsOfPersons(line)).slice(0, -MOST_LOOKS_BACK))
  return lines.filter((line) => !old.has(line))
}

/** The role's own days: its looks back on them, and whom it met in the town. The app makes them up, day after day. */
const isOfItsDays = (line: MemoryEntry): boolean => !tellsOfPersons(line) || line.citySceneId !== undefined

const isGroupSummary = ({ source, content, updatedAt }: MemoryEntry): boolean =>
  source === 'assistant' && updatedAt === undefined && content.startsWith('【群聊「')

/** It comes by itself, and takes no room from what the role is told. */
const comesByItself = (line: MemoryEntry): boolean => isOfItsDays(line) || isGroupSummary(line)

/**
 * How many more lines a role takes before its memory is full; then only what the user types still comes in.
 */
export const roomAmong = (lines: MemoryEntry[]): number =>
  Math.max(0, MOST_LINES - lines.filter((line) => !comesByItself(line)).length)

/** How many more scenes of the town and summaries of groups it takes, among all lines but its looks back. */
export const roomForNews = (lines: MemoryEntry[]): number =>
  Math.max(0, MOST_LINES - lines.filter(tellsOfPersons).length)

const MOST_OF_ITS_DAYS = 2
/** Each tells a whole evening. */
const MOST_MEETINGS = 10

/**
 * The last lines, for a prompt that has no room for all; on top of them a little of the role's own days, and the last of
 * the named scenes. So neither what the user tells in the town nor what he tells in the chat crowds out the other.
 */
export const lastLines = (lines: MemoryEntry[], count: number, scenesWithUser: string[] = []): MemoryEntry[] => {
  const isWithUser = ({ citySceneId = '' }: MemoryEntry) => scenesWithUser.includes(citySceneId)
  const kept = [
    ...lines.filter((line) => !isOfItsDays(line)).slice(-count),
    ...lines.filter(isWithUser).slice(-MOST_MEETINGS),
    ...lines.filter((line) => isOfItsDays(line) && !isWithUser(line)).slice(-MOST_OF_ITS_DAYS),
  ]
  return lines.filter((line) => kept.includes(line))
}

const cutToTokens = (text = '', most: number): string => {
  const tokens = estimateContextTokens(text)
  return !text || tokens <= most ? text : cutToTokens(cutText(text, Math.floor((text.length * most) / tokens)), most)
}

/**
 * A role's memory, as much of it as there is room for. What comes by itself gives way first, and then what is oldest. The
 * free text stands in no list that could say it is missing, so half of the room is kept for it.
 */
export const memoryWithin = (
  data: Pick<AgentDb, 'memoriesByCharacter' | 'memoryEntries'>,
  roleId: string,
  room: number,
): { text: string; leftOut: MemoryEntry[] } => {
  const text = memoryText(data, roleId, datedLines)
  if (estimateContextTokens(text) <= room) return { text, leftOut: [] }
  const lines = data.memoryEntries.filter(({ characterId }) => characterId === roleId)
  const byWorth = [...lines.filter(comesByItself), ...lines.filter((line) => !comesByItself(line))].reverse()
  const dates = new Set([''])
  /** The first line of a day that is told brings its date along. */
  const sizes = byWorth.map((line) => {
    const date = dateOf(timeOf(line))
    const size = estimateContextTokens(`${lineText(line)}\n`) - EMPTY_TOKENS + (dates.has(date) ? 0 : DATE_TOKENS)
    dates.add(date)
    return size
  })
  const besideLines = sizes.reduce((left, size) => left - size, room)
  const freeText = cutToTokens(data.memoriesByCharacter[roleId]?.trim(), Math.max(room / 2, besideLines))
  let left = room - estimateContextTokens(freeText)
  const leftOut = byWorth.filter((_, at) => {
    left -= sizes[at]!
    return left < 0
  })
  const memoryEntries = lines.filter((line) => !leftOut.includes(line))
  return {
    text: memoryText({ memoriesByCharacter: { [roleId]: freeText }, memoryEntries }, roleId, datedLines),
    leftOut,
  }
}

/** Whose hand a line is from, as the user sees it. */
export const isByRole = ({ source }: { source?: unknown }): boolean =>
  source === 'assistant' || source === 'world_reflection'

/** The line as a prompt tells it. Where the user writes "I", a role would read of itself. */
export const asTold = (line: MemoryEntry): MemoryEntry => ({
  ...line,
  content: (line.source === 'user' ? '用户写的：' : '') + line.content,
})

/** The line as it tells of the role and the user: another one's "I" is neither of them. */
export const heardOfUs = (line: MemoryEntry): MemoryEntry => {
  const { heardFrom = [], content } = line
  if (!heardFrom.length) return line
  const ofUs = (said: string) =>
    heardFrom.some((name) => said.startsWith(`${name}：`)) ? said.replace(/我|\b(?:I|my)\b/gi, '别人') : said
  return { ...line, content: content.split('\n').map(ofUs).join('\n') }
}
