import { numberOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { ServerError } from './server-rules'
import { type WakeSyncResult, wakeSettingsPayload, wakeStatusLine } from './wake-rules'

const PATH = '/v1/wake-settings'
const LEAVE_KEY = 'vemo-server-may-desire'

/** Tells the companion server when it may wake the user. Nothing here fails; the settings stay on the phone. */
export interface WakeSettings {
  pushWakeSettings(): Promise<WakeSyncResult>
  /**
   * Pushes them when the server may still hold a leave to speak of desire that has ended since.
   * Also with push switched off: the server is not told of that, and goes on.
   */
  withdrawDesire(): Promise<void>
  /** Of the last push. */
  serverWakeStatus(): Partial<WakeSyncResult> & { line: string }
}

const statusOf = (error: unknown) => (error as Partial<ServerError>).status

export const createWakeSettings = (rt: Runtime): WakeSettings => {
  let revision: number | undefined
  let last: WakeSyncResult | undefined
  let leave: Promise<boolean> | undefined
  let withdrawing = false

  const serverMayDesire = () => {
    leave ??= rt.phone.preferences.get(LEAVE_KEY).then(Boolean, () => true)
    return leave
  }
  const noteLeave = (given: boolean) => {
    const { preferences } = rt.phone
    leave = Promise.resolve(given)
    return logFailure('[server-wake]', () => (given ? preferences.set(LEAVE_KEY, '1') : preferences.remove(LEAVE_KEY)))
  }

  /** The server has one setting for all roles, so a single minor closes it. */
  const mayDesire = () => rt.records.settings().profiles.every(({ id }) => rt.desires.desireAllowed(id))

  const pull = async () => numberOf((await rt.companionServer.serverPushRequest(PATH)).revision)

  const put = async (expectedRevision: number): Promise<number> => {
    const desire = mayDesire()
    const settings = wakeSettingsPayload(rt.records.settings(), { timezone: rt.phone.timeZone(), desire })
    const body = { requestId: `req_wake_${rt.newId()}`, expectedRevision, settings }
    // A request may arrive although its answer does not.
    if (desire) await noteLeave(true)
    const reply = await rt.companionServer.serverPushRequest(PATH, { method: 'PUT', body })
    await noteLeave(desire)
    revision = numberOf(reply.revision, expectedRevision + 1)
    return revision
  }

  const push = async (): Promise<WakeSyncResult> => {
    let failure = '拉取唤醒设置失败：'
    try {
      revision ??= await pull()
      failure = '同步唤醒设置失败：'
      try {
        return { ok: true, revision: await put(revision) }
      } catch (error) {
        if (statusOf(error) !== 409) throw error
      }
      failure = '同步重试失败：'
      return { ok: true, revision: await put(await pull()), retried: true }
    } catch (error) {
      if (statusOf(error) === 401) return { ok: false, reason: 'unauthorized' }
      console.warn(`[server-wake] ${failure}`, error)
      return { ok: false, reason: 'offline' }
    }
  }

  return {
    async pushWakeSettings() {
      last = rt.companionServer.pushConfigured() ? await push() : { ok: false, reason: 'disabled' }
      return last
    },
    async withdrawDesire() {
      if (withdrawing || !rt.companionServer.connection()) return
      withdrawing = true
      if ((await serverMayDesire()) && !mayDesire()) last = await push()
      withdrawing = false
    },
    serverWakeStatus: () => ({ ...last, line: wakeStatusLine(last) }),
  }
}
