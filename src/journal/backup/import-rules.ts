import { isPaired } from '#src/presence/ios/backend-rules'
import type { OfflinePushSettings } from '#src/presence/types'
import { keepOwnWords } from '#src/relations/child-hint-rules'
import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { isRecord, listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { isAudioDataUrl, isLongImage } from '#src/runtime/storage/media/media-rules'
import type { AgentDb, Settings } from '#src/runtime/types'
import { type AppData, sanitizeSettings } from './snapshot-rules'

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

/**
 * This phone's settings with the roles of somebody else. They speak through its own model service. As new ones of
 * this phone: the next file of the same maker would otherwise pass for the user's own.
 */
export const settingsWithRolesOf = (imported: Settings, own: Settings, now: number): Settings => {
  const { name, avatar } = own.userProfile
  const profiles = imported.profiles.map((role) => ({
    ...role,
    character: { ...role.character, userName: name, userAvatar: avatar },
    provider: own.provider,
    createdAt: now,
  }))
  return {
    ...own,
    profiles,
    activeProfileId: imported.activeProfileId,
    relationships: imported.relationships,
    continuousRuntime: switchedOff(own.continuousRuntime),
    serverPush: switchedOff(own.serverPush),
    offlinePush: own.offlinePush && { ...switchedOff(own.offlinePush), callStates: undefined },
  }
}

const isOfRole = (item: unknown): boolean => textOf(recordOf(item).characterId) !== ''

/**
 * The data of somebody else's roles. As when roles are deleted, the days, notes and places that belong to none of them
 * stay with the user; so does what the user hides from the account at the companion server.
 */
export const dataWithRolesOf = (imported: object, own: AgentDb): object => {
  const ownLists = {
    moods: own.moods,
    notes: own.notes.filter((note) => !isOfRole(note)),
    reminders: own.reminders,
    calendarEvents: own.calendarEvents.map((event) => ({ ...event, characterId: '' })),
    mapPlaces: own.mapPlaces,
  }
  const lists = Object.entries(ownLists).map(([field, list]) => [
    field,
    [...list, ...listOf(recordOf(imported)[field]).filter(isOfRole)],
  ])
  const { momentBlocks, momentBlockNames, hiddenServerMoments } = own
  return { ...imported, ...Object.fromEntries(lists), momentBlocks, momentBlockNames, hiddenServerMoments }
}

type Exchange = (media: string) => string

const belongsInFile = (field: string, value: string): boolean =>
  (/^images?$/.test(field) && isLongImage(value)) || (field === 'audioDataUrl' && isAudioDataUrl(value))

const exchangeIn = (value: unknown, exchange: Exchange): unknown =>
  exchangeTexts(value, (text, field) => (belongsInFile(field, text) ? exchange(text) : text))

const exchangeAt = (record: object, fields: string[], exchange: Exchange) => ({
  ...record,
  ...Object.fromEntries(fields.map((field) => [field, exchangeIn(recordOf(record)[field], exchange)])),
})

/** Exchanges what a phone keeps as files: media of messages and their versions, of posts, places and galleries. */
export const exchangeMedia = ({ db, settings }: AppData, exchange: Exchange): AppData => {
  const inRole = (role: unknown) =>
    isRecord(role) && isRecord(role.character)
      ? { ...role, character: exchangeAt(role.character, ['lookGallery', 'selfBg', 'selfAvatar'], exchange) }
      : role
  const { profiles } = recordOf(settings)
  return {
    db: exchangeAt(db, ['messages', 'conversations', 'moments', 'mapPlaces'], exchange),
    settings: { ...recordOf(inRole(settings)), profiles: Array.isArray(profiles) ? profiles.map(inRole) : profiles },
  }
}
