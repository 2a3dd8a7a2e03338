import { expect, test } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'

test('an adult who is reminded of a minor, by a group or by a moment, is told so', async () => {
  const { rt } = await startWithMoments({ others: { yu: { name: '小雨', prompt: '十五岁的初中生。' } } })
  const warnings = () =>
    rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['get_local_time'] }).match(/小雨还没有成年/g)?.length
  await rt.groupChats.createGroupChat({ memberIds: ['lin', 'su'] })
  await rt.moments.postMoment({ authorId: 'su', text: '下雨了' })
  expect(warnings()).toBeUndefined()
  await rt.groupChats.createGroupChat({ memberIds: ['lin', 'yu'] })
  expect(warnings()).toBe(1)
  await rt.moments.postMoment({ authorId: 'yu', text: '放学了' })
  expect(warnings()).toBe(2)
})

test('a grown-up role is not called a child because the user may be one', async () => {
  const others = { yu: { name: '小雨', prompt: '十五岁的初中生。' } }
  const { rt } = await startWithMoments({ su: { prompt: '用户的班主任，35岁' }, others })
  await rt.groupChats.createGroupChat({ memberIds: ['lin', 'su', 'yu'] })
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['get_local_time'] })
  expect(prompt).toMatch(/[^、]小雨还没有成年。任何与性有关的内容都不能牵涉苏、小雨，不管谁提起。/)
})

test('a role sees whom a comment answers, and never takes a user without a name for itself', async () => {
  const { rt, use } = await startWithMoments({ settings: { userProfile: { name: '你' } } })
  const { id } = await rt.moments.postMoment({ authorId: 'su', text: '下雨了' })
  const say = (authorId: string, authorName: string, content: string, replyToName?: string) => {
    const replyToId = rt.moments.requireMoment(id).comments.at(-1)?.id
    return rt.moments.addComment(id, { authorId, authorName, content, ...(replyToName && { replyToId, replyToName }) })
  }
  await say('su', '苏', '谁有伞')
  await say('user', '你', '我有', '苏')
  // As the server calls who has chosen no nickname.
  await say('su', '苏', '等你', 'vemo_1004')
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['get_local_time'] })
  expect(prompt).toContain('· 苏：谁有伞\n    · 用户(用户本人)（回复苏）：我有\n    · 苏（回复用户）：等你')
  const { moments } = (await use('lin', 'read_moments')) as { moments: { comments: object[] }[] }
  expect(moments[0]?.comments).toMatchObject([{ from: '苏' }, { from: '用户', to: '苏' }, { from: '苏', to: '用户' }])
})

test('whoever may read a post that is hidden from others is told so', async () => {
  const { rt, use } = await startWithMoments()
  await rt.moments.postMoment({ authorId: 'user', text: '我想辞职', hiddenFromIds: ['su'] })
  await rt.moments.postMoment({ authorId: 'user', text: '下雨了' })
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['get_local_time'] })
  expect(prompt).toMatch(/- 小满：下雨了.*\n- 小满（有人看不到，别跟别人提）：我想辞职/)
  const { moments } = (await use('lin', 'read_moments')) as { moments: { readers?: string }[] }
  expect(moments.map(({ readers }) => readers)).toEqual([undefined, '有人看不到，别跟别人提'])
})

test('a role that was renamed knows its own words under moments and in its private chats', async () => {
  const { rt, use } = await startWithMoments({ settings: { aiPhoneEnabled: true } })
  const { id } = await rt.moments.postMoment({ authorId: 'lin', text: '下雨了' })
  const said = { authorId: 'su', authorName: '苏', content: '谁有伞' }
  await rt.moments.addComment(id, said)
  const replyToId = rt.moments.requireMoment(id).comments[0]?.id
  await rt.moments.addComment(id, { ...said, authorId: 'lin', authorName: '林', replyToId, replyToName: '苏' })
  const friendship = { memberIds: ['lin', 'su'], createdAt: 1, lastChatAt: 1 }
  rt.records.db().aiFriendships.push({ ...friendship, id: 'f' } as never)
  const line = { role: 'assistant', senderId: 'su', senderName: '苏', content: '在吗', createdAt: 1 } as const
  rt.messages.append({ ...line, id: 'm', conversationId: 'f', characterId: 'ai-friend-chat' })

  rt.roles.patchCharacter('su', { name: '阿衡' })
  const prompt = rt.prompts.buildChatPrompt('su', '2026-03-03', { toolNames: ['get_local_time'] })
  for (const told of ['阿衡：谁有伞', '林（回复阿衡）', '阿衡：在吗']) expect(prompt).toContain(told)
  const read = [await use('su', 'read_moments'), await use('su', 'read_phone_chats')]
  expect(JSON.stringify(read).match(/"(?:from|to)":"[^"]+"/g)).toEqual([
    '"from":"阿衡"',
    '"from":"林"',
    '"to":"阿衡"',
    '"from":"阿衡"',
  ])
})

test('of many groups and moments a role is told the latest, in whatever order they are stored', async () => {
  const { rt, phone } = await startWithMoments()
  const groups: string[] = []
  for (const title of ['一群', '二群', '三群', '四群', '五群']) {
    groups.push((await rt.groupChats.createGroupChat({ memberIds: ['lin', 'su'], title })).id)
  }
  await phone.advance(1000)
  await rt.groupChats.storeMessage(groups[4]!, '周六见')
  const moment = await rt.moments.postMoment({ authorId: 'user', text: '刚到家' })
  const older = ['甲', '乙', '丙'].map((content) => ({ ...moment, id: content, content, createdAt: 1 }))
  rt.records.db().moments.push(...older)
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['get_local_time'] })
  expect(prompt).toMatch(/周六见.*刚到家/s)
})
