import { bareAddress } from '#src/runtime/basics/text-rules'
import { hexOf } from '#src/runtime/basics/uuid-rules'
import { isRecord, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { inTime, sendJson, UNREADABLE_ANSWER } from '../server/json-request'
import { isHttps } from '../server/server-rules'
import type { OfflinePushSettings } from '../types'
import { BACKEND_TIME_LIMIT_MS, CREDENTIAL_VERSION, isPaired, readEvents } from './backend-rules'
import { buildOfflinePushProfiles } from './role-briefs'
import { storeEvents } from './store-events'

type Reply = Record<string, unknown>

/**
 * The backend that a user runs so that roles can write, call and keep memos while the iPhone's app is closed.
 * Everything waits for the records; `activate`, `sync`, `drain` and `disable` run one at a time.
 */
export interface OfflinePushClient {
  /** Paired and switched on, on an iPhone. */
  configured(): boolean
  request(path: string, body?: object, config?: OfflinePushSettings): Promise<Reply>
  /** Pairs through a one-time code. The backend stays switched off. */
  activate(endpoint: string, code: string): Promise<{ ok: true }>
  /** Tells the backend of the roles and of how to reach this phone. */
  sync(): Promise<Reply>
  /** Stores what waits there; answers how much of it is new. */
  drain(): Promise<{ drained: number }>
  disable(): Promise<{ ok: true }>
}

export const createOfflinePushClient = (rt: Runtime): OfflinePushClient => {
  const { platform, plugins, clock, page } = rt.phone
  const queue = createQueue()
  const inTurn = <Result>(task: () => Promise<Result>) => queue('work', () => rt.startUp.ready().then(task))

  const stored = (): OfflinePushSettings => rt.records.settings().offlinePush ?? {}
  const store = (changes: OfflinePushSettings) => {
    rt.records.settings().offlinePush = { ...stored(), ...changes }
    return rt.records.persistSettings()
  }
  const configured = () => platform === 'ios' && stored().enabled === true && isPaired(stored())
  const newKey = () => hexOf(rt.phone.randomBytes(32))

  const post = async (
    { endpoint = '', accessKey }: OfflinePushSettings,
    path: string,
    body: object,
  ): Promise<Reply> => {
    if (!isHttps(endpoint)) throw new Error('后台服务地址必须使用 HTTPS')
    const sent = sendJson(rt, bareAddress(endpoint) + path, { method: 'POST', token: accessKey, body })
    const { ok, status, answer } = await inTime(clock, sent, BACKEND_TIME_LIMIT_MS)
    if (!ok) {
      throw Object.assign(new Error(shortText(recordOf(answer).error, 200) || `后台服务返回 ${status}`), { status })
    }
    if (!isRecord(answer)) throw new Error(UNREADABLE_ANSWER)
    return answer
  }

  const pairing = (accessKey: string, reply: Reply): OfflinePushSettings => {
    const installId = textOf(reply.installId)
    if (!installId) throw new Error(UNREADABLE_ANSWER)
    return { accessKey, installId, credentialVersion: CREDENTIAL_VERSION, migrationKey: undefined }
  }

  /** The new key is saved before it is told: after a lost reply the same one is told again. */
  const migrate = async (old: OfflinePushSettings): Promise<OfflinePushSettings> => {
    const requireUnchanged = (...fields: ('endpoint' | 'installId')[]) => {
      if (fields.some((field) => stored()[field] !== old[field])) throw new Error('配置已变更，请重新连接')
    }
    requireUnchanged('endpoint')
    if (stored().credentialVersion === CREDENTIAL_VERSION) return stored()
    const migrationKey = stored().migrationKey || newKey()
    await store({ migrationKey })
    const reply = await post(old, '/migrate', { installId: old.installId, credential: migrationKey })
    requireUnchanged('endpoint', 'installId')
    await store(pairing(migrationKey, reply))
    return stored()
  }

  const request: OfflinePushClient['request'] = async (path, body, config) => {
    if (!rt.startUp.isReady()) await rt.startUp.ready()
    const given = config ?? stored()
    if (!isPaired(given)) throw new Error('后台服务尚未配置')
    const isCurrent = given.credentialVersion === CREDENTIAL_VERSION
    const backend = isCurrent ? given : await queue('migration', () => migrate(given))
    return post(backend, path, { ...body, installId: backend.installId })
  }

  const getPushRegistration = async () => {
    const { pushToken } = rt.records.settings()
    if (!rt.phone.hasPlugin('VemoCall'))
      return { token: pushToken, voipToken: stored().voipToken, environment: 'sandbox' }
    const state = await plugins.VemoCall.getState()
    return { token: state.pushToken || pushToken, voipToken: state.token, environment: state.environment }
  }

  return {
    configured,
    request,

    activate: (address, code) =>
      inTurn(async () => {
        if (stored().enabled) throw new Error('请先停用当前后台再更换激活')
        const endpoint = bareAddress(address)
        // The same credential again after a lost reply, but never one that another server has seen.
        const credential = (stored().pendingEndpoint === endpoint && stored().pendingCredential) || newKey()
        await store({ pendingCredential: credential, pendingEndpoint: endpoint })
        const reply = await post({ endpoint }, '/activate', { code: code.trim(), credential })
        const nothingPending = { pendingCredential: undefined, pendingEndpoint: undefined }
        await store({ endpoint, ...pairing(credential, reply), enabled: false, ...nothingPending })
        return { ok: true }
      }),

    sync: () =>
      inTurn(async () => {
        if (!configured()) return { ok: false, reason: '未启用后台服务' }
        const registration = await getPushRegistration()
        if (registration.environment !== 'sandbox' && registration.environment !== 'production') {
          throw new Error('无法确认推送环境，请重新安装有效签名的版本')
        }
        return request('/sync', { ...registration, profiles: buildOfflinePushProfiles(rt), foreground: !page.hidden() })
      }),

    drain: () =>
      inTurn(async () => {
        if (!configured()) return { drained: 0 }
        const { events } = await request('/pending')
        const { ids, drained } = await storeEvents(rt, readEvents(events, clock.now()))
        if (ids.length > 0) await request('/ack', { ids })
        return { drained }
      }),

    disable: () =>
      inTurn(async () => {
        await request('/disable').catch((error) => {
          // A backend that has forgotten this phone could otherwise never be left, nor paired anew.
          if (error.status !== 401) throw error
        })
        await store({ enabled: false })
        return { ok: true }
      }),
  }
}
