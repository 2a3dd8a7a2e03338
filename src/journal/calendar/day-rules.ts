import { clockText, localToday, MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { CalendarEvent } from '#src/runtime/types'

/** The duration that stands for a whole day. */
export const ALL_DAY = 1440

/** A day of a month "YYYY-MM", also one before its first or after its last. At noon no change of the clocks moves it. */
const dayIn = (month: string, day: number): Date =>
  new Date(Number(month.slice(0, 4)), Number(month.slice(5)) - 1, day, 12)

export const monthAfter = (month: string, step: 1 | -1): string =>
  localToday(dayIn(month, step > 0 ? 32 : 0).getTime()).slice(0, 7)

/** Whole weeks from Monday on. */
export const monthGrid = (month: string): { date: string; current: boolean }[] => {
  const lead = (dayIn(month, 1).getDay() + 6) % 7
  const days = dayIn(monthAfter(month, 1), 0).getDate()
  return Array.from({ length: Math.ceil((lead + days) / 7) * 7 }, (_, at) => {
    const date = localToday(dayIn(month, at - lead + 1).getTime())
    return { date, current: date.startsWith(month) }
  })
}

/** A day and a time of the phone's own zone. Old iPhones read such a text as universal time, so it is taken apart. */
export const localMoment = (date: string, time = '00:00'): Date => {
  const [hours = 0, minutes = 0, seconds = 0] = time.split(':').map(Number)
  const moment = dayIn(date.slice(0, 7), Number(date.slice(8)))
  moment.setHours(hours, minutes, seconds)
  return moment
}

export const eventsBetween = (start: Date, end: Date): `/calendar-events?${string}` =>
  `/calendar-events?startAt=${encodeURIComponent(start.toISOString())}&endAt=${encodeURIComponent(end.toISOString())}`

/** An event that ends at midnight does not reach into the next day. */
export const coversDay = ({ startAt, endAt }: Pick<CalendarEvent, 'startAt' | 'endAt'>, day: string): boolean =>
  localToday(startAt) <= day && localToday(Math.max(startAt, endAt - 1)) >= day

export const startText = ({ allDay, startAt }: CalendarEvent): string => (allDay ? '全天' : clockText(startAt))

/** Its time on one of the days that it covers: after the first day its start would seem to come again. */
export const timeOn = (event: CalendarEvent, day: string): string => {
  if (event.allDay || localToday(event.startAt) === day) return startText(event)
  return localToday(event.endAt) === day ? `到 ${clockText(event.endAt)}` : '全天'
}

/** The times of an appointment as a form gives them. */
export const eventTimes = (date: string, time: string, minutes: number) => {
  const allDay = minutes === ALL_DAY
  const start = localMoment(date, (!allDay && time) || '00:00')
  return { startAt: start.toISOString(), endAt: new Date(start.getTime() + minutes * MINUTE_MS).toISOString(), allDay }
}

export const nextHalfHour = (now: number): number => {
  const moment = new Date(now)
  return moment.setMinutes(Math.ceil((moment.getMinutes() + 1) / 30) * 30, 0, 0)
}
