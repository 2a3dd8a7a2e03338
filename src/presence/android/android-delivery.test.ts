import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { recordsWithWriter, startReachable } from '#dev/phone/apps/test-delivery'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import { type SimulatedPhone, type SimulatedPhoneOptions, simulatePhone } from '#dev/phone/simulate-phone'
import { createTestNetwork, type TestNetwork } from '#dev/phone/test-network'
import {
  COMPANION_ADDRESS,
  COMPANION_TOKEN,
  type PracticeCompanionServer,
  startCompanionServer,
} from '#dev/services/companion/server'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { ServiceFault } from '#dev/services/practice-service'
import type { ProactiveProfile } from '#src/platform/plugins/notices/vemo-proactive'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { addressRule } from '#src/runtime/role/user-name-rules'
import { buildOfflinePushProfiles } from '../ios/role-briefs'
import { SERVER_TIME_LIMIT_MS } from '../server/server-rules'
import { buildProactiveProfiles } from './proactive-profiles'

const HOUR = 3_600_000
const PUSH_ON = { enabled: true, baseUrl: COMPANION_ADDRESS, token: COMPANION_TOKEN, showPreview: false }

let server: PracticeCompanionServer
let model: ModelService
let http: TestNetwork['http']
let pass: TestNetwork['pass']
let hold: TestNetwork['hold']
beforeEach(async () => {
  ;[server, model] = await Promise.all([startCompanionServer(), startModelService()])
  ;({ http, pass, hold } = createTestNetwork((url, init) =>
    (url.startsWith(model.baseUrl) ? fetch : server.http)(url, init),
  ))
})
afterEach(() => Promise.all([server.close(), model.close()]))

const androidWith = (settings: object = {}, lin: object = {}, db: object = {}): SimulatedPhoneOptions => ({
  platform: 'android',
  answers: { http },
  stored: recordsWithWriter(model.baseUrl, settings, lin, db),
})

const startOn = async (phone: SimulatedPhone) => {
  const app = await startReachable(phone, { pass })
  const { rt, agent } = app
  const done = async <Value>(work: Promise<Value>) => (await Promise.all([work, pass(phone)]))[0]
  return {
    ...app,
    done,
    outside: phone.native.outside,
    /** The roles that the phone's scheduler holds. */
    scheduled: async () => (await phone.plugins.VemoProactive.status()).profiles.map(({ id }) => id),
    async savePush(changes: object) {
      await done(rt.saveSettings({ serverPush: { ...PUSH_ON, ...changes } }))
      return done(agent.applyServerPushToggle())
    },
  }
}
const open = (...records: Parameters<typeof androidWith>) => startOn(simulatePhone(androidWith(...records)))

const asked = (route: string) => server.requests.filter((request) => request.route === route)
const waitingAtServer = async () => {
  const headers = { authorization: `Bearer ${COMPANION_TOKEN}` }
  return (await (await server.http(`${COMPANION_ADDRESS}/v1/pending?limit=100`, { headers })).json()).events
}

