import type { Connect } from 'vite'
import { localAddress } from '../services/addresses.ts'

/** Before the page: its own requests for the https address of a practice service go to where that listens. */
export const practiceAddressesScript = `<script>{
  const localAddress = ${localAddress}
  const webFetch = window.fetch.bind(window)
  window.fetch = (url, init) => webFetch(typeof url === 'string' ? localAddress(url, document.cookie) : url, init)
  const source = Object.getOwnPropertyDescriptor(HTMLImageElement.prototype, 'src')
  Object.defineProperty(HTMLImageElement.prototype, 'src', {
    ...source,
    set(url) { source.set.call(this, localAddress(String(url), document.cookie)) },
  })
  window.WebSocket = class extends WebSocket {
    constructor(url, protocols) {
      const local = localAddress(String(url).replace('wss://api.elevenlabs.io', 'https://speech.test'), document.cookie)
      super(local.startsWith('http://') ? local.replace('http', 'ws') : url, protocols)
    }
  }
}</script>`

/** `npm start` names its services here; a journey gives its browser the cookies itself. */
export const giveAddresses: Connect.NextHandleFunction = (request, response, next) => {
  const cookies: { name: string; value: string }[] = JSON.parse(process.env.PRACTICE_ADDRESSES ?? '[]')
  if (request.headers.accept?.includes('text/html')) {
    for (const { name, value } of cookies) response.appendHeader('set-cookie', `${name}=${value}; Path=/; SameSite=Lax`)
  }
  next()
}
