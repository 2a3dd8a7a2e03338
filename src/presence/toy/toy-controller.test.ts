import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { effectiveLevel, type ToyStatus } from './toy-rules'
import { chooseGattPath, parseHex } from './wire-rules'

const TOY = '5A:3E:00:00:90:00'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

const start = async (options: RolesOptions = {}) => {
  const settings = { bleDevice: { aiControlEnabled: true, maxIntensity: 50 }, ...options.settings }
  const app = await startWithRoles({ platform: 'android', ...options, settings })
  const { native } = app.phone
  const told: ToyStatus[] = []
  app.rt.toy.onStatusChange((status) => told.push(status))
  const frames = (method = 'writeWithoutResponse') =>
    native.calls.filter((call) => call.method === method).map(({ options }) => String(options.value))
  return {
    ...app,
    toy: app.rt.toy,
    bluetooth: native.surroundings.bluetooth,
    last: () => told[told.length - 1],
    frames,
    levels: () => frames().map((frame) => Number.parseInt(frame.slice(-2), 16)),
    failWrite: (nth = 1, message = '写不进去') =>
      native.fail({ method: 'writeWithoutResponse', nth, how: 'reject', error: { message } }),
  }
}

const connected = async (options?: RolesOptions) => {
  const app = await start(options)
  await app.phone.finish(app.toy.connect(TOY))
  return app
}

type App = Awaited<ReturnType<typeof connected>>

test.each([
  [80, 50, 50],
  [5, 50, 10],
  [0, 50, 0],
  [33.6, 50, 34],
  [Number.NaN, 50, 0],
  [80, 9, 0],
])('level %s under the cap %s is %s', (level, cap, effective) => expect(effectiveLevel(level, cap)).toBe(effective))

test('the way to the motor is taken only where there is no doubt', () => {
  const writes = (uuid: string) => ({ uuid, properties: { write: true } })
  const pathIn = (services: Record<string, string[]>) =>
    chooseGattPath(Object.entries(services).map(([uuid, all]) => ({ uuid, characteristics: all.map(writes) })))
  const long = ' 00009002-0000-1000-8000-00805F9B34FB'
  expect(pathIn({ fff0: ['9001', long] })).toMatchObject({ control: { uuid: long }, status: { uuid: '9001' } })
  expect(pathIn({ fff0: ['fff1'], 9000: ['9005'] }).control.uuid).toBe('9005')
  expect(pathIn({ fff0: ['fff1'] })).toMatchObject({ service: 'fff0', status: undefined })
  expect(() => pathIn({ fff0: ['fff1', 'fff2'] })).toThrow('（已发现：fff0/fff1, fff0/fff2）')
  expect(() => pathIn({})).toThrow('未发现任何服务/特征')
})

test('a scan lasts ten seconds; a connection ends it, shakes hands and stops the motor', async () => {
  const { toy, phone, frames, last, bluetooth } = await start()
  bluetooth.trouble('drops')
  const found = toy.scan(() => {
    throw new Error('a screen that fails')
  })
  await expect(toy.scan(() => {})).rejects.toThrow('正在扫描中，请稍候。')
  await phone.advance(9999)
  bluetooth.trouble('appears')
  expect(last()?.status).toBe('scanning')
  await phone.advance(1)
  expect((await found).map(({ isTarget }) => isTarget)).toEqual([false, false, true])

  void toy.scan(() => {})
  await phone.finish(toy.connect(TOY))
  expect(frames('write')).toEqual(['0500', '0800', '0700', '0900', '0100', '0300', '0200', '0400'])
  expect(frames()).toEqual(['a098020000'])
  await phone.advance(10_000)
  expect(last()).toMatchObject({ status: 'connected', deviceName: 'MONSTERPUB', intensity: 0 })
})

test('what goes wrong on the way is told, and the next try starts afresh', async () => {
  const { toy, phone, last, failWrite, levels } = await start()
  phone.native.fail({ method: 'initialize', how: 'reject', error: { message: '没有权限' } })
  await expect(toy.scan(() => {})).rejects.toThrow('蓝牙初始化失败：没有权限')
  phone.native.setPermission('bluetooth', 'denied')
  await expect(toy.connect(TOY)).rejects.toThrow('蓝牙未开启，且用户未同意开启')
  phone.native.setPermission('bluetooth', 'granted')
  failWrite()
  await expect(phone.finish(toy.connect(TOY))).rejects.toThrow('连接失败：写不进去')
  expect(last()).toMatchObject({ status: 'error', holdsDevice: false })

  for (const method of ['getServices', 'startNotifications', 'write']) phone.native.fail({ method, how: 'reject' })
  await phone.finish(toy.connect(TOY))
  failWrite(1, 'Characteristic  Not Found.')
  await phone.finish(toy.aiSetIntensity(30))
  expect(levels().slice(-2)).toEqual([30, 30])
  expect(last()).toMatchObject({ status: 'connected', intensity: 30, controlSource: 'ai' })
})

