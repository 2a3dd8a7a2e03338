import { deepClone } from '#src/runtime/basics/clone-rules'
import { drawOnce, selectElement, writeClass } from '#src/ui/elements'
import { isOverlayShown, onOverlaysChanged } from '#src/ui/overlays/overlays'
import type { EarWidgetLayout } from '../types'
import type { HomeDesigner } from './designer/home-designer'
import { createWidgetEditor } from './editor/editor'
import { widgetErrorLog } from './errors'
import type { WidgetEditor } from './host/host-types'
import { createWidgetHost, type WidgetHost } from './host/widget-host'
import { widgetStorageKey } from './layout-storage'
import { createCropper } from './media/cropper'
import { createMediaStore } from './media/media-store'
import { stillLife } from './still-life'

declare global {
  interface Window {
    /** The widget home, for a look from outside; on the iPhone. */
    VemoEarWidgets?: {
      userId: string
      themeId(): string
      config(): EarWidgetLayout
      draft(): EarWidgetLayout | null
      keyFor(kind: string, themeId: string): string
      refreshAll(): Promise<unknown>
      editor: WidgetEditor | null
      /** Comes a little later. */
      agent: HomeDesigner | null
    }
  }
}

/** Where the user changes what widgets show, beside the home's own sheets. */
const BOOKS = ['ov-anniv', 'ios-journal', 'gomoku-page']

const refreshAfterBooks = ({ refresh }: WidgetHost): void => {
  let open = false
  onOverlaysChanged(() => {
    const wasOpen = open
    open = BOOKS.some(isOverlayShown)
    if (wasOpen && !open) void refresh('mood', 'diary', 'calendar', 'anniversary', 'gomoku')
  })
}

const createEditor = (host: WidgetHost): WidgetEditor | null => {
  try {
    return createWidgetEditor(host)
  } catch (error) {
    widgetErrorLog('editor', error)
    return null
  }
}

/** Nobody waits for it: a role's wish is kept until it is there. */
const startDesigner = async (host: WidgetHost, editor: WidgetEditor): Promise<void> => {
  try {
    const { createHomeDesigner } = await import('./designer/home-designer')
    window.VemoEarWidgets!.agent = createHomeDesigner(host, editor)
  } catch (error) {
    widgetErrorLog('agent', error)
  }
}

/** Lays the widgets over the ordinary blocks of the first page; when that fails, those stay. */
export const initEarWidgets = (): WidgetHost | null => {
  const [page, hero] = [selectElement('#home-ear'), selectElement('.home-ear-hero')]
  if (!page || !hero) return null
  writeClass(document.body, 'ear-widgets-on', true)
  try {
    const pictures = createMediaStore()
    const media = { ...pictures, openCropper: createCropper(pictures) }
    const host = createWidgetHost({ page, hero, store: localStorage, media, failed: widgetErrorLog })
    hero.append(drawOnce(stillLife))
    refreshAfterBooks(host)
    const { userId } = host.scope()
    const editor = createEditor(host)
    window.VemoEarWidgets = {
      userId,
      themeId: () => host.scope().themeId,
      config: () => deepClone(host.saved()),
      draft: () => (host.isEditing() ? deepClone(host.current()) : null),
      keyFor: (kind, themeId) => widgetStorageKey(kind, { userId, themeId }),
      refreshAll: () => host.refresh(),
      editor,
      agent: null,
    }
    if (editor) void startDesigner(host, editor)
    return host
  } catch (error) {
    writeClass(document.body, 'ear-widgets-on', false)
    widgetErrorLog('init', error)
    return null
  }
}
