import { BY_OTHERS, displaySpan, displayTime, inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { localToday, weekdayOf } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { CalendarEvent } from '#src/runtime/types'
import { AFTER_MIDNIGHT, listCalendarEvents, saveCalendarEvent } from './calendar'

const time = (description: string) => ({ type: 'string', description: `${description}，带时区的 ISO 8601` })

/** A whole day ends at the next midnight. */
const timeOf = (event: CalendarEvent): string => {
  const weekday = weekdayOf(new Date(event.startAt))
  if (!event.allDay) return `${weekday} ${displaySpan(event)}`
  const days = [event.startAt, Math.max(event.startAt, event.endAt - 1)].map(localToday)
  return `${weekday} ${[...new Set(days)].join(' 到 ')} 全天`
}

export const createCalendarTools = (rt: Runtime): LocalTool[] => {
  const calendar = rt.phone.platform === 'android' ? ' Android 系统日历' : '日历'
  const onPhone = rt.phone.platform !== 'web'
  const old = `旧的要 TA 自己在${onPhone ? '手机' : '共同'}日历里删`
  const silent = onPhone ? '' : '日程到时不会响：TA 想要提醒，就再用 reminder_create 建一条。'
  return [
    {
      name: 'calendar_event_create',
      title: '创建系统日程',
      description: `把约好的日子真正写进用户的${calendar}。必须先让用户看到并确认，才能调用。写好的你改不了，也删不掉：改时间是另写一条，${old}，要告诉用户。${silent}`,
      inputSchema: inputSchema(
        {
          title: { type: 'string', description: '日程的名字' },
          startAt: time(`开始时间（${AFTER_MIDNIGHT}）`),
          endAt: {
            type: 'string',
            description:
              '结束时间，带时区的 ISO 8601，不填就是开始后一小时；全天的日程填最后一天，只写日期，例如 2026-03-05',
          },
          allDay: { type: 'boolean', description: '是否全天' },
          description: { type: 'string', description: '补充说明' },
          location: { type: 'string', description: '地点' },
          ...(onPhone && {
            reminderMinutes: { type: 'integer', minimum: 0, maximum: 10080, description: '提前几分钟提醒，默认 15' },
          }),
        },
        ['title', 'startAt'],
      ),
      inTurn: () => true,
      // A reply that is made anew would make it a second time.
      async run(input, { roleId }) {
        const saved = await saveCalendarEvent(rt, input, roleId, { once: true })
        const now = rt.phone.clock.now()
        const past =
          saved.event.endAt < now &&
          `这个时间已经过去了：现在是 ${displayTime(now)}。年份写错了就重新写一次，并如实告诉用户`
        // In front: a reply that is made anew reads only the beginning.
        return { time: timeOf(saved.event), ...(past && { message: past }), ...saved }
      },
    },
    {
      name: 'calendar_events_list',
      title: '查看系统日程',
      description: `读取用户的${calendar}里一段时间的日程。日历里可能有隐私，默认每次都会先问过用户。`,
      inputSchema: inputSchema({
        startAt: time('从什么时候查起，不填就是一天前'),
        endAt: time('查到什么时候，不填就是 90 天后'),
      }),
      inTurn: () => true,
      // Invitations of strangers lie in the phone's own calendar too.
      async run(input, { roleId }) {
        const listed = await listCalendarEvents(rt, input, roleId)
        const events = listed.map((event) => ({ time: timeOf(event), ...event }))
        return { events, ...(events.some(({ source }) => source === 'system') && BY_OTHERS) }
      },
    },
  ]
}
