export type WidgetKind = 'recent-chat' | 'mood' | 'diary' | 'calendar' | 'anniversary' | 'moments' | 'gomoku' | 'photo'
export type WidgetSize = 'xs' | 'hs' | 's' | 'tall' | 'bar' | 'm' | 'l'
export type WidgetGroup = 'rec' | 'company' | 'record' | 'deco'
export type WidgetTone = 'accent' | 'solid' | 'clear'

/** The part of a picture that shows: its centre as fractions of the picture, and how much closer than a mere cover. */
export interface WidgetCrop {
  x: number
  y: number
  zoom: number
}

/** A picture in the widgets' own store. */
export interface WidgetMedia {
  assetId: string
  crop: WidgetCrop
}

/** Which record a widget shows. Without one it chooses by itself. */
export interface WidgetBind {
  conversationId?: string
  anniversaryId?: string
}

export interface WidgetStyle {
  tone?: WidgetTone
}

export interface EarWidget {
  id: string
  type: WidgetKind
  size: WidgetSize
  bind: WidgetBind
  media: WidgetMedia | null
  style: WidgetStyle
}

/** Every theme of a user has a home of its own. */
export interface WidgetScope {
  userId: string
  themeId: string
}

/** Work that takes time keeps one, and drops its result when the ticket is no longer current. */
export interface ScopeTicket extends WidgetScope {
  gen: number
}

export interface EarWidgetLayout extends WidgetScope {
  schema: 'vemo.ear-widgets'
  version: 1
  source: 'default' | 'user' | 'ai'
  defaultsVersion: number
  updatedAt: number
  /** From top to bottom, in reading order. */
  items: EarWidget[]
}

export interface RecentChatEntry {
  kind: 'conv' | 'group'
  id: string
  name: string
  /** What a conversation began with. */
  title: string
  /** Where the picture is; empty when there is none. */
  avatar: string
  at: number
  unread: number
  message: string
}

export interface AnniversaryItem {
  id: string
  title: string
  date: string
  /** Negative for a day that is over and does not come back. */
  daysUntil: number
  isToday: boolean
  repeat: boolean
  /** How often a yearly day has come back so far, today included. */
  years: number
}

/** What the widgets of each kind show. */
export interface WidgetData {
  /** `none` is said in place of entries. */
  'recent-chat': { entries: RecentChatEntry[]; none: string }
  mood: {
    today: { emoji: string; note: string } | null
    /** Seven days, today last. `day` is the letter of the weekday. */
    week: { date: string; day: string; emoji: string }[]
  }
  diary: { entries: { date: string; title: string; content: string }[] }
  calendar: {
    /** The days of this month on which something begins. */
    monthDays: number[]
    events: { title: string; startAt: number; allDay: boolean }[]
  }
  anniversary: { items: AnniversaryItem[] }
  moments: {
    /** `hasImage` stays true when the picture itself cannot be shown. */
    latest: { author: string; content: string; image: string; hasImage: boolean; at: number } | null
    unread: number
  }
  gomoku: { board: number[] | null; moves: number; active: boolean; result: string }
  photo: { url: string | null }
}

/** Something has changed on the user's home, for the roles to know. */
export interface HomeNotice {
  seq: number
  at: number
  text: string
  /** What it is about: a newer notice of the same matter soon takes its place. */
  key?: string
  /** The one role that it is for. */
  profileId?: string
}

/** What the home looks like, in one line. */
export interface HomeState {
  text: string
  at: number
}

/** What a role wants done to the home. */
export type HomeDesignRequest = (
  | { kind: 'design'; instruction: string }
  | { kind: 'undo' }
  /** The code of a picture, or "DEFAULT". */
  | { kind: 'bg'; page: 'ear' | 'touch' | 'mine'; code: string }
) & { characterId: string; name: string; messageId: string; at: number }

/** A picture that a role may use for the home. */
export interface DesignImage {
  code: string
  /** A stored media path or a data URL. */
  image: string
  note: string
  source: 'chat' | 'gallery'
}
