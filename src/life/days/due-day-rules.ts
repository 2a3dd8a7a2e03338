import { isDateText } from '#src/runtime/basics/date-rules'
import type { WorldSettings, WorldTimeline } from '../types'
import { addDays, datesFrom, localDateInZone, minuteOfDayInZone, minutesOfClock } from '../zone-rules'

export const MOST_TIMELINES = 730
const MOST_DAYS = 14

export interface DueQuestion {
  /** Of one role, or of all: the others are left out. */
  timelines: readonly WorldTimeline[]
  characterId: string
  settings: WorldSettings
  now: number
  /** Today counts before its evening has come. */
  forceToday?: boolean
  maxDays?: number
}

/** The oldest first. Old records may hold days without a date. */
const datesOf = (timelines: readonly WorldTimeline[]): string[] =>
  timelines
    .map(({ localDate }) => localDate)
    .filter(isDateText)
    .sort()

/**
 * The role's days that nobody has made yet, the oldest first: those after its latest one, and those that a forced run
 * has left out before it. None is from before the life began, nor so old that a full archive would drop it at once:
 * it would be due again at every run.
 */
const pendingWorldDays = (question: DueQuestion): string[] => {
  const { timelines, characterId, settings, now, forceToday = false, maxDays = MOST_DAYS } = question
  const { timezone, generationTime, startedAt } = settings
  const today = localDateInZone(now, timezone)
  const isEvening = minuteOfDayInZone(now, timezone) >= minutesOfClock(generationTime)
  const made = datesOf(timelines.filter((timeline) => timeline.characterId === characterId))
  const bounds = [
    made[0],
    startedAt ? localDateInZone(startedAt, timezone) : undefined,
    timelines.length >= MOST_TIMELINES ? datesOf(timelines)[0] : undefined,
  ]
  const first = bounds.filter(isDateText).sort().at(-1) ?? today
  const known = new Set(made)
  return datesFrom(first, forceToday || isEvening ? today : addDays(today, -1))
    .filter((date) => !known.has(date))
    .slice(0, Math.max(1, maxDays))
}

/** All that a run has to look at for one role, the oldest first. */
export const daysToUpdate = (question: DueQuestion): string[] => {
  const { timelines, characterId, settings, now, forceToday = false } = question
  const today = localDateInZone(now, settings.timezone)
  const due = pendingWorldDays(question)
  const isOpen = timelines.some(
    (timeline) => timeline.characterId === characterId && timeline.localDate === today && timeline.status !== 'final',
  )
  return isOpen || forceToday ? [...new Set([...due, today])].sort() : due
}
