import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { runOfferedTool } from '#dev/phone/apps/test-tools'
import { eventually } from '#dev/phone/eventually'
import { passUntil } from '#dev/phone/test-clock'
import type { Answer, Question } from '#dev/services/model/answer'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import type { GroupChat, Moment } from '#src/social/types'
import './private-chat'

const isPrivate = ({ system }: Question) => system.includes('自己手机上的聊天软件')

const REFUSED = () => ({ error: { status: 401, message: 'Invalid API key' } })

/** 林 and 苏苏 share a group. */
const start = async ({ su, settings, ...options }: RolesOptions = {}) => {
  const app = await startWithRoles({
    settings: { aiPhoneEnabled: true, ...settings },
    su: { name: '苏苏', ...su },
    ...options,
  })
  const { rt, phone, model } = app
  const group: Partial<GroupChat> = { id: 'g', title: '群', memberIds: ['lin', 'su'], createdAt: 1, updatedAt: 1 }
  rt.records.db().groupChats.push(group as GroupChat)
  const script: (() => Answer)[] = []
  model.usual = (question) =>
    isPrivate(question) ? (script.shift()?.() ?? { text: '[用户名称]好吗' }) : { text: '嗯' }
  const friendship = () => rt.records.db().aiFriendships[0]!
  const until = (check: () => void) =>
    eventually(async () => {
      await phone.advance(500)
      check()
    })
  return {
    ...app,
    script,
    friendship,
    until,
    lines: () => rt.records.db().messages.filter(({ characterId }) => characterId === 'ai-friend-chat'),
    requests: () => model.asked.filter(isPrivate),
    /** Until the run that is under way has ended. */
    async chatted(since = 0) {
      await until(() => expect(friendship().lastChatAt).toBeGreaterThan(since))
      await phone.advance(1000)
    },
  }
}

test('two that met become friends once, chat in turns, and rest for the cool-down', async () => {
  const { rt, phone, chatted, lines, requests, friendship } = await start()
  rt.aiFriends.triggerPairChats(['lin', 'user', 'su', 'lin'])
  rt.aiFriends.triggerPairChats(['su', 'lin'])
  await chatted()
  expect(rt.records.db().aiFriendships).toMatchObject([{ memberIds: ['lin', 'su'] }])
  expect(
    lines()
      .map(({ senderId }) => senderId)
      .join(),
  ).toMatch(/^(lin,su,lin,su|su,lin,su,lin)$/)
  expect(lines()[0]?.content).toBe('小满好吗')
  expect(requests().map(({ model }) => model)).toEqual(lines().map(({ senderId }) => senderId))
  expect(requests()[1]).toMatchObject({
    system: expect.stringMatching(/\n\n现在是\[3月3日 周二 12:\d\d\]。$/),
    message: expect.stringContaining(`[${lines()[0]?.senderName}]: 小满好吗`),
    tools: [{ name: 'adjust_character_affection' }],
  })
  expect(rt.phoneRecords.phoneHasPasscode('su')).toBe(true)

  rt.roles.patchCharacter('lin', { name: '阿林' })
  friendship().lastChatAt = phone.clock.now() - 5 * HOUR_MS
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await phone.advance(HOUR_MS)
  expect(lines()).toHaveLength(4)
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await chatted(friendship().lastChatAt)
  expect(lines()).toHaveLength(8)
  expect(requests()[4]?.message).toMatch(/\[阿林\]: /)
  expect(requests()[4]?.message).not.toContain('[林]')
})

test('whoever is related has not just met', async () => {
  const link = { id: 'r', left: '苏苏', right: '林', type: '姐弟', background: '和我一起长大' }
  const { rt, chatted, requests } = await start({ settings: { relationships: [link, { ...link, left: '外人' }] } })
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await chatted()
  for (const { system } of requests()) {
    expect(system).toMatch(/关系】.*里面的“我”是用户。\n- 苏苏 与 林：姐弟。背景：和我一起长大\n\n/)
    expect(system).not.toContain('认识的朋友')
  }
})

test('who was told something in confidence is reminded of that, and nobody else', async () => {
  const { rt, phone, chatted, requests } = await start()
  await phone.finish(rt.memories.remember('lin', 'assistant', ['小满想和苏苏分开一段时间']))
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await chatted()
  for (const { model, system } of requests()) {
    expect(system.includes('（上面有些事只告诉过你'), model).toBe(model === 'lin')
  }
})

test('nobody is taken for a user who has told no name', async () => {
  const { rt, chatted, requests, lines } = await start({ settings: { userProfile: { name: '你' } } })
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await chatted()
  expect(requests()[0]?.system).toContain('真人就是用户')
  expect(requests()[0]?.system).not.toMatch(/「你」|^你 /m)
  expect(lines()[0]?.content).toBe('TA好吗')
})

type App = Awaited<ReturnType<typeof start>>

test.each<[string, (app: App) => Promise<unknown>]>([
  ['a name in a chat with the user', ({ chat }) => chat('lin', '苏苏今天来过')],
  ['a round in their group', ({ rt }) => rt.groupTurns.groupChatSend({ groupId: 'g', message: '大家好' })],
  ['an answer to one of them there', ({ rt }) => rt.groupTurns.runGroupFollowUp('g', { starterProfileId: 'lin' })],
  [
    'a comment under a moment',
    async ({ rt }) => {
      const { id } = await rt.moments.postMoment({ authorId: 'lin', text: '下雨了' })
      return rt.commentRounds.queueMomentReactions(id)
    },
  ],
])('%s brings them together', async (_case, happen) => {
  const app = await start()
  await app.phone.finish(happen(app))
  await app.chatted()
  expect(app.lines()).toHaveLength(4)
})

