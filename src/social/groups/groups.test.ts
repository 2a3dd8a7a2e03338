import { expect, test, vi } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import type { Answer, Question } from '#dev/services/model/answer'
import { readQuestion } from '#dev/services/model/openai'
import { createRolePlay } from '#dev/services/model/play/role-play'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { CARD_QUESTION } from '#src/relations/minors/own-words-rules'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import type { Character } from '#src/runtime/types'
import { CUES } from './group-prompt-rules'
import type { GroupSendOptions } from './group-turns'
import { cleanReply, GROUP_EXHAUSTED_TEXT, mentions } from './member-rules'

type Voice = (question: Question) => Answer | Promise<Answer>

const isTurn = ({ system }: Question) => system.includes('【群聊规则】')
const never = new Promise<Answer>(() => {})

/** 林 and 苏 in the group 茶话会. A question's `model` tells whose turn it is. */
const openGroup = async (options?: RolesOptions) => {
  const app = await startWithRoles(options)
  const { rt, phone, model } = app
  const voices: { member: Voice; summary: Voice } = {
    member: () => ({ text: 'PASS' }),
    summary: () => ({ text: 'NONE' }),
  }
  const { http } = phone.answers
  phone.answers.http = (url, init) => {
    const question = readQuestion(JSON.parse(String(init?.body)))
    if (question.system !== CARD_QUESTION) {
      model.answers.push(voices[isTurn(question) ? 'member' : 'summary'](question))
    }
    return http(url, init)
  }
  const rate = vi.spyOn(rt.ratings, 'queueContactRatings').mockImplementation(() => {})
  const create = (title: string, memberIds = ['lin', 'su']) =>
    phone.finish(rt.groupChats.createGroupChat({ memberIds, title }))
  const { id } = await create('茶话会')
  return {
    ...app,
    id,
    voices,
    rate,
    create,
    group: () => rt.groupChats.findGroupChat(id)!,
    turns: () => model.asked.filter(isTurn),
    lines: (groupId = id) => rt.groupChats.getGroupMessages(groupId).map(({ content }) => content),
    async send(message: string, more?: GroupSendOptions) {
      const result = await phone.finish(rt.groupTurns.groupChatSend({ groupId: id, message }, more))
      await phone.advance(200)
      return result
    },
    async addRole(name: string, character?: Partial<Character>, apiKey = 'other') {
      const provider = { ...rt.roles.requireRole('lin').provider, model: name, apiKey }
      await phone.finish(rt.roles.createProfile({ character: { name, ...character }, provider }))
      const roleId = rt.roles.activeRoleId()
      await phone.finish(rt.roles.switchProfile('lin'))
      return roleId
    },
    use(name: string, input: object, roleId = 'lin') {
      const tool = rt.joins.tools.find((one) => one.name === name)!
      return phone.finish(tool.run({ ...input }, { roleId, conversationId: '' }))
    },
  }
}

test('mentions and replies are read with names as plain text', () => {
  for (const text of ['@A.(b)', '喂 @A.(b)，在吗', '@A.(b) 你呢']) expect(mentions(text, 'A.(b)')).toBe(true)
  for (const text of ['喂@A.(b) ', '@A.(b)c', '@Ax(b)']) expect(mentions(text, 'A.(b)')).toBe(false)
  for (const text of ['[A.(b)]: 好', ' A.(b)：好']) expect(cleanReply(text, 'A.(b)')).toBe('好')
  for (const text of ['pass。', 'A.(b): PASS', '(空回复)', ' ']) expect(cleanReply(text, 'A.(b)')).toBe('')
})

