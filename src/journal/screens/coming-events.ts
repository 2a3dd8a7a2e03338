import type { CalendarEvent } from '#src/runtime/types'
import { writeText } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import { toLocalDate } from '#src/ui/text/dates'
import { isAndroid, isNativeApp } from '#src/ui/web-view/platform'
import { eventsBetween, localMoment, startText } from '../calendar/day-rules'

const DAYS_AHEAD = 90
const READ_BEFORE = 'vemo_calendar_read'

const homeLineOf = (events: CalendarEvent[], none: string): string => {
  const next = events.find(({ endAt }) => endAt > Date.now()) ?? events[0]
  if (!next) return none
  const start = new Date(next.startAt)
  return `${start.getMonth() + 1}/${start.getDate()} ${startText(next)} · ${next.title}`
}

/** On a phone the first reading is the user's to begin: the phone asks for the permission. */
export const homeMayReadEvents = (): boolean => !isNativeApp() || localStore.getItem(READ_BEFORE) !== null

/** Also tells the home's calendar cell. */
export const loadComingEvents = async (
  none = isNativeApp() ? '还没有约定' : '共同日历里还没有约定',
): Promise<CalendarEvent[]> => {
  const [start, end] = [localMoment(toLocalDate()), localMoment(toLocalDate())]
  if (isNativeApp()) end.setDate(end.getDate() + DAYS_AHEAD)
  // In the app's own calendar nobody looks in vain for what was just written there, even in a wrong year.
  else end.setFullYear(9999)
  const events = await callLocalApi(eventsBetween(start, end)).catch((error) => {
    // The permission may have been withdrawn, and the home would ask for it again and again.
    localStore.removeItem(READ_BEFORE)
    throw error
  })
  if (isAndroid()) storeIfRoom(READ_BEFORE, '1')
  writeText('home-calendar-copy', homeLineOf(events, none))
  return events
}
