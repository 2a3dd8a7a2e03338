import type { PushTarget } from '#src/platform/plugins/notices/vemo-push'
import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { randomBase36 } from '#src/runtime/ids'
import type { Runtime } from '#src/runtime/runtime'
import { serverPushSettings } from '../server/server-rules'
import { storeDelivered } from './store-delivered'

const DEVICE_ID_KEY = 'vemo-push-device-id'
const MOST_EVENTS = 100

/** What the phone and the companion server say to one another about push. Every request may fail. */
export interface PushClient {
  /** Asks the phone for its push target, and registers that. */
  start(): Promise<void>
  /** Costs no request when this target is registered under the present login. */
  registerToken(target: PushTarget): Promise<void>
  /** Server and token as the settings name them now; only for comparing. */
  login(): string
  /** The last registration was made at the server, and with the token, that the settings name now. */
  isRegistered(): boolean
  /** Fetches, stores and acknowledges what waits at the server: of one role, or of all. */
  syncPending(roleId?: string): Promise<void>
  ids(): { clientId: string; registrationId: string }
}

export const createPushClient = (rt: Runtime): PushClient => {
  let clientId = ''
  let registered: { login: string; clientId: string; registrationId: string } | undefined
  let deviceId: Promise<string> | undefined

  const login = (): string => {
    const { baseUrl, token } = serverPushSettings(rt.records.settings())
    return `${baseUrl} ${token}`
  }
  const isRegistered = () => registered?.login === login()

  const readOrMakeDeviceId = async (): Promise<string> => {
    const { preferences, random } = rt.phone
    const stored = await preferences.get(DEVICE_ID_KEY).catch(() => null)
    if (stored) return stored
    const made = `dev_${rt.newId()}${randomBase36(random).slice(-2)}`
    await preferences.set(DEVICE_ID_KEY, made).catch(() => {})
    return made
  }

  const registerToken = async (target: PushTarget) => {
    clientId = target.clientId
    if (!rt.companionServer.pushConfigured() || (isRegistered() && registered?.clientId === clientId)) return
    deviceId ??= readOrMakeDeviceId()
    const body = {
      requestId: `req_push_android_${rt.newId()}`,
      deviceId: await deviceId,
      platform: 'android',
      provider: 'getui',
      token: target.clientId,
      environment: 'production',
      vendorChannel: target.vendorChannel?.trim() || undefined,
    }
    const asked = { login: login(), clientId: target.clientId }
    const reply = await rt.companionServer.serverPushRequest('/v1/push/register', { method: 'POST', body })
    registered = { ...asked, registrationId: textOf(reply.registrationId) }
  }

  return {
    registerToken,
    login,
    isRegistered,
    ids: () => ({ clientId, registrationId: registered?.registrationId ?? '' }),

    async start() {
      if (!rt.companionServer.pushConfigured()) throw new Error('missing-credential')
      const { VemoPush } = rt.phone.plugins
      const first = await VemoPush.register()
      const second = await VemoPush.getToken().catch(() => undefined)
      const id = first?.clientId || second?.clientId || clientId
      if (!id) throw new Error('no-clientId')
      await registerToken({ clientId: id, vendorChannel: first?.vendorChannel || second?.vendorChannel })
    },

    async syncPending(roleId) {
      if (!rt.companionServer.pushConfigured()) return
      const ofRole = roleId ? `characterId=${encodeURIComponent(roleId)}&` : ''
      const { events } = await rt.companionServer.serverPushRequest(`/v1/pending?${ofRole}limit=${MOST_EVENTS}`)
      const texts = listOf(events)
        .map(recordOf)
        .map(({ id, characterId, text, at }) => ({
          origin: { field: 'serverPendingId' as const, id: textOf(id) },
          roleId: textOf(characterId),
          content: textOf(text).trim(),
          at: numberOf(at),
        }))
        .filter(({ origin }) => origin.id)
      if (texts.length === 0) return
      await storeDelivered(rt, texts)
      const ids = [...new Set(texts.map(({ origin }) => origin.id))].slice(0, MOST_EVENTS)
      const body = { requestId: `req_ack_${rt.newId()}`, ids }
      await rt.companionServer.serverPushRequest('/v1/ack', { method: 'POST', body })
    },
  }
}
