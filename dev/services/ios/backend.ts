/*
 * Plays the private push backend of an iPhone, with its installs and undelivered pushes in memory.
 * A phone activates with a code, then syncs its push token and role profiles; those profiles
 * decide what may be produced later. Each produced event waits in the install's pending list until
 * the phone acknowledges it, and usually queues a push beside it. Practice routes take the place
 * of outside timing and delivery: they wake a role, end a call or hand over the queued pushes, and
 * they find a phone by its push token instead of its key.
 */
import { randomUUID } from 'node:crypto'
import type { OfflinePushEvent } from '#src/presence/ios/backend-rules'
import type { OfflinePushProfile } from '#src/presence/ios/role-briefs'
import { askForUnpromptedText } from '../model/play/people/unprompted-text'
import { memo } from '../model/play/private-life'
import { need, type PracticeService, refusal, type ServiceRoutes, startPracticeService } from '../practice-service'

export const BACKEND_ADDRESS = 'https://backend.test'

/** What Apple would bring to the phone. */
export interface ApplePush {
  title: string
  body: string
  /** With a call's id it rings on the phone's own call screen. */
  data: { characterId: string; callId?: string }
}

export interface Install {
  id: string
  key: string
  /** Before a migration; it is good for nothing but repeating that. */
  formerKey?: string
  code?: string
  /** The body of the last sync; none while the backend is disabled. */
  synced?: { token: string; voipToken?: string; foreground: boolean; profiles: OfflinePushProfile[] }
  /**
   * Events stay here, and are returned by each poll, until their ids are acknowledged.
   */
  pending: Partial<OfflinePushEvent>[]
}

export interface PracticeBackend extends PracticeService {
  /** A phone that was paired earlier. */
  pair(key: string): Install
}

const isKey = (key: unknown) => typeof key === 'string' && /^[0-9a-f]{64}$/.test(key)

