/** What the scheduler knows of a role. */
export interface ProactiveProfile {
  id: string
  name: string
  /** Empty when the role has none yet. */
  conversationId: string
  proactiveAllowed: boolean
  configured: boolean
  enabled: boolean
  /** It writes at a random time between so many hours. */
  minH: number
  maxH: number
  lastMessageAt: number
  sleep: { scheduleEnabled: boolean; start: string; end: string; napUntil: number }
  provider: { type: string; baseUrl: string; model: string; apiKey: string }
  system: string
  history: { role: string; content: string }[]
  /** Changes whenever one of the fields above does. */
  contextKey: string
  /** The time that the page itself had drawn; 0 for none. */
  legacyNextAt: number
}

/** A message that the scheduler wrote while the app was closed. */
export interface NativeProactiveEvent {
  id: string
  characterId: string
  conversationId: string
  text: string
  at: number
}

export interface NativeProactiveStatus {
  /** A check is under way. */
  running: boolean
  lastError: string
  /** A background job exists. */
  scheduled: boolean
  notificationsEnabled: boolean
  backgroundRestricted: boolean
  profiles: {
    id: string
    /** A message waits to be fetched. */
    pending: boolean
    enabled: boolean
    retryAt: number
    nextAt: number
    error: string
  }[]
}

/** Writes messages of the roles while the Android app is closed. */
export interface VemoProactivePlugin {
  /** Replaces the scheduler's whole set of roles; an empty list stops it. */
  sync(options: { profiles: ProactiveProfile[] }): Promise<void>
  pending(): Promise<{ events: NativeProactiveEvent[] }>
  /** Forgets these messages. */
  ack(options: { ids: string[] }): Promise<void>
  /** Checks at once what is due; nothing is brought forward. */
  tick(): Promise<void>
  status(): Promise<NativeProactiveStatus>
}
