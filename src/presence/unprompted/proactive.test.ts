import { expect, test, vi } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { createChatMembers } from '#src/chat/members'
import type { Runtime } from '#src/runtime/runtime'

const request = { instruction: ' 你想起了她 ', eventLabel: '想起你' }

test('a role without chats writes into a new one, after the line that tells why', async () => {
  const { rt, phone, model, storedLines } = await startWithRoles()
  await expect(rt.proactive.proactiveReply({ instruction: ' ' })).rejects.toThrow('缺少主动开口的情境说明')
  await expect(rt.proactive.proactiveReply({ ...request, characterId: 'x' })).rejects.toThrow('角色已经不存在')
  expect(rt.records.db().conversations).toEqual([])

  const { conversationId, reply } = await phone.finish(rt.proactive.proactiveReply(request))
  expect(reply).toBe('在想你')
  expect(rt.records.db().conversations).toMatchObject([{ id: conversationId, title: '主动消息', characterName: '林' }])
  expect(await storedLines('lin')).toEqual(['想起你', '在想你'])
  expect(rt.records.db().messages).toMatchObject([{ role: 'user', event: true }, { proactive: true }])
  expect(model.asked[0]?.message).toContain('不是用户说的话：你想起了她。')
  expect(model.asked[0]?.tools).not.toEqual([])
})

test('what a role has read cannot make it open a link while nobody talks to it', async () => {
  const { rt, phone, model } = await startWithRoles({ platform: 'android' })
  await phone.finish(rt.proactive.proactiveReply(request))
  const offered = model.asked[0]?.tools.map(({ name }) => name)
  expect(offered).toContain('open_app')
  expect(offered).not.toContain('open_link')
})

test('a role that writes first in a chat begun with a summary knows it', async () => {
  const { rt, phone, model } = await startWithRoles({ platform: 'android' })
  rt.unprompted.conversationFor('lin').androidContextCarry = '她养了一只猫。'
  await phone.finish(rt.proactive.proactiveReply(request))
  expect(model.asked[0]?.system).toMatch(/【此前对话摘要.*\n她养了一只猫。$/)
})

test('a role that finds no words writes nothing', async () => {
  const { rt, phone, model, storedLines } = await startWithRoles()
  model.usual = () => ({ text: '' })
  expect(await phone.finish(rt.proactive.proactiveReply(request))).toMatchObject({ reply: '' })
  expect(await storedLines('lin')).toEqual(['想起你'])
})

test('another role than the active one has its own model, no tools and its last twelve memories', async () => {
  const { rt, phone, model } = await startWithRoles()
  for (let count = 1; count <= 13; count++) {
    const entry = { id: `m${count}`, content: `第${count}件事`, createdAt: phone.clock.now() }
    rt.records.db().memoryEntries.push({ ...entry, characterId: 'su', source: 'user' })
  }
  await phone.finish(rt.proactive.proactiveReply({ ...request, characterId: 'su' }))
  expect(model.asked).toMatchObject([{ model: 'su', tools: [] }])
  expect(model.asked[0]?.system).toMatch(
    /^我是苏本人\n\n你的名字是「苏」。\n\n跟你说话的人叫「小满」。\n\n.*\n- 用户写的：第2件事\n/,
  )
  expect(rt.roles.activeRoleId()).toBe('lin')
})

test.each([
  ['主动消息', []],
  ['⚡ TA 吃醋了', ['⚡ TA 吃醋了']],
])('a role that is writing unasked (%s) stops when the user writes', async (eventLabel, kept) => {
  const { rt, phone, model, holdAnswer, storedLines } = await startWithRoles()
  const answer = holdAnswer()
  const ended = expect(rt.proactive.proactiveReply({ ...request, eventLabel })).rejects.toThrow()
  await phone.advance(1000)
  expect(await storedLines('lin')).toEqual(kept)
  const conversationId = rt.records.db().conversations[0]?.id
  model.answers.push({ text: '欢迎回来' })
  await phone.finish(rt.turns.chatStream({ conversationId, message: '我回来啦' }))
  answer({ text: '忽然想你了' })
  await phone.finish(ended)
  expect(await storedLines('lin')).toEqual([...kept, '我回来啦', '欢迎回来'])
})

