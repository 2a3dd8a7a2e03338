import { expect, test, vi } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { EMPTY_REPLY, type ModelReply } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import { DAY_MS, localToday } from '#src/runtime/basics/date-rules'
import { createPhoneRecordMembers } from './members'
import { checkPhoneWallpaper } from './wallpaper-rules'

const start = async (platform: PlatformName = 'android') => {
  const app = await startWithTools({ platform })
  const { rt, phone } = app
  await phone.finish(rt.saveSettings({ aiPhoneEnabled: true }))
  Object.assign(rt.records.settings().tools, {
    add_phone_wishlist_item: 'allow',
    add_browser_history: 'allow',
    record_period_log: 'allow',
  })
  return { ...app, roleId: rt.roles.activeRoleId(), members: createPhoneRecordMembers(rt) }
}

test('a role has one passcode for life, which only it can tell', async () => {
  const { rt, phone, use, roleId, members, anotherRole } = await start()
  expect(members.phoneHasPasscode(roleId)).toBe(false)
  expect(await phone.finish(members.verifyPhonePasscode(roleId, ''))).toBe(false)
  const { passcode } = await use('check_phone_passcode')
  expect(passcode).toMatch(/^[1-9]\d{3}$/)
  await anotherRole()
  expect(await use('reveal_phone_passcode')).toEqual({ ok: true, passcode })
  expect(await members.verifyPhonePasscode(roleId, ` ${passcode} `)).toBe(true)
  expect(await members.verifyPhonePasscode('gone', '')).toBe(false)
  expect(members).not.toHaveProperty('ensurePhonePasscode')

  rt.records.settings().tools.reveal_phone_passcode = 'deny'
  await expect(use('check_phone_passcode')).rejects.toThrow('not offered')
})

test('all roles share five peeks a day', async () => {
  const { phone, roleId, members, anotherRole } = await start()
  const other = await anotherRole()
  const peek = (id: string) => phone.finish(members.peekPhone(id))
  await expect(peek('gone')).rejects.toThrow('角色不存在')
  for (const id of [roleId, roleId, other.roleId, roleId, other.roleId]) await peek(id)
  await expect(peek(roleId)).rejects.toThrow('今天已经偷看过 5 次了，明天再来吧。')
  await phone.advance(DAY_MS)
  expect(members.getPhonePeekRemaining()).toBe(5)
  expect(await peek(roleId)).toEqual({ ok: true, remaining: 4 })
})

test('a role writes into its own phone, whole characters only, and the oldest page goes', async () => {
  const { rt, phone, use, roleId, members, anotherRole } = await start()
  const other = await anotherRole()
  const phoneDiary = Array.from({ length: 200 }, (_, at) => ({ id: `${at}`, content: '旧', createdAt: at }))
  rt.roles.patchCharacter(other.roleId, { phoneDiary })
  await use('write_phone_diary', { content: ` ${'雨'.repeat(799)}🌧` }, other)
  const diary = members.getPhoneDiary(other.roleId)
  expect([diary.length, diary[0]?.content, diary[199]?.id]).toEqual([200, '雨'.repeat(799), '1'])
  expect(members.getPhoneDiary(roleId)).toEqual([])

  await phone.finish(members.deletePhoneDiaryEntry(other.roleId, '1'))
  await expect(members.deletePhoneDiaryEntry(other.roleId, '1')).rejects.toThrow('这篇日记已经不在了')
  await expect(use('add_phone_wishlist_item', { content: ' ' })).rejects.toThrow('心愿单内容不能为空')
  await expect(use('add_browser_history', { title: '雨' })).rejects.toThrow('网址不能为空')
  await use('add_browser_history', { title: '雨', url: 'a.example' })
  expect(members.getBrowserHistory(roleId)).toMatchObject([{ title: '雨', url: 'a.example', site: '' }])
})

