import { agent } from '../agent'
import { phone } from '../phone'

/** Runs for the active role, and for each that takes its place. */
export const followRole = (comes: (roleId: string) => void): void => {
  let roleId = ''
  const look = () => {
    const { activeProfileId } = agent().getSettings()
    if (activeProfileId === roleId) return
    roleId = activeProfileId
    comes(roleId)
  }
  phone().events.on('morvik-profile-changed', look)
  look()
}
