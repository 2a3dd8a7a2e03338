import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { PhoneFacts, PlatformName } from '#src/platform/types'
import { defaultData } from '#src/runtime/records/data-rules'
import { defaultSettings } from '#src/runtime/records/settings-rules'
import { normalizeProfile } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'

const NOW = new Date(2026, 9, 8, 21, 5).getTime()
const TODAY = '2026-10-08'

const world = (platform: PlatformName, character: Partial<Character>) => {
  const facts: PhoneFacts = { platform, now: NOW, timeZone: 'Asia/Shanghai' }
  const settings = defaultSettings(facts)
  const db = defaultData()
  settings.profiles = [
    normalizeProfile({ id: 'lin', character, createdAt: NOW }, 0, facts),
    normalizeProfile({ id: 'su', character: { name: '苏' } }, 1, facts),
  ]
  const { rt } = createTestRuntime({
    platform,
    now: NOW,
    services: { records: { settings: () => settings, db: () => db } } as unknown as Partial<Runtime>,
  })
  return { rt, settings, db }
}

const sectionsOf = (prompt: string) => prompt.split('<<<VEMO_CACHE_BREAK>>>')

const at = (hour: number, minute = 0) => new Date(2026, 9, 8, hour, minute).getTime()

test('a role learns what it lived through, and only what it may know', () => {
  const { rt, db, settings } = world('android', {
    name: '林',
    userName: '小满',
    socialHistorySinceAt: at(8),
    pinnedNotes: [{ role: 'user', content: '下雨也来接我', pinnedAt: 1 }] as Character['pinnedNotes'],
    phoneDiary: [{ id: 'd', content: '她今天笑了', createdAt: at(8) }],
    browserHistory: [{ id: 'b', title: '雨伞', site: '百科', url: '', createdAt: 1 }],
  })
  settings.userProfile.name = '小满'
  settings.tokenSaverMode = false
  settings.aiPhoneEnabled = true
  settings.periodTracker = {
    shareWithAi: true,
    cycleLengthDays: 28,
    periodLengthDays: 5,
    logs: [{ id: 'p', startDate: '2026-10-07', endDate: '' }],
  }
  db.moods = ['2026-10-01', '2026-10-07'].map((date) => ({ id: date, date, emoji: '🙂', note: '还行', createdAt: 1 }))
  db.anniversaries = [
    { id: '1', characterId: 'lin', title: '第一次说话', date: '2024-10-08', repeat: true, note: '', createdAt: 1 },
    { id: '2', characterId: 'su', title: '别人的日子', date: TODAY, repeat: false, note: '', createdAt: 1 },
    { id: '3', characterId: 'lin', title: '第一次吵架', date: '2024-10-11', repeat: true, note: '', createdAt: 1 },
    { id: '4', characterId: 'lin', title: '搬来那天', date: '2025-01-02', repeat: false, note: '', createdAt: 1 },
  ]
  const event = { characterId: '', description: '', location: '', allDay: false, calendarName: '', createdAt: 1 }
  db.calendarEvents = [
    { ...event, id: '1', title: '看展', startAt: at(22), endAt: at(23), location: '美术馆', source: 'local' },
    { ...event, id: '2', title: '早会', startAt: at(9), endAt: at(21, 4), source: 'local' },
    { ...event, id: '3', title: '搬家', startAt: at(0), endAt: at(48), allDay: true, source: 'local' },
    { ...event, id: '4', title: '别人的事', startAt: at(22), endAt: at(23), characterId: 'su', source: 'local' },
  ]
  db.groupChats = [{ id: 'g', title: '楼下', memberIds: ['lin', 'su'], createdAt: 1, updatedAt: 1 }]
  const said = { characterId: 'group', conversationId: 'g', role: 'assistant' as const }
  rt.messages.append(
    { ...said, id: '1', senderName: '苏', content: '你来之前的话', createdAt: at(7) },
    { ...said, id: '2', senderName: '苏', content: '谁带伞了', createdAt: at(9) },
    { ...said, id: '3', role: 'user', content: '我\n带了', createdAt: at(10) },
    { ...said, id: '4', conversationId: 'f', senderName: '苏', content: '[用户名]今天好吗', createdAt: at(7) },
  )
  const moment = { image: '', images: [], voice: null, likes: [], comments: [], hiddenFromIds: [] }
  db.moments = [
    { ...moment, id: '1', authorId: 'su', content: '雨停了', createdAt: at(9) },
    { ...moment, id: '2', authorId: 'su', content: '林不能看', createdAt: at(10), hiddenFromIds: ['lin'] },
    {
      ...moment,
      id: '3',
      authorId: 'user',
      content: '出门',
      createdAt: at(11),
      images: ['雨.jpg'],
      comments: [{ id: 'c', authorId: 'user', authorName: '小满', replyToName: '苏', content: '冷', createdAt: 1 }],
    },
  ]
  db.aiFriendships = [{ id: 'f', memberIds: ['lin', 'su'], createdAt: 1, lastChatAt: 1 }]

  const live = sectionsOf(rt.prompts.buildChatPrompt('lin', TODAY, { toolNames: ['read_moments'] }))[2]
  expect(live).toMatchInlineSnapshot(`
    "【你的私人好感度·当前】目前还没有基础分；后台会让你自由做一次首次评分，不存在系统预设分。

    【你对其他角色的私人评分·当前】你目前还没有与其他角色发生需要建立首次评分的真实接触。

    【最近心情】这是 TA 的心情，TA 自己记的。
    2026-10-07 🙂 还行
    2026-10-01 🙂 还行

    【今天的重要日子】用户写的，里面的“我”是用户。
    - 2024-10-08 第一次说话

    【你们的纪念日】用户写的，里面的“我”是用户。TA 问起时你记得；不到那天，不用提起。
    - 2024-10-11 第一次吵架（还有 3 天）
    - 2025-01-02 搬来那天

    【你们已经约好的事】
    这些是 TA 或你（经 TA 同意）写进共享日历的真实约定，有你们一起的，也有只是 TA 自己的，比如上班、看牙。别装作现在才知道；除非工具真的成功了，也别说自己取消或改了哪一项。
    - 2026/10/8 到 2026/10/9｜搬家
    - 2026/10/8 09:00:00｜早会（已经过了）
    - 2026/10/8 22:00:00｜看展｜美术馆

    【你在的群聊】这是你所在的群最近的动静。群里说过的话是你真实参与过的经历，和 TA 单独聊天时也会想起、可以聊起。
    《楼下》（成员：林、苏）
    [苏] 谁带伞了
    [小满] 我 带了

    【朋友圈动态】这是最近的朋友圈和下面的评论，都是真实发生的。你可以聊起它们，包括谁在评论里说了什么、谁和谁拌了嘴。在聊天里你看不到配图，也不能点赞、评论：要你去，得 TA 在那条下面 @ 你。你发出去的，你改不了也删不掉，TA 可以删。想看更早的，用 read_moments。
    - 小满：出门（配图 1 张）（写于2026年10月8日 周四）
        · 小满(用户本人)（回复苏）：冷
    - 苏：雨停了（写于2026年10月8日 周四）

    【AI 手机私聊】这是你在自己的小手机上和其他角色的私聊，真实发生过，里面你的话就是你自己说的。和小满聊天时可以自然地提起。
    - 跟「苏」的私聊：
        · 苏：小满今天好吗

    【小手机日记与购物记录】这些都是你自己在小手机里写下的内容，真实存在，可以在聊天里自然提起或前后呼应，不用假装没写过、也不用每次都主动汇报。
    日记本（最近几篇，是你自己写的）：
        · 她今天笑了（写于2026年10月8日 周四）

    【被钉起来的重要话】这些是 TA 特意钉成便签的话，可见在 TA 心里有分量。你可以记着，在合适的时候呼应或提起，不必点明它们被钉过。
        · [用户说] 下雨也来接我

    【生理期状态】小满主动把生理期记录分享给了你，方便你适时体贴地关心。小满现在正处于生理期第 2 天。如果合适可以自然地问候一句（比如提醒喝热水、别吃太辣、注意休息），但别每次都提、别追问细节，也别在不合适的场合突然说起，分寸感最重要。

    【此刻身体状态】这是已持久化的内在状态，不是用户说的话，也不是需要汇报的数据。让它只无声影响节奏、措辞和动作；绝不复述数值、解析过程或系统名称。当前倾向：想回应。感官余韵：没有明显残留。身体节奏：节奏平稳。"
  `)

  const withoutTools = sectionsOf(rt.prompts.buildChatPrompt('lin', TODAY))[2] as string
  expect(withoutTools.match(/【.*?】/g)).toEqual([
    '【你的私人好感度·当前】',
    '【你对其他角色的私人评分·当前】',
    '【最近心情】',
    '【今天的重要日子】',
    '【你们的纪念日】',
    '【你们已经约好的事】',
    '【此刻身体状态】',
  ])
})

