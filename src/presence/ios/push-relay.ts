import { bareAddress } from '#src/runtime/basics/text-rules'
import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { arrivedWords, conversationsOf, MESSAGES_ARRIVED } from '../arrival-rules'
import { inTime, sendJson, UNREADABLE_ANSWER } from '../server/json-request'
import { isHttps } from '../server/server-rules'
import { mayReachUser } from '../unprompted/proactive-rules'
import type { UnpromptedText } from '../unprompted/unprompted'
import { buildPushRelayState } from './role-briefs'

/** Earlier versions of the app noted here what the relay had forgotten, and they could not save. */
const UNSAVED_KEY = 'vemo-relay-unsaved'

export interface Drained {
  drained: number
  conversationId?: string
  reason?: string
}

/** The iPhone's unprompted messages: from the private backend when that is on, else from the older relay. */
export interface PushRelay {
  proactivePushConfigured(): boolean
  registerPushToken(token: string): Promise<void>
  /** These two fail only with the backend; the relay's failures come as a `reason`. */
  syncProactivePushState(): Promise<{ ok?: unknown; reason?: unknown }>
  drainProactivePushMessages(): Promise<Drained>
}

export const createPushRelay = (rt: Runtime): PushRelay => {
  const { platform, clock, preferences } = rt.phone
  const onIos = platform === 'ios'
  const address = () => bareAddress(rt.records.settings().pushEndpoint)
  const pushToken = () => rt.records.settings().pushToken?.trim() ?? ''

  /** An open line would show the model's key and the chat, and let anybody on it write in the role's name. */
  const post = async (path: string, body: object): Promise<unknown> => {
    if (!isHttps(address())) throw new Error('推送服务端地址必须使用 HTTPS')
    const { ok, status, answer } = await sendJson(rt, address() + path, { method: 'POST', body })
    if (!ok) throw new Error(`服务端返回 ${status}`)
    return answer
  }

  const reasonOf = (tag: string, { message }: Error): string => {
    console.warn(tag, message)
    return message
  }

  const deliver = async (texts: UnpromptedText[]) => {
    const arrivals = await rt.unprompted.deliver(texts)
    if (arrivals.length > 0) rt.phone.events.emit(MESSAGES_ARRIVED, { conversationIds: conversationsOf(arrivals) })
  }

  const takeUnsaved = async () => {
    const unsaved: (UnpromptedText & { id: string })[] = JSON.parse((await preferences.get(UNSAVED_KEY)) ?? '[]')
    if (unsaved.length === 0) return
    const texts = unsaved.filter(({ roleId }) => rt.roles.findRole(roleId))
    await deliver(texts.map(({ id, ...text }) => ({ ...text, origin: { field: 'id', id } })))
    await preferences.remove(UNSAVED_KEY)
  }

  /** The relay forgets what it hands out, so this runs to its end also when nobody waits for it any more. */
  const collect = async (askedFor: string): Promise<Drained> => {
    const answer = await post('/pending', { token: pushToken(), clear: true })
    if (answer === undefined) throw new Error(UNREADABLE_ANSWER)
    const roleId = rt.roles.findRole(askedFor) ? askedFor : rt.roles.activeRoleId()
    const texts = listOf(recordOf(answer).messages)
      .map(recordOf)
      .map(({ text, at }) => ({
        roleId,
        content: arrivedWords(textOf(text), rt.roles.profileName(roleId)),
        at: numberOf(at),
      }))
      // It lets a blocked role write, too. What stayed there would be the next role's.
      .filter(({ content }) => content && mayReachUser(rt.roles.findRole(roleId)))
    await deliver(texts)
    return { drained: texts.length, conversationId: rt.conversations.latestConversation(roleId)?.id ?? '' }
  }

  return {
    proactivePushConfigured: () => onIos && (rt.offlinePush.configured() || (isHttps(address()) && pushToken() !== '')),

    async registerPushToken(token) {
      if (rt.offlinePush.configured()) return void (await rt.offlinePush.sync())
      if (!address()) return console.info('[push] 未配置推送服务端地址（settings.pushEndpoint），token 暂存本机')
      const { id, character } = rt.roles.requireRole()
      await inTime(clock, post('/register', { token, characterId: id, characterName: character.name }))
    },

    async syncProactivePushState() {
      if (!onIos) return { ok: false, reason: '仅 iOS 走服务端推送' }
      await rt.startUp.ready()
      if (rt.offlinePush.configured()) return rt.offlinePush.sync()
      if (!address()) return { ok: false, reason: '未配置推送服务端地址' }
      if (!pushToken()) return { ok: false, reason: '还没有 device token，先注册推送' }
      return inTime(clock, post('/state', buildPushRelayState(rt, pushToken()))).then(
        () => ({ ok: true }),
        (error) => ({ ok: false, reason: reasonOf('[push-state-sync]', error) }),
      )
    },

    async drainProactivePushMessages() {
      if (!onIos) return { drained: 0, reason: '仅 iOS' }
      await rt.startUp.ready()
      if (address()) await logFailure('[push-drain]', takeUnsaved)
      if (rt.offlinePush.configured()) return rt.offlinePush.drain()
      if (!address() || !pushToken()) return { drained: 0 }
      const roleId = rt.roles.activeRoleId()
      if (rt.roles.isRoleDormant(roleId)) return { drained: 0, reason: 'dormant' }
      return inTime(clock, collect(roleId)).catch((error) => ({ drained: 0, reason: reasonOf('[push-drain]', error) }))
    },
  }
}