test.each([
  ['android', true, true],
  ['ios', false, true],
  ['web', true, false],
] as const)('on %s a turn has the diary: %s, the wallpaper: %s', async (platform, diary, wallpaper) => {
  const { rt, roleId } = await start(platform)
  const offered = async (ownChat: boolean) => {
    const context = { roleId, conversationId: '', ownChat }
    const names = await rt.toolList.toolNamesForTurn([{ role: 'user', content: '你好' }], context)
    return ['write_phone_diary', 'set_phone_wallpaper'].map((name) => names.includes(name))
  }
  expect([await offered(true), await offered(false)]).toEqual([
    [diary, wallpaper],
    [diary, false],
  ])
  rt.records.settings().aiPhoneEnabled = false
  expect(await offered(true)).toEqual([false, false])
})

test('the wallpaper is a preset or a picture in the text itself', async () => {
  const { rt, use, roleId } = await start()
  const set = (input: object) => use('set_phone_wallpaper', input, { ownChat: true })
  await set({ source: 'preset', presetId: 'apple-blue' })
  await expect(set({ source: 'preset', presetId: 'pear' })).rejects.toThrow('请选择已有默认壁纸')
  expect(rt.roles.requireRole(roleId).character.phoneWallpaper).toBe('phone-wallpapers/apple-blue.jpg')

  const longest = 'data:image/png;base64,'.padEnd(5_000_000, 'A')
  expect(checkPhoneWallpaper(longest) === longest).toBe(true)
  for (const refused of [
    `${longest}A`,
    'data:image/gif;base64,AAAA',
    'data:image/png;base64,AA"),url(//a.example',
    'https://a.example/a.png',
    '/phone-wallpapers/apple-blue.jpg',
  ]) {
    await expect(rt.phoneRecords.setPhoneWallpaper(roleId, refused)).rejects.toThrow('请选择默认壁纸或上传图片')
  }
})

test.each([
  [10, '正处于生理期第 10 天'],
  [11, '目前不在经期'],
  [26, '距下次月经大约还有 3 天'],
  [30, '晚了几天'],
  [43, '晚了几天'],
])('whose period began %i days ago, and was never closed, is told so: %s', async (day, sentence) => {
  const { rt, phone, roleId, members } = await start()
  await phone.finish(members.savePeriodTrackerConfig({ shareWithAi: true }))
  await phone.finish(members.addPeriodLog(localToday(phone.clock.now() - (day - 1) * DAY_MS)))
  expect(rt.prompts.buildChatPrompt(roleId, '2026-03-03', { toolNames: [] })).toContain(sentence)
})

test('a period that was ended is over for the roles, before its usual days are', async () => {
  const { rt, phone, roleId, members } = await start()
  await phone.finish(members.savePeriodTrackerConfig({ shareWithAi: true }))
  const dayAgo = (days: number) => localToday(phone.clock.now() - days * DAY_MS)
  await phone.finish(members.addPeriodLog(dayAgo(3)))
  await phone.finish(members.endPeriodLog(members.getPeriodTracker().status.activeLogId, dayAgo(1)))
  expect(rt.prompts.buildChatPrompt(roleId, '2026-03-03', { toolNames: [] })).toContain('目前不在经期')
})

test('nobody hears for months that she is late, only since she no longer keeps the log', async () => {
  const { rt, phone, roleId, members } = await start()
  await phone.finish(members.savePeriodTrackerConfig({ shareWithAi: true }))
  await phone.finish(members.addPeriodLog(localToday(phone.clock.now() - 43 * DAY_MS)))
  expect(rt.prompts.buildChatPrompt(roleId, '2026-03-03', { toolNames: [] })).not.toContain('生理期')
})

