import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { eventually } from '#dev/phone/eventually'
import {
  COMPANION_ADDRESS,
  COMPANION_TOKEN,
  type PracticeCompanionServer,
  startCompanionServer,
} from '#dev/services/companion/server'
import type { ChatMessage } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'

const serverPush = { enabled: true, baseUrl: `${COMPANION_ADDRESS}/`, token: COMPANION_TOKEN, showPreview: false }

let server: PracticeCompanionServer
beforeEach(async () => {
  server = await startCompanionServer()
})
afterEach(() => server.close())

const open = async (platform: PlatformName = 'android', push: object = serverPush) => {
  const profiles = [{ id: 'lin', character: { name: '林' } }]
  const stored = { [SETTINGS_STORE_KEY]: { profiles, serverPush: push } }
  const { rt, phone, use } = await startWithTools({ platform, stored, answers: { http: server.http } })
  return {
    rt,
    phone,
    feel: (values: object) => use('update_emotion_state', { ...values, trigger: '晚归', reason: '担心你' }),
    message: (id: string, role: ChatMessage['role']): ChatMessage => ({
      id,
      role,
      characterId: 'lin',
      conversationId: 'c',
      content: ` ${id} `,
      createdAt: phone.clock.now(),
    }),
    /** The server answers in its own time. */
    sent: (count: number) => eventually(() => expect(server.requests).toHaveLength(count)),
    known: () => rt.emotionSync.getServerEmotionState('lin'),
  }
}

test('a turn that moved the role is told to the server, with the newest revision', async () => {
  const { rt, feel, message, sent, known } = await open()
  const question = message('问', 'user')
  rt.emotionSync.beginEmotionTurn(question)
  await feel({ longing: 25, tenderness: 50, gloom: 4 })
  await sent(2)
  expect(server.requests[1]).toMatchObject({
    route: 'POST /v1/emotion/tool',
    body: {
      characterId: 'lin',
      turnId: 'turn_问',
      expectedRevision: 0,
      args: { updates: [{ emotionId: 'missing', delta: { surface: 0, inner: 3 }, reason: '晚归：担心你' }] },
    },
  })
  await eventually(() => expect(known()).toMatchObject({ revision: 1, scores: { missing: { inner: 3 } } }))

  // Another phone was faster.
  await server.http(`${COMPANION_ADDRESS}/v1/emotion/tool`, {
    method: 'POST',
    headers: { authorization: `Bearer ${COMPANION_TOKEN}` },
    body: JSON.stringify({ characterId: 'lin', expectedRevision: 1, args: { updates: [] } }),
  })
  await feel({ longing: 5 })
  await eventually(() => expect(known()).toMatchObject({ revision: 3, scores: { missing: { inner: 1 } } }))

  await rt.emotionSync.endEmotionTurn(question, message('答', 'assistant'))
  const { body } = server.requests.at(-1)!
  expect(body).toMatchObject({
    turnId: 'turn_问',
    startedAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d[+-]\d\d:\d\d$/),
    messages: [
      { messageId: '问', role: 'user', summary: '问' },
      { messageId: '答', role: 'assistant' },
    ],
  })
  expect(Date.parse(body.startedAt)).toBe(question.createdAt)
  expect(body.toolCallIds).toHaveLength(2)

  const told = server.requests.length
  rt.emotionSync.beginEmotionTurn(question)
  await rt.emotionSync.endEmotionTurn(question, message('答', 'assistant'))
  expect(server.requests).toHaveLength(told)
})

test('what another account told is forgotten, and without one nothing is asked', async () => {
  const { rt, phone, known } = await open()
  // Not through `finish`: that runs the clock on, and the request's time would be up before a busy server answers.
  expect(await rt.emotionSync.refreshServerEmotionState('lin')).toMatchObject({ characterId: 'lin' })
  const save = (push: object) => phone.finish(rt.saveSettings({ serverPush: { ...serverPush, ...push } }))
  await save({ enabled: false })
  expect(known()).toBeNull()
  await save({})
  expect(known()).not.toBeNull()
  await save({ token: 'other' })
  expect(known()).toBeNull()
})

test.each([
  ['ios', serverPush],
  ['web', serverPush],
  ['android', { ...serverPush, enabled: false }],
  ['android', { ...serverPush, baseUrl: 'http://companion.test' }],
] as const)('nothing leaves the phone where the server has no part (%s, %o)', async (platform, push) => {
  const { rt, phone, feel } = await open(platform, push)
  await feel({ longing: 50 })
  expect(await phone.finish(rt.emotionSync.refreshServerEmotionState('lin'))).toBeNull()
  expect(server.requests).toEqual([])
})

test('a server that refuses costs nothing but a line in the log', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { feel, sent } = await open('android', { ...serverPush, token: 'wrong' })
  expect(await feel({ longing: 50 })).toMatchObject({ changed: true })
  await eventually(() => expect(warn).toHaveBeenCalledWith('[server-emotion] 拉取状态失败：', expect.any(Error)))
  expect(String(warn.mock.calls[0]?.[1])).toContain('服务端返回 401：令牌无效')
  await sent(0)
  warn.mockRestore()
})
