import { afterEach, expect, test, vi } from 'vitest'
import { createWithRoles, type RolesOptions } from '#dev/phone/apps/test-roles'
import { createMorvikAgent } from '#src/app/morvik-agent'
import type { JealousyEvent, LockdownPullbackEvent } from '#src/platform/plugins/vemo-app-lock'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { pause } from '#src/runtime/basics/within'
import type { AppLockController } from '#src/runtime/controllers'
import { pages } from '#src/ui/pages'
import { setPhone } from '#src/ui/phone'
import { localStore } from '#src/ui/stored/local-store'
import { talkChanged } from '#src/ui/talk-state'
import { startForegroundChain } from './foreground-chain'
import { runProactiveReply } from './run-proactive-reply'

afterEach(() => vi.unstubAllGlobals())

/** The chain over a whole runtime, with screens that only note what they are asked. */
const openApp = async (options?: RolesOptions, before = (_app: ReturnType<typeof createWithRoles>) => {}) => {
  const app = createWithRoles(options)
  const { rt, phone } = app
  localStore.removeItem('vemo_last_seen')
  before(app)
  const screens = {
    runProactiveReply,
    chatIsBusy: vi.fn(() => false),
    replyInFlight: vi.fn(() => false),
    showArrivals: vi.fn(async () => {}),
    showGuardToast: vi.fn(async () => {}),
    openConversation: vi.fn(async (_id: string) => {}),
    openConversationId: () => null,
    newChat: vi.fn(),
    connectMorningCall: vi.fn(async () => {}),
  }
  Object.assign(pages, screens)
  setPhone(phone)
  const maybeAutoMoment = vi.fn(async () => ({ posted: false }))
  vi.stubGlobal('window', { MorvikAgent: { ...createMorvikAgent(rt), maybeAutoMoment } })
  startForegroundChain()
  await phone.advance(3000)
  const stayAway = async (ms: number) => {
    phone.hide()
    await phone.advance(ms)
    phone.show()
    await phone.advance(1000)
  }
  return { ...app, screens, stayAway, maybeAutoMoment }
}

const checkIn = { enabled: true, lines: ['人呢'] }

test('the first start only draws a time; when it has come the role writes once, whoever is active by then', async () => {
  const { rt, phone, stayAway, holdAnswer, storedLines, screens } = await openApp()
  const hoursLeft = (id: string) => (rt.roles.requireRole(id).character.nextProactiveAt - phone.clock.now()) / HOUR_MS
  expect(Math.abs(hoursLeft('lin') - 6)).toBeLessThanOrEqual(2)
  await stayAway(HOUR_MS)
  expect(await storedLines('lin')).toEqual([])

  const answer = holdAnswer()
  await stayAway(8 * HOUR_MS)
  await stayAway(1000)
  await phone.finish(rt.roles.switchProfile('su'))
  answer({ text: '想你了' })
  await phone.advance(1000)
  expect(await storedLines('lin')).toEqual(['主动消息', '想你了'])
  expect(screens.showArrivals).toHaveBeenCalledOnce()
  expect(hoursLeft('lin')).toBeGreaterThan(3.9)
  expect(rt.roles.requireRole('su').character.nextProactiveAt).toBe(0)
})

test('nothing out of the blue comes between what the user has just written and its answer', async () => {
  const { stayAway, storedLines, screens } = await openApp()
  screens.replyInFlight.mockReturnValue(true)
  await stayAway(9 * HOUR_MS)
  screens.replyInFlight.mockReturnValue(false)
  await stayAway(HOUR_MS)
  expect(await storedLines('lin')).toEqual([])
})

test.each<[string, RolesOptions]>([
  ['it may not', { lin: { nextProactiveAt: 1, proactiveEnabled: false } }],
  ['it sleeps', { lin: { nextProactiveAt: 1, dormant: true }, settings: { checkIn } }],
  ['it is blocked', { lin: { nextProactiveAt: 1, userBlocked: true }, settings: { checkIn } }],
  ['the user naps', { lin: { nextProactiveAt: 1 }, settings: { checkIn, possessSleep: { napUntil: 9e12 } } }],
  ["the phone's scheduler writes", { platform: 'android', lin: { nextProactiveAt: 1 } }],
  ['a relay writes', { platform: 'ios', lin: { nextProactiveAt: 1 }, settings: { pushEndpoint: 'https://r.test' } }],
])('the role keeps quiet when %s', async (_, options) => {
  const { stayAway, storedLines } = await openApp(options)
  await stayAway(9 * HOUR_MS)
  expect(await storedLines('lin')).toEqual([])
})

