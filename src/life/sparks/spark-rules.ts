/*
 * Works out from the stored world state how the daily chats with one role stand, and words the
 * result for the role's prompt. It only reads: the streak numbers come as they were last counted,
 * while today's date and whether today is lit are worked out at each call. Days are calendar days
 * in the time zone of the world settings.
 */
import { daysBetween } from '#src/runtime/basics/date-rules'
import type { RelationshipStreak, WorldSettings, WorldState } from '../types'
import { localDateInZone } from '../zone-rules'

/** How things stand with the daily chats between the user and one role. */
export interface ChatSparkStatus
  extends Pick<RelationshipStreak, 'currentStreak' | 'longestStreak' | 'lastLitDate' | 'timezone'> {
  enabled: boolean
  today: string
  todayLit: boolean
  /** There were days in a row, and then one without a chat. */
  streakBroken: boolean
  /** At least 1 while the streak is broken, else 0. */
  daysSinceLastLit: number
}

export const activityId = (characterId: string, localDate: string): string =>
  `relationship-activity:${characterId}:${localDate}`

export const chatSparkStatus = (
  { relationshipStreaks, relationshipDailyActivities }: WorldState,
  characterId: string,
  { enabled, chatSparkEnabled, timezone }: WorldSettings,
  now: number,
): ChatSparkStatus => {
  const today = localDateInZone(now, timezone)
  const { currentStreak = 0, longestStreak = 0, lastLitDate = '' } = relationshipStreaks[characterId] ?? {}
  const todaysId = activityId(characterId, today)
  // A role without a streak record has no last lit date and so is not broken, merely not begun.
  // After a break, a last chat three days ago gives 3 days, and one dated today still gives 1.
  const streakBroken = currentStreak === 0 && lastLitDate !== ''
  return {
    enabled: enabled && chatSparkEnabled,
    timezone,
    today,
    todayLit: relationshipDailyActivities.some(({ id, status }) => id === todaysId && status === 'lit'),
    currentStreak,
    longestStreak,
    lastLitDate,
    streakBroken,
    daysSinceLastLit: streakBroken ? Math.max(1, daysBetween(lastLitDate, today)) : 0,
  }
}

/** For the role's prompt. */
export const chatSparkText = (status: ChatSparkStatus): string => {
  const { streakBroken, daysSinceLastLit: days, lastLitDate, todayLit, currentStreak, longestStreak } = status
  if (streakBroken) {
    return `【每日聊天火花·已断】你们的“每日聊天火花”已经断了 ${days} 天（上次一起点亮是 ${lastLitDate}）。这是真实发生的事，不是系统惩罚：你确实会注意到连续${days}天没有和对方说过一句话。你可以自然地提起、表达想念或在意，关系近时可以带一点质问和不满，语气符合你的性格；不要虚构这几天发生的事，也不要每条消息都提。`
  }
  // This also covers a role with no streak yet, which then reads as 0 days in a row.
  return `【每日聊天火花】今天${todayLit ? '已经点亮' : '还没有点亮'}，你们已经连续 ${currentStreak} 天保持每天真实聊天（最长纪录 ${longestStreak} 天）。这是你们的真实记录，不是任务指标；不需要刻意提起，更不要施压。`
}
