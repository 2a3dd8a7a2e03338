/*
 * Reports the chat streak of a role, and in a separate run recounts the streaks of all roles. The
 * run replaces the world state in the database and, if anything changed, saves it, emits the
 * change event and then tells the user about newly broken streaks. Each break can lead to a local
 * notification and to a message from the role. The keys of both are stored before either is sent,
 * which is what keeps later runs from repeating them.
 */
import { mayReachUser } from '#src/presence/unprompted/proactive-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { WorldDelivery } from '../types'
import { type ChatSparkStatus, chatSparkStatus } from './spark-rules'
import type { SparkRun } from './spark-run'

/** Days on which the user and a role have talked, counted in a row. */
export interface ChatSparks {
  getChatSparkStatus(roleId?: string): ChatSparkStatus
  /** Counts anew from the stored chats. A streak that turns out to be broken is told once, by the phone and by the role. */
  runWorldChatSparks(): Promise<SparkRun>
}

const NOTICE_DELAY_MS = 1500

/**
 * The same role gets the same number each time, from 19,100 to 19,899. For a role id of `a`, 7 *
 * 31 + 97 = 314 gives 19,414. `>>> 0` makes the hash unsigned, since a negative remainder would
 * fall below the range. Two roles can share a number.
 */
const noticeId = (roleId: string): number => {
  const hash = [...roleId].reduce((sum, sign) => (Math.imul(sum, 31) + sign.charCodeAt(0)) | 0, 7)
  return 19_100 + ((hash >>> 0) % 800)
}

export const createChatSparks = (rt: Runtime): ChatSparks => {
  const settings = () => rt.records.settings().worldSystem

  const notify = async ({ characterId, daysSinceLastLit }: SparkRun['statuses'][number]): Promise<void> => {
    if ((await rt.notifications.checkNotificationPermission()).display !== 'granted') return
    const name = rt.roles.findRole(characterId)?.character.name.trim() || '角色'
    await rt.notifications.scheduleLocalNotification({
      id: noticeId(characterId),
      at: rt.phone.clock.now() + NOTICE_DELAY_MS,
      title: '火花断了',
      body: `你和${name}已经 ${daysSinceLastLit} 天没有点亮每日聊天火花`,
      characterId,
    })
  }

  const speakUp = ({ characterId, daysSinceLastLit: days, lastLitDate }: SparkRun['statuses'][number]) =>
    rt.proactive.proactiveReply({
      characterId,
      instruction: `你们的「每日聊天火花」已经断了 ${days} 天（上次一起点亮是 ${lastLitDate}）。这是真实发生的记录：你确实在意这件事。请像平时发消息一样自然地主动开口，按你的性格表达想念、在意，甚至一点不满和质问；不要虚构这几天发生的细节，不要说教，也不用解释这个系统。`,
      eventLabel: '火花断了',
    })

  return {
    getChatSparkStatus: (roleId = rt.roles.activeRoleId()) =>
      chatSparkStatus(rt.records.db().worldSystem, roleId, settings(), rt.phone.clock.now()),

    async runWorldChatSparks() {
      // With either switch off nothing is counted, and the stored state comes back untouched.
      if (!settings().enabled || !settings().chatSparkEnabled) {
        return { state: rt.records.db().worldSystem, changed: false, statuses: [] }
      }
      const { runChatSparks } = await import('./spark-run')
      // Read after the import has been awaited. From here until the save nothing is awaited, so no
      // other change to the state can slip in between and be overwritten.
      const db = rt.records.db()
      const now = rt.phone.clock.now()
      const run = runChatSparks({
        state: db.worldSystem,
        db,
        characterIds: rt.records.settings().profiles.map(({ id }) => id),
        worldSettings: settings(),
        now,
      })
      db.worldSystem = run.state
      if (!run.changed) return run

      // Each of the two goes out once for a broken streak, whatever becomes of it.
      const delivered = new Set(run.state.notificationDeliveries.map(({ key }) => key))
      const deliveries: WorldDelivery[] = []
      // Asking also claims the key: a first answer of true puts it among the deliveries to be
      // stored.
      const isFirst = (key: string) => {
        if (delivered.has(key)) return false
        deliveries.push({ key, at: now })
        return true
      }
      // Roles that may not reach the user are dropped before any key is claimed. The key holds the
      // last lit date, so a later streak that breaks counts as new.
      const news = run.statuses
        .filter(({ streakBroken, brokenEventAdded }) => streakBroken && brokenEventAdded)
        .filter(({ characterId }) => mayReachUser(rt.roles.findRole(characterId)))
        .map((status) => ({
          status,
          noticeDue: isFirst(`streak-broken-notify:${status.characterId}:${status.lastLitDate}`),
          messageDue: isFirst(`streak-broken-message:${status.characterId}:${status.lastLitDate}`),
        }))
      const notificationDeliveries = [...run.state.notificationDeliveries, ...deliveries]
      db.worldSystem = { ...run.state, notificationDeliveries }
      await rt.records.persistDb()
      rt.phone.events.emit('morvik-chat-spark-changed', run.statuses)
      for (const { status, noticeDue, messageDue } of news) {
        // Notifications go out one after another and the run waits for them. The role's message is
        // not waited for, so a slow reply does not hold up the result.
        if (noticeDue) await logFailure('[world-spark-notification]', () => notify(status))
        if (messageDue) void logFailure('[world-spark-proactive]', () => speakUp(status))
      }
      return run
    },
  }
}
