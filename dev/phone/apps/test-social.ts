import { onTestFinished } from 'vitest'
import { COMPANION_ADDRESS, type PracticeCompanionServer, startCompanionServer } from '#dev/services/companion/server'
import { type ChatRequest, readQuestion, wholeReply } from '#dev/services/model/openai'
import { playServerGroup } from '#dev/services/model/play/people/server-groups'
import type { HttpFetch } from '#src/platform/phone'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { startWithTools } from './test-tools'

/** The practice companion server, until the test is over. */
export const startSocialServer = async () => {
  const server = await startCompanionServer()
  onTestFinished(server.close)
  return server
}

/** The practice model checks what a role says among other people. */
const withModel =
  (server: HttpFetch): HttpFetch =>
  async (url, init) => {
    if (!url.startsWith('https://model.test/')) return server(url, init)
    const request: ChatRequest = JSON.parse(String(init?.body))
    return Response.json(wholeReply(request, { text: playServerGroup(readQuestion(request)) }))
  }

/**
 * An Android phone with one role, "r1", logged in under this token. Await what goes to the server directly:
 * `phone.finish` would hurry the clock past the time limit.
 */
export const startSocialPhone = async (server: PracticeCompanionServer, token: string, character: object = {}) => {
  const provider = { type: 'openai-compatible', baseUrl: 'https://model.test/v1/', apiKey: 'sk-secret', model: 'm' }
  const settings = {
    profiles: [{ id: 'r1', character: { name: '沈砚', prompt: '三十四岁，修旧书。', ...character }, provider }],
    serverPush: { baseUrl: COMPANION_ADDRESS, token },
  }
  const { rt, phone } = await startWithTools({
    platform: 'android',
    seed: server.social.world.people.size + 1,
    stored: { [SETTINGS_STORE_KEY]: settings },
    answers: { http: withModel(server.http) },
  })
  const connect = (patch: object) =>
    phone.finish(rt.saveSettings({ serverPush: { ...rt.records.settings().serverPush, ...patch } }))
  return { rt, phone, connect, person: server.social.world.person(server.account(token).id) }
}
