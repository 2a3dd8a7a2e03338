import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { Request } from './local-router'

const started = async (platform: 'android' | 'web' = 'web') => {
  const { rt, phone } = createTestRuntime({ platform })
  await phone.finish(rt.startUp.ready())
  const request: Request = (path, options) => phone.finish(rt.request(path, options))
  return { rt, phone, request }
}

test('a list belongs to the active role; opening a chat makes its role the active one, reading it does not', async () => {
  const { rt, phone, request } = await started()
  const first = rt.roles.activeRoleId()
  const conversation = { characterName: '', characterAvatar: '', title: '', createdAt: 1, updatedAt: 1 }
  rt.records.db().conversations.push({ ...conversation, id: 'a', characterId: first })
  await phone.finish(rt.roles.createProfile({ character: { name: '小满' } }))
  const second = rt.roles.activeRoleId()
  rt.records.db().conversations.push({ ...conversation, id: 'b', characterId: second })

  expect(await request('/conversations')).toMatchObject([{ id: 'b' }])
  await expect(request('/conversations/a', { method: 'DELETE' })).rejects.toThrow('会话不存在')
  await expect(request('/conversations/b/messages', { method: 'DELETE' })).rejects.toThrow('会话不存在')
  expect([rt.conversations.readConversation('a').id, rt.roles.activeRoleId()]).toEqual(['a', second])
  await request('/conversations/a')
  expect(rt.roles.activeRoleId()).toBe(first)
  await expect(request('/conversations', { method: 'POST' })).rejects.toThrow('本地 API 尚未实现：POST /conversations')
})

test('whatever becomes of what was read of a chat, the chat stays as it is', async () => {
  const { rt, request } = await started()
  const characterId = rt.roles.activeRoleId()
  const conversation = rt.conversations.beginConversation(characterId, '早')
  const { id } = conversation
  const said = (content: string) =>
    ({ id: content, conversationId: id, characterId, role: 'user', content, createdAt: 1 }) as const
  // As after a start: they were not saved since.
  Object.assign(rt.records.db(), { messages: [said('早'), said('睡得好吗')] })
  const point = () => ({ versions: [[said('早')], [said('早')]], activeIndex: 1, descendants: [{}, {}] })
  conversation.branchPoints = { __root__: { ...point(), descendants: [{ 早: point() }, {}] } }
  conversation.androidContextSummary = { count: 1, fingerprint: '', text: '早', updatedAt: 1 }
  const stored = () => JSON.stringify([rt.records.db(), rt.messages.inChat(id), rt.messages.inChat('elsewhere')])

  const before = stored()
  const wreck = (read: object) => {
    if (Object.isFrozen(read)) return
    for (const part of Object.values(read)) if (typeof part === 'object') wreck(part)
    if (Array.isArray(read)) read.splice(0, 1, 'else')
    else Object.assign(read, { activeIndex: 0, text: 'else' })
  }
  wreck([await request(`/conversations/${id}`), await request('/conversations')])
  wreck([id, 'elsewhere'].map(rt.groupChats.getGroupMessages))
  expect(stored()).toBe(before)
})

test('one mood a day, and no more at once than asked', async () => {
  const { rt, request } = await started()
  const moods = rt.records.db().moods
  for (let day = 0; day < 210; day++)
    moods.push({ id: `${day}`, date: `d${day + 100}`, emoji: '', note: '', createdAt: 0 })
  await request('/moods', { method: 'post', body: { date: 'd309', emoji: '🌧', note: ' 冷 ' } })
  expect(moods).toHaveLength(210)
  expect(await request('/moods?limit=1')).toMatchObject([{ date: 'd309', emoji: '🌧', note: '冷' }])
  const counts = await Promise.all(['', 'limit=500', 'limit=-3'].map((query) => request(`/moods?${query}`)))
  expect(counts.map((list) => list.length)).toEqual([30, 200, 1])
})

test('in the phone apps the user edits only pages of their own, and a failed save leaves the old text', async () => {
  const { rt, request } = await started('android')
  const write = (body: Record<string, unknown>) =>
    request('/notes', { method: 'POST', body: { kind: 'diary', ...body } })
  const page = await write({ date: '2026-01-02', content: '下雨了' })
  expect(page).toMatchObject({ author: 'user', title: '2026-01-02 的日记' })
  const own = rt.records.db().notes[0]!
  rt.records.db().notes.push({ ...own, id: 'hers', author: 'character' })
  await expect(write({ id: 'hers', content: '改' })).rejects.toThrow('不能修改他的正文')
  await expect(write({ date: '明天', content: '改' })).rejects.toThrow('日期格式不正确')

  rt.records.persistDb = () => Promise.reject(new Error('磁盘已满'))
  await expect(write({ id: page.id, content: '晴了' })).rejects.toThrow('磁盘已满')
  await expect(write({ content: '新的' })).rejects.toThrow('磁盘已满')
  expect(rt.records.db().notes.map((note) => note.content)).toEqual(['下雨了', '下雨了'])
})
