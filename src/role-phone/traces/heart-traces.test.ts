import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { runOfferedTool } from '#dev/phone/apps/test-tools'
import { eventually } from '#dev/phone/eventually'
import { passUntil } from '#dev/phone/test-clock'
import { buildOfflinePushProfiles } from '#src/presence/ios/role-briefs'
import { storeEvents } from '#src/presence/ios/store-events'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { recordVisit } from '#src/town/places/visit-rules'
import { readMemo } from './heart-trace-rules'
import './trace-writer'

const MEMO = { text: '好的。{"title":"伞","content":"~~想你~~没事"}' }
const FULL = Array.from({ length: 500 }, (_, at) => ({ id: `${at}`, title: '旧', content: '旧', createdAt: at }))

/** At noon; 林's day is due from 11:00, and the user has sent a word and a picture. */
const start = async ({ lin: more, ...options }: RolesOptions = {}) => {
  const heartTraceSettings = { time: '11:00' }
  const app = await startWithRoles({
    platform: 'android',
    settings: { aiPhoneEnabled: true },
    lin: { heartTraceSettings, ...more },
    ...options,
  })
  const { rt, phone, model } = app
  const said = { conversationId: 'c', characterId: 'lin', role: 'user', createdAt: phone.clock.now() - 1000 } as const
  rt.messages.append({ ...said, id: '1', content: '下雨了' }, { ...said, id: '2', content: '', image: 'x' })
  model.usual = () => MEMO
  const requests = () => model.asked.filter(({ system }) => system.includes('的身份写私人心痕'))
  const startTimer = rt.heartTraces.start
  rt.heartTraces.start = () => {}
  const noon = phone.clock.now()
  const run = (later = 0) => passUntil(phone, rt.heartTraces.runDueHeartTraces(noon + later))
  return { ...app, run, startTimer, requests, lin: () => rt.roles.requireRole('lin').character }
}

test('a due memo is written once, by the role’s own model, however many runs overlap', async () => {
  const { run, requests, lin, rt, phone } = await start({ lin: { prompt: '常给{{user}}送伞。' } })
  await phone.finish(rt.roles.switchProfile('su'))
  const told: unknown[] = []
  phone.events.on('vemo-phone-memos-changed', (detail) => told.push(detail))
  await Promise.all([run(), run()])
  await run()
  expect(lin().phoneMemos).toMatchObject([{ title: '伞', trigger: 'daily', traceDay: '2026-03-03', catchUp: false }])
  expect(lin().heartTraceState).toMatchObject({ dailyDay: '2026-03-03', pendingDaily: null, retryAfter: 0 })
  expect(requests()).toMatchObject([{ model: 'lin', tools: [], message: '（此前发送过一张图片，现在看不到了）' }])
  expect(requests()[0]?.system).toContain('常给小满送伞。')
  expect(told).toEqual([{ owner: 'lin' }])
})

test('the app looks for due memos by itself', async () => {
  const { rt, phone, lin, startTimer } = await start({
    lin: { heartTraceSettings: { time: '11:00', idleMinutes: 15, cooldownMinutes: 30 } },
  })
  rt.heartTraces.start = startTimer
  await eventually(async () => {
    await phone.advance(2 * MINUTE_MS)
    expect(
      lin()
        .phoneMemos?.map(({ trigger }) => trigger)
        .slice(0, 2),
    ).toEqual(['daily', 'idle'])
  })
})

test('what the user says to a role in the town breaks the silence', async () => {
  const { rt, phone, run, requests } = await start({ lin: { heartTraceSettings: { daily: false } } })
  const town = await rt.town.changes()
  const at = phone.clock.now()
  const visits = ['user', 'lin', 'su'].map((actor) => ({ actor, placeId: 'cafe', at, key: actor }))
  await phone.finish(town.mutate((state) => visits.reduce(recordVisit, { ...state, enabled: true })))
  await phone.advance(60 * MINUTE_MS)
  await phone.finish(town.citySceneSend(rt.town.state().scenes[0]!.id, '你看海'))
  await run(150 * MINUTE_MS)
  expect(requests()).toEqual([])
  await run(200 * MINUTE_MS)
  expect(requests()).toHaveLength(1)
})

