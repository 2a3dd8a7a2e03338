/*
 * Checks and mends the stored database record field by field; `dataShape` at the end puts the
 * tables together. It passes its lists and maps to `rows`, `list` and `map`, which read entry by
 * entry, so a broken field costs itself and not its neighbours. A sound value comes back as the
 * very same object, while a mended one is copied along with the records and lists around it. A
 * required field past mending gets its fallback, an optional one is left out.
 */
import type {
  GomokuGame,
  GuessNumberGame,
  MemoryEntry,
  RelationshipImprint,
  RelationshipQuestion,
  StarMapCard,
  StarMapDeletion,
  StarMapToolCall,
} from '#src/relations/types'
import type { AiFriendship, ListedProduct } from '#src/role-phone/types'
import type {
  GroupChat,
  HiddenServerMoment,
  Moment,
  MomentBrowseCursor,
  MomentComment,
  MomentServerInfo,
  SocialAccount,
} from '#src/social/types'
import type { MapPlace, MapPlaceVisit } from '#src/town/types'
import { recordOf } from '../basics/value-rules'
import type { AgentDb, Anniversary, CalendarEvent, Mood, Note, Reminder } from '../types'
import { conversationShape, messageShape } from './chat-shape-rules'
import {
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
  texts,
  time,
  usually,
  words,
} from './shape-rules'
import { spacesShape } from './spaces-shape-rules'

/**
 * Plain tables of fields to spread into a `record`, not shapes themselves. A missing `createdAt`
 * becomes 0, and a missing id is filled in by `rows`, not here.
 */
const made = { id: text, createdAt: time }
const owned = { ...made, characterId: text }

const memoryEntry = record<MemoryEntry>({
  ...owned,
  content: words,
  source: kind('user'),
  updatedAt: optional(time),
  citySceneId: optional(text),
  heardFrom: optional(texts),
})

/**
 * Unlike in a memory entry, `updatedAt` is required: a card without it gets 0 instead of staying
 * without. A `tags` value of 'rain' becomes ['rain'].
 */
const starCard = record<StarMapCard>({
  ...owned,
  title: words,
  body: words,
  cardDate: text,
  tags: texts,
  source: kind('user'),
  toolCallId: optional(text),
  updatedAt: time,
  serverId: optional(text),
  serverPlace: optional(text),
  unsent: optional(flag),
})

const guessGame = record<GuessNumberGame>({
  ...owned,
  type: kind('guess_number'),
  secret: number,
  attempts: number,
  active: flag,
})

/**
 * A move that is no record falls out of `recentMoves`, but one that lacks its `col` stays and gets
 * column 0. If `recentMoves` is no list at all, the field is left out and the game stays.
 */
const gomokuGame = record<GomokuGame>({
  ...owned,
  type: kind('gomoku'),
  status: kind('abandoned'),
  result: kind(''),
  moveCount: number,
  revision: optional(number),
  lastComment: words,
  recentMoves: optional(list(record({ player: number, row: number, col: number }))),
  updatedAt: optional(time),
})

/**
 * The spread brings the fallback of the guessing game; only `read` has to choose between the two
 * tables.
 */
const game: Shape<GuessNumberGame | GomokuGame> = {
  ...guessGame,
  // Everything but 'gomoku' goes to the guessing table, a missing type included. So { type:
  // 'chess' } keeps its type, since `kind` lets unknown names through, and gains `secret` 0,
  // `attempts` 0 and `active` false.
  read: (value) => (recordOf(value).type === 'gomoku' ? gomokuGame : guessGame).read(value),
}

/**
 * A missing level becomes 1, where a bare `number` would give 0.
 */
const imprint = record<RelationshipImprint>({
  ...owned,
  kind: kind('truth'),
  actor: kind('user'),
  level: usually(1, number),
  prompt: words,
  answer: words,
  status: kind('completed'),
})

const question = record<RelationshipQuestion>({
  ...owned,
  kind: kind('truth'),
  level: usually(1, number),
  text: words,
  source: kind('user'),
})

/**
 * Member ids that are neither text nor number go: ['a', null, 7] becomes ['a', '7']. An unreadable
 * entry in `memberJoinedAt` goes alone and does not touch `memberIds`.
 */
const groupChat = record<GroupChat>({
  ...made,
  title: words,
  memberIds: texts,
  memberJoinedAt: optional(map(time)),
  updatedAt: time,
  avatar: optional(text),
  unreadSince: optional(time),
})

const comment = record<MomentComment>({
  ...made,
  authorId: text,
  authorName: text,
  content: words,
  replyToId: optional(text),
  replyToName: optional(text),
  voice: optional(record({ dataUrl: text, duration: number })),
})

/**
 * `seq` is kept as text, so a stored 12 is read as '12'.
 */
