import type { BranchPoint, ChatMessage, Conversation, SummaryPiece, VoiceMessage } from '#src/agent/types'
import type { WalletTransfer } from '#src/role-phone/types'
import type { CityCard } from '#src/town/types'
import type { SongCard } from '#src/voice/types'
import {
  always,
  elsewhere,
  flag,
  kind,
  list,
  map,
  number,
  optional,
  orNull,
  record,
  rows,
  type Shape,
  text,
  time,
  words,
} from './shape-rules'

const transfer = record<WalletTransfer>({
  id: text,
  kind: kind('wechat'),
  direction: kind('toCharacter'),
  amount: number,
  note: words,
  senderName: text,
  receiverName: text,
  // Not "pending": a damaged card must not pay out once more.
  status: kind('received'),
  characterId: text,
  createdAt: time,
  settledAt: optional(time),
  settledBy: optional(kind('user')),
})

const song = record<SongCard>({
  trackId: text,
  title: text,
  artist: text,
  link: text,
  lyrics: text,
  cover: text,
  seconds: orNull(number),
  line: text,
  surrounding: text,
  kind: kind('share'),
  playing: flag,
})

const voice = record<VoiceMessage>({
  audioDataUrl: text,
  transcript: words,
  chineseTranslation: words,
  duration: number,
})

export const messageShape = record<ChatMessage>({
  id: text,
  conversationId: text,
  characterId: text,
  role: kind('assistant'),
  content: words,
  createdAt: time,
  image: optional(text),
  transfer: optional(orNull(transfer)),
  voiceNote: optional(record({ audioDataUrl: text, duration: number, tone: text, failed: optional(text) })),
  music: optional(song),
  cityCard: optional(
    record<CityCard>({
      placeId: optional(text),
      invitationId: optional(text),
      trackingRequestId: optional(text),
      key: optional(text),
    }),
  ),
  journal: optional(record({ date: text, entryId: optional(text), content: optional(words) })),
  event: optional(flag),
  embodied: optional(flag),
  eventLabel: optional(text),
  interaction: optional(kind('pat')),
  thinking: optional(words),
  usage: optional(
    orNull(
      record({
        tin: number,
        tout: number,
        cacheRead: number,
        cacheWrite: number,
        estimated: optional(flag),
        translationFallback: optional(flag),
      }),
    ),
  ),
  voiceMessage: optional(orNull(voice)),
  voiceMessages: optional(list(voice)),
  voiceFollowup: optional(words),
  unexecuted: optional(flag),
  brokenOff: optional(flag),
  toolsRan: optional(words),
  editedAt: optional(time),
  proactive: optional(flag),
  androidProactiveId: optional(text),
  offlineEventId: optional(text),
  serverPendingId: optional(text),
  runtimeActionId: optional(text),
  senderId: optional(text),
  senderName: optional(text),
  impersonatedByUser: optional(flag),
  lookChange: optional(record({ kind: kind('bg'), code: text, image: text })),
  selfLookDone: optional(flag),
  homeDesignDone: optional(flag),
})

const branchPoints: Shape<Record<string, BranchPoint>> = map({
  read: (value) => branchPoint.read(value),
  fallback: () => branchPoint.fallback(),
})

const branchPoint = record<BranchPoint>({
  versions: list(always(rows(messageShape))),
  activeIndex: number,
  descendants: list(always(branchPoints)),
})

const historyPoint = { count: number, fingerprint: text }

export const conversationShape = record<Conversation>({
  id: text,
  characterId: text,
  // Taken from the role when they are missing.
  characterName: elsewhere,
  characterAvatar: elsewhere,
  title: words,
  createdAt: time,
  updatedAt: time,
  branchPoints: optional(branchPoints),
  androidContextSummary: optional(record({ ...historyPoint, text: words, updatedAt: time })),
  androidContextCarry: optional(words),
  androidContextNotice: optional(text),
  androidSummaryDraft: optional(
    record({ provider: text, completed: list(record<SummaryPiece>({ system: text, material: text, text })) }),
  ),
  androidSummaryBaseline: optional(record({ ...historyPoint, updatedAt: time })),
  androidSummaryDeclined: optional(flag),
  androidSummarySnooze: optional(record({ ...historyPoint, until: time })),
})
