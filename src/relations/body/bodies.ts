import type { AffectionateAction, ChatMessage } from '#src/agent/types'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import type { EmbodiedSnapshot } from '../types'
import { affectionateActionEvent } from './affectionate-action-rules'
import { type BodyOptions, type EmbodiedEvent, liveThrough } from './body-rules'
import { embodiedPrompt, embodiedSnapshot } from './body-view-rules'
import { newEmbodiedState } from './embodied-rules'

/** The roles' bodies. They live on with every message of their chats. */
export interface Bodies {
  feedEmbodiedMessage(message: ChatMessage): Promise<void>
  /** Lives through all of the role's chats again, after some of their messages were exchanged. */
  rebuildEmbodiedState(roleId: string): Promise<void>
  /** The active role's body as it is now. */
  getEmbodiedSnapshot(): EmbodiedSnapshot
  /** A pat, a kiss or a touch between the user and the role; null for anything else, and for what no minor gets. */
  affectionateAction(roleId: string, action: unknown, actor: AffectionateAction['actor']): AffectionateAction | null
  /** What the role feels of its body; empty when it has none. */
  embodiedPromptText(role: RoleProfile): string
}

/** Gestures are felt, other events are not. */
const isFelt = ({ event, embodied }: ChatMessage): boolean => !event || embodied === true

/** By then nothing is left of a feeling. */
const FADED_AFTER = 7 * DAY_MS

export const createBodies = (rt: Runtime): Bodies => {
  /** The last of these messages; what was said before it tells whose hand it speaks of. */
  const lastEvent = (messages: readonly ChatMessage[]): EmbodiedEvent => {
    const { id, content, role, createdAt } = messages[messages.length - 1]!
    const ofChild = rt.nursery.isSpokenOf(messages)
    return { eventId: `message:${id}`, text: content, actor: role, now: createdAt, ofChild }
  }

  const optionsFor = ({ id, character }: RoleProfile): BodyOptions => ({
    soloEnabled: character.soloEnabled,
    minor: rt.roles.isWithMinor(id),
  })

  const viewOptionsFor = (role: RoleProfile): BodyOptions => {
    const options = optionsFor(role)
    return { ...options, minor: options.minor || rt.desires.refused() }
  }

  const embodiedRole = (roleId: string): RoleProfile | undefined => {
    const role = rt.roles.findRole(roleId)
    return role?.character.embodiedEnabled ? role : undefined
  }

  return {
    async feedEmbodiedMessage(message) {
      const role = embodiedRole(message.characterId)
      if (!role || !isFelt(message)) return
      const event = lastEvent(rt.conversations.conversationMessages(message.conversationId))
      const embodiedState = liveThrough(role.character.embodiedState, [event], optionsFor(role))
      rt.roles.patchCharacter(role.id, { embodiedState })
      await rt.records.persistSettings()
    },

    async rebuildEmbodiedState(roleId) {
      const role = embodiedRole(roleId)
      if (!role) return
      const since = rt.phone.clock.now() - FADED_AFTER
      const lived: ChatMessage[] = []
      const events = rt.records
        .db()
        .messages.filter((message) => message.characterId === roleId && message.createdAt >= since && isFelt(message))
        .sort((a, b) => a.createdAt - b.createdAt)
        .map((message) => {
          lived.push(message)
          return lastEvent(lived)
        })
      const embodiedState = liveThrough(newEmbodiedState(Math.max(role.createdAt, since)), events, optionsFor(role))
      rt.roles.patchCharacter(roleId, { embodiedState })
      await rt.records.persistSettings()
    },

    getEmbodiedSnapshot() {
      const role = rt.roles.requireRole()
      return embodiedSnapshot(role.character.embodiedState, rt.phone.clock.now(), viewOptionsFor(role).minor)
    },

    affectionateAction(roleId, action, actor) {
      const role = rt.roles.requireRole(roleId)
      const names = { user: rt.roles.userNameFor(role), role: role.character.name.trim() || 'TA' }
      return affectionateActionEvent(action, actor, names, optionsFor(role).minor)
    },

    embodiedPromptText: (role) =>
      role.character.embodiedEnabled
        ? embodiedPrompt(role.character.embodiedState, rt.phone.clock.now(), viewOptionsFor(role))
        : '',
  }
}
