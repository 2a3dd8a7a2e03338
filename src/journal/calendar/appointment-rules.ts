import { displayTime } from '#src/agent/tools/local-tool-rules'
import { DAY_MS, localToday } from '#src/runtime/basics/date-rules'
import type { CalendarEvent } from '#src/runtime/types'

export const isOver = ({ startAt, endAt, allDay }: CalendarEvent, now: number): boolean =>
  (endAt || startAt) < now && !(allDay && localToday(startAt) === localToday(now))

export const eventLine = (event: CalendarEvent, now: number): string => {
  const { startAt, endAt, allDay, title, location } = event
  const days = [startAt, Math.max(startAt, endAt - 1)].map((at) => new Date(at).toLocaleDateString('zh-CN'))
  const time = allDay ? [...new Set(days)].join(' 到 ') : displayTime(startAt)
  return `- ${[time, title, location].filter(Boolean).join('｜')}${isOver(event, now) ? '（已经过了）' : ''}`
}

/**
 * What a role knows of the shared calendar, the earliest first: what lies ahead, and for one more day what is over,
 * since how it went is told then.
 */
export const eventsKnown = (events: CalendarEvent[], roleId: string, now: number): CalendarEvent[] =>
  events
    .filter((event) => [roleId, '', undefined].includes(event.characterId) && !isOver(event, now - DAY_MS))
    .sort((a, b) => a.startAt - b.startAt)
