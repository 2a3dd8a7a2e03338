export interface WorldSettings {
  enabled: boolean
  timezone: string
  generationTime: string
  moodFrequency: 'off' | 'low' | 'medium' | 'high'
  startedAt: number
  templateVersion: number
  chatSparkEnabled: boolean
  chatSparkStartedAt: number
  modelReflectionEnabled: boolean
  userMentionLimit: number
}

export interface WorldProfile {
  identity: string
  secondaryIdentity: string
  sleepStart: string
  sleepEnd: string
  workStart: string
  workEnd: string
  homeLocation: string
  workLocation: string
  interests: string[]
}

export interface TimelineEntry {
  id: string
  startAt: number
  endAt: number
  activityType: 'sleep' | 'morning' | 'meal' | 'work' | 'commute' | 'personal' | 'appointment' | 'user_interaction'
  title: string
  description: string
  location: string
  participants: string[]
  moodType: string
  moodText: string
  source:
    | 'observed'
    | 'existing_calendar'
    | 'identity_generated'
    | 'patched'
    | 'android_self_planned'
    | 'ios_city_planned'
  sourceEventIds: string[]
  isUserPresent: boolean
  sortOrder: number
  cityLifeVersion?: number
}

export interface WorldReflection {
  status: 'idle' | 'generating' | 'ready' | 'failed'
  text: string
  timelineVersion: number
  generatedAt: number
  error: string
}

/** One role's simulated day. */
export interface WorldTimeline {
  id: string
  userId: 'local'
  characterId: string
  characterName: string
  localDate: string
  timezone: string
  generationTimeLocal: string
  status: 'generated' | 'final'
  version: number
  templateVersion: number
  seed: string
  generatedAt: number
  finalizedAt: number
  sourceEventCursor: string
  entries: TimelineEntry[]
  updatedAt?: number
  reflection?: WorldReflection
}

export interface WorldEvent {
  id: string
  userId: 'local'
  characterId: string
  localDate: string
  timezone: string
  occurredAt: number
  type: string
  source: string
  idempotencyKey: string
  payload: Record<string, unknown>
  createdAt: number
}

export interface WorldDelivery {
  key: string
  at: number
  timelineIds?: string[]
}

export interface RelationshipDailyActivity {
  id: string
  userId: 'local'
  characterId: string
  localDate: string
  timezone: string
  status: 'lit' | 'missed'
  userMessageIds: string[]
  assistantReplyIds: string[]
  litAt: number
  idempotencyKey: string
  createdAt: number
  updatedAt: number
}

export interface RelationshipStreak {
  currentStreak: number
  longestStreak: number
  lastLitDate: string
  lastEvaluatedDate: string
  timezone: string
  updatedAt: number
}

/** What a role wrote about a day whose hours are no longer kept. */
export interface WrittenDay {
  characterId: string
  localDate: string
  text: string
}

export interface WorldState {
  schemaVersion: 3
  events: WorldEvent[]
  timelines: WorldTimeline[]
  /** Of each role the last ones, in their order; missing while there is none. */
  writtenDays?: WrittenDay[]
  notificationDeliveries: WorldDelivery[]
  relationshipDailyActivities: RelationshipDailyActivity[]
  relationshipStreaks: Record<string, RelationshipStreak>
}

export type BabyNeed = 'satiety' | 'energy' | 'comfort' | 'hygiene' | 'stimulation'

export interface Baby {
  id: string
  userId: 'local'
  coParentCharacterId: string
  name: string
  origin: 'incubation' | 'adoption' | 'family' | 'world_setting'
  status: 'active' | 'paused'
  bornAt: number
  timezone: string
  stage: 'newborn' | 'infant' | 'toddler' | 'child'
  appearanceSeed: string
  temperamentSeed: string
  appearanceTraits: string[]
  temperamentTraits: string[]
  needs: Record<BabyNeed, number>
  wellbeing: { healthState: 'healthy' | 'unwell'; moodState: string }
  attachment: { user: number; coParent: number }
  preferences: string[]
  catchphrases: string[]
  milestoneFlags: Record<string, boolean>
  lastSimulatedAt: number
  createdAt: number
  updatedAt: number
  version: number
}

export interface BabyEvent {
  id: string
  babyId: string
  type:
    | 'BABY_CREATED'
    | 'CARE_GIVEN'
    | 'AUTO_CARE_GIVEN'
    | 'MILESTONE_REACHED'
    | 'OUTING_RECORDED'
    | 'GIFT_RECEIVED'
    | 'HEALTH_EPISODE_STARTED'
    | 'HEALTH_EPISODE_RESOLVED'
    | 'MEMORY_LEARNED'
    | 'DAILY_SNAPSHOT_CREATED'
  actorType: 'user' | 'character' | 'system'
  actorId: string
  occurredAt: number
  localDate: string
  timezone: string
  payload: Record<string, unknown>
  idempotencyKey: string
  createdAt: number
}

export interface CareReceipt {
  idempotencyKey: string
  babyId: string
  actorType: BabyEvent['actorType']
  actorId: string
  action: string
  result: Record<string, unknown>
  occurredAt: number
}

export interface BabyDailySnapshot {
  id: string
  babyId: string
  localDate: string
  summary: string
  createdAt: number
}

export interface BabyNoticeDelivery {
  id: string
  babyId: string
  key: string
  sentAt: number
}

export interface BabySystem {
  schemaVersion: 1
  babies: Baby[]
  events: BabyEvent[]
  actionReceipts: CareReceipt[]
  dailySnapshots: BabyDailySnapshot[]
  notificationDeliveries: BabyNoticeDelivery[]
}

/** What a role's room holds on the phones. */
export interface LifeRoom {
  style: 'quiet' | 'vivid' | 'wood'
  title: string
  reading: string
  project: string
  music: string
  journal: string
  /** A small picture as a data URL, or nothing. */
  photo: string
}

/** An event of the baby that the user keeps, with all that its label needs: the log forgets. */
export interface Keepsake extends Pick<BabyEvent, 'type' | 'actorType' | 'actorId' | 'payload'> {
  eventId: string
  note: string
  /** When the event happened. */
  at: number
}

export interface StageTransition {
  stage: Baby['stage']
  at: number
}

/** What the nursery on the phones keeps beside the baby. */
export interface NurseryState {
  outfit: 'bunny' | 'bear' | 'stars'
  /** The toy last played with. */
  toy: 'rattle' | 'bear' | 'blocks' | 'book'
  /** The growth stage that the user has confirmed. */
  stage: Baby['stage']
  /** Growth stands still at `heldDays`. */
  hold: boolean
  heldDays?: number
  keepsakes: Keepsake[]
  transitions: StageTransition[]
}

/** The rooms by role id, the nurseries by baby id. What was never changed is missing and has its default. */
export interface SpacesState {
  version: 1
  rooms: Record<string, Partial<LifeRoom>>
  babies: Record<string, Partial<NurseryState>>
}

/** How old the nursery lets a baby be, in days. */
export interface GrowthPolicy {
  growthAgeDays: number
}
