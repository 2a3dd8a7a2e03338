import type { ToolContext } from '#src/agent/types'
import type { PendingCall, PendingNotificationTap } from '#src/platform/plugins/notices/vemo-notify'
import type { NotificationDiagnostics } from '#src/platform/plugins/notices/vemo-notify-ios'
import { numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { SERVER_TIME_LIMIT_MS } from '../server/server-rules'
import { diagnosisText } from './ios-diagnosis'
import { NO_PERMISSION, noticeTitle, QUESTION_NOTICE_ID, TEST_NOTICE_ID } from './notice-rules'

export interface NotificationRequest {
  /** See `noticeIdOf` for one made of a record's id. */
  id: number
  /** Milliseconds since the epoch. */
  at: number
  title: string
  body: string
  characterId?: string
  conversationId?: string
  /** "message" when missing. */
  kind?: 'message' | 'checkin' | 'call' | 'reminder'
  /** A sound file of the app; by kind when missing. */
  sound?: string
  /** On an iPhone it comes again every day at that time. A browser knows no repeats and shows it once. */
  daily?: { hour: number; minute: number }
}

export interface NotificationPermission {
  display: 'granted' | 'denied' | 'prompt' | 'prompt-with-rationale' | 'unknown'
}

/** Notifications that the phone shows by itself, also when the app is closed. */
export interface Notifications {
  /** Fails only when the last way fails. */
  scheduleLocalNotification(request: NotificationRequest): Promise<true>
  /** Until the user has answered a role's question, a notification tells of it whenever the app is out of sight. */
  tellOfQuestion(context: ToolContext, answer: Promise<unknown>): Promise<void>
  /** From now on it comes when the app is left, too. What an ended app has asked is asked no more. */
  watchQuestions(): Promise<void>
  /**
   * From now on a tap on a notification asks for its chat; the phone has kept the one that started the app.
   * Android's own notifier keeps its taps for `consumeNotificationTap` instead.
   */
  listenForTaps(): void
  /**
   * After a tap on a push: asks the page for the role's newest chat, if the role still exists.
   * It waits a moment for the message that is being fetched; one that takes longer follows.
   */
  openChatOf(roleId: string, fetching: Promise<void>): Promise<void>
  /** Schedules one whatever the permission says, and tells what stands in its way where the phone knows. */
  testNotification(): Promise<{ ok: true; message: string; diagnostics?: NotificationDiagnostics }>
  checkNotificationPermission(): Promise<NotificationPermission>
  requestNotificationPermission(): Promise<NotificationPermission>
  /** The last tap that nobody has handled yet (Android). */
  consumeNotificationTap(): Promise<PendingNotificationTap>
  /** The last morning call and what became of it (Android). */
  consumePendingCall(): Promise<PendingCall>
}

const TAP_WAIT_MS = 2000
/** An iPhone shows nothing whose time has come already. */
const QUESTION_DELAY_MS = 1500

export const createNotifications = (rt: Runtime): Notifications => {
  const { platform, plugins } = rt.phone

  const hasIosNotifier = () => platform === 'ios' && rt.phone.hasPlugin('VemoNotifyIOS')

  /** The app's own notifier; false where there is none, or it fails. */
  const showNatively = async (tag: string, schedule: () => Promise<void>): Promise<boolean> => {
    try {
      await schedule()
      return true
    } catch (error) {
      console.warn(tag, error)
      return false
    }
  }

  const onAndroid = async <Answer extends { pending: boolean }>(
    consume: () => Promise<Answer>,
  ): Promise<Answer | { pending: false }> =>
    (platform === 'android' && (await consume().catch(() => null))) || { pending: false }

  const permission = (ask: () => Promise<NotificationPermission>): Promise<NotificationPermission> =>
    ask().catch(() => ({ display: 'unknown' }))

  const onLocalNotificationTap = ({ notification }: { notification: { extra?: unknown; data?: unknown } }) => {
    console.info('[notify-tap] 打开通知对应的对话')
    const { conversationId, kind, characterId, scheduledAt } = recordOf(notification.extra ?? notification.data)
    const asked = textOf(conversationId)
    const isThere = asked === '' || rt.conversations.findConversation(asked)
    rt.phone.events.emit('morvik-open-conversation', {
      // It may have been deleted since, alone or with its role.
      conversationId: isThere ? asked : (rt.conversations.latestConversation(textOf(characterId))?.id ?? ''),
      kind: textOf(kind) || 'message',
      characterId: textOf(characterId),
      scheduledAt: numberOf(scheduledAt),
    })
  }

  const openQuestions = new Set<ToolContext>()
  /** A notification that is still being ordered must not outlast the answer. */
  const inOrder = createQueue()

  const showQuestion = async () => {
    const [question] = openQuestions
    if (!question || !rt.phone.page.hidden()) return
    if ((await rt.notifications.checkNotificationPermission()).display !== 'granted') return
    const { roleId: characterId, conversationId } = question
    await rt.notifications.scheduleLocalNotification({
      id: QUESTION_NOTICE_ID,
      at: rt.phone.clock.now() + QUESTION_DELAY_MS,
      title: noticeTitle(rt.roles.findRole(characterId)?.character ?? { name: '' }),
      body: '有件事要你点头才能做，回来看一眼',
      characterId,
      conversationId,
    })
  }
  const tellIfHidden = () => inOrder('', () => logFailure('[question-notice]', showQuestion))

  const withdrawQuestion = async () => {
    const id = QUESTION_NOTICE_ID
    const { LocalNotifications, VemoNotify } = plugins
    const notifications = [{ id, title: '', body: '' }]
    await LocalNotifications.cancel({ notifications }).catch(() => {})
    await LocalNotifications.removeDeliveredNotifications({ notifications }).catch(() => {})
    if (platform === 'android') await VemoNotify.cancelNotification({ id }).catch(() => {})
  }

  return {
    async tellOfQuestion(context, answer) {
      openQuestions.add(context)
      void tellIfHidden()
      await answer.catch(() => {})
      openQuestions.delete(context)
      await inOrder('', withdrawQuestion)
    },

    watchQuestions() {
      rt.phone.page.onHide(tellIfHidden)
      return inOrder('', withdrawQuestion)
    },

    async scheduleLocalNotification(request) {
      const { id, at, daily, title, body, characterId = '', conversationId = '', kind = 'message' } = request
      if (platform === 'android') {
        await rt.nativeSync.syncNotifyAvatar()
        const schedule = () => plugins.VemoNotify.scheduleNotification({ id, at, title, body, characterId })
        if (await showNatively('[notify-native]', schedule)) return true
      }
      const sound = request.sound ?? (kind === 'call' ? 'vemo-call.caf' : 'vemo-ding.caf')
      const extra = { conversationId, characterId, kind, scheduledAt: at }
      const repeat = daily && platform !== 'web' ? { on: daily } : undefined
      if (hasIosNotifier()) {
        const schedule = () => plugins.VemoNotifyIOS.schedule({ id, ...(repeat ?? { at }), title, body, sound, extra })
        if (await showNatively('[notify-ios-native]', schedule)) return true
      }
      const schedule = { ...(repeat ?? { at: new Date(at) }), allowWhileIdle: true }
      await plugins.LocalNotifications.schedule({ notifications: [{ id, title, body, schedule, sound, extra }] })
      return true
    },

    listenForTaps() {
      plugins.LocalNotifications.addListener('localNotificationActionPerformed', onLocalNotificationTap).catch(
        (error) => console.warn('[notify-tap-listener]', error),
      )
    },

    async openChatOf(characterId, fetching) {
      // A first message brings its chat along.
      const wait = rt.conversations.latestConversation(characterId) ? TAP_WAIT_MS : SERVER_TIME_LIMIT_MS
      await within(rt.phone.clock, wait, fetching)
      if (!rt.roles.findRole(characterId)) return
      const conversationId = rt.conversations.latestConversation(characterId)?.id ?? ''
      rt.phone.events.emit('morvik-open-conversation', { characterId, conversationId, kind: 'message' })
    },

    async testNotification() {
      const { display } = await rt.notifications.requestNotificationPermission()
      if (platform === 'web' && display === 'unknown') throw new Error('这个浏览器不支持通知')
      await rt.notifications.scheduleLocalNotification({
        id: TEST_NOTICE_ID,
        at: rt.phone.clock.now() + 3000,
        title: noticeTitle(rt.records.settings().character),
        body: '测试通知：能看到我，说明通知一切正常',
      })
      const diagnostics =
        hasIosNotifier() &&
        (await plugins.VemoNotifyIOS.diagnostics().catch((error) => console.warn('[notify-diagnostics]', error)))
      if (diagnostics) return { ok: true, diagnostics, message: diagnosisText(diagnostics) }
      const mayShow = display === 'granted' || display === 'unknown'
      return { ok: true, message: mayShow ? '3 秒后应该弹出，可以先退到桌面看看' : NO_PERMISSION }
    },

    checkNotificationPermission: () => permission(() => plugins.LocalNotifications.checkPermissions()),
    requestNotificationPermission: () => permission(() => plugins.LocalNotifications.requestPermissions()),
    consumeNotificationTap: () => onAndroid(() => plugins.VemoNotify.consumePendingNotificationTap()),
    consumePendingCall: () => onAndroid(() => plugins.VemoNotify.consumePendingCall()),
  }
}
