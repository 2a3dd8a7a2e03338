import type { Settings } from '#src/runtime/types'

type Sleep = Pick<Settings, 'possessSleep'>

/** What the app lock is told of the sleep window. */
export type AppLockSleepConfig = {
  enabled: boolean
  /** Minutes after midnight. */
  startMin: number
  endMin: number
  napUntil: number
  actorDormant: boolean
}

/** Whatever part cannot be read counts 0: "7" is seven o'clock. */
const lenientMinutes = (clockTime: string): number => {
  const [hours = 0, minutes = 0] = clockTime.split(':').map((part) => Number.parseInt(part, 10) || 0)
  return hours * 60 + minutes
}

/** Anything but "7:30" or "07:30" is midnight. */
const strictMinutes = (clockTime: string): number => (/^\d{1,2}:\d{2}$/.test(clockTime) ? lenientMinutes(clockTime) : 0)

const dailyWindow = ({ possessSleep }: Sleep, minutesOf: (clockTime: string) => number) => ({
  enabled: Boolean(possessSleep.scheduleEnabled),
  startMin: minutesOf(possessSleep.start || '23:00'),
  endMin: minutesOf(possessSleep.end || '08:00'),
})

/** An end before the start wraps past midnight; a start equal to the end is an empty window. */
const isInside = ({ enabled, startMin, endMin }: ReturnType<typeof dailyWindow>, at: number): boolean => {
  const date = new Date(at)
  const minute = date.getHours() * 60 + date.getMinutes()
  return enabled && (startMin <= endMin ? minute >= startMin && minute < endMin : minute >= startMin || minute < endMin)
}

/** The earliest moment from `at` on that lies outside the nap and the daily window. */
export const pastSleepWindow = (settings: Sleep, at: number): number => {
  const afterNap = Math.max(at, Number(settings.possessSleep.napUntil) || 0)
  const window = dailyWindow(settings, lenientMinutes)
  if (!isInside(window, afterNap)) return afterNap
  const end = new Date(afterNap)
  end.setHours(0, window.endMin, 0, 0)
  if (end.getTime() <= afterNap) end.setDate(end.getDate() + 1)
  return end.getTime()
}

/** The user sleeps or naps: no role reaches out. */
export const isPossessAsleep = (settings: Sleep, now: number): boolean => pastSleepWindow(settings, now) > now

/** The same test as the phone's own scheduler makes it; the two differ only in how they read malformed times. */
export const inQuietHours = (settings: Sleep, at: number): boolean =>
  settings.possessSleep.napUntil > at || isInside(dailyWindow(settings, strictMinutes), at)

export const appLockSleepConfig = (settings: Sleep, actorDormant: boolean): AppLockSleepConfig => ({
  ...dailyWindow(settings, lenientMinutes),
  napUntil: Number(settings.possessSleep.napUntil) || 0,
  actorDormant,
})
