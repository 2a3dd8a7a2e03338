import { createConversations } from '../agent/conversations'
import { createHostLock } from '../agent/lock/host-lock'
import { createMcp } from '../agent/mcp/mcp-client'
import { createModels } from '../agent/model/model-calls'
import { createPrompts } from '../agent/prompt/chat-prompt'
import { createReplies } from '../agent/reply/replies'
import { createSummaries } from '../agent/summary/summaries'
import { createToolList } from '../agent/tools/tool-list'
import { createToolRunner } from '../agent/tools/tool-runner'
import { createTurns } from '../agent/turn/turns'
import { createJournalArtStore } from '../journal/art/art-store'
import { createBackup } from '../journal/backup/backup'
import { createImageLibrary } from '../journal/library/image-library'
import { createWorldReflections } from '../life/days/reflections'
import { createWorldDays } from '../life/days/world-days'
import { createLifePersona } from '../life/life-persona'
import { createNursery } from '../life/nursery/nursery'
import { createSpaces } from '../life/spaces/spaces'
import { createChatSparks } from '../life/sparks/chat-sparks'
import type { Phone } from '../platform/phone'
import { createAndroidDelivery } from '../presence/android/android-delivery'
import { createProactiveBridge } from '../presence/android/proactive-bridge'
import { createServerPush } from '../presence/android/server-push'
import { createAppLock } from '../presence/app-lock/app-lock'
import { createContinuousRuntime } from '../presence/continuous/continuous-runtime'
import { createRuntimeClient } from '../presence/continuous/runtime-client'
import { createElevatedGuard } from '../presence/guard/elevated-guard'
import { createOfflinePushClient } from '../presence/ios/offline-push'
import { createPushRelay } from '../presence/ios/push-relay'
import { createMorningCall } from '../presence/notices/morning-call'
import { createNotifications } from '../presence/notices/notifications'
import { createSystemPush } from '../presence/notices/system-push'
import { createCompanionServer } from '../presence/server/companion-server'
import { createWakeSettings } from '../presence/server/wake-settings'
import { createToyController } from '../presence/toy/toy-controller'
import { createCheckIn } from '../presence/unprompted/check-in'
import { createProactive } from '../presence/unprompted/proactive'
import { createUnprompted } from '../presence/unprompted/unprompted'
import { createAffection } from '../relations/affection/affection'
import { createRatings } from '../relations/affection/ratings'
import { createBodies } from '../relations/body/bodies'
import { createDesires } from '../relations/desire/desires'
import { createEmotionSync } from '../relations/emotion/emotion-sync'
import { createEmotions } from '../relations/emotion/emotions'
import { createGomoku } from '../relations/games/gomoku/gomoku'
import { createImprints } from '../relations/games/imprints/imprints'
import { createMemories } from '../relations/memory/memories'
import { createMemoryImport } from '../relations/memory/memory-import'
import { createStarMap } from '../relations/star-map/star-map'
import { createStarMapStore } from '../relations/star-map/star-map-store'
import { createAiFriends } from '../role-phone/friends/ai-friends'
import { createPeriods } from '../role-phone/records/period-tracker'
import { createPhoneRecords } from '../role-phone/records/phone-records'
import { createHeartTraces } from '../role-phone/traces/heart-traces'
import { createWallet } from '../role-phone/wallet/wallet'
import { createControllers } from '../runtime/controllers'
import { createNewId } from '../runtime/ids'
import { createLocalRouter } from '../runtime/local-router'
import { createMessages } from '../runtime/records/messages'
import { createRecords } from '../runtime/records/records'
import { createSaveSettings } from '../runtime/records/settings-save'
import { createRoles } from '../runtime/role/roles'
import type { Runtime } from '../runtime/runtime'
import { createNativeSync } from '../runtime/start/native-sync'
import { createStartUp } from '../runtime/start/start-up'
import { createLargeStore } from '../runtime/storage/large-store'
import { createChatMedia } from '../runtime/storage/media/chat-media'
import { createGroupChats } from '../social/groups/group-chats'
import { createGroupTurns } from '../social/groups/group-turns'
import { createCommentRounds } from '../social/moments/comments/comment-rounds'
import { createMoments } from '../social/moments/moments'
import { createServerMoments } from '../social/moments/server/server-moments'
import { createAdultPersonas } from '../social/server/adult-personas'
import { createSocialApi } from '../social/server/social-api'
import { createSocialCharacters } from '../social/server/social-characters'
import { createGroupMemoryStore } from '../social/server-groups/memory/memory-store'
import { createGroupReplyWorker } from '../social/server-groups/replies/reply-worker'
import { createTown } from '../town/town'
import { createHomeDesigns } from '../widgets/design/home-designs'
import { createJoins } from './joins'

type Services = Omit<Runtime, 'phone'>

const factories: { [Name in keyof Services]: (rt: Runtime) => Services[Name] } = {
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
  models: createModels,
  mcp: createMcp,
  turns: createTurns,
  replies: createReplies,
  toolList: createToolList,
  toolRunner: createToolRunner,
  hostLock: createHostLock,
  prompts: createPrompts,
  summaries: createSummaries,
  affection: createAffection,
  ratings: createRatings,
  emotions: createEmotions,
  emotionSync: createEmotionSync,
  bodies: createBodies,
  desires: createDesires,
  memories: createMemories,
  gomoku: createGomoku,
  imprints: createImprints,
  organizeMemoryImport: createMemoryImport,
  starMapStore: createStarMapStore,
  starMap: createStarMap,
  unprompted: createUnprompted,
  proactive: createProactive,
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
  commentRounds: createCommentRounds,
  serverMoments: createServerMoments,
  groupChats: createGroupChats,
  groupTurns: createGroupTurns,
  socialApi: createSocialApi,
  adultPersonas: createAdultPersonas,
  socialCharacters: createSocialCharacters,
  groupMemoryStore: createGroupMemoryStore,
  groupReplyWorker: createGroupReplyWorker,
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
  worldReflections: createWorldReflections,
  chatSparks: createChatSparks,
  lifePersona: createLifePersona,
  nursery: createNursery,
}

/**
 * Makes every service. Until all are made, touching one throws: that keeps the order of this list free.
 * Tests may hand in services of their own.
 */
export const createRuntime = (phone: Phone, replacements: Partial<Services> = {}): Runtime => {
  const rt = { phone } as Runtime
  const names = Object.keys(factories) as (keyof Services)[]
  for (const name of names) {
    Object.defineProperty(rt, name, {
      configurable: true,
      enumerable: true,
      get: () => {
        throw new Error(`"${name}" was touched while the runtime was being made`)
      },
    })
  }
  const made = names.map((name) => replacements[name] ?? factories[name](rt))
  names.forEach((name, at) => {
    Object.defineProperty(rt, name, { value: made[at], enumerable: true })
  })
  return rt
}
