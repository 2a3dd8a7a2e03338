import { html, nothing } from 'lit-html'
import { chatTimeLabel } from '#src/shell/home-chat-rules'
import type { WidgetData, WidgetSize } from '../../types'
import {
  emptyCard,
  iconDisc,
  isShort,
  kindIcon,
  mediumRow,
  shortRow,
  textLine,
  titleLine,
  trail,
  widgetHeader,
  widgetLabelRow,
  xsBody,
} from './blocks'

const NOTHING = { sub: '还很安静', title: '朋友圈还很安静', link: '去看看' }

/** The host draws a card without its picture when that cannot be loaded. */
const picture = (look: string, url: string) => html`<img class=${look} data-media src=${url} alt="" loading="lazy" />`

export const momentsCard = (size: WidgetSize, { latest, unread }: WidgetData['moments']) => {
  if (!latest) return emptyCard('moments', size, NOTHING)
  const { author, content, image, hasImage, at } = latest
  const badge = unread > 0 ? html`<span class="ew-badge">${unread > 99 ? '99+' : unread} 条新动态</span>` : nothing
  const name = html`
    ${titleLine(author)}${unread > 0 ? html`<i class="ew-dot" role="img" aria-label="有新动态"></i>` : nothing}
  `
  const by = `${author} · ${chatTimeLabel(at, Date.now())}`
  const byLine = html`<p class="ew-by ew-meta ew-1">${by}</p>`
  const text = content || (hasImage ? '分享了一张图片' : '分享了一条语音')
  const quote = (lines: number) =>
    html`<p class="ew-quote ew-n ${lines > 3 ? 'roomy' : ''}" style="--lines: ${lines}">${text}</p>`

  if (size === 'xs') {
    return image
      ? html`${picture('ew-fill', image)}<div class="ew-scrim"><div class="ew-foot ew-line">${kindIcon('moments')}${name}</div></div>`
      : xsBody(iconDisc('moments'), html`<div class="ew-line">${name}</div>`)
  }
  const lead = image ? picture('ew-thumb', image) : iconDisc('moments')
  if (isShort(size)) return shortRow(lead, by, textLine(text), unread > 0 ? trail(badge) : nothing)
  if (size === 'm') return mediumRow(lead, [widgetLabelRow('moments', badge), byLine, quote(2)])

  const head = widgetHeader('moments', badge)
  if (size === 'tall') return image ? [head, lead, byLine, quote(2)] : [head, byLine, quote(6)]
  return image
    ? html`${picture('ew-fill', image)}<div class="ew-scrim">${head}<div class="ew-foot">${quote(2)}</div></div>`
    : [head, byLine, quote(3)]
}
