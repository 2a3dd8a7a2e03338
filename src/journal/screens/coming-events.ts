import type { CalendarEvent } from '#src/runtime/types'
import { writeText } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { toLocalDate } from '#src/ui/text/dates'
import { isNativeApp } from '#src/ui/web-view/platform'
import { eventsBetween, localMoment, startText } from '../calendar/day-rules'

const DAYS_AHEAD = 90

const homeLineOf = (events: CalendarEvent[], none: string): string => {
  const next = events.find(({ endAt }) => endAt > Date.now()) ?? events[0]
  if (!next) return none
  const start = new Date(next.startAt)
  return `${start.getMonth() + 1}/${start.getDate()} ${startText(next)} · ${next.title}`
}

/**
 * Also tells the home's calendar cell, which on a phone never reads by itself: the phone would ask for the
 * permission.
 */
export const loadComingEvents = async (
  none = isNativeApp() ? '还没有约定' : '共同日历里还没有约定',
): Promise<CalendarEvent[]> => {
  const [start, end] = [localMoment(toLocalDate()), localMoment(toLocalDate())]
  end.setDate(end.getDate() + DAYS_AHEAD)
  const events = await callLocalApi(eventsBetween(start, end))
  writeText('home-calendar-copy', homeLineOf(events, none))
  return events
}
