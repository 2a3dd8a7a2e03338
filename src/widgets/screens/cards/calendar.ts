import { html, nothing } from 'lit-html'
import { clockText, monthDayOf, WEEKDAYS, weekdayOf } from '#src/runtime/basics/date-rules'
import type { WidgetData, WidgetSize } from '../../types'
import {
  isShort,
  mediumRow,
  meta,
  metaLine,
  sentence,
  shortRow,
  textLine,
  titleLine,
  trail,
  widgetHeader,
  widgetLabelRow,
} from './blocks'

type CalendarItem = WidgetData['calendar']['events'][number]

const FREE = '接下来还没有约定'

const timeOf = ({ startAt, allDay }: CalendarItem): string => {
  const start = new Date(startAt)
  return `${start.getMonth() + 1}/${start.getDate()} ${allDay ? '全天' : clockText(startAt)}`
}

const monthHead = (today: Date) =>
  html`<div class="ew-month-head"><b>${today.getMonth() + 1}月</b>${meta(weekdayOf(today))}</div>`

const monthGrid = (today: Date, eventDays: number[], mini: boolean) => {
  const [year, month] = [today.getFullYear(), today.getMonth()]
  const blanks = Array.from({ length: new Date(year, month, 1).getDay() }, () => html`<span></span>`)
  const days = Array.from({ length: new Date(year, month + 1, 0).getDate() }, (_, at) => at + 1)
  const lookOf = (day: number) =>
    [day === today.getDate() && 'today', eventDays.includes(day) && 'marked'].filter(Boolean).join(' ')
  return html`
    <div class="ew-month ${mini ? 'mini' : ''}">
      ${[...WEEKDAYS].map((letter) => html`<i>${letter}</i>`)}${blanks}${days.map((day) => html`<span class=${lookOf(day)}>${day}</span>`)}
    </div>
  `
}

const eventList = (events: CalendarItem[]) => {
  const rows = events
    .slice(0, 2)
    .map((event) => html`<li><time class="ew-meta">${timeOf(event)}</time>${titleLine(event.title)}</li>`)
  return html`<ul class="ew-events">${rows.length ? rows : html`<li>${textLine(FREE)}</li>`}</ul>`
}

export const calendarCard = (size: WidgetSize, { monthDays, events }: WidgetData['calendar']) => {
  const today = new Date()
  const [first, second] = events
  if (size === 'xs') {
    return html`
      ${metaLine(weekdayOf(today))}<b class="ew-day ew-figure">${today.getDate()}</b
      >${metaLine(first ? timeOf(first) : `${today.getMonth() + 1}月`)}
    `
  }
  const leaf = html`
    <span class="ew-leaf"><small>${weekdayOf(today)}</small><b class="ew-figure">${today.getDate()}</b></span>
  `
  if (isShort(size)) {
    const next = size === 'bar' && second ? trail([metaLine(timeOf(second)), textLine(second.title)]) : nothing
    return shortRow(leaf, first?.title ?? sentence(FREE), textLine(first ? timeOf(first) : monthDayOf(today)), next)
  }
  if (size === 'm') return mediumRow(leaf, [widgetLabelRow('calendar'), eventList(events)])
  if (size === 's') return [monthHead(today), monthGrid(today, monthDays, true)]
  if (size === 'tall') return [monthHead(today), monthGrid(today, monthDays, true), eventList(events)]
  const month = `${today.getFullYear()}年${today.getMonth() + 1}月`
  return [widgetHeader('calendar', meta(month)), monthGrid(today, monthDays, false), eventList(events)]
}