test.each<[string, RolesOptions]>([
  ['in a browser', { platform: 'web' }],
  ['without the phone', { settings: {} }],
  ['without the permission', { settings: { aiPhoneEnabled: true, tools: { write_phone_memo: 'deny' } } }],
  ['while the role is dormant', { lin: { dormant: true } }],
])('nothing is written %s', async (_case, options) => {
  const { run, requests } = await start(options)
  await run()
  expect(requests()).toEqual([])
})

test('an iPhone leaves the writing to its backend, and no run begins while the app is hidden', async () => {
  const { rt, phone, run, requests } = await start({ platform: 'ios' })
  rt.offlinePush.configured = () => true
  await run()
  rt.offlinePush.configured = () => false
  phone.hide()
  await run()
  expect(requests()).toEqual([])
  phone.show()
  await eventually(async () => {
    await phone.advance(50)
    expect(requests()).toHaveLength(1)
  })
})

test.each([
  ['不想写', 'model_invalid_output'],
  ['{"content":"一"} {"content":"二"}', 'model_invalid_json'],
  [JSON.stringify({ content: '长'.repeat(3001) }), 'generation_or_save_failed'],
])('an unusable answer costs a quarter of an hour, and the day keeps its lines (%#)', async (text, code) => {
  const { rt, run, model, requests, lin } = await start()
  model.answers.push({ text })
  await run()
  expect(lin().heartTraceState?.lastError?.code).toBe(code)
  rt.messages.append({ ...rt.records.db().messages[0]!, id: '3', content: '后来的话' })
  await run(14 * MINUTE_MS)
  expect(requests()).toHaveLength(1)
  await run(15 * MINUTE_MS)
  expect([lin().phoneMemos?.length, requests()[1]?.message]).toEqual([1, '（此前发送过一张图片，现在看不到了）'])
})

test.each([
  ['{"title":"伞","content":"他说"带伞"，\n我没带。",}', '他说"带伞"，\n我没带。'],
  ['三个小时了。\n~~我没有在等。~~', '三个小时了。\n~~我没有在等。~~'],
  ['对不起。昨天那句话是我不好，可我不能告诉你。', '对不起。昨天那句话是我不好，可我不能告诉你。'],
  ['```\n想他\n```', '想他'],
  ['写了又删。', '写了又删。'],
  ['**标题**：伞\n**内容**：他没带。\n我也没说。', '他没带。\n我也没说。'],
  ['抱歉，这个我帮不了。', ''],
  ['抱歉，我不能写这样的东西。', ''],
  ['作为一个AI，我没有真实的情感。', ''],
  ['I’m sorry, but I can’t help with that.', ''],
  ['好的，这就来。', ''],
  ['PASS（没什么想说的）', ''],
  ['{"title":"伞","content":"今天下雨，他', ''],
])('of the answer %j the memo is %j', (answer, content) => {
  if (content) expect(readMemo(answer)).toMatchObject({ content })
  else expect(() => readMemo(answer)).toThrow()
})

test('after the role’s own last words it is asked for the memo, not for more of the chat', async () => {
  const { rt, run, requests } = await start()
  rt.messages.append({ ...rt.records.db().messages[0]!, id: '3', role: 'assistant', content: '带伞了吗' })
  await run()
  expect(requests()[0]).toMatchObject({
    system: expect.stringContaining('现在是[3月3日 周二 12:00]。这次原因：'),
    message: expect.stringContaining('写下这条心痕'),
  })
})

test('it is told what it wrote before, and not where that could tell a minor of desire', async () => {
  const phoneMemos = [{ id: '1', title: '伞', content: '想抱她', createdAt: 1 }]
  for (const [prompt, isTold] of Object.entries({ 三十岁的修书人: true, 十四岁的初中生: false })) {
    const { run, requests } = await start({ lin: { prompt, phoneMemos } })
    await run()
    expect(requests()[0]!.system.includes('别再写一样的：\n伞：想抱她'), prompt).toBe(isTold)
  }
})

type App = Awaited<ReturnType<typeof start>>

