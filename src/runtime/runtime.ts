import type { Conversations } from '#src/agent/conversations'
import type { HostLock } from '#src/agent/lock/host-lock'
import type { Mcp } from '#src/agent/mcp/mcp-client'
import type { ContextWindows } from '#src/agent/model/context-windows'
import type { Models } from '#src/agent/model/model-calls'
import type { Prompts } from '#src/agent/prompt/chat-prompt'
import type { Replies } from '#src/agent/reply/replies'
import type { Summaries } from '#src/agent/summary/summaries'
import type { ToolList } from '#src/agent/tools/tool-list'
import type { ToolRunner } from '#src/agent/tools/tool-runner'
import type { Turns } from '#src/agent/turn/turns'
import type { JournalArtStore } from '#src/journal/art/art-store'
import type { Backup } from '#src/journal/backup/backup'
import type { ImageLibrary } from '#src/journal/library/image-library'
import type { WorldReflections } from '#src/life/days/reflections'
import type { WorldDays } from '#src/life/days/world-days'
import type { LifePersona } from '#src/life/life-persona'
import type { Nursery } from '#src/life/nursery/nursery'
import type { Spaces } from '#src/life/spaces/spaces'
import type { ChatSparks } from '#src/life/sparks/chat-sparks'
import type { Phone } from '#src/platform/phone'
import type { AndroidDelivery } from '#src/presence/android/android-delivery'
import type { ProactiveBridge } from '#src/presence/android/proactive-bridge'
import type { ServerPush } from '#src/presence/android/server-push'
import type { AppLock } from '#src/presence/app-lock/app-lock'
import type { ContinuousRuntime } from '#src/presence/continuous/continuous-runtime'
import type { RuntimeClient } from '#src/presence/continuous/runtime-client'
import type { ElevatedGuard } from '#src/presence/guard/elevated-guard'
import type { OfflinePushClient } from '#src/presence/ios/offline-push'
import type { PushRelay } from '#src/presence/ios/push-relay'
import type { MorningCall } from '#src/presence/notices/morning-call'
import type { Notifications } from '#src/presence/notices/notifications'
import type { SystemPush } from '#src/presence/notices/system-push'
import type { CompanionServer } from '#src/presence/server/companion-server'
import type { WakeSettings } from '#src/presence/server/wake-settings'
import type { ToyController } from '#src/presence/toy/toy-controller'
import type { CheckIn } from '#src/presence/unprompted/check-in'
import type { Proactive } from '#src/presence/unprompted/proactive'
import type { Unprompted } from '#src/presence/unprompted/unprompted'
import type { Affection } from '#src/relations/affection/affection'
import type { Ratings } from '#src/relations/affection/ratings'
import type { Bodies } from '#src/relations/body/bodies'
import type { Desires } from '#src/relations/desire/desires'
import type { EmotionSync } from '#src/relations/emotion/emotion-sync'
import type { Emotions } from '#src/relations/emotion/emotions'
import type { Gomoku } from '#src/relations/games/gomoku/gomoku'
import type { Imprints } from '#src/relations/games/imprints/imprints'
import type { Memories } from '#src/relations/memory/memories'
import type { MemoryImport } from '#src/relations/memory/memory-import'
import type { StarMap } from '#src/relations/star-map/star-map'
import type { StarMapStore } from '#src/relations/star-map/star-map-store'
import type { AiFriends } from '#src/role-phone/friends/ai-friends'
import type { Periods } from '#src/role-phone/records/period-tracker'
import type { PhoneRecords } from '#src/role-phone/records/phone-records'
import type { HeartTraces } from '#src/role-phone/traces/heart-traces'
import type { Wallet } from '#src/role-phone/wallet/wallet'
import type { GroupChats } from '#src/social/groups/group-chats'
import type { GroupTurns } from '#src/social/groups/group-turns'
import type { CommentRounds } from '#src/social/moments/comments/comment-rounds'
import type { Moments } from '#src/social/moments/moments'
import type { RolePosts } from '#src/social/moments/role-posts'
import type { ServerMoments } from '#src/social/moments/server/server-moments'
import type { PublicPersonas } from '#src/social/privacy/public-personas'
import type { SentPersonas } from '#src/social/server/sent-personas'
import type { SocialApi } from '#src/social/server/social-api'
import type { SocialCharacters } from '#src/social/server/social-characters'
import type { GroupMemory } from '#src/social/server-groups/memory/group-memory'
import type { GroupMemoryStore } from '#src/social/server-groups/memory/memory-store'
import type { GroupReplyWorker } from '#src/social/server-groups/replies/reply-worker'
import type { Town } from '#src/town/town'
import type { HomeDesigns } from '#src/widgets/design/home-designs'
import type { Controllers } from './controllers'
import type { AppEvents } from './events/types'
import type { Joins, LateTools } from './joins'
import type { Request } from './local-router'
import type { Messages } from './records/messages'
import type { Records } from './records/records'
import type { SaveSettings } from './records/settings-save'
import type { Roles } from './role/roles'
import type { NativeSync } from './start/native-sync'
import type { StartUp } from './start/start-up'
import type { LargeStore } from './storage/large-store'
import type { ChatMedia } from './storage/media/chat-media'