describe('the scheduler of the phone', () => {
  test('asks the model while the app is away, and the message is there on coming back', async () => {
    const { phone, rt, texts, agent, done } = await open()
    const statusOfLin = async () => (await done(agent.getAndroidProactiveStatus()))?.profiles[0]?.text
    expect(await statusOfLin()).toMatch(/^预计触发：03\/02 1[4-8]:\d\d$/)
    const { possessSleep } = rt.records.settings()
    const asleepBy = (start: string) =>
      Object.assign(possessSleep, { scheduleEnabled: start !== '', start, end: '08:00' })
    asleepBy('13:00')
    expect(await statusOfLin()).toBe('预计触发：03/03 08:00')
    asleepBy('')
    model.script({ error: { status: 503, message: 'busy' } }, { text: '吃饭了吗？' })
    phone.hide()
    while (model.requests.length === 0) await pass(phone, HOUR / 60).then(() => phone.advance(HOUR / 5))
    await pass(phone)
    expect(await statusOfLin()).toMatch(/^模型服务暂时不可用，03\/02 \d\d:\d\d 后重试$/)
    await pass(phone, HOUR)
    expect(phone.native.tray.all()).toMatchObject([{ shown: true, content: { title: '林', body: '吃饭了吗？' } }])
    expect(texts()).toEqual([])

    phone.show()
    await pass(phone)
    expect(texts()).toEqual(['吃饭了吗？'])
    expect(rt.records.db().conversations).toMatchObject([{ characterId: 'lin', title: '主动消息' }])
  })

  test('gets the end of the newest chat, what that goes on from, and desire only between adults who show previews', async () => {
    const desireState = { level: 65, updatedAt: Date.parse('2026-03-02T10:00:00+08:00') }
    const place = { conversationId: 'c', characterId: 'lin', createdAt: Date.parse('2026-03-01T09:05:00+08:00') }
    const messages = Array.from({ length: 25 }, (_, at) => ({ id: `m${at}`, role: 'user', content: `${at}`, ...place }))
    const db = {
      conversations: [{ id: 'c', characterId: 'lin', androidContextCarry: '她怕黑。' }],
      messages: [...messages, { id: 'e', role: 'user', event: true, content: '事件', ...place }],
    }
    const profileWith = async (showPreview: boolean, prompt: string) => {
      const settings = { desireAdultConfirmed: true, serverPush: { showPreview } }
      return buildProactiveProfiles((await open(settings, { desireState, prompt }, db)).rt)[0] as ProactiveProfile
    }
    const adult = await profileWith(true, '三十岁。')
    expect(adult).toMatchObject({ enabled: true, conversationId: 'c', minH: 2, maxH: 4.5 })
    expect(adult.history.map(({ content }) => content)).toEqual(
      messages.slice(5).map((m) => `[3/1 09:05] ${m.content}`),
    )
    expect(adult.system).toMatch(/^你是林。三十岁。\n.*绝不叫 TA“用户”。\n【此前对话摘要】\n她怕黑。\n【你此刻的惦念】/)
    expect((await profileWith(false, '三十岁。')).system).not.toContain('惦念')
    const minor = await profileWith(true, '十五岁。')
    expect(minor).toMatchObject({ minH: 4, maxH: 8 })
    expect(minor.system).toBe(`你是林。十五岁。\n${addressRule('用户')}\n【此前对话摘要】\n她怕黑。\n${MINOR_RULE}`)
    const [named] = buildProactiveProfiles((await open({ userProfile: { name: '小满', background: '画画' } })).rt)
    expect(named?.system).toMatch(/\n对方的称呼是小满。\n【对方本人的设定】\n画画$/)
  })

  test('hears of a picture without words, and sends no message without any', async () => {
    const place = { conversationId: 'c', characterId: 'lin', content: '', image: 'chat-media/a.png' }
    const conversations = [{ id: 'c', characterId: 'lin' }]
    const messages = ['user', 'assistant'].map((role) => ({ id: role, role, ...place }))
    const { rt } = await open({}, {}, { conversations, messages })
    const told = [{ role: 'user', content: '[图片]' }]
    expect(buildProactiveProfiles(rt)[0]!.history).toEqual(told)
    expect(buildOfflinePushProfiles(rt)[0]!.recent).toMatchObject(told)
  })

  test('knows the days that come while the app is closed, by their dates', async () => {
    const day = (date: string, title: string, more: object = {}) => ({
      id: title,
      characterId: 'lin',
      date,
      title,
      ...more,
    })
    const anniversaries = [
      day('2024-03-02', '在一起', { repeat: true }),
      day('2026-03-09', '领证'),
      day('2025-03-01', '搬家', { repeat: true }),
      day('2024-03-10', '养猫', { repeat: true }),
      day('2024-03-03', '生日', { repeat: true, characterId: 'su' }),
    ]
    const event = (title: string, startAt: string, characterId = 'lin') => ({
      ...{ id: title, title, characterId, startAt: Date.parse(startAt), endAt: Date.parse(startAt) + 3_600_000 },
    })
    const calendarEvents = [
      event('接机', '2026-03-05T20:00:00+08:00'),
      event('看牙', '2026-03-01T20:00:00+08:00'),
      event('爬山', '2026-03-04T20:00:00+08:00', 'su'),
      event('旅行', '2026-03-20T20:00:00+08:00'),
    ]
    const [lin] = buildProactiveProfiles((await open({}, {}, { anniversaries, calendarEvents })).rt)
    expect(lin?.system).toMatch(
      /【你们的纪念日】.*里面的“我”是用户。写到这里是 2026-03-02。.*\n- 2024-03-02 在一起\n- 2026-03-09 领证\n【你们约好的事】.*\n- .*｜看牙（已经过了）\n- 2026\/3\/5 20:00:00｜接机$/,
    )
  })

  test('knows what the user has posted these two days, unless it is hidden from it', async () => {
    const post = (authorId: string, content: string, date: string, hiddenFromIds: string[] = []) => ({
      ...{ id: content, authorId, content, hiddenFromIds, createdAt: Date.parse(date) },
    })
    const moments = [
      post('user', '出院了', '2026-03-02T08:00:00+08:00'),
      post('user', '备婚', '2026-03-02T08:00:00+08:00', ['lin']),
      post('user', '住院', '2026-02-20T08:00:00+08:00'),
      post('user', '', '2026-03-02T08:00:00+08:00'),
      post('su', '早', '2026-03-02T08:00:00+08:00'),
    ]
    const [lin] = buildProactiveProfiles((await open({}, {}, { moments })).rt)
    expect(lin?.system).toMatch(/\n【TA 最近发的朋友圈】.*\n- 出院了（写于2026年3月2日 周一）$/)
  })

  test('knows since when nobody has answered', async () => {
    const says = (role: string, date: string) => ({
      ...{ id: date, conversationId: 'c', characterId: 'lin', role, content: '明早六点楼下等你' },
      createdAt: Date.parse(`${date}T22:10:00+08:00`),
    })
    const messages = [says('assistant', '2026-02-05'), says('user', '2026-02-06'), says('assistant', '2026-02-14')]
    const [lin] = buildProactiveProfiles(
      (await open({}, {}, { conversations: [{ id: 'c', characterId: 'lin' }], messages })).rt,
    )
    expect(lin?.system).toContain('TA 最后一句是 2月6日 周五 22:10 说的，你最后一句是 2月14日 周六 22:10 说的。')
  })

  test('keeps a message through the quiet hours, unless the user taps one, and drops one of a blocked role', async () => {
    const { phone, rt, outside, texts, done, agent } = await open()
    const napUntil = phone.clock.now() + HOUR
    await done(rt.saveSettings({ possessSleep: { ...rt.records.settings().possessSleep, napUntil } }))
    await outside.letRoleWrite('<think>她很久没来。</think>[1/19 15:40] 林：醒了吗')
    expect(await done(agent.drainAndroidProactive())).toBe(0)
    await phone.advance(HOUR + 61_000)
    expect(texts()).toEqual(['醒了吗'])

    await done(rt.saveSettings({ possessSleep: { ...rt.records.settings().possessSleep, napUntil: 9e12 } }))
    await outside.letRoleWrite('到家了吗')
    await done(agent.drainAndroidProactive(true))
    expect(texts()).toEqual(['醒了吗', '到家了吗'])

    // The scheduler keeps what has no words, and would write nothing more.
    await outside.letRoleWrite('[1/19 15:40]')
    await done(agent.drainAndroidProactive(true))
    expect((await phone.plugins.VemoProactive.pending()).events).toEqual([])

    await outside.letRoleWrite('别不理我')
    await done(rt.saveSettings({ character: { userBlocked: true } }))
    await done(agent.drainAndroidProactive())
    expect([texts().length, (await phone.plugins.VemoProactive.pending()).events]).toEqual([3, []])
  })

  test('what it writes on coming back stands above what the user says meanwhile, never between words and answer', async () => {
    const db = { conversations: [{ id: 'c', characterId: 'lin' }] }
    const { phone, rt, outside, texts, done, agent } = await open({}, {}, db)
    const say = (role: 'user' | 'assistant', content: string) =>
      rt.messages.append({
        ...{ id: content, conversationId: 'c', characterId: 'lin', role, content },
        createdAt: phone.clock.now(),
      })
    const writeDuring = async (text: string, meanwhile: () => void) => {
      let endCheck = () => {}
      phone.native.answer('VemoProactive', 'tick', () => new Promise<void>((resolve) => (endCheck = resolve)))
      const checked = agent.refreshAndroidProactive()
      await pass(phone)
      const lookedAt = phone.clock.now()
      await pass(phone)
      meanwhile()
      await pass(phone)
      await outside.letRoleWrite(text)
      endCheck()
      await done(checked)
      return agent.getUnreadSummary({ conversations: { c: lookedAt } }).conversations.c
    }
    say('user', '在吗')
    expect(await writeDuring('好好歇着', () => say('assistant', '在的。'))).toBe(2)
    expect(await writeDuring('你妈能走路了没有', () => say('user', '我妈能下楼了'))).toBe(1)
    expect(texts()).toEqual(['在吗', '在的。', '好好歇着', '你妈能走路了没有', '我妈能下楼了'])
  })

  test('what the phone has shown waits only when it was written in the quiet hours that still last', async () => {
    const { phone, outside, texts } = await open({ possessSleep: { scheduleEnabled: true, start: '11:00' } })
    const comeBackAfter = async (hours: number) => {
      phone.hide()
      await phone.advance(hours * HOUR)
      phone.show()
      await pass(phone)
      return texts()
    }
    await outside.letRoleWrite('早点睡')
    expect(await comeBackAfter(1.2)).toEqual(['早点睡'])
    await outside.letRoleWrite('睡了吗')
    expect(await comeBackAfter(1)).toEqual(['早点睡'])
    expect(await comeBackAfter(23)).toEqual(['早点睡', '睡了吗'])
  })

  test.each([{ method: 'pending' }, { method: 'ack' }, { method: 'writeFile' }, { method: 'tick' }])(
    'a message is stored once although $method fails',
    async (call) => {
      const { phone, outside, texts } = await open()
      await outside.letRoleWrite('在吗')
      phone.native.fail({ ...call, how: 'reject' })
      await phone.advance(125_000)
      expect([texts(), (await phone.plugins.VemoProactive.pending()).events]).toEqual([['在吗'], []])
      expect((await startOn(phone.restart())).texts()).toEqual(['在吗'])
    },
  )

  test('a message is stored once wherever the power goes', () =>
    atEveryPowerCut({
      ...androidWith(),
      before: async (phone) => (await startOn(phone)).outside.letRoleWrite('在吗'),
      story: (phone) => phone.advance(61_000),
      after: async (phone) => expect((await startOn(phone)).texts()).toEqual(['在吗']),
    }))

  test('an hour with nothing due writes no record and asks no model', async () => {
    const { phone } = await open()
    await phone.advance(30_000)
    const before = phone.native.calls.length
    await phone.advance(HOUR)
    const writes = phone.native.calls.slice(before).filter(({ method }) => /^(set|writeFile|appendFile)$/.test(method))
    expect([writes, model.requests]).toEqual([[], []])
  })
})