test.each<[string, RolesOptions]>([
  ['the phones are off', { settings: { aiPhoneEnabled: false } }],
  ['their chats are off', { settings: { aiFriendAutoChatEnabled: false } }],
  ['one is dormant', { su: { dormant: true } }],
])('nobody makes friends while %s', async (_case, options) => {
  const { rt } = await start(options)
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  expect(rt.records.db().aiFriendships).toEqual([])
})

test('a like is no meeting, a comment is; a name of one sign is no mention', async () => {
  const { rt, phone, chatted } = await start({ others: { an: {} } })
  const moment = { id: 'm', authorId: 'lin', likes: ['an'], comments: [] as object[] }
  rt.records.db().moments.push(moment as Moment)
  rt.aiFriends.triggerPairChats(['lin', 'an'])
  rt.aiFriends.triggerMentionChats('su', '林')
  expect(rt.records.db().aiFriendships).toEqual([])
  moment.comments.push({ authorId: 'an' })
  await phone.advance(0)
  rt.aiFriends.triggerPairChats(['lin', 'an'])
  await chatted()
})

test('silence is no line, and a failure keeps what was said', async () => {
  const { rt, script, chatted, lines, requests } = await start()
  script.push(
    () => ({ text: '' }),
    () => ({ text: '在吗' }),
    REFUSED,
  )
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await chatted()
  expect(lines()).toMatchObject([{ content: '在吗', senderId: requests().at(-1)?.model === 'lin' ? 'su' : 'lin' }])
})

test('what was said is stored while the next one still thinks', async () => {
  const { rt, model, until, requests, holdAnswer, storedLines } = await start()
  model.answers.push({ text: '在吗' })
  holdAnswer()
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await until(() => expect(requests()).toHaveLength(2))
  expect(await storedLines('ai-friend-chat')).toEqual(['在吗'])
})

test('a friendship that is deleted in the middle of a chat leaves no line behind', async () => {
  const { rt, phone, script, until, lines, requests, friendship } = await start()
  script.push(
    () => ({ text: '一' }),
    () => {
      void rt.aiFriends.removeAiFriendship(friendship().id)
      return { text: '二' }
    },
  )
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await until(() => expect(requests()).toHaveLength(2))
  await phone.advance(5000)
  expect([lines(), requests().length, rt.records.db().aiFriendships]).toEqual([[], 2, []])
})

test('with a minor in it every line is held to the rule, and the grown friend is told in its own chat', async () => {
  const { rt, phone, chatted, requests, friendship } = await start({ su: { prompt: '十四岁的初中生' } })
  rt.aiFriends.triggerPairChats(['lin', 'su'])
  await chatted()
  await passUntil(phone, rt.aiFriends.sendAsAiFriend('su', friendship().id, '你好'))
  expect(requests().map(({ system }) => system.includes(MINOR_RULE))).toEqual([true, true, true, true, true])
  expect(rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: [] })).toContain('苏苏还没有成年')
  const read = await runOfferedTool(rt, 'read_phone_chats', { limit: 2 }, { roleId: 'lin', conversationId: '' })
  expect(read).toMatchObject({
    friends: [{ friendWith: '苏苏', messages: [{ from: '苏苏', text: '你好' }, { from: '林' }] }],
    note: expect.stringContaining('苏苏还没有成年'),
  })
})

test('the user reads a role’s chats, writes in its name and deletes lines', async () => {
  const { rt, phone, chat, script, lines } = await start({ lin: { assistantRemark: '小祖宗' } })
  const { listAiFriends, getAiPrivateChatMessages, sendAsAiFriend, deleteAiPrivateChatMessages } = rt.aiFriends
  rt.records.db().aiFriendships.push({ id: 'f', memberIds: ['lin', 'su'], createdAt: 1, lastChatAt: 0 })
  await chat('lin', '早')
  expect(listAiFriends('lin').map((row) => [row.otherName, row.lastMessage])).toEqual([
    ['小祖宗', '嗯'],
    ['苏苏', ''],
  ])
  expect(getAiPrivateChatMessages('lin', 'user').map(({ senderId }) => senderId)).toEqual(['user', 'lin'])

  await expect(sendAsAiFriend('lin', 'user', '嗨')).rejects.toThrow('没找到这段好友关系')
  await expect(sendAsAiFriend('lin', 'f', ' ')).rejects.toThrow('要说点什么？')
  script.push(REFUSED)
  await passUntil(phone, sendAsAiFriend('lin', 'f', '一'))
  await passUntil(phone, sendAsAiFriend('lin', 'f', '二'))
  expect(getAiPrivateChatMessages('su', 'f').map((line) => [line.content, line.impersonatedByUser])).toEqual([
    ['一', true],
    ['二', true],
    ['小满好吗', undefined],
  ])

  const ids = [lines()[0]!.id, getAiPrivateChatMessages('lin', 'user')[0]!.id]
  await expect(deleteAiPrivateChatMessages('user', ids)).rejects.toThrow('这段对话不能从这里删')
  expect(await phone.finish(deleteAiPrivateChatMessages('f', ids))).toEqual({ ok: true, removed: 1 })

  rt.records.persistDb = () => Promise.reject(new Error('存储已满'))
  await expect(sendAsAiFriend('lin', 'f', '三')).rejects.toThrow('存储已满')
  expect(lines()).toHaveLength(2)
})
