import { noticeIdOf } from '#src/presence/notices/notice-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Reminder } from '#src/runtime/types'

export const isAhead = (rt: Runtime, { at }: Reminder): boolean => Date.parse(at) > rt.phone.clock.now()

export const notifyReminder = (rt: Runtime, { id, title, at }: Reminder, characterId: string) =>
  rt.notifications.scheduleLocalNotification({
    id: noticeIdOf(id),
    at: Date.parse(at),
    title: rt.roles.findRole(characterId)?.character.name.trim() || 'vemo',
    body: title,
    characterId,
    conversationId: rt.conversations.latestConversation(characterId)?.id,
    kind: 'reminder',
  })

export const orderReminderNotices = async (rt: Runtime, reminders = rt.records.db().reminders): Promise<void> => {
  const ahead = reminders.filter((reminder) => isAhead(rt, reminder))
  if (!ahead.length || (await rt.notifications.checkNotificationPermission()).display !== 'granted') return
  for (const reminder of ahead) {
    await notifyReminder(rt, reminder, rt.roles.findRole(reminder.madeBy ?? '')?.id ?? rt.roles.activeRoleId())
  }
}

/** Before they are ordered anew: a browser would show the old ones as well. */
export const cancelInBrowser = async (rt: Runtime, reminders: Reminder[]): Promise<void> => {
  const notifications = reminders.map(({ id }) => ({ id: noticeIdOf(id) }))
  if (rt.phone.platform === 'web' && notifications.length) {
    await rt.phone.plugins.LocalNotifications.cancel({ notifications })
  }
}

/** A reminder outlives the role that made it, but comes in the name of another one. */
export const passOnReminders = async (rt: Runtime, roleId: string): Promise<void> => {
  const reminders = rt.records.db().reminders.filter(({ madeBy }) => madeBy === roleId)
  await cancelInBrowser(rt, reminders)
  await orderReminderNotices(rt, reminders)
}

/** A browser forgets with the page what it was to show, and the user may just have allowed notifications. */
export const renewReminderNotices = async (rt: Runtime): Promise<void> => {
  const ahead = rt.records.db().reminders.filter((reminder) => isAhead(rt, reminder))
  await cancelInBrowser(rt, ahead)
  await orderReminderNotices(rt, ahead)
}
