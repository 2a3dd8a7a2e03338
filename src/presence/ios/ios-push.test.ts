import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { recordsWithWriter, startReachable } from '#dev/phone/apps/test-delivery'
import { APPLE_PUSH_TOKEN } from '#dev/phone/native/plugins/notices/apple-push'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import { type SimulatedPhone, type SimulatedPhoneOptions, simulatePhone } from '#dev/phone/simulate-phone'
import { createTestNetwork, type TestNetwork } from '#dev/phone/test-network'
import { BACKEND_ADDRESS, type Install, type PracticeBackend, startPushBackend } from '#dev/services/ios/backend'
import { type PracticeRelay, RELAY_ADDRESS, startPushRelay } from '#dev/services/ios/relay'
import { createRuntime } from '#src/app/create-runtime'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { SERVER_TIME_LIMIT_MS } from '../server/server-rules'
import { BACKEND_TIME_LIMIT_MS } from './backend-rules'

const KEY = 'ab'.repeat(32)

let backend: PracticeBackend
let relay: PracticeRelay
let install: Install
let network: TestNetwork
beforeEach(async () => {
  ;[backend, relay] = await Promise.all([startPushBackend(), startPushRelay()])
  install = backend.pair(KEY)
  network = createTestNetwork((url, init) => (url.startsWith(RELAY_ADDRESS) ? relay : backend).http(url, init))
})
afterEach(() => Promise.all([backend.close(), relay.close()]))

const paired = (more = {}) => ({
  offlinePush: {
    enabled: true,
    endpoint: `${BACKEND_ADDRESS}//`,
    accessKey: KEY,
    installId: install.id,
    credentialVersion: 3,
    ...more,
  },
})

const iphoneWith = (settings: object = paired(), lin: object = {}, db: object = {}): SimulatedPhoneOptions => ({
  platform: 'ios',
  answers: { http: network.http },
  stored: recordsWithWriter('https://model.test/v1', settings, lin, db),
})

const startOn = async (phone: SimulatedPhone) => {
  const app = await startReachable(phone, network)
  const { rt, agent } = app
  const done = <Value>(work: Promise<Value>, ms = 2000) => network.done(phone, work, ms)
  return {
    ...app,
    done,
    drain: () => done(agent.drainProactivePushMessages()),
    sync: () => done(agent.syncProactivePushState()),
    lin: () => rt.roles.requireRole('lin').character,
  }
}
const open = (...records: Parameters<typeof iphoneWith>) => startOn(simulatePhone(iphoneWith(...records)))

const asked = (route: string) => backend.requests.filter((request) => request.route === route).map(({ body }) => body)
const event = (id: string, kind: string, more = {}) => ({ id, kind, characterId: 'lin', text: id, at: 1000, ...more })

const longChat = {
  conversations: [{ id: 'c', characterId: 'lin' }],
  messages: Array.from({ length: 26 }, (_, at) => ({
    id: `m${at}`,
    role: 'user',
    content: at === 24 ? '' : `${at}`,
    event: at === 25,
    conversationId: 'c',
    characterId: 'lin',
  })),
}

describe('pairing with the backend', () => {
  test('repeats its credential after a lost reply and a restart, but never to another server', async () => {
    const first = await open({})
    await expect(first.done(first.agent.activateOfflinePush(RELAY_ADDRESS, 'practice-1'))).rejects.toThrow()
    const seenElsewhere = first.rt.records.settings().offlinePush?.pendingCredential
    backend.fail({ how: 'drop the answer' })
    await expect(first.done(first.agent.activateOfflinePush(BACKEND_ADDRESS, 'practice-1'))).rejects.toThrow('连不上')

    const { agent, done } = await startOn(first.phone.restart())
    await done(agent.activateOfflinePush(BACKEND_ADDRESS, ' practice-1 '))
    const { accessKey, enabled, pendingCredential } = agent.getSettings().offlinePush!
    expect(asked('POST /activate').map(({ credential }) => credential)).toEqual([accessKey, accessKey])
    expect([accessKey === seenElsewhere, enabled, pendingCredential]).toEqual([false, false, undefined])
    await expect(done(agent.activateOfflinePush(BACKEND_ADDRESS, 'practice-1'))).rejects.toThrow('激活码无效或已经用过')
    await expect(done(agent.activateOfflinePush('http://backend.test', 'practice-2'))).rejects.toThrow('必须使用 HTTPS')
  })

  test('moves an old pairing to a new key once, also over a lost reply', async () => {
    const first = await open(paired({ credentialVersion: 2 }))
    backend.fail({ how: 'drop the answer' })
    await expect(first.sync()).rejects.toThrow()
    const { agent, done } = await startOn(first.phone.restart())
    await done(Promise.all([agent.offlinePushRequest('/pending'), agent.offlinePushRequest('/pending')]))
    expect(asked('POST /migrate').map(({ credential }) => credential)).toEqual([install.key, install.key])
    expect(agent.getSettings().offlinePush).toEqual({ ...paired().offlinePush, accessKey: install.key })
  })

  test('ends only when the backend has heard of it, or has forgotten the phone', async () => {
    const { agent, done } = await open()
    backend.fail({ how: 'refuse' })
    await expect(done(agent.disableOfflinePush())).rejects.toThrow()
    expect(agent.offlinePushConfigured()).toBe(true)
    install.key = 'another'
    await done(agent.disableOfflinePush())
    expect(agent.offlinePushConfigured()).toBe(false)
  })
})

