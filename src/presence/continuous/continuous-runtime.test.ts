import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createWithRoles, type RolesOptions } from '#dev/phone/apps/test-roles'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { createTestNetwork, type TestNetwork } from '#dev/phone/test-network'
import {
  type PracticeRuntime,
  RUNTIME_ADDRESS,
  RUNTIME_TOKEN,
  startContinuousRuntime,
} from '#dev/services/continuous-runtime'
import { createRuntime } from '#src/app/create-runtime'
import { runDailyAffectionRating } from '#src/relations/affection/daily-rating'
import { runInitialPeerRatings } from '#src/relations/affection/peer-ratings'
import type { EmotionSnapshot } from '#src/relations/emotion/emotions'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
import { RUNTIME_OUTBOX_KEY } from '../arrival-rules'
import { SERVER_TIME_LIMIT_MS } from '../server/server-rules'

const continuousRuntime = { enabled: true, url: `${RUNTIME_ADDRESS}/`, token: RUNTIME_TOKEN, runtimeId: '' }

let server: PracticeRuntime
let network: TestNetwork
beforeEach(async () => {
  server = await startContinuousRuntime()
  network = createTestNetwork(server.http)
})
afterEach(() => server.close())

const open = async (options: RolesOptions = {}) => {
  const app = createWithRoles({ ...options, settings: { continuousRuntime, ...options.settings } })
  const { rt, phone } = app
  const model = phone.answers.http
  phone.answers.http = (url, init) => (url.startsWith(RUNTIME_ADDRESS) ? network.http : model)(url, init)
  const done = <Value>(work: Promise<Value>, ms?: number) => network.done(phone, work, ms)
  await done(rt.startUp.ready())
  return {
    ...app,
    done,
    outbox: async () => JSON.parse((await phone.preferences.get(RUNTIME_OUTBOX_KEY)) ?? '[]') as { id: string }[],
    use: (name: string, input: Record<string, unknown>) => {
      const tool = { name, title: name, description: '', inputSchema: {}, source: 'local' } as never
      return done(rt.toolRunner.runTool(tool, input, { roleId: 'lin', conversationId: '' })).catch(() => {})
    },
  }
}

const restart = async (phone: SimulatedPhone) => {
  const rt = createRuntime(phone)
  await network.done(phone, rt.startUp.ready())
  return rt
}

const heard = () => server.events.filter(({ type }) => type !== 'vemo.runtime.flush')
const texts = (rt: Runtime) => rt.records.db().messages.map(({ content, eventLabel }) => eventLabel ?? content)

