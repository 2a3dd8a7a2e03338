import type { Runtime } from '#src/runtime/runtime'

/**
 * Whether Android collects the notifications of other apps for the roles.
 * When the phone refuses, what held before is stored again.
 */
export const setMessageAccess = async (rt: Runtime, enabled: boolean): Promise<{ ok: boolean }> => {
  const before = rt.records.settings().messageAccess
  await rt.saveSettings({ messageAccess: { aiEnabled: enabled } }).catch(async (error) => {
    // The change holds although it is not written: the phone must not go on collecting under a switch that is off.
    await rt.nativeSync.syncMessageAccess()
    throw error
  })
  if (rt.phone.platform !== 'android') return { ok: false }
  const answer = await rt.phone.plugins.VemoMedia.setMessageAccess({ enabled }).catch(() => ({ ok: false }))
  if (!answer.ok) await rt.saveSettings({ messageAccess: before })
  return answer
}
