import { isPaired } from '#src/presence/ios/backend-rules'
import type { OfflinePushSettings } from '#src/presence/types'
import { keepOwnWords } from '#src/relations/minors/child-hint-rules'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { Settings } from '#src/runtime/types'
import { sanitizeSettings } from './snapshot-rules'

/** Versions of a chat nest, but far less deep than what would stop every later start. */
const MAX_DEPTH = 1000

export const isTooDeep = (value: unknown, depth = 0): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (depth > MAX_DEPTH || Object.values(value).some((inner) => isTooDeep(inner, depth + 1)))

/** Whether roles of this phone are in the settings of a backup. */
export const holdsOwnRoles = (imported: object, own: Settings): boolean =>
  listOf(recordOf(imported).profiles)
    .map(recordOf)
    .some((role) => own.profiles.some(({ id, createdAt }) => id === role.id && createdAt === role.createdAt))

const accountIn = (settings: object): string => textOf(recordOf(recordOf(settings).serverPush).token).trim()

/** The account at the companion server that this phone has would give way to another one. */
export const replacesAccount = (imported: object, own: Settings): boolean =>
  accountIn(own) !== '' && accountIn(imported) !== '' && accountIn(imported) !== accountIn(own)

/** Servers hear nothing of the imported roles until their user switches that on. */
const switchedOff = <T extends object>(server: T) => ({ ...server, enabled: false })

/**
 * The settings of the user's own backup as they hold on this phone. What it lacks takes nothing away: its accounts
 * and pairings stay then. How Apple reaches a phone is for that phone alone to say.
 */
export const settingsForThisPhone = (imported: object, own: Settings): Record<string, unknown> => {
  const settings = sanitizeSettings(imported)
  const { serverPush, socialModelSyncConsent } = accountIn(settings) || !accountIn(own) ? settings : own
  const backend: OfflinePushSettings = recordOf(settings.offlinePush)
  const sharedMemory = recordOf(settings.sharedMemory)
  const { voipToken, environment } = own.offlinePush ?? {}
  // The phone's own key to the same place is the newer one.
  const isOther = isPaired(backend) && backend.installId !== own.offlinePush?.installId
  const pairing = isOther ? backend : { ...backend, ...own.offlinePush }
  return {
    ...settings,
    serverPush: switchedOff(recordOf(serverPush)),
    socialModelSyncConsent,
    sharedMemory: { ...sharedMemory, content: keepOwnWords(textOf(sharedMemory.content), own) },
    childHint: (own.childHint?.ofAge ? own.childHint : settings.childHint) ?? own.childHint,
    offlinePush: { ...switchedOff(pairing), voipToken, environment, callStates: undefined },
    pushEndpoint: settings.pushEndpoint || own.pushEndpoint,
    pushToken: own.pushToken,
  }
}
