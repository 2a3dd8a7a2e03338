import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { createPinnedNotes } from './pinned-notes'

test('a pinned message is a copy in its own role; a hundred are enough', async () => {
  const { rt, phone } = createTestRuntime()
  await phone.finish(rt.startUp.ready())
  const first = rt.roles.activeRoleId()
  const chat = { title: '雨', characterName: '', characterAvatar: '', createdAt: 1, updatedAt: 1 }
  rt.records.db().conversations.push({ ...chat, id: 'c', characterId: first })
  const message = { conversationId: 'c', characterId: first, role: 'user' as const, createdAt: 1 }
  for (let at = 0; at <= 100; at++) rt.messages.append({ ...message, id: `m${at}`, content: '雨'.repeat(2500) })
  await phone.finish(rt.roles.createProfile())

  const { togglePinMessage, getPinnedNotes } = createPinnedNotes(rt)
  const toggle = (id: string) => phone.finish(togglePinMessage('c', id))
  expect(await toggle('m0')).toEqual({ ok: true, pinned: true })
  expect(getPinnedNotes(first)).toMatchObject([
    { messageId: 'm0', conversationTitle: '雨', content: '雨'.repeat(2000) },
  ])
  expect(getPinnedNotes(rt.roles.activeRoleId())).toEqual([])
  const [note] = getPinnedNotes(first)
  const pinnedNotes = Array.from({ length: 99 }, (_, at) => ({ ...note!, id: `n${at}`, messageId: `m${at}` }))
  rt.roles.patchCharacter(first, { pinnedNotes })
  await toggle('m99')
  await expect(toggle('m100')).rejects.toThrow('最多只能钉 100 条')
  expect(await toggle('m0')).toEqual({ ok: true, pinned: false })
  expect(await toggle('m100')).toEqual({ ok: true, pinned: true })
  await expect(toggle('gone')).rejects.toThrow('这条消息不存在')
})

test('a note says what the chat shows of its message', async () => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  await phone.finish(rt.startUp.ready())
  const characterId = rt.roles.activeRoleId()
  const chat = { title: '雨', characterName: '', characterAvatar: '', createdAt: 1, updatedAt: 1 }
  rt.records.db().conversations.push({ ...chat, id: 'c', characterId })
  const message = { conversationId: 'c', characterId, createdAt: 1 }
  rt.messages.append(
    { ...message, id: 'picture', role: 'user', content: '', image: 'a.jpg' },
    { ...message, id: 'gesture', role: 'assistant', content: '[[express_affectionate_action:pat]]' },
  )
  const { togglePinMessage, getPinnedNotes } = createPinnedNotes(rt)
  for (const id of ['picture', 'gesture']) await phone.finish(togglePinMessage('c', id))
  expect(getPinnedNotes(characterId).map(({ content }) => content)).toEqual(['（拍了拍你）', '[图片]'])
})
