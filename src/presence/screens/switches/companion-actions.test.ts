import { afterEach, expect, test, vi } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { createMorvikAgent } from '#src/app/morvik-agent'
import type { AppLockController } from '#src/runtime/controllers'
import { setPhone } from '#src/ui/phone'
import { isRefused, saveCheckInSettings, saveJealousySettings, saveSleepSchedule, startNap } from './companion-actions'
import { frequencyIn, lockdownText, minutesIn, napStatusText } from './switch-rules'

afterEach(() => vi.unstubAllGlobals())

const LINES = { text: '["人呢","回来"]' }

const openPanel = async (options?: RolesOptions) => {
  const app = await startWithRoles({ platform: 'android', ...options })
  setPhone(app.phone)
  vi.stubGlobal('window', { MorvikAgent: createMorvikAgent(app.rt) })
  vi.stubGlobal('document', { querySelector: () => null })
  const appLock = { setJealousyConfig: vi.fn(async () => {}), setSleepConfig: vi.fn(async () => {}) }
  app.rt.controllers.registerAppLockController(appLock as unknown as AppLockController)
  const done = async (action: Promise<unknown>) => {
    await app.phone.finish(action)
    await app.phone.advance(1000)
  }
  return { ...app, appLock, done }
}

test('jealousy that is switched off while the role writes its lines stays off', async () => {
  const { appLock, model, holdAnswer, done } = await openPanel()
  const give = holdAnswer()
  await done(saveJealousySettings({ enabled: true }))
  await done(saveJealousySettings({ enabled: false }))
  await done(Promise.resolve(give(LINES)))
  expect(appLock.setJealousyConfig.mock.lastCall).toEqual([{ enabled: false, minutes: 60 }])

  const giveFirst = holdAnswer()
  model.answers.push({ text: '写不出' })
  await done(saveJealousySettings({ enabled: true }))
  await done(saveJealousySettings({ minutes: 15 }))
  await done(Promise.resolve(giveFirst(LINES)))
  expect(appLock.setJealousyConfig.mock.lastCall).toEqual([{ enabled: true, minutes: 15, lines: ['人呢', '回来'] }])
})

test('the check-in takes new lines only while it is on, and never keeps old ones', async () => {
  const { rt, phone, model, holdAnswer, done } = await openPanel({ settings: { checkIn: { lines: ['旧的'] } } })
  const checkIn = () => rt.records.settings().checkIn
  const give = holdAnswer()
  await done(saveCheckInSettings({ enabled: true }))
  expect(checkIn().lines).toBeUndefined()
  await done(saveCheckInSettings({ enabled: false }))
  await done(Promise.resolve(give(LINES)))
  expect([checkIn().enabled, checkIn().lines, phone.native.tray.all()]).toEqual([false, undefined, []])

  model.answers.push({ text: '["人呢"]' })
  await done(saveCheckInSettings({ enabled: true, idleMinutes: 30 }))
  expect(checkIn()).toMatchObject({ enabled: true, idleMinutes: 30, lines: ['人呢'] })
  expect(phone.native.tray.all()).toMatchObject([{ content: { body: '人呢' } }])
})

test('notices that were refused once are as silent as those that nobody allowed yet', () => {
  const states = ['denied', 'prompt', 'prompt-with-rationale', 'granted', 'unknown']
  expect(states.filter((display) => isRefused({ display }))).toEqual(states.slice(0, 3))
})

test('a nap outlasts a change of the sleep times, moves the check-in, and reaches the app lock', async () => {
  const { phone, appLock, done } = await openPanel({ settings: { checkIn: { enabled: true } } })
  const napUntil = phone.clock.now() + 3 * 3_600_000
  await done(startNap(3))
  await done(saveSleepSchedule({ scheduleEnabled: true, start: '22:00' }))
  expect(appLock.setSleepConfig.mock.lastCall).toMatchObject([{ enabled: true, startMin: 1320, endMin: 480, napUntil }])
  expect(phone.native.tray.all()).toMatchObject([{ at: napUntil }])
  expect([napStatusText(napUntil, napUntil - 1), napStatusText(napUntil, napUntil)]).toEqual(['休眠到 15:00', ''])

  await done(startNap(0))
  expect(appLock.setSleepConfig.mock.lastCall).toMatchObject([{ enabled: true, napUntil: 0 }])
})

test('the server that lets roles write hears at once when the user sleeps', async () => {
  const told: unknown[] = []
  const { done } = await openPanel({
    settings: { serverPush: { enabled: true, baseUrl: 'https://push.test', token: 'mine' } },
    async server(_url, init) {
      if (init?.method === 'PUT') told.push(JSON.parse(String(init.body)).settings.quietHours)
      return Response.json({ revision: 1 })
    },
  })
  told.length = 0
  await done(saveSleepSchedule({ scheduleEnabled: true, start: '21:30' }))
  expect(told).toMatchObject([{ start: '21:30', end: '08:00' }])
})

test('numbers stay within their bounds', () => {
  expect(['', '0', '999', '7.6'].map((field) => minutesIn(field, 480, 60))).toEqual([60, 1, 480, 8])
  expect([frequencyIn('6', '3'), frequencyIn('', ''), frequencyIn('0', '0')].map(Object.values)).toEqual([
    [6, 6],
    [4, 8],
    [1, 1],
  ])
  expect(lockdownText('陪我', 61)).toBe('对话已被锁定，原因：陪我，将在 2 分钟后自动解锁。')
  expect(lockdownText('', 0)).toBe('对话已被锁定，将在 1 分钟后自动解锁。')
})
