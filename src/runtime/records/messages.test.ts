import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { ChatMessage } from '#src/agent/types'
import { DB_STORE_KEY } from './records'

const said = (id: string): ChatMessage => ({
  id,
  conversationId: 'c',
  characterId: 'lin',
  role: 'assistant',
  content: '',
  createdAt: 1,
  voiceMessages: [{ audioDataUrl: '', transcript: '晚安', chineseTranslation: '', duration: 1 }],
})

test('messages are frozen throughout once saved, and a change leaves the old list and its messages alone', async () => {
  const { rt, phone } = createTestRuntime({ stored: { [DB_STORE_KEY]: { messages: ['a', 'b', 'c'].map(said) } } })
  await phone.finish(rt.startUp.ready())
  const before = rt.records.db().messages
  rt.messages.append(said('d'))
  rt.messages.insertAfterMessage('c', 'a', said('a2'))
  rt.messages.update(
    ({ id }) => id === 'b',
    () => ({ content: '改过' }),
  )
  expect(rt.messages.exchange(({ id }) => id === 'c', [said('e')])).toEqual([said('c')])
  await phone.finish(rt.records.persistDb())

  const after = rt.records.db().messages
  expect(after.map(({ id, content }) => id + content)).toEqual(['a', 'a2', 'b改过', 'd', 'e'])
  expect(before).toEqual(['a', 'b', 'c'].map(said))
  expect(after[0]).toBe(before[0])
  for (const message of after) expect(() => Object.assign(message.voiceMessages![0]!, { duration: 2 })).toThrow()
})

test('a chat is its part of the list after every change, and stays as it was once fetched', () => {
  const { rt } = createTestRuntime()
  const [a, b] = [said('a'), { ...said('b'), conversationId: 'other' }]
  const changes = [
    () => rt.messages.append(a, b),
    () => rt.messages.append({ ...said('c'), createdAt: 9 }, { ...said('d'), role: 'user', createdAt: 10 }),
    () => rt.messages.insertAfterMessage('c', 'a', said('a2')),
    () => rt.messages.append(said('e')),
    () =>
      rt.messages.update(
        ({ id }) => id === 'a',
        () => ({ content: '改过' }),
      ),
    () => rt.messages.remove(({ id }) => id === 'c'),
    () => rt.messages.exchange(({ id }) => id === 'e', [said('f')]),
  ]
  const seen = changes.map((change) => {
    change()
    const { messages, heard } = rt.messages.inChat('c')
    expect(messages).toEqual(rt.records.db().messages.filter(({ conversationId }) => conversationId === 'c'))
    expect(rt.messages.inChat('other').messages).toEqual([b])
    return [messages, messages.map(({ id }) => id).join(' '), heard] as const
  })
  for (const [messages, ids] of seen) expect(messages.map(({ id }) => id).join(' ')).toBe(ids)
  expect(seen.map(([, , heard]) => heard.join(' '))).toEqual([
    '1',
    '1 9',
    '1 1 9',
    '1 1 1 9',
    '1 1 1 9',
    '1 1 1',
    '1 1 1',
  ])
})