test("the line of the notification is in the chat on returning, with the notification's time, and nothing else", async () => {
  const { rt, phone, stayAway, storedLines, model, maybeAutoMoment } = await openApp({
    platform: 'ios',
    settings: { checkIn },
  })
  await stayAway(HOUR_MS)
  const lastScheduledAt = phone.clock.now() + 2 * HOUR_MS
  await stayAway(9 * HOUR_MS)
  expect(await storedLines('lin')).toEqual(['TA 来查岗了', '人呢'])
  expect(rt.records.db().messages.map(({ createdAt }) => createdAt - lastScheduledAt)).toEqual([0, 1])
  expect(model.asked).toEqual([])
  expect(maybeAutoMoment).toHaveBeenCalledTimes(3)
})

test('the role that the notification named says its line, whoever is active by then', async () => {
  const own = { ...checkIn, linesBy: 'lin' }
  const { rt, phone, storedLines } = await openApp({ platform: 'ios', settings: { checkIn: own } })
  phone.hide()
  await phone.advance(3 * HOUR_MS)
  await phone.finish(rt.roles.switchProfile('su'))
  phone.show()
  await phone.advance(1000)
  expect([await storedLines('lin'), await storedLines('su')]).toEqual([['TA 来查岗了', '人呢'], []])
  expect(rt.records.settings().checkIn).toMatchObject({ lastScheduledCharacterId: 'su' })
  expect(rt.records.settings().checkIn.lastScheduledLine).not.toBe('人呢')
})

test('in a browser nobody says what another phone has announced', async () => {
  const announced = { lastScheduledLine: '早点回来', lastScheduledCharacterId: 'su', lastScheduledAt: 1 }
  const { stayAway, storedLines } = await openApp({ settings: { checkIn: { ...checkIn, ...announced } } })
  await stayAway(3 * HOUR_MS)
  expect([await storedLines('lin'), await storedLines('su')]).toEqual([['TA 来查岗了', '人呢'], []])
})

test('nobody is missed who was in the app or in a call', async () => {
  const settings = { checkIn: { ...checkIn, idleMinutes: 60 } }
  const options: RolesOptions = { platform: 'ios', settings, lin: { proactiveEnabled: false } }
  const { phone, stayAway, storedLines } = await openApp(options)
  const called = () => phone.native.tray.all().filter(({ shown }) => shown)
  await phone.advance(3 * HOUR_MS)
  expect(called()).toEqual([])
  await stayAway(HOUR_MS / 2)

  talkChanged({ state: { activeCall: { state: 'incall' } } } as never)
  phone.hide()
  await phone.advance(3 * HOUR_MS)
  expect(called()).toEqual([])
  talkChanged({ state: {} } as never)
  phone.show()
  await phone.advance(1000)
  expect(await storedLines('lin')).toEqual([])
  await stayAway(HOUR_MS + 60_000)
  expect(await storedLines('lin')).toEqual(['TA 来查岗了', '人呢'])
})

test('the guard waits while a message is being written, then takes the page', async () => {
  const settings = { elevatedGuard: { characterId: 'su', minutes: 60 } }
  const { rt, phone, chat, screens } = await openApp({ settings })
  await chat('lin')
  screens.chatIsBusy.mockReturnValue(true)
  await phone.advance(2 * HOUR_MS)
  expect(screens.showGuardToast).not.toHaveBeenCalled()
  screens.chatIsBusy.mockReturnValue(false)
  await phone.advance(31_000)
  expect(screens.showGuardToast.mock.calls).toEqual([['苏', '', '· 发现你在跟「林」聊天', '在想你']])
  expect(screens.openConversation).toHaveBeenCalledWith(rt.conversations.latestConversation('su')?.id, {
    byItself: true,
  })
  expect(rt.roles.activeRoleId()).toBe('su')
})

