import { deepClone } from '#src/runtime/basics/clone-rules'
import { localToday } from '#src/runtime/basics/date-rules'
import { clamp, numberOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { newestLogsFirst, type PeriodStatus, periodStatus } from '../period-rules'
import type { PeriodTracker } from '../types'

const MOST_LOGS = 100

type Done = Promise<{ ok: true }>

/** The user's own cycle log: one for the whole app, shown in every role's phone. A missing date is today. */
export interface Periods {
  /** A copy, the newest start first. */
  getPeriodTracker(): PeriodTracker & { status: PeriodStatus }
  /** Sets what is given; the lengths may come as the text of a field. */
  savePeriodTrackerConfig(config: {
    cycleLengthDays?: number | string
    periodLengthDays?: number | string
    shareWithAi?: boolean
  }): Done
  addPeriodLog(date?: string): Promise<{ ok: true; skipped?: true }>
  endPeriodLog(logId: string, date?: string): Done
  deletePeriodLog(logId: string): Done
}

const wholeDays = (value: unknown, usual: number, least: number, most: number): number =>
  clamp(Math.round(numberOf(value) || usual), least, most)

export const createPeriods = (rt: Runtime): Periods => {
  const tracker = () => rt.records.settings().periodTracker
  const dayOf = (date?: string) => textOf(date).slice(0, 10) || localToday(rt.phone.clock.now())

  const pastDay = (date?: string) => {
    const day = dayOf(date)
    if (day > dayOf()) throw new Error('还没到那一天，到时候再记')
    return day
  }

  const save = async (patch: Partial<PeriodTracker>): Done => {
    Object.assign(tracker(), patch)
    await rt.records.persistSettings()
    return { ok: true }
  }

  return {
    getPeriodTracker: () => ({
      ...deepClone({ ...tracker(), logs: newestLogsFirst(tracker().logs) }),
      status: periodStatus(tracker(), dayOf()),
    }),

    savePeriodTrackerConfig: ({ cycleLengthDays, periodLengthDays, shareWithAi }) =>
      save({
        ...(cycleLengthDays !== undefined && { cycleLengthDays: wholeDays(cycleLengthDays, 28, 15, 60) }),
        ...(periodLengthDays !== undefined && { periodLengthDays: wholeDays(periodLengthDays, 5, 1, 15) }),
        ...(shareWithAi !== undefined && { shareWithAi: Boolean(shareWithAi) }),
      }),

    async addPeriodLog(date) {
      const startDate = pastDay(date)
      if (tracker().logs.some((log) => log.startDate === startDate)) return { ok: true, skipped: true }
      const logs = [...tracker().logs, { id: rt.newId(), startDate, endDate: '' }]
      return save({ logs: logs.length > MOST_LOGS ? newestLogsFirst(logs).slice(0, MOST_LOGS).reverse() : logs })
    },

    async endPeriodLog(logId, date) {
      const { logs } = tracker()
      if (!logs.some(({ id }) => id === logId)) throw new Error('这条记录不存在')
      const endDate = pastDay(date)
      return save({ logs: logs.map((log) => (log.id === logId ? { ...log, endDate } : log)) })
    },

    deletePeriodLog: (logId) => save({ logs: tracker().logs.filter(({ id }) => id !== logId) }),
  }
}