describe('server push', () => {
  test('takes over from the scheduler, which no save refills, and hands back when switched off', async () => {
    const { rt, phone, outside, scheduled, savePush, done, texts } = await open()
    await outside.letRoleWrite('切换之前写的')
    expect(await savePush({})).toEqual({ ok: true, active: true })
    await done(rt.saveSettings({ character: { name: '林林' } }))
    await phone.advance(61_000)
    phone.hide()
    expect([await scheduled(), texts()]).toEqual([[], ['切换之前写的']])
    expect(await savePush({ enabled: false })).toEqual({ ok: true, active: false })
    expect(await scheduled()).toEqual(['lin', 'su'])
  })

  test('a tap fetches the messages and opens their chat, also when it starts the app', async () => {
    const first = await open({ serverPush: PUSH_ON })
    for (const text of ['一', '二']) await first.outside.letServerPush('lin', text)
    const phone = first.phone.restart()
    phone.native.outside.tapNotification()
    const { rt, texts, opened } = await startOn(phone)
    const conversationId = rt.records.db().conversations[0]?.id
    expect([texts(), await waitingAtServer()]).toEqual([['一', '二'], []])
    expect(opened).toEqual([{ characterId: 'lin', conversationId, kind: 'message' }])
  })

  test('what is pushed while the app is open is in its chat within a minute, or at once when asked for', async () => {
    const { phone, outside, texts, agent, done } = await open({ serverPush: PUSH_ON })
    await outside.letServerPush('lin', '一')
    await pass(phone, 61_000)
    expect(texts()).toEqual(['一'])
    await outside.letServerPush('lin', '二')
    await done(agent.refreshAndroidProactive())
    expect([texts(), await waitingAtServer()]).toEqual([['一', '二'], []])
  })

  test('what was pushed arrives although this start, with a weak signal, could not register', async () => {
    const first = await open({ serverPush: PUSH_ON })
    await first.outside.letServerPush('lin', '一')
    server.fail({ how: 'refuse', times: Infinity })
    const phone = first.phone.restart()
    phone.native.outside.tapNotification()
    const { agent, outside, texts } = await startOn(phone)
    expect(texts()).toEqual([])
    server.recover()
    await pass(phone, 61_000)
    expect([texts(), agent.serverPushStatus().active]).toEqual([['一'], false])
    phone.hide()
    await outside.letServerPush('lin', '二')
    phone.show()
    await pass(phone)
    expect([texts(), agent.serverPushStatus().active]).toEqual([['一', '二'], true])
  })

  test('of a server that hangs one request waits, not one more each minute', async () => {
    const { phone } = await open({ serverPush: PUSH_ON })
    const signals: (AbortSignal | null | undefined)[] = []
    phone.answers.http = (url, init) => {
      if (url.includes('/v1/pending')) signals.push(init?.signal)
      return new Promise(() => {})
    }
    await phone.advance(HOUR / 6)
    expect([signals.length, signals.filter((signal) => !signal?.aborted).length]).toEqual([10, 1])
  })

  test('what a dormant or unknown role wrote is acknowledged and never stored', async () => {
    const { phone, outside, texts } = await open({ serverPush: PUSH_ON }, { dormant: true })
    phone.hide()
    for (const roleId of ['lin', 'nobody']) await outside.letServerPush(roleId)
    outside.tapNotification()
    await pass(phone)
    expect([texts(), await waitingAtServer()]).toEqual([[], []])
  })

  const hows = ['refuse', 'garbage', 'drop the answer'] as const
  test.each(['GET /v1/pending', 'POST /v1/ack'].flatMap((route) => hows.map((how): ServiceFault => ({ route, how }))))(
    'a message is stored once after $route: $how, and a restart',
    async (fault) => {
      const { phone, outside, opened } = await open({ serverPush: PUSH_ON })
      await outside.letServerPush('lin', '在吗')
      server.fail(fault)
      outside.tapNotification()
      await pass(phone)
      expect(opened).toHaveLength(1)
      expect([(await startOn(phone.restart())).texts(), await waitingAtServer()]).toEqual([['在吗'], []])
    },
  )

  test('a message is stored once wherever the power goes', () =>
    atEveryPowerCut({
      ...androidWith({ serverPush: PUSH_ON }),
      async before(phone) {
        await server.close()
        server = await startCompanionServer()
        await (await startOn(phone)).outside.letServerPush('lin', '在吗')
      },
      story: async (phone) => {
        phone.native.outside.tapNotification()
        await pass(phone)
      },
      after: async (phone) => expect([(await startOn(phone)).texts(), await waitingAtServer()]).toEqual([['在吗'], []]),
    }))

  test('a slow server keeps no chat shut: the message follows', async () => {
    const db = { conversations: [{ id: 'c', characterId: 'lin' }] }
    const { phone, outside, opened, texts } = await open({ serverPush: PUSH_ON }, {}, db)
    await outside.letServerPush('lin', '在吗')
    const letGo = hold('/v1/pending')
    outside.tapNotification()
    await pass(phone, 3000)
    expect([opened.length, texts()]).toEqual([1, []])
    letGo()
    await pass(phone)
    expect(texts()).toEqual(['在吗'])
  })

  test.each(['refuse', 'garbage', 'hang'] as const)(
    'a registration that meets %s leaves the scheduler in charge',
    async (how) => {
      const letGo = how === 'hang' ? hold('/v1/push/register') : undefined
      if (how !== 'hang') server.fail({ route: 'POST /v1/push/register', how })
      const { phone, agent, scheduled } = await open({ serverPush: PUSH_ON })
      await phone.advance(SERVER_TIME_LIMIT_MS)
      expect([agent.serverPushStatus().active, await scheduled()]).toEqual([false, ['lin', 'su']])
      letGo?.()
      phone.setOnline(true)
      await pass(phone)
      expect([agent.serverPushStatus().active, await scheduled()]).toEqual([true, []])
    },
  )

  test('a new token is registered at once, and one that is refused ends push', async () => {
    const { savePush, scheduled, phone } = await open({ serverPush: PUSH_ON })
    server.account('other')
    await savePush({})
    expect(await savePush({ token: 'other' })).toEqual({ ok: true, active: true })
    expect(asked('POST /v1/push/register').map(({ caller }) => caller.token)).toEqual([COMPANION_TOKEN, 'other'])
    expect(await savePush({ token: 'wrong' })).toMatchObject({ ok: false, reason: '注册失败，已退回本地主动消息' })
    phone.hide()
    await pass(phone)
    expect(await scheduled()).toEqual(['lin', 'su'])
  })

  test('while the registration hangs, the phone hands over its message, and a corrected login is taken', async () => {
    const first = await open()
    await first.outside.letRoleWrite('在吗')
    await first.done(first.rt.saveSettings({ serverPush: { ...PUSH_ON, baseUrl: 'https://mistyped.test' } }))
    hold('mistyped')
    const { rt, phone, agent, texts, done } = await startOn(first.phone.restart())
    expect(texts()).toEqual(['在吗'])
    await done(rt.saveSettings({ serverPush: PUSH_ON }))
    const toggled = agent.applyServerPushToggle()
    await pass(phone, 2 * SERVER_TIME_LIMIT_MS)
    expect(await toggled).toEqual({ ok: true, active: true })
  })

  test('a refusal that quotes the token is passed on without it', async () => {
    const { rt, phone, done } = await open({ serverPush: PUSH_ON })
    phone.answers.http = async () => Response.json({ error: { message: `bad ${COMPANION_TOKEN}` } }, { status: 403 })
    await expect(done(rt.companionServer.serverPushRequest('/v1/pending'))).rejects.toThrow('服务端返回 403：bad ***')
  })

  test('a push target that comes late ends the scheduler too', async () => {
    const phone = simulatePhone(androidWith({ serverPush: PUSH_ON }))
    for (const method of ['register', 'getToken']) phone.native.answer('VemoPush', method, () => ({ clientId: '' }))
    const { scheduled } = await startOn(phone)
    expect(await scheduled()).toEqual(['lin', 'su'])
    for (const data of [{ token: '' }, { value: 'late' }, { token: 'late' }]) {
      phone.native.emit('VemoPush', 'pushToken', data)
      await pass(phone)
    }
    expect([await scheduled(), asked('POST /v1/push/register').map(({ body }) => body.token)]).toEqual([[], ['late']])
  })

  test('switched off while it starts, it leaves the scheduler alone', async () => {
    const letGo = hold('/v1/push/register')
    const { phone, savePush, agent, scheduled } = await open({ serverPush: PUSH_ON })
    await savePush({ enabled: false })
    letGo()
    await pass(phone)
    expect([agent.serverPushStatus().active, await scheduled()]).toEqual([false, ['lin', 'su']])
  })
})

