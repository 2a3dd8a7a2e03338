import { DAY_MS, HOUR_MS, isDateText, localToday } from '#src/runtime/basics/date-rules'
import { clamp, numberOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { CalendarEvent } from '#src/runtime/types'
import { addEntry } from '../add-entry'
import { localMoment } from './day-rules'

type Input = Record<string, unknown>

export interface SavedEvent {
  ok: true
  verified: true
  event: CalendarEvent
  source: CalendarEvent['source']
  confirmation: string
}

/** Who is still awake lives in the day before, and models count from the date. */
export const AFTER_MIDNIGHT = '过了零点还没睡的人说“明天”，多半是指天亮后的今天，拿不准就问'

const MOST_EVENTS = 300

/** A day, or a time of it, without a zone: it is meant where the phone is. */
const LOCAL_TIME = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d)?))?$/

const timeIn = (text: string): number => {
  const [, day, time] = text.match(LOCAL_TIME) ?? []
  if (!day) return Date.parse(text)
  return isDateText(day) ? localMoment(day, time).getTime() : Number.NaN
}

/** Milliseconds out of a date text or milliseconds. Without a fallback a time has to be given. */
export const parseTimeArg = (value: unknown, fallback: number | null, label: string): number => {
  if (fallback !== null && (value ?? '') === '') return fallback
  const time = typeof value === 'number' ? new Date(value).getTime() : timeIn(textOf(value).trim())
  if (Number.isNaN(time)) throw new Error(`${label}格式无效`)
  return time
}

const normalizeCalendarEvent = (rt: Runtime, record: Input, source: CalendarEvent['source']): CalendarEvent => ({
  id: textOf(record.id) || rt.newId(),
  characterId: textOf(record.characterId),
  title: shortText(record.title, 120) || '未命名日程',
  description: shortText(record.description, 2000),
  location: shortText(record.location, 200),
  startAt: numberOf(record.startAt),
  endAt: numberOf(record.endAt),
  allDay: Boolean(record.allDay),
  calendarName: textOf(record.calendarName) || (source === 'system' ? '系统日历' : 'Vemo 共同日历'),
  source,
  createdAt: numberOf(record.createdAt),
})

/** Writes into the phone's own calendar; it counts only when that has read the event back. */
const writeToSystem = async (rt: Runtime, event: CalendarEvent, reminderMinutes: number): Promise<CalendarEvent> => {
  const { id, verified, calendarName } = await rt.phone.plugins.VemoCalendar.createEvent({ ...event, reminderMinutes })
  if (!id || verified !== true) {
    throw new Error('系统日历没有返回可验证的写入结果，因此没有把这次操作标记为成功')
  }
  return { ...event, id: `system_${id}`, source: 'system', calendarName: calendarName || '系统日历' }
}

const hoursOf = (input: Input) => {
  const startAt = parseTimeArg(input.startAt, null, '开始时间')
  return { startAt, endAt: parseTimeArg(input.endAt, startAt + HOUR_MS, '结束时间') }
}

const midnightAfter = (at: number): number => {
  const day = localMoment(localToday(at))
  return day.setDate(day.getDate() + 1)
}

/** From midnight to midnight, at least one day. An end without a time is the last day. */
const wholeDays = (input: Input) => {
  const startAt = localMoment(localToday(parseTimeArg(input.startAt, null, '开始时间'))).getTime()
  const given = parseTimeArg(input.endAt, startAt, '结束时间')
  if (given < startAt) return { startAt, endAt: given }
  const lastMoment = isDateText(textOf(input.endAt).trim()) ? given : given - 1
  return { startAt, endAt: midnightAfter(Math.max(startAt, lastMoment)) }
}

/** The same appointment of the role, as long as it stands; the phone's calendar may have lost it. */
const findStanding = async (
  rt: Runtime,
  { characterId, title, startAt, endAt }: CalendarEvent,
): Promise<CalendarEvent | undefined> => {
  const same = rt.records
    .db()
    .calendarEvents.filter((event) => event.characterId === characterId && event.title === title)
    .filter((event) => event.startAt === startAt && event.endAt === endAt)
  if (!same.length || !rt.phone.hasPlugin('VemoCalendar')) return same[0]
  const { events = [] } = await rt.phone.plugins.VemoCalendar.listEvents({ startAt, endAt })
  return same.find(({ id }) => events.some((event) => id === `system_${event.id}`))
}