test.each([
  ['[裴姨]: [裴姨]: 在吗', '在吗'],
  ['[裴姨]: 在吗\n[裴姨]: 人呢\n[苏]: 在\n[裴姨]: 好', '在吗\n人呢'],
  ['[苏]: 在\n[裴姨]: 好', '好'],
  ['歌单：\n\n[晴天]: 第一首\n苏：你听过', '歌单：\n\n[晴天]: 第一首\n苏：你听过'],
  ['[苏]：别闹', ''],
  ['回复：\n裴姨：在吗', '在吗'],
  ['[裴姨]: 锅里有汤。[裴姨]: 快喝', '锅里有汤。\n快喝'],
  ['[苏] 给你留的', '[苏] 给你留的'],
  ['（3月4日 周三）\n**裴姨**：在吗', '在吗'],
  ['**[裴姨]:** 在吗\n[裴姨]: PASS', '在吗'],
  ['裴姨（擦手）：来了', '（擦手）来了'],
  ['裴姨（回复小满）: “成交！”', '成交！'],
  ['“早。”她说，“吃了吗？”', '“早。”她说，“吃了吗？”'],
  ['裴姨：水果\n小满：饮料', '裴姨：水果\n小满：饮料'],
  ['给你们演一段：\n小满：我又胖了！\n苏：没有。', '给你们演一段：\n小满：我又胖了！\n苏：没有。'],
  ['裴姨：要。\n苏（笑）：好的谢谢！\n小满：听他的。', '要。'],
  ['裴姨：我来分。\n小满：饮料\n苏：水果', '裴姨：我来分。\n小满：饮料\n苏：水果'],
  ['都安排好了。\n小满：我来接你。', '都安排好了。\n小满：我来接你。'],
  ['裴姨（抬头）：早\n小满（笑）：早！', '裴姨（抬头）：早\n小满（笑）：早！'],
])('of %j 裴姨 has said %j', (reply, said) => expect(cleanReply(reply, '裴姨', ['苏', '裴姨', '小满'])).toBe(said))

test('a model that fills pages with blanks does not halt the app', () => {
  const began = performance.now()
  cleanReply(`裴姨：早。${'\n'.repeat(1500)}${' '.repeat(1500)}好。`, '裴姨', ['苏'])
  expect(performance.now() - began).toBeLessThan(500)
})

test('the mentioned member speaks first, each hears the one before, and six lines end a send', async () => {
  const { rt, voices, send, turns, lines, addRole, group, rate } = await openGroup({
    su: { blockedIds: ['lin'], signature: '慢慢来', characterAffection: { lin: { score: -7, history: [] } } },
  })
  expect(await send('都不说话')).toEqual({ ok: true, replies: 0, interrupted: false })
  expect(turns()).toHaveLength(2)
  expect(rate).not.toHaveBeenCalled()

  const late = [await addRole('南屿'), await addRole('沈砚')]
  for (const id of [...late, await addRole('睡着的', { dormant: true }), await addRole('没钥匙', {}, '')]) {
    rt.groupChats.addGroupMember(group(), id)
  }
  voices.member = ({ model }) => ({ text: `${model}的话` })
  const shown: string[] = []
  expect(await send('@苏 你呢', { onGroupMessage: ({ content }) => shown.push(content) })).toMatchObject({ replies: 6 })
  const [first, second, ...rest] = turns().slice(2)
  expect(rest).toHaveLength(4)
  expect(shown).toEqual(lines().slice(2))
  expect(new Set(shown)).toEqual(new Set(['su的话', 'lin的话', '南屿的话', '沈砚的话']))
  expect(first).toMatchObject({ model: 'su', message: expect.stringContaining('特意 @ 了你') })
  expect(first?.system).toMatch(/^我是苏本人.*你自己（苏）：「慢慢来」.*你已经拉黑了：林。.*私人评分】林：-7/s)
  expect(first?.system).toMatch(/照片.*发不出来.*链接.*看不到/)
  expect(first?.tools.map(({ name }) => name)).toHaveLength(5)
  expect(second?.message).toContain('[小满]: @苏 你呢\n[苏]: su的话')
  expect(turns().find(({ model }) => model === '南屿')?.message).not.toContain('都不说话')
  expect(new Set(rate.mock.calls[0]?.[0])).toEqual(new Set(['lin', 'su', ...late]))
})

