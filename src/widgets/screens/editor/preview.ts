/*
 * Renders a widget at its full pixel size and shrinks it as a whole with a transform, so that its
 * proportions are the same as on the home.
 */
import { html } from 'lit-html'
import { isCompact, widgetPixelSize } from '../../grid-rules'
import type { EarWidget } from '../../types'
import { widgetHtml } from '../host/cell'
import type { EarWidgetHost } from '../host/host-types'

const MOST_WIDTH = 420
const EDGES = 40

/** The widget as it will look, on the ground of the home. */
export const previewHtml = (host: EarWidgetHost, widget: EarWidget) => {
  const metrics = host.metrics()
  const [width, height] = widgetPixelSize(metrics, widget)
  // Never enlarges. In a window 360 wide, a widget of 400 gets 320 / 400 = 0.8. The outer box is
  // given the scaled size itself, because a transform does not change the room an element takes
  // up.
  const scale = Math.min(1, Math.min(window.innerWidth - EDGES, MOST_WIDTH) / width)
  return html`
    <div class="ew-stage ${isCompact(metrics) ? 'ew-compact' : ''}" aria-hidden="true" inert>
      <div style="width: ${width * scale}px; height: ${height * scale}px">
        <div style="--ew-cell: ${metrics.cell}px; width: ${width}px; height: ${height}px; transform: scale(${scale})"
          >${widgetHtml(host, widget)}</div>
      </div>
    </div>
  `
}
