import { html } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import type { EarWidget } from '../../types'
import { WIDGET_KINDS, WIDGET_SIZES } from '../../widget-rules'
import type { EarWidgetHost } from './host-types'

/** A widget as it looks on the home, and in the previews of the sheets. */
export const widgetHtml = (
  host: Pick<EarWidgetHost, 'widgetInner' | 'mediaUrl' | 'isMedia'>,
  widget: EarWidget,
  hint = '',
) => {
  const { id, type, size, style } = widget
  const isMedia = host.isMedia(widget)
  const hasBackground = type !== 'photo' && host.mediaUrl(widget) !== null
  const looks = [isMedia && 'ew-media', hasBackground && 'ew-has-bg']
  if (style.tone && !isMedia && !hasBackground) looks.push(`ew-tone-${style.tone}`)
  return html`
    <div
      class="ear-w ew-${type} ew-${size} ${looks.filter(Boolean).join(' ')}"
      data-wid=${id}
      data-type=${type}
      role="button"
      tabindex="0"
      aria-label="${WIDGET_KINDS[type].label}（${WIDGET_SIZES[size].label}）${hint}"
    >${host.widgetInner(widget)}</div>
  `
}

/** What a widget can be taken by, and taken away with. */
export const editTools = ({ type }: EarWidget) => html`
  <button class="ew-remove" data-edit="remove" aria-label="移除${WIDGET_KINDS[type].label}"></button>
  <span class="ew-handle" aria-hidden="true"></span>
`

export const addButton = html`
  <button class="ew-add" data-edit="library">${icon('plus')}添加小组件</button>
`
