import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { CARD_QUESTION } from '#src/relations/minors/own-words-rules'
import type { Answer, Question } from './answer'
import * as anthropic from './anthropic'
import { errorOf, thoughtAway } from './habits'
import * as openAi from './openai'
import { createRolePlay, MODELS } from './play/role-play'

/** An answer, or a function that looks at the question first and leaves it to others by answering nothing. */
export type ScriptedAnswer = Answer | ((question: Question) => Answer | undefined)

export interface ReceivedRequest {
  path: string
  headers: IncomingMessage['headers']
  // biome-ignore lint/suspicious/noExplicitAny: tests look into bodies of several formats.
  body: any
  /** The connection closed before the reply had ended. */
  brokenOff: boolean
}

export interface ModelService {
  /** What a provider's settings name as its base address. */
  baseUrl: string
  /** Answers for the next requests, each used once. Without one the service answers by itself. */
  script(...answers: ScriptedAnswer[]): void
  /** Every request for an answer, oldest first. */
  requests: ReceivedRequest[]
  close(): Promise<void>
}

interface ServiceOptions {
  /** Any free one when missing. */
  port?: number
  /** Whether pages of other origins may read the replies; true when missing. */
  cors?: boolean
  /** For answers that name no pace of their own; at once when missing. */
  tokensPerSecond?: number
}

const CUT_CHARACTER = Buffer.from('data: {"choices":[{"index":0,"delta":{"content":"我').subarray(0, -1)

const allowOtherOrigins = (request: IncomingMessage, response: ServerResponse) => {
  const asked = request.headers['access-control-request-headers']
  const toAnthropic = request.url?.endsWith('/messages')
  const direct = 'anthropic-dangerous-direct-browser-access'
  if (toAnthropic && !request.headers[direct] && !asked?.includes(direct)) return
  response.setHeader('Access-Control-Allow-Origin', '*')
  if (asked) response.setHeader('Access-Control-Allow-Headers', asked)
}

const sendJson = (response: ServerResponse, status: number, body: object) => {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
}

const breakOff = (response: ServerResponse, kind: NonNullable<Answer['breaks']>) => {
  if (kind === 'half an event' || kind === 'early end') response.end()
  // What was written has to leave first.
  if (kind === 'dropped connection') setImmediate(() => response.destroy())
}

const sendStream = async (response: ServerResponse, request: openAi.ChatRequest, answer: Answer, gone: AbortSignal) => {
  const head = () => response.headersSent || response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  const start = performance.now()
  let sent = 0
  for (const event of openAi.streamedReply(request, answer)) {
    if (typeof event === 'number') {
      await wait(event, undefined, { signal: gone })
      continue
    }
    const early = answer.tokensPerSecond ? start + (sent++ / answer.tokensPerSecond) * 1000 - performance.now() : 0
    if (early > 0) await wait(early, undefined, { signal: gone })
    head()
    if (!response.write(`data: ${JSON.stringify(event)}\n\n`)) await once(response, 'drain', { signal: gone })
  }
  if (!answer.breaks) {
    head()
    response.end('data: [DONE]\n\n')
  } else if (answer.breaks !== 'silence') {
    head()
    if (answer.breaks !== 'early end') response.write(CUT_CHARACTER)
    breakOff(response, answer.breaks)
  }
}

const sendWhole = (response: ServerResponse, body: object, answer: Answer) => {
  if (!answer.breaks) return sendJson(response, 200, body)
  if (answer.breaks === 'silence') return
  const text = JSON.stringify(body)
  response.writeHead(200, { 'Content-Type': 'application/json' }).write(text.slice(0, text.length / 2))
  breakOff(response, answer.breaks)
}

/**
 * A model service on this computer: `/v1/chat/completions` and `/v1/models` as most services have them, and
 * `/v1/messages` as Anthropic has it. Any key will do, but there must be one.
 */
export const startModelService = async (options: ServiceOptions = {}): Promise<ModelService> => {
  const scripted: ScriptedAnswer[] = []
  const requests: ReceivedRequest[] = []
  const playRole = createRolePlay()

  const takeScripted = (question: Question) => {
    for (const [at, next] of scripted.entries()) {
      const answer = typeof next === 'function' ? next(question) : next
      if (answer) {
        scripted.splice(at, 1)
        return answer
      }
    }
  }

  const reply = async (request: IncomingMessage, response: ServerResponse) => {
    const gone = new AbortController()
    const body = await json(request)
    const received: ReceivedRequest = { path: request.url ?? '', headers: request.headers, body, brokenOff: false }
    // It comes before a role without an age first answers, and no script is about it.
    const isAboutCard = JSON.stringify(body).includes(CARD_QUESTION.split('\n')[0]!)
    if (!isAboutCard) requests.push(received)
    response.on('close', () => {
      received.brokenOff = !response.writableEnded
      gone.abort()
    })
    const toAnthropic = request.url === '/v1/messages'
    const question = toAnthropic
      ? anthropic.readQuestion(body as anthropic.MessagesRequest)
      : openAi.readQuestion(body as openAi.ChatRequest)
    const answer = {
      tokensPerSecond: options.tokensPerSecond,
      ...((isAboutCard ? { text: '3' } : takeScripted(question)) ??
        thoughtAway(body as openAi.ChatRequest) ?? { ...playRole(question), ...MODELS[question.model] }),
    }
    if (typeof answer.delay === 'number') await wait(answer.delay, undefined, { signal: gone.signal })
    else await answer.delay
    if (answer.error && answer.error.status !== 200) throw errorOf(question.model, answer.error)
    if (toAnthropic) sendWhole(response, anthropic.wholeReply(body as anthropic.MessagesRequest, answer), answer)
    else if ((body as openAi.ChatRequest).stream)
      await sendStream(response, body as openAi.ChatRequest, answer, gone.signal)
    else sendWhole(response, openAi.wholeReply(body as openAi.ChatRequest, answer), answer)
  }

  const handle = async (request: IncomingMessage, response: ServerResponse) => {
    if (options.cors !== false) allowOtherOrigins(request, response)
    const { authorization, 'x-api-key': key } = request.headers
    const address = `${request.method} ${request.url}`
    if (request.method === 'OPTIONS') response.writeHead(204).end()
    else if (!key && !authorization?.match(/^Bearer \S/))
      sendJson(response, 401, { error: { message: 'No API key was given', code: 'invalid_api_key' } })
    else if (address === 'GET /v1/models')
      sendJson(response, 200, { object: 'list', data: Object.keys(MODELS).map((id) => ({ id, object: 'model' })) })
    else if (address === 'POST /v1/chat/completions' || address === 'POST /v1/messages') await reply(request, response)
    else sendJson(response, 404, { error: { message: `Unknown address: ${address}` } })
  }

  const server = createServer((request, response) => {
    handle(request, response).catch((error) => {
      if (response.destroyed) return
      const { message, status = 400, code = null, body } = error
      const usual = { type: 'error', error: { type: code ?? 'invalid_request_error', message, code } }
      sendJson(response, status, body ?? usual)
    })
  })
  server.listen(options.port ?? 0, '127.0.0.1')
  await once(server, 'listening')

  return {
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    script: (...answers) => {
      scripted.push(...answers)
    },
    requests,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
