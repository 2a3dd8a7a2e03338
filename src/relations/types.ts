import type { Settings } from '#src/runtime/types'

export interface AffectionHistoryEntry {
  id: string
  score: number
  delta: number
  initial?: boolean
  major?: boolean
  reason: string
  createdAt: number
  source: 'ai' | 'ai-live' | 'ai-initial' | 'user'
}

/** A score with its last changes; the role's private score of the user is null until first rated. */
export interface AffectionRecord {
  score: number | null
  history: AffectionHistoryEntry[]
  initialized?: boolean
  lastRatedAt?: number
  lastAttemptAt?: number
  initialRatingVersion?: number
  lastError?: string
}

export interface CharacterAffectionEntry {
  score: number
  history: AffectionHistoryEntry[]
}

/** One role in the panels of scores. */
export interface AffectionOverviewItem {
  profileId: string
  name: string
  avatar: string
  aiAffection: AffectionRecord
  userAffection: AffectionRecord
  characterAffectionStatus: {
    /** Roles that it has met and not rated yet. */
    missingCount: number
    lastAttemptAt: number
    lastError: string
  }
  characterAffection: (CharacterAffectionEntry & {
    targetProfileId: string
    name: string
    avatar: string
    deleted: boolean
  })[]
}

export interface BlockedCharacter {
  id: string
  name: string
  avatar: string
  deleted: boolean
}

export type EmotionKey =
  | 'longing'
  | 'heartache'
  | 'tenderness'
  | 'curiosity'
  | 'regret'
  | 'desire'
  | 'jealousy'
  | 'gloom'
  | 'anger'
  | 'mania'
  | 'loss_of_control'
  | 'possessiveness'
  | 'malice'
  | 'corruption'

export interface EmotionChange {
  key: EmotionKey
  label: string
  from: number
  to: number
}

export interface EmotionHistoryEntry {
  id: string
  changes: EmotionChange[]
  trigger: string
  reason: string
  createdAt: number
}

export interface EmotionState {
  values: Partial<Record<EmotionKey, number>>
  reason: string
  trigger: string
  updatedAt: number
  history: EmotionHistoryEntry[]
}

/** A role's emotions as their card shows them. */
export interface EmotionCard extends Pick<EmotionState, 'reason' | 'trigger' | 'updatedAt' | 'history'> {
  /** All of them, in the order of the table. */
  dimensions: { key: EmotionKey; label: string; value: number; source?: 'desire' }[]
  strongest: { key: EmotionKey; label: string; value: number } | null
  enabled: boolean
}

/** What the companion server makes of a role's emotions. */
export interface ServerEmotionState {
  characterId: string
  /** From 0 to 10: what the role shows, and what it feels. */
  scores: Record<string, { surface: number; inner: number }>
  revision: number
  updatedAt: string
}

export type DriveKey = 'attachment' | 'curiosity' | 'reflection' | 'duty' | 'social' | 'fatigue' | 'libido' | 'stress'

export type SenseKey = 'touch' | 'smell' | 'taste' | 'sound'

/** Drives and senses of a role's body; values 0..1, times in milliseconds. */
export interface EmbodiedState {
  schemaVersion: 1
  drives: Record<DriveKey, number>
  driveAt: number
  senses: Record<SenseKey, { value: number; label: string; at: number }>
  arousal: {
    value: number
    at: number
    refractoryUntil: number
    reserve: number
    reserveAt: number
    lastQuality: string
    lastOutput: string
    processedEventIds: string[]
    completedReleaseIds: string[]
  }
  lastIntimacyAt: number
  solo: {
    phase: 'idle' | 'warming' | 'completed'
    startedAt: number
    mode: 'recall' | 'fantasy' | 'mix' | ''
    chord: string
    pendingHandoff: string
    metrics: { at: number; mode: string; chord: string }[]
    lastInteractionAt: number
  }
}

export type EmbodiedIntent = 'rest' | 'solo_candidate' | 'comfort' | 'explore' | 'close' | 'tease' | 'steady'

/** A body at one moment, as screens show it. */
export interface EmbodiedSnapshot {
  drives: Record<DriveKey, number>
  senses: { key: SenseKey; label: string; value: number }[]
  arousal: number
  refractory: boolean
  intent: EmbodiedIntent
  solo: Pick<EmbodiedState['solo'], 'phase' | 'mode'>
  /** Or the user has refused desire. Then there is none to show, not even an empty bar. */
  minor: boolean
}

export interface DesireEvent {
  at: number
  type: 'release' | 'edge' | 'self' | 'change'
  delta: number
  before: number
  after: number
  note: string
}

export type DesireWant = 'closeness' | 'attention' | 'touch' | 'intimacy'

export interface DesireState {
  level: number
  want: DesireWant | ''
  updatedAt: number
  lastInteractionAt: number
  refractoryUntil: number
  lastReleaseAt: number
  lastSelfAt: number
  maxedSince: number
  edgeCount: number
  selfPendingMention: boolean
  events: DesireEvent[]
}

