import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { writeClass, writeStyle } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { FLORAL_HOME_CHANGED, isIosFloralHome } from '#src/ui/stored/floral-home'
import { isCompact, type Placement, packWidgets, widgetMetrics } from '../../grid-rules'
import { lookOf } from '../../history-rules'
import { defaultLayout, isOfScope, scopeTracker } from '../../layout-rules'
import type { EarWidget, EarWidgetLayout } from '../../types'
import { MAX_WIDGETS } from '../../widget-rules'
import { glideFrom, placesOf, stopGliding } from '../glide'
import {
  collectReferencedAssets,
  loadLayout,
  localUserId,
  readLayoutHistory,
  removeDraft,
  replaceLayout,
  restoreLayout,
  saveDraft,
  type WidgetStorage,
} from '../layout-storage'
import type { MediaStore } from '../media/media-store'
import { addButton, editTools, widgetHtml } from './cell'
import type { EarWidgetHost, LayoutChange } from './host-types'
import { openWidget } from './taps'
import { createWidgetContent } from './widget-content'
import { createWidgetData, type WidgetDataSource } from './widget-data'
import '../grid.css'

const ADD_CELL = { id: '__add', type: 'photo', size: 's' } as const

export interface WidgetHost extends EarWidgetHost, Pick<WidgetDataSource, 'refresh' | 'readCalendar' | 'showUnread'> {
  /** Hears of every tap on the grid first; true keeps it from the widget. */
  setClickHook(hook: (event: MouseEvent) => boolean): void
  /**
   * A finger holds that widget: its cell is an empty place, and no cell moves in the markup, or the touch would be lost.
   * Empty when it has let go.
   */
  hold(id: string): void
  onEditing(hook: (isOpen: boolean) => void): void
  /** All pictures that are on their way have come. */
  picturesShown(): Promise<unknown>
}

interface HostOptions {
  page: HTMLElement
  hero: HTMLElement
  store: WidgetStorage
  media: MediaStore
  failed(where: 'render' | 'change', error: unknown): void
}

const currentTheme = (): string => document.body.dataset.chatTheme || 'chatblue'

