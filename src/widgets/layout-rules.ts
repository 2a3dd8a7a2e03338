import { isRecord, numberOf } from '#src/runtime/basics/value-rules'
import type {
  EarWidget,
  EarWidgetLayout,
  ScopeTicket,
  WidgetBind,
  WidgetKind,
  WidgetMedia,
  WidgetScope,
  WidgetSize,
} from './types'
import { checkWidget, checkWidgetMedia, isWidgetKind, MAX_WIDGETS, nearestSize, WIDGET_KINDS } from './widget-rules'

export const DEFAULTS_VERSION = 2

const DEFAULT_WIDGETS: [WidgetKind, WidgetSize][] = [
  ['recent-chat', 'm'],
  ['mood', 's'],
  ['diary', 's'],
]

export const defaultLayout = ({ userId, themeId }: WidgetScope, now: number): EarWidgetLayout => ({
  schema: 'vemo.ear-widgets',
  version: 1,
  userId,
  themeId,
  source: 'default',
  defaultsVersion: DEFAULTS_VERSION,
  updatedAt: now,
  items: DEFAULT_WIDGETS.map(([type, size], at) => ({
    id: `d_${themeId}_${at}_${type}`,
    type,
    size,
    bind: {},
    media: null,
    style: {},
  })),
})

export const isOfScope = (layout: WidgetScope, { userId, themeId }: WidgetScope): boolean =>
  layout.userId === userId && layout.themeId === themeId

export interface CheckedLayout {
  /** Null when the value is no layout of that scope. */
  config: EarWidgetLayout | null
  problems: string[]
}

/** Widgets that make no sense are mended or left out one by one; the rest of the home stays. */
export const checkLayout = (value: unknown, scope: WidgetScope): CheckedLayout => {
  if (!isRecord(value) || !Array.isArray(value.items)) return { config: null, problems: ['unreadable'] }
  if (!isOfScope(value as unknown as WidgetScope, scope)) return { config: null, problems: ['scope-mismatch'] }
  const problems: string[] = []
  if (value.schema !== 'vemo.ear-widgets') problems.push('schema-mismatch')
  if (typeof value.version === 'number' && value.version > 1) problems.push('newer-version')
  const items: EarWidget[] = []
  for (const entry of value.items.slice(0, MAX_WIDGETS)) {
    const { item, reason } = checkWidget(entry)
    if (reason) problems.push(reason)
    if (!item) continue
    if (items.some(({ id }) => id === item.id)) problems.push('duplicate-id')
    else items.push(item)
  }
  const { source } = value
  const config: EarWidgetLayout = {
    schema: 'vemo.ear-widgets',
    version: 1,
    userId: scope.userId,
    themeId: scope.themeId,
    source: source === 'default' || source === 'ai' ? source : 'user',
    defaultsVersion: numberOf(value.defaultsVersion) || 1,
    updatedAt: numberOf(value.updatedAt),
    items,
  }
  return { config, problems }
}

const newKey = (prefix: string, now: number, digits: number): string =>
  `${prefix}_${now.toString(36)}${Math.random()
    .toString(36)
    .slice(2, 2 + digits)}`

export const newWidgetId = (now: number): string => newKey('w', now, 6)
export const newAssetId = (now: number): string => newKey('img', now, 6)
export const newUserId = (now: number): string => newKey('u', now, 8)

/* Every edit gives a new layout and leaves the old one as it was. */

const withItems = (layout: EarWidgetLayout, items: EarWidget[]): EarWidgetLayout => ({
  ...layout,
  source: 'user',
  items,
})

export const addWidget = (
  layout: EarWidgetLayout,
  type: WidgetKind,
  size: WidgetSize,
  id: string,
): { config: EarWidgetLayout; id: string } => {
  if (!isWidgetKind(type)) throw new Error(`unknown widget type: ${type}`)
  if (layout.items.length >= MAX_WIDGETS) throw new Error('too many widgets')
  const widget: EarWidget = {
    id,
    type,
    size: nearestSize(WIDGET_KINDS[type].sizes, size),
    bind: {},
    media: null,
    style: {},
  }
  return { config: withItems(layout, [...layout.items, widget]), id }
}

export const removeWidget = (layout: EarWidgetLayout, id: string): EarWidgetLayout =>
  withItems(
    layout,
    layout.items.filter((widget) => widget.id !== id),
  )

export const moveWidget = (layout: EarWidgetLayout, id: string, index: number): EarWidgetLayout => {
  const widget = layout.items.find((one) => one.id === id)
  if (!widget) return layout
  const others = layout.items.filter((one) => one !== widget)
  const at = Math.max(0, index)
  return withItems(layout, [...others.slice(0, at), widget, ...others.slice(at)])
}

const updateWidget = (layout: EarWidgetLayout, id: string, change: (widget: EarWidget) => EarWidget): EarWidgetLayout =>
  withItems(
    layout,
    layout.items.map((widget) => (widget.id === id ? change(widget) : widget)),
  )

export const resizeWidget = (layout: EarWidgetLayout, id: string, size: WidgetSize): EarWidgetLayout =>
  updateWidget(layout, id, (widget) => ({ ...widget, size: nearestSize(WIDGET_KINDS[widget.type].sizes, size) }))

/** An empty bind lets the widget choose by itself again. */
export const bindWidget = (layout: EarWidgetLayout, id: string, bind: WidgetBind): EarWidgetLayout =>
  updateWidget(layout, id, (widget) => checkWidget({ ...widget, bind }).item ?? widget)

export const setWidgetMedia = (layout: EarWidgetLayout, id: string, media: WidgetMedia | null): EarWidgetLayout =>
  updateWidget(layout, id, (widget) => ({ ...widget, media: checkWidgetMedia(widget.type, media) }))

export interface ScopeTracker {
  enter(scope: WidgetScope): ScopeTicket
  current(): ScopeTicket
  isCurrent(ticket: ScopeTicket | null | undefined): boolean
}

export const scopeTracker = (): ScopeTracker => {
  let held: ScopeTicket = { userId: '', themeId: '', gen: 0 }
  return {
    enter({ userId, themeId }) {
      held = { userId, themeId, gen: held.gen + 1 }
      return { ...held }
    },
    current: () => ({ ...held }),
    isCurrent: (ticket) => Boolean(ticket) && ticket!.gen === held.gen && isOfScope(ticket!, held),
  }
}
