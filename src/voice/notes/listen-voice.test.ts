import { expect, test, vi } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { createVoiceMembers } from '../members'
import { parseHeardVoice } from './listen-rules'
import './listen-voice'

const KEY = 'secret-ear-key'
const CLIP = { base64: 'UklGRg==' }

type Reply = () => Response | Promise<Response>

const says = (text: string) => () => Response.json({ candidates: [{ content: { parts: [{ text }] } }] })
const refuses =
  (status: number, body = '') =>
  () =>
    new Response(body, { status })

/** The last reply is repeated. */
const start = async (replies: Reply[], options: RolesOptions = {}) => {
  const requests: { at: number; url: string; init?: RequestInit }[] = []
  const { rt, phone, model } = await startWithRoles({
    platform: 'android',
    settings: { voiceEar: { geminiKey: ` ${KEY} ` } },
    async server(url, init) {
      requests.push({ at: phone.clock.now(), url, init })
      return (replies[requests.length - 1] ?? replies[replies.length - 1]!)()
    },
    ...options,
  })
  const listen = (clip: { base64: string; mimeType?: string } = CLIP) =>
    phone.finish(createVoiceMembers(rt).listenVoice(clip))
  return { rt, phone, model, requests, listen }
}

test.each([
  ['```JSON\n{"transcript":" 嗯……想你 ","tone":"撒娇"}\n```', '嗯……想你', '撒娇'],
  ['好的：{"transcript":"在吗","vocal_expression":{"overall_tone":"疲惫"}}', '在吗', '疲惫'],
  ['就是一句话', '就是一句话', ''],
  ['} 坏了 {', '} 坏了 {', ''],
])('the answer %j is understood', (answer, transcript, tone) => {
  expect(parseHeardVoice(answer)).toEqual({ transcript, tone })
})

test('a busy service is asked again, after longer and longer waits', async () => {
  const { listen, requests } = await start([refuses(503), refuses(429), says('{"transcript":"在吗","tone":"轻"}')])
  expect(await listen()).toEqual({ transcript: '在吗', tone: '轻', engine: 'gemini' })
  expect(requests.map(({ at }) => at - requests[0]!.at)).toEqual([0, 1500, 4500])
  expect(requests[0]!.url).not.toContain(KEY)
})

test.each<[string, Reply, number]>([
  ['Gemini 的 API Key 无效', refuses(400, 'api_key_invalid'), 1],
  ['Gemini 拒绝了请求', refuses(403), 1],
  ['Gemini 这一分钟的额度用完了', refuses(429), 3],
  [`Gemini 返回 404：${'x'.repeat(112)}***`, refuses(404, `${'x'.repeat(112)}${KEY}`), 1],
  ['网络不太稳：bad header ***', () => Promise.reject(new Error(`bad header ${KEY}`)), 3],
  ['网络不太稳：等待超时', () => new Promise(() => {}), 1],
  ['耳朵这次什么都没听到', says(' '), 1],
  ['耳朵这次什么都没听到', says('{"transcript":"","tone":"平静"}'), 1],
  ['耳朵这次什么都没听到', () => new Response('{"transcript": 我的秘密'), 1],
])('a failure has its sentence, without key or words: %s', async (sentence, reply, attempts) => {
  const { listen, requests } = await start([reply])
  await expect(listen()).rejects.toThrow(sentence)
  expect(requests).toHaveLength(attempts)
})

test('with a minor in the chat, the listener is told so and hears no lovers', async () => {
  const { rt, listen, requests } = await start([says('在吗')])
  await listen()
  rt.records.settings().userProfile.personality = '我今年15岁'
  await listen()
  const told = requests.map(({ init }) => String(init?.body).match(/恋人|没有成年/g))
  expect(told).toEqual([['恋人'], ['没有成年']])
})

