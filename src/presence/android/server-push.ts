import type { PushTap } from '#src/platform/plugins/notices/vemo-push'
import { textOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import { createSharedRun } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { SERVER_TIME_LIMIT_MS, serverPushSettings } from '../server/server-rules'
import { createPushClient } from './push-client'

export type PushToggleResult = { ok: true; active: boolean } | { ok: false; active?: false; reason: string }

/** The companion server lets the roles write, in place of the phone's own scheduler. */
export interface ServerPush {
  /** Hears new push targets and taps on pushed notifications. */
  listen(): void
  serverPushActive(): boolean
  /** Whether push is active afterwards; never fails. Without push the phone's scheduler stays in charge. */
  startServerPush(): Promise<boolean>
  /** Fetches what waits at the server, of one role or of all; never fails. */
  collect(roleId?: string): Promise<void>
  applyServerPushToggle(): Promise<PushToggleResult>
  serverPushStatus(): { enabled: boolean; active: boolean; clientId: string; registrationId: string }
}

export const createServerPush = (rt: Runtime): ServerPush => {
  const client = createPushClient(rt)
  let active = false

  const isOn = () => serverPushSettings(rt.records.settings()).enabled
  const isAvailable = () => rt.proactiveBridge.configured() && rt.phone.hasPlugin('VemoPush')
  const serverPushActive = () => {
    active &&= isOn()
    return active
  }
  const collect = (roleId?: string) =>
    logFailure('[server-push] 领取待投递消息失败：', () => client.syncPending(roleId))

  const register = async (): Promise<boolean> => {
    const login = client.login()
    try {
      const outcome = await within(rt.phone.clock, 2 * SERVER_TIME_LIMIT_MS, client.start())
      if (outcome === 'late') throw new Error('注册失败')
    } catch (error) {
      console.warn('[server-push] 注册失败，退回本地主动消息：', error)
      if (client.login() === login) return false
    }
    // The user may have switched push off meanwhile, or saved another address or token.
    return isOn() && (client.isRegistered() || register())
  }

  const starting = createSharedRun(async (): Promise<boolean> => {
    active = await register()
    if (!active) return false
    await rt.phone.plugins.VemoProactive.sync({ profiles: [] }).catch(() => {})
    void rt.wakeSettings.pushWakeSettings()
    return true
  })

  const startServerPush = async (): Promise<boolean> => {
    if (serverPushActive() && client.isRegistered()) return true
    if (!isOn() || !isAvailable()) return false
    return starting.run()
  }

  const onToken = async (clientId: string, vendorChannel?: string) => {
    await client.registerToken({ clientId, vendorChannel })
    // A start that is under way has perhaps found no target yet.
    await starting.underWay()
    await startServerPush()
  }

  const openFromPushTap = async ({ kind, characterId }: Partial<PushTap>) => {
    const roleId = textOf(characterId)
    if (!roleId) return
    const fetching = collect(roleId)
    if ((kind || 'tap') === 'tap') await rt.notifications.openChatOf(roleId, fetching)
  }

  return {
    serverPushActive,
    startServerPush,
    collect,

    listen() {
      if (!isAvailable()) return
      const { VemoPush } = rt.phone.plugins
      void logFailure('[server-push]', async () => {
        await VemoPush.addListener('pushToken', ({ token, value, vendorChannel }) => {
          const clientId = token || value
          if (clientId) void logFailure('[server-push] 注册推送目标失败：', () => onToken(clientId, vendorChannel))
        })
        await VemoPush.addListener('pushTap', openFromPushTap)
      })
    },

    async applyServerPushToggle() {
      if (isOn() && !isAvailable()) return { ok: false, reason: '推送模块未就绪，下次启动生效' }
      if (await startServerPush()) return { ok: true, active: true }
      return isOn() ? { ok: false, active: false, reason: '注册失败，已退回本地主动消息' } : { ok: true, active: false }
    },

    serverPushStatus: () => ({ enabled: isOn(), active: serverPushActive(), ...client.ids() }),
  }
}
