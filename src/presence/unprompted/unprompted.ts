import type { ChatMessage, Conversation, ToolContext } from '#src/agent/types'
import type { Runtime } from '#src/runtime/runtime'
import { arrivalTime } from '../arrival-rules'
import { BEGUN_BY_ROLE, type Occasion } from './occasion-rules'

/** The id under which a sender knows a text. Senders repeat themselves until they are acknowledged. */
export interface Origin {
  field: 'androidProactiveId' | 'serverPendingId' | 'offlineEventId' | 'runtimeActionId' | 'id'
  id: string
}

/** A text that a role wrote without a turn of the user. */
export interface UnpromptedText {
  roleId: string
  content: string
  /** Now when missing, or still to come. */
  at?: number
  origin?: Origin
  /** What the user has said in the chat since then the role had not read: its words go above that. */
  readUntil?: number
  /** The role's newest conversation when missing; a new one when the role has none of this id. */
  conversationId?: string
  /** It stands at `at`, the text a millisecond later. */
  occasion?: Occasion
  /** Further fields of the message. */
  fields?: Partial<ChatMessage>
}

export interface Arrival {
  message: ChatMessage
  /** False when the message of that origin was there already. */
  isNew: boolean
}

/**
 * The one way by which such texts get into the chats. Who may write, and when, is the caller's to decide. While the app
 * is open, that is the app itself (`screens/foreground/`) or a continuous runtime (`continuous/`). While it is closed,
 * it is on Android the phone's own scheduler (`android/proactive-bridge.ts`) or the companion server
 * (`android/server-push.ts`), and on the iPhone a private backend (`ios/offline-push.ts`) or the older relay
 * (`ios/push-relay.ts`), which both announce themselves through the iPhone's own push (`notices/system-push.ts`).
 */
export interface Unprompted {
  /** The role's newest conversation, or a new one. Saves nothing. */
  conversationFor(roleId: string): Conversation
  findByOrigin(origin: Origin): ChatMessage | undefined
  /** The line alone, for a text that is still to be written. Saves nothing. */
  addOccasion(place: ToolContext, occasion: Occasion, at?: number): void
  /** Adds the text unless its origin is stored. Saves nothing; fails for a role that does not exist. */
  add(text: UnpromptedText): Arrival
  /**
   * Adds the texts and saves, also when all were there: their first save may have failed. Once this has
   * resolved, and no sooner, the sender may be acknowledged.
   */
  deliver(texts: UnpromptedText[]): Promise<Arrival[]>
}

export const createUnprompted = (rt: Runtime): Unprompted => {
  const chooseConversation = (roleId: string, at: number, conversationId?: string): Conversation => {
    const found =
      conversationId === undefined
        ? rt.conversations.latestConversation(roleId)
        : rt.conversations.findConversation(conversationId)
    return found?.characterId === roleId ? found : rt.conversations.beginConversation(roleId, BEGUN_BY_ROLE, at)
  }

  /** From the user's first words since then to the end of the chat. */
  const saidSince = (conversationId: string, since: number): readonly ChatMessage[] => {
    const { messages } = rt.messages.inChat(conversationId)
    let first = messages.length
    for (let at = first - 1; at >= 0 && messages[at]!.createdAt > since; at -= 1) {
      if (messages[at]!.role === 'user' && !messages[at]!.event) first = at
    }
    return messages.slice(first)
  }

  const findByOrigin = ({ field, id }: Origin) => rt.records.db().messages.find((message) => message[field] === id)

  const addOccasion: Unprompted['addOccasion'] = ({ roleId, conversationId }, occasion, at = rt.phone.clock.now()) => {
    const place = { conversationId, characterId: roleId }
    rt.messages.append({ id: rt.newId(), ...place, role: 'user', event: true, ...occasion, createdAt: at })
  }

  const add = ({ roleId, content, origin, occasion, fields, ...text }: UnpromptedText): Arrival => {
    const stored = origin && findByOrigin(origin)
    if (stored) return { message: stored, isNew: false }

    rt.roles.requireRole(roleId)
    const came = arrivalTime(text.at, rt.phone.clock.now())
    const conversation = chooseConversation(roleId, came, text.conversationId)
    const unread = saidSince(conversation.id, text.readUntil ?? Infinity)
    const at = Math.min(came, unread[0]?.createdAt ?? came)
    if (occasion) addOccasion({ roleId, conversationId: conversation.id }, occasion, at)
    const message: ChatMessage = {
      id: rt.newId(),
      conversationId: conversation.id,
      characterId: roleId,
      role: 'assistant',
      proactive: true,
      content,
      createdAt: occasion ? at + 1 : at,
      ...(origin && { [origin.field]: origin.id }),
      ...fields,
    }
    if (unread.length) rt.messages.exchange((one) => unread.includes(one), [message, ...unread])
    else rt.messages.append(message)
    conversation.updatedAt = Math.max(conversation.updatedAt, message.createdAt)
    return { message, isNew: true }
  }

  return {
    conversationFor: (roleId) => chooseConversation(roleId, rt.phone.clock.now()),
    findByOrigin,
    addOccasion,
    add,
    async deliver(texts) {
      const arrivals = texts.map(add)
      if (arrivals.length > 0) await rt.records.persistDb()
      return arrivals
    },
  }
}
