/*
 * Shows the sheet from which a widget is added: first the kinds by group, then one kind with a
 * preview in the chosen size. The views keep no state of their own; a choice calls `openLibrary`
 * or `openKind` again with the new group or size, which replaces the content of the sheet. Adding
 * changes the host's draft, closes the sheet and leaves it to `added` to point out the new widget.
 */
import { html } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import { addWidget, newWidgetId } from '../../layout-rules'
import type { EarWidget, WidgetGroup, WidgetKind, WidgetSize } from '../../types'
import { MAX_WIDGETS, WIDGET_GROUPS, WIDGET_KINDS } from '../../widget-rules'
import { kindIcon } from '../cards/blocks'
import type { WidgetHost } from '../host/widget-host'
import { previewHtml } from './preview'
import type { WidgetSheet } from './sheet'
import { sheetHead, sizeField } from './sheet-parts'

/**
 * The order of the keys in these tables is the order of the tabs and tiles on the screen.
 */
const GROUPS = Object.keys(WIDGET_GROUPS) as WidgetGroup[]
const KINDS = Object.keys(WIDGET_KINDS) as WidgetKind[]

interface LibraryOptions {
  host: WidgetHost
  sheet: WidgetSheet
  toast(text: string): void
  /** The new widget is on the home. */
  added(id: string): void
}

/** What can be put on the home, by kinds, and each kind in its sizes. */
export const createLibrary = ({ host, sheet, toast, added }: LibraryOptions) => {
  const add = (kind: WidgetKind, size: WidgetSize) => {
    // Checked only here, so a full home can still be browsed for widgets; the sheet stays open
    // after the toast.
    if (host.current().items.length >= MAX_WIDGETS) return toast('首页组件已经满了，先移除一些吧')
    const { config, id } = addWidget(host.current(), kind, size, newWidgetId(Date.now()))
    // If the draft is refused, the sheet stays open and nothing is announced that is not on the
    // home.
    if (!host.setDraft(config)) return
    sheet.close()
    added(id)
    toast(`已添加「${WIDGET_KINDS[kind].label}」`)
  }

  // `from` is carried along for the back button, which returns to the group the user came from. A
  // choice of size passes it on unchanged.
  const openKind = (kind: WidgetKind, from: WidgetGroup, size: WidgetSize = 's') => {
    const { label, description, sizes } = WIDGET_KINDS[kind]
    // Exists for the preview alone, unbound and without a picture. `add` does not use it and has
    // the real widget made with a new id.
    const sample: EarWidget = { id: 'preview', type: kind, size, bind: {}, media: null, style: {} }
    sheet.show(
      label,
      html`
        <header class="ew-sheet-head">
          <button class="icon-button" aria-label="返回" @click=${() => openLibrary(from)}>${icon('back')}</button>
          <div><h2 class="title">${label}</h2><p class="note">${description}</p></div>
        </header>
        ${previewHtml(host, sample)}
        ${sizeField(sizes, size, (chosen) => openKind(kind, from, chosen))}
        <button class="button wide" @click=${() => add(kind, size)}>添加到首页</button>
      `,
    )
  }

  const chooseKind = async (kind: WidgetKind, from: WidgetGroup) => {
    // Awaited first, so that the preview is drawn after the calendar has been read.
    if (kind === 'calendar') await host.readCalendar()
    // The user may have closed the sheet during the wait, and showing the kind now would bring it
    // back.
    if (sheet.isOpen()) openKind(kind, from)
  }

  const openLibrary = (group: WidgetGroup = 'rec') => {
    const tab = (one: WidgetGroup) => html`
      <button role="tab" class=${one === group ? 'on' : ''} aria-selected=${one === group} @click=${() => openLibrary(one)}
        >${WIDGET_GROUPS[one]}</button>
    `
    const tile = (kind: WidgetKind) => html`
      <button class="ew-kind" @click=${() => chooseKind(kind, group)}>
        ${kindIcon(kind)}<b>${WIDGET_KINDS[kind].label}</b><span class="small">${WIDGET_KINDS[kind].description}</span
        ><span class="plus">${icon('plus')}</span>
      </button>
    `
    // A kind may list several groups and then appears under each of their tabs.
    sheet.show(
      '添加小组件',
      html`
        ${sheetHead('添加小组件', '把喜欢的日常，放在这里')}
        <div class="segment" role="tablist">${GROUPS.map(tab)}</div>
        <div class="ew-library">${KINDS.filter((kind) => WIDGET_KINDS[kind].groups.includes(group)).map(tile)}</div>
      `,
    )
  }

  return openLibrary
}
