import type { AgentDb } from '#src/runtime/types'
import type { MemoryEntry } from '../types'

export const LINE_LENGTH = 500

/** So many lines fill a role's memory. Only what the user types still comes in. */
export const MOST_LINES = 200

/** All that a role remembers for good: its free memory text, then one line for each entry. */
export const memoryText = (
  { memoriesByCharacter, memoryEntries }: Pick<AgentDb, 'memoriesByCharacter' | 'memoryEntries'>,
  roleId: string,
): string =>
  [
    memoriesByCharacter[roleId]?.trim(),
    ...memoryEntries.filter((entry) => entry.characterId === roleId).map((entry) => `- ${entry.content}`),
  ]
    .filter(Boolean)
    .join('\n')

/**
 * Whether a line may say who the role or the user is. A role's look back on its day only retells what the app has made
 * up; the user may have written something else in its place.
 */
export const tellsOfPersons = ({ source, updatedAt }: MemoryEntry): boolean =>
  source !== 'world_reflection' || updatedAt !== undefined

/** The line as it tells of the role and the user: another one's "I" is neither of them. */
export const heardOfUs = (line: MemoryEntry): MemoryEntry => {
  const { heardFrom = [], content } = line
  if (!heardFrom.length) return line
  const ofUs = (said: string) =>
    heardFrom.some((name) => said.startsWith(`${name}：`)) ? said.replace(/我|\b(?:I|my)\b/gi, '别人') : said
  return { ...line, content: content.split('\n').map(ofUs).join('\n') }
}
