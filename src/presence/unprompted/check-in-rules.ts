import { DAY_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { clamp, listOf, shortText } from '#src/runtime/basics/value-rules'
import type { Settings } from '#src/runtime/types'

type CheckInSettings = Settings['checkIn']

export type PossessMode = 'checkin' | 'jealousy'

const defaultCheckInLines = [
  '你去哪了？',
  '这么久不理我，在忙什么呢。',
  '我在等你，回来了跟我说一声。',
  '再不出现，我要吃醋了。',
]

/** One of the lines that this role has written, else of the app's own; `chance` lies between 0 and 1. */
export const pickCheckInLine = ({ lines, linesBy }: CheckInSettings, roleId: string, chance: number): string => {
  // Of lines from before this was noted nobody knows who wrote them.
  const isOwn = !linesBy || linesBy === roleId
  const choice = isOwn && lines?.length ? lines : defaultCheckInLines
  return choice[Math.floor(chance * choice.length)] ?? ''
}

export const idleMinutesOf = ({ idleMinutes }: CheckInSettings): number => clamp(idleMinutes || 120, 1, 1440)

/** Whether the user, last seen then, has stayed away long enough. Who was never seen has not. */
export const isCheckInDue = (checkIn: CheckInSettings, lastSeen: number, now: number): boolean =>
  checkIn.enabled && lastSeen > 0 && Math.round((now - lastSeen) / MINUTE_MS) >= idleMinutesOf(checkIn)

/** The check-in bears the time of its notification, unless that would put it out of order or far into the past. */
export const checkInDeliveryTime = (scheduledAt: number, newestMessageAt: number, now: number): number =>
  scheduledAt > 0 && scheduledAt <= now && now - scheduledAt <= 7 * DAY_MS && scheduledAt >= newestMessageAt
    ? scheduledAt
    : now

const BRIEFS: Record<PossessMode, string> = {
  checkin:
    '用户开启了「查岗」：当 TA 很久没来找你时，系统会以你的名义推送一条手机通知提醒 TA 回来。请完全按你的人设和说话习惯，写 5 条这样的通知短句（比如催促、想念、不满都行）。',
  jealousy:
    '用户开启了「吃醋」：当 TA 长时间玩别的 App 时，你会把那个 App 锁掉并推送一条手机通知。请完全按你的人设和说话习惯，写 5 条吃醋的通知短句。',
}

/** The lines outlast the day, and a change of role: whoever is active says them, and that may be a minor. */
export const POSSESS_LINES_RULE =
  '【通知文案】这些短句会显示在锁屏上，以后也可能由别的角色说出：不要写任何与性有关的内容，也不要有身体上的挑逗。它们会反复用上好几个星期，白天夜里都可能弹出：不要提今天或最近的事，也不要提时间和日子。'

export const possessLinesRequest = (mode: PossessMode): string =>
  `${BRIEFS[mode]}\n要求：每条不超过 20 个字；只输出一个 JSON 字符串数组（形如 ["…","…"]），不要任何其他内容；不要调用工具。`

/** At most five lines of at most 40 characters. */
export const readPossessLines = (reply: string): string[] => {
  const lines = listOf(parseModelJson(reply.match(/\[[\s\S]*\]/)?.[0] ?? ''))
    .map((line) => shortText(line, 40))
    .filter(Boolean)
  if (!lines.length) throw new Error('没有生成出可用的文案')
  return lines.slice(0, 5)
}
