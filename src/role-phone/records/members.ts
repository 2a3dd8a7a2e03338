import type { Runtime } from '../../runtime/runtime'

export const createPhoneRecordMembers = (rt: Runtime) => {
  // Only the role can tell its passcode: no screen gets at it.
  const { ensurePhonePasscode: _secret, ...records } = rt.phoneRecords
  return {
    ...records,
    ...rt.periods,
  }
}