test('one return brings one thing: the pull-back, then jealousy, the guard, the check-in', async () => {
  const settings = { checkIn, elevatedGuard: { characterId: 'su', minutes: 60 } }
  const { rt, chat, stayAway, storedLines, model } = await openApp({ settings })
  const lockEvents = { jealousy: [] as JealousyEvent[], pullback: [] as LockdownPullbackEvent[] }
  rt.controllers.registerAppLockController({
    consumeJealousyEvent: async () => lockEvents.jealousy.shift() ?? { pending: false },
    consumeLockdownPullbackEvent: async () => lockEvents.pullback.shift() ?? { pending: false },
  } as AppLockController)
  const lines = async () => [(await storedLines('lin')).slice(2), await storedLines('su')]
  await chat('lin')
  await stayAway(0)
  lockEvents.jealousy.push({ pending: true, appName: '抖音', minutes: 61 })
  lockEvents.pullback.push({ pending: true, ownerProfileId: 'su', observerProfileId: 'lin' })
  await stayAway(3 * HOUR_MS)
  expect(await lines()).toEqual([['⚡ TA 被另一位角色拉走了', '在想你'], []])
  expect(model.asked.at(-1)?.message).toContain('刚才「苏」把用户强行拉回')
  await stayAway(3 * HOUR_MS)
  expect(model.asked.at(-1)?.message).toContain('在「抖音」上连续待了 61 分钟')
  await stayAway(3 * HOUR_MS)
  expect(await lines()).toEqual([['⚡ TA 被另一位角色拉走了', '在想你', '⚡ TA 吃醋了', '在想你'], ['在想你']])
})

test('a blocked role says nothing about what the app lock reports, nor about a declined call', async () => {
  const { rt, phone, stayAway, storedLines, model } = await openApp({ platform: 'android', lin: { userBlocked: true } })
  const jealousy: JealousyEvent[] = [{ pending: true, appName: '抖音', minutes: 61 }]
  const pullback: LockdownPullbackEvent[] = [{ pending: true, ownerProfileId: 'su', observerProfileId: 'lin' }]
  rt.controllers.registerAppLockController({
    consumeJealousyEvent: async () => jealousy.shift() ?? { pending: false },
    consumeLockdownPullbackEvent: async () => pullback.shift() ?? { pending: false },
  } as AppLockController)
  await stayAway(HOUR_MS)
  await phone.plugins.VemoNotify.testMorningCall()
  await phone.advance(60_000)
  phone.native.outside.dismissNotification()
  await stayAway(0)
  expect([jealousy, pullback, model.asked, await storedLines('lin')]).toEqual([[], [], [], []])
})

test('on Android a jealous role locks the app that the user lingers in, and speaks of it', async () => {
  const { rt, phone, storedLines, model } = await openApp({ platform: 'android' })
  phone.native.setPermission('accessibility', 'granted')
  await rt.controllers.appLock()!.setJealousyConfig({ enabled: true, minutes: 45 })
  phone.native.surroundings.appLock.lingerIn('抖音')
  await phone.advance(3000)
  expect(await storedLines('lin')).toEqual(['⚡ TA 吃醋了', '在想你'])
  expect(model.asked[0]?.message).toContain('「抖音」上连续待了 45 分钟')
  expect(rt.appLock.getAppLockStatus().lockedApps).toEqual(['抖音'])
})

test('on Android a tap opens its role, and a declined morning call is answered even during a nap', async () => {
  const { rt, phone, stayAway, storedLines, screens } = await openApp({
    platform: 'android',
    settings: { possessSleep: { napUntil: 9e12 } },
  })
  const { VemoNotify } = phone.plugins
  await VemoNotify.scheduleNotification({ id: 1, at: phone.clock.now(), title: '苏', body: '喂', characterId: 'su' })
  phone.hide()
  await phone.advance(1000)
  phone.native.outside.tapNotification(1)
  await phone.advance(1000)
  expect([rt.roles.activeRoleId(), screens.newChat.mock.calls.length]).toEqual(['su', 1])

  await VemoNotify.testMorningCall()
  await phone.advance(60_000)
  phone.native.outside.dismissNotification()
  await stayAway(0)
  expect(await storedLines('su')).toEqual(['⚡ 你挂断了 TA 的早安电话', '在想你'])
})

test('who takes the morning call is put through, and no check-in follows', async () => {
  const { phone, storedLines, screens } = await openApp({ platform: 'android', settings: { checkIn } })
  phone.hide()
  await phone.advance(8 * HOUR_MS)
  await phone.plugins.VemoNotify.testMorningCall()
  await phone.advance(60_000)
  phone.native.outside.tapNotification(phone.native.tray.all().at(-1)?.id)
  await phone.advance(1000)
  expect(await storedLines('lin')).toEqual([])
  expect(screens.connectMorningCall).toHaveBeenCalledOnce()
})

test('a tap over the open app is followed too', async () => {
  const { rt, phone } = await openApp({ platform: 'android' })
  const notice = { id: 1, at: phone.clock.now(), title: '苏', body: '喝水', characterId: 'su' }
  await phone.plugins.VemoNotify.scheduleNotification(notice)
  await phone.advance(1000)
  phone.native.outside.tapNotification(1)
  await phone.advance(1000)
  expect(rt.roles.activeRoleId()).toBe('su')
})