/** The iPhone's private backend. Each code from "practice-1" on pairs one phone. */
export const startPushBackend = async ({ testDelayMs = 15_000 } = {}): Promise<PracticeBackend> => {
  let installs: Install[] = []
  // Each push carries the token that was current when it was made, so a later sync with another
  // token does not move it.
  let pushes: (ApplePush & { token: string })[] = []

  const pair = (key: string, code?: string): Install => {
    const install = { id: randomUUID(), key, code, pending: [] }
    installs.push(install)
    return install
  }

  // Refuses alike when nothing is synced, when the role is not among the profiles and when it is
  // switched off, so callers get a usable profile or an exception.
  const profileOf = ({ synced }: Install, roleId: string) => {
    const profile = synced?.profiles.find(({ id }) => id === roleId)
    if (!profile?.enabled) throw refusal(409, 'NO_ROLE', '这个角色还没有同步，或正在休眠')
    return profile
  }

  const produce = (install: Install, { id, name }: OfflinePushProfile, event: Partial<OfflinePushEvent>) => {
    // The event is spread last, so its fields win over the defaults.
    const made = { id: randomUUID(), characterId: id, at: Date.now(), ...event }
    install.pending.push(made)
    // The push carries the id of the pending event, which is how a later report about the call
    // finds it again.
    const data = { characterId: id, ...(event.kind === 'call' && { callId: made.id }) }
    // A heart trace is for the user to find.
    if (install.synced && event.kind !== 'trace')
      pushes.push({ token: install.synced.token, title: name, body: event.text ?? '', data })
  }

  /** The day's heart trace, once the user has said a word. */
  const writeTrace = (install: Install, profile: OfflinePushProfile) => {
    const { id, enabled, trace, traceState, recent, offset } = profile
    // Shifting the clock by the offset in minutes makes the UTC text read as local time. With an
    // offset of 480, 17:30 UTC gives the next day and a time of 01:30:00.000Z.
    const [today, time = ''] = new Date(Date.now() + offset * 60_000).toISOString().split('T')
    const triggerKey = `daily:${today}`
    // Two places must be checked: an unacknowledged trace is still pending, while an acknowledged
    // one has left the list and is known only from the state the phone syncs.
    const isWritten =
      traceState.dailyDay === today ||
      install.pending.some((event) => event.characterId === id && event.triggerKey === triggerKey)
    // The times are compared as text, which works for zero-padded hours: 08:30 sorts before
    // 08:30:00.000Z, so the trace is due from the start of that minute.
    const mayWrite = enabled && trace.enabled && trace.daily && trace.time <= time
    if (isWritten || !mayWrite || !recent.some(({ role }) => role === 'user')) return
    const { title, content: text } = memo(recent.length)
    produce(install, profile, { kind: 'trace', title, text, triggerKey })
  }

  const callFrom = ({ synced }: Install, profile: OfflinePushProfile) => {
    // A call needs both the role's permission and a VoIP token from the last sync.
    if (!profile.calls || !synced?.voipToken) throw refusal(403, 'NO_CALLS', '还没有允许来电')
    return { kind: 'call', callState: 'incoming' }
  }

  const pendingCall = (install: Install | undefined, id: string) =>
    install?.pending.find((event) => event.id === id && event.kind === 'call')

  const installOf = (token: string) => installs.find(({ synced }) => synced?.token === token)

  const routes: ServiceRoutes<Install> = {
    'POST /sync': ({ caller, body }) => {
      need(body.token && ['sandbox', 'production'].includes(body.environment), '推送目标')
      need(typeof body.foreground === 'boolean', 'foreground')
      const isProfile = ({ id, model, recent }: OfflinePushProfile) => id && model.apiKey && recent.length <= 20
      need(Array.isArray(body.profiles) && body.profiles.every(isProfile), 'profiles')
      // The new sync replaces the old one whole, and must be stored before any event is produced,
      // since pushes take their token from it.
      caller.synced = body
      // Simulated phones share one token; it belongs to whoever named it last.
      installs = [caller, ...installs.filter((other) => other !== caller)]
      // Syncing is the only trigger for traces. Repeated syncs on one day add no second trace for
      // a role while the first is still pending.
      for (const profile of caller.synced!.profiles) writeTrace(caller, profile)
      return { ok: true }
    },
    'POST /pending': ({ caller }) => ({ events: caller.pending }),
    'POST /ack': ({ caller, body: { ids } }) => {
      need(Array.isArray(ids), 'ids')
      caller.pending = caller.pending.filter(({ id }) => !ids.includes(id))
      return { ok: true }
    },
    'POST /disable': ({ caller }) => {
      // The pairing and the pending events survive. Without a sync, role lookups are refused and
      // produced events queue no push.
      caller.synced = undefined
      return { ok: true }
    },
    'POST /test': ({ caller, body: { kind, characterId } }) => {
      need(kind === 'message' || kind === 'call', 'kind')
      const profile = profileOf(caller, characterId)
      // Permission for a call is checked here, before the delay, so a refusal reaches the caller
      // as the answer to this request.
      const event = kind === 'call' ? callFrom(caller, profile) : { kind, text: '收到这条，就说明我找得到你了。' }
      // The timer is unreferenced so that a waiting test does not keep the process alive.
      setTimeout(() => produce(caller, profile, event), testDelayMs).unref()
      return { ok: true }
    },
    'POST /call': ({ caller, body: { id, action, answered, connected } }) => {
      // Ids are made in lower case and matched exactly, so an id in capitals is refused here
      // instead of silently finding no call.
      need(typeof id === 'string' && id === id.toLowerCase(), 'id')
      need(['connected', 'answered', 'ended', 'declined', 'missed', 'failed'].includes(action), 'action')
      // A report about a call that is no longer pending lands on a throwaway object and is still
      // answered with ok.
      const call = pendingCall(caller, id) ?? {}
      call.callState = action
      // Only the first report sets the time; repeats leave it as it was.
      if (answered) call.answeredAt ??= Date.now()
      if (connected) call.connectedAt ??= Date.now()
      return { ok: true }
    },
  }

  const service = await startPracticeService<{ install: Install; key: string }>({
    address: BACKEND_ADDRESS,
    wordRefusal: (message) => ({ error: message }),
    identify: (key) => {
      // A former key still finds its install, so the key that was used is passed along for the
      // routes to judge.
      const install = installs.find((one) => one.key === key || one.formerKey === key)
      return install && { install, key }
    },
    routes: {
      ...Object.fromEntries(
        Object.entries(routes).map(([route, run]) => [
          route,
          (request) => {
            const { install, key } = request.caller
            // These routes take only the current key, together with the matching install id; a
            // former key is refused.
            if (key !== install.key || request.body.installId !== install.id) throw refusal(401, 'UNKNOWN', '令牌无效')
            return run({ ...request, caller: install })
          },
        ]),
      ),
      'POST /migrate': ({ caller: { install, key }, body: { installId, credential } }) => {
        need(installId === install.id && isKey(credential), '迁移请求')
        // Lets a phone repeat a migration whose answer it lost. After a move from A to B, key A
        // may ask for B again and changes nothing, but A asking for C is refused.
        if (key === install.formerKey && credential !== install.key) throw refusal(401, 'UNKNOWN', '令牌无效')
        Object.assign(install, { key: credential, formerKey: key })
        return { installId }
      },
    },
    openRoutes: {
      'POST /activate': ({ body: { code, credential } }) => {
        need(isKey(credential), 'credential')
        // Activation can be repeated with the same code and credential and returns the same
        // install. Another credential for a used code is refused, as is the old one after a
        // migration.
        const used = installs.find((install) => install.code === code)
        if (!/^practice-\d+$/.test(code) || (used && used.key !== credential)) {
          throw refusal(403, 'BAD_CODE', '激活码无效或已经用过')
        }
        return { installId: (used ?? pair(credential, code)).id }
      },

      /** In place of the backend's own timing: the role calls now, or writes, with its own model unless it is given words. */
      'POST /practice/wake': async ({ body: { token, characterId, text, kind } }) => {
        const install = installOf(token)
        if (!install) throw refusal(404, 'NOT_FOUND', '这台手机还没有启用私人后台')
        const profile = profileOf(install, characterId)
        if (kind === 'call') {
          produce(install, profile, callFrom(install, profile))
          return { ok: true }
        }
        // Applies to written messages only; permission to call was already checked on the branch
        // above.
        if (!profile.messages) throw refusal(403, 'FORBIDDEN', '这个角色不会主动发消息')
        const { model: provider, system, recent } = profile
        const history = recent.map(({ role, content }) => ({ role, content }))
        produce(install, profile, {
          kind: 'message',
          text: text ?? (await askForUnpromptedText(fetch, { provider, system, history })),
        })
        return { ok: true }
      },

      /** The phone's native half tells how a call has ended. */
      'POST /practice/call-over': ({ body: { token, id, state } }) => {
        // An unknown token or an event that is not a pending call is passed over without an error.
        const call = pendingCall(installOf(token), id)
        if (call) call.callState = state
        return { ok: true }
      },

      /** In place of Apple: the phone asks for its pushes. */
      'POST /practice/pushes': ({ body: { token } }) => {
        // Pushes are handed out once: those returned here leave the queue, and those for other
        // tokens stay.
        const due = pushes.filter((push) => push.token === token)
        pushes = pushes.filter((push) => push.token !== token)
        return { pushes: due }
      },
    },
  })
  return { ...service, pair }
}
