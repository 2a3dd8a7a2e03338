/*
 * Gives the phone a client id for the companion server and lets that server send it a message. The
 * page learns the id from the plugin, while receivePush sends the same id with its request, so
 * both must derive it alike.
 */
import { createHash } from 'node:crypto'
import { COMPANION_ADDRESS } from '#dev/services/companion/server'
import type { VemoPushPlugin } from '#src/platform/plugins/notices/vemo-push'
import type { Device } from '../../device'
import type { NotificationTray } from '../../notification-tray'
import type { NativePlugin } from '../../plugin'
import type { System } from '../../system'

/**
 * Hashing the folder gives the same id at every start without storing it; another folder gives
 * another id.
 */
const clientIdOf = ({ folder }: Device): string => createHash('sha256').update(folder).digest('hex').slice(0, 32)

export const createPush = (device: Device): NativePlugin<VemoPushPlugin> => {
  const target = () => ({ clientId: clientIdOf(device), vendorChannel: '' })
  return { register: target, getToken: target }
}

/** The practice server lets the role write, and its notification reaches this phone if the app has registered it. */
export const receivePush = async (
  device: Device,
  { http }: System,
  tray: NotificationTray,
  message: { characterId: string; text?: string },
): Promise<void> => {
  const request = { method: 'POST', body: JSON.stringify({ clientId: clientIdOf(device), ...message }) }
  const { error, pendingId, body } = await (await http(`${COMPANION_ADDRESS}/practice/wake`, request)).json()
  // Throwing here keeps a refused message from showing an empty notification.
  if (error) throw new Error(error.message)
  const extra = { kind: 'tap', characterId: message.characterId, pendingId }
  tray.show('VemoPush', { title: 'Vemo', body, extra })
}
