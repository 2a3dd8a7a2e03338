import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { MAX_MEMOS, mayWriteMemos, normalizeHeartTraceSettings } from '#src/role-phone/traces/heart-trace-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { isDormant } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { hoursBetweenMessages, lastWords } from '../briefing-rules'
import { mayReachUser } from '../unprompted/proactive-rules'

// What backend and relay must know to let a role write while the app is closed.

/** They ask the model by themselves, past the place where the app's own calls get the rule for minors. */
const persona = (rt: Runtime, role: RoleProfile, max = Infinity): string => {
  const rule = rt.roles.isWithMinor(role.id) ? `\n\n${MINOR_RULE}` : ''
  return cutText(rt.roles.withUserName(role).character.prompt, max - rule.length) + rule
}

const minutesEastOfUtc = (rt: Runtime): number => -new Date(rt.phone.clock.now()).getTimezoneOffset()

export const buildOfflinePushProfiles = (rt: Runtime) => {
  const { profiles, offlinePush, proactive } = rt.records.settings()
  const roleIds = profiles.map(({ id }) => id)
  const words = lastWords(rt.records.db().messages, 20, roleIds, ({ characterId }) => characterId)
  return profiles
    .filter(({ provider }) => provider.apiKey && provider.model)
    .map((role) => {
      const { id, character, provider } = role
      const recent = words.get(id) ?? []
      const hasRoom = (character.phoneMemos?.length ?? 0) < MAX_MEMOS
      return {
        id,
        name: character.name,
        enabled: !isDormant(role),
        messages: mayReachUser(role) && character.proactiveEnabled !== false,
        calls: mayReachUser(role) && offlinePush?.calls === true,
        system: persona(rt, role),
        model: provider,
        traceState: character.heartTraceState ?? {},
        recent: recent.map((message) => ({
          role: message.role,
          content: message.content,
          createdAt: message.createdAt,
        })),
        ...hoursBetweenMessages(proactive),
        offset: minutesEastOfUtc(rt),
        trace: {
          ...normalizeHeartTraceSettings(character.heartTraceSettings),
          enabled: mayWriteMemos(rt.records.settings()) && hasRoom && rt.heartTraces.backendMayWrite(id),
        },
      }
    })
}

export type OfflinePushProfile = ReturnType<typeof buildOfflinePushProfiles>[number]

/** The relay knows one role only: the active one. */
export const buildPushRelayState = (rt: Runtime, token: string) => {
  const role = rt.roles.requireRole()
  const { type, baseUrl, apiKey, model } = role.provider
  const newest = rt.conversations.latestConversation(role.id)?.id ?? ''
  const recent =
    lastWords(rt.records.db().messages, 12, [newest], ({ conversationId }) => conversationId).get(newest) ?? []
  return {
    token,
    characterId: role.id,
    characterName: role.character.name,
    system: persona(rt, role, 6000),
    recent: recent
      .map((message) => ({ role: message.role, content: cutText(message.content, 300) }))
      .filter(({ content }) => content),
    model: {
      type: type === 'anthropic' ? 'anthropic' : 'openai-compatible',
      baseUrl,
      apiKey,
      model,
    },
    interval: hoursBetweenMessages(rt.records.settings().proactive),
    tzOffset: minutesEastOfUtc(rt),
  }
}

export type PushRelayState = ReturnType<typeof buildPushRelayState>
