import { html } from 'lit-html'
import { type WidgetMetrics, widgetPixelSize } from '../../grid-rules'
import type { EarWidget, WidgetBind, WidgetData, WidgetSize } from '../../types'
import { widgetHeader } from '../cards/blocks'
import { markPalePicture } from '../cards/pale-picture'
import { WIDGET_RENDERERS } from '../cards/renderers'
import type { EarWidgetHost, WidgetMediaStore } from './host-types'

interface ContentOptions {
  cache: Partial<WidgetData>
  media: WidgetMediaStore
  metrics(): WidgetMetrics
  /** A picture has come, or has turned out to be broken. */
  changed(): void
}

interface WidgetContent extends Pick<EarWidgetHost, 'widgetInner' | 'mediaUrl' | 'isMedia'> {
  /** Starts rendering the pictures that are not there yet in the size in which they are shown. */
  fetchPictures(widgets: EarWidget[], isWanted: () => boolean): void
  /** The page could not show the widget's picture: it does without. */
  pictureFailed(widget: EarWidget): void
  /** All pictures that are on their way have come. */
  picturesShown(): Promise<unknown>
}

/** What is inside a widget: what its kind has to show, over the picture that it was given. */
export const createWidgetContent = ({ cache, media, metrics, changed }: ContentOptions): WidgetContent => {
  const failedAssets = new Set<string>()
  const pictures = new Set<Promise<unknown>>()

  const pictureOf = ({ media: picture }: EarWidget) => (picture && failedAssets.has(picture.assetId) ? null : picture)

  const mediaUrl = (widget: EarWidget) => media.cachedUrl(pictureOf(widget), ...widgetPixelSize(metrics(), widget))

  const contentOf = ({ type, size, bind }: EarWidget): unknown => {
    const known = cache[type]
    if (!known) return html`<div class="ew-loading">${widgetHeader(type)}</div>`
    try {
      const draw = WIDGET_RENDERERS[type] as (size: WidgetSize, shown: unknown, bind: WidgetBind) => unknown
      return draw(size, known, bind)
    } catch (error) {
      console.error('[ear-widgets] render failed', type, error)
      return [widgetHeader(type), html`<p class="ew-text">这个组件暂时无法显示</p>`]
    }
  }

  return {
    mediaUrl,

    isMedia(widget) {
      if (widget.type === 'photo') return mediaUrl(widget) !== null
      return widget.type === 'moments' && ['s', 'xs'].includes(widget.size) && !!cache.moments?.latest?.image
    },

    widgetInner(widget) {
      const url = mediaUrl(widget)
      if (widget.type === 'photo') return WIDGET_RENDERERS.photo(widget.size, { url }, widget.bind)
      const content = contentOf(widget)
      if (!url) return content
      return html`
        <img class="ew-bg-img" data-media src=${url} alt="" @load=${markPalePicture} />
        <div class="ew-bg-scrim"></div>
        <div class="ew-bg-content">${content}</div>
      `
    },

    fetchPictures(widgets, isWanted) {
      for (const widget of widgets) {
        const picture = pictureOf(widget)
        if (!picture || mediaUrl(widget)) continue
        const coming = media.renderUrl(picture, ...widgetPixelSize(metrics(), widget)).then((url) => {
          if (!url) failedAssets.add(picture.assetId)
          pictures.delete(coming)
          if (isWanted()) changed()
        })
        pictures.add(coming)
      }
    },

    pictureFailed(widget) {
      if (widget.media) failedAssets.add(widget.media.assetId)
      if (widget.type === 'moments' && cache.moments?.latest) cache.moments.latest.image = ''
      changed()
    },

    picturesShown: () => Promise.all(pictures),
  }
}