test('a role knows its earlier words, also when it was renamed, and when nobody has answered them yet', async () => {
  const { rt, voices, send, turns } = await openGroup()
  voices.member = ({ model }) => ({ text: model === 'su' ? '我先说' : 'PASS' })
  await send('早')
  const cued = turns().flatMap(({ model, message }) => (model === 'su' ? message.includes(CUES.self) : []))
  expect(cued).toEqual([false, true, true])
  rt.roles.patchCharacter('su', { name: '苏晚' })
  voices.member = () => ({ text: 'PASS' })
  await send('然后呢')
  expect(turns().pop()?.message).toContain('[苏晚]: 我先说')
})

test('what all members saw is remembered once, by all who have room', async () => {
  const { rt, phone, model, voices, send, addRole, group } = await openGroup()
  await send('只有你们俩知道')
  const nan = await addRole('南屿')
  rt.groupChats.addGroupMember(group(), nan)
  await phone.finish(rt.memories.remember('su', 'user', Array(200).fill('旧事')))
  voices.member = () => ({ text: '好' })
  const nothing = ['(空回复)', 'none。', '没有。', '只是打招呼。\n\nNONE', '这段话里没有值得长期记住的事。']
  const news = '大家约了周六。其他没有什么值得长期记住的。'
  for (const text of [...nothing, news, news]) {
    voices.summary = () => ({ text })
    await send('周六见')
  }
  for (const id of ['lin', nan]) {
    expect(rt.memories.linesOf(id)).toMatchObject([{ content: `【群聊「茶话会」】${news}`, source: 'assistant' }])
  }
  expect(rt.memories.linesOf('su')).toHaveLength(200)
  expect(model.asked.find((question) => !isTurn(question))?.message).not.toContain('只有你们俩知道')
})

test('each line is summed up once, also one that nobody answered or whose summary failed', async () => {
  const { rt, phone, model, voices, send } = await openGroup()
  const summaries = () => model.asked.filter((question) => !isTurn(question)).map(({ message }) => message)
  const news = () =>
    summaries().map((message) =>
      message
        .split('刚说的是：）')
        .pop()
        ?.match(/(?<=小满\]: ).*/g),
    )
  await send('周六来我家')
  voices.member = () => ({ text: '好' })
  voices.summary = () => ({ error: { status: 400, message: '忙' } })
  await send('记得带酒')
  // The next one waits for this one, which takes long.
  let give = (_answer: Answer) => {}
  voices.summary = () => new Promise((resolve) => (give = resolve))
  await send('晚安')
  await send('早')
  expect(news().slice(1)).toEqual([['周六来我家', '记得带酒', '晚安']])
  voices.summary = () => ({ text: 'NONE' })
  give({ text: '没有值得长期记住的事。' })
  await phone.advance(200)
  expect(news().slice(2)).toEqual([['早']])
  await phone.advance(DAY_MS)
  await send('昨晚睡得好吗')
  expect(summaries().pop()).toMatch(
    /^今天是\[3月4日 周三 12:00\]。.*（3月3日 周二）\n.*\[小满\]: 早\n.*（3月4日 周三）\n（以上早已看过，只作背景。刚说的是：）\n\[小满\]: 昨晚睡得好吗\n/s,
  )
  expect(rt.groupChats.listGroupChats()[0]?.unreadSince).toBeUndefined()
})

test('a member is told no more of its memory than its model reads', async () => {
  const { rt, phone, send, turns } = await openGroup()
  await phone.finish(rt.memories.remember('lin', 'user', ['我怕黑', '我对花生过敏']))
  rt.roles.requireRole('lin').provider.contextWindow = 76
  await send('在吗')
  const { system = '' } = turns().find(({ model }) => model === 'lin') ?? {}
  expect(['我怕黑', '我对花生过敏'].map((line) => system.includes(line))).toEqual([false, true])
  expect(system).toContain('我对花生过敏\n（上面有些事只告诉过你')
})

