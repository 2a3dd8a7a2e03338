import { html, nothing } from 'lit-html'
import { localToday } from '#src/runtime/basics/date-rules'
import type { WidgetData, WidgetSize } from '../../../types'
import {
  iconDisc,
  isShort,
  kindIcon,
  labelOf,
  link,
  mediumRow,
  meta,
  shortRow,
  textLine,
  titleLine,
  widgetHeader,
  widgetLabelRow,
  xsTile,
} from '../blocks'
import { moodFace } from './mood-faces'

const weekStrip = (week: WidgetData['mood']['week']) => {
  const today = localToday(Date.now())
  const day = ({ date, day, emoji }: (typeof week)[number]) =>
    html`<span class=${date === today ? 'today' : ''}>${moodFace(emoji)}<small>${day}</small></span>`
  return html`<div class="ew-week" role="group" aria-label="最近 7 天">${week.map(day)}</div>`
}

export const moodCard = (size: WidgetSize, { today, week }: WidgetData['mood']) => {
  const face = today?.emoji ? moodFace(today.emoji) : undefined
  if (size === 'xs') {
    return xsTile(face ?? kindIcon('mood'), labelOf('mood'), today ? today.note || '今天记下了' : '今晚想说点什么')
  }
  const words = today ? today.note || '今天的心情已经记下了' : '今晚想说点什么？'
  const when = today ? meta('今天') : nothing
  const lead = face ?? iconDisc('mood')
  if (isShort(size)) {
    const title = today ? '今天的心情' : '心情'
    return shortRow(lead, title, textLine(words), size === 'bar' ? weekStrip(week) : nothing)
  }
  if (size === 'm') {
    return mediumRow(lead, [widgetLabelRow('mood', when), today ? titleLine(words) : textLine(words), weekStrip(week)])
  }
  const line = html`<p class="ew-title ew-n">${words}</p>`
  return html`
    ${widgetHeader('mood', when)}
    <div class="ew-today">${today ? [face ?? nothing, line] : html`<div>${line}${link('记心情')}</div>`}</div>
    ${weekStrip(week)}
  `
}
