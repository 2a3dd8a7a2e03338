import type { ChatMessage, Conversation, McpServer, ToolPermission } from '#src/agent/types'
import type { LookGalleryEntry, SelfAvatar, WornPicture } from '#src/journal/types'
import type { BabySystem, SpacesState, WorldProfile, WorldSettings, WorldState } from '#src/life/types'
import type { OfflinePushSettings } from '#src/presence/types'
import type {
  AffectionRecord,
  CardAge,
  CharacterAffectionEntry,
  ChildHint,
  DesireState,
  EmbodiedState,
  EmotionState,
  GomokuGame,
  GuessNumberGame,
  MemoryEntry,
  RelationshipImprint,
  RelationshipLink,
  RelationshipQuestion,
  StarMapCard,
  StarMapDeletion,
  StarMapToolCall,
} from '#src/relations/types'
import type {
  AiFriendship,
  BrowserHistoryEntry,
  HeartTraceMemo,
  HeartTraceState,
  ListedProduct,
  PeriodTracker,
  PhoneEntry,
  PhonePlace,
  ShopHistoryEntry,
  TransferNote,
} from '#src/role-phone/types'
import type { GroupChat, HiddenServerMoment, Moment, MomentBrowseCursor, SocialAccount } from '#src/social/types'
import type { MapPlace } from '#src/town/types'
import type { FavoriteSong, RoleVoice } from '#src/voice/types'
import type { HomeNotice, HomeState } from '#src/widgets/types'

export type DialogueLanguage = 'auto' | 'zh' | 'en'

/** A message the user pinned in a chat with a role. */
export interface PinnedNote {
  id: string
  conversationId: string
  conversationTitle: string
  messageId: string
  role: 'user' | 'assistant'
  content: string
  createdAt: number
  pinnedAt: number
}

/** A role's persona and everything the role owns. */
export interface Character {
  name: string
  userName: string
  avatar: string
  userAvatar: string
  dialogueLanguage: DialogueLanguage
  prompt: string
  /** What the user calls the role. */
  userRemark: string
  /** What the role calls the user. */
  assistantRemark: string
  walletBalance: number
  proactiveEnabled: boolean
  momentsMuted: boolean
  voice: RoleVoice
  /** The role sleeps: it takes part in no automatic activity. */
  dormant: boolean
  phonePasscode: string
  blockedIds: string[]
  userBlocked: boolean
  socialHistorySinceAt: number
  aiAffection: AffectionRecord
  emotionState: EmotionState
  userAffection: AffectionRecord
  characterAffection: Record<string, CharacterAffectionEntry>
  characterAffectionLastAttemptAt: number
  characterAffectionInitVersion: number
  characterAffectionLastError: string
  phoneDiary: PhoneEntry[]
  phoneWishlist: PhoneEntry[]
  browserHistory: BrowserHistoryEntry[]
  pinnedNotes: PinnedNote[]
  nextProactiveAt: number
  shopCart: Record<string, number>
  shopComments: Record<string, string>
  shopHistory: ShopHistoryEntry[]
  phoneWallpaper: string
  savedStickers: string[]
  embodiedEnabled: boolean
  soloEnabled: boolean
  embodiedState: EmbodiedState
  worldProfile: WorldProfile

  signature?: string
  selfLookAllowed?: boolean
  selfAvatar?: SelfAvatar | null
  selfBg?: WornPicture | null
  lookGallery?: LookGalleryEntry[]
  libraryHiddenIds?: string[]
  phoneMemos?: HeartTraceMemo[]
  phonePlaces?: PhonePlace[]
  heartTraceSettings?: unknown
  heartTraceState?: HeartTraceState
  heartTraceRevision?: number
  desireState?: DesireState
  androidWorldAutonomy?: boolean
  cardAge?: CardAge
}

export interface ProviderConfig {
  /** A known service; any other value is a plain OpenAI-compatible one. */
  type: string
  baseUrl: string
  apiKey: string
  model: string
  thinkingEnabled: boolean
  /** In tokens; 0 means by model name. */
  contextWindow: number
}

export interface RoleProfile {
  id: string
  character: Character
  provider: ProviderConfig
  /** When it was given another service or key; 0 where that is not known. */
  connectedAt: number
  createdAt: number
  /** Nearly all that happens to the role changes it. */
  updatedAt: number
}

export interface UserProfile {
  name: string
  avatar: string
  personality: string
  background: string
}

export interface DailyCount {
  date: string
  count: number
}

export interface Settings {
  onboardingSeen: boolean
  activeProfileId: string
  profiles: RoleProfile[]
  /** A copy of the active role's character. */
  character: Character
  /** A copy of the active role's provider. */
  provider: ProviderConfig
  userProfile: UserProfile
  /** What the user was called before, the last one first. Memories and old talk know him by them. */
  formerUserNames?: string[]
  relationships: RelationshipLink[]
  sharedMemory: { enabled: boolean; content: string }
  childHint?: ChildHint

  agentToolRounds: number
  tools: Record<string, ToolPermission>
  plannedTools: Record<string, ToolPermission>
  mcpServers: McpServer[]
  webSearchQuota: DailyCount
  messageTimestamps: boolean
  tokenSaverMode: boolean
  androidSummaryMode: 'ask' | 'silent' | 'off'
  androidSummarySensitivity: 'low' | 'medium' | 'high'
  voiceEar: { geminiKey: string; geminiModel: string; openrouterModel: string }