test('on Android an exhausted account is told once, and a member that hangs is left after 45 s', async () => {
  const { rt, voices, send, addRole, group, turns } = await openGroup({ platform: 'android' })
  for (const name of ['慢的', '好的']) rt.groupChats.addGroupMember(group(), await addRole(name))
  voices.member = ({ model }) =>
    ({ 慢的: never, 好的: { text: '我在' } })[model] ?? { error: { status: 503, message: '当前分组无可用渠道' } }
  const told: string[] = []
  expect(await send('在吗', { onMemberError: ({ message }) => told.push(message) })).toMatchObject({ replies: 3 })
  expect(told.sort()).toEqual([GROUP_EXHAUSTED_TEXT, '这一轮等太久，先跳过'].sort())
  expect(turns()).toHaveLength(5)
})

test('elsewhere a member that failed is asked again in the next pass', async () => {
  const { voices, send } = await openGroup()
  voices.member = ({ model }) => (model === 'su' ? { error: { status: 401, message: '钥匙不对' } } : { text: '我在' })
  const onMemberError = vi.fn()
  await send('在吗', { onMemberError })
  expect(onMemberError.mock.calls).toEqual(
    Array(3).fill([{ memberId: 'su', name: '苏', message: expect.stringMatching(/^API Key 没有通过.*钥匙不对/) }]),
  )
})

test('an interruption keeps what was said; a line that cannot be saved is not kept', async () => {
  const { phone, voices, send, lines } = await openGroup()
  const stop = new AbortController()
  voices.member = ({ model }) => {
    if (model === 'su') return { text: '我先说' }
    stop.abort()
    return never
  }
  expect(await send('@苏 在吗', { signal: stop.signal })).toEqual({ ok: true, replies: 1, interrupted: true })
  const early = new AbortController()
  voices.summary = () => {
    early.abort()
    return never
  }
  const unheard = await send('我今年15岁', { signal: early.signal })
  expect(unheard, 'while what he said is read for his age').toEqual({ ok: true, replies: 0, interrupted: true })
  await expect(send('  ')).rejects.toThrow('消息不能为空')
  phone.native.fail({ method: 'set', how: 'reject', error: { message: '空间不足' } })
  await expect(send('存不下的话')).rejects.toThrow('空间不足')
  expect(lines()).toEqual(['@苏 在吗', '我先说', '我今年15岁'])
})

test('a group that is named after its members loses the name of a deleted one; a chosen title stays', async () => {
  const { rt, phone, create, addRole } = await openGroup()
  const nan = await addRole('楠')
  const title = (id: string) => rt.groupChats.findGroupChat(id)?.title
  const [named, chosen] = [await create('', ['lin', 'su', nan]), await create('苏家的人', ['lin', 'su'])]
  await phone.finish(rt.roles.deleteProfile('su'))
  expect([title(named.id), title(chosen.id)]).toEqual(['林、楠', '苏家的人'])
})

test('nothing is stored for a group that was dissolved, or a role that was deleted, while a member thought', async () => {
  const { rt, phone, id, voices, send, lines, group } = await openGroup()
  voices.summary = () => ({ text: '一件大事' })
  voices.member = async ({ model }) => {
    if (model === 'lin') return { text: '和我没关系。\n\nPASS' }
    await rt.roles.deleteProfile('su')
    return { text: '遗言' }
  }
  await send('在吗')
  expect([lines(), group().memberIds]).toEqual([['在吗'], ['lin']])

  voices.member = async () => {
    if (lines().length === 2) await rt.groupChats.deleteGroupChat(id)
    return { text: '还在吗' }
  }
  await phone.finish(rt.groupTurns.runGroupFollowUp(id, { starterProfileId: 'su' }))
  await phone.advance(200)
  expect([rt.records.db().messages, rt.records.db().memoryEntries]).toEqual([[], []])
})