describe('the backend', () => {
  test('hears of the roles that have a model, with the rule for minors where one takes part', async () => {
    const { sync, rt, phone } = await open({ ...paired({ calls: true }), aiPhoneEnabled: true }, {}, longChat)
    await sync()
    const [profile, ...others] = install.synced!.profiles
    expect(others).toEqual([])
    expect(profile).toMatchObject({
      system: '三十岁，修旧书。',
      calls: true,
      minH: 4,
      offset: 480,
      model: { apiKey: 'key' },
    })
    expect(profile!.trace).toMatchObject({ enabled: true, time: '22:00' })
    expect([profile!.recent.length, profile!.recent[0]!.content]).toEqual([20, '5'])

    rt.roles.patchCharacter('lin', { prompt: '十五岁的初中生，{{user}}的同学' })
    await sync()
    expect(install.synced!.profiles[0]!.system).toBe(`十五岁的初中生，用户的同学\n\n${MINOR_RULE}`)
    phone.native.answer('VemoCall', 'getState', () => ({}))
    await expect(sync()).rejects.toThrow('无法确认推送环境')
    expect(asked('POST /sync')).toHaveLength(2)
  })

  test('keeps what cannot be stored yet, and no event holds back another', async () => {
    const phoneMemos = Array.from({ length: 497 }, (_, at) => ({ id: `${at}`, content: '旧' }))
    const { drain, texts, lin, phone } = await open(paired(), {
      phoneMemos,
      heartTraceState: { dailyDay: '2026-03-01' },
    })
    install.pending = [
      event('empty', 'trace', { text: ' ' }),
      event('long', 'trace', { text: '长'.repeat(3001), triggerKey: 'daily:2026-03-02', at: 9000 }),
      event('early', 'trace', { text: '~~算了~~ 没什么', triggerKey: 'daily:2026-02-01' }),
      event('idle', 'trace', { title: '等', triggerKey: 'idle:77' }),
      event('no room', 'trace'),
      event('stranger', 'message', { characterId: 'gone' }),
      event('unknown', 'poem'),
      event('ringing', 'call', { callState: 'incoming', at: phone.clock.now() }),
      event('hello', 'message', { text: '<think>她很久没来。</think>林：hello' }),
      event('hello', 'message'),
    ]
    expect(await drain()).toEqual({ drained: 1 })
    expect(install.pending.map(({ id }) => id)).toEqual(['no room', 'stranger', 'unknown', 'ringing'])
    expect(texts()).toEqual(['hello'])
    expect(lin().phoneMemos!.slice(497)).toMatchObject([
      { id: 'offline-long', content: '长'.repeat(3000) },
      { title: '算了 没什么', trigger: 'daily:2026-02-01' },
      { title: '等' },
    ])
    expect(lin().heartTraceState).toEqual({ dailyDay: '2026-03-02', idleUserAt: 77, emotionAt: 9000 })
  })

  test('neither writes nor calls for a blocked role, and what it wrote before it heard of that is dropped', async () => {
    const { sync, drain, texts } = await open(paired({ calls: true }), { userBlocked: true })
    await sync()
    expect(install.synced!.profiles[0]).toMatchObject({ enabled: true, messages: false, calls: false })
    install.pending = [event('hello', 'message')]
    expect([await drain(), texts(), install.pending]).toEqual([{ drained: 0 }, [], []])
  })

  test('leaves one line for a call, and rewrites it', async () => {
    const { drain, rt } = await open(paired({ callStates: { call: { answeredAt: 5 } } }))
    for (const [news, line] of [
      [{ callState: 'incoming' }, '📞 已接听 · 语音未接通'],
      [{ callState: 'ended', connectedAt: 6 }, '📞 通话已结束'],
    ] as const) {
      install.pending = [event('call', 'call', news)]
      await drain()
      expect(rt.records.db().messages).toMatchObject([{ event: true, content: line, eventLabel: line }])
    }
  })

  const MESSAGE_AND_TRACE = [event('message', 'message'), event('trace', 'trace')]
  const expectBothOnce = async (phone: SimulatedPhone) => {
    const app = await startOn(phone)
    await app.drain()
    const { texts, lin } = await startOn(phone.restart())
    expect([texts(), lin().phoneMemos?.length, install.pending]).toEqual([['message'], 1, []])
  }

  test.each(['refuse', 'garbage', 'drop the answer'] as const)(
    'delivers once through "%s" at each step',
    async (how) => {
      install.pending = MESSAGE_AND_TRACE
      let phone = simulatePhone(iphoneWith())
      for (const route of ['POST /pending', 'POST /ack']) {
        backend.fail({ route, how })
        await expect((await startOn(phone)).drain()).rejects.toThrow(/^[^a-z]+$/)
        phone = phone.restart()
      }
      await expectBothOnce(phone)
    },
  )

  test('delivers once wherever the power goes', { timeout: 120_000 }, () =>
    atEveryPowerCut({
      ...iphoneWith(),
      before: async () => (install.pending = MESSAGE_AND_TRACE),
      story: async (phone) => (await startOn(phone)).drain(),
      after: expectBothOnce,
    }),
  )

  test('is acknowledged nothing that is not saved, and is given up when it hangs', async () => {
    const { rt, phone, agent, drain, done } = await open()
    install.pending = MESSAGE_AND_TRACE
    vi.spyOn(rt.records, 'persistDb').mockRejectedValueOnce(new Error('存储已满'))
    await expect(drain()).rejects.toThrow('存储已满')
    expect(asked('POST /ack')).toEqual([])
    network.hold('/sync')
    await expect(done(agent.syncProactivePushState(), 2 * BACKEND_TIME_LIMIT_MS)).rejects.toThrow('没有及时回答')
    await drain()
    await expectBothOnce(phone.restart())
  })

  test('is not asked after a failed start', async () => {
    const phone = simulatePhone(iphoneWith())
    const rt = createRuntime(phone)
    const load = rt.records.load
    rt.records.load = () => load().then(() => Promise.reject(new Error('读取失败')))
    install.pending = MESSAGE_AND_TRACE
    await expect(network.done(phone, rt.offlinePush.drain())).rejects.toThrow('读取失败')
    expect(backend.requests).toEqual([])
  })

  test('has its push opened also when the tap starts the app and the acknowledgement fails', async () => {
    const first = await open()
    await first.sync()
    await first.done(first.phone.native.outside.letServerPush('lin', '下雨了'))
    backend.fail({ route: 'POST /ack', how: 'refuse' })
    const phone = first.phone.restart()
    phone.native.outside.tapNotification()
    const { opened, rt } = await startOn(phone)
    await network.pass(phone, 2000)
    const [message] = rt.records.db().messages
    expect([message?.content, opened]).toMatchObject(['下雨了', [{ conversationId: message?.conversationId }]])
  })

  test('keeps no chat shut when it is slow: the message follows', async () => {
    const { phone, sync, done, opened, texts } = await open(paired(), {}, { conversations: longChat.conversations })
    await sync()
    await done(phone.native.outside.letServerPush('lin', '下雨了'))
    const letGo = network.hold('/pending')
    phone.native.outside.tapNotification()
    await network.pass(phone, 3000)
    expect([opened.length, texts()]).toEqual([1, []])
    letGo()
    await network.pass(phone)
    expect(texts()).toEqual(['下雨了'])
  })

  test('cannot date a message into the future', async () => {
    const { rt, phone, drain } = await open()
    install.pending = [event('far', 'message', { at: 1e18 })]
    await drain()
    expect(rt.records.db().conversations[0]?.updatedAt).toBeLessThanOrEqual(phone.clock.now())
  })
})