test('nothing that waited to be written unasked comes between what the user writes and its answer', async () => {
  const { rt, phone, model, holdAnswer, storedLines } = await startWithRoles()
  holdAnswer()
  const ended = ['主动消息', '火花断了'].map((eventLabel) =>
    expect(rt.proactive.proactiveReply({ ...request, eventLabel })).rejects.toThrow(),
  )
  await phone.advance(1000)
  const conversationId = rt.records.db().conversations[0]?.id
  await phone.finish(rt.turns.chatStream({ conversationId, message: '今天好累，你吃饭了吗' }))
  await phone.finish(Promise.all(ended))
  expect(model.asked.slice(1).map(({ message }) => message)).toEqual([expect.stringContaining('你吃饭了吗')])
  expect(await storedLines('lin')).toEqual(['今天好累，你吃饭了吗', '在想你'])

  await phone.finish(rt.proactive.proactiveReply(request))
  expect((await storedLines('lin')).slice(2)).toEqual(['想起你', '在想你'])
})

test.each<[string, (rt: Runtime, conversationId: string, messageId: string) => Promise<unknown>]>([
  ['a call', ({ proactive }) => proactive.proactiveReply({ ...request, voiceCall: true })],
  [
    'a reply asked for anew',
    ({ turns }, conversationId, messageId) => turns.regenerateReply({ conversationId, messageId }),
  ],
  ['继续', ({ turns }, conversationId) => turns.continueReply({ conversationId })],
])('%s does not wait for what the role is writing unasked', async (_, come) => {
  const { rt, phone, holdAnswer, storedLines } = await startWithRoles()
  const { conversationId } = await phone.finish(rt.turns.chatStream({ message: '早' }))
  const reply = rt.records.db().messages.at(-1)!
  const answer = holdAnswer()
  const ended = expect(rt.proactive.proactiveReply({ ...request, eventLabel: '主动消息' })).rejects.toThrow()
  await phone.advance(1000)
  const began = phone.clock.now()
  await phone.finish(come(rt, conversationId, reply.id))
  expect(phone.clock.now() - began).toBeLessThan(30_000)
  answer({ text: '忽然想你了' })
  await phone.finish(ended)
  expect(await storedLines('lin')).not.toContain('主动消息')
})

test('whose answer was lost gets that, and nothing out of the blue', async () => {
  const { rt, phone, model } = await startWithRoles()
  const { usual } = model
  model.usual = () => ({ error: { status: 400, message: 'no' } })
  await expect(phone.finish(rt.turns.chatStream({ message: '位子留了没' }))).rejects.toThrow()
  model.usual = usual
  for (let time = 0; time < 2; time++)
    await phone.finish(rt.proactive.proactiveReply({ ...request, eventLabel: '主动消息' }))
  expect(model.asked.slice(-2).map(({ message }) => message)).toEqual([
    expect.stringContaining('你还没有回。'),
    expect.stringContaining('你想起了她。'),
  ])
})

test('a role that has done something unasked tells of it, whatever the user writes meanwhile', async () => {
  const { rt, phone, model, holdAnswer, storedLines } = await startWithRoles({
    platform: 'android',
    lin: { walletBalance: 100 },
  })
  model.answers.push({ toolCalls: [{ name: 'transfer_to_user', arguments: { amount: 30 } }] })
  const answer = holdAnswer()
  const written = rt.proactive.proactiveReply({ ...request, eventLabel: '主动消息' })
  await phone.advance(1000)
  await phone.finish(rt.turns.chatStream({ conversationId: rt.records.db().conversations[0]?.id, message: '在吗' }))
  answer({ text: '拿去喝奶茶' })
  await phone.finish(written)
  expect(await storedLines('lin')).toEqual(['在吗', '在想你', '主动消息', '拿去喝奶茶'])
})

test('money that the role sends stands on its message, or goes back when no message comes', async () => {
  const { rt, phone, model } = await startWithRoles({ platform: 'android', lin: { walletBalance: 100 } })
  const transfer = { toolCalls: [{ name: 'transfer_to_user', arguments: { amount: 30 } }] }
  const balance = () => rt.roles.requireRole('lin').character.walletBalance
  model.answers.push(transfer, { error: { status: 400, message: 'no' } })
  await expect(phone.finish(rt.proactive.proactiveReply(request))).rejects.toThrow()
  expect(balance()).toBe(100)

  model.answers.push(transfer, { text: '拿去喝奶茶' })
  await phone.finish(rt.proactive.proactiveReply(request))
  expect([balance(), rt.records.db().messages.at(-1)?.transfer?.amount]).toEqual([70, 30])
})

test('an unasked message knows what was done for it, should it be written anew', async () => {
  const { rt, phone, model } = await startWithRoles({ platform: 'android' })
  model.answers.push({ toolCalls: [{ name: 'update_signature', arguments: { signature: '在想你' } }] }, { text: '看' })
  await phone.finish(rt.proactive.proactiveReply(request))
  expect(rt.records.db().messages.at(-1)).toMatchObject({
    content: '看',
    toolsRan: expect.stringMatching(/^update_signature /),
  })
})