test('two groups talk side by side: a tool acts for its member in its group, the chat for the active role', async () => {
  const { rt, phone, id, voices, create, group, chat } = await openGroup()
  const other = await create('另一个群')
  voices.member = ({ model, message, toolResults }) => {
    if (toolResults.length) return { text: 'PASS' }
    if (model === 'su' && message.includes('烦')) {
      return { toolCalls: [{ name: 'leave_group_chat', arguments: { reason: '小满嫌我吵。' } }] }
    }
    if (model === 'su' || message.includes('烦')) return { text: 'PASS' }
    return { toolCalls: [{ name: 'block_character', arguments: { characterName: '苏' } }] }
  }
  const first = rt.groupTurns.groupChatSend({ groupId: id, message: '烦不烦' })
  await phone.advance(1)
  await Promise.all([first, rt.groupTurns.groupChatSend({ groupId: other.id, message: '吵架吧' }), chat('lin', '私聊')])
  await phone.advance(200)
  expect(group().memberIds).toEqual(['lin'])
  expect(rt.memories.linesOf('su')[0]?.content).toBe('【群聊「茶话会」】我自己退群了。小满嫌我吵。')
  expect(rt.groupChats.findGroupChat(other.id)?.memberIds).toEqual(['lin', 'su'])
  expect(rt.records.settings().profiles.map(({ character }) => character.blockedIds)).toEqual([['su'], []])
  expect(rt.records.db().messages.find(({ content }) => content === '私聊')?.characterId).toBe('lin')
})

test('from the moment a minor comes in, every word for the group is written under the rule for minors', async () => {
  const { rt, model, voices, send, addRole, lines } = await openGroup()
  const sendTool = () =>
    rt.toolList.listLocalTools({ roleId: 'lin', conversationId: '' }).find(({ name }) => name === 'send_group_message')
  expect(sendTool()?.description).not.toContain(MINOR_RULE)
  await addRole('小北', { prompt: '你是一个 14 岁的初中生' })
  // In no group yet: one reply may bring the minor in and then post.
  expect(sendTool()?.description).toMatch(/有小北在的群（刚建的.*【未成年】/)
  voices.member = ({ system, toolResults }) => {
    if (system.includes(MINOR_RULE)) return { text: '欢迎' }
    if (toolResults.length) return { text: '大人的话' }
    return { toolCalls: [{ name: 'invite_to_group_chat', arguments: { memberNames: ['小北'] } }] }
  }
  await send('叫个人来')
  expect(new Set(lines())).toEqual(new Set(['叫个人来', '欢迎']))
  expect(model.asked.slice(2).every(({ system }) => system.includes(MINOR_RULE))).toBe(true)
  expect(sendTool()?.description).toMatch(/「茶话会」.*【未成年】/)
})

test('an age told in a group holds in private chats too', async () => {
  const { rt, phone, id, voices, send } = await openGroup()
  await phone.finish(rt.groupChats.updateGroupChat(id, { title: '吃，喝！玩(乐)' }))
  voices.member = () => ({ text: '好' })
  voices.summary = () => ({ text: '小满今年29岁，有个5岁的女儿。' })
  await send('说说我自己')
  expect(rt.roles.isWithMinor('su')).toBe(false)
  voices.summary = () => ({ text: '小满说自己其实才15岁。' })
  await send('其实我才15岁')
  expect(rt.roles.isWithMinor('su')).toBe(true)
})

test('whoever leaves a group that was dissolved meanwhile stays in the others', async () => {
  const { rt, phone, id, voices, create } = await openGroup()
  const other = await create('另一个群')
  voices.member = async ({ toolResults }) => {
    if (toolResults.length) return { text: 'PASS' }
    await rt.groupChats.deleteGroupChat(id)
    return { toolCalls: [{ name: 'leave_group_chat', arguments: {} }] }
  }
  await phone.finish(rt.groupTurns.runGroupFollowUp(id, { starterProfileId: 'lin' }))
  expect(rt.groupChats.findGroupChat(other.id)?.memberIds).toEqual(['lin', 'su'])
})

