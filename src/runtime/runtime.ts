import type { Conversations } from '../agent/conversations'
import type { HostLock } from '../agent/lock/host-lock'
import type { Mcp } from '../agent/mcp/mcp-client'
import type { Models } from '../agent/model/model-calls'
import type { Prompts } from '../agent/prompt/chat-prompt'
import type { Replies } from '../agent/reply/replies'
import type { Summaries } from '../agent/summary/summaries'
import type { ToolList } from '../agent/tools/tool-list'
import type { ToolRunner } from '../agent/tools/tool-runner'
import type { Turns } from '../agent/turn/turns'
import type { JournalArtStore } from '../journal/art/art-store'
import type { Backup } from '../journal/backup/backup'
import type { ImageLibrary } from '../journal/library/image-library'
import type { WorldReflections } from '../life/days/reflections'
import type { WorldDays } from '../life/days/world-days'
import type { LifePersona } from '../life/life-persona'
import type { Nursery } from '../life/nursery/nursery'
import type { Spaces } from '../life/spaces/spaces'
import type { ChatSparks } from '../life/sparks/chat-sparks'
import type { Phone } from '../platform/phone'
import type { AndroidDelivery } from '../presence/android/android-delivery'
import type { ProactiveBridge } from '../presence/android/proactive-bridge'
import type { ServerPush } from '../presence/android/server-push'
import type { AppLock } from '../presence/app-lock/app-lock'
import type { ContinuousRuntime } from '../presence/continuous/continuous-runtime'
import type { RuntimeClient } from '../presence/continuous/runtime-client'
import type { ElevatedGuard } from '../presence/guard/elevated-guard'
import type { OfflinePushClient } from '../presence/ios/offline-push'
import type { PushRelay } from '../presence/ios/push-relay'
import type { MorningCall } from '../presence/notices/morning-call'
import type { Notifications } from '../presence/notices/notifications'
import type { SystemPush } from '../presence/notices/system-push'
import type { CompanionServer } from '../presence/server/companion-server'
import type { WakeSettings } from '../presence/server/wake-settings'
import type { ToyController } from '../presence/toy/toy-controller'
import type { CheckIn } from '../presence/unprompted/check-in'
import type { Proactive } from '../presence/unprompted/proactive'
import type { Unprompted } from '../presence/unprompted/unprompted'
import type { Affection } from '../relations/affection/affection'
import type { Ratings } from '../relations/affection/ratings'
import type { Bodies } from '../relations/body/bodies'
import type { Desires } from '../relations/desire/desires'
import type { EmotionSync } from '../relations/emotion/emotion-sync'
import type { Emotions } from '../relations/emotion/emotions'
import type { Gomoku } from '../relations/games/gomoku/gomoku'
import type { Imprints } from '../relations/games/imprints/imprints'
import type { Memories } from '../relations/memory/memories'
import type { OrganizeMemoryImport } from '../relations/memory/memory-import'
import type { StarMap } from '../relations/star-map/star-map'
import type { StarMapStore } from '../relations/star-map/star-map-store'
import type { AiFriends } from '../role-phone/friends/ai-friends'
import type { Periods } from '../role-phone/records/period-tracker'
import type { PhoneRecords } from '../role-phone/records/phone-records'
import type { HeartTraces } from '../role-phone/traces/heart-traces'
import type { Wallet } from '../role-phone/wallet/wallet'
import type { GroupChats } from '../social/groups/group-chats'
import type { GroupTurns } from '../social/groups/group-turns'
import type { CommentRounds } from '../social/moments/comments/comment-rounds'
import type { Moments } from '../social/moments/moments'
import type { ServerMoments } from '../social/moments/server/server-moments'
import type { AdultPersonas } from '../social/server/adult-personas'
import type { SocialApi } from '../social/server/social-api'
import type { SocialCharacters } from '../social/server/social-characters'
import type { GroupMemoryStore } from '../social/server-groups/memory/memory-store'
import type { GroupReplyWorker } from '../social/server-groups/replies/reply-worker'
import type { Town } from '../town/town'
import type { HomeDesigns } from '../widgets/design/home-designs'
import type { Controllers } from './controllers'
import type { Joins } from './joins'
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
  phone: Phone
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
  toolList: ToolList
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
  organizeMemoryImport: OrganizeMemoryImport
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
  serverMoments: ServerMoments
  groupChats: GroupChats
  groupTurns: GroupTurns
  socialApi: SocialApi
  adultPersonas: AdultPersonas
  socialCharacters: SocialCharacters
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
