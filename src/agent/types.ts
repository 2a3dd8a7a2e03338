import type { WalletTransfer } from '#src/role-phone/types'
import type { Frozen } from '#src/runtime/basics/frozen-rules'
import type { ProviderConfig } from '#src/runtime/types'
import type { CityCard } from '#src/town/types'
import type { SongCard } from '#src/voice/types'

/** One chat between the user and one role. */
export interface Conversation {
  id: string
  characterId: string
  characterName: string
  characterAvatar: string
  title: string
  createdAt: number
  updatedAt: number
  /** Keyed by the anchor: the id of the message after which the versions differ, or "__root__". */
  branchPoints?: Record<string, BranchPoint>
  /** Stands for the conversation's first messages, as long as they are the same. */
  androidContextSummary?: HistoryPoint & { text: string; updatedAt: number }
  /** What an earlier conversation handed over to this one. */
  androidContextCarry?: string
  /** Why the last summary failed. */
  androidContextNotice?: string
  androidSummaryDraft?: SummaryDraft
  /** Where the last summary ended that the user was asked for. */
  androidSummaryBaseline?: HistoryPoint & { updatedAt: number }
  androidSummaryDeclined?: boolean
  androidSummarySnooze?: HistoryPoint & { until: number }
}

/** A chat with its messages, as the page shows them. They are the stored ones, for there may be very many; the list is a copy. */
export interface FullConversation extends Conversation {
  messages: readonly ChatMessage[]
}

/** A place in a conversation, valid while its first `count` messages have that fingerprint. */
export interface HistoryPoint {
  count: number
  fingerprint: string
}

/** One accepted answer of the summary model. */
export interface SummaryPiece {
  system: string
  material: string
  text: string
}

/** What an unfinished summary has reached, with one model service. */
export interface SummaryDraft {
  provider: string
  completed: SummaryPiece[]
}

/** The older messages become a summary now; ask later; never ask in this chat; go on without an answer. */
export type SummaryChoice = 'organize' | 'snooze' | 'skip' | 'defer'

/** The detail of `vemo-android-summary-choice`. A screen that takes the question sets `handled` at once. */
export interface SummaryChoiceRequest {
  conversationId: string
  /** Of the turn that waits for the answer. */
  signal?: AbortSignal
  /** The user has said yes a short while ago: whether he sees the chat is all there is to ask. */
  isAgreedTo: boolean
  choose(choice: SummaryChoice): void
  handled: boolean
}

export const ROOT_ANCHOR = '__root__'

export interface BranchPoint {
  versions: ChatMessage[][]
  activeIndex: number
  descendants: Record<string, BranchPoint>[]
}

export type AffectionateActionName = 'pat' | 'kiss' | 'touch'

/** A gesture between the user and a role. */
export interface AffectionateAction {
  action: AffectionateActionName
  label: string
  actor: 'user' | 'assistant'
  eventLabel: string
  content: string
}

/** A message of any chat: one-to-one, group ("group") or between two roles ("ai-friend-chat"). */
export interface ChatMessage extends Frozen<MessageFields> {}

interface MessageFields {
  id: string
  conversationId: string
  /** The role's id, or the marker of a group chat or of a chat between two roles. */
  characterId: string
  role: 'user' | 'assistant'
  content: string
  createdAt: number
  /** A stored media path, a data URL, or empty. */
  image?: string
  transfer?: WalletTransfer | null
  voiceNote?: VoiceNote
  music?: SongCard
  cityCard?: CityCard
  journal?: JournalRef
  /** Something that happened, shown as a line and not as a bubble. */
  event?: boolean
  embodied?: boolean
  eventLabel?: string
  interaction?: AffectionateActionName
  thinking?: string
  usage?: TokenUsage | null
  voiceMessage?: VoiceMessage | null
  voiceMessages?: VoiceMessage[]
  voiceFollowup?: string
  /** The text claims a finished action although no tool ran. */
  unexecuted?: boolean
  /** What was read of a reply that did not come to its end: it was stopped or cut short, or the service was lost. */
  brokenOff?: boolean
  /** What tools have done for this reply, or for one that failed before it could answer this message or replace it. */
  toolsRan?: string
  editedAt?: number
  /** Written by the role without a turn of the user. */
  proactive?: boolean
  androidProactiveId?: string
  offlineEventId?: string
  serverPendingId?: string
  runtimeActionId?: string
  senderId?: string
  senderName?: string
  impersonatedByUser?: boolean
  lookChange?: { kind: 'bg' | 'avatar'; code: string; image: string }
  selfLookDone?: boolean
  homeDesignDone?: boolean
}

export interface TokenUsage {
  tin: number
  tout: number
  cacheRead: number
  cacheWrite: number
  /** The service reported nothing; the counts are the app's own estimate. */
  estimated?: boolean
  translationFallback?: boolean
}

export interface VoiceNote {
  audioDataUrl: string
  duration: number
  tone: string
  failed?: string
}

export interface VoiceMessage {
  audioDataUrl: string
  transcript: string
  chineseTranslation: string
  duration: number
}

export interface JournalRef {
  date: string
  entryId?: string
  content?: string
}

export interface ChatActivity {
  type: 'gomoku'
  characterId?: string
  moveCount: number
  turn: 'assistant' | 'user'
  result: 'user' | 'assistant' | 'draw' | ''
  recentMoves?: { row: number; col: number; player: number }[]
}

