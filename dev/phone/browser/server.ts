import { createReadStream, statSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join, resolve } from 'node:path'
import { buffer, json } from 'node:stream/consumers'
import type { Connect } from 'vite'
import { localAddress } from '#dev/services/addresses'
import { BACKEND_ADDRESS } from '#dev/services/ios/backend'
import { type Device, remembered, temporaryFolder } from '../native/device'
import { type Native, startNative } from '../native/native'
import { fileOnDevice } from '../native/plugins/filesystem'
import type { Hand, PageMessage, PhoneAnswer, PhoneMessage, PhoneSetup } from './messages'

type PlatformOfPhone = PhoneSetup['platform']

interface Phone {
  device: Device
  native: Native
  /** Of its browser's last request: they tell where the practice services are. */
  cookies?: string
  /** What pages up to this one still send is not heard. */
  lastSilenced: number
  /** The open page; what is sent before it listens waits. */
  page: { number: number; waiting: PhoneMessage[]; stream?: ServerResponse }
}

const clock: Device['clock'] = {
  now: () => Date.now(),
  after: (ms, task) => {
    const timer = setTimeout(task, ms)
    timer.unref()
    return () => clearTimeout(timer)
  },
}

const mimeTypes: Record<string, string> = {
  json: 'application/json',
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
}

const handOf = (native: Native): Hand => ({
  setBackground: ({ background }) =>
    background ? native.surroundings.appLock.leaveApp() : native.setBackground(false),
  tapNotification: ({ id }) => native.outside.tapNotification(id),
  letRoleWrite: ({ text }) => native.outside.letRoleWrite(text),
  letServerPush: ({ roleId, text }) => native.outside.letServerPush(roleId, text),
  letServerCall: ({ roleId }) => native.outside.letServerCall(roleId),
  answerCall: native.surroundings.call.answer,
  hangUpCall: native.surroundings.call.hangUp,
  openApp: ({ appName }) => native.surroundings.appLock.leaveApp(appName),
  lingerInApp: ({ appName }) => native.surroundings.appLock.lingerIn(appName),
  troubleAppLock: ({ trouble }) => native.surroundings.appLock.trouble(trouble),
  troubleToy: ({ trouble }) => native.surroundings.bluetooth.trouble(trouble),
  toyLevel: native.surroundings.bluetooth.level,
  receiveMessage: native.surroundings.media.receive,
  say: ({ text }) => native.surroundings.voice.say(text),
  hear: ({ text }) => native.surroundings.voice.hear(text),
  sayNothing: native.surroundings.voice.sayNothing,
  failRecognition: ({ message }) => native.surroundings.voice.failRecognition(message),
  microphone: native.surroundings.voice.microphone,
  speaking: native.surroundings.voice.speaking,
  followSpeech: ({ id, ended }) => native.surroundings.voice.followSpeech(id, ended),
  fail: native.fail,
  notifications: native.tray.all,
  calls: () => native.calls,
  emit: ({ plugin, name, data }) => native.emit(plugin, name, data),
})

/** Only where a practice backend runs: no other address is ever asked. */
const listenForPushes = (phone: Phone) => {
  const hasBackend = () => !localAddress(`${BACKEND_ADDRESS}/`, phone.cookies).startsWith(BACKEND_ADDRESS)
  const timer = setInterval(() => hasBackend() && phone.native.outside.fetchPushes().catch(() => {}), 2000).unref()
  phone.native.ended.then(() => clearInterval(timer))
}

/**
 * The native halves behind the pages, one for each browser and platform. They live here and not in the
 * page, as on a phone: the page's thread is its own, and what it stored outlives it.
 */