test.each([
  ['android', true],
  ['ios', true],
  ['android', false],
] as const)(
  'in the sleep hours a check-in is in the chat for who taps it (%s, tapped: %s)',
  async (platform, tapped) => {
    const possessSleep = { scheduleEnabled: true, start: '14:30', end: '08:00' }
    const { rt, phone, storedLines, screens } = await openApp({ platform, settings: { checkIn, possessSleep } })
    phone.hide()
    await phone.advance(3 * HOUR_MS)
    if (tapped) phone.native.outside.tapNotification()
    else phone.show()
    await phone.advance(1000)
    expect(await storedLines('lin')).toEqual(tapped ? ['TA 来查岗了', '人呢'] : [])
    // Its first message has made the chat.
    const chats = rt.records.db().conversations.map(({ id }) => [id])
    expect(screens.openConversation.mock.calls).toEqual(chats)
  },
)

test('in the sleep hours the check-in that started the app is in its chat', async () => {
  const now = new Date(2026, 2, 3, 12).getTime()
  const announced = { lastScheduledLine: '人呢', lastScheduledCharacterId: 'su', lastScheduledAt: now - HOUR_MS }
  const settings = { checkIn: { ...checkIn, ...announced }, possessSleep: { napUntil: 9e12 } }
  const { storedLines } = await openApp({ platform: 'android', settings }, ({ phone }) => {
    localStore.setItem('vemo_last_seen', String(now - 3 * HOUR_MS))
    const taps = [{ pending: true, characterId: 'su' }]
    phone.native.answer('VemoNotify', 'consumePendingNotificationTap', () => taps.pop() ?? { pending: false })
  })
  expect(await storedLines('su')).toEqual(['TA 来查岗了', '人呢'])
})

test('the tap that started the app is followed at once', async () => {
  let openedAfter = Number.NaN
  await openApp({ platform: 'android' }, ({ rt, phone }) => {
    const started = phone.clock.now()
    const taps = [{ pending: true, characterId: 'su' }]
    phone.native.answer('VemoNotify', 'consumePendingNotificationTap', () => taps.pop() ?? { pending: false })
    phone.events.on('morvik-profile-changed', () => {
      if (rt.roles.activeRoleId() === 'su') openedAfter = phone.clock.now() - started
    })
  })
  expect(openedAfter).toBeLessThan(1000)
})

test.each([true, false])(
  "beside what waits at the iPhone's backend there is only a tapped check-in, at once, and a moment (tapped: %s)",
  async (tapped) => {
    vi.stubGlobal('document', { querySelector: () => null })
    const waiting = [{ roleId: 'su', content: '醒了吗' }]
    const options: RolesOptions = { platform: 'ios', settings: { checkIn } }
    const { phone, storedLines, maybeAutoMoment } = await openApp(options, ({ rt }) => {
      rt.offlinePush.configured = () => true
      rt.pushRelay.syncProactivePushState = vi.fn(async () => ({ ok: true }))
      rt.pushRelay.drainProactivePushMessages = async () => {
        await pause(rt.phone.clock, 500)
        return { drained: (await rt.unprompted.deliver(waiting.splice(0))).length }
      }
    })
    expect([await storedLines('su'), maybeAutoMoment.mock.calls.length]).toEqual([['醒了吗'], 1])
    phone.hide()
    await phone.advance(3 * HOUR_MS)
    waiting.push({ roleId: 'su', content: '还在忙？' })
    if (tapped) phone.native.outside.tapNotification()
    else phone.show()
    await phone.advance(450)
    phone.hide()
    await phone.advance(1000)
    expect(await storedLines('su')).toEqual(['醒了吗', '还在忙？'])
    expect(await storedLines('lin')).toEqual(tapped ? ['TA 来查岗了', '人呢'] : [])
    expect(maybeAutoMoment).toHaveBeenCalledTimes(2)
  },
)

test('nothing happens after a start that failed', async () => {
  const { rt, stayAway } = await openApp({}, (app) => {
    vi.spyOn(app.rt.largeStore, 'getText').mockRejectedValue(new Error('unreadable'))
  })
  await stayAway(HOUR_MS)
  expect([localStore.getItem('vemo_last_seen'), rt.records.settings().character.nextProactiveAt]).toEqual([null, 0])
})
