import { localToday, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { CHECK_IN_NOTICE_ID, noticeTitle } from '../notices/notice-rules'
import { pastSleepWindow } from '../sleep-rules'
import {
  checkInDeliveryTime,
  idleMinutesOf,
  POSSESS_LINES_RULE,
  type PossessMode,
  pickCheckInLine,
  possessLinesRequest,
  readPossessLines,
} from './check-in-rules'
import { CHECK_IN_OCCASION } from './occasion-rules'
import { mayReachUser } from './proactive-rules'

export type CheckInDelivery =
  { conversationId: string; reply: string; deliveredAt: number } | { skipped: true; reason: 'dormant' | 'blocked' }

/** A user who stays away is called back by a notification, and finds its line in the chat on returning. */
export interface CheckIn {
  /** Replaces the one notification by one that counts from now; in the phone apps. Never fails. */
  rescheduleCheckIn(): Promise<void>
  /** Puts the notification's line into the chat of the role that it named; without one, of the active role. */
  deliverScheduledCheckIn(line?: string, scheduledAt?: number, roleId?: string): Promise<CheckInDelivery>
  /** One to five notification lines in the active role's own words. */
  generatePossessLines(mode?: PossessMode): Promise<string[]>
  /** A deleted role calls nobody back. */
  forgetRole(roleId: string): void
}

export const createCheckIn = (rt: Runtime): CheckIn => {
  const { platform, plugins, clock } = rt.phone
  /** An earlier call must not schedule what a later one has cancelled. */
  const inOrder = createQueue()

  const cancel = async () => {
    const id = CHECK_IN_NOTICE_ID
    await plugins.LocalNotifications.cancel({ notifications: [{ id }] }).catch(() => {})
    if (platform === 'android') await plugins.VemoNotify.cancelNotification({ id }).catch(() => {})
  }

  const isWanted = () => rt.records.settings().checkIn.enabled && mayReachUser(rt.roles.requireRole())

  /** What was cancelled for good is not delivered either. */
  const callOff = async () => {
    await cancel()
    const settings = rt.records.settings()
    if (!settings.checkIn.lastScheduledAt) return
    const none = { lastScheduledLine: '', lastScheduledCharacterId: '', lastScheduledAt: 0 }
    settings.checkIn = { ...settings.checkIn, ...none }
    await rt.records.persistSettings()
  }

  const schedule = async () => {
    if (!isWanted()) return callOff()
    // Nobody is asked on the way out.
    if (!rt.phone.page.hidden()) await rt.notifications.requestNotificationPermission()
    // The user may have taken a while over that question.
    if (!isWanted()) return callOff()

    const settings = rt.records.settings()
    const { id: roleId, character } = rt.roles.requireRole()
    const at = pastSleepWindow(settings, clock.now() + idleMinutesOf(settings.checkIn) * MINUTE_MS)
    const line = pickCheckInLine(settings.checkIn, roleId, rt.phone.random())
    settings.checkIn = {
      ...settings.checkIn,
      lastScheduledLine: line,
      lastScheduledCharacterId: roleId,
      lastScheduledAt: at,
    }
    await rt.records.persistSettings()
    // Not sooner: the user may be leaving, and the phone may end the app at any moment.
    await cancel()
    await rt.notifications.scheduleLocalNotification({
      id: CHECK_IN_NOTICE_ID,
      at,
      kind: 'checkin',
      title: noticeTitle(character),
      body: line,
      characterId: roleId,
      conversationId: rt.conversations.latestConversation(roleId)?.id,
    })
  }

  const rescheduleCheckIn = async () => {
    if (platform === 'web') return
    await logFailure('[runtime] 查岗提醒排期失败', () => inOrder('', schedule))
  }

  const newestMessageAt = (roleId: string): number => {
    const conversation = rt.conversations.latestConversation(roleId)
    const messages = conversation ? rt.conversations.conversationMessages(conversation.id) : []
    return messages.reduce((newest, { createdAt }) => Math.max(newest, createdAt), 0)
  }

  return {
    rescheduleCheckIn,

    async deliverScheduledCheckIn(line = '', scheduledAt = 0, roleId = '') {
      const role = rt.roles.findRole(roleId) ?? rt.roles.activeRole()
      if (!role || role.character.dormant) return { skipped: true, reason: 'dormant' }
      if (role.character.userBlocked) return { skipped: true, reason: 'blocked' }
      const content = line.trim() || pickCheckInLine(rt.records.settings().checkIn, role.id, rt.phone.random())
      const at = checkInDeliveryTime(scheduledAt, newestMessageAt(role.id), clock.now())
      const { message } = rt.unprompted.add({ roleId: role.id, content, at, occasion: CHECK_IN_OCCASION })
      await rt.records.persistDb()
      return { conversationId: message.conversationId, reply: content, deliveredAt: at }
    },

    async generatePossessLines(mode = 'jealousy') {
      const roleId = rt.roles.activeRoleId()
      await rt.lateTools.come()
      const prompt = rt.prompts.buildChatPrompt(roleId, localToday(clock.now()), { toolNames: [] })
      const system = `${prompt}\n\n${POSSESS_LINES_RULE}`
      const messages = [{ role: 'user' as const, content: possessLinesRequest(mode) }]
      // What is said beside a tool call would stand in the list.
      const { text } = await rt.models.askModel(system, messages, 'vemo-possess-lines', { roleId, tools: false })
      return readPossessLines(text)
    },

    forgetRole(roleId) {
      if (rt.records.settings().checkIn.lastScheduledCharacterId === roleId) void rescheduleCheckIn()
    },
  }
}
