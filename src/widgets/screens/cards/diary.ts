import { html, nothing } from 'lit-html'
import { localToday } from '#src/runtime/basics/date-rules'
import type { WidgetData, WidgetSize } from '../../types'
import {
  emptyCard,
  isShort,
  kindIcon,
  labelOf,
  mediumRow,
  meta,
  monthDayLabel,
  ruledPaper,
  shortRow,
  textLine,
  titleLine,
  trail,
  widgetHeader,
  widgetLabelRow,
  xsTile,
} from './blocks'

const NOTHING = { sub: '今天还没有写', title: '写下今天的第一行', link: '去写日记' }

export const diaryCard = (size: WidgetSize, { entries: [page] }: WidgetData['diary']) => {
  if (!page) return emptyCard('diary', size, NOTHING)
  const day = monthDayLabel(page.date)
  const when = page.date === localToday(Date.now()) ? '今天' : day
  const title = page.title || `${day} 的日记`
  const text = page.content || '（没有正文）'

  // 1月31日 would lose its last figure.
  const shortDay = when.replace('月', '/').replace('日', '')
  if (size === 'xs') return xsTile(kindIcon('diary'), `${labelOf('diary')} · ${shortDay}`, title)
  if (size === 's') return [widgetHeader('diary', meta(when)), titleLine(title), ruledPaper(page.content, 4)]
  if (size === 'tall') {
    return [widgetHeader('diary', meta(when)), html`<p class="ew-title ew-n">${title}</p>`, ruledPaper(page.content, 8)]
  }
  const [month, date] = day.split(/[月日]/)
  const leaf = html`<span class="ew-date"><b class="ew-figure">${date}</b><small>${month}月</small></span>`
  if (isShort(size)) return shortRow(leaf, title, textLine(text), size === 'bar' ? trail(meta(when)) : nothing)
  return mediumRow(leaf, [widgetLabelRow('diary', meta(when)), titleLine(title), textLine(text)])
}
