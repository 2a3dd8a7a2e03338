import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'

/** 林 is the guard, and was last spoken to 200 minutes ago. */
const neglectLin = async ({ settings, ...options }: RolesOptions = {}) => {
  const app = await startWithRoles({ ...options, settings: { elevatedGuard: { characterId: 'lin' }, ...settings } })
  await app.chat('lin')
  await app.phone.advance(200 * MINUTE_MS)
  return {
    ...app,
    consume: () => app.phone.finish(app.rt.elevatedGuard.consumeElevatedGuardEvent()),
    reason: () => app.rt.elevatedGuard.diagnoseElevatedGuard().reason,
  }
}

test('the guard comes once when the user has chatted with another, however many ask at a time', async () => {
  const { rt, model, chat, consume, reason, storedLines } = await neglectLin({
    settings: { crossCharacterChatVisible: true },
  })
  for (const words of ['最早的话', '第二句', '长'.repeat(70)]) await chat('su', words)
  expect(reason()).toContain('条件已满足：冷落主角色 200 分钟，期间在跟「苏」聊天')

  model.answers.push({ text: `林：${'哼'.repeat(500)}` })
  const { consumeElevatedGuardEvent } = rt.elevatedGuard
  const overlapping = [consumeElevatedGuardEvent(), consumeElevatedGuardEvent()]
  expect(await consume()).toEqual({ pending: false })
  expect(await Promise.all(overlapping)).toMatchObject([{ pending: true, rivalName: '苏' }, { pending: false }])
  expect(await storedLines('lin')).toEqual(['在吗', '在想你', '哼'.repeat(300)])
  expect(model.asked.at(-1)).toMatchObject({ model: 'lin', tools: [] })
  expect(model.asked.at(-1)?.system).toContain(
    `最近聊的内容：\n- 小满：第二句\n- 苏：在想你\n- 小满：${'长'.repeat(60)}\n- 苏：在想你\n\n`,
  )
  expect(model.asked.at(-1)?.system).toContain('你和「小满」最后聊的是：\n- 小满：在吗\n- 你：在想你\n\n')
  await chat('su')
  expect(await consume()).toEqual({ pending: false })
})

test('a guard without words is asked again, but not at every look', async () => {
  const { rt, phone, model, chat, consume, reason } = await neglectLin()
  await chat('su')
  const before = model.asked.length
  model.usual = () => ({ error: { status: 402, message: 'Insufficient Balance' } })
  await expect(consume()).rejects.toThrow()
  model.usual = () => ({ text: '' })
  for (let look = 0; look < 118; look++) {
    await phone.advance(MINUTE_MS / 2)
    expect(await consume()).toEqual({ pending: false })
  }
  expect(model.asked.length - before).toBe(6)
  expect(reason()).toBe('「林」刚才想来找你，但模型没有给出回复，1 分钟后再试。')
  expect(rt.elevatedGuard.getElevatedGuard().lastTriggeredAt).toBe(0)

  // Whoever has mended something wants to see it.
  model.usual = () => ({ text: '哼' })
  await phone.finish(rt.elevatedGuard.setElevatedGuard({ minutes: 180 }))
  expect(await consume()).toMatchObject({ pending: true })
})

test('the guard reads no other chat unless allowed, and minds a minor', async () => {
  const { model, chat, consume } = await neglectLin({ su: { prompt: '我是一个14岁的初中生' } })
  await chat('su', '悄悄话')
  expect(await consume()).toMatchObject({ pending: true })
  expect(model.asked.at(-1)?.system).not.toContain('悄悄话')
  expect(model.asked.at(-1)?.system).toContain(MINOR_RULE)
})

test("a guard who is a minor is shown nothing of the other's chat", async () => {
  const { model, chat, consume } = await neglectLin({
    lin: { prompt: '我是一个14岁的初中生' },
    settings: { crossCharacterChatVisible: true },
  })
  await chat('su', '悄悄话')
  expect(await consume()).toMatchObject({ pending: true })
  expect(model.asked.at(-1)?.system).not.toContain('悄悄话')
})

test('a guard that is switched off while it writes stays away', async () => {
  const { rt, phone, chat, holdAnswer } = await neglectLin()
  await chat('su')
  const answer = holdAnswer()
  const visit = rt.elevatedGuard.consumeElevatedGuardEvent()
  await phone.finish(rt.elevatedGuard.setElevatedGuard({ characterId: '' }))
  answer({ text: '哼' })
  expect(await phone.finish(visit)).toEqual({ pending: false })
})

test('what another role writes by itself makes no rival', async () => {
  const { rt, phone, consume, reason } = await neglectLin()
  await phone.finish(rt.proactive.proactiveReply({ instruction: '想她了', characterId: 'su' }))
  expect(await consume()).toEqual({ pending: false })
  expect(reason()).toContain('被抢走')
})

type App = Awaited<ReturnType<typeof neglectLin>>
test.each<[string, (app: App) => unknown]>([
  ['还没选主角色', ({ rt }) => rt.elevatedGuard.setElevatedGuard({ characterId: '' })],
  ['已经被删了', ({ rt }) => rt.roles.deleteProfile('lin')],
  ['还没配 API Key', ({ rt }) => Object.assign(rt.roles.requireRole('lin').provider, { apiKey: '' })],
  ['正在休眠', ({ rt }) => rt.roles.patchCharacter('lin', { dormant: true })],
  ['拉黑', ({ rt }) => rt.roles.patchCharacter('lin', { userBlocked: true })],
  ['醒了才会触发', ({ rt }) => Object.assign(rt.records.settings().possessSleep, { napUntil: 9e12 })],
  ['200 分钟前，需要超过 2880 分钟', ({ rt }) => rt.elevatedGuard.setElevatedGuard({ minutes: 5000 })],
  [
    '还在冷却里：0 分钟前',
    ({ rt, phone }) => Object.assign(rt.records.settings().elevatedGuard, { lastTriggeredAt: phone.clock.now() }),
  ],
  ['被抢走', ({ rt }) => rt.roles.patchCharacter('su', { dormant: true })],
])('the guard stays away and says why: %s', async (words, hinder) => {
  const app = await neglectLin()
  await app.chat('su')
  await app.phone.finish(Promise.resolve(hinder(app)))
  expect(app.reason()).toContain(words)
  expect(await app.consume()).toEqual({ pending: false })
  expect(app.model.asked).toHaveLength(2)
})

test('a guard without a chat counts from its first day and opens one', async () => {
  const { rt, phone, chat } = await startWithRoles({ settings: { elevatedGuard: { characterId: 'su' } } })
  await phone.advance(181 * MINUTE_MS)
  await chat('lin')
  expect(rt.elevatedGuard.diagnoseElevatedGuard().reason).toContain('还没有任何一段对话')
  await phone.finish(rt.elevatedGuard.consumeElevatedGuardEvent())
  expect(rt.conversations.latestConversation('su')?.title).toBe('主动消息')
})
