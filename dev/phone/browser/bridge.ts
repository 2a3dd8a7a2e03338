import { createPluginEvents } from '../plugin-events'
import type { PageMessage, PhoneAnswer, PhoneInHand, PhoneMessage, PhoneSetup } from './messages'
import { createPageState } from './page-state'
import { showPanel } from './panel'

declare const simulatedPhoneSetup: PhoneSetup

// Runs before the page and gives it what the web view of a phone would: the native bridge that
// Capacitor takes its platform from, the phone's HTTP stack in place of fetch, and addresses of files.

const { platform, page, plugins, reducedEffects } = simulatedPhoneSetup
const phone = `/_phone/${platform}`
const webFetch = window.fetch.bind(window)

const events = createPluginEvents()
const callers = new Map<number, { resolve(answer: unknown): void; reject(error: Error): void }>()

const address = `${phone}/messages?${page}`
const fromPhone = new EventSource(address)
fromPhone.onmessage = ({ data }) => {
  const message: PhoneMessage = JSON.parse(data)
  if ('event' in message) return events.deliver(message.event)
  const caller = callers.get(message.answerTo)
  callers.delete(message.answerTo)
  if ('error' in message) caller?.reject(Object.assign(new Error(message.error.message), message.error))
  else caller?.resolve(message.answer)
}

// The app was opened in another tab, or the server has ended. What this page still knows must overwrite nothing.
fromPhone.onerror = () => {
  fromPhone.close()
  events.deliver({ plugin: 'Hand', name: 'closed', data: null, kept: false })
}

let lastId = 0
let unsent: PageMessage[] = []
let sending = false

/** One request at a time, so that the phone hears the calls in their order. */
const send = async () => {
  if (sending) return
  sending = true
  while (unsent.length > 0 && fromPhone.readyState !== EventSource.CLOSED) {
    const text = JSON.stringify(unsent)
    unsent = []
    // A page that is being left still gets short messages through: 64 KB at once, and a Chinese sign takes three bytes.
    // Of a long text the developer tools would make copies on the page's thread, which no phone does; a blob they
    // leave alone.
    const request = text.length < 10_000 ? { body: text, keepalive: true } : { body: new Blob([text]) }
    await webFetch(address, { method: 'POST', ...request })
  }
  sending = false
}

const call = (plugin: string, method: string, options?: unknown): Promise<unknown> =>
  new Promise((resolve, reject) => {
    if (method === 'removeAllListeners') return resolve(events.forget(plugin))
    const id = ++lastId
    callers.set(id, { resolve, reject })
    unsent.push({ id, plugin, method, options })
    void send()
  })

const stops = new Map<string, () => void>()

const callWithCallback = (
  plugin: string,
  method: string,
  options: { eventName: string; callbackId: string },
  callback: (data: unknown) => void,
) => {
  if (method === 'removeListener') stops.get(options.callbackId)?.()
  const callbackId = `${++lastId}`
  if (method === 'addListener') stops.set(callbackId, events.listen(plugin, options.eventName, callback))
  return Promise.resolve(callbackId)
}

const listening = [
  { name: 'addListener' },
  { name: 'removeListener' },
  { name: 'removeAllListeners', rtype: 'promise' },
]

const isOwn = (url: string) => !/^https?:/.test(url) || url.startsWith(`${location.origin}/`)
const state = createPageState(events)
const needNetwork = (url: string) => {
  if (!state.online() && !isOwn(url)) throw new TypeError('Failed to fetch')
}

const pageFetch = async (resource: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
  needNetwork(new Request(resource).url)
  return webFetch(resource, init)
}

const phoneFetch = async (resource: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
  const request = new Request(resource, init)
  if (isOwn(request.url)) return webFetch(resource, init)
  needNetwork(request.url)
  const { url, method } = request
  const sends = !['GET', 'HEAD'].includes(method)
  const about = JSON.stringify({ url, method, headers: Object.fromEntries(request.headers) })
  const reply = await webFetch(`${phone}/http`, {
    method: 'POST',
    headers: { 'x-phone-request': encodeURIComponent(about) },
    body: sends ? await request.arrayBuffer() : undefined,
    // A request that sends something cannot be stopped.
    signal: sends ? undefined : request.signal,
  })
  const answer: PhoneAnswer = JSON.parse(decodeURIComponent(reply.headers.get('x-phone-answer') ?? ''))
  if ('error' in answer) throw new Error(answer.error)
  const body = [204, 205, 304].includes(answer.status) ? null : await reply.arrayBuffer()
  return Object.defineProperty(new Response(body, answer), 'url', { value: answer.url })
}

const userAgents = {
  android:
    'Mozilla/5.0 (Linux; Android 14; Pixel 8; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/126.0.0.0 Mobile Safari/537.36',
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148 VemoMainFrameOnly/1',
}

/** Where the camera and the home bar lie over the page. */
const edges = { android: ['32px', '24px'], ios: ['47px', '34px'] }

// Only the page itself has it, as in a shell that heeds no other frame.
const bridge = Object.assign(new EventTarget(), { postMessage: () => {} })
Object.assign(window, {
  ...(platform === 'android' ? { androidBridge: bridge } : { webkit: { messageHandlers: { bridge } } }),
  Capacitor: {
    PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
      name,
      methods: [...listening, ...methods.map((method) => ({ name: method, rtype: 'promise' }))],
    })),
    nativePromise: call,
    nativeCallback: callWithCallback,
    convertFileSrc: (uri: string) => uri.replace(/^file:\/\//, `${location.origin}${phone}/file`),
  },
  CapacitorWebFetch: pageFetch,
  fetch: phoneFetch,
})
const userAgent = `${userAgents[platform]}${reducedEffects ? ' VemoReducedEffects/1' : ''}`
Object.defineProperty(navigator, 'userAgent', { get: () => userAgent, configurable: true })
const [top = null, bottom = null] = edges[platform]
document.documentElement.style.setProperty('--safe-top', top)
document.documentElement.style.setProperty('--safe-bottom', bottom)

const hand: PhoneInHand = {
  do: (method, ...options) => call('Hand', method, options[0]) as never,
  setOnline: state.setOnline,
  pageErrors: [],
  pressBack: () =>
    events.deliver({ plugin: 'App', name: 'backButton', data: { canGoBack: history.length > 1 }, kept: true }),
  ring: (characterId) => {
    const now = Date.now()
    const data = { kind: 'call', firedAt: now, scheduledAt: now, characterId }
    events.deliver({ plugin: 'VemoVoice', name: 'testIncomingCall', data, kept: false })
  },
}
window.simulatedPhone = hand
addEventListener('error', ({ message, filename, lineno }) => hand.pageErrors.push(`${message} (${filename}:${lineno})`))
addEventListener('unhandledrejection', ({ reason }) => hand.pageErrors.push(`${reason}\n${reason?.stack ?? ''}`))
// Tests look at the page alone.
if (!navigator.webdriver) {
  showPanel(platform, hand, events)
  // Phones never grow smaller; a browser's window does, and takes the place of a phone that is turned.
  const turn = () => matchMedia('(pointer: fine)').matches && dispatchEvent(new Event('orientationchange'))
  addEventListener('resize', turn)
}