describe('events', () => {
  test('without a runtime nothing is read, written or sent', async () => {
    const { rt, phone, chat } = await open({
      settings: { continuousRuntime: { ...continuousRuntime, enabled: false } },
    })
    await chat('lin')
    expect(await rt.runtimeClient.sendRuntimeEvent({})).toEqual({ skipped: 'not_configured' })
    expect(JSON.stringify(phone.native.calls)).not.toContain(RUNTIME_OUTBOX_KEY)
    expect(server.requests).toEqual([])
  })

  test('tell of a turn, of tools, feelings, scores and the network', async () => {
    const aiAffection = { initialized: true, score: 50, history: [] } as never
    const { rt, phone, done, use, outbox } = await open({ lin: { aiAffection } })
    await done(rt.turns.chatStream({ message: '在吗' }), 2000)
    await use('update_emotion_state', { desire: 30, trigger: '一句问候', reason: '被惦记' })
    await use('adjust_user_affection', { delta: 5, reason: '记得我' })
    await use('adjust_character_affection', { characterName: '苏', score: 9, reason: '还行' })
    const { history } = await done(rt.affection.setUserAffection({ profileId: 'lin', score: 80 }))
    const [entry] = rt.emotions.getEmotionState('lin').history
    await done(rt.emotions.deleteEmotionHistoryEntry('lin', entry!.id))
    phone.setOnline(false)
    await network.pass(phone)
    expect(await outbox()).toMatchObject([{ type: 'system.network.offline' }])
    phone.setOnline(true)
    await network.pass(phone)

    const [sent, reply] = rt.records.db().messages
    expect(
      heard().map((one) => `${one.type} ${one.salience} ${one.deduplication_key.replace(/:\d{13}$/, '')}`),
    ).toEqual([
      `user.message 0.9 vemo-message:${sent!.id}`,
      `vemo.mood.changed 0.3 vemo-mood:assistant:${reply!.id}`,
      'vemo.emotion_panel.changed 0.7 vemo-panel:lin',
      'vemo.tool.result 0.55 tool:update_emotion_state',
      'vemo.emotion_scores.changed 0.55 vemo-score:ai:lin',
      'vemo.tool.result 0.55 tool:adjust_user_affection',
      'vemo.emotion_scores.changed 0.55 vemo-score:character:lin',
      'vemo.tool.result 0.55 tool:adjust_character_affection',
      `vemo.emotion_scores.changed 0.25 vemo-score:user:lin:${history.at(-1)!.id}`,
      `vemo.emotion_panel.changed 0.2 vemo-panel-delete:lin:${entry!.id}`,
      'system.network.offline 0.35 network-offline',
      'system.network.online 0.3 network-online',
    ])
    expect(heard()[0]).toMatchObject({
      summary: '用户消息：在吗',
      payload: { text: '在吗', mode: 'text', profile_id: 'lin', emotion_scores: { aiAffection: { score: 50 } } },
    })
    expect(await outbox()).toEqual([])
  })

  test('tell of the ratings that roles give by themselves', async () => {
    const { rt, model, chat, done } = await open()
    await chat('lin')
    rt.affection.unratedBy = () => [rt.roles.requireRole('su')]
    model.answers.push(
      { text: '{"score":60,"reason":"聊得来"}' },
      { text: '{"ratings":[{"id":"su","name":"苏","score":40,"reason":"客气"}]}' },
    )
    await done(runDailyAffectionRating(rt, 'lin', true))
    await done(runInitialPeerRatings(rt, 'lin', { force: true }))
    const scores = heard().filter(({ type }) => type === 'vemo.emotion_scores.changed')
    expect(scores.map((one) => `${one.summary} ${one.salience} ${one.deduplication_key.slice(0, -14)}`)).toEqual([
      'Vemo 每日关系评分已更新 0.35 vemo-score:daily:lin',
      'Vemo 首次角色关系评分已更新 0.35 vemo-score:initial:lin',
    ])
  })

  test.each([
    ['三十岁', true],
    ['十五岁的初中生', false],
  ])('of a role that is "%s" hold desire: %s', async (prompt, adult) => {
    const lin = { prompt, emotionState: { values: { desire: 70 } }, embodiedState: { drives: { libido: 0.8 } } }
    const { rt, phone } = await open({ lin: lin as never })
    rt.emotions.postStateSnapshot('lin')
    await network.pass(phone)
    const { emotion_panel_state, mood_state } = heard()[0]!.payload as EmotionSnapshot
    expect([Boolean(emotion_panel_state.values.desire), mood_state.drives.libido > 0]).toEqual([adult, adult])
  })

  test("of a failed tool hold none of the user's keys", async () => {
    const { rt, use } = await open({ settings: { mcpServers: [{ id: 'm', token: 'sesame-1234' }] } })
    rt.joins.tools.find(({ name }) => name === 'update_emotion_state')!.run = () => {
      throw new Error(`sesame-1234 refused at https://mcp.test/x?key=other ${RUNTIME_TOKEN}`)
    }
    await use('update_emotion_state', {})
    expect(heard()).toMatchObject([
      { type: 'system.error', payload: { error: '*** refused at https://mcp.test/x ***' } },
    ])
  })

  test.each([
    ['refuse', 'runtime 503'],
    ['garbage', '服务端的回答无法识别'],
    ['drop the answer', '连不上服务器，请检查网络或服务地址'],
  ] as const)('wait through "%s" and a restart, and count once', async (how, error) => {
    const { rt, phone, done } = await open()
    server.fail({ how })
    expect(await done(rt.runtimeClient.sendRuntimeEvent({ id: 'a' }))).toEqual({ queued: true, error })
    expect(rt.runtimeClient.lastFailure()).toBe(error.replace('runtime', '服务端返回'))
    const next = phone.restart()
    await restart(next)
    expect(heard()).toMatchObject([{ id: 'a', type: 'vemo.unknown', salience: 0.5 }])
    expect(await next.preferences.get(RUNTIME_OUTBOX_KEY)).toBe('[]')
  })

  test('are safe on the phone while the server hangs, which holds up neither start nor chat', async () => {
    network.hold('/v1/')
    const { rt, phone, chat, outbox } = await open()
    await chat('lin')
    expect(texts(rt)).toEqual(['在吗', '在想你'])
    await phone.settle()
    expect(await outbox()).toHaveLength(3)
    await phone.advance(SERVER_TIME_LIMIT_MS)
    expect(rt.runtimeClient.lastFailure()).toBe('服务端没有及时回答')
  })

  test('are kept when the outbox cannot be read, up to the last 300', async () => {
    const { rt, phone, done, outbox } = await open()
    const waiting = Array.from({ length: 299 }, (_, at) => ({ id: `${at}` }))
    await phone.preferences.set(RUNTIME_OUTBOX_KEY, JSON.stringify(waiting))
    server.fail({ how: 'refuse', times: Infinity })
    phone.native.fail({ plugin: 'Preferences', method: 'get', how: 'reject' })
    expect(await done(rt.runtimeClient.sendRuntimeEvent({ id: 'a' }))).toMatchObject({ queued: true })
    expect(await outbox()).toEqual(waiting)
    for (const id of ['b', 'b']) await done(rt.runtimeClient.sendRuntimeEvent({ id }))
    expect(await outbox()).toMatchObject([...waiting.slice(1), { id: 'a' }, { id: 'b' }])
  })
})

