import { agent } from '../agent'
import { phone } from '../phone'

/** What was begun for one role is put away when another one becomes active, and waits until the first one is again. */
export const keepForRole = <Begun>(putAway: () => Begun, bringBack: (begun?: Begun) => void): void => {
  const waiting = new Map<string, Begun>()
  let { activeProfileId: roleId } = agent().getSettings()
  phone().events.on('morvik-profile-changed', () => {
    const { activeProfileId } = agent().getSettings()
    if (activeProfileId === roleId) return
    waiting.set(roleId, putAway())
    roleId = activeProfileId
    bringBack(waiting.get(roleId))
  })
}
