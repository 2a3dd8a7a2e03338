import type { WidgetMetrics } from '../../grid-rules'
import type {
  EarWidget,
  EarWidgetLayout,
  ScopeTicket,
  WidgetBind,
  WidgetCrop,
  WidgetData,
  WidgetKind,
  WidgetMedia,
  WidgetScope,
  WidgetSize,
} from '../../types'
import type { WidgetStorage } from '../layout-storage'

/** Draws what is inside one card of each kind, as a template. */
export type WidgetRenderers = {
  [Kind in WidgetKind]: (size: WidgetSize, data: WidgetData[Kind], bind: WidgetBind) => unknown
}

export interface ImportedImage {
  assetId: string
  w: number
  h: number
}

/** The widgets' pictures, in a database of their own. A layout names them by their ids. */
export interface WidgetMediaStore {
  /**
   * The clean-up leaves the new picture alone until `release`, since no layout names it yet.
   * Fails with words for the user.
   */
  importImage(file: Blob): Promise<ImportedImage>
  /** The pictures are named by a stored layout now, or no longer wanted. */
  release(assetIds: string[]): void
  assetMeta(assetId: string): Promise<{ w: number; h: number } | null>
  /** A new object URL of the whole picture; the caller revokes it. */
  assetUrl(assetId: string): Promise<string | null>
  /** The URL of a crop that was rendered before. Reads nothing, starts nothing. */
  cachedUrl(media: WidgetMedia | null, width: number, height: number): string | null
  /** Renders the crop at that size where it has to. Never fails. */
  renderUrl(media: WidgetMedia | null, width: number, height: number): Promise<string | null>
  openCropper(view: {
    assetId: string
    crop?: WidgetCrop
    /** Width over height. */
    aspect: number
    radius?: number
    title?: string
  }): Promise<WidgetCrop | null>
}

/** Why the home shows another layout than before, or may be changed again. */
export type LayoutChange = 'theme' | 'commit' | 'ai' | 'restore' | 'undo' | 'fixed-home'

/** The live grid, as its editor and the designer see it. */
export interface EarWidgetHost {
  page: HTMLElement
  grid: HTMLElement
  hero: HTMLElement
  store: WidgetStorage
  /** The latest data of each kind. */
  cache: Partial<WidgetData>
  media: WidgetMediaStore

  isEditing(): boolean
  /** What is shown: the draft while editing, else the saved layout. */
  current(): EarWidgetLayout
  /** The layout that is kept, whatever is being edited. */
  saved(): EarWidgetLayout
  scope(): WidgetScope
  metrics(): WidgetMetrics
  history(): EarWidgetLayout[]

  /* Each of these answers false, and nothing changes, while the floral home is on. */

  beginEdit(id?: string): boolean
  setDraft(layout: EarWidgetLayout): boolean
  /** False as well when the layout could not be stored; the edit then stays open. */
  commit(): boolean
  /** Puts a designed layout in the place of the saved one, which goes to the history. Not while editing. */
  applyAi(layout: EarWidgetLayout): boolean
  /** Brings back the layout with that look, or the one before the saved one. Not while editing. */
  restore(reason: 'restore' | 'undo', look?: string): boolean

  cancel(): void
  /** The widget that is being set up; empty for none. */
  selected(): string
  select(id: string): void
  render(): void

  widgetInner(widget: EarWidget): unknown
  /** The widget's picture at its size, once that is rendered. */
  mediaUrl(widget: EarWidget): string | null
  /** The widget is a picture from edge to edge. */
  isMedia(widget: EarWidget): boolean

  ticket(): ScopeTicket
  isCurrent(ticket: ScopeTicket): boolean
  onChange(hook: (reason: LayoutChange, saved: EarWidgetLayout) => void): void
  /** An open edit was thrown away with `edit`, else only the theme has changed. */
  onThemeLeave(hook: (themeId: string, reason: 'edit' | 'switch') => void): void
}

/** What the editor offers the designer. */
export interface WidgetEditor {
  open(): void
  openLibrary(group?: string): void
  openSettings(id: string): void
  /** The widget home's own toast: longer texts stay longer. */
  toast(text: string): void
}