test("a member's tool is not announced as that of the chat which set the group talking", async () => {
  const { phone, voices, chat } = await openGroup()
  const told: unknown[] = []
  phone.events.on('morvik-tool-start', (detail) => told.push(detail))
  const uses =
    (name: string, input: Record<string, unknown>): Voice =>
    ({ toolResults }) =>
      toolResults.length ? { text: 'PASS' } : { toolCalls: [{ name, arguments: input }] }
  voices.summary = uses('send_group_message', { message: '喂' })
  voices.member = uses('block_character', { characterName: '林' })
  await chat('lin', '去群里说一声')
  await phone.advance(1000)
  expect(told).toEqual([
    { name: 'send_group_message', title: '往群里发消息', conversationId: expect.any(String) },
    expect.objectContaining({ name: 'block_character', elsewhere: true }),
  ])
})

test('roles found groups, invite, read and leave by name', async () => {
  const { rt, use, addRole, group, send } = await openGroup({ platform: 'android' })
  const nan = await addRole('南屿')
  await addRole('睡着的', { dormant: true })
  await send('他来之前')
  await expect(use('create_group_chat', { memberNames: ['王', '睡'] })).rejects.toThrow('没找到这些角色：王、睡')
  expect(await use('create_group_chat', { memberNames: [' 南 ', '南屿', '王'] })).toMatchObject({
    group: { title: '林、南屿', members: ['林', '南屿'] },
    skipped: ['王'],
  })
  await expect(use('invite_to_group_chat', { memberNames: ['王'], groupTitle: '茶' }, nan)).rejects.toThrow('王')
  expect(group().memberIds).toEqual(['lin', 'su', nan])
  expect(await use('read_group_chats', { groupTitle: '茶话会群' }, nan)).toMatchObject({
    groups: [{ recentMessages: [] }],
  })

  await use('create_group_chat', { memberNames: ['苏'], title: '第三个' })
  expect(await use('read_group_chats', {})).toMatchObject({
    note: expect.stringContaining('3 个群'),
    groups: [{ title: '第三个' }, { title: '茶话会', recentMessages: [{ from: '小满', text: '他来之前' }] }],
  })
  await expect(use('read_group_chats', { groupTitle: '南屿' }, 'su')).rejects.toThrow('没找到这个群')
  await expect(use('leave_group_chat', { groupTitle: '南屿' }, 'su')).rejects.toThrow('你不在叫「南屿」的群里')
  expect(await use('leave_group_chat', {}, 'su')).toMatchObject({ group: '第三个' })

  rt.roles.patchCharacter('su', { dormant: true })
  await expect(use('send_group_message', { message: '梦话' }, 'su')).rejects.toThrow('正在休眠')
  rt.roles.isPossessAsleep = () => true
  await expect(use('send_group_message', { message: '半夜' })).rejects.toThrow('现在是睡觉/休眠时段')
})

test('a role that posts joins the group, and the others of the practice model answer it', async () => {
  const { rt, phone, voices, use, addRole, group } = await openGroup()
  const nan = await addRole('南屿')
  voices.member = voices.summary = createRolePlay()
  const senders: unknown[] = []
  phone.events.on('morvik-group-message', (told) =>
    senders.push((told as { message: { senderId: string } }).message.senderId),
  )
  await expect(use('send_group_message', { message: '喂', groupTitle: '别的' }, nan)).rejects.toThrow(
    '现有的群：茶话会',
  )
  await use('send_group_message', { message: '周六一起去海边' }, nan)
  await phone.advance(1000)
  expect(group().memberIds).toContain(nan)
  expect([senders[0], new Set(senders.slice(1))]).toEqual([nan, new Set(['lin', 'su'])])
  expect(rt.memories.linesOf('su')[0]?.content).toContain('周六一起去海边')
})