describe('the relay', () => {
  const withRelay = { pushEndpoint: ` ${RELAY_ADDRESS}// `, pushToken: APPLE_PUSH_TOKEN }

  test('gets the token and the active role, whose rule for minors no long persona pushes out', async () => {
    const prompt = `十五岁的初中生。${'好'.repeat(7000)}`
    const { rt, agent, done } = await open({ pushEndpoint: RELAY_ADDRESS }, { prompt }, longChat)
    rt.roles.requireRole('lin').provider.type = 'deepseek'
    await done(agent.registerPushNotifications())
    const { system, recent, model } = relay.mailbox(APPLE_PUSH_TOKEN).state!
    expect([system.endsWith(MINOR_RULE), recent.length, model.type]).toEqual([true, 11, 'openai-compatible'])
  })

  test('hands over its messages once, also after failures and when its answer comes late', async () => {
    const { drain, done, phone, agent } = await open(withRelay)
    const { messages } = relay.mailbox(APPLE_PUSH_TOKEN)
    expect(await drain()).toEqual({ drained: 0, conversationId: '' })
    messages.push(
      { text: '喂', at: 5 },
      { text: ' ' },
      { text: '<think>她很久没来。</think>PASS' },
      { text: '想她。</think> 林：喂 ' },
    )
    relay.fail({ how: 'refuse' })
    relay.fail({ how: 'garbage' })
    expect(await drain()).toEqual({ drained: 0, reason: '服务端返回 503' })
    expect(await drain()).toEqual({ drained: 0, reason: '服务端的回答无法识别' })
    const letGo = network.hold('/pending')
    expect(await done(agent.drainProactivePushMessages(), 2 * SERVER_TIME_LIMIT_MS)).toMatchObject({ drained: 0 })
    letGo()
    await network.pass(phone)
    const next = await startOn(phone.restart())
    await next.drain()
    expect(next.texts()).toEqual(['喂', '喂'])
  })

  test('has lost nothing that an earlier version of the app could not save', async () => {
    const phone = simulatePhone(iphoneWith(withRelay))
    const unsaved = JSON.stringify([{ id: 'a', roleId: 'lin', content: '喂', at: 5 }])
    await phone.preferences.set('vemo-relay-unsaved', unsaved)
    const { drain, texts } = await startOn(phone)
    await drain()
    expect([texts(), await phone.preferences.get('vemo-relay-unsaved')]).toEqual([['喂'], null])
    // The app may end before the note is gone.
    await phone.preferences.set('vemo-relay-unsaved', unsaved)
    await drain()
    expect(texts()).toEqual(['喂'])
  })

  test('brings nothing from a blocked role, neither now nor later', async () => {
    const { rt, drain, texts } = await open(withRelay, { userBlocked: true })
    relay.mailbox(APPLE_PUSH_TOKEN).messages.push({ text: '喂' })
    expect([await drain(), texts()]).toEqual([{ drained: 0, conversationId: '' }, []])
    rt.roles.patchCharacter('lin', { userBlocked: false })
    expect([await drain(), texts()]).toEqual([{ drained: 0, conversationId: '' }, []])
  })

  test('is left alone for a sleeping role, beside the backend, on Android, and on an open line', async () => {
    expect(await (await open(withRelay, { dormant: true })).drain()).toEqual({ drained: 0, reason: 'dormant' })
    expect(await (await open({ ...withRelay, ...paired() })).drain()).toEqual({ drained: 0 })
    const android = await startOn(simulatePhone({ ...iphoneWith({ ...withRelay, ...paired() }), platform: 'android' }))
    expect([android.agent.proactivePushConfigured(), await android.drain(), await android.sync()]).toEqual([
      false,
      { drained: 0, reason: '仅 iOS' },
      { ok: false, reason: '仅 iOS 走服务端推送' },
    ])
    const { agent: unsafe, sync, drain } = await open({ ...withRelay, pushEndpoint: 'http://relay.test' })
    const reason = '推送服务端地址必须使用 HTTPS'
    expect([await sync(), await drain()]).toEqual([
      { ok: false, reason },
      { drained: 0, reason },
    ])
    // So the app writes by itself instead.
    expect(unsafe.proactivePushConfigured()).toBe(false)
    expect(relay.requests).toEqual([])
  })
})