describe('actions', () => {
  const payload = { character_id: 'lin', text: '醒着吗' }
  const DELIVERED = ['连续运行时唤醒', '醒着吗']

  test('are fetched every minute, but not by a hidden page', async () => {
    const { rt, phone } = await open()
    const action = server.offer(payload)
    phone.hide()
    await network.pass(phone, 2 * MINUTE_MS)
    expect(texts(rt)).toEqual([])
    phone.show()
    await network.pass(phone, MINUTE_MS - 1000)
    for (let more = 0; more < 2; more++) await network.pass(phone, 1000)
    expect(texts(rt)).toEqual(DELIVERED)
    expect(action.outcome).toMatchObject({ ok: true, result: { reply: '醒着吗' } })
  })

  test.each([
    [{ type: 'open_url' }, { error: '不允许的连续运行时动作：open_url' }],
    [{ payload: { ...payload, character_id: 'gone' } }, { error: '连续运行时动作缺少可投递的角色或文本' }],
    [{ payload: { ...payload, character_id: 'su' } }, { result: { skipped: true, reason: 'dormant' } }],
  ])('%j is turned down', async (more, outcome) => {
    const action = server.offer(payload, more)
    const { rt } = await open({ su: { dormant: true } })
    expect(action.outcome).toEqual({ ok: false, ...outcome })
    expect(texts(rt)).toEqual([])
  })

  test.each(['refuse', 'garbage', 'drop the answer'] as const)('arrive once through "%s" at each step', async (how) => {
    const action = server.offer(payload)
    server.fail({ route: 'GET /v1/actions/next', how })
    server.fail({ route: `POST /v1/actions/${encodeURIComponent(action.id)}/ack`, how })
    const second = (await open()).phone.restart()
    await restart(second)
    expect(texts(await restart(second.restart()))).toEqual(DELIVERED)
    expect(action.outcome?.ok).toBe(true)
  })

  test('stay with the server while they cannot be saved', async () => {
    const { rt, phone, done } = await open()
    const action = server.offer(payload)
    vi.spyOn(rt.largeStore, 'setData').mockRejectedValue(new Error('存储已满'))
    await expect(done(rt.continuousRuntime.runNextRuntimeAction())).rejects.toThrow('没能保存')
    expect([texts(await restart(phone.restart())), action.outcome?.ok]).toEqual([DELIVERED, true])
  })

  test('arrive once wherever the power goes', { timeout: 120_000 }, async () => {
    let action: ReturnType<PracticeRuntime['offer']>
    await atEveryPowerCut({
      platform: 'ios',
      answers: { http: network.http },
      stored: { [SETTINGS_STORE_KEY]: { profiles: [{ id: 'lin' }], continuousRuntime } },
      before: async () => (action = server.offer(payload)),
      story: restart,
      after: async (phone) => {
        await network.pass(phone)
        expect(texts(await restart(phone))).toEqual(DELIVERED)
        expect(action.outcome?.ok).toBe(true)
      },
    })
  })
})