/** The desire meter as its panel shows it. */
export interface DesireView extends Pick<DesireState, 'level' | 'want' | 'refractoryUntil' | 'edgeCount'> {
  label: string
  line: string
  /** In a word. */
  state: string
  explicitness: Settings['desireExplicitness']
  /** Newest first, each with its line. */
  events: (DesireEvent & { text: string })[]
}

/** One long-term memory line of a role. */
export interface MemoryEntry {
  id: string
  characterId: string
  content: string
  source: 'user' | 'assistant' | 'import' | 'world_reflection'
  createdAt: number
  updatedAt?: number
  citySceneId?: string
  /** Names of the other roles whose words are in it. */
  heardFrom?: string[]
}

/** How far a file is read. */
export interface ImportProgress {
  /** Counted from 1. */
  chunk: number
  total: number
  /** Characters read before this chunk, and all of them. */
  processed: number
  length: number
}

export interface MemoryImportResult {
  ok: true
  /** Lines stored. */
  added: number
  /** Facts the model gave. */
  extracted: number
  /** New facts that the full memory could not take. */
  noRoom: number
  /** The facts were merged, for there were too many. */
  condensed: boolean
  /** Only the beginning of the text was read. */
  truncated: boolean
}

/** What a person or a role writes on a star. */
export interface StarCardFields {
  title: string
  body: string
  /** "YYYY-MM-DD" */
  cardDate: string
  tags: string[]
}

/** A moment that the user and a role keep together. */
export interface StarMapCard extends StarCardFields {
  id: string
  characterId: string
  source: 'user' | 'tool' | 'synced'
  toolCallId?: string
  createdAt: number
  updatedAt: number
  /** Once a companion server has the card. */
  serverId?: string
  /** Where it has that id; a server that was set up anew gives the same ones again. */
  serverPlace?: string
  /** The server is still to get this version. */
  unsent?: boolean
}

/** A card that is gone here and may still be on the server. */
export interface StarMapDeletion {
  characterId: string
  serverId: string
  serverPlace?: string
  requestId: string
}

export interface StarMapToolCall {
  characterId: string
  toolCallId: string
  digest: string
  cardId: string
  day: string
}

export type ImprintKind = 'truth' | 'action'

export interface RelationshipImprint {
  id: string
  characterId: string
  kind: ImprintKind
  actor: 'user' | 'assistant'
  level: number
  prompt: string
  answer: string
  status: 'completed' | 'skipped'
  createdAt: number
}

export interface RelationshipQuestion {
  id: string
  characterId: string
  kind: ImprintKind
  level: number
  text: string
  source: 'user' | 'assistant'
  createdAt: number
}

export interface GuessNumberGame {
  id: string
  characterId: string
  type: 'guess_number'
  secret: number
  attempts: number
  active: boolean
  createdAt: number
}

export interface GomokuGame {
  id: string
  characterId: string
  type: 'gomoku'
  status: 'playing' | 'paused' | 'abandoned' | 'completed'
  result: 'user' | 'assistant' | 'draw' | ''
  moveCount: number
  revision?: number
  lastComment: string
  recentMoves?: { player: number; row: number; col: number }[]
  createdAt: number
  updatedAt?: number
}

/** A named link of the user's relationship web. */
export interface RelationshipLink {
  id: string
  left: string
  type: string
  right: string
  background: string
}

/** What the user said in a chat as a child would, and the day. Nobody but the user gets to read it. */
export interface ChildHint {
  day: string
  words: string
  /** A role has noted this of the user, who may never have said it. */
  isNoted?: boolean
  /** It decides by itself, and stands in the shared memory; the user has yet to be told. Else the user is asked. */
  isPlain?: boolean
  /** The user has answered that he is 18 or older: it closes nothing, and nothing else is asked. */
  ofAge?: boolean
}

/** What a role's own model made of its card, which states no age. Once the card reads otherwise, it says nothing. */
export interface CardAge {
  /** Its hash. */
  card: number
  /** Missing while a role that was to speak has no answer; until there is one, it is taken for a child. */
  isChild?: boolean
}

/** Words that read as a minor's, and where they stand. */
export interface MinorSign {
  place: 'persona' | 'remark' | 'life' | 'user' | 'relationships' | 'memory' | 'sharedMemory' | 'chat'
  words: string
  /** Set where the words leave it open: the age of 18 or more of this person, or of each, would settle it. */
  ageOf?: 'role' | 'cast' | 'user'
  /** Beside `ageOf`: all that is said of this person sounds more like an adult, but not enough to be believed. */
  leansToAdult?: boolean
  /** The words decide by themselves, and no age of 18 or more beside them lets them be about another. */
  lacksAge?: boolean
  /** When it was said in a chat. */
  day?: string
  /** The user's own plain statement. */
  isOwn?: boolean
  /** What a role has noted of the user. It may be a mistake, so he is asked. */
  isNoted?: boolean
}