export const createWidgetHost = ({ page, hero, store, media, failed }: HostOptions): WidgetHost => {
  const userId = localUserId(store)
  const tracker = scopeTracker()
  const changeHooks: ((reason: LayoutChange, saved: EarWidgetLayout) => void)[] = []
  const leaveHooks: ((themeId: string, reason: 'edit' | 'switch') => void)[] = []
  let clickHook = (_event: MouseEvent): boolean => false
  let editingHook = (_isOpen: boolean) => {}
  let saved!: EarWidgetLayout
  let draft: EarWidgetLayout | undefined
  let selected = ''
  let held = ''
  let metrics = widgetMetrics(358)
  let measured = 0
  let isScheduled = false
  let hadCalendar = false

  const grid = document.createElement('section')
  grid.id = 'ear-widgets'
  grid.className = 'ear-grid'
  grid.setAttribute('aria-label', '耳边小组件')
  hero.after(grid)

  const current = () => draft ?? saved
  const has = (kind: string) => current().items.some(({ type }) => type === kind)

  const schedule = () => {
    if (isScheduled) return
    isScheduled = true
    requestAnimationFrame(() => {
      isScheduled = false
      draw()
    })
  }

  const data = createWidgetData({ changed: schedule, showsCalendar: () => has('calendar') })
  const { cache } = data

  const content = createWidgetContent({ cache, media, metrics: () => metrics, changed: schedule })
  const { widgetInner, mediaUrl, isMedia } = content

  /* ---------- drawing ---------- */

  const measure = () => {
    const width = grid.clientWidth
    if (!width || width === measured) return
    measured = width
    metrics = widgetMetrics(width)
    writeStyle(grid, '--ew-cell', `${metrics.cell}px`)
    writeClass(grid, 'ew-compact', isCompact(metrics))
  }

  const cellHtml = (widget: EarWidget | undefined, { row, col, rows, cols }: Placement) => {
    const area = `grid-area: ${row + 1} / ${col + 1} / span ${rows} / span ${cols}`
    if (!widget) return html`<div class="ew-cell ew-add-cell" data-wid=${ADD_CELL.id} style=${area}>${addButton}</div>`
    const state = held === widget.id ? 'ew-held' : draft && selected === widget.id ? 'ew-selected' : ''
    return html`
      <div class="ew-cell ${state}" data-wid=${widget.id} style=${area}>
        ${widgetHtml({ widgetInner, mediaUrl, isMedia }, widget, draft ? '，轻点设置，按住拖动' : '')}
        ${draft ? editTools(widget) : nothing}
      </div>
    `
  }

  /** In the order of the markup; that order is the reading order, unless a finger holds one of them. */
  let order: string[] = []

  const draw = () => {
    measure()
    const { items } = current()
    const { placements, rowKinds } = packWidgets(draft && items.length < MAX_WIDGETS ? [...items, ADD_CELL] : items)
    const at = (id: string) => (order.includes(id) ? order.indexOf(id) : order.length)
    if (held) placements.sort((one, other) => at(one.id) - at(other.id))
    order = placements.map(({ id }) => id)
    const cell = (placement: Placement) =>
      cellHtml(
        items.find(({ id }) => id === placement.id),
        placement,
      )
    render(
      repeat(placements, ({ id }) => id, cell),
      grid,
    )
    writeStyle(grid, 'grid-template-rows', rowKinds.map((kind) => `${metrics.rowHeight[kind]}px`).join(' '))
    writeClass(grid, 'ew-editing', !!draft)
    const ticket = tracker.current()
    if (measured) content.fetchPictures(items, () => tracker.isCurrent(ticket))
    if (has('calendar') && !hadCalendar) void data.refresh('calendar')
    hadCalendar = has('calendar')
  }

  /** Draws at once; what gets another place goes there. */
  const rearrange = (change: () => void) => {
    const cells = [...grid.children] as HTMLElement[]
    const places = placesOf(cells.filter(({ dataset }) => dataset.wid !== held))
    change()
    draw()
    glideFrom(places)
  }

  /* ---------- layouts ---------- */

  const changed = (reason: LayoutChange) => {
    for (const hook of changeHooks) {
      try {
        hook(reason, saved)
      } catch (error) {
        console.error('[ear-widgets] change hook', error)
        failed('change', error)
      }
    }
  }

  /** What only the page knows counts as well: the storage may have been too full for a draft. */
  const namedPictures = () => {
    const stored = collectReferencedAssets(store)
    const shown = [saved, current()].flatMap(({ items }) => items.flatMap((widget) => widget.media?.assetId ?? []))
    return stored && new Set([...stored, ...shown])
  }

  const collectGarbage = () => void media.collectGarbage(namedPictures)

  const dropDraft = () => {
    draft = undefined
    selected = ''
    held = ''
    removeDraft(store, saved)
    writeClass(document.body, 'ear-editing', false)
    editingHook(false)
  }

  const endEdit = () => {
    rearrange(dropDraft)
    collectGarbage()
  }

  const replaceSaved = (layout: EarWidgetLayout, source: 'user' | 'ai'): boolean => {
    if (!replaceLayout(store, { ...layout, source }, saved)) return false
    saved = loadLayout(store, saved).config
    return true
  }

  const enterScope = () => {
    const themeId = currentTheme()
    const left = saved?.themeId
    if (left === themeId) return
    const wasEditing = draft !== undefined
    if (wasEditing) dropDraft()
    const scope = tracker.enter({ userId, themeId })
    saved = loadLayout(store, scope).config
    removeDraft(store, scope)
    if (left) for (const hook of leaveHooks) hook(left, wasEditing ? 'edit' : 'switch')
    try {
      draw()
    } catch (error) {
      failed('render', error)
      saved = defaultLayout(scope, Date.now())
      draw()
    }
    if (left) changed('theme')
  }

  const followFloralHome = () => {
    tracker.enter({ userId, themeId: currentTheme() })
    if (draft) {
      dropDraft()
      for (const hook of leaveHooks) hook(saved.themeId, 'edit')
    }
    draw()
    changed('fixed-home')
  }

  /* ---------- taps ---------- */

  grid.addEventListener('click', (event) => {
    const tapped = event.target as Element
    const widget = tapped.closest<HTMLElement>('.ear-w')
    if (!clickHook(event) && widget) openWidget(widget, tapped)
  })
  grid.addEventListener('keydown', (event) => {
    const target = event.target as HTMLElement
    if (!['Enter', ' '].includes(event.key) || !target.matches('.ear-w')) return
    event.preventDefault()
    target.click()
  })
  const pictureFailed = ({ target }: Event) => {
    const id =
      (target as Element).matches('[data-media]') && (target as Element).closest<HTMLElement>('.ear-w')?.dataset.wid
    const widget = current().items.find((one) => one.id === id)
    if (widget) content.pictureFailed(widget)
  }
  grid.addEventListener('error', pictureFailed, true)

  enterScope()
  window.addEventListener('resize', schedule)
  if (window.ResizeObserver) new ResizeObserver(() => grid.clientWidth !== measured && schedule()).observe(grid)
  new MutationObserver(() => enterScope()).observe(document.body, { attributeFilter: ['data-chat-theme'] })
  phone().events.on(FLORAL_HOME_CHANGED, followFloralHome)

  return {
    ...data,
    page,
    grid,
    hero,
    store,
    media,
    isEditing: () => draft !== undefined,
    current,
    scope: () => ({ userId, themeId: saved.themeId }),
    metrics: () => metrics,
    history: () => readLayoutHistory(store, saved),

    beginEdit(id = '') {
      if (isIosFloralHome()) return false
      if (draft) return true
      rearrange(() => {
        draft = saved
        selected = id
        saveDraft(store, draft, saved)
        writeClass(document.body, 'ear-editing', true)
      })
      editingHook(true)
      return true
    },

    setDraft(layout) {
      if (isIosFloralHome() || !draft || !isOfScope(layout, saved)) return false
      rearrange(() => {
        draft = layout
        saveDraft(store, draft, saved)
      })
      return true
    },

    commit() {
      if (isIosFloralHome() || !draft) return false
      const isNews = lookOf(draft) !== lookOf(saved)
      if (isNews && !replaceSaved(draft, 'user')) return false
      endEdit()
      if (isNews) changed('commit')
      return true
    },

    cancel() {
      if (draft) endEdit()
    },

    applyAi(layout) {
      if (isIosFloralHome() || draft || !isOfScope(layout, saved)) return false
      if (!replaceSaved(layout, 'ai')) return false
      rearrange(() => {})
      collectGarbage()
      changed('ai')
      return true
    },

    restore(reason, look) {
      const restored = isIosFloralHome() || draft ? null : restoreLayout(store, saved, look)
      if (!restored) return false
      rearrange(() => {
        saved = restored
      })
      collectGarbage()
      changed(reason)
      return true
    },

    selected: () => selected,
    select(id) {
      selected = id
      draw()
    },
    hold(id) {
      held = id
      const cell = [...grid.children].find((one) => (one as HTMLElement).dataset.wid === id)
      if (cell) stopGliding(cell)
      draw()
    },
    render: draw,
    widgetInner,
    mediaUrl,
    isMedia,
    ticket: tracker.current,
    isCurrent: (ticket) => !isIosFloralHome() && tracker.isCurrent(ticket),
    onChange: (hook) => void changeHooks.push(hook),
    onThemeLeave: (hook) => void leaveHooks.push(hook),
    setClickHook(hook) {
      clickHook = hook
    },
    saved: () => saved,
    onEditing(hook) {
      editingHook = hook
    },
    picturesShown: content.picturesShown,
  }
}
