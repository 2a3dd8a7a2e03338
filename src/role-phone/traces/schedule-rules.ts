import type { ChatMessage } from '#src/agent/types'
import { DAY_MS, localToday, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { messageOf, recordOf } from '#src/runtime/basics/value-rules'
import type { DailySlot, HeartTraceState, TraceLine } from '../types'
import { normalizeHeartTraceSettings } from './heart-trace-rules'

export const CONTEXT_LINES = 20

export interface DailyWindow extends DailySlot {
  catchUp: boolean
  reason: string
}

/** The key of an emotion is the time of the message that it is about. */
export type HeartTraceTrigger =
  ({ kind: 'daily' } & DailyWindow) | { kind: 'proactive' | 'idle'; key: number; reason: string }

interface Situation {
  state: HeartTraceState
  /** Of the role's chats with the user. */
  messages: readonly (TraceLine & Pick<ChatMessage, 'event' | 'proactive'>)[]
  now: number
  /** When the user last said something to the role's face. */
  heardAt?: number
}

const isOfUser = ({ role }: TraceLine): boolean => role === 'user'

/** The first of equals. */
const newest = (lines: readonly TraceLine[]): TraceLine | undefined =>
  lines.reduce<TraceLine | undefined>(
    (best, line) => (best && best.createdAt >= line.createdAt ? best : line),
    undefined,
  )

/** The slot that came last: today's, else yesterday's. */
const latestSlot = (time: string, now: number): Omit<DailySlot, 'messages'> => {
  const today = new Date(now)
  const at = (days: number, hour = 0, minute = 0) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, hour, minute).getTime()
  const [hour, minute] = time.split(':').map(Number)
  const days = now >= at(0, hour, minute) ? 0 : -1
  return { key: localToday(at(days, 12)), scheduledAt: at(days, hour, minute), endAt: at(days + 1) }
}

/** The last lines, each once, and at least one of them the user's. */
const dailyContext = (lines: TraceLine[]): TraceLine[] => {
  const sorted = [...lines].sort((a, b) => a.createdAt - b.createdAt)
  const context: TraceLine[] = []
  for (let at = sorted.length - 1; at >= 0 && context.length < CONTEXT_LINES; at--) {
    const line = sorted[at]!
    const first = sorted.findIndex(
      ({ role, content, createdAt }) => createdAt === line.createdAt && role === line.role && content === line.content,
    )
    if (first === at) context.unshift(line)
  }
  return context.some(isOfUser) ? context : [...sorted.filter(isOfUser).slice(-1), ...context.slice(1)]
}

/** The day that is owed its memo. One that was begun is finished first, from the lines that it had then. */
export const dailyTraceWindow = ({ time, now, state, messages }: Situation & { time: string }): DailyWindow | null => {
  const { pendingDaily, dailyDay = '', startedAt = 0 } = state
  const begun = pendingDaily?.endAt && pendingDaily.key > dailyDay ? pendingDaily : undefined
  const { key, scheduledAt, endAt } = begun ?? latestSlot(time, now)
  if (key <= dailyDay || startedAt >= endAt) return null

  const lines = (begun?.messages ?? messages.filter(({ event }) => !event)).filter(
    ({ role, createdAt }) =>
      (role === 'user' || role === 'assistant') && createdAt > 0 && createdAt < endAt && createdAt <= now,
  )
  if (!lines.some(isOfUser)) return null
  const catchUp = now >= endAt
  const reason = `每日一记，归属日期 ${key}${catchUp ? '（补记）' : ''}：根据截至这一天的对话记录写下留在心里的片段。不得把之后的事情写进来；旧对话不能冒充当天发生的事情`
  return { key, scheduledAt, endAt, messages: dailyContext(lines), catchUp, reason }
}

export const chooseTraceTrigger = (situation: Situation & { options: unknown }): HeartTraceTrigger | null => {
  const { options, state, messages, now, heardAt = 0 } = situation
  const { daily, time, emotion, idleMinutes, cooldownMinutes } = normalizeHeartTraceSettings(options)
  const { retryAfter = 0, emotionAt = 0, proactiveAt = 0, startedAt = 0, idleUserAt } = state
  if (retryAfter > now) return null
  const lastOfUser = newest(messages.filter((line) => isOfUser(line) && !line.event))
  if (!lastOfUser) return null

  const window = daily && dailyTraceWindow({ ...situation, time })
  if (window) return { kind: 'daily', ...window }
  if (!emotion || now - emotionAt < cooldownMinutes * MINUTE_MS) return null

  const since = Math.max(now - DAY_MS, proactiveAt, startedAt)
  const unprompted = newest(messages.filter((line) => line.proactive && !isOfUser(line) && line.createdAt > since))
  if (unprompted) {
    return {
      kind: 'proactive',
      key: unprompted.createdAt,
      reason: '你刚刚给对方发了一条主动消息，记下没有说出口的心情',
    }
  }

  const silent = Math.floor((now - Math.max(lastOfUser.createdAt, heardAt)) / MINUTE_MS)
  if (silent < idleMinutes || idleUserAt === lastOfUser.createdAt) return null
  const reason = `对方已有${silent}分钟没有再给你发消息。你可能感到被冷落，但不知道对方实际在做什么，记录你的感受，不把猜测写成事实`
  return { kind: 'idle', key: lastOfUser.createdAt, reason }
}

export const advanceHeartTraceState = (
  state: HeartTraceState,
  trigger: HeartTraceTrigger,
  now: number,
): HeartTraceState => ({
  ...state,
  retryAfter: 0,
  emotionAt: now,
  ...(trigger.kind === 'daily' && { dailyDay: trigger.key, pendingDaily: null, lastError: null }),
  ...(trigger.kind === 'idle' && { idleUserAt: trigger.key }),
  ...(trigger.kind === 'proactive' && { proactiveAt: trigger.key }),
})

const errorCode = (error: unknown): string => {
  const message = messageOf(error)
  const { name, code } = recordOf(error)
  const status = /^model HTTP (\d{3})$/.exec(message)?.[1]
  if (status) return `model_http_${status}`
  if (code === 'model_timeout' || name === 'TimeoutError' || name === 'AbortError') return 'model_timeout'
  if (error instanceof SyntaxError) return 'model_invalid_json'
  if (message.includes('truncated')) return 'model_truncated'
  if (/invalid trace|empty result|格式未完成|心痕内容不能为空/.test(message)) return 'model_invalid_output'
  return message.includes('心痕已满') ? 'memo_limit' : 'generation_or_save_failed'
}

/** Only a code is kept: a service's own words may quote the chat or the key. */
export const heartTraceError = (error: unknown, now: number) => ({ code: errorCode(error), at: now })
