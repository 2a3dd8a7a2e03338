import { html, nothing } from 'lit-html'
import type { AnniversaryItem, WidgetBind, WidgetData, WidgetSize } from '../../types'
import {
  emptyCard,
  isShort,
  mediumRow,
  metaLine,
  monthDayLabel,
  shortRow,
  textLine,
  titleLine,
  trail,
  widgetHeader,
  widgetLabelRow,
  xsBody,
} from './blocks'

const NOTHING = { sub: '还没有纪念日', title: '还没有纪念日', link: '添加一个' }

/** A day that does not come back any more has no count. */
const countOf = ({ isToday, daysUntil }: AnniversaryItem): [figure: string, unit: string] => {
  if (isToday) return ['今天', '']
  return daysUntil < 0 ? ['已过', ''] : [String(daysUntil), '天']
}

const countBlock = (item: AnniversaryItem) => {
  const [figure, unit] = countOf(item)
  return html`
    <span class="ew-count ${!unit || figure.length > 2 ? 'long' : ''}"
      ><b class="ew-figure">${figure}</b>${unit ? html`<small>${unit}后</small>` : nothing}</span
    >
  `
}

const lineOf = ({ date, repeat, years, isToday }: AnniversaryItem): string =>
  monthDayLabel(date) + (repeat && years > 0 ? ` · 第 ${isToday ? years : years + 1} 年` : '')

export const anniversaryCard = (size: WidgetSize, { items }: WidgetData['anniversary'], bind: WidgetBind) => {
  const shown = items.find(({ id }) => id === bind.anniversaryId) ?? items[0]
  if (!shown) return emptyCard('anniversary', size, NOTHING)
  const others = items.filter((item) => item !== shown)
  const next = others[0] && `下一个：${others[0].title}`
  const count = countBlock(shown)
  const line = lineOf(shown)

  if (size === 'xs') return xsBody(count, titleLine(shown.title))
  if (isShort(size)) {
    return shortRow(count, shown.title, textLine(line), size === 'bar' && next ? trail(metaLine(next)) : nothing)
  }
  if (size === 'm') {
    const words = [line, next].filter(Boolean).join(' · ')
    return mediumRow(count, [widgetLabelRow('anniversary'), titleLine(shown.title), textLine(words)])
  }
  const rowOf = (item: AnniversaryItem) => html`
    <li class="ew-line"><p class="ew-quote ew-1">${item.title}</p><span class="ew-meta">${countOf(item).join(' ').trim()}</span></li>
  `
  return html`
    ${widgetHeader('anniversary')}
    <div class="ew-foot">${count}${titleLine(shown.title)}${metaLine(line)}</div>
    ${size === 'tall' && others.length ? html`<ul class="ew-others">${others.slice(0, 2).map(rowOf)}</ul>` : nothing}
  `
}