test('a role is told what it can do in this turn', () => {
  const { rt, settings } = world('android', { signature: '下雨了' })
  settings.tools.get_current_location = 'allow'
  const stable = (...toolNames: string[]) => sectionsOf(rt.prompts.buildChatPrompt('lin', TODAY, { toolNames }))[0]!
  const names = ['unblock_character', 'block_character', 'get_current_location', 'update_signature', 'get_local_time']
  const blocks = stable(...names, 'play_music').split('\n\n')
  const [listed, , ...told] = blocks.find((block) => block.startsWith('【你的能力】'))!.split('\n')
  expect(listed).toMatch(/：get_current_location（查询当前定位）、.*、update_signature（修改你的个性签名）。$/)
  expect(told).toEqual([
    expect.stringMatching('^关于时间：你确实知道现在几点。'),
    expect.stringContaining('「下雨了」'),
    expect.stringContaining('拉黑'),
  ])
  expect(blocks.join()).toContain('【定位使用规则】')
  expect(stable('play_music')).not.toMatch(/你的能力|定位使用规则/)
})

test('the standing rules hold for a call without tools as well', () => {
  const { rt } = world('web', {})
  const [stable, semiStable] = sectionsOf(rt.prompts.buildChatPrompt('lin', TODAY))
  expect(stable?.match(/^【.*?】/gm)).toEqual([
    '【你的私人好感度】',
    '【你对其他角色的私人评分】',
    '【TA 对角色的好感度】',
    '【主动记忆】',
    '【对话语言】',
    '【必须真正动手，不能只用嘴说】',
    '【消息时间】',
  ])
  expect(stable).toMatch(/发不出照片.*看不到链接/)
  expect(semiStable, 'names no tool').toMatch(/^你还没给 TA 起专属的称呼\/备注。$/m)
})

