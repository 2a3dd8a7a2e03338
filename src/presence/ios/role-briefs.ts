import type { ChatMessage } from '../../agent/types'
import { MINOR_RULE } from '../../relations/minor-rules'
import { MAX_MEMOS, normalizeHeartTraceSettings } from '../../role-phone/heart-trace-rules'
import { cutText } from '../../runtime/basics/text-rules'
import { isDormant } from '../../runtime/role/role-rules'
import type { Runtime } from '../../runtime/runtime'
import type { RoleProfile } from '../../runtime/types'

// What backend and relay must know to let a role write while the app is closed.

/** They ask the model by themselves, past the place where the app's own calls get the rule for minors. */
const persona = (rt: Runtime, { id, character }: RoleProfile, max = Infinity): string => {
  const rule = rt.roles.isWithMinor(id) ? `\n\n${MINOR_RULE}` : ''
  return cutText(character.prompt, max - rule.length) + rule
}

/** Found from the end: this runs every minute. */
const lastWords = (rt: Runtime, count: number, belongs: (message: ChatMessage) => boolean): ChatMessage[] => {
  const { messages } = rt.records.db()
  const found: ChatMessage[] = []
  for (let at = messages.length - 1; at >= 0 && found.length < count; at--) {
    const message = messages[at]!
    if (belongs(message) && !message.event && ['user', 'assistant'].includes(message.role)) found.unshift(message)
  }
  return found
}

const interval = (rt: Runtime) => {
  const { messageMinHours, messageMaxHours } = rt.records.settings().proactive
  return { minH: messageMinHours || 4, maxH: messageMaxHours || 8 }
}

const minutesEastOfUtc = (rt: Runtime): number => -new Date(rt.phone.clock.now()).getTimezoneOffset()

export const buildOfflinePushProfiles = (rt: Runtime) => {
  const { profiles, offlinePush, aiPhoneEnabled, tools } = rt.records.settings()
  return profiles
    .filter(({ provider }) => provider.apiKey && provider.model)
    .map((role) => {
      const { id, character, provider } = role
      const recent = lastWords(rt, 20, ({ characterId }) => characterId === id)
      const hasRoom = (character.phoneMemos?.length ?? 0) < MAX_MEMOS
      return {
        id,
        name: character.name,
        enabled: !isDormant(role),
        messages: character.proactiveEnabled !== false,
        calls: offlinePush?.calls === true,
        system: persona(rt, role),
        model: provider,
        traceState: character.heartTraceState ?? {},
        recent: recent.map((message) => ({
          role: message.role,
          content: message.content,
          createdAt: message.createdAt,
        })),
        ...interval(rt),
        offset: minutesEastOfUtc(rt),
        trace: {
          ...normalizeHeartTraceSettings(character.heartTraceSettings),
          enabled: aiPhoneEnabled && tools.write_phone_memo !== 'deny' && hasRoom,
        },
      }
    })
}

export type OfflinePushProfile = ReturnType<typeof buildOfflinePushProfiles>[number]

/** The relay knows one role only: the active one. */
export const buildPushRelayState = (rt: Runtime, token: string) => {
  const role = rt.roles.requireRole()
  const { type, baseUrl, apiKey, model } = role.provider
  const newest = rt.conversations.latestConversation(role.id)
  const recent = newest ? lastWords(rt, 12, ({ conversationId }) => conversationId === newest.id) : []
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
    interval: interval(rt),
    tzOffset: minutesEastOfUtc(rt),
  }
}

export type PushRelayState = ReturnType<typeof buildPushRelayState>
