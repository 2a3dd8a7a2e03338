import { expect, test } from 'vitest'
import { createMessages } from '#src/runtime/records/messages'
import type { Records } from '#src/runtime/records/records'
import type { AgentDb } from '#src/runtime/types'
import { unreadByRole, unreadSummary, usageSince } from './message-count-rules'

const message = (conversationId: string, createdAt: number, rest = {}) => ({
  conversationId,
  createdAt,
  role: 'assistant',
  ...rest,
})

test('what the roles wrote since the last look counts, in own chats, groups and under own moments', () => {
  const db = {
    conversations: [
      { id: 'mine', characterId: 'a' },
      { id: 'other', characterId: 'b' },
    ],
    groupChats: [{ id: 'group' }],
    messages: [
      message('mine', 5),
      message('mine', 6),
      message('mine', 7, { role: 'user' }),
      message('other', 9),
      message('group', 9),
    ],
    moments: [
      {
        authorId: 'user',
        comments: [
          { authorId: 'a', createdAt: 4 },
          { authorId: 'a', createdAt: 8 },
          { authorId: 'user', createdAt: 9 },
        ],
      },
      { authorId: 'a', comments: [{ authorId: 'b', createdAt: 9 }] },
    ],
  } as unknown as AgentDb
  const { inChat } = createMessages({ records: { db: () => db } as Records })
  expect(unreadSummary(db, inChat, 'a', { conversations: { mine: 5 }, momentsAt: 4 })).toEqual({
    conversations: { mine: 1 },
    groups: { group: 1 },
    momentsUnread: 1,
  })
  expect(unreadSummary(db, inChat, 'a', { conversations: { mine: 5 }, allAt: 8 })).toEqual({
    conversations: {},
    groups: { group: 1 },
    momentsUnread: 0,
  })
  expect(unreadByRole(db, inChat, { conversations: { mine: 5 } })).toEqual({ a: 1, b: 1 })
})

test('usage sums the replies of the day', () => {
  const usage = { tin: 100, tout: 20, cacheRead: 130, cacheWrite: 0 }
  const messages = [message('a', 1, { usage }), message('a', 5, { usage }), message('b', 6, { usage }), message('b', 7)]
  expect(usageSince({ messages } as unknown as AgentDb, 5)).toEqual({
    rounds: 2,
    tin: 200,
    tout: 40,
    cacheRead: 260,
    cacheWrite: 0,
    uncached: 0,
    total: 240,
  })
})
