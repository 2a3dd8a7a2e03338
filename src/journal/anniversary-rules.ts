import { daysBetween } from '#src/runtime/basics/date-rules'
import type { Anniversary } from '#src/runtime/types'

export interface DatedAnniversary extends Anniversary {
  isToday: boolean
  /** Negative for a day that is over and does not come again. */
  daysUntil: number
  years: number
}

const hasLeapDay = (year: number): boolean => new Date(Date.UTC(year, 1, 29)).getUTCDate() === 29

const inYear = (date: string, year: number): string =>
  date.endsWith('-02-29') && !hasLeapDay(year) ? `${year}-02-28` : `${year}${date.slice(4)}`

const nextTime = ({ date, repeat }: Anniversary, today: string): string => {
  if (!repeat) return date
  const year = Number(today.slice(0, 4))
  const thisYear = inYear(date, year)
  return thisYear < today ? inYear(date, year + 1) : thisYear
}

/** The anniversary as seen from a day, "YYYY-MM-DD". */
export const decorateAnniversary = (anniversary: Anniversary, today: string): DatedAnniversary => {
  const next = nextTime(anniversary, today)
  return {
    ...anniversary,
    isToday: next === today,
    daysUntil: daysBetween(today, next),
    years: Math.max(0, Math.round(daysBetween(anniversary.date, today) / 365.25)),
  }
}
