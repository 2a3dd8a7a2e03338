import { daysBetween } from '../runtime/basics/date-rules'
import type { PeriodTracker } from './types'

export interface PeriodStatus {
  inPeriod: boolean
  /** 1 on the day it began. */
  cycleDay: number
  /** Negative when it is late. */
  daysUntilNext: number
}

/** Where the user's cycle stands on a day; nothing without a log. */
export const periodStatus = (tracker: PeriodTracker, today: string): PeriodStatus | null => {
  const newest = tracker.logs.reduce<(typeof tracker.logs)[number] | undefined>(
    (latest, log) => (latest && latest.startDate >= log.startDate ? latest : log),
    undefined,
  )
  if (!newest) return null
  const cycle = Math.max(15, tracker.cycleLengthDays || 28)
  const length = Math.max(1, tracker.periodLengthDays || 5)
  const day = daysBetween(newest.startDate, today) + 1
  return {
    inPeriod: !newest.endDate || (day >= 1 && day <= length),
    cycleDay: Math.max(1, day),
    daysUntilNext: cycle - day + 1,
  }
}
