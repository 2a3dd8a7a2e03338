import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'

/** Of the token only its beginning is told. */
export type PushRegistration = { ok: true; token: string } | { ok: false; reason: string }

/** Whoever holds the messages that pushes announce. */
export interface PushBackend {
  configured(): boolean
  drain(): Promise<unknown>
}

/** The iPhone's own push service. */
export interface SystemPush {
  /** Stores the phone's token as `pushToken` and hands it to `pushTokenStored` of the joins. Never fails. */
  registerPushNotifications(): Promise<PushRegistration>
  /**
   * From now on a tap on a push fetches the messages and opens the chat. A start step:
   * until somebody listens, the phone keeps the tap that started the app.
   */
  listenForPushTaps(backend: PushBackend): void
}

const REGISTRATION_MS = 15_000

export const createSystemPush = (rt: Runtime): SystemPush => {
  const { platform, plugins, clock } = rt.phone

  const mayReceive = async () =>
    (await plugins.PushNotifications.checkPermissions()).receive === 'granted' ||
    (await plugins.PushNotifications.requestPermissions()).receive === 'granted'

  const askForToken = async (): Promise<string> => {
    const push = plugins.PushNotifications
    const listeners: Promise<{ remove(): Promise<void> }>[] = []
    const token = new Promise<string>((resolve, reject) => {
      listeners.push(
        push.addListener('registration', ({ value }) => resolve(textOf(value))),
        push.addListener('registrationError', ({ error }) => reject(new Error(error || '注册失败'))),
      )
      Promise.all(listeners)
        .then(() => push.register())
        .catch(reject)
    })
    const answer = await within(clock, REGISTRATION_MS, token).finally(() => {
      for (const listener of listeners) listener.then((handle) => handle.remove()).catch(() => {})
    })
    if (answer === 'late') throw new Error('注册超时（Apple 服务器没回）')
    return answer
  }

  const storeToken = async (token: string) => {
    rt.records.settings().pushToken = token
    await rt.records.persistSettings().catch(() => {})
    for (const { tag, run } of rt.joins.pushTokenStored) await logFailure(tag, () => run(token))
  }

  return {
    async registerPushNotifications() {
      if (platform === 'web') return { ok: false, reason: '网页端不支持系统推送' }
      try {
        if (!(await mayReceive())) return { ok: false, reason: '推送权限没有授予' }
        const token = await askForToken()
        if (token) await storeToken(token)
        return { ok: true, token: token && `${token.slice(0, 12)}…` }
      } catch (error) {
        return { ok: false, reason: (error as Error).message || '注册失败' }
      }
    },

    listenForPushTaps(backend) {
      if (platform !== 'ios') return
      const onPushNotificationTap = async (data: unknown) => {
        if (!backend.configured()) return
        // The message may be there although this fails, and the user asked for the chat either way.
        const fetching = logFailure('[offline-open]', backend.drain)
        await rt.notifications.openChatOf(textOf(recordOf(data).characterId), fetching)
      }
      plugins.PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) =>
        logFailure('[offline-open]', () => onPushNotificationTap(notification.data)),
      ).catch((error) => console.warn('[notify-tap-listener]', error))
    },
  }
}
