import { expect, test } from 'vitest'
import { createTestRuntime, type TestRuntimeOptions } from '#dev/phone/apps/test-runtime'
import type { ChatMessage } from '#src/agent/types'
import { getConversationPreview } from '../conversation-preview'
import { createMessageSearch } from './message-search'
import { searchSnippet } from './search-rules'

const open = async (options: TestRuntimeOptions, messages: (Partial<ChatMessage> & { content: string })[]) => {
  const { rt, phone } = createTestRuntime(options)
  await phone.finish(rt.startUp.ready())
  const chat = { characterName: '', characterAvatar: '', createdAt: 1, updatedAt: 1 }
  const { conversations } = rt.records.db()
  conversations.push({ ...chat, id: 'own', title: '雨天', characterId: rt.roles.activeRoleId() })
  conversations.push({ ...chat, id: 'other', title: '', characterId: 'somebody' })
  for (const [at, message] of messages.entries()) {
    rt.messages.append({
      id: `m${at}`,
      conversationId: 'own',
      characterId: '',
      role: 'user',
      createdAt: at + 1,
      ...message,
    })
  }
  const search = createMessageSearch(rt).searchMessages
  return { rt, search }
}

test('a search finds the newest of the own chats, whatever the case of their letters', async () => {
  const { search } = await open({ platform: 'web' }, [
    { content: 'Good NIGHT' },
    { content: 'good night', conversationId: 'other' },
    { content: 'good night', conversationId: 'group_1' },
    { content: 'late good night', createdAt: 99 },
    { content: 'what the model reads', eventLabel: 'Good night, moon', role: 'assistant', event: true },
    { content: 'morning' },
  ])
  const found = search('  good night ')
  expect(found.map(({ id }) => id)).toEqual(['m3', 'm4', 'm0'])
  expect(found[1]).toEqual({
    id: 'm4',
    conversationId: 'own',
    conversationTitle: '雨天',
    role: 'assistant',
    content: 'Good night, moon',
    createdAt: 5,
  })
  expect(search('good', 2).map(({ id }) => id)).toEqual(['m3', 'm4'])
  expect(search(' ')).toEqual([])
  expect(search('the model')).toEqual([])
})

test('search and preview read what the phone chat shows', async () => {
  const { rt, search } = await open({ platform: 'android' }, [
    { content: '[[express_affectionate_action:pat]]', role: 'assistant' },
    { content: '拍了拍今天的日记', journal: { date: '2025-11-12' } },
  ])
  expect(search('拍了拍').map(({ content }) => content)).toEqual(['（拍了拍你）'])
  expect(getConversationPreview(rt, 'own')).toEqual({ role: 'assistant', content: '（拍了拍你）', createdAt: 1 })
})

test('a preview tells of an event as the chat does, not as the model reads it', async () => {
  const event = { content: '（这是一条系统事件：电话接通了，你先开口。）', event: true, eventLabel: '⚡ 电话接通了' }
  const { rt } = await open({ platform: 'ios' }, [{ content: '早' }, event])
  expect(getConversationPreview(rt, 'own')).toMatchObject({ content: '电话接通了', event: true })
})

test('a preview is the last thing that can be seen', async () => {
  const { rt } = await open({ platform: 'web' }, [
    { content: '早' },
    { content: ' ', image: 'a.jpg' },
    { content: ' ' },
  ])
  expect(getConversationPreview(rt, 'own')).toEqual({ role: 'user', content: '[图片]', createdAt: 2 })
  expect(getConversationPreview(rt, 'other')).toBeNull()
})

const text = (length: number) => '一二三四五六七八九十'.repeat(length / 10)

test.each([
  ['near the start', '你好 Hello 世界', 'hello', ['你好 ', 'Hello', ' 世界']],
  ['far inside', `${text(150)}雨${text(150)}`, '雨', [`…${text(20)}`, '雨', `${text(40)}…`]],
  [
    'beside emoji, which stay whole',
    `👩‍👩‍👧${text(10)}一二三四五六七雨`,
    '雨',
    [`👩‍👩‍👧${text(10)}一二三四五六七`, '雨', ''],
  ],
])('a snippet shows the match %s', (_, content, query, pieces) => {
  expect(Object.values(searchSnippet(content, query))).toEqual(pieces)
})
