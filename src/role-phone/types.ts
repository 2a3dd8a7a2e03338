export interface WalletTransfer {
  id: string
  kind: 'wechat'
  direction: 'toCharacter' | 'toUser'
  amount: number
  note: string
  senderName: string
  receiverName: string
  status: 'pending' | 'received' | 'returned'
  characterId: string
  createdAt: number
  settledAt?: number
  settledBy?: 'user' | 'character'
}

/** Money that has left its sender and not arrived yet, as the balances know it. */
export type TransferNote = Pick<WalletTransfer, 'direction' | 'characterId' | 'amount'>

/** A transfer as seen from one wallet. */
export type WalletTransaction = Omit<WalletTransfer, 'direction'> & { direction: 'in' | 'out'; messageId: string }

export interface Wallets {
  userBalance: number
  characters: { id: string; name: string; balance: number }[]
}

export interface PhoneEntry {
  id: string
  content: string
  createdAt: number
}

export interface BrowserHistoryEntry {
  id: string
  title: string
  url: string
  site: string
  createdAt: number
}

export interface PhonePlace {
  id: string
  name: string
  address: string
}

/** What a role says on being peeked at, and whether it takes its phone back. */
export interface PhonePeekResult {
  text: string
  kickOut: boolean
}

export interface HeartTraceMemo {
  id: string
  title: string
  content: string
  createdAt: number
  /** What made the role write it. */
  trigger?: string
  /** The day that a daily memo belongs to. */
  traceDay?: string
  /** It was written after that day had ended. */
  catchUp?: boolean
  /** Under this id the iPhone's private backend knows it. */
  offlineEventId?: string
}

export interface HeartTraceSettings {
  daily: boolean
  /** Of the daily memo: "22:00". */
  time: string
  /** Memos after an unprompted message, and after the user has gone silent. */
  emotion: boolean
  idleMinutes: number
  cooldownMinutes: number
}

export interface TraceLine {
  role: 'user' | 'assistant'
  content: string
  createdAt: number
}

/** A day's memo, and the lines that it is written from. */
export interface DailySlot {
  /** The day. */
  key: string
  scheduledAt: number
  endAt: number
  messages: TraceLine[]
}

/** What has been written about already. */
export interface HeartTraceState {
  /** Nothing older is written about. */
  startedAt?: number
  /** Begun, and not yet written. */
  pendingDaily?: DailySlot | null
  /** The last day that got its memo. */
  dailyDay?: string
  /** The cooldown counts from here. */
  emotionAt?: number
  /** The time of the user's message after which the silence began. */
  idleUserAt?: number
  /** The time of the unprompted message that was last written about. */
  proactiveAt?: number
  retryAfter?: number
  lastError?: { code: string; at: number } | null
}

export interface PeriodLog {
  id: string
  startDate: string
  endDate: string
}

export interface PeriodTracker {
  cycleLengthDays: number
  periodLengthDays: number
  shareWithAi: boolean
  logs: PeriodLog[]
}

export interface ShopHistoryEntry {
  id: string
  at: number
}

/** Ids are compared as text: 5 and "5" name the same product. */
export type ProductId = string | number

export interface ShopProduct {
  /** A number for the built-in ones. */
  id: ProductId
  name: string
  price: number
  emoji: string
  cat?: string
  desc?: string
  sold?: number
  tag?: string
  byr?: boolean
  img?: string
  bg?: string
  /** "user", or a role's id. */
  listedBy?: string
  listedByName?: string
  listedAt?: number
}

export type ListedProduct = ShopProduct & { id: string }

export type ProductDraft = Partial<Record<'cat' | 'name' | 'desc' | 'price' | 'emoji', unknown>>

export type ShopLook = Required<Pick<ShopProduct, 'id' | 'name' | 'price' | 'emoji' | 'bg' | 'img'>>

/** Only a role's cart has comments. */
export type ShopCartRow = ShopLook & { qty: number; subtotal: number; comment?: string }

export type ShopFootprint = ShopLook & { at: number }

/** A private link between two roles; its id is also the conversation id of their chat. */
export interface AiFriendship {
  id: string
  memberIds: string[]
  createdAt: number
  lastChatAt: number
}

export interface AiFriendRow {
  friendshipId: string
  otherId: string
  otherName: string
  otherAvatar: string
  lastMessage: string
  lastAt: number
  isUser: boolean
}

/** A message as a role's phone shows it. */
export interface PrivateLine {
  id: string
  senderId?: string
  senderName?: string
  content: string
  createdAt: number
  impersonatedByUser?: boolean
}
