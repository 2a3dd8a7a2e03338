import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { listOf, recordOf } from '#src/runtime/basics/value-rules'
import { lookOf, stepBack, withoutLooks, withReplaced } from '../history-rules'
import { checkLayout, DEFAULTS_VERSION, defaultLayout, isOfScope, newUserId } from '../layout-rules'
import type { EarWidgetLayout, WidgetScope } from '../types'
import { isWidgetId } from '../widget-rules'

export type WidgetStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

/** `preview` is read for its pictures; nothing writes it. */
const KEY_KINDS = ['layout', 'draft', 'preview', 'history']
const PREFIX = 'vemo_ear_widgets_'
const USER_ID = 'vemo_local_user_id_v1'

export const widgetStorageKey = (kind: string, { userId, themeId }: WidgetScope): string => {
  if (!KEY_KINDS.includes(kind)) throw new Error(`unknown key kind: ${kind}`)
  if (!isWidgetId(userId)) throw new Error('invalid userId')
  if (!/^[a-z0-9_-]{1,32}$/.test(themeId)) throw new Error('invalid themeId')
  return `${PREFIX}${kind}_v1:${userId}:${themeId}`
}

const written = (storage: WidgetStorage, key: string, value: string): boolean => {
  try {
    storage.setItem(key, value)
    return true
  } catch {
    return false
  }
}

/** Layouts are kept under it, since they stay on this device. */
export const localUserId = (storage: WidgetStorage): string => {
  try {
    const known = storage.getItem(USER_ID)
    if (isWidgetId(known)) return known
    const fresh = newUserId(Date.now())
    storage.setItem(USER_ID, fresh)
    return fresh
  } catch {
    return 'u_local'
  }
}

export interface LoadedLayout {
  config: EarWidgetLayout
  created: boolean
  /** It was an older version of the defaults. */
  upgraded?: true
  problems: string[]
  /** The storage may hold a layout that could neither be read nor kept aside: nothing may take its place. */
  untouchable?: true
}

/** Always a layout that can be shown. */
export const loadLayout = (storage: WidgetStorage, scope: WidgetScope, now = Date.now()): LoadedLayout => {
  const key = widgetStorageKey('layout', scope)
  const config = defaultLayout(scope, now)
  let text: string | null
  try {
    text = storage.getItem(key)
  } catch {
    return { config, created: true, problems: [], untouchable: true }
  }
  const known = text ? checkLayout(parseJson(text), scope) : undefined
  if (known?.config) {
    const { config: stored, problems } = known
    if (stored.source !== 'default' || stored.defaultsVersion >= DEFAULTS_VERSION) {
      return { config: stored, created: false, problems }
    }
    written(storage, key, JSON.stringify(config))
    return { config, created: false, upgraded: true, problems }
  }
  const problems = text ? ['replaced-unreadable'] : []
  if (text && !written(storage, `${key}:corrupt`, text)) return { config, created: true, problems, untouchable: true }
  written(storage, key, JSON.stringify(config))
  return { config, created: true, problems }
}

/** False when it could not be stored. */
export const saveLayout = (
  storage: WidgetStorage,
  layout: EarWidgetLayout,
  scope: WidgetScope,
  now = Date.now(),
): boolean => {
  const { config } = checkLayout(layout, scope)
  return !!config && written(storage, widgetStorageKey('layout', scope), JSON.stringify({ ...config, updatedAt: now }))
}

/** It keeps the pictures of an open edit alive, and is never read back. */
export const saveDraft = (storage: WidgetStorage, draft: EarWidgetLayout, scope: WidgetScope): boolean =>
  isOfScope(draft, scope) && written(storage, widgetStorageKey('draft', scope), JSON.stringify(draft))

export const removeDraft = (storage: WidgetStorage, scope: WidgetScope): void => {
  try {
    storage.removeItem(widgetStorageKey('draft', scope))
  } catch {
    // The next start tries again.
  }
}

export const readLayoutHistory = (storage: WidgetStorage, scope: WidgetScope): EarWidgetLayout[] => {
  const key = widgetStorageKey('history', scope)
  try {
    const stored = listOf(parseJson(storage.getItem(key) ?? ''))
    const layouts = stored.flatMap((layout) => checkLayout(layout, scope).config ?? [])
    // Old versions kept the same one many times.
    return layouts.filter((layout, at) => layouts.findIndex((one) => lookOf(one) === lookOf(layout)) === at)
  } catch {
    return []
  }
}

const saveHistory = (storage: WidgetStorage, history: readonly EarWidgetLayout[], scope: WidgetScope): boolean =>
  written(storage, widgetStorageKey('history', scope), JSON.stringify(history))

/** The saved layout goes to the history before another one takes its place. A role's waits until there is room for both. */
export const replaceLayout = (storage: WidgetStorage, layout: EarWidgetLayout, scope: WidgetScope): boolean => {
  const { config: replaced, untouchable } = loadLayout(storage, scope)
  if (untouchable) return false
  const history = withReplaced(readLayoutHistory(storage, scope), replaced)
  const canGoBack = saveHistory(storage, history, scope)
  if ((layout.source === 'ai' && !canGoBack) || !saveLayout(storage, layout, scope)) return false
  const others = withoutLooks(history, layout)
  if (others.length < history.length) saveHistory(storage, others, scope)
  return true
}

/** Brings back the layout with that look, or the one before. Null when there is none, or no room: then nothing changes. */
export const restoreLayout = (storage: WidgetStorage, scope: WidgetScope, look?: string): EarWidgetLayout | null => {
  const { config: shown, untouchable } = loadLayout(storage, scope)
  const history = readLayoutHistory(storage, scope)
  const step = stepBack(history, shown, look)
  if (!step || untouchable || !saveHistory(storage, step.history, scope)) return null
  // Old defaults that somebody wants back are not to be renewed at once.
  if (saveLayout(storage, { ...step.layout, defaultsVersion: DEFAULTS_VERSION }, scope)) {
    return loadLayout(storage, scope).config
  }
  saveHistory(storage, history, scope)
  return null
}

/**
 * The pictures that any stored layout names: of every theme, drafts, history and layouts kept aside.
 * Null when the storage cannot be read through.
 */
export const collectReferencedAssets = (storage: WidgetStorage): Set<string> | null => {
  const isLayoutKey = (key: string) => KEY_KINDS.some((kind) => key.startsWith(`${PREFIX}${kind}_v1:`))
  try {
    const keys = Array.from({ length: storage.length }, (_, at) => storage.key(at) ?? '')
    const stored = keys.filter(isLayoutKey).flatMap((key) => parseJson(storage.getItem(key) ?? ''))
    const widgets = stored.flatMap((layout) => listOf(recordOf(layout).items))
    return new Set(widgets.flatMap((widget) => (recordOf(recordOf(widget).media).assetId as string) ?? []))
  } catch {
    return null
  }
}