test('a role keeps the period log only while it is shared, and ends none before it began', async () => {
  const { rt, phone, use, roleId, members } = await start()
  const told = () =>
    rt.joins.promptRows.period?.({ role: rt.roles.requireRole(roleId), toolNames: [], userName: '小满' } as never)
  await phone.finish(members.addPeriodLog('2026-01-01'))
  await expect(use('record_period_log', { action: 'start' })).rejects.toThrow('not offered')
  expect(told()).toBe('')

  await phone.finish(members.savePeriodTrackerConfig({ shareWithAi: true, cycleLengthDays: '99' }))
  expect(told()).toContain('【生理期状态】')
  await use('record_period_log', { action: 'start', date: '2026-02-01' })
  expect(await use('record_period_log', { action: 'start', date: '2026-02-01' })).toMatchObject({ skipped: true })
  await use('record_period_log', { action: 'end', date: '2026-01-05' })
  await expect(use('record_period_log', { action: 'end', date: '2026-01-06' })).rejects.toThrow('没有正在进行中')
  expect(members.getPeriodTracker()).toMatchObject({
    cycleLengthDays: 60,
    periodLengthDays: 5,
    logs: [
      { startDate: '2026-02-01', endDate: '' },
      { startDate: '2026-01-01', endDate: '2026-01-05' },
    ],
  })

  const context = { roleId, conversationId: '' }
  const listedBefore = rt.toolList.listLocalTools(context).find(({ name }) => name === 'record_period_log')!
  await phone.finish(members.savePeriodTrackerConfig({ shareWithAi: false }))
  const late = rt.toolRunner.runTool(listedBefore, { action: 'start', date: '2026-02-01' }, context)
  await expect(phone.finish(late)).rejects.toThrow('没有分享')
})

test('a full period log drops its earliest start, not the first that was entered', async () => {
  const { rt, phone, members } = await start()
  const logs = Array.from({ length: 100 }, (_, at) => ({ id: `${at}`, startDate: `${2020 - at}-01-01`, endDate: '' }))
  rt.records.settings().periodTracker.logs = logs
  await phone.finish(members.addPeriodLog('2021-01-01T08:00'))
  const starts = members.getPeriodTracker().logs.map(({ startDate }) => startDate)
  expect([starts.length, starts[0], starts[99]]).toEqual([100, '2021-01-01', '1922-01-01'])
})

const startPeeking = async (...answers: (string | Error)[]) => {
  const app = await start()
  const { rt, roleId, members } = app
  rt.roles.requireRole(roleId).provider.apiKey = 'key'
  const ask = vi.spyOn(rt.models, 'askModel').mockImplementation(async () => {
    const text = answers.shift()
    if (text instanceof Error) throw text
    return { text } as ModelReply
  })
  vi.spyOn(rt.records, 'persistDb').mockResolvedValue()
  return { ...app, ask, react: () => members.getPhonePeekReaction(roleId), stored: () => rt.records.db().messages }
}

test.each([
  ['snatches', ['未命名：还我！', '判断如下：{"kickOut":true}'], { text: '还我！', kickOut: true }],
  ['lets it be', ['哼', '{"kickOut":"false"}'], { text: '哼', kickOut: false }],
  ['has an audit without JSON', ['还我！', 'true'], { text: '还我！', kickOut: false }],
  ['has an audit that fails', ['还我！', new Error('503')], { text: '还我！', kickOut: false }],
  ['says too much', [`${'哼'.repeat(199)}😤`, '{}'], { text: '哼'.repeat(199), kickOut: false }],
  ['says nothing', [EMPTY_REPLY], null],
  ['cannot be reached', [new Error('503')], null],
])('a role that is peeked at and %s', async (_, answers, result) => {
  const { rt, roleId, react, stored, ask } = await startPeeking(...answers)
  rt.unprompted.conversationFor(roleId)
  expect(await react()).toEqual(result)
  // Its own words alone would not tell it later what they were about.
  const event = { event: true, content: expect.stringContaining('偷偷翻看了你的手机') }
  expect(stored()).toMatchObject(result ? [event, { content: result.text, role: 'assistant', proactive: true }] : [])
  for (const [, , , options] of ask.mock.calls) expect(options).toMatchObject({ tools: false, timeLimitMs: 90_000 })
})

test('a reaction makes no chat, and needs a key', async () => {
  const { rt, roleId, react, stored, ask } = await startPeeking('喂。', '{}', '喂。')
  expect([await react(), stored()]).toEqual([{ text: '喂。', kickOut: false }, []])
  expect(ask.mock.calls[0]![1][0]!.content, 'in the night it says so').toMatch(/现在是\[.+ 周. \d\d:\d\d\]/)
  rt.roles.requireRole(roleId).provider.apiKey = ''
  expect(await react()).toBeNull()
})
