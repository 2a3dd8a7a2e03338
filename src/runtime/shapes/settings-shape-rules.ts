/*
 * Builds the check for the settings from a table of defaults, in the same way as the one for a
 * character. Groups such as `checkIn` and `periodTracker` call `likeDefaults` again with their own
 * part of the defaults, so only their fields that are not plain are written out. Profiles,
 * character and provider pass through untouched.
 */
import type { McpServer } from '#src/agent/types'
import type { OfflinePushSettings } from '#src/presence/types'
import type { ChildHint, RelationshipLink } from '#src/relations/types'
import type { PeriodLog, TransferNote } from '#src/role-phone/types'
import type { FavoriteSong } from '#src/voice/types'
import type { HomeNotice, HomeState } from '#src/widgets/types'
import type { Settings, UserProfile } from '../types'
import { shopHistoryShape } from './role-shape-rules'
import {
  elsewhere,
  flag,
  kind,
  likeDefaults,
  list,
  map,
  number,
  optional,
  record,
  rows,
  text,
  texts,
  time,
  words,
} from './shape-rules'

/**
 * With every field optional, an empty record is sound and a wrong field goes alone. In
 * `callStates` an entry with an unreadable `answeredAt` stays as an empty record, while one that
 * is no record goes.
 */
const offlinePushShape = record<OfflinePushSettings>({
  enabled: optional(flag),
  endpoint: optional(text),
  accessKey: optional(text),
  installId: optional(text),
  credentialVersion: optional(number),
  migrationKey: optional(text),
  pendingCredential: optional(text),
  pendingEndpoint: optional(text),
  calls: optional(flag),
  voipToken: optional(text),
  environment: optional(text),
  callStates: optional(map(record<{ answeredAt?: number }>({ answeredAt: optional(time) }))),
})

/**
 * Notices are read through `list`: their order stays, and one without `seq` is kept with 0.
 */
const homeNoticeShape = record<HomeNotice>({
  seq: number,
  at: time,
  text: words,
  key: optional(text),
  profileId: optional(text),
})

/**
 * { characterId: 'x', amount: 20 } is completed with the direction 'toCharacter'. A note without
 * an amount stays with 0; only an entry that is no record falls out of `openTransfers`.
 */
const transferNote = record<TransferNote>({
  direction: kind('toCharacter'),
  characterId: text,
  amount: number,
})

/**
 * In `tools` and `plannedTools` an unreadable entry is removed and not set to 'ask', because `map`
 * does not use the fallback of its shape. `userProfile` is written out so that `personality` and
 * `background` keep their words in whatever form; the price is that its missing fields do not come
 * from the defaults. In `childHint` the short `words` is both the name of the field and its shape.
 */
export const settingsShape = (defaults: Settings) =>
  likeDefaults(defaults, {
    profiles: elsewhere,
    character: elsewhere,
    provider: elsewhere,
    userProfile: record<UserProfile>({ name: text, avatar: text, personality: words, background: words }),
    formerUserNames: optional(texts),
    relationships: rows(
      record<RelationshipLink>({ id: text, left: words, type: words, right: words, background: words }),
    ),
    sharedMemory: likeDefaults(defaults.sharedMemory, { content: words }),
    childHint: optional(
      record<ChildHint>({
        day: text,
        words,
        isNoted: optional(flag),
        isPlain: optional(flag),
        ofAge: optional(flag),
      }),
    ),

    tools: map(kind('ask')),
    plannedTools: map(kind('ask')),
    mcpServers: rows(record<McpServer>({ id: text, name: text, url: text, token: text, enabled: flag })),

    checkIn: likeDefaults(defaults.checkIn, { lines: optional(texts), linesBy: optional(text) }),

    morningCall: likeDefaults(defaults.morningCall, { characterId: optional(text) }),
    periodTracker: likeDefaults(defaults.periodTracker, {
      logs: rows(record<PeriodLog>({ id: text, startDate: text, endDate: text })),
    }),
    openTransfers: map(transferNote),
    userShopCart: map(number),
    userShopHistory: shopHistoryShape,
    favoriteSongs: rows(record<FavoriteSong>({ id: text, title: text, artist: text, createdAt: time })),
    worldSystem: elsewhere,
    phoneZone: optional(text),

    homeNotices: optional(list(homeNoticeShape)),
    homeNoticeSeen: optional(map(time)),
    homeState: optional(record<HomeState>({ text: words, at: time })),
    offlinePush: optional(offlinePushShape),
    pushEndpoint: optional(text),
    pushToken: optional(text),
    imsgblackContactPhone: optional(text),
    imsgblackFontSize: optional(number),
    socialBackground: optional(text),
    socialGlassTone: optional(text),
    socialModelSyncConsent: optional(elsewhere),
  })
