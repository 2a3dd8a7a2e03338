/*
 * Builds the check for one character from a table of defaults, and holds the tables for the nested
 * records inside it. Plain fields need no line: `likeDefaults` takes both their type and their
 * fallback from the defaults. The lines written by hand cover lists, maps, nested records and
 * optional fields, and these use the fallbacks of their own shapes, with `prompt` as the
 * exception.
 */
import type { LookGalleryEntry, SelfAvatar, WornPicture } from '#src/journal/types'
import type {
  AffectionHistoryEntry,
  CardAge,
  EmotionChange,
  EmotionHistoryEntry,
  EmotionState,
} from '#src/relations/types'
import type {
  BrowserHistoryEntry,
  DailySlot,
  HeartTraceMemo,
  HeartTraceState,
  PhoneEntry,
  PhonePlace,
  ShopHistoryEntry,
  TraceLine,
} from '#src/role-phone/types'
import type { Character, PinnedNote } from '../types'
import {
  elsewhere,
  flag,
  kind,
  likeDefaults,
  list,
  map,
  number,
  optional,
  orNull,
  record,
  rows,
  text,
  texts,
  time,
  usually,
  words,
} from './shape-rules'

/**
 * Fields only, so that `selfAvatar` can spread them and add one more. The type is spelled out
 * because outside a `record` it would be inferred as 'chat' alone.
 */
const wornPicture = { code: text, source: kind<WornPicture['source']>('chat'), image: text, setAt: time }

/**
 * These go through `list`, so no id is made up for an entry without one. [{ id: 'a', score: 5 },
 * 7] keeps one entry, with `delta` 0, `createdAt` 0 and `source` 'ai'; the 7 goes.
 */
export const affectionHistoryShape = list(
  record<AffectionHistoryEntry>({
    id: text,
    score: number,
    delta: number,
    initial: optional(flag),
    major: optional(flag),
    reason: words,
    createdAt: time,
    source: kind('ai'),
  }),
)

/**
 * `kind` does not turn numbers into text as `text` does: a `key` of 3 becomes 'curiosity', while a
 * `label` of 3 becomes '3'.
 */
const emotionChange = record<EmotionChange>({ key: kind('curiosity'), label: text, from: number, to: number })

/**
 * An unreadable number falls out of `values` and no default takes its place, so a reader must
 * expect missing keys. If the whole state is past mending, `values` and `history` start empty.
 */
const emotionState = record<EmotionState>({
  values: map(number),
  reason: words,
  trigger: words,
  updatedAt: time,
  history: list(
    record<EmotionHistoryEntry>({
      id: text,
      changes: list(emotionChange),
      trigger: words,
      reason: words,
      createdAt: time,
    }),
  ),
})

const pinnedNote = record<PinnedNote>({
  id: text,
  conversationId: text,
  conversationTitle: text,
  messageId: text,
  role: kind('assistant'),
  content: words,
  createdAt: time,
  pinnedAt: time,
})

/**
 * One shape serves both the diary and the wishlist.
 */
const phoneEntries = rows(record<PhoneEntry>({ id: text, content: words, createdAt: time }))

export const shopHistoryShape = list(record<ShopHistoryEntry>({ id: text, at: time }))

/**
 * `pendingDaily` and `lastError` have three outcomes: null stays null, a missing field stays
 * missing, and a value such as 7 is left out, because the fallback of `optional` replaces the null
 * of `orNull`. The same holds for the moments, which are left out instead of becoming 0.
 */
const heartTraceState = record<HeartTraceState>({
  startedAt: optional(time),
  pendingDaily: optional(
    orNull(
      record<DailySlot>({
        key: text,
        scheduledAt: time,
        endAt: time,
        messages: list(record<TraceLine>({ role: kind('assistant'), content: words, createdAt: time })),
      }),
    ),
  ),
  dailyDay: optional(text),
  emotionAt: optional(time),
  idleUserAt: optional(time),
  proactiveAt: optional(time),
  retryAfter: optional(time),
  lastError: optional(orNull(record({ code: text, at: time }))),
})

/**
 * Each call builds a new table from the defaults it is given. `prompt` has a line although it is
 * plain: `words` keeps a prompt stored as a list or a record, where `text` would give it up for
 * the default.
 */
export const characterShape = (defaults: Character) =>
  likeDefaults(defaults, {
    prompt: usually(defaults.prompt, words),
    blockedIds: texts,
    aiAffection: elsewhere,
    emotionState,
    userAffection: elsewhere,
    characterAffection: elsewhere,
    phoneDiary: phoneEntries,
    phoneWishlist: phoneEntries,
    browserHistory: rows(
      record<BrowserHistoryEntry>({ id: text, title: text, url: text, site: text, createdAt: time }),
    ),
    pinnedNotes: rows(pinnedNote),
    shopCart: map(number),
    shopComments: map(words),
    shopHistory: shopHistoryShape,
    savedStickers: texts,
    embodiedState: elsewhere,
    worldProfile: elsewhere,

    signature: optional(words),
    selfLookAllowed: optional(flag),
    selfAvatar: optional(orNull(record<SelfAvatar>({ ...wornPicture, originalAvatar: text }))),
    selfBg: optional(orNull(record<WornPicture>(wornPicture))),
    lookGallery: optional(
      rows(
        record<LookGalleryEntry>({
          id: text,
          image: text,
          note: words,
          addedAt: time,
          sourceMessageId: optional(text),
        }),
      ),
    ),
    libraryHiddenIds: optional(texts),
    phoneMemos: optional(
      rows(
        record<HeartTraceMemo>({
          id: text,
          title: words,
          content: words,
          createdAt: time,
          trigger: optional(text),
          traceDay: optional(text),
          catchUp: optional(flag),
          offlineEventId: optional(text),
        }),
      ),
    ),
    phonePlaces: optional(rows(record<PhonePlace>({ id: text, name: words, address: words }))),
    heartTraceSettings: optional(elsewhere),
    heartTraceState: optional(heartTraceState),
    heartTraceRevision: optional(number),
    desireState: optional(elsewhere),
    androidWorldAutonomy: optional(flag),
    cardAge: optional(record<CardAge>({ card: number, isChild: optional(flag) })),
  })