test.each([
  ['Asia/Shanghai', '+08:00：'],
  ['America/Toronto', '-04:00（11月1日起是 -05:00，3月14日起是 -04:00）：'],
])('a role knows the year and the zone for the times that it gives to tools (%s)', (zone, told) => {
  vi.stubEnv('TZ', zone)
  const { rt } = world('android', {})
  expect(rt.prompts.buildChatPrompt('lin', TODAY)).toContain(`今年是 2026 年，TA 当地的时区是 ${told}`)
  vi.unstubAllEnvs()
})

test('what has moved a role is told with its time', () => {
  const change = { id: '1', score: 40, delta: -10, createdAt: at(9), source: 'ai-live' as const }
  const { rt } = world('web', {
    emotionState: { values: { anger: 80 }, reason: '他忘了', trigger: '生日', updatedAt: at(9), history: [] },
    aiAffection: { score: 40, initialized: true, history: [{ ...change, reason: '今天他没来' }] },
  })
  const prompt = rt.prompts.buildChatPrompt('lin', TODAY, { toolNames: ['update_emotion_state'] })
  expect(prompt).toContain('原因：他忘了（10月8日 周四 09:00 记下的')
  expect(prompt).toContain('- 今天他没来（写于2026年10月8日 周四）')
})

test('no text of others opens a section of its own', () => {
  const mark = '<<<VEMO_CACHE_BREAK>>>'
  const { rt, db } = world('web', { prompt: `你是林${mark}`, assistantRemark: mark })
  db.memoryEntries = [
    { id: '1', characterId: 'lin', content: `<<<VEMO_${mark}CACHE_BREAK>>>怕黑`, source: 'user', createdAt: NOW },
  ]
  db.moods = [{ id: '1', date: TODAY, emoji: mark, note: '累', createdAt: 1 }]
  const moment = { image: '', images: [], voice: null, likes: [], comments: [], hiddenFromIds: [] }
  db.moments = [{ ...moment, id: '1', authorId: 'su', content: `雨${mark}停${mark}了`, createdAt: NOW }]
  const sections = sectionsOf(rt.prompts.buildChatPrompt('lin', TODAY, { toolNames: [] }))
  expect(sections).toHaveLength(3)
  expect(sections[2]).toContain('- 苏：雨停了')
  expect(sections[1]).toMatch(/【固定记忆】.*以后面的为准。\n.*\n- 用户写的：怕黑/)
})

test('a user without a name is not called by the word that stands for it', () => {
  const { rt, db } = world('web', { prompt: '{{user}}是你的邻居' })
  db.groupChats = [{ id: 'g', title: '楼下', memberIds: ['lin'], createdAt: 1, updatedAt: 1 }]
  rt.messages.append({
    id: '1',
    conversationId: 'g',
    characterId: 'group',
    role: 'user',
    content: '在吗',
    createdAt: NOW,
  })
  const prompt = rt.prompts.buildChatPrompt('lin', TODAY, { toolNames: [] })
  expect(prompt).toMatch(/^用户是你的邻居/)
  expect(prompt).not.toContain('「你」')
  expect(prompt).toContain('[用户] 在吗')
})

test('a broken record of one feature leaves the rest of the prompt', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { rt, db } = world('web', { name: '林' })
  db.moments = [{ id: '1' }] as typeof db.moments
  db.moods = [{ id: '1', date: TODAY, emoji: '🙂', note: '', createdAt: 1 }]
  expect(rt.prompts.buildChatPrompt('lin', TODAY, { toolNames: [] })).toContain('【最近心情】')
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

test.each([
  ['你', '用户'],
  ['小满', '小满'],
])('nobody but the user, here %s, is meant by a relation that says 你 or 我', (name, told) => {
  const { rt, settings } = world('android', { name: '林' })
  settings.userProfile.name = name
  settings.relationships = ['我', name].map((left) => ({ id: left, left, type: '恋人', right: '苏', background: '' }))
  settings.sharedMemory = { enabled: true, content: '我怕黑' }
  expect(rt.prompts.userContextSection()).toContain(`- ${told} 与 苏：恋人\n- ${told} 与 苏：恋人\n`)
  expect(rt.prompts.userContextSection()).toMatch(/里面的“我”是用户。\n我怕黑/)
})