const momentOnServer = record<MomentServerInfo>({
  id: text,
  scope: text,
  userId: text,
  characterId: text,
  seq: text,
  visibility: kind('friends'),
  own: flag,
  likeCount: number,
  commentCount: number,
})

/**
 * A voice past mending becomes null here, because `orNull` keeps the field required; in a comment
 * the same damage leaves the field out.
 */
const moment = record<Moment>({
  ...made,
  authorId: text,
  authorName: optional(text),
  content: words,
  image: text,
  images: texts,
  voice: orNull(record({ dataUrl: text, duration: number, text: words })),
  likes: texts,
  likeNames: optional(texts),
  comments: rows(comment),
  hiddenFromIds: texts,
  unheard: optional(flag),
  forFew: optional(flag),
  server: optional(momentOnServer),
})

/**
 * `optional` replaces the fallback of `kind`, so 'legacy' is not written into a note whose author
 * is missing or unreadable.
 */
const note = record<Note>({
  ...made,
  kind: kind('note'),
  date: text,
  title: words,
  content: words,
  author: optional(kind('legacy')),
  authorName: optional(text),
  characterId: optional(text),
  replyTo: optional(text),
  updatedAt: optional(time),
})

const calendarEvent = record<CalendarEvent>({
  ...owned,
  title: words,
  description: words,
  location: words,
  startAt: time,
  endAt: time,
  allDay: flag,
  calendarName: text,
  source: kind('local'),
})

const shopProduct = record<ListedProduct>({
  id: text,
  name: words,
  price: number,
  emoji: text,
  cat: optional(text),
  desc: optional(words),
  sold: optional(number),
  tag: optional(text),
  byr: optional(flag),
  img: optional(text),
  bg: optional(text),
  listedBy: optional(text),
  listedByName: optional(text),
  listedAt: optional(time),
})

/**
 * Coordinates fall back to null, since 0 would be a real place on the map. Visits have no id and
 * therefore go through `list`.
 */
const mapPlace = record<MapPlace>({
  ...made,
  name: words,
  category: kind('other'),
  note: words,
  locationText: words,
  lat: orNull(number),
  lng: orNull(number),
  images: texts,
  visits: list(record<MapPlaceVisit>({ who: text, whoName: words, note: words, at: time })),
  updatedAt: time,
})

/**
 * Every field of `AgentDb` needs a line here, or the compiler complains. Fields marked `elsewhere`
 * pass unchecked, and nothing is filled in when they are missing. A missing `worldSystem` or
 * `babySystem` still counts as a missing required field, so the top record is then copied at each
 * reading; a missing `iosCity` is not.
 */
export const dataShape = record<AgentDb>({
  conversations: rows(conversationShape),
  messages: rows(messageShape),
  unreadAges: optional(texts),
  memory: words,
  memoriesByCharacter: map(words),
  memoryEntries: rows(memoryEntry),
  starMapCards: rows(starCard),
  starMapToolCalls: list(
    record<StarMapToolCall>({ characterId: text, toolCallId: text, digest: text, cardId: text, day: text }),
  ),
  starMapDeletions: list(
    record<StarMapDeletion>({ characterId: text, serverId: text, serverPlace: optional(text), requestId: text }),
  ),
  groupChats: rows(groupChat),
  moments: rows(moment),
  socialAccount: optional(record<SocialAccount>({ place: text, userId: text })),
  momentBlocks: optional(map(texts)),
  momentBlockNames: optional(map(text)),
  momentBrowse: optional(
    map(map(record<MomentBrowseCursor>({ day: text, count: number, since: text, forFew: optional(texts) }))),
  ),
  hiddenServerMoments: optional(
    list(record<HiddenServerMoment>({ baseUrl: text, id: text, textHash: number, roleIds: texts })),
  ),
  moods: rows(record<Mood>({ ...made, date: text, emoji: text, note: words, updatedAt: optional(time) })),
  anniversaries: rows(record<Anniversary>({ ...owned, title: words, date: text, repeat: flag, note: words })),
  notes: rows(note),
  reminders: rows(record<Reminder>({ ...made, madeBy: optional(text), title: words, at: text })),
  calendarEvents: rows(calendarEvent),
  games: rows(game),
  relationshipImprints: rows(imprint),
  relationshipQuestions: rows(question),
  aiFriendships: rows(record<AiFriendship>({ ...made, memberIds: texts, lastChatAt: time })),
  shopProducts: rows(shopProduct),
  shopImageOverrides: map(text),
  worldSystem: elsewhere,
  mapPlaces: rows(mapPlace),
  babySystem: elsewhere,
  iosCity: optional(elsewhere),
  iosSpaces: optional(spacesShape),
})
