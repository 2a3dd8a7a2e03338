/*
 * Keeps one mailbox for each account, with messages waiting to be fetched and the wake settings.
 * Registering ties a push token to the caller's mailbox; a later wake names that token, puts a
 * message into the mailbox and answers with the notification. The phone then fetches what is
 * pending and acknowledges it by id. Fetching removes nothing, so a message comes again until it
 * is acknowledged.
 */
import { need, type ServiceRoutes } from '../practice-service'
import { type Account, type Routes, refusal } from './routes'

interface Mailbox {
  pending: { id: string; characterId: string; text: string; at: number }[]
  wake: { revision: number; settings: { dailyLimit: number; show_message_preview: boolean } | null }
}

const LINES = ['刚才路过一家花店，想起你说过的那种花。', '今天过得怎么样？我留了点时间给你。', '没什么事，就是想你了。']

/** Push targets, the messages that wait to be fetched, and the wake settings. */
export const createPushRoutes = (): { routes: Routes; openRoutes: ServiceRoutes<undefined> } => {
  const mailboxes = new Map<Account, Mailbox>()
  /** By the push client id; a phone belongs to whoever registered it last. */
  const targets = new Map<string, Mailbox>()
  const requestIds = new Set<string>()
  let written = 0

  const mailboxOf = (account: Account): Mailbox => {
    if (!mailboxes.has(account)) mailboxes.set(account, { pending: [], wake: { revision: 0, settings: null } })
    return mailboxes.get(account)!
  }
  const useRequestId = (id: unknown) => {
    // Ids are kept in one set for registering, acknowledging and saving settings, so an id used
    // for one of them cannot serve for another.
    need(typeof id === 'string' && id && !requestIds.has(id), 'requestId')
    requestIds.add(id as string)
  }

  return {
    routes: {
      'POST /v1/push/register': ({ caller, body }) => {
        useRequestId(body.requestId)
        need(body.platform === 'android' && body.provider === 'getui' && body.token && body.deviceId, '推送目标')
        // The token stored here is what a wake later sends as `clientId`.
        targets.set(body.token, mailboxOf(caller))
        return { registrationId: `reg_${caller.id}_${body.deviceId}` }
      },

      'GET /v1/pending': ({ caller, query }) => {
        // A missing limit becomes 0 and a word becomes NaN, so both fail the range check.
        const limit = Number(query.get('limit'))
        need(limit >= 1 && limit <= 100, 'limit')
        const roleId = query.get('characterId')
        const events = mailboxOf(caller).pending.filter(({ characterId }) => !roleId || characterId === roleId)
        return { events: events.slice(0, limit) }
      },

      'POST /v1/ack': ({ caller, body: { requestId, ids } }) => {
        useRequestId(requestId)
        need(Array.isArray(ids) && ids.length <= 100, 'ids')
        const mailbox = mailboxOf(caller)
        // Only the named ids go; messages that arrived since the fetch stay, and unknown ids
        // change nothing.
        mailbox.pending = mailbox.pending.filter(({ id }) => !ids.includes(id))
        return { ok: true }
      },

      'GET /v1/wake-settings': ({ caller }) => mailboxOf(caller).wake,

      'PUT /v1/wake-settings': ({ caller, body: { requestId, expectedRevision, settings } }) => {
        useRequestId(requestId)
        need(
          Number.isInteger(settings?.dailyLimit) && settings.dailyLimit >= 0 && settings.dailyLimit <= 20,
          'dailyLimit',
        )
        const mailbox = mailboxOf(caller)
        const currentRevision = mailbox.wake.revision
        // The first save must expect revision 0. The refusal carries the current revision, so that
        // the client can catch up and try again.
        if (expectedRevision !== currentRevision) throw refusal(409, 'CONFLICT', '设置已经更新', { currentRevision })
        mailbox.wake = { revision: currentRevision + 1, settings }
        return { revision: mailbox.wake.revision }
      },
    },

    openRoutes: {
      /** In place of the server's own timing and the push channel: a role writes now, and this is its notification. */
      'POST /practice/wake': ({ body: { clientId, characterId, text = LINES[written % LINES.length] } }) => {
        // Without a text of its own, a wake takes the next of the three lines: counts 0, 1 and 2
        // use each once, and 3 begins again.
        const mailbox = targets.get(clientId)
        if (!mailbox) throw refusal(404, 'NOT_FOUND', '这台手机还没有注册推送')
        const { settings } = mailbox.wake
        // An account that has saved no settings yet may still be woken.
        if (settings?.dailyLimit === 0) throw refusal(403, 'FORBIDDEN', '唤醒次数是 0')
        written += 1
        // The counter keeps two wakes within the same millisecond apart.
        const id = `pending_${Date.now().toString(36)}_${written}`
        mailbox.pending.push({ id, characterId, text, at: Date.now() })
        return { pendingId: id, body: settings?.show_message_preview ? text : 'TA 在找你' }
      },
    },
  }
}
