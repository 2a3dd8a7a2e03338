import type { AgentDb } from '../../runtime/types'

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
