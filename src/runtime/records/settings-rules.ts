import { defaultProvider } from '#src/agent/model/provider-rules'
import { defaultToolPermissions } from '#src/agent/tools/tool-table-rules'
import { newWorldSettings, normalizeWorldSettings } from '#src/life/world-rules'
import type { PhoneFacts } from '#src/platform/types'
import { deepClone } from '../basics/clone-rules'
import { listOf, numberOf, recordOf, textOf } from '../basics/value-rules'
import { DEFAULT_PROFILE_ID, newCharacter, normalizeProfile } from '../role/role-rules'
import { settingsShape } from '../shapes/settings-shape-rules'
import { makeSound } from '../shapes/shape-rules'
import type { RoleProfile, Settings, UserProfile } from '../types'

export const SETTINGS_MIGRATION_VERSION = 3

/** `VEMO_SERVER_URL` of the environment in which the page was built. */
declare const DEPLOYED_SERVER_URL: string | undefined

/** The companion server that the build ships with; without one the user enters an address. */
export const DEFAULT_SERVER_URL = typeof DEPLOYED_SERVER_URL === 'string' ? DEPLOYED_SERVER_URL : ''

const newPeriodTracker = (): Settings['periodTracker'] => ({
  cycleLengthDays: 28,
  periodLengthDays: 5,
  shareWithAi: false,
  logs: [],
})

export const defaultSettings = ({ platform, now }: Omit<PhoneFacts, 'timeZone'>): Settings => ({
  onboardingSeen: false,
  activeProfileId: '',
  profiles: [],
  character: newCharacter(now),
  provider: defaultProvider(platform),
  userProfile: { name: '你', avatar: '', personality: '', background: '' },
  relationships: [],
  sharedMemory: { enabled: true, content: '' },

  agentToolRounds: 5,
  tools: defaultToolPermissions(platform),
  plannedTools: { image_library: 'ask' },
  mcpServers: [],
  webSearchQuota: { date: '', count: 0 },
  messageTimestamps: true,
  tokenSaverMode: true,
  androidSummaryMode: 'ask',
  androidSummarySensitivity: 'medium',
  voiceEar: { geminiKey: '', geminiModel: '', openrouterModel: '' },

  proactive: { messageMinHours: 4, messageMaxHours: 8, momentsMode: 'daily' },
  checkIn: {
    enabled: false,
    idleMinutes: 120,
    lastScheduledLine: '',
    lastScheduledCharacterId: '',
    lastScheduledAt: 0,
  },
  jealousy: { enabled: false, minutes: 60 },
  elevatedGuard: { characterId: '', minutes: 180, lastTriggeredAt: 0 },
  possessSleep: { scheduleEnabled: false, start: '23:00', end: '08:00', napUntil: 0 },
  morningCall: { enabled: false, time: '07:30' },
  appLock: { aiLockEnabled: false },
  usageMonitor: { aiEnabled: false },
  messageAccess: { aiEnabled: false },
  bleDevice: { deviceId: '', deviceName: '', maxIntensity: 50, aiControlEnabled: false, adultConfirmed: false },
  continuousRuntime: { enabled: false, url: '', token: '', runtimeId: 'default' },
  serverPush: { enabled: false, baseUrl: DEFAULT_SERVER_URL, token: '', showPreview: false },
  serverWake: { dailyLimit: 6 },
  desireEnabled: true,
  desireExplicitness: 'explicit',
  desireAdultConfirmed: false,

  aiPhoneEnabled: false,
  aiFriendAutoChatEnabled: true,
  aiPhoneCooldownHours: 6,
  phonePeekQuota: { date: '', count: 0 },
  crossCharacterChatVisible: false,
  periodTracker: newPeriodTracker(),
  userWalletBalance: 0,
  openTransfers: {},
  userShopCart: {},
  userShopHistory: [],
  favoriteSongs: [],
  music: { aiEnabled: false },
  voiceMessages: { enabled: false, mode: 'sometimes', transcript: 'tap' },
  continueChipEnabled: true,
  emotionCardEnabled: true,
  starMapEnabled: true,
  worldSystem: newWorldSettings(),
  settingsMigrationVersion: SETTINGS_MIGRATION_VERSION,
})

const SHOP_TOOLS = [
  'shop_browse_products',
  'shop_view_cart',
  'shop_add_to_cart',
  'shop_list_product',
  'shop_unlist_product',
]

/** Brings settings of an older version up to date, in place. */
const migrateSettings = (settings: Settings, from: number): Settings => {
  const { tools } = settings
  if (from < 1) {
    settings.tokenSaverMode = true
    for (const name of [...SHOP_TOOLS, 'add_phone_wishlist_item', 'add_browser_history']) tools[name] = 'deny'
  }
  if (from < 2) tools.get_local_time = 'allow'
  if (from < 3) {
    for (const name of SHOP_TOOLS) if (tools[name] === 'deny') tools[name] = 'allow'
  }
  settings.settingsMigrationVersion = SETTINGS_MIGRATION_VERSION
  return settings
}

/** Old versions kept the user's name and picture with the role. */
const normalizeUser = (user: UserProfile, character: Record<string, unknown>): UserProfile => ({
  name: user.name || textOf(character.userName) || '你',
  avatar: user.avatar || textOf(character.userAvatar),
  personality: user.personality,
  background: user.background,
})

/** The first holder of an id keeps it, for its chats are found by it. */
const repairDuplicateIds = (roles: RoleProfile[]): void => {
  const taken = new Set(roles.map(({ id }) => id))
  const held = new Set<string>()
  for (const role of roles) {
    if (held.has(role.id)) {
      let count = 2
      while (taken.has(`${role.id}__${count}`)) count += 1
      const id = `${role.id}__${count}`
      console.warn('[profile-integrity] 修复重复角色 ID', role.id, id)
      role.id = id
      taken.add(id)
    }
    held.add(role.id)
  }
}

/** Complete settings out of whatever was stored. What needs no change is taken over, not copied. */
export const normalizeSettings = (value: unknown, facts: PhoneFacts): Settings => {
  const stored = recordOf(value)
  const defaults = defaultSettings(facts)
  const settings = { ...defaults, ...makeSound(settingsShape(defaults), stored) }
  settings.tools = { ...defaults.tools, ...settings.tools }
  settings.plannedTools = { ...defaults.plannedTools, ...settings.plannedTools }
  settings.worldSystem = normalizeWorldSettings(stored.worldSystem, facts.timeZone)
  settings.userProfile = normalizeUser(settings.userProfile, recordOf(stored.character))
  migrateSettings(settings, numberOf(stored.settingsMigrationVersion))

  const onlyRole = {
    id: settings.activeProfileId || DEFAULT_PROFILE_ID,
    character: stored.character,
    provider: stored.provider,
  }
  const roster = listOf(stored.profiles).length ? listOf(stored.profiles) : [onlyRole]
  const profiles = roster.map((role, position) => normalizeProfile(role, position, facts))
  repairDuplicateIds(profiles)
  for (const { character } of profiles) {
    character.userName = settings.userProfile.name
    character.userAvatar = settings.userProfile.avatar || character.userAvatar
  }

  const active = profiles.find(({ id }) => id === settings.activeProfileId) ?? profiles[0]!
  return {
    ...settings,
    activeProfileId: active.id,
    profiles,
    character: deepClone(active.character),
    provider: deepClone(active.provider),
  }
}
