import type { ChatMessage, Conversation } from '#src/agent/types'
import { normalizeBabySystem } from '#src/life/baby-rules'
import { normalizeWorldState } from '#src/life/world-rules'
import type { PhoneFacts } from '#src/platform/types'
import type { MemoryEntry } from '#src/relations/types'
import { recordOf, textOf } from '../basics/value-rules'
import { DEFAULT_PROFILE_ID } from '../role/role-rules'
import { dataShape } from '../shapes/data-shape-rules'
import { makeSound } from '../shapes/shape-rules'
import type { AgentDb, Note, RoleProfile, Settings } from '../types'

export const defaultData = (): AgentDb => ({
  conversations: [],
  messages: [],
  memory: '',
  memoriesByCharacter: {},
  memoryEntries: [],
  starMapCards: [],
  starMapToolCalls: [],
  starMapDeletions: [],
  groupChats: [],
  moments: [],
  moods: [],
  anniversaries: [],
  notes: [],
  reminders: [],
  calendarEvents: [],
  games: [],
  relationshipImprints: [],
  relationshipQuestions: [],
  aiFriendships: [],
  shopProducts: [],
  shopImageOverrides: {},
  worldSystem: normalizeWorldState({}),
  mapPlaces: [],
  babySystem: {
    schemaVersion: 1,
    babies: [],
    events: [],
    actionReceipts: [],
    dailySnapshots: [],
    notificationDeliveries: [],
  },
})

/** A list and its elements are made anew only where something changes: a record may hold 100,000 messages. */
const mapChanged = <T>(list: readonly T[], needsChange: (item: T) => boolean, change: (item: T) => T): T[] =>
  list.some(needsChange) ? list.map((item) => (needsChange(item) ? change(item) : item)) : (list as T[])

const hasNoOwner = (item: { characterId?: string }): boolean => !item.characterId

/** A conversation of old versions belongs to the one role that has its name or picture. */
const findOwner = (conversation: Conversation, roles: RoleProfile[]): string | undefined => {
  const same = (stored: unknown, own: string) => textOf(stored).trim() !== '' && textOf(stored).trim() === own.trim()
  const matches = roles.filter(
    ({ character }) =>
      same(conversation.characterName, character.name) || same(conversation.characterAvatar, character.avatar),
  )
  return matches.length === 1 ? matches[0]!.id : undefined
}

/** The memory texts of old versions become memory lines of roles that have none yet. */
const moveMemoryTexts = (data: AgentDb, now: number, newId: () => string): void => {
  const withLines = new Set(data.memoryEntries.map(({ characterId }) => characterId))
  const moved: MemoryEntry[] = []
  for (const [characterId, text] of Object.entries(data.memoriesByCharacter)) {
    const content = text.trim()
    if (!content || withLines.has(characterId)) continue
    moved.push({ id: `mem_${newId()}`, characterId, content, source: 'user', createdAt: now })
    data.memoriesByCharacter[characterId] = ''
  }
  if (moved.length) data.memoryEntries = [...data.memoryEntries, ...moved]
}

/**
 * A complete data record out of whatever was stored. What needs no change is taken over, not copied:
 * whoever hands in a record gives it away.
 */
export const normalizeData = (value: unknown, settings: Settings, facts: PhoneFacts, newId: () => string): AgentDb => {
  const stored = recordOf(value)
  const data = { ...defaultData(), ...makeSound(dataShape, stored) }
  data.worldSystem = normalizeWorldState(stored.worldSystem)
  data.babySystem = normalizeBabySystem(stored.babySystem, facts)

  const roles = settings.profiles
  const firstRole = roles[0]?.id || settings.activeProfileId || DEFAULT_PROFILE_ID
  const owned = <T extends { characterId?: string }>(
    list: readonly T[],
    ownerOf: (item: T) => string = () => firstRole,
  ): T[] => mapChanged(list, hasNoOwner, (item) => ({ ...item, characterId: ownerOf(item) }))

  data.anniversaries = owned(data.anniversaries)
  data.games = owned(data.games)
  data.relationshipImprints = owned(data.relationshipImprints)
  data.relationshipQuestions = owned(data.relationshipQuestions)
  if (facts.platform !== 'web') {
    const isLostPage = (note: Note) => note.kind === 'diary' && hasNoOwner(note)
    data.notes = mapChanged(data.notes, isLostPage, (note) => ({ ...note, characterId: firstRole }))
  }

  data.conversations = owned(data.conversations, (conversation) => findOwner(conversation, roles) ?? firstRole)
  data.conversations = mapChanged(
    data.conversations,
    ({ characterName, characterAvatar }) => typeof characterName !== 'string' || typeof characterAvatar !== 'string',
    (conversation) => {
      const { name, avatar } = (roles.find(({ id }) => id === conversation.characterId) ?? roles[0])?.character ?? {}
      return {
        ...conversation,
        characterName: textOf(conversation.characterName ?? name),
        characterAvatar: textOf(conversation.characterAvatar ?? avatar),
      }
    },
  )
  const owners = new Map(data.conversations.map(({ id, characterId }) => [id, characterId]))
  const messages = owned<ChatMessage>(data.messages, ({ conversationId }) => owners.get(conversationId) ?? firstRole)

  data.memoriesByCharacter = { ...data.memoriesByCharacter }
  if (!(firstRole in data.memoriesByCharacter) && data.memory.trim()) {
    data.memoriesByCharacter[firstRole] = data.memory
  }
  moveMemoryTexts(data, facts.now, newId)
  return { ...data, messages }
}

/**
 * Takes out of the data, in place, what belongs to that role alone, except its messages.
 * Its dates stay in the calendar, as everybody's.
 */
export const removeRoleData = (data: AgentDb, roleId: string): void => {
  for (const event of data.calendarEvents) if (event.characterId === roleId) event.characterId = ''
  for (const [field, list] of Object.entries(data)) {
    if (field === 'messages' || !Array.isArray(list)) continue
    Object.assign(data, { [field]: list.filter((item) => item?.characterId !== roleId) })
  }
  delete data.memoriesByCharacter[roleId]
}
