import type { ChatMessage } from '#src/agent/types'
import { deepFreeze } from '../basics/frozen-rules'
import type { Runtime } from '../runtime'
import type { ChatLog } from '../types'

type MessageTest = (message: ChatMessage) => boolean

/**
 * The only writer of `db().messages`. Messages are values: what is handed in is frozen with all it holds,
 * and every change makes a new list, so a list once fetched stays as it was. The caller saves.
 */
export interface Messages {
  /** One chat's part of the list. Asking costs nothing, however many messages there are. */
  inChat(conversationId: string): ChatLog
  append(...messages: ChatMessage[]): void
  /** Right after that message; at the end of the list when there is none of that id. */
  insertAfterMessage(conversationId: string, messageId: string, message: ChatMessage): void
  /** Puts a changed copy in the place of each message that passes the test; answers the copies. */
  update(test: MessageTest, changes: (message: ChatMessage) => Partial<ChatMessage>): ChatMessage[]
  /** Answers the messages that went. */
  remove(test: MessageTest): ChatMessage[]
  /** Removes, and appends the others in one step; answers the messages that went. */
  exchange(test: MessageTest, others: readonly ChatMessage[]): ChatMessage[]
}

const NOTHING: ChatLog = { messages: [], heard: [] }

const heardAmong = (messages: readonly ChatMessage[], before: readonly number[]): readonly number[] => {
  const added = messages.filter(({ role }) => role !== 'user').map(({ createdAt }) => createdAt)
  const heard = before.concat(added)
  // Nearly always they are in order, and most are added one by one.
  const inOrder = (at: number) => at === 0 || heard[at - 1]! <= heard[at]!
  return added.every((_, at) => inOrder(before.length + at)) ? heard : heard.sort((a, b) => a - b)
}

/** Puts each message into its chat. Logs that were handed out stay as they were. */
const addTo = (chats: Map<string, ChatLog>, messages: readonly ChatMessage[]): void => {
  const added = new Map<string, ChatMessage[]>()
  for (const message of messages) {
    const known = added.get(message.conversationId)
    if (known) known.push(message)
    else added.set(message.conversationId, [message])
  }
  for (const [id, more] of added) {
    const { messages, heard } = chats.get(id) ?? NOTHING
    chats.set(id, { messages: messages.concat(more), heard: heardAmong(more, heard) })
  }
}

export const createMessages = (rt: Pick<Runtime, 'records'>): Messages => {
  let chats = new Map<string, ChatLog>()
  /** The list that lies in `chats`. */
  let divided: readonly ChatMessage[] = []

  const list = () => rt.records.db().messages
  const setList = (messages: readonly ChatMessage[]) => Object.assign(rt.records.db(), { messages })

  const exchange: Messages['exchange'] = (test, others) => {
    const kept: ChatMessage[] = []
    const gone: ChatMessage[] = []
    for (const message of list()) (test(message) ? gone : kept).push(message)
    if (gone.length || others.length) setList(kept.concat(others.map(deepFreeze)))
    return gone
  }

  return {
    inChat(conversationId) {
      if (divided !== list()) {
        chats = new Map()
        divided = list()
        addTo(chats, divided)
      }
      return chats.get(conversationId) ?? NOTHING
    },

    append(...messages) {
      const before = list()
      const added = messages.map(deepFreeze)
      setList(before.concat(added))
      if (divided !== before) return
      addTo(chats, added)
      divided = list()
    },

    insertAfterMessage(conversationId, messageId, message) {
      const messages = list().slice()
      const before = messages.findIndex((one) => one.id === messageId && one.conversationId === conversationId)
      messages.splice(before < 0 ? messages.length : before + 1, 0, deepFreeze(message))
      setList(messages)
    },

    update(test, changes) {
      const copies: ChatMessage[] = []
      const messages = list().map((message) => {
        if (!test(message)) return message
        const copy = deepFreeze({ ...message, ...changes(message) })
        copies.push(copy)
        return copy
      })
      if (copies.length) setList(messages)
      return copies
    },

    remove: (test) => exchange(test, []),
    exchange,
  }
}