/**
 * Every service of the app. A factory takes this whole and touches a service only inside its
 * operations, never while it is being made; so services may need one another in any direction.
 */
export interface Runtime {
  phone: Phone<AppEvents>
  joins: Joins
  /** The time in base 36 and six random characters. */
  newId: () => string

  records: Records
  messages: Messages
  largeStore: LargeStore
  chatMedia: ChatMedia
  backup: Backup
  roles: Roles
  saveSettings: SaveSettings
  controllers: Controllers
  nativeSync: NativeSync
  startUp: StartUp
  request: Request

  conversations: Conversations
  models: Models
  mcp: Mcp
  prompts: Prompts
  summaries: Summaries
  turns: Turns
  replies: Replies
  contextWindows: ContextWindows
  toolList: ToolList
  lateTools: LateTools
  toolRunner: ToolRunner
  hostLock: HostLock

  affection: Affection
  ratings: Ratings
  emotions: Emotions
  emotionSync: EmotionSync
  bodies: Bodies
  desires: Desires
  memories: Memories
  gomoku: Gomoku
  imprints: Imprints
  memoryImport: MemoryImport
  starMapStore: StarMapStore
  starMap: StarMap

  unprompted: Unprompted
  proactive: Proactive
  checkIn: CheckIn
  appLock: AppLock
  toy: ToyController
  elevatedGuard: ElevatedGuard
  notifications: Notifications
  morningCall: MorningCall
  systemPush: SystemPush
  companionServer: CompanionServer
  wakeSettings: WakeSettings
  serverPush: ServerPush
  proactiveBridge: ProactiveBridge
  androidDelivery: AndroidDelivery
  offlinePush: OfflinePushClient
  pushRelay: PushRelay
  runtimeClient: RuntimeClient
  continuousRuntime: ContinuousRuntime

  moments: Moments
  commentRounds: CommentRounds
  rolePosts: RolePosts
  serverMoments: ServerMoments
  groupChats: GroupChats
  groupTurns: GroupTurns
  socialApi: SocialApi
  publicPersonas: PublicPersonas
  sentPersonas: SentPersonas
  socialCharacters: SocialCharacters
  groupMemory: GroupMemory
  groupMemoryStore: GroupMemoryStore
  groupReplyWorker: GroupReplyWorker

  phoneRecords: PhoneRecords
  periods: Periods
  journalArt: JournalArtStore
  imageLibrary: ImageLibrary
  homeDesigns: HomeDesigns

  spaces: Spaces

  heartTraces: HeartTraces
  aiFriends: AiFriends
  wallet: Wallet

  town: Town

  worldDays: WorldDays
  worldReflections: WorldReflections
  chatSparks: ChatSparks
  lifePersona: LifePersona
  nursery: Nursery
}
