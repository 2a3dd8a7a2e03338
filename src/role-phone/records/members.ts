import type { Runtime } from '#src/runtime/runtime'
import type { PhonePeekResult } from '../types'

export const createPhoneRecordMembers = (rt: Runtime) => {
  // Only the role can tell its passcode: no screen asks for it.
  const { ensurePhonePasscode: _secret, ...records } = rt.phoneRecords
  return {
    ...records,
    ...rt.periods,
    /** Never fails. */
    async getPhonePeekReaction(roleId: string): Promise<PhonePeekResult | null> {
      try {
        return await (await import('./peek-reaction')).reactToPeek(rt, roleId)
      } catch (error) {
        console.warn('[phone-peek-reaction]', error)
        return null
      }
    },
  }
}
