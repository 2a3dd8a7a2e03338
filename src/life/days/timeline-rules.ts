/*
 * Builds one day of a role from chats, dates, plans and habits, and checks it. generateTimeline
 * lays down what is real first, fits plans and then habits into the time that is left, evens out
 * the number of blocks, sets moods, and turns minutes into instants. Until that last step, blocks
 * carry local minutes from 0 to 1440. What is placed earlier keeps its time, so the order of the
 * steps decides who gets a contested minute. The fault check that ends the work is also offered to
 * callers, as a result instead of an exception.
 */
import { DAY_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { seededId, seededPick } from '../seed-rules'
import type { TimelineEntry, WorldProfile, WorldSettings, WorldTimeline } from '../types'
import { boundsOfDate, localDateInZone, minuteOfDayInZone, zonedInstant } from '../zone-rules'
import { type Block, inOrder, isOwn, lengthOf, minuteOfDay, piecesOf } from './block-rules'
import type { DayFacts, RoleDay } from './texts/day-fact-rules'
import { SHORTEST_BLOCK, templateDay } from './texts/day-template-rules'
import { DETAILS, MISSING_YOU } from './texts/day-text-rules'
import { mentionLimit, withMoods } from './texts/mood-rules'

const FEWEST_ENTRIES = 10
const MOST_ENTRIES = 16
/**
 * Bounds the rounds of splitting or joining; each round changes the number of blocks by one.
 */
const MOST_STEPS = 40

/** The minutes of the day that something real took; what lies outside that day is left out. */
const minutesTaken = (startAt: number, endAt: number, { localDate, timezone }: RoleDay) => {
  const day = boundsOfDate(localDate, timezone)
  const within = (at: number) => Math.min(day.end, Math.max(day.start, at))
  // An end at or before the start is first moved to a minute after it; then both are held to the
  // bounds of the day.
  const [start, end] = [within(startAt), within(Math.max(endAt, startAt + MINUTE_MS))]
  const startMinute = Math.floor(minuteOfDayInZone(start, timezone))
  // Reads the last millisecond that still belongs to the span, so that an end on a full minute
  // does not count the minute after it as begun.
  const lastMinute = Math.ceil(minuteOfDayInZone(Math.max(start, end - 1), timezone))
  // The end of the day is written as 1440, as midnight itself would read as 0. Otherwise the end
  // comes after the start even when clocks go back: a chat from 01:50 to the second 01:10 gives
  // 110 and 111.
  return {
    startMinute: minuteOfDay(startMinute),
    endMinute: minuteOfDay(end === day.end ? 1440 : Math.max(lastMinute, startMinute) + 1),
  }
}

/** What really happened. Where two things meet, a chat goes before a date, and an earlier one before a later one. */
const realBlocks = (day: RoleDay, { userSegments, calendarAnchors }: DayFacts): Block[] => {
  const noMood = { isUserPresent: true, moodType: '', moodText: '' }
  const chats = userSegments.map(
    ({ startAt, endAt, messageIds }): Block => ({
      ...minutesTaken(startAt, endAt, day),
      activityType: 'user_interaction',
      title: '和用户聊天',
      description: '一次真实发生的互动。',
      location: 'Vemo',
      source: 'observed',
      sourceEventIds: messageIds.map((id) => `message:${id}`),
      ...noMood,
    }),
  )
  const dates = calendarAnchors.map(
    ({ id, startAt, endAt, title, description, location }): Block => ({
      ...minutesTaken(startAt, endAt, day),
      activityType: 'appointment',
      title,
      description: description || '已经确认的共同约定。',
      location,
      source: 'existing_calendar',
      sourceEventIds: [id],
      ...noMood,
    }),
  )
  const byStart = (one: Block, other: Block) => one.startMinute - other.startMinute
  const taken: Block[] = []
  // A block gets only what those before it left. A date from 14:05 to 14:10 within a chat from
  // 14:00 to 14:40 leaves no piece and drops out.
  for (const block of [...chats.sort(byStart), ...dates.sort(byStart)]) taken.push(...piecesOf(block, taken))
  return inOrder(taken)
}

/** Plans keep all but the time that something real took. A piece that is cut off is an entry of its own. */
const plannedBlocks = ({ localDate, timezone }: RoleDay, planned: TimelineEntry[], real: Block[]): Block[] => {
  const { start, end } = boundsOfDate(localDate, timezone)
  const minuteAt = (at: number) => (at === end ? 1440 : minuteOfDay(minuteOfDayInZone(at, timezone)))
  // A plan that reaches over either bound of the day is left out whole, not trimmed.
  return planned
    .filter(({ startAt, endAt }) => startAt >= start && endAt <= end)
    .flatMap(({ startAt, endAt, participants: _, sortOrder: __, ...plan }) => {
      const block: Block = { ...plan, startMinute: minuteAt(startAt), endMinute: minuteAt(endAt) }
      // Moods are drawn again for the whole day. An old one kept here would escape the count in
      // withMoods and could take the day over the limit on thoughts of the user.
      const pieces = piecesOf({ ...block, moodType: '', moodText: '' }, real)
      // Short remnants go, unless nothing longer is left: then the first piece stays, so that the
      // plan does not vanish. A plan that is covered entirely has no piece and does vanish.
      const long = pieces.filter((piece) => lengthOf(piece) >= SHORTEST_BLOCK)
      // The first piece keeps the id of the plan, by which it can be found again. Later ones get
      // an id from the plan and their own start, so that no two entries share one.
      return (long.length ? long : pieces.slice(0, 1)).map((piece, at) =>
        at ? { ...piece, id: seededId('timeline_entry', `${plan.id}:${piece.startMinute}`) } : piece,
      )
    })
}

/** Halves the longest stretches of a day that has too few. */
const divided = (given: Block[], seed: string): Block[] => {
  const blocks = [...given]
  for (let steps = 0; blocks.length < FEWEST_ENTRIES && steps < MOST_STEPS; steps += 1) {
    // Among equally long blocks the earliest is split first, as the sort is stable.
    const longest = blocks
      .filter((block) => isOwn(block) && DETAILS[block.activityType] && lengthOf(block) >= 30)
      .sort((one, other) => lengthOf(other) - lengthOf(one))[0]
    if (!longest) break
    // Half the length, rounded to ten minutes: 102 minutes split into 50 and 52, and 30 into 20
    // and 10.
    const middle = longest.startMinute + 10 * Math.round(lengthOf(longest) / 20)
    const details = DETAILS[longest.activityType]!
    const [title, description] = seededPick(seed, `detail-split:${longest.startMinute}`, details)
    // The first half keeps its text and the second takes the drawn one. Replacing in place keeps
    // the blocks in order.
    blocks.splice(
      blocks.indexOf(longest),
      1,
      { ...longest, endMinute: middle },
      { ...longest, startMinute: middle, title, description },
    )
  }
  return blocks
}

/** Joins the shortest neighbours of a day that has too many. A meal never becomes a part of the work before it. */
const joined = (given: Block[]): Block[] => {
  const blocks = [...given]
  for (let steps = 0; blocks.length > MOST_ENTRIES && steps < MOST_STEPS; steps += 1) {
    // Only neighbours of the same activity that touch can be joined. A chat or a gap between them
    // keeps them apart, so a busy day may stay above the maximum.
    const pairs = blocks.flatMap((first, at) => {
      const second = blocks[at + 1]
      const isSame = second && isOwn(first) && isOwn(second) && first.activityType === second.activityType
      const touch = isSame && first.endMinute === second.startMinute
      return touch ? [{ at, endMinute: second.endMinute, length: second.endMinute - first.startMinute }] : []
    })
    const shortest = pairs.sort((one, other) => one.length - other.length)[0]
    if (!shortest) break
    // The joined block keeps the text of the first; that of the second is lost.
    blocks.splice(shortest.at, 2, { ...blocks[shortest.at]!, endMinute: shortest.endMinute })
  }
  return blocks
}

/**
 * Blocks that bring an id of their own keep it, because their fields are spread over the computed
 * one.
 */
const entriesOf = (blocks: Block[], { localDate, timezone }: RoleDay): TimelineEntry[] => {
  const { start, end } = boundsOfDate(localDate, timezone)
  // On a day of 23 or 25 hours, adding minutes to its start would be an hour off after the change,
  // so each minute is looked up in the zone.
  const isPlainDay = end - start === DAY_MS
  const instant = (minute: number) =>
    isPlainDay ? start + minute * MINUTE_MS : zonedInstant(localDate, minute, timezone)
  // The numbering comes after the filter and so has no holes. An entry with the user survives the
  // missing hour and lasts at least a minute.
  return (
    blocks
      .map((block) => ({ ...block, startAt: instant(block.startMinute), endAt: instant(block.endMinute) }))
      // The night on which the clocks go forward swallows what was to happen in the missing hour.
      .filter(({ startAt, endAt, isUserPresent }) => isUserPresent || startAt < endAt)
      .map(({ startMinute, endMinute, startAt, endAt, ...block }, sortOrder) => ({
        id: seededId(
          'timeline_entry',
          `${localDate}:${timezone}:${block.source}:${startMinute}:${endMinute}:${block.title}:${sortOrder}`,
        ),
        startAt,
        endAt: Math.max(endAt, startAt + MINUTE_MS),
        ...block,
        title: cutText(block.title, 120),
        description: cutText(block.description, 500),
        location: cutText(block.location, 120),
        participants: block.isUserPresent ? ['user'] : [],
        sortOrder,
      }))
  )
}

export type Validity = { ok: true } | { ok: false; reason: string }

export interface ValidityRules {
  date: string
  timezone: string
  /** Each must stand in an entry. */
  hardSourceIds?: string[]
  userMentionLimit?: number
}

const faultOf = (
  { entries }: Pick<WorldTimeline, 'entries'>,
  { date, timezone, hardSourceIds = [], userMentionLimit = 1 }: ValidityRules,
): string | undefined => {
  if (!entries.length) return '日程为空'
  const day = boundsOfDate(date, timezone)
  let last = Number.NEGATIVE_INFINITY
  for (const { startAt, endAt } of entries) {
    // Written as a negation so that NaN fails as well.
    if (!(Number.isFinite(startAt) && Number.isFinite(endAt) && startAt < endAt)) return '日程时间无效'
    // Entries must stand in order. They may touch or leave gaps, but not overlap.
    if (startAt < last) return '日程条目重叠'
    if (startAt < day.start || startAt >= day.end) return '日程越过本地日期边界'
    last = endAt
  }
  // One entry may stand for several sources, such as all messages of a chat.
  const found = new Set(entries.flatMap(({ sourceEventIds }) => sourceEventIds))
  if (hardSourceIds.some((id) => !found.has(id))) return '硬锚点缺失'
  const thoughts = entries.filter(({ moodType }) => moodType === MISSING_YOU)
  if (thoughts.length > mentionLimit(userMentionLimit)) return '用户相关心情超过每日上限'
}

export const validateTimeline = (timeline: Pick<WorldTimeline, 'entries'>, rules: ValidityRules): Validity => {
  const reason = faultOf(timeline, rules)
  return reason === undefined ? { ok: true } : { ok: false, reason }
}

export interface DayPlan extends RoleDay {
  characterName: string
  worldProfile: WorldProfile
  worldSettings: WorldSettings
  facts: DayFacts
  /** Hours of the day as it is stored, which the role or the town has given something of their own. */
  planned: TimelineEntry[]
  talkedYesterday: boolean
  now: number
}

/**
 * One day of a role: its habits, cut around its plans and what really happened. The same input always gives the same
 * day.
 */
export const generateTimeline = (plan: DayPlan): WorldTimeline => {
  const { characterId, characterName, localDate, timezone, worldProfile, worldSettings, facts, now } = plan
  // A new template version changes the seed, and with it all that is drawn for the day.
  const seed = `${characterId}:${localDate}:${worldSettings.templateVersion}`
  const real = realBlocks(plan, facts)
  const fixed = [...real, ...plannedBlocks(plan, plan.planned, real)]
  const own = templateDay({ profile: worldProfile, date: localDate, seed })
    .flatMap((block) => piecesOf(block, fixed))
    .filter((piece) => lengthOf(piece) >= SHORTEST_BLOCK)
  const balanced = joined(divided(inOrder([...fixed, ...own]), seed))
  // Moods come after splitting and joining. Set earlier, a mood would be copied into both halves
  // of a block, or lost with the second of a joined pair.
  const blocks = withMoods(balanced, {
    seed,
    settings: worldSettings,
    talked: facts.userSegments.length > 0,
    talkedYesterday: plan.talkedYesterday,
  })
  // Taken from the blocks that were kept, not from the facts: a date hidden under a chat is not
  // demanded by the check below.
  const hardSourceIds = real.flatMap(({ sourceEventIds }) => sourceEventIds)
  // Dates in this form sort as text in the order of the calendar.
  const isPast = localDateInZone(now, timezone) > localDate
  const timeline: WorldTimeline = {
    id: seededId('timeline', `${characterId}:${localDate}`),
    userId: 'local',
    characterId,
    characterName: cutText(characterName.trim(), 80),
    localDate,
    timezone,
    generationTimeLocal: worldSettings.generationTime,
    status: isPast ? 'final' : 'generated',
    version: 1,
    templateVersion: worldSettings.templateVersion,
    seed,
    generatedAt: now,
    finalizedAt: isPast ? now : 0,
    sourceEventCursor: seededId('cursor', hardSourceIds.join('|')),
    entries: entriesOf(blocks, plan),
  }
  const { userMentionLimit } = worldSettings
  const reason = faultOf(timeline, { date: localDate, timezone, hardSourceIds, userMentionLimit })
  // A faulty day is thrown away whole; the caller never gets it.
  if (reason) throw new Error(`世界日程校验失败：${reason}`)
  return timeline
}
