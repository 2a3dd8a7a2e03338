import type { DesireTag } from '#src/agent/types'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { DesireView } from '../types'
import { applyDesireTag, refusesDesire } from './desire-rules'
import { desireView } from './desire-text-rules'

/** The desire meters of the roles: in the Android app, between adults, for who wants it. */
export interface Desires {
  /** The adult gate: switched on, confirmed, and no minor about. */
  desireAllowed(roleId: string): boolean
  refused(): boolean
  /** What a reply's hidden tag told. */
  applyDesireEventToRole(roleId: string, tag: DesireTag): void
  /** Null where the meter may not run. */
  getDesireState(roleId: string): DesireView | null
}

export const createDesires = (rt: Runtime): Desires => {
  const desireAllowed = (roleId: string): boolean => {
    const { desireEnabled, desireAdultConfirmed } = rt.records.settings()
    const isWanted = rt.phone.platform === 'android' && desireEnabled && desireAdultConfirmed
    return isWanted && !rt.roles.isWithMinor(roleId)
  }

  return {
    desireAllowed,

    refused: () => refusesDesire(rt.records.settings()),

    applyDesireEventToRole(roleId, tag) {
      if (!desireAllowed(roleId)) return
      const { character } = rt.roles.requireRole(roleId)
      const desireState = applyDesireTag(character.desireState, tag, rt.phone.clock.now())
      rt.roles.patchCharacter(roleId, { desireState })
      void logFailure('[desire]', rt.records.persistSettings)
    },

    getDesireState(roleId) {
      if (!desireAllowed(roleId)) return null
      const { character } = rt.roles.requireRole(roleId)
      const { desireExplicitness } = rt.records.settings()
      return desireView(character.desireState, rt.phone.clock.now(), desireExplicitness)
    },
  }
}
