export const MINUTE_MS = 60_000
export const HOUR_MS = 3_600_000
export const DAY_MS = 86_400_000

export const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** "09:05", in the phone's own time zone. */
export const clockText = (at: number): string => {
  const date = new Date(at)
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** The day of a moment as "YYYY-MM-DD", in the phone's own time zone. */
export const localToday = (now: number): string => {
  const date = new Date(now)
  return `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/** "+08:00", the phone's own time zone at that moment. */
export const zoneText = (at: number): string => {
  const minutes = -new Date(at).getTimezoneOffset()
  const [hour, minute] = [Math.trunc(Math.abs(minutes) / 60), Math.abs(minutes) % 60]
  return `${minutes < 0 ? '-' : '+'}${twoDigits(hour)}:${twoDigits(minute)}`
}

/** "03/02 09:05", in the phone's own time zone. */
export const shortDateTime = (at: number): string => `${localToday(at).slice(5).replace('-', '/')} ${clockText(at)}`

/** Whole days from one "YYYY-MM-DD" to another. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((Date.parse(to) - Date.parse(from)) / DAY_MS)

/** Whether a value is a day of the calendar as "YYYY-MM-DD". Some engines take February 31 for March 3. */
export const isDateText = (value: unknown): value is string => {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false
  const time = Date.parse(value)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(value)
}

/** "3月3日" */
export const monthDayOf = (date: Date): string => `${date.getMonth() + 1}月${date.getDate()}日`

/** From Sunday on. */
export const WEEKDAYS = '日一二三四五六'

/** "星期三" */
export const weekdayOf = (date: Date): string => `星期${WEEKDAYS[date.getDay()]}`
