import { monthDayOf, twoDigits, WEEKDAYS, weekdayOf } from '#src/runtime/basics/date-rules'

const partOfDay = (hour: number): string =>
  hour < 6 ? '凌晨' : hour < 12 ? '上午' : hour < 14 ? '中午' : hour < 19 ? '下午' : '晚上'

const clockOf = (date: Date): string => `${date.getHours() % 12 || 12}:${twoDigits(date.getMinutes())}`

const monthDay = (date: Date, now: Date): string =>
  `${date.getFullYear() === now.getFullYear() ? '' : `${date.getFullYear()}年`}${monthDayOf(date)}`

/** Local midnights between the two; summer time makes some days an hour shorter. */
const daysBefore = (date: Date, now: Date): number => {
  const midnight = (day: Date) => new Date(day.getFullYear(), day.getMonth(), day.getDate()).getTime()
  return Math.round((midnight(now) - midnight(date)) / 86_400_000)
}

/** "晚上 9:05", "昨天 晚上 9:05", "10月8日 晚上 9:05". */
export const wxTimeLabel = (at: number | undefined, now: number): string => {
  if (!at) return ''
  const [date, today] = [new Date(at), new Date(now)]
  const time = `${partOfDay(date.getHours())} ${clockOf(date)}`
  const days = daysBefore(date, today)
  if (!days) return time
  return `${days === 1 ? '昨天' : monthDay(date, today)} ${time}`
}

/** "今天 晚上9:05", "星期三 上午8:00", "10月8日 晚上9:05". */
export const imsgTimeLabel = (at: number, now: number): string => {
  const [date, today] = [new Date(at), new Date(now)]
  const hour = date.getHours()
  const part = hour < 6 ? '凌晨' : hour < 12 ? '上午' : hour < 18 ? '下午' : '晚上'
  const days = daysBefore(date, today)
  const day = days === 0 ? '今天' : days === 1 ? '昨天' : days > 1 && days < 7 ? weekdayOf(date) : monthDay(date, today)
  return `${day} ${part}${clockOf(date)}`
}

/** "今天", "昨天", "10月8日 周四". */
export const dayLabel = (at: number, now: number): string => {
  const [date, today] = [new Date(at), new Date(now)]
  const days = daysBefore(date, today)
  if (days === 0) return '今天'
  return days === 1 ? '昨天' : `${monthDay(date, today)} 周${WEEKDAYS[date.getDay()]}`
}

export const sameDay = (one: number, other: number): boolean => daysBefore(new Date(one), new Date(other)) === 0
