import type { PushRelayState } from '#src/presence/ios/role-briefs'
import { askForUnpromptedText } from '../model/play/people/unprompted-text'
import { need, type PracticeService, refusal, startPracticeService } from '../practice-service'
import type { ApplePush } from './backend'

export const RELAY_ADDRESS = 'https://relay.test'

interface Mailbox {
  state?: PushRelayState
  messages: { text: string; at?: number }[]
}

export interface PracticeRelay extends PracticeService {
  /** Of the phone with this push token; one is made, as by a registration, when there is none. */
  mailbox(token: string): Mailbox
}

/** The iPhone's older relay: it knows one role for each phone, and forgets what it hands out. */
export const startPushRelay = async (): Promise<PracticeRelay> => {
  const mailboxes = new Map<string, Mailbox>()
  const mailbox = (token: string): Mailbox => {
    need(typeof token === 'string' && token, 'token')
    if (!mailboxes.has(token)) mailboxes.set(token, { messages: [] })
    return mailboxes.get(token)!
  }
  const registered = (token: string): Mailbox => {
    if (!mailboxes.has(token)) throw refusal(404, 'NOT_FOUND', '这台手机还没有注册')
    return mailbox(token)
  }

  const service = await startPracticeService({
    address: RELAY_ADDRESS,
    wordRefusal: (message) => ({ error: message }),
    identify: () => undefined,
    routes: {},
    openRoutes: {
      'POST /register': ({ body }) => ({ ok: Boolean(mailbox(body.token)) }),
      'POST /state': ({ body }) => {
        need(body.system.length <= 6000 && body.recent.length <= 12, '角色状态')
        need(['anthropic', 'openai-compatible'].includes(body.model.type), 'model.type')
        registered(body.token).state = body
        return { ok: true }
      },
      'POST /pending': ({ body: { token, clear } }) => {
        const { messages } = registered(token)
        return { messages: clear === true ? messages.splice(0) : messages }
      },

      /** In place of the relay's own timing and of Apple: the role writes now, and this is its notification. */
      'POST /practice/wake': async ({ body: { token, text: given } }): Promise<{ pushes: ApplePush[] }> => {
        const { state, messages } = registered(token)
        if (!state) throw refusal(409, 'NO_ROLE', '还没有同步角色')
        const { model: provider, system, recent: history, characterId, characterName } = state
        const text = given ?? (await askForUnpromptedText(fetch, { provider, system, history }))
        messages.push({ text, at: Date.now() })
        return { pushes: [{ title: characterName, body: text, data: { characterId } }] }
      },
    },
  })
  return { ...service, mailbox }
}
