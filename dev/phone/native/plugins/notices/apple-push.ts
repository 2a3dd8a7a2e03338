/*
 * Sends requests to the practice servers and turns the pushes in their replies into a ringing call
 * or a notification. All requests go through ask, which returns a refusal as text, so that each
 * caller decides whether to throw it, drop it or try elsewhere.
 */
import { type ApplePush, BACKEND_ADDRESS } from '#dev/services/ios/backend'
import { RELAY_ADDRESS } from '#dev/services/ios/relay'
import type { NotificationTray } from '../../notification-tray'
import type { System } from '../../system'

export const APPLE_PUSH_TOKEN = 'a1b2c3d4'.repeat(8)

/** The iPhone's line to Apple, over which the practice backend and the practice relay reach it. */
export const createApplePush = (
  { http }: System,
  tray: NotificationTray,
  ring: (call: { id: string; characterId: string }) => void,
) => {
  /** Shows the pushes of the reply; answers the words of a refusal. */
  const ask = async (url: string, message: object = {}): Promise<string | undefined> => {
    const response = await http(url, { method: 'POST', body: JSON.stringify({ token: APPLE_PUSH_TOKEN, ...message }) })
    const { error, pushes = [] }: { error?: string; pushes?: ApplePush[] } = await response.json()
    for (const { title, body, data } of pushes) {
      // A push with a callId rings the call screen and leaves no notification.
      if (data.callId) ring({ id: data.callId, characterId: data.characterId })
      else tray.show('PushNotifications', { title, body, extra: data })
    }
    return error
  }
  // A refusal is dropped here; a failed connection still rejects.
  const fetchPushes = async () => void (await ask(`${BACKEND_ADDRESS}/practice/pushes`))

  return {
    fetchPushes,
    async letServerCall(characterId: string) {
      const refused = await ask(`${BACKEND_ADDRESS}/practice/wake`, { characterId, kind: 'call' })
      if (refused) throw new Error(refused)
      await fetchPushes()
    },
    async letServerPush(characterId: string, text?: string) {
      const wake = (address: string) => ask(`${address}/practice/wake`, { characterId, text })
      const refused = await wake(BACKEND_ADDRESS)
      if (!refused) return fetchPushes()
      // The relay is tried only after the backend has refused. If it refuses too or can't be
      // reached, the backend's words are thrown. No fetch follows, as ask has already shown what
      // the relay's reply carried.
      if (await wake(RELAY_ADDRESS).catch(() => refused)) throw new Error(refused)
    },
  }
}