test('the slider writes once in 100 ms, its last level, and never after a stop', async () => {
  const { toy, phone, levels } = await connected()
  for (const level of [20, 25, 30, 35]) await toy.setIntensity(level)
  await phone.advance(100)
  await toy.setIntensity(40)
  phone.hide()
  await phone.advance(1000)
  expect(levels()).toEqual([0, 20, 35, 0])
})

const STARTS = {
  slider: ({ toy }: App) => toy.setIntensity(30),
  role: ({ toy }: App) => toy.aiSetIntensity(30, 500),
  bytes: ({ toy }: App) => toy.sendRawHex('0xA0 0x98 0X02 1e1E'),
}

test.each<[keyof typeof STARTS, string, (app: App) => unknown]>([
  ['slider', 'manual-stop', ({ toy }) => toy.manualStop().catch(() => {})],
  ['slider', 'auto-stop-timeout', ({ phone }) => phone.advance(600_000)],
  ['bytes', 'auto-stop-timeout', ({ phone }) => phone.advance(600_000)],
  ['bytes', 'background-auto-stop', ({ phone }) => phone.hide()],
  ['role', 'background-auto-stop', ({ phone }) => phone.hide()],
  ['slider', 'background-auto-stop', ({ phone }) => phone.leave()],
  ['role', 'ai-duration-elapsed', ({ phone }) => phone.advance(60_000)],
])('started by %s, the toy stops with %s, also when the first two stops fail', async (starter, reason, happen) => {
  const app = await connected()
  await STARTS[starter](app)
  app.failWrite(1)
  app.failWrite(2)
  await happen(app)
  await app.phone.settle()
  expect(app.bluetooth.level()).toBe(30)
  expect(app.last()).toMatchObject({ status: 'error', error: '写不进去', holdsDevice: true })
  await app.phone.advance(2000)
  expect(app.bluetooth.level()).toBe(0)
  expect(app.last()).toMatchObject({ reason, intensity: 0, controlSource: null })
})

test('a failed write stops the toy; no role starts it before a scan has ended the error', async () => {
  const { toy, phone, bluetooth, rt } = await connected()
  await toy.aiSetIntensity(30)
  bluetooth.trouble('fails a write')
  await expect(toy.aiSetIntensity(40)).rejects.toThrow('发送指令失败：')
  await phone.settle()
  expect(bluetooth.level()).toBe(0)
  expect(rt.controllers.device()?.isConnected()).toBe(false)
  await expect(toy.aiSetIntensity(40)).rejects.toThrow('设备未连接')
  await phone.finish(toy.scan(() => {}))
  expect(rt.controllers.device()?.isConnected()).toBe(true)
})

test("a role's level lasts its seconds: a lower cap adds none, the user's slider takes over", async () => {
  const { toy, phone, bluetooth, last } = await connected()
  expect(await toy.aiSetIntensity(80, 5)).toMatchObject({ appliedIntensity: 50, capped: true, durationSeconds: 0 })
  await phone.advance(4000)
  toy.setMaxIntensity(20)
  await phone.advance(999)
  expect(bluetooth.level()).toBe(20)
  await phone.advance(1)
  expect(bluetooth.level()).toBe(0)

  expect(await toy.aiSetIntensity(5, 5)).toMatchObject({ appliedIntensity: 10, capped: false, adjusted: true })
  await toy.setIntensity(15)
  await phone.advance(70_000)
  expect(last()).toMatchObject({ intensity: 15, controlSource: null })
})

test('no role undoes a stop: not while it is written, not for 15 seconds, not while the user is away', async () => {
  const { toy, phone, bluetooth } = await connected()
  await toy.aiSetIntensity(30)
  void toy.manualStop()
  await expect(toy.aiSetIntensity(30)).rejects.toThrow('用户已手动停止，当前不可用')
  await phone.advance(14_999)
  await expect(toy.aiSetIntensity(30)).rejects.toThrow('用户已手动停止')
  await toy.setIntensity(20)
  expect(bluetooth.level()).toBe(20)
  phone.hide()
  await phone.advance(1)
  await expect(toy.aiSetIntensity(30)).rejects.toThrow('后台')
  phone.show()
  await toy.aiSetIntensity(30)
})

test('a lost device ends the tries; disconnecting stops first and is no loss', async () => {
  const { toy, phone, bluetooth, last, levels, failWrite } = await connected()
  await toy.setIntensity(30)
  failWrite()
  await toy.manualStop().catch(() => {})
  bluetooth.trouble('drops')
  await phone.advance(700_000)
  expect(levels()).toEqual([0, 30, 0])
  expect(last()).toMatchObject({ status: 'disconnected', reason: 'device-lost', intensity: 0, deviceId: '' })
  expect(last()?.leftRunning).toBe(true)

  bluetooth.trouble('appears')
  await phone.finish(toy.connect(TOY))
  await toy.setIntensity(30)
  await toy.disconnect()
  await phone.settle()
  expect(bluetooth.level()).toBe(0)
  expect(last()).toEqual(expect.not.objectContaining({ reason: 'device-lost' }))
  expect(last()?.status).toBe('idle')
})

