import type { DesireTag } from '../../agent/types'
import { logFailure } from '../../runtime/log-failure'
import type { Runtime } from '../../runtime/runtime'
import type { RoleProfile } from '../../runtime/types'
import type { DesireView } from '../types'
import { applyDesireTag, desireAllowed } from './desire-rules'
import { desireView } from './desire-text-rules'

/** The desire meters of the roles: in the Android app, between adults, for who wants it. */
export interface Desires {
  isAllowed(role: RoleProfile | undefined): role is RoleProfile
  /** What a reply's hidden tag told. */
  applyDesireEventToRole(roleId: string, tag: DesireTag): void
  /** Null where the meter may not run. */
  getDesireState(roleId: string): DesireView | null
}

export const createDesires = (rt: Runtime): Desires => {
  const isAllowed = (role: RoleProfile | undefined): role is RoleProfile =>
    rt.phone.platform === 'android' && role !== undefined && desireAllowed(role.character, rt.records.settings())

  return {
    isAllowed,

    applyDesireEventToRole(roleId, tag) {
      const role = rt.roles.findRole(roleId)
      if (!isAllowed(role)) return
      const desireState = applyDesireTag(role.character.desireState, tag, rt.phone.clock.now())
      rt.roles.patchCharacter(roleId, { desireState })
      void logFailure('[desire]', rt.records.persistSettings)
    },

    getDesireState(roleId) {
      const role = rt.roles.findRole(roleId)
      if (!isAllowed(role)) return null
      const { desireExplicitness } = rt.records.settings()
      return desireView(role.character.desireState, rt.phone.clock.now(), desireExplicitness)
    },
  }
}