export const createPhoneServer = (bridgeScript: () => Promise<string>) => {
  // Tests begin with new phones; a person's phone keeps its chats from one start to the next.
  const folder = process.env.KEEP_PHONES ? resolve('.cache/phones') : temporaryFolder()
  const phones = new Map<string, Phone>()

  const start = (key: string, platform: PlatformOfPhone): Phone => {
    const device: Device = { platform, clock, folder: join(folder, key) }
    const native = startNative(device, (url, init) => fetch(localAddress(url, phone.cookies), init))
    const phone: Phone = { device, native, lastSilenced: 0, page: { number: 0, waiting: [] } }
    phone.native.onEvent((event) => send(phone, { event }))
    phone.native.ended.then(() => phones.delete(key))
    if (platform === 'ios') listenForPushes(phone)
    return phone
  }
  const phoneOf = (request: IncomingMessage, platform: PlatformOfPhone): Phone => {
    const key = `${/simulated-phone=([\w-]+)/.exec(request.headers.cookie ?? '')?.[1] ?? 'anybody'}-${platform}`
    const phone = phones.get(key) ?? start(key, platform)
    phones.set(key, phone)
    phone.cookies = request.headers.cookie
    return phone
  }

  const send = ({ page }: Phone, message: PhoneMessage) => {
    if (page.stream) page.stream.write(`data: ${JSON.stringify(message)}\n\n`)
    else page.waiting.push(message)
  }
  const carryOut = async (phone: Phone, pageNumber: number, { id, plugin, method, options }: PageMessage) => {
    if (plugin !== 'Hand' && pageNumber <= phone.lastSilenced) return
    const { native } = phone
    // The last words of a page may arrive after the next one has started, which counts its calls anew.
    const answer = (message: PhoneMessage) => pageNumber === phone.page.number && send(phone, message)
    try {
      const hand = handOf(native)[method as keyof Hand] as (options: unknown) => unknown
      answer({ answerTo: id, answer: await (plugin === 'Hand' ? hand(options) : native.call(plugin, method, options)) })
    } catch (error) {
      const { message, code } = error as Error & { code?: string }
      answer({ answerTo: id, error: { message, code } })
    }
  }

  const sendBridge = async (request: IncomingMessage, response: ServerResponse, platform: PlatformOfPhone) => {
    const phone = phoneOf(request, platform)
    const { native, device } = phone
    native.setBackground(false)
    phone.page.stream?.end()
    phone.page = {
      number: phone.page.number + 1,
      // What waits for a listener outlives a page; answers belong to the one that asked.
      waiting: phone.page.waiting.filter((message) => 'event' in message && message.event.kept),
    }
    const setup: PhoneSetup = {
      platform,
      page: phone.page.number,
      plugins: Object.fromEntries(native.plugins().map((name) => [name, native.methodsOf(name)])),
      reducedEffects: remembered(device, 'reduced-effects', false).get(),
    }
    response.setHeader('content-type', 'text/javascript')
    response.setHeader('cache-control', 'no-store')
    response.end(`var simulatedPhoneSetup = ${JSON.stringify(setup)};\n${await bridgeScript()}`)
  }

  /** A page with the bridge and without the app. No last words of the app overwrite what it stores. */
  const sendBesidePage = (phone: Phone, response: ServerResponse) => {
    phone.lastSilenced = phone.page.number
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
    response.end('<script src="bridge.js"></script>')
  }

  const listen = ({ page }: Phone, number: number, response: ServerResponse) => {
    // A phone has one page. An older one, perhaps open in another tab, need not ask again.
    if (number !== page.number) return response.writeHead(204).end()
    response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
    page.stream = response
    response.on('close', () => {
      if (page.stream === response) page.stream = undefined
    })
    response.flushHeaders()
    for (const message of page.waiting.splice(0)) response.write(`data: ${JSON.stringify(message)}\n\n`)
    return response
  }

  const sendFile = (phone: Phone, path: string, response: ServerResponse) => {
    const file = fileOnDevice(phone.device, decodeURIComponent(path))
    const size = statSync(file, { throwIfNoEntry: false })?.size
    if (size === undefined) return response.writeHead(404).end()
    const type = mimeTypes[file.slice(file.lastIndexOf('.') + 1)] ?? 'application/octet-stream'
    response.writeHead(200, { 'content-type': type, 'content-length': size })
    return createReadStream(file).pipe(response)
  }

  /** The phone's own HTTP stack: it asks any server, and has the whole answer before the page gets it. */
  const fetchForPage = async (request: IncomingMessage, response: ServerResponse) => {
    const { url, method, headers } = JSON.parse(decodeURIComponent(`${request.headers['x-phone-request']}`))
    const body = await buffer(request)
    // All in one header: those of the answer are for the page's eyes, not for its browser's.
    const tell = (about: PhoneAnswer) => response.setHeader('x-phone-answer', encodeURIComponent(JSON.stringify(about)))
    try {
      const local = localAddress(url, request.headers.cookie)
      const answer = await fetch(local, { method, headers, body: body.length ? body : undefined })
      const bytes = Buffer.from(await answer.arrayBuffer())
      tell({ url: local === url ? answer.url : url, status: answer.status, headers: [...answer.headers] })
      response.end(bytes)
    } catch (error) {
      const { cause, message } = error as Error
      tell({ error: cause instanceof Error ? cause.message : message })
      response.end()
    }
  }

  const respond = async (request: IncomingMessage, response: ServerResponse, url: RegExpExecArray) => {
    const [, platform, what, path, number] = url
    // Only the page itself may ask; other sites in the same browser could otherwise read the phone.
    if (!['same-origin', 'none', undefined].includes(request.headers['sec-fetch-site'] as string)) {
      return response.writeHead(403).end()
    }
    const phone = phoneOf(request, platform as PlatformOfPhone)
    if (what === 'bridge.js') return sendBridge(request, response, platform as PlatformOfPhone)
    if (what === 'beside') return sendBesidePage(phone, response)
    if (what === 'messages' && request.method === 'GET') return listen(phone, Number(number), response)
    if (what === 'file') return sendFile(phone, path ?? '', response)
    if (what === 'http') return fetchForPage(request, response)
    for (const message of (await json(request)) as PageMessage[]) void carryOut(phone, Number(number), message)
    return response.writeHead(204).end()
  }

  /** Answers everything below `/_phone/`. */
  const answer: Connect.NextHandleFunction = (request, response, next) => {
    const url = /^\/_phone\/(android|ios)\/(\w+(?:\.js)?)(\/[^?]*)?(?:\?(?:v=)?(\d+))?$/.exec(request.url ?? '')
    if (!url) return next()
    // A page that goes away in the middle of a request is nothing to end the server for.
    respond(request, response, url).catch(() => response.destroy())
  }
  return answer
}