test("on the iPhone's own call screen the words come at once, and hanging up leaves nothing", async () => {
  const { rt, phone, model, holdAnswer, storedLines } = await startWithRoles({ platform: 'ios' })
  const call = { ...request, voiceCall: true, nativeSystemCall: true }
  const onDelta = vi.fn()
  await phone.finish(rt.proactive.proactiveReply(call, { onDelta }))
  expect(onDelta.mock.calls).toEqual([['在想你', '在想你']])
  expect(model.asked).toMatchObject([{ tools: [], thinking: false }])
  expect(model.asked[0]?.system).toMatch(/双向电话.*括号旁白。$/)

  holdAnswer()
  const hangUp = new AbortController()
  const ended = expect(rt.proactive.proactiveReply(call, { signal: hangUp.signal })).rejects.toThrow('Call ended')
  await phone.advance(1000)
  hangUp.abort()
  await ended
  expect(await storedLines('lin')).toEqual(['想起你', '在想你'])
})

test('a chat that is deleted while the role writes does not come back', async () => {
  const { rt, phone, holdAnswer } = await startWithRoles()
  const answer = holdAnswer()
  const failed = expect(rt.proactive.proactiveReply(request)).rejects.toThrow('主动消息所属会话已经不存在')
  await phone.advance(1000)
  await phone.finish(rt.request(`/conversations/${rt.records.db().conversations[0]?.id}`, { method: 'DELETE' }))
  answer({ text: '晚了' })
  await phone.finish(failed)
  expect([rt.records.db().conversations, rt.records.db().messages]).toEqual([[], []])
})

test("a server's action is stored once, and only for a role that is there and awake", async () => {
  const { rt, phone, storedLines } = await startWithRoles({ su: { dormant: true } })
  const deliver = (payload: object, id: string) => phone.finish(rt.proactive.deliverRuntimeMessage(payload, id))
  for (const payload of [{ text: ' ' }, { text: '喂', character_id: 'gone' }]) {
    await expect(deliver(payload, 'a0')).rejects.toThrow('连续运行时动作缺少可投递的角色或文本')
  }
  expect(await deliver({ text: '喂', character_id: 'su' }, 'a0')).toEqual({ skipped: true, reason: 'dormant' })
  rt.roles.patchCharacter('su', { dormant: false, userBlocked: true })
  expect(await deliver({ text: '喂', character_id: 'su' }, 'a0')).toEqual({ skipped: true, reason: 'blocked' })
  expect(rt.records.db().conversations).toEqual([])

  const first = await deliver({ text: '长'.repeat(2500) }, 'a1')
  await phone.finish(rt.roles.switchProfile('su'))
  expect(await deliver({ text: '长'.repeat(2500) }, 'a1')).toEqual(first)
  expect(await storedLines('lin')).toEqual(['连续运行时唤醒', '长'.repeat(2000)])
})

test('a text whose first save failed is saved when its sender repeats it', async () => {
  const { rt, phone, storedLines } = await startWithRoles()
  const text = { roleId: 'lin', content: '早', origin: { field: 'serverPendingId', id: 'p1' } } as const
  vi.spyOn(rt.largeStore, 'setData').mockRejectedValueOnce(new Error('full'))
  await expect(phone.finish(rt.unprompted.deliver([text, text]))).rejects.toThrow('没能保存')
  expect(await phone.finish(rt.unprompted.deliver([text]))).toMatchObject([{ isNew: false }])
  expect(await storedLines('lin')).toEqual(['早'])
})

test('the line above a text that is deleted goes with it, unless another text stands below', async () => {
  const { rt, phone, model, storedLines } = await startWithRoles()
  const write = () => phone.finish(rt.proactive.proactiveReply({ ...request, eventLabel: '主动消息' }))
  const { conversationId } = await write()
  rt.unprompted.add({ roleId: 'lin', content: '睡了吗' })
  const forget = (words: string) => {
    const { id } = rt.records.db().messages.find(({ content }) => content === words)!
    return phone.finish(createChatMembers(rt).deleteConversationMessage(conversationId, id))
  }
  await forget('在想你')
  expect(await storedLines('lin')).toEqual(['主动消息', '睡了吗'])

  const messageId = rt.records.db().messages.at(-1)!.id
  model.answers.push({ text: '晚安' })
  await phone.finish(rt.turns.regenerateReply({ conversationId, messageId }))
  await forget('晚安')
  expect(await storedLines('lin')).toEqual([])
  await phone.finish(rt.turns.switchBranch({ conversationId, direction: 'prev' }))
  expect(await storedLines('lin')).toEqual(['主动消息', '睡了吗'])
})
