import type { Runtime } from '../runtime'
import { tellAll } from '../tell-all'

const SETTLE_MS = 1200

/** Tells the features that a role came, or that one can now be reached, once its settings are stored. */
export const rosterGrew = (rt: Runtime): void => {
  rt.phone.clock.after(SETTLE_MS, () => tellAll(rt.joins.rosterGrew))
}