test.each([
  [2, 0, false],
  [3, 30, true],
])('with %i failed stops a disconnected toy is left at %i, and that is told', async (failures, level, leftRunning) => {
  const { toy, phone, bluetooth, last, failWrite } = await connected()
  await toy.setIntensity(30)
  for (let nth = 1; nth <= failures; nth += 1) failWrite(nth)
  await phone.finish(toy.disconnect())
  expect(bluetooth.level()).toBe(level)
  expect(last()).toMatchObject({ status: 'idle', leftRunning })
})

test('nobody starts a toy that is being disconnected', async () => {
  const app = await connected()
  const ended = app.toy.disconnect()
  await Promise.allSettled([ended, ...Object.values(STARTS).map((begin) => begin(app))])
  await app.phone.advance(1000)
  expect(app.levels()).toEqual([0, 0])
})

test.each(['A0 98 03 01', 'A0 98 02 00 1E'])('%s may start the toy too, so the usual stops follow', async (bytes) => {
  const { toy, phone, frames } = await connected()
  for (const happen of [() => phone.advance(600_000), () => phone.hide()]) {
    await toy.sendRawHex(bytes)
    await happen()
    await phone.settle()
    expect(frames().pop()).toBe('a098020000')
  }
})

test('only whole bytes are sent', () => {
  expect(() => parseHex('A0 9')).toThrow('长度必须是偶数')
  expect(() => parseHex('A0 9G')).toThrow('无效的十六进制格式')
})

const CALL = { toolCalls: [{ name: 'control_device', arguments: { intensity: 250, duration_seconds: 3 } }] }

test('a role drives the toy in a chat, and "continue" then means going on', async () => {
  const { rt, phone, model, chat, bluetooth, storedLines } = await connected()
  model.answers.push(CALL)
  await chat('lin')
  expect(model.asked[0]?.system).toContain('配对的设备已经连接')
  expect(bluetooth.level()).toBe(50)
  await phone.advance(3000)
  expect(bluetooth.level()).toBe(0)
  await phone.finish(rt.turns.continueReply({ conversationId: rt.conversations.latestConversation('lin')!.id }))
  expect(await storedLines('lin')).toContain('继续')
})

test.each<[string, RolesOptions]>([
  ['a minor as role', { lin: { prompt: '我是 15 岁的初中生' } }],
  ['a minor as user', { settings: { userProfile: { name: '小满', background: '我今年 16 岁' } } }],
  ['the switch off', { settings: { bleDevice: { aiControlEnabled: false } } }],
])('with %s the tool is neither offered, nor spoken of, nor run', async (_, options) => {
  const { rt, model, chat, levels } = await connected(options)
  model.answers.push(CALL)
  await chat('lin')
  expect(JSON.stringify([model.asked[0]?.system, model.asked[0]?.tools])).not.toMatch(/control_device|配对的设备/)
  const tool = rt.joins.tools.find(({ name }) => name === 'control_device')!
  await expect(tool.run({ intensity: 30 }, { roleId: 'lin', conversationId: '' })).rejects.toThrow('设备控制未就绪')
  expect(levels().filter(Boolean)).toEqual([])
})

test.each<[string, (app: App) => Promise<unknown>]>([
  ['the user turns to a minor', ({ rt }) => rt.roles.switchProfile('su')],
  ['the role is rewritten as a minor', ({ rt }) => rt.saveSettings({ character: { prompt: '今年 14 岁' } })],
  ['the user says to be one', ({ rt }) => rt.saveSettings({ userProfile: { background: '我今年 16 岁' } })],
  [
    'the switch goes off',
    ({ rt }) => rt.saveSettings({ bleDevice: { ...rt.records.settings().bleDevice, aiControlEnabled: false } }),
  ],
])('when %s, the toy stops and the reply under way cannot start it', async (_, change) => {
  const app = await connected({ su: { prompt: '我是 15 岁的初中生' } })
  const tool = app.rt.joins.tools.find(({ name }) => name === 'control_device')!
  const call = () => tool.run({ intensity: 30 }, { roleId: 'lin', conversationId: '' })
  await call()
  const changed = change(app)
  await expect(call()).rejects.toThrow('设备控制未就绪')
  await app.phone.finish(changed)
  await app.phone.settle()
  expect(app.bluetooth.level()).toBe(0)
})

test('nor where a minor takes part', async () => {
  const { rt, phone, model } = await connected({ su: { prompt: '我是 15 岁的初中生' } })
  for (const participantIds of [[], ['su']]) {
    const options = { allowedToolNames: ['control_device'], participantIds }
    await phone.finish(rt.models.askAsCharacter(rt.roles.findRole('lin')!, '', '在吗', 'group', options))
  }
  expect(model.asked.map(({ tools }) => tools.length)).toEqual([1, 0])
})
