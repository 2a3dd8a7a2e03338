import { displayTime, inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { isDateText, weekdayOf } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'
import type { Reminder } from '#src/runtime/types'
import { addEntry } from '../add-entry'
import { AFTER_MIDNIGHT, parseTimeArg } from './calendar'
import { cancelInBrowser, isAhead, notifyReminder } from './reminder-notices'

type NoticeOutcome = { ok: true } | { ok: false; reason: string }

/** A browser's question may stay unanswered for ever; the chat goes on. */
const ANSWER_LIMIT_MS = 30_000

const timeOf = ({ at }: Reminder): string => `${weekdayOf(new Date(at))} ${displayTime(Date.parse(at))}`

const askPermission = async (rt: Runtime): Promise<string> => {
  const { LocalNotifications } = rt.phone.plugins
  const { display } = await LocalNotifications.checkPermissions()
  if (display === 'granted') return display
  const answer = await within(rt.phone.clock, ANSWER_LIMIT_MS, LocalNotifications.requestPermissions())
  return answer === 'late' ? display : answer.display
}

const scheduleReminderNotice = async (rt: Runtime, reminder: Reminder, roleId: string): Promise<NoticeOutcome> => {
  if (!isAhead(rt, reminder)) return { ok: false, reason: '时间已过期' }
  try {
    const display = await askPermission(rt)
    if (display !== 'granted') {
      return { ok: false, reason: `通知权限是 ${display}，去系统设置里允许 vemo 发通知` }
    }
    await notifyReminder(rt, reminder, roleId)
    return { ok: true }
  } catch (error) {
    console.warn('[notification]', error)
    return { ok: false, reason: (error as Error).message }
  }
}

/** What the role has to add, so that nobody waits for a reminder that will not ring. */
const caveatOf = (rt: Runtime, notice: NoticeOutcome): string => {
  if (!notice.ok) return `提醒已经记下，但到时间不会响：${notice.reason}。请如实告诉用户。`
  return rt.phone.platform === 'web' ? '提醒已经记下；在浏览器里，到时间这个页面要开着才会响。请告诉用户。' : ''
}

export const createReminderTools = (rt: Runtime): LocalTool[] => [
  {
    name: 'reminder_create',
    title: '创建提醒',
    description: `创建一条本地提醒，到时间发出一条普通通知：只响一次，不会每天重复，也叫不醒睡着的人。你拨不出电话，现在不行，定时也不行：TA 想通话，就点聊天顶栏的电话打给你；想被电话叫起床，要 TA 自己在「详细设置 → 陪伴与占有欲」里打开「起床来电」，它每天到点响${rt.phone.platform === 'web' ? '（这一页要开着）' : ''}。提醒建好就不能改，也不能取消：改时间是另建一条，旧的到时还会响。TA 要的做不到，就如实说清楚。时间写成带时区的 ISO 8601。`,
    inputSchema: inputSchema(
      {
        title: { type: 'string', description: '提醒什么' },
        at: {
          type: 'string',
          description: `提醒时间，带时区的 ISO 8601；拿不准今天的日期或时区，先用 get_local_time 查；${AFTER_MIDNIGHT}`,
        },
      },
      ['title', 'at'],
    ),
    needs: ['title'],
    // People ask for it in more words than any list knows. Not 'always': a small model would lose these first.
    inTurn: () => true,
    async run(input, { roleId }) {
      // Nobody wants to be reminded of a day at its midnight.
      const time = isDateText(input.at) ? `${input.at} 08:00` : input.at
      const at = new Date(parseTimeArg(time, null, '提醒时间')).toISOString()
      const title = cutText(textOf(input.title), 200)
      // A reply that is made anew makes its reminder again.
      const known = rt.records
        .db()
        .reminders.find((one) => one.madeBy === roleId && one.title === title && one.at === at)
      const reminder = known ?? { id: rt.newId(), madeBy: roleId, title, at, createdAt: rt.phone.clock.now() }
      await (known ? cancelInBrowser(rt, [known]) : addEntry(rt, 'reminders', reminder))
      const notice = await scheduleReminderNotice(rt, reminder, roleId)
      const message = caveatOf(rt, notice)
      return { ok: true, time: timeOf(reminder), reminder, notice, ...(message && { message }) }
    },
  },
  {
    name: 'reminders_list',
    title: '查看提醒',
    description: '查看设备上还没到时间的提醒。',
    inputSchema: NO_INPUT,
    inTurn: () => true,
    run: async () =>
      rt.records
        .db()
        .reminders.filter((reminder) => Date.parse(reminder.at) >= rt.phone.clock.now())
        .sort((one, other) => Date.parse(one.at) - Date.parse(other.at))
        .map((reminder) => ({ time: timeOf(reminder), ...reminder })),
  },
]
