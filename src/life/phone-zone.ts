import type { Runtime } from '#src/runtime/runtime'
import { validTimeZone } from './zone-rules'

/** The roles' days go along to another time zone. One that the user has typed stays. */
export const followPhoneZone = async (rt: Runtime): Promise<void> => {
  const settings = rt.records.settings()
  const { worldSystem, phoneZone: lastSeen } = settings
  const phoneZone = rt.phone.timeZone()
  if (phoneZone === lastSeen) return
  const timezone =
    worldSystem.timezone === lastSeen ? validTimeZone(phoneZone, worldSystem.timezone) : worldSystem.timezone
  rt.records.replaceSettings({ ...settings, phoneZone, worldSystem: { ...worldSystem, timezone } })
  // What was only seen goes along with the next save: a start writes nothing without need.
  if (timezone !== worldSystem.timezone) await rt.records.persistSettings()
}
