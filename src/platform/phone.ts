import type { PhonePlugins } from './plugins'
import type { PhoneFacts, PlatformName } from './types'

export type { PlatformName }

/** An HTTP client with the shape of the web view's own. */
export type HttpFetch = (url: string, init?: RequestInit) => Promise<Response>

export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number
  /** Runs the task once; the answer cancels it. */
  after(ms: number, task: () => void): () => void
}

/** Small texts that survive the app: the phone's preferences, or a database of the page on the web. */
export interface Preferences {
  get(key: string): Promise<string | null>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
  keys(): Promise<string[]>
  /** In a browser only. */
  readonly many?: ManyTexts
}

/** Many texts in one step, which no power cut can part. */
export interface ManyTexts {
  /** Those whose keys begin so. */
  read(start: string): Promise<Map<string, string>>
  /** Stores texts, and removes those that are null. */
  change(texts: ReadonlyMap<string, string | null>): Promise<void>
}

/** Large records by their keys, in a database of the page. They are no part of the two records or their backup. */
export interface Shelf<Value> {
  read(key: string): Promise<Value | undefined>
  /** Reads and writes in one step, and answers what was written. `change` may be asked twice; a throw writes nothing. */
  update(key: string, change: (stored: Value | undefined) => Value): Promise<Value>
  remove(key: string): Promise<void>
}

export interface GeoFix {
  latitude: number
  longitude: number
  /** In metres. */
  accuracy: number
  at: number
}

/** Events of the page's window: `Events` gives each name its detail. */
export interface PhoneEvents<Events> {
  emit<Name extends keyof Events & string>(
    name: Name,
    ...detail: undefined extends Events[Name] ? [detail?: Events[Name]] : [detail: Events[Name]]
  ): void
  /** The answer ends it. */
  on<Name extends keyof Events & string>(name: Name, listener: (detail: Events[Name]) => void): () => void
}

/** The page as the runtime sees it: shown or hidden, on its way out, online or not. */
export interface PageLife {
  /** Settles when no other page of the app is open; stored records are read after that only. */
  alone(): Promise<void>
  hidden(): boolean
  online(): boolean
  /** Settles once the page had a chance to draw and to answer a finger; in the background at once. */
  breathe(): Promise<void>
  onHide(listener: () => void): void
  onShow(listener: () => void): void
  /** The page is being left for good. */
  onLeave(listener: () => void): void
  onOnline(listener: () => void): void
  onOffline(listener: () => void): void
  /** While `busy` answers true, whoever leaves the page starts `finish` and is asked to stay. */
  guardLeaving(busy: () => boolean, finish: () => unknown): void
}

export interface Dialogs {
  /** False when what the question is about was given up before it could be asked. */
  confirm(text: string, signal?: AbortSignal): Promise<boolean>
  alert(text: string): Promise<void>
}

export interface ImageSizeLimit {
  /** The longest side after scaling, in pixels. */
  maxSide: number
  /** With it `maxSide` limits the width alone. */
  maxHeight?: number
  type?: 'image/jpeg' | 'image/png'
  quality?: number
  /** A picture that fits comes back as it is. */
  keepSmall?: boolean
  /** A long screenshot stays wide enough to be read. */
  legible?: boolean
  /** Painted under the picture; white when missing and the type knows no transparency. */
  ground?: string
  /** Only this square is kept, in the picture's own pixels, and comes out exactly `maxSide` wide. */
  square?: 'middle' | { x: number; y: number; side: number }
}

/**
 * All that the runtime half takes from the phone and the page. `platform/page/` and `dev/phone/` carry it out.
 * Whoever sends or hears events asks for a `Phone<AppEvents>`.
 */
export interface Phone<Events = object> {
  readonly platform: PlatformName
  readonly plugins: PhonePlugins
  hasPlugin(name: keyof PhonePlugins): boolean
  readonly clock: Clock
  /** From 0 up to 1. */
  random(): number
  randomBytes(count: number): Uint8Array
  timeZone(): string
  readonly preferences: Preferences
  /** The page's local storage, where the screens keep their looks. A write throws when it is full. */
  readonly screenStore: {
    getItem(key: string): string | null
    setItem(key: string, value: string): void
    /** Of every key. */
    texts(): string[]
  }
  /** The database is opened at its first use. */
  shelf<Value>(database: string, store: string): Shelf<Value>
  /** Turns the address of an app file into one that the page may load. */
  fileUrl(uri: string): string
  /** In the phone apps the phone's own HTTP stack: no cross-origin rules, no streaming. */
  readonly fetch: HttpFetch
  /** The web view's own client: it streams, and keeps cross-origin rules. */
  readonly pageFetch: HttpFetch
  readonly events: PhoneEvents<Events>
  readonly page: PageLife
  readonly dialogs: Dialogs
  /** Fails with an error that carries `code` 1 (refused), 2 (unavailable) or 3 (too late). */
  position(options: { precise: boolean }): Promise<GeoFix>
  /** Reads aloud with the system's voice; false when there is none. */
  speak(text: string, language: string): boolean
  /** In a browser: hands the user a file with this text. */
  download(name: string, pieces: string[]): void
  scaleImage(dataUrl: string, limit: ImageSizeLimit): Promise<string>
}

export const phoneFacts = (phone: Phone): PhoneFacts => ({
  platform: phone.platform,
  now: phone.clock.now(),
  timeZone: phone.timeZone(),
})