/** Saves an appointment made by or with the role. With `once` it is made only if it does not stand yet. */
export const saveCalendarEvent = async (
  rt: Runtime,
  input: Input,
  roleId: string,
  { once = false } = {},
): Promise<SavedEvent> => {
  const title = shortText(input.title, 120)
  if (!title) throw new Error('先写下约定的名字')
  // "三号到五号" is whole days, whether or not a model says so.
  const allDay = Boolean(input.allDay) || [input.startAt, input.endAt || input.startAt].every(isDateText)
  const { startAt, endAt } = allDay ? wholeDays(input) : hoursOf(input)
  if (endAt <= startAt) throw new Error('结束时间要晚于开始时间')
  const reminderMinutes = clamp(numberOf(input.reminderMinutes, 15), 0, 7 * 24 * 60)

  const { description, location } = input
  const planned = normalizeCalendarEvent(
    rt,
    { title, description, location, startAt, endAt, allDay, characterId: roleId },
    'local',
  )
  const onPhone = rt.phone.hasPlugin('VemoCalendar')
  const phoneConfirms =
    rt.phone.platform === 'android' ? '已由 Android 系统日历回查确认写入' : '已由系统日历回查确认写入'
  const confirmation = onPhone ? phoneConfirms : '已写入 Vemo 本地日历（当前版本未连接系统日历）'
  const saved = (event: CalendarEvent): SavedEvent => ({
    ok: true,
    verified: true,
    event,
    source: event.source,
    confirmation,
  })
  const standing = once && (await findStanding(rt, planned))
  if (standing) return saved(standing)

  const written = onPhone ? await writeToSystem(rt, planned, reminderMinutes) : planned
  const event = { ...written, createdAt: rt.phone.clock.now() }
  const db = rt.records.db()
  db.calendarEvents = db.calendarEvents.slice(1 - MOST_EVENTS)
  if (onPhone) {
    // It stands in the phone's calendar by now. Told as failed, it would be written there a second time.
    db.calendarEvents.push(event)
    await logFailure('[calendar]', rt.records.persistDb)
  } else await addEntry(rt, 'calendarEvents', event)
  rt.phone.events.emit('vemo-calendar-changed')
  return saved(event)
}

/** Phones keep a whole day from midnight to midnight of universal time, wherever they are; here it is the day itself. */
const ownMidnight = (at: number): number =>
  at % DAY_MS ? at : localMoment(new Date(at).toISOString().slice(0, 10)).getTime()

/** The appointments of a time, from the phone's own calendar where there is one. With a role, of the local ones only its own. */
export const listCalendarEvents = async (rt: Runtime, input: Input, roleId?: string): Promise<CalendarEvent[]> => {
  const now = rt.phone.clock.now()
  const startAt = parseTimeArg(input.startAt, now - DAY_MS, '查询开始时间')
  const endAt = parseTimeArg(input.endAt, now + 90 * DAY_MS, '查询结束时间')
  if (endAt <= startAt) throw new Error('查询结束时间要晚于开始时间')
  if (rt.phone.hasPlugin('VemoCalendar')) {
    const { events = [] } = await rt.phone.plugins.VemoCalendar.listEvents({ startAt, endAt })
    return events.map((listed) => {
      const event = normalizeCalendarEvent(rt, { ...listed }, 'system')
      return event.allDay ? { ...event, startAt: ownMidnight(event.startAt), endAt: ownMidnight(event.endAt) } : event
    })
  }
  return rt.records
    .db()
    .calendarEvents.filter((event) => !roleId || !event.characterId || event.characterId === roleId)
    .filter((event) => event.endAt >= startAt && event.startAt <= endAt)
    .sort((one, other) => one.startAt - other.startAt)
    .map((event) => normalizeCalendarEvent(rt, { ...event }, 'local'))
}
