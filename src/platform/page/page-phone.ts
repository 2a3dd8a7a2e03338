/*
 * Implements the app's `Phone` with browser APIs and Capacitor, so that other code need not touch
 * either. Small abilities such as the clock, events, position, speech and downloads are written
 * here; storage, plugins, page life and image scaling come from neighbouring modules.
 * `createPagePhone` joins them, and its call already asks for the page lock through
 * `createPageLife`.
 */
import { Capacitor } from '@capacitor/core'
import type { Clock, Dialogs, GeoFix, HttpFetch, Phone, PhoneEvents, PlatformName } from '../phone'
import { createPageLife } from './page-life'
import { createPlugins } from './plugins'
import { createWebPreferences, phonePreferences } from './preferences'
import { scaleImage } from './scale-image'
import { createShelf } from './shelf'

declare global {
  interface Window {
    /** The web view's own fetch, kept by Capacitor when the phone's HTTP stack takes its place. */
    CapacitorWebFetch?: typeof fetch
  }
}

export interface PagePhoneOptions {
  /** The app is open in another page, which has to be closed before this one can go on. */
  onWaiting(): void
  dialogs: Dialogs
}

const clock: Clock = {
  now: () => Date.now(),
  // Gives back a function that cancels the task; calling it after the task has run does no harm.
  after: (ms, task) => {
    const timer = setTimeout(task, ms)
    return () => clearTimeout(timer)
  },
}

type AnyEvents = Record<string, unknown>

/**
 * Events travel over `window`, so code outside the modules can send and hear them too. Their names
 * share that space with the browser's own events.
 */
const events: PhoneEvents<AnyEvents> = {
  // Listeners run before `emit` returns, and an error in one of them does not reach the sender.
  emit: (name, detail) => {
    window.dispatchEvent(new CustomEvent(name, { detail }))
  },
  // Each call makes its own `hear`, so a listener added twice hears twice, and each returned
  // function removes only its own registration.
  on: (name, listener) => {
    // Whoever calls from outside may have left the detail out.
    const hear = (event: Event) => listener((event as CustomEvent).detail ?? {})
    window.addEventListener(name, hear)
    return () => window.removeEventListener(name, hear)
  },
}

/**
 * Prefers the web view's own fetch; the phone's plain `fetch` instead uses whatever stands on
 * `window` at the time of the call.
 */
const pageFetch: HttpFetch = (url, init) => (window.CapacitorWebFetch ?? window.fetch).call(window, url, init)

const position = ({ precise }: { precise: boolean }): Promise<GeoFix> =>
  new Promise((resolve, reject) => {
    // Thrown inside the promise's executor, so the caller gets a rejection and no synchronous
    // error.
    if (!navigator.geolocation) throw new Error('当前设备不支持定位')
    // Gives up after 15 seconds, and accepts a position the device found up to 30 seconds ago.
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, accuracy }, timestamp }) =>
        resolve({ latitude, longitude, accuracy, at: timestamp }),
      reject,
      { enableHighAccuracy: precise, timeout: 15_000, maximumAge: 30_000 },
    )
  })

/**
 * True means that the text was handed over, not that it has been spoken.
 */
const speak = (text: string, language: string): boolean => {
  if (!window.speechSynthesis) return false
  const utterance = new SpeechSynthesisUtterance(text)
  utterance.lang = language
  // Empties the queue, so a new text replaces the one being spoken and does not wait behind it.
  window.speechSynthesis.cancel()
  window.speechSynthesis.speak(utterance)
  return true
}

const download = (name: string, pieces: string[]): void => {
  // The generic type makes the browser save the content and not display it.
  const href = URL.createObjectURL(new Blob(pieces, { type: 'application/octet-stream' }))
  const link = document.body.appendChild(Object.assign(document.createElement('a'), { href, download: name }))
  link.click()
  link.remove()
  // The download may begin only after `click` has returned, so the URL has to live a little
  // longer; revoking it at last frees the blob.
  setTimeout(() => URL.revokeObjectURL(href), 1000)
}

/** The phone as a web view or a browser gives it. */
export const createPagePhone = ({ onWaiting, dialogs }: PagePhoneOptions): Phone<AnyEvents> => ({
  platform: Capacitor.getPlatform() as PlatformName,
  plugins: createPlugins(),
  hasPlugin: (name) => Capacitor.isPluginAvailable(name),
  clock,
  random: Math.random,
  // The browser refuses more than 65,536 bytes in one call and throws.
  randomBytes: (count) => crypto.getRandomValues(new Uint8Array(count)),
  timeZone: () => Intl.DateTimeFormat().resolvedOptions().timeZone,
  preferences: Capacitor.isNativePlatform() ? phonePreferences : createWebPreferences(),
  screenStore: {
    getItem: (key) => localStorage.getItem(key),
    setItem: (key, value) => localStorage.setItem(key, value),
    // Only the values, without their keys.
    texts: () => Object.keys(localStorage).map((key) => localStorage.getItem(key) ?? ''),
  },
  shelf: createShelf,
  fileUrl: (uri) => Capacitor.convertFileSrc(uri),
  fetch: (url, init) => window.fetch(url, init),
  pageFetch,
  events,
  page: createPageLife(onWaiting),
  dialogs,
  position,
  speak,
  download,
  scaleImage,
})