  proactive: { messageMinHours: number; messageMaxHours: number; momentsMode: string }
  checkIn: {
    enabled: boolean
    idleMinutes: number
    /** Written by the role; without any, the app's own serve. */
    lines?: string[]
    /** The role that wrote them; no other one says them. */
    linesBy?: string
    lastScheduledLine: string
    lastScheduledCharacterId: string
    lastScheduledAt: number
  }
  jealousy: { enabled: boolean; minutes: number }
  elevatedGuard: { characterId: string; minutes: number; lastTriggeredAt: number }
  possessSleep: { scheduleEnabled: boolean; start: string; end: string; napUntil: number }
  morningCall: { enabled: boolean; time: string; characterId?: string }
  appLock: { aiLockEnabled: boolean }
  usageMonitor: { aiEnabled: boolean }
  messageAccess: { aiEnabled: boolean }
  bleDevice: {
    deviceId: string
    deviceName: string
    maxIntensity: number
    aiControlEnabled: boolean
    adultConfirmed: boolean
  }
  continuousRuntime: { enabled: boolean; url: string; token: string; runtimeId: string }
  serverPush: { enabled: boolean; baseUrl: string; token: string; showPreview: boolean }
  serverWake: { dailyLimit: number }
  desireEnabled: boolean
  desireExplicitness: 'subtle' | 'explicit'
  desireAdultConfirmed: boolean

  aiPhoneEnabled: boolean
  aiFriendAutoChatEnabled: boolean
  aiPhoneCooldownHours: number
  phonePeekQuota: DailyCount
  crossCharacterChatVisible: boolean
  periodTracker: PeriodTracker
  userWalletBalance: number
  /**
   * Money between two wallets, by the ids of the transfers. It is stored with the balances, and the cards with the
   * messages: after a power cut these notes tell a start whose money it is.
   */
  openTransfers: Record<string, TransferNote>
  userShopCart: Record<string, number>
  userShopHistory: ShopHistoryEntry[]
  favoriteSongs: FavoriteSong[]
  music: { aiEnabled: boolean }
  voiceMessages: { enabled: boolean; mode: string; transcript: string }
  continueChipEnabled: boolean
  emotionCardEnabled: boolean
  starMapEnabled: boolean
  worldSystem: WorldSettings
  /** The phone's time zone as it was last seen. */
  phoneZone?: string
  settingsMigrationVersion: number

  homeNotices?: HomeNotice[]
  /** Up to when each role knows of the notices. */
  homeNoticeSeen?: Record<string, number>
  homeState?: HomeState
  offlinePush?: OfflinePushSettings
  pushEndpoint?: string
  pushToken?: string
  imsgblackContactPhone?: string
  imsgblackFontSize?: number
  socialBackground?: string
  socialGlassTone?: string
  socialModelSyncConsent?: unknown
}

/** Top-level fields replace the stored ones whole; the role's and the user's are laid over them. */
export type SettingsPatch = Partial<Omit<Settings, 'character' | 'provider' | 'userProfile'>> & {
  character?: Partial<Character>
  provider?: Partial<ProviderConfig>
  userProfile?: Partial<UserProfile>
}

/** A note, or a page of the shared journal. */
export interface Note {
  id: string
  kind: 'note' | 'diary'
  date: string
  title: string
  content: string
  author?: 'user' | 'character' | 'legacy'
  authorName?: string
  characterId?: string
  replyTo?: string
  createdAt: number
  updatedAt?: number
}

export interface Mood {
  id: string
  date: string
  emoji: string
  note: string
  createdAt: number
  updatedAt?: number
}

export interface Anniversary {
  id: string
  characterId: string
  title: string
  date: string
  repeat: boolean
  note: string
  createdAt: number
}

export interface Reminder {
  id: string
  /** Who made it. Not `characterId`: a reminder is everybody's, and outlives that role. */
  madeBy?: string
  title: string
  at: string
  createdAt: number
}

export interface CalendarEvent {
  id: string
  characterId: string
  title: string
  description: string
  location: string
  startAt: number
  endAt: number
  allDay: boolean
  calendarName: string
  source: 'local' | 'system'
  createdAt: number
}

/** The messages of one chat, in list order. */
export interface ChatLog {
  readonly messages: readonly ChatMessage[]
  /** When those were written that are not the user's, the earliest first. */
  readonly heard: readonly number[]
}

export interface AgentDb {
  conversations: Conversation[]
  /** One flat list for every kind of chat. Only `rt.messages` changes it. */
  readonly messages: readonly ChatMessage[]
  /** The user's messages that may tell his age, until a model has read them. */
  unreadAges?: string[]
  /** The memory text of old versions; only the normaliser reads it. */
  memory: string
  memoriesByCharacter: Record<string, string>
  memoryEntries: MemoryEntry[]
  starMapCards: StarMapCard[]
  starMapToolCalls: StarMapToolCall[]
  starMapDeletions: StarMapDeletion[]
  groupChats: GroupChat[]
  moments: Moment[]
  /** The last one that the server named. */
  socialAccount?: SocialAccount
  /** For each account, the server users whose moments it does not want to see. */
  momentBlocks?: Record<string, string[]>
  /** What stood on the card when the user was blocked. */
  momentBlockNames?: Record<string, string>
  /** For each account and reader, who is a role or "user". */
  momentBrowse?: Record<string, Record<string, MomentBrowseCursor>>
  hiddenServerMoments?: HiddenServerMoment[]
  moods: Mood[]
  anniversaries: Anniversary[]
  notes: Note[]
  reminders: Reminder[]
  calendarEvents: CalendarEvent[]
  games: (GuessNumberGame | GomokuGame)[]
  relationshipImprints: RelationshipImprint[]
  relationshipQuestions: RelationshipQuestion[]
  aiFriendships: AiFriendship[]
  shopProducts: ListedProduct[]
  shopImageOverrides: Record<string, string>
  worldSystem: WorldState
  mapPlaces: MapPlace[]
  babySystem: BabySystem
  iosCity?: unknown
  iosSpaces?: SpacesState
}
