import { DAY_MS, isDateText, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'

/** Making a formatter is slow and depends on nothing but the zone's name, so each is kept; none for an unknown zone. */
const formatters = new Map<string, Intl.DateTimeFormat | undefined>()

const formatterOf = (zone: string): Intl.DateTimeFormat | undefined => {
  if (!formatters.has(zone)) {
    let formatter: Intl.DateTimeFormat | undefined
    try {
      formatter = new Intl.DateTimeFormat('en-US', {
        timeZone: zone,
        hour12: false,
        year: 'numeric',
        month: 'numeric',
        day: 'numeric',
        hour: 'numeric',
        minute: 'numeric',
        second: 'numeric',
      })
    } catch {}
    formatters.set(zone, formatter)
  }
  return formatters.get(zone)
}

/** The zone when the phone knows it, else the fallback, else UTC. */
export const validTimeZone = (zone: string, fallback: string): string =>
  [zone.trim(), fallback].find(formatterOf) ?? 'UTC'

export interface ZonedDateParts {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
}

export const zonedDateParts = (at: number, zone: string): ZonedDateParts => {
  const parts = { year: 0, month: 0, day: 0, hour: 0, minute: 0, second: 0 }
  for (const { type, value } of formatterOf(zone)!.formatToParts(at)) {
    if (type in parts) parts[type as keyof ZonedDateParts] = Number(value)
  }
  // Some web views write midnight as 24.
  return { ...parts, hour: parts.hour % 24 }
}

/** What the clocks of the zone show, as if they showed UTC. */
const wallTime = (at: number, zone: string): number => {
  const { year, month, day, hour, minute, second } = zonedDateParts(at, zone)
  return Date.UTC(year, month - 1, day, hour, minute, second)
}

const dateOfUtc = (at: number): string => new Date(at).toISOString().slice(0, 10)

const startInUtc = (date: string): number => {
  if (!isDateText(date)) throw new Error('世界日程日期无效')
  return Date.parse(date)
}

export const addDays = (date: string, days: number): string => dateOfUtc(startInUtc(date) + days * DAY_MS)

export const isWeekend = (date: string): boolean => [0, 6].includes(new Date(startInUtc(date)).getUTCDay())

/** From the first date to the last one, both included. */
export const datesFrom = (first: string, last: string): string[] => {
  const dates: string[] = []
  const end = startInUtc(last)
  for (let at = startInUtc(first); at <= end; at += DAY_MS) dates.push(dateOfUtc(at))
  return dates
}

/** "YYYY-MM-DD" in that zone. */
export const localDateInZone = (at: number, zone: string): string => dateOfUtc(wallTime(at, zone))

/** With the seconds as a fraction. */
export const minuteOfDayInZone = (at: number, zone: string): number => {
  const { hour, minute, second } = zonedDateParts(at, zone)
  return hour * 60 + minute + second / 60
}

/** "HH:MM" as minutes of the day. */
export const minutesOfClock = (clock: string): number => {
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  return hours * 60 + minutes
}

/**
 * When the zone's clocks show that minute of that date; 1440 is the next midnight. A time that is skipped when the
 * clocks go forward becomes the first moment after the gap.
 */
export const zonedInstant = (date: string, minuteOfDay: number, zone: string): number => {
  const minute = clamp(Math.round(numberOf(minuteOfDay)), 0, 1440)
  const wall = startInUtc(date) + minute * MINUTE_MS
  let guess = wall
  for (let tries = 0; tries < 4; tries += 1) {
    const next = wall - (wallTime(guess, zone) - guess)
    if (next === guess) break
    guess = next
  }
  if (wallTime(guess, zone) === wall) return guess
  const endOfDate = startInUtc(dateOfUtc(wall)) + DAY_MS
  for (let at = guess - 180 * MINUTE_MS; at <= guess + 240 * MINUTE_MS; at += MINUTE_MS) {
    const shown = wallTime(at, zone)
    if (shown >= wall && shown < endOfDate) return at
  }
  return guess
}

const bounds = new Map<string, { start: number; end: number }>()

/** From the date's first moment to that of the next date. Every message and every entry of a day is held against it. */
export const boundsOfDate = (date: string, zone: string): { start: number; end: number } => {
  const key = `${zone} ${date}`
  let found = bounds.get(key)
  if (!found) {
    found = { start: zonedInstant(date, 0, zone), end: zonedInstant(date, 1440, zone) }
    bounds.set(key, found)
  }
  return found
}