describe('wake settings', () => {
  const sent = () => asked('PUT /v1/wake-settings').at(-1)?.body.settings

  test('are written over the revision of another device, and their line says what failed', async () => {
    const odd = { serverWake: { dailyLimit: 25 }, possessSleep: { start: '7:30', end: '8.00' } }
    const { agent, done } = await open({ serverPush: PUSH_ON, ...odd })
    expect(sent()).toMatchObject({ dailyLimit: 20, quietHours: { start: '7:30', end: '08:00' } })
    await startOn(simulatePhone({ ...androidWith({ serverPush: PUSH_ON }), seed: 2 }))
    expect(await done(agent.syncServerWakeSettings())).toEqual({ ok: true, revision: 3, retried: true })
    const lines = [agent.serverWakeStatus().line]
    for (const fault of [{ status: 401 }, { status: 409, times: 2 }]) {
      server.fail({ route: 'PUT /v1/wake-settings', how: 'refuse', ...fault })
      await done(agent.syncServerWakeSettings())
      lines.push(agent.serverWakeStatus().line)
    }
    expect(lines).toEqual([
      '唤醒设置已同步到服务器',
      '服务器拒绝了令牌，请检查用户令牌',
      '服务器暂未连接，设置已保存在本机',
    ])
  })

  test('allow desire only after the adult confirmation, and take it back as soon as a minor is about', async () => {
    const { rt, agent, done } = await open({ serverPush: PUSH_ON })
    expect(sent().types).toMatchObject({ desire: false, greeting: true })
    await done(rt.saveSettings({ desireAdultConfirmed: true }))
    await done(agent.syncServerWakeSettings())
    expect(sent().types.desire).toBe(true)
    await done(rt.saveSettings({ character: { prompt: '十五岁，初三。' } }))
    expect(sent().types.desire).toBe(false)
  })

  test('take desire back from a server that still pushes: after switching off, a restart and a failure', async () => {
    const first = await open({ serverPush: PUSH_ON, desireAdultConfirmed: true })
    await first.savePush({ enabled: false })
    const { rt, phone, done } = await startOn(first.phone.restart())
    expect(asked('PUT /v1/wake-settings').map(({ body }) => body.settings.types.desire)).toEqual([true])
    server.fail({ how: 'refuse', times: Infinity })
    await done(rt.saveSettings({ character: { prompt: '十五岁，初三。' } }))
    server.recover()
    for (const ms of [60_000, 500, 120_000]) await pass(phone, ms)
    expect(asked('PUT /v1/wake-settings').map(({ body }) => body.settings.types.desire)).toEqual([true, false])
  })
})

