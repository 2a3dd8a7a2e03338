import { clamp, isRecord, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type {
  EarWidget,
  WidgetBind,
  WidgetGroup,
  WidgetKind,
  WidgetMedia,
  WidgetSize,
  WidgetStyle,
  WidgetTone,
} from './types'

interface KindRow {
  label: string
  icon: 'chat' | 'moon' | 'book' | 'calendar' | 'pin' | 'moments' | 'board' | 'photo'
  sizes: WidgetSize[]
  bind?: keyof WidgetBind
  media: boolean
  description: string
  groups: WidgetGroup[]
}

/** In the order of the library. */
export const WIDGET_KINDS: Record<WidgetKind, KindRow> = {
  'recent-chat': {
    label: '最近对话',
    icon: 'chat',
    sizes: ['xs', 'hs', 's', 'tall', 'bar', 'm'],
    bind: 'conversationId',
    media: false,
    description: '和 TA 最近说的话，点开继续聊',
    groups: ['rec', 'company'],
  },
  mood: {
    label: '心情',
    icon: 'moon',
    sizes: ['xs', 'hs', 's', 'bar', 'm'],
    media: true,
    description: '今天的心情和最近 7 天',
    groups: ['rec', 'record'],
  },
  diary: {
    label: '日记',
    icon: 'book',
    sizes: ['xs', 'hs', 's', 'tall', 'bar', 'm'],
    media: true,
    description: '最近写下的一篇',
    groups: ['record'],
  },
  calendar: {
    label: '日历',
    icon: 'calendar',
    sizes: ['xs', 'hs', 's', 'tall', 'bar', 'm', 'l'],
    media: true,
    description: '今天的日期和接下来的约定',
    groups: ['rec', 'record'],
  },
  anniversary: {
    label: '纪念日',
    icon: 'pin',
    sizes: ['xs', 'hs', 's', 'tall', 'bar', 'm'],
    bind: 'anniversaryId',
    media: true,
    description: '重要的日子还有几天',
    groups: ['record', 'company'],
  },
  moments: {
    label: '朋友圈',
    icon: 'moments',
    sizes: ['xs', 's', 'tall', 'bar', 'm'],
    media: false,
    description: 'TA 和朋友们的最新动态',
    groups: ['company'],
  },
  gomoku: {
    label: '五子棋',
    icon: 'board',
    sizes: ['xs', 'hs', 's', 'm'],
    media: false,
    description: '对局进度，点开接着下',
    groups: ['company'],
  },
  photo: {
    label: '照片',
    icon: 'photo',
    sizes: ['xs', 's', 'tall', 'bar', 'm', 'l'],
    media: true,
    description: '珍藏此刻的画面',
    groups: ['rec', 'deco'],
  },
}

interface SizeRow {
  label: string
  /** Of the grid's six. */
  columns: 2 | 3 | 6
  /** How much a widget of this size weighs to the eye. */
  rank: number
  /** The height of a half-width card: two of one unit and their gap are as high as one of two. */
  units?: number
}

export const WIDGET_SIZES: Record<WidgetSize, SizeRow> = {
  xs: { label: '迷你', columns: 2, rank: 0 },
  hs: { label: '矮卡', columns: 3, rank: 0.5, units: 1 },
  s: { label: '小', columns: 3, rank: 1, units: 2 },
  tall: { label: '竖卡', columns: 3, rank: 1.8, units: 3 },
  bar: { label: '细条', columns: 6, rank: 1.5 },
  m: { label: '中', columns: 6, rank: 2 },
  l: { label: '大', columns: 6, rank: 3 },
}

export const WIDGET_GROUPS: Record<WidgetGroup, string> = {
  rec: '推荐',
  company: '陪伴',
  record: '记录',
  deco: '装饰',
}

/** What each tone is, as the designing model reads it. */
export const WIDGET_TONES: Record<WidgetTone, string> = {
  accent: '带一点当前主题的强调色',
  solid: '不透明的实色卡片',
  clear: '更通透、更轻的玻璃感',
}

export const MAX_WIDGETS = 24
export const MAX_ZOOM = 5

/** Own keys only: a stored layout or a model may well name "constructor". */
const isKeyOf = <Table extends object>(table: Table, key: unknown): key is keyof Table =>
  typeof key === 'string' && Object.keys(table).includes(key)

export const isWidgetKind = (value: unknown): value is WidgetKind => isKeyOf(WIDGET_KINDS, value)
export const isWidgetSize = (value: unknown): value is WidgetSize => isKeyOf(WIDGET_SIZES, value)
const isWidgetTone = (value: unknown): value is WidgetTone => isKeyOf(WIDGET_TONES, value)

/** The size itself where it is allowed, else the one that weighs most like it; the lighter of two. */
export const nearestSize = (allowed: readonly WidgetSize[], size: unknown): WidgetSize => {
  if (!isWidgetSize(size)) return allowed.includes('s') ? 's' : allowed[0]!
  const distance = (other: WidgetSize) => Math.abs(WIDGET_SIZES[other].rank - WIDGET_SIZES[size].rank)
  const byRank = [...allowed].sort((a, b) => WIDGET_SIZES[a].rank - WIDGET_SIZES[b].rank)
  return byRank.reduce((best, other) => (distance(other) < distance(best) ? other : best))
}

const WIDGET_ID = /^[\w-]{1,64}$/
const RECORD_ID = /^[\w:.-]{1,96}$/

export const isWidgetId = (value: unknown): value is string => typeof value === 'string' && WIDGET_ID.test(value)
const isRecordId = (value: unknown): value is string => typeof value === 'string' && RECORD_ID.test(value)

const within = (value: unknown, low: number, high: number, otherwise: number): number =>
  Number.isFinite(value) ? clamp(value as number, low, high) : otherwise

export const checkWidgetMedia = (kind: WidgetKind, media: unknown): WidgetMedia | null => {
  const { assetId, crop } = recordOf(media)
  if (!WIDGET_KINDS[kind].media || !isRecordId(assetId)) return null
  const { x, y, zoom } = recordOf(crop)
  return { assetId, crop: { x: within(x, 0, 1, 0.5), y: within(y, 0, 1, 0.5), zoom: within(zoom, 1, MAX_ZOOM, 1) } }
}

const checkWidgetBind = (kind: WidgetKind, bind: unknown): WidgetBind => {
  const key = WIDGET_KINDS[kind].bind
  const id = key && recordOf(bind)[key]
  return key && isRecordId(id) ? { [key]: id } : {}
}

export const checkWidgetStyle = (style: unknown): WidgetStyle => {
  const { tone } = recordOf(style)
  return isWidgetTone(tone) ? { tone } : {}
}

export interface CheckedWidget {
  item: EarWidget | null
  /** What was wrong with it, though it may have been mended. */
  reason: string | null
}

/** Mends a widget that came from a storage or a model, or says why it is none. */
export const checkWidget = (value: unknown): CheckedWidget => {
  if (!isRecord(value)) return { item: null, reason: 'not-object' }
  const { id, type, size, bind, media, style } = value
  if (!isWidgetKind(type)) return { item: null, reason: `unknown-type:${textOf(type).slice(0, 32)}` }
  if (!isWidgetId(id)) return { item: null, reason: 'bad-id' }
  const item: EarWidget = {
    id,
    type,
    size: nearestSize(WIDGET_KINDS[type].sizes, size),
    bind: checkWidgetBind(type, bind),
    media: checkWidgetMedia(type, media),
    style: checkWidgetStyle(style),
  }
  return { item, reason: item.size === size ? null : 'size-adjusted' }
}