test('without a key of its own, a role that talks through OpenRouter listens through it', async () => {
  const content = [{ text: '晚' }, { text: '安' }]
  const { rt, listen, requests } = await start([() => Response.json({ choices: [{ message: { content } }] })], {
    settings: {},
  })
  await expect(listen()).rejects.toThrow('还没有配置「听你的语音」')
  const { provider } = rt.records.settings()
  Object.assign(provider, { type: 'openrouter', baseUrl: 'https://relay.example/v1', apiKey: KEY })
  await expect(listen(), "a relay's key is not for OpenRouter").rejects.toThrow('还没有配置「听你的语音」')
  provider.baseUrl = 'https://openrouter.ai/api/v1'
  await expect(listen({ base64: '' })).rejects.toThrow('录音是空的')
  expect(await listen({ ...CLIP, mimeType: 'audio/MP4' })).toMatchObject({ transcript: '晚安', engine: 'openrouter' })
  const { headers, body } = requests[0]!.init!
  expect(new Headers(headers).get('authorization')).toBe(`Bearer ${KEY}`)
  expect(JSON.parse(String(body)).messages[0].content[1].input_audio).toEqual({ data: CLIP.base64, format: 'm4a' })
})

test('Android listens through the phone when it has a key for that, and through Gemini when it cannot tell', async () => {
  const { phone, listen, requests } = await start([says('在吗')])
  await phone.finish(phone.plugins.VemoVoice.saveSiliconFlowConfig({ apiKey: 'key' }))
  expect([await listen(), requests]).toEqual([{ transcript: '今天有点想你', tone: '平静' }, []])
  phone.native.fail({ method: 'getSiliconFlowConfig', how: 'reject' })
  expect(await listen()).toMatchObject({ engine: 'gemini' })
})

test('notes that nobody could hear are listened to again until the role has answered them', async () => {
  const heard = says('{"transcript":"我到家了","tone":"轻"}')
  const { rt, phone, model, requests } = await start([refuses(403), heard])
  const failed = '网络不太稳'
  for (const clip of ['audio/mp4;base64,AAAA', 'audio/wav;base64,UklG']) {
    model.answers.push({ error: { status: 401, message: 'no key' } })
    const voiceNote = { audio: `data:${clip}`, duration: 2, failed }
    const conversationId = rt.records.db().conversations[0]?.id
    await expect(phone.finish(rt.turns.chatStream({ conversationId, voiceNote }))).rejects.toThrow()
  }
  const { id: conversationId } = rt.records.db().conversations[0]!
  const listenAgain = () => phone.finish(createVoiceMembers(rt).listenAgain(conversationId))
  const notes = () => rt.records.db().messages.map(({ content, voiceNote }) => [content, voiceNote?.failed])
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await listenAgain()
  warn.mockRestore()
  expect(notes()).toEqual([
    ['[语音]', failed],
    ['我到家了', undefined],
  ])
  const typeOf = ({ init }: (typeof requests)[number]) => /"mime_type":"(.*?)"/.exec(String(init?.body))?.[1]
  expect(requests.map(typeOf)).toEqual(['audio/mp4', 'audio/wav'])

  await phone.finish(rt.turns.continueReply({ conversationId }))
  await listenAgain()
  expect(requests).toHaveLength(2)
})

test('whoever stops the answer need not wait for the listener, which writes over nothing that was typed since', async () => {
  const { rt, phone, model } = await start([says('{"transcript":"我到家了"}')])
  model.answers.push({ error: { status: 401, message: 'no key' } })
  const voiceNote = { audio: 'data:audio/wav;base64,UklG', duration: 2, failed: '网络不太稳' }
  await expect(phone.finish(rt.turns.chatStream({ voiceNote }))).rejects.toThrow()
  const { id: conversationId } = rt.records.db().conversations[0]!
  const { http } = phone.answers
  let answer = () => {}
  phone.answers.http = async (...request) => {
    await new Promise<void>((resolve) => (answer = resolve))
    return http(...request)
  }
  const stopping = new AbortController()
  const stopped = expect(createVoiceMembers(rt).listenAgain(conversationId, stopping.signal)).rejects.toThrow()
  await phone.advance(1000)
  stopping.abort()
  await stopped

  rt.messages.update(
    (message) => Boolean(message.voiceNote),
    (message) => ({ content: '我到楼下了', voiceNote: { ...message.voiceNote!, failed: undefined } }),
  )
  answer()
  await phone.advance(1000)
  expect(rt.records.db().messages.map(({ content }) => content)).toEqual(['我到楼下了'])
})
