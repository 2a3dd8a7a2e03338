import { DAY_MS, daysBetween } from '#src/runtime/basics/date-rules'
import type { PeriodLog, PeriodTracker } from './types'

export interface PeriodStatus {
  hasData: boolean
  inPeriod: boolean
  /** 1 on the day it began. */
  cycleDay: number
  /** Negative when it is late. */
  daysUntilNext: number | null
  nextPredicted: string
  /** The newest log, while it is open. */
  activeLogId: string
}

export const newestLogsFirst = (logs: PeriodLog[]): PeriodLog[] =>
  [...logs].sort((a, b) => Number(a.startDate < b.startDate) - Number(a.startDate > b.startDate))

/** Where the user's cycle stands on a day. A log whose start is no day, or still to come, says nothing. */
export const periodStatus = (tracker: PeriodTracker, today: string): PeriodStatus => {
  const newest = newestLogsFirst(tracker.logs).find(
    ({ startDate }) => !Number.isNaN(Date.parse(startDate)) && startDate <= today,
  )
  if (!newest) {
    return { hasData: false, inPeriod: false, cycleDay: 0, daysUntilNext: null, nextPredicted: '', activeLogId: '' }
  }
  const cycle = Math.max(15, tracker.cycleLengthDays || 28)
  const length = Math.max(1, tracker.periodLengthDays || 5)
  const day = daysBetween(newest.startDate, today) + 1
  return {
    hasData: true,
    inPeriod: !newest.endDate || (day >= 1 && day <= length),
    cycleDay: Math.max(1, day),
    daysUntilNext: cycle - day + 1,
    nextPredicted: new Date(Date.parse(newest.startDate) + cycle * DAY_MS).toJSON()?.slice(0, 10) ?? '',
    activeLogId: newest.endDate ? '' : newest.id,
  }
}