test('the login makes a token that the server takes, and words every failure', async () => {
  const { agent, done, savePush } = await open()
  const login = (baseUrl: string) => done(agent.registerServerCredential({ baseUrl }))
  for (const status of [429, 500]) server.fail({ how: 'refuse', status })
  for (const [baseUrl, message] of [
    ['http://companion.test', '服务地址需要以 https:// 开头'],
    ['https://nowhere.test', '连不上服务器，请检查网络或服务地址'],
    [COMPANION_ADDRESS, '尝试太频繁，请 10 分钟后再试'],
    [COMPANION_ADDRESS, '获取失败（500）'],
  ] as const)
    expect(await login(baseUrl)).toEqual({ ok: false, message })
  const { token } = (await login(` ${COMPANION_ADDRESS}///`)) as { token: string }
  expect(await savePush({ token })).toEqual({ ok: true, active: true })
})

test.each(['web', 'ios'] as const)('on %s nothing of it runs', async (platform) => {
  const { agent } = await startOn(simulatePhone({ ...androidWith({ serverPush: PUSH_ON }), platform }))
  expect([agent.androidProactiveConfigured(), await agent.getAndroidProactiveStatus()]).toEqual([false, null])
  expect(await agent.applyServerPushToggle()).toEqual({ ok: false, reason: '仅安卓' })
  expect([agent.serverWakeStatus(), server.requests]).toEqual([{ line: '' }, []])
})
