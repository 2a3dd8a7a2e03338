import { createConversations } from '#src/agent/conversations'
import { createContextWindows } from '#src/agent/model/context-windows'
import { createPrompts } from '#src/agent/prompt/chat-prompt'
import { createToolList } from '#src/agent/tools/tool-list'
import { createJournalArtStore } from '#src/journal/art/art-store'
import { createBackup } from '#src/journal/backup/backup'
import { createImageLibrary } from '#src/journal/library/image-library'
import { createWorldDays } from '#src/life/days/world-days'
import { createLifePersona } from '#src/life/life-persona'
import { createNursery } from '#src/life/nursery/nursery'
import { createSpaces } from '#src/life/spaces/spaces'
import { createChatSparks } from '#src/life/sparks/chat-sparks'
import type { Phone } from '#src/platform/phone'
import { createAndroidDelivery } from '#src/presence/android/android-delivery'
import { createProactiveBridge } from '#src/presence/android/proactive-bridge'
import { createServerPush } from '#src/presence/android/server-push'
import { createAppLock } from '#src/presence/app-lock/app-lock'
import { createContinuousRuntime } from '#src/presence/continuous/continuous-runtime'
import { createRuntimeClient } from '#src/presence/continuous/runtime-client'
import { createElevatedGuard } from '#src/presence/guard/elevated-guard'
import { createOfflinePushClient } from '#src/presence/ios/offline-push'
import { createPushRelay } from '#src/presence/ios/push-relay'
import { createMorningCall } from '#src/presence/notices/morning-call'
import { createNotifications } from '#src/presence/notices/notifications'
import { createSystemPush } from '#src/presence/notices/system-push'
import { createCompanionServer } from '#src/presence/server/companion-server'
import { createWakeSettings } from '#src/presence/server/wake-settings'
import { createToyController } from '#src/presence/toy/toy-controller'
import { createCheckIn } from '#src/presence/unprompted/check-in'
import { createUnprompted } from '#src/presence/unprompted/unprompted'
import { createAffection } from '#src/relations/affection/affection'
import { createBodies } from '#src/relations/body/bodies'
import { createDesires } from '#src/relations/desire/desires'
import { createEmotionSync } from '#src/relations/emotion/emotion-sync'
import { createEmotions } from '#src/relations/emotion/emotions'
import { createMemories } from '#src/relations/memory/memories'
import { createStarMapStore } from '#src/relations/star-map/star-map-store'
import { createAiFriends } from '#src/role-phone/friends/ai-friends'
import { createPeriods } from '#src/role-phone/records/period-tracker'
import { createPhoneRecords } from '#src/role-phone/records/phone-records'
import { createHeartTraces } from '#src/role-phone/traces/heart-traces'
import { createWallet } from '#src/role-phone/wallet/wallet'
import { createControllers } from '#src/runtime/controllers'
import type { AppEvents } from '#src/runtime/events/types'
import { createNewId } from '#src/runtime/ids'
import { createLocalRouter } from '#src/runtime/local-router'
import { createMessages } from '#src/runtime/records/messages'
import { createRecords } from '#src/runtime/records/records'
import { createSaveSettings } from '#src/runtime/records/settings-save'
import { createRoles } from '#src/runtime/role/roles'
import type { Runtime } from '#src/runtime/runtime'
import { createNativeSync } from '#src/runtime/start/native-sync'
import { createStartUp } from '#src/runtime/start/start-up'
import { createLargeStore } from '#src/runtime/storage/large-store'
import { createChatMedia } from '#src/runtime/storage/media/chat-media'
import { createGroupChats } from '#src/social/groups/group-chats'
import { createMoments } from '#src/social/moments/moments'
import { createServerMoments } from '#src/social/moments/server/server-moments'
import { createSentPersonas } from '#src/social/server/sent-personas'
import { createSocialApi } from '#src/social/server/social-api'
import { createGroupMemoryStore } from '#src/social/server-groups/memory/memory-store'
import { createTown } from '#src/town/town'
import { createHomeDesigns } from '#src/widgets/design/home-designs'
import { createJoins } from './joins'
import type { LateServices } from './late-services'

export type Services = Omit<Runtime, 'phone'>
type Factories<Name extends keyof Services> = { [One in Name]: (rt: Runtime) => Services[One] }

const factories: Factories<Exclude<keyof Services, keyof LateServices>> = {
  joins: createJoins,
  newId: createNewId,
  largeStore: createLargeStore,
  controllers: createControllers,
  nativeSync: createNativeSync,
  roles: createRoles,
  records: createRecords,
  messages: createMessages,
  chatMedia: createChatMedia,
  saveSettings: createSaveSettings,
  backup: createBackup,
  startUp: createStartUp,
  request: createLocalRouter,
  conversations: createConversations,
  contextWindows: createContextWindows,
  toolList: createToolList,
  prompts: createPrompts,
  affection: createAffection,
  emotions: createEmotions,
  emotionSync: createEmotionSync,
  bodies: createBodies,
  desires: createDesires,
  memories: createMemories,
  starMapStore: createStarMapStore,
  unprompted: createUnprompted,
  checkIn: createCheckIn,
  appLock: createAppLock,
  toy: createToyController,
  elevatedGuard: createElevatedGuard,
  notifications: createNotifications,
  morningCall: createMorningCall,
  systemPush: createSystemPush,
  companionServer: createCompanionServer,
  wakeSettings: createWakeSettings,
  serverPush: createServerPush,
  proactiveBridge: createProactiveBridge,
  androidDelivery: createAndroidDelivery,
  offlinePush: createOfflinePushClient,
  pushRelay: createPushRelay,
  runtimeClient: createRuntimeClient,
  continuousRuntime: createContinuousRuntime,
  moments: createMoments,
  serverMoments: createServerMoments,
  groupChats: createGroupChats,
  socialApi: createSocialApi,
  sentPersonas: createSentPersonas,
  groupMemoryStore: createGroupMemoryStore,
  phoneRecords: createPhoneRecords,
  periods: createPeriods,
  journalArt: createJournalArtStore,
  imageLibrary: createImageLibrary,
  homeDesigns: createHomeDesigns,
  spaces: createSpaces,
  heartTraces: createHeartTraces,
  aiFriends: createAiFriends,
  wallet: createWallet,
  town: createTown,
  worldDays: createWorldDays,
  chatSparks: createChatSparks,
  lifePersona: createLifePersona,
  nursery: createNursery,
}

/** Makes every service. Until all are made, touching one throws: that keeps the order of this list free. */
export const makeRuntime = (
  phone: Phone<AppEvents>,
  lateServices: LateServices,
  replacements: Partial<Services> = {},
): Runtime => {
  const rt = { phone } as Runtime
  const all: Factories<keyof Services> = { ...factories, ...lateServices }
  const names = Object.keys(all) as (keyof Services)[]
  for (const name of names) {
    Object.defineProperty(rt, name, {
      configurable: true,
      enumerable: true,
      get: () => {
        throw new Error(`"${name}" was touched while the runtime was being made`)
      },
    })
  }
  const made = names.map((name) => replacements[name] ?? all[name](rt))
  names.forEach((name, at) => {
    Object.defineProperty(rt, name, { value: made[at], enumerable: true })
  })
  return rt
}
