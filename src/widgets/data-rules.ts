import type { DatedAnniversary } from '#src/journal/anniversary-rules'
import { DAY_MS, localToday } from '#src/runtime/basics/date-rules'
import type { CalendarEvent, Mood } from '#src/runtime/types'
import { chatTimeLabel } from '#src/shell/home-chat-rules'
import type { AnniversaryItem, RecentChatEntry, WidgetData } from './types'

const WEEKDAY_LETTERS = '日一二三四五六'

/** The last seven days, today last. */
export const moodData = (moods: readonly Mood[], now: number): WidgetData['mood'] => {
  const { year, month, day } = dateParts(now)
  const week = [6, 5, 4, 3, 2, 1, 0].map((back) => {
    const noon = new Date(year, month, day - back, 12)
    const date = localToday(noon.getTime())
    const emoji = moods.find((mood) => mood.date === date)?.emoji ?? ''
    return { date, day: WEEKDAY_LETTERS[noon.getDay()]!, emoji }
  })
  return { today: moods.find(({ date }) => date === localToday(now)) ?? null, week }
}

const dateParts = (now: number) => {
  const date = new Date(now)
  return { year: date.getFullYear(), month: date.getMonth(), day: date.getDate() }
}

const DAYS_AHEAD = 90

/** From the first of this month, whose days are marked, to where appointments are still near. */
export const calendarWindow = (now: number): [start: Date, end: Date] => {
  const { year, month, day } = dateParts(now)
  return [new Date(year, month, 1), new Date(year, month, day + DAYS_AHEAD)]
}

export const calendarData = (events: readonly CalendarEvent[], now: number): WidgetData['calendar'] => {
  const thisMonth = localToday(now).slice(0, 7)
  const starts = events.map(({ startAt }) => localToday(startAt)).filter((date) => date.startsWith(thisMonth))
  const coming = events.filter(({ startAt, endAt }) => (endAt || startAt) >= now)
  return {
    monthDays: [...new Set(starts.map((date) => Number(date.slice(8))))],
    events: coming.slice(0, 3).map(({ title, startAt, allDay }) => ({
      title: title || '未命名日程',
      startAt,
      allDay: Boolean(allDay),
    })),
  }
}

/** How often a yearly day has come back so far. Elsewhere years are rounded, which counts half a year too many. */
const returnsOf = ({ date, repeat, isToday, daysUntil, years }: DatedAnniversary, now: number): number => {
  if (!repeat || isToday) return years
  const next = new Date(now + daysUntil * DAY_MS).getFullYear()
  return Math.max(0, next - Number(date.slice(0, 4)) - 1)
}

/** What is over and does not come back stands behind the others, the latest of it first. */
export const anniversaryData = (all: readonly DatedAnniversary[], now: number): WidgetData['anniversary'] => {
  const items = all.map((one): AnniversaryItem => {
    const { id, title, date, daysUntil, isToday, repeat } = one
    return { id, title: title || '纪念日', date, daysUntil, isToday, repeat: !!repeat, years: returnsOf(one, now) }
  })
  const isOver = ({ daysUntil }: AnniversaryItem) => daysUntil < 0
  return { items: [...items.filter((item) => !isOver(item)), ...items.filter(isOver).reverse()] }
}

/** What each chat is called where one has to be chosen. Several with one role differ in when and how they began. */
export const chatChoices = (entries: readonly RecentChatEntry[], now: number): { id: string; name: string }[] => {
  const nameOf = ({ kind, name }: RecentChatEntry) => (kind === 'group' ? `${name}（群聊）` : name)
  return entries.map((entry) => {
    const name = nameOf(entry)
    const isOnly = entries.filter((other) => nameOf(other) === name).length === 1
    const marks = isOnly ? [] : [chatTimeLabel(entry.at, now), entry.title]
    return { id: entry.id, name: [name, ...marks.filter(Boolean)].join(' · ') }
  })
}
