import type { WorldSettings, WorldTimeline } from '../types'
import { addDays, datesFrom, localDateInZone, minuteOfDayInZone, minutesOfClock } from '../zone-rules'

export const MOST_TIMELINES = 730
const MOST_DAYS = 14

export interface DueQuestion {
  /** Of one role, or of all: the others are left out. Sorted by date. */
  timelines: readonly WorldTimeline[]
  characterId: string
  settings: WorldSettings
  now: number
  /** Today counts before its evening has come. */
  forceToday?: boolean
  maxDays?: number
}

const later = (...dates: string[]): string => dates.sort().at(-1)!

const datesOf = ({ timelines, characterId }: DueQuestion): string[] =>
  timelines.filter((timeline) => timeline.characterId === characterId).map(({ localDate }) => localDate)

/**
 * No day before this one is made: the life began then, or a full archive would drop it at once, and it would be due
 * again at every run. Empty when there is no such day.
 */
const earliestDate = ({ timelines, settings: { startedAt, timezone } }: DueQuestion): string =>
  later(
    startedAt ? localDateInZone(startedAt, timezone) : '',
    timelines.length >= MOST_TIMELINES ? timelines[0]!.localDate : '',
  )

/** The days after the role's latest one, the oldest first. */
export const pendingWorldDays = (question: DueQuestion): string[] => {
  const { settings, now, forceToday = false, maxDays = MOST_DAYS } = question
  const { timezone, generationTime } = settings
  const today = localDateInZone(now, timezone)
  const isEvening = minuteOfDayInZone(now, timezone) >= minutesOfClock(generationTime)
  const latest = datesOf(question).at(-1)
  const first = later(earliestDate(question), latest ? addDays(latest, 1) : '') || today
  return datesFrom(first, forceToday || isEvening ? today : addDays(today, -1), Math.max(1, maxDays))
}

/** Days that a forced run has left out between others. */
const missedDays = (question: DueQuestion): string[] => {
  const dates = datesOf(question)
  if (dates.length < 2) return []
  const made = new Set(dates)
  return datesFrom(later(dates[0]!, earliestDate(question)), dates.at(-1)!).filter((date) => !made.has(date))
}

/** All that a run has to look at for one role, the oldest first. */
export const daysToUpdate = (question: DueQuestion): string[] => {
  const { timelines, characterId, settings, now, forceToday = false } = question
  const today = localDateInZone(now, settings.timezone)
  const due = [...missedDays(question), ...pendingWorldDays(question)].slice(0, MOST_DAYS)
  const isOpen = timelines.some(
    (timeline) => timeline.characterId === characterId && timeline.localDate === today && timeline.status !== 'final',
  )
  return isOpen || forceToday ? [...new Set([...due, today])].sort() : due
}