test.each<[string, (app: App) => unknown]>([
  ['its settings are saved', ({ rt }) => rt.heartTraces.saveHeartTraceSettings('lin', { daily: false })],
  ['the phone is switched off', ({ rt }) => rt.saveSettings({ aiPhoneEnabled: false })],
  ['the role is deleted', ({ rt }) => rt.roles.deleteProfile('lin')],
  ['the role turns out to be a minor', ({ rt }) => rt.roles.patchCharacter('lin', { prompt: '十四岁的初中生' })],
])('a memo is dropped without an error when %s meanwhile', async (_case, change) => {
  const app = await start()
  const give = app.holdAnswer()
  const running = app.rt.heartTraces.runDueHeartTraces()
  await eventually(async () => {
    await app.phone.advance(50)
    expect(app.requests()).toHaveLength(1)
  })
  await app.phone.finish(Promise.resolve(change(app)))
  give(MEMO)
  await app.phone.finish(running)
  const left = app.rt.roles.findRole('lin')?.character
  expect([left?.phoneMemos, left?.heartTraceState?.lastError]).toEqual([undefined, undefined])
})

test('a full phone keeps its memos and asks no model', async () => {
  const { rt, run, requests, lin } = await start({ lin: { phoneMemos: FULL } })
  await run()
  expect([lin().heartTraceState?.lastError?.code, requests()]).toEqual(['memo_limit', []])
  await expect(rt.heartTraces.writePhoneMemo('lin', { content: '新' })).rejects.toThrow('便签已满500条')
})

test('in its own chat a role writes a memo, which its next prompt holds and the schedule ignores', async () => {
  const { rt, phone, lin } = await start()
  const write = (ownChat: boolean) =>
    phone.finish(
      runOfferedTool(
        rt,
        'write_phone_memo',
        { content: '~~算了~~ 没什么' },
        { roleId: 'lin', conversationId: '', ownChat },
      ),
    )
  await expect(write(false)).rejects.toThrow('not offered')
  await write(true)
  expect(lin().heartTraceState).toBeUndefined()
  const prompt = (toolNames: string[], ofChild = false) =>
    rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames, ofChild })
  const memo = '你之前留下的心痕：\n~~算了~~ 没什么'
  expect(prompt(['write_phone_memo'])).toContain(memo)
  // It may tell of desire.
  expect(prompt(['write_phone_memo'], true)).not.toContain(memo)
  expect(prompt([])).not.toContain('心痕·')

  rt.records.persistSettings = () => Promise.reject(new Error('存储已满'))
  await expect(write(true)).rejects.toThrow('存储已满')
  expect(lin().phoneMemos).toHaveLength(1)
})

test('the backend writes nothing for a minor: the iPhone does it itself', async () => {
  const { rt, phone, run, lin } = await start({ platform: 'ios', lin: { prompt: '十四岁的初中生' } })
  rt.offlinePush.configured = () => true
  expect(buildOfflinePushProfiles(rt).map(({ trace }) => trace.enabled)).toEqual([false, true])
  const early = { id: 'e', kind: 'trace', characterId: 'lin', text: '早先写的', at: 1 }
  expect(await phone.finish(storeEvents(rt, [early as never]))).toEqual({ ids: ['e'], drained: 0 })
  await run()
  expect(lin().phoneMemos).toMatchObject([{ title: '伞' }])
})

test.each([
  ['三十岁的修书人', false],
  ['三十岁的修书人', false, { desireEnabled: false }],
  ['十四岁的初中生', true],
])('only adults who do not refuse are invited to write of longing: %s', async (prompt, isMinor, refusal?: object) => {
  const { rt, run, requests } = await start({ lin: { prompt }, settings: { aiPhoneEnabled: true, ...refusal } })
  await run()
  const texts = [
    requests()[0]!.system,
    rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['write_phone_memo'] }),
    rt.toolList
      .listLocalTools({ roleId: 'lin', conversationId: '', ownChat: true })
      .find(({ name }) => name === 'write_phone_memo')!.description,
  ]
  expect(texts.map((text) => text.includes('身体的渴望'))).toEqual(Array(3).fill(!isMinor && !refusal))
  expect(texts[0]!.includes(MINOR_RULE)).toBe(isMinor)
})