export interface ChatSendPayload {
  conversationId?: string
  message?: string
  image?: string
  libraryImageId?: string
  transfer?: { amount: number | string; note?: string }
  voiceNote?: { audio: string; duration?: number; tone?: string; failed?: string }
  interaction?: AffectionateActionName
  music?: SongCard
  journal?: { entryId?: string; date?: string }
  cityCard?: { placeId: string; invitationId?: string }
  mode?: 'voice' | 'text'
  /** In a call: the sentence at which the role fell silent before it had said all. */
  brokenOffAt?: string
  activity?: ChatActivity
  localDate?: string
}

export interface ChatStreamCallbacks {
  /** Settles when an earlier reply of the chat has ended. What is sent is stored at once, and answered then. */
  earlier?: Promise<void>
  /** The message is stored. When it `mayTellAge`, a role that has not heard it may not know that it speaks with a child. */
  onConversation?(conversationId: string, mayTellAge?: boolean): void
  onDelta?(delta: string, fullText: string): void
  /** The reply is whole. The role is only asked about it, and may yet add something. */
  onWhole?(): void
  /** What it has done stands in the call's `toolExecutions`; the reply goes on. */
  onToolRan?(): void
  onThinking?(delta: string, fullText: string): void
  signal?: AbortSignal
  nativeSystemCall?: boolean
}

/** A message is in that chat, but not in the phone's storage: it lasts as long as the app stays open. */
export interface UnsavedError extends Error {
  unsavedIn: string
}

export interface ChatTurnResult {
  conversationId: string
  messageId?: string
  reply: string
  thinking: string
  usage: TokenUsage | null
  voiceMessage: VoiceMessage | null
  voiceMessages: readonly VoiceMessage[]
  voiceFollowup: string
  transfer: WalletTransfer | null
}

/** What a model call is given: chat messages, or texts made for the one call. */
export type CallMessage = Pick<ChatMessage, 'role' | 'content'> &
  Partial<ChatMessage> & {
    /** The data URL of `image` where the model sees it. Without one it reads a note in its place. */
    picture?: string
  }

export interface ModelCallOptions extends ChatStreamCallbacks {
  /** The role the call acts for: its provider, its tools, its records. The active role when missing. */
  roleId?: string
  /** The user's own chat with the role: only there are some tools offered. */
  ownChat?: boolean
  /** The conversation that tools of this call belong to; the session key when missing. */
  conversationId?: string
  provider?: ProviderConfig
  /** Takes the place of a system prompt that tells of tools, for a service that takes none. */
  systemWithoutTools?(): string
  enabledToolNames?: string[]
  disabledToolNames?: string[]
  requiredToolName?: string
  enforceExplicitTool?: boolean
  /** No tools at all (one-shot calls only). */
  tools?: false
  /** One-shot calls only: stops the call, tool rounds included, and fails with the code "model_timeout". */
  timeLimitMs?: number
  /** The other roles of this device that take part. A minor among them, or an unknown id, brings the rule for minors. */
  participantIds?: string[]
  ofChild?: boolean
  replacedIds?: ReadonlySet<string>
  toAnswer?: readonly ChatMessage[]
  /** Send through the web view's own HTTP client, and through the phone's only if that fails. */
  browserTransport?: boolean
  /** The app itself has just run a tool for this turn, so the reply may say that it is done. */
  actedBefore?: boolean
  /** Filled while tools run, so that the caller knows what they did even when the call fails. */
  toolExecutions?: ToolExecution[]
}

export interface ToolExecution {
  name: string
  output: unknown
}

export interface DesireTag {
  delta: number
  event: 'none' | 'edge' | 'release' | 'self'
  note: string
}

/** Stands for a reply without any text. */
export const EMPTY_REPLY = '(空回复)'

export interface ModelReply {
  text: string
  thinking: string
  usage: TokenUsage
  toolExecutions: ToolExecution[]
  unexecuted?: boolean
  /** It ends where its model may say no more, not where the role has finished. */
  isCut?: boolean
  desireTag?: DesireTag | null
}

export type JsonSchema = Record<string, unknown>

export interface ToolDefinition {
  name: string
  title: string
  description: string
  inputSchema: JsonSchema
}

/** An entry of the list that one call offers. */
export interface ListedTool extends ToolDefinition {
  source: 'local' | 'mcp'
  serverId?: string
  originalName?: string
}

export type ToolPermission = 'allow' | 'ask' | 'deny'

/** Whom a tool acts for. It travels with the call; nothing reads a "current" role. */
export interface ToolContext {
  roleId: string
  conversationId: string
  ownChat?: boolean
  /** The other roles that take part. */
  participantIds?: string[]
  /** The talk may be about a child: nothing for adults is offered, and no prompt tells of desire. */
  ofChild?: boolean
  /** Messages of the chat that go when the reply is there. To a tool they are gone already. */
  replacedIds?: ReadonlySet<string>
  /** What the role answers, the newest message last. Missing where it speaks of its own accord. */
  toAnswer?: readonly ChatMessage[]
  /** What a role that speaks first is told to do. */
  instruction?: string
}

/** A tool call that the app decided on, not the model. */
export interface ToolRequest {
  name: string
  args: Record<string, unknown>
}

export interface ToolFailure {
  ok: false
  error: string
  tool: string
  instruction: string
  note?: string
}

export interface McpServer {
  id: string
  name: string
  url: string
  token: string
  enabled: boolean
}
