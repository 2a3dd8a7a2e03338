import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTalk, type TalkOptions } from '#dev/phone/apps/test-talk'
import { BACKEND_ADDRESS } from '#dev/services/ios/backend'
import { bindNativeCalls } from './native-calls'

beforeEach(() => void vi.spyOn(console, 'info').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

const PAIRED = { enabled: true, endpoint: BACKEND_ADDRESS, accessKey: 'k', installId: 'i', credentialVersion: 3 }

const start = async (offlinePush: object = {}, options: TalkOptions = {}) => {
  const reports: object[] = []
  const app = await startTalk({
    platform: 'ios',
    settings: { offlinePush: { ...PAIRED, calls: true, ...offlinePush } },
    async server(url, init) {
      if (url.endsWith('/call')) reports.push(JSON.parse(String(init?.body)))
      return Response.json({ ok: true })
    },
    ...options,
  })
  const { rt, phone, talk } = app
  const { call } = phone.native.surroundings
  return {
    ...app,
    call,
    reports,
    bind: () => phone.finish(bindNativeCalls(rt, async () => talk)),
    stored: () => rt.records.settings().offlinePush!,
    async ring(characterId = 'su', id = 'call-1') {
      call.ring({ id, characterId })
      await phone.advance(1000)
    },
    systemState: async () => (await phone.finish(phone.plugins.VemoCall.getState())).state,
  }
}

test('a system call that starts the app in the background is the caller’s own, from its first word to its last', async () => {
  const callStates = Object.fromEntries(Array.from({ length: 100 }, (_, at) => [`old-${at}`, { answeredAt: 1 }]))
  const app = await start({ callStates })
  const { phone, talk, call } = app
  phone.hide()
  await app.ring()
  call.answer()
  await phone.advance(1000)
  await app.bind()
  await app.listening()
  await app.say('是你呀')
  await app.listening()
  call.hangUp()
  await phone.advance(1000)

  expect([talk.state.activeCall?.endText, app.voice.microphone(), app.page.rings]).toEqual(['通话已结束', 'off', 0])
  expect(await app.storedLines('su')).toEqual(['⚡ 已接听，正在连接语音', '在想你', '是你呀', '在想你'])
  expect(app.reports).toMatchObject([
    { id: 'call-1', action: 'answered', answered: true, connected: false },
    { action: 'connected', connected: true },
    { action: 'ended' },
  ])
  const told = phone.native.calls.filter(({ method }) => method === 'recordStage' || method === 'end')
  expect(told.map(({ options }) => options)).toEqual(
    ['web-answer', 'web-model-start', 'web-first-text'].map((stage) => ({ stage })),
  )
  const kept = Object.keys(app.stored().callStates!)
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([100, 'old-1', 'call-1'])
})

test('hanging up on the page ends the system call, and its opening is not stored', async () => {
  const app = await start()
  await app.bind()
  await app.ring('lin')
  const give = app.holdAnswer()
  app.talk.answerCall()
  expect(app.talk.state.activeCall?.state).toBe('incoming')
  await app.until('the question', () => app.model.asked.length)
  app.talk.hangUpCall()
  give({ text: '喂' })
  await app.phone.advance(5000)
  expect([await app.systemState(), await app.storedLines('lin')]).toEqual(['ended', []])
})

test.each([
  ['calls are switched off', { calls: false }, {}, 'su'],
  ['the backend is off', { enabled: false }, {}, 'su'],
  ['the role is dormant', {}, { su: { dormant: true } }, 'su'],
  ['the role is blocked', {}, { su: { userBlocked: true } }, 'su'],
  ['the role is gone', {}, {}, 'nobody'],
])('a system call is ended unseen when %s', async (_, offlinePush, options, caller) => {
  const app = await start(offlinePush, options)
  await app.bind()
  await app.ring(caller)
  expect([await app.systemState(), app.talk.state.activeCall]).toEqual(['declined', null])
})

test('a system call does not disturb a call of the page, and ends its own also when calls were switched off', async () => {
  const app = await start()
  await app.bind()
  await app.dial()
  await app.ring()
  expect([await app.systemState(), app.talk.state.activeCall?.state]).toEqual(['declined', 'incall'])
  app.talk.hangUpCall()

  await app.ring('lin', 'call-2')
  app.call.answer()
  await app.listening()
  app.stored().calls = false
  app.call.hangUp()
  await app.phone.advance(500)
  expect([app.talk.state.activeCall?.state, app.voice.microphone()]).toEqual(['ended', 'off'])
})

test('a registration that names one token leaves the other', async () => {
  const app = await start()
  await app.bind()
  app.phone.native.emit('VemoCall', 'callState', { pushToken: 'new' })
  await app.phone.advance(1000)
  expect(app.rt.records.settings().pushToken).toBe('new')
  expect(app.stored()).toMatchObject({ voipToken: 'call-token', environment: 'sandbox', accessKey: 'k' })
})

test('a call whose page has died ends with the next start', async () => {
  const app = await start()
  await app.ring()
  app.call.answer()
  await app.phone.advance(1000)
  await app.phone.finish(app.phone.plugins.VemoCall.connected())
  await app.bind()
  expect(await app.systemState()).toBe('ended')
})
