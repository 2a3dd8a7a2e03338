/*
 * Checks the making of single days and the patching of stored ones, with fixed dates and zones.
 * makeDay turns a short description into messages and calendar events, lets userDayFacts read
 * them, and generates the day, so the reading of facts is tested along with the rules. As
 * generateTimeline throws on a faulty day, each call also proves that the day passed its own
 * check. Results are mostly compared as local clock times with titles, which shows gaps and cuts
 * directly.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#src/agent/types'
import type { CalendarEvent } from '#src/runtime/types'
import { seededId } from '../seed-rules'
import type { TimelineEntry, WorldProfile, WorldSettings, WorldTimeline } from '../types'
import { newWorldSettings, normalizeWorldProfile } from '../world-rules'
import { minuteOfDayInZone, zonedInstant } from '../zone-rules'
import { patchTimeline } from './patch-rules'
import { userDayFacts } from './texts/day-fact-rules'
import { timelineMoments } from './texts/moment-rules'
import { generateTimeline } from './timeline-rules'

const MONDAY = '2026-01-05'
const SATURDAY = '2026-01-10'
/**
 * A zone whose clocks do not change on the dates used with it, so a day has 24 hours.
 */
const ZONE = 'Asia/Shanghai'

interface Day {
  date?: string
  zone?: string
  profile?: Partial<WorldProfile>
  settings?: Partial<WorldSettings>
  /** When the user wrote, as minutes of the day. */
  chats?: number[]
  /**
   * Both are minutes of the day: 840 is 14:00.
   */
  appointment?: { from: number; to: number }
  planned?: TimelineEntry[]
  talkedYesterday?: boolean
}

/**
 * With no arguments this is a plain Monday without chats, on which the two talked the day before.
 */
const makeDay = ({
  date = MONDAY,
  zone = ZONE,
  profile,
  settings,
  chats = [],
  appointment,
  planned = [],
  talkedYesterday = true,
}: Day = {}): WorldTimeline => {
  const day = { characterId: 'lin', localDate: date, timezone: zone }
  const at = (minute: number) => zonedInstant(date, minute, zone)
  const messages = chats.map(
    (minute) => ({ id: `m${minute}`, conversationId: 'c', createdAt: at(minute) }) as ChatMessage,
  )
  const event = appointment && {
    id: 'film',
    characterId: 'lin',
    title: '看电影',
    startAt: at(appointment.from),
    endAt: at(appointment.to),
  }
  // It is in the calendar of every day here, and changes none.
  const birthday = {
    id: 'birthday',
    characterId: 'lin',
    title: '妈妈生日',
    startAt: at(0),
    endAt: at(1440),
    allDay: true,
  }
  // The same film is also entered for another role. It must not appear in the day of this one.
  const timed = event ? [event, { ...event, id: 'other', characterId: 'su' }] : []
  const calendarEvents = [birthday, ...timed] as CalendarEvent[]
  // The clock stands at 10:00 of the day itself, so the day counts as generated and not yet as
  // final.
  return generateTimeline({
    ...day,
    characterName: '林',
    worldProfile: normalizeWorldProfile(profile),
    worldSettings: { ...newWorldSettings(), timezone: zone, ...settings },
    facts: userDayFacts(day, { messages, calendarEvents }),
    planned,
    talkedYesterday,
    now: at(600),
  })
}

/**
 * The end of a day reads as 00:00, like its start.
 */
const clock = (at: number, zone: string) => {
  const minute = minuteOfDayInZone(at, zone)
  return `${String(Math.floor(minute / 60)).padStart(2, '0')}:${String(minute % 60).padStart(2, '0')}`
}

const hours = ({ entries, timezone }: WorldTimeline) =>
  entries.map(({ startAt, endAt, title }) => `${clock(startAt, timezone)}-${clock(endAt, timezone)} ${title}`)

test('a weekday, a Saturday, and hours that make no usual day', () => {
  // Work from 09:30 to 18:00 is 510 minutes, five parts of 102. The gap from 08:35 to 08:50 is
  // allowed. With 13 entries the day lies between the fewest and the most, so nothing was split or
  // joined. The title of the evening is left open.
  expect(hours(makeDay())).toEqual([
    '00:00-07:30 睡眠',
    '07:30-08:05 起床与整理状态',
    '08:05-08:35 早餐与当天信息确认',
    '08:50-09:30 通勤与进入工作状态',
    '09:30-11:12 梳理工作的当日重点',
    '11:12-12:54 与协作对象对齐进度',
    '12:54-14:36 完成核心工作段',
    '14:36-16:18 处理反馈与细节',
    '16:18-18:00 整理交付与明日入口',
    '18:00-18:35 结束外出，回到自己的时间',
    '18:35-19:50 晚餐与恢复',
    expect.stringMatching(/^19:50-22:50 ./),
    '22:50-00:00 整理一天并准备入睡',
  ])
  // Five parts of 96 minutes fill 09:30 to 17:30, and the way home follows.
  const saturday = hours(makeDay({ date: SATURDAY }))
  expect(saturday).toHaveLength(12)
  expect(saturday.slice(3, 9).map((line) => line.slice(0, 11))).toEqual([
    '09:30-11:06',
    '11:06-12:42',
    '12:42-14:18',
    '14:18-15:54',
    '15:54-17:30',
    '17:30-18:05',
  ])

  // Sleep begins after midnight here, so the day opens with a free hour before it. Work of 540
  // minutes gives five parts of 108.
  const late = { sleepStart: '01:00', sleepEnd: '09:00', workStart: '10:00', workEnd: '19:00' }
  expect(hours(makeDay({ profile: late }))).toEqual([
    '00:00-01:00 自由安排',
    '01:00-09:00 睡眠',
    '09:00-09:30 早餐与当天信息确认',
    '09:30-10:00 通勤与进入工作状态',
    ...['10:00-11:48', '11:48-13:36', '13:36-15:24', '15:24-17:12', '17:12-19:00'].map((time) =>
      expect.stringContaining(time),
    ),
    '19:00-19:35 结束外出，回到自己的时间',
    '19:35-20:50 晚餐与恢复',
    expect.stringMatching(/^20:50-00:00 ./),
  ])
})

test.each([
  ['23:30', '08:00', '09:00', '18:00'],
  ['23:00', '07:00', '08:00', '16:00'],
  ['22:00', '05:00', '06:00', '15:00'],
  ['00:00', '08:00', '09:30', '18:00'],
  ['02:30', '10:00', '11:00', '22:00'],
  ['08:00', '15:00', '22:00', '06:00'],
  ['12:00', '12:00', '00:00', '00:00'],
])('a role that sleeps from %s to %s and works from %s to %s', (sleepStart, sleepEnd, workStart, workEnd) => {
  // The rows include sleep on either side of midnight, sleep by day, work through the night, and
  // equal hours for start and end.
  const profile = { sleepStart, sleepEnd, workStart, workEnd }
  for (const date of [MONDAY, SATURDAY]) {
    // The chats at 01:40, 13:20 and 23:20 cut into the night, the middle and the end of the day.
    const { entries } = makeDay({ date, profile, chats: [100, 800, 1400] })
    const meals = entries.filter(({ activityType }) => activityType === 'meal')
    const asleep = entries.filter(({ activityType }) => activityType === 'sleep')
    // At least two meals, except on the Monday of the role whose work ends at 00:00, where one is
    // enough.
    expect(meals.length).toBeGreaterThan(workEnd === '00:00' && date === MONDAY ? 0 : 1)
    // Equal hours for falling asleep and waking mean no sleep at all.
    expect(asleep.length > 0).toBe(sleepStart !== sleepEnd)
  }
})

test('who chats all day long still eats, goes home and to bed', () => {
  const chats = [480, 560, 630, 730, 780, 900, 990, 1090]
  const day = makeDay({ chats })
  // The chats lie between the pieces of work, and only pieces that touch are joined, so the day
  // may pass the maximum of 16.
  expect(day.entries.length).toBeGreaterThan(16)
  // Sums the minutes of all pieces whose title begins this way, since a chat may have cut one into
  // several.
  const length = (title: string) => {
    const parts = day.entries.filter((entry) => entry.title.startsWith(title))
    return parts.reduce((sum, { startAt, endAt }) => sum + (endAt - startAt) / 60_000, 0)
  }
  // The way home lasts 35 minutes, and the chat at 18:10 takes 2 of them, which leaves 33. The
  // others keep their full length.
  expect(['早餐', '结束外出', '晚餐', '整理一天'].map(length)).toEqual([30, 33, 75, 70])
  // It looks back on more than the chats.
  expect(timelineMoments(day).moments.filter(({ sharedWithUser }) => sharedWithUser)).toHaveLength(1)
})

test('a role does not look back on the same morning every evening', () => {
  // Monday to Friday. Without moods or chats, the moments are chosen by the draw of the day alone.
  const days = [5, 6, 7, 8, 9].map((day) => {
    const made = makeDay({ date: `2026-01-0${day}`, settings: { moodFrequency: 'off' } })
    const told = timelineMoments(made).moments.map(({ title }) => title)
    // The told titles in the order of the whole day; the choice must not have shuffled them.
    const inOrder = made.entries.map(({ title }) => title).filter((title) => told.includes(title))
    expect(told).toEqual(inOrder)
    // What the role does in its own time goes before any draw and is told each day.
    expect(told).toContain(made.entries.find(({ activityType }) => activityType === 'personal')!.title)
    return told.join('，')
  })
  // Five different tellings for five days whose habits are the same.
  expect(new Set(days).size).toBe(5)
})

test('the same day comes out the same, for good', () => {
  const profile = { identity: '小店老板', interests: ['攀岩', '做陶'] }
  const settings = { moodFrequency: 'high', userMentionLimit: 2 } as const
  const day = { profile, settings, chats: [700, 1200, 1204] }
  const made = makeDay(day)
  // Compares all fields, ids and moods included, so any draw outside the seed would show here.
  expect(makeDay(day)).toEqual(made)
  // Stored days and plans are found again by these.
  expect([made.id, seededId('day', JSON.stringify(made.entries))]).toEqual(['timeline_10plggo', 'day_tl45x3'])
  // The version is part of the seed, so the same facts give other entries.
  expect(makeDay({ ...day, settings: { ...settings, templateVersion: 3 } }).entries).not.toEqual(made.entries)
})

test('what really happened cuts the day; a chat goes before a date', () => {
  const day = makeDay({ chats: [1200, 1203], appointment: { from: 840, to: 900 } })
  // Two messages three minutes apart become one entry that names both as its sources. The film
  // comes first because entries follow the day, not the rank of their kind.
  expect(day.entries.filter(({ isUserPresent }) => isUserPresent)).toMatchObject([
    { title: '看电影', source: 'existing_calendar', sourceEventIds: ['calendar:film'], participants: ['user'] },
    { title: '和用户聊天', source: 'observed', sourceEventIds: ['message:m1200', 'message:m1203'] },
  ])
  expect(hours(day)).toContain('20:00-20:05 和用户聊天')

  // The three messages form one chat that covers the film from 14:05 to 14:10. The film leaves no
  // entry, and the day still passes its check.
  const hidden = makeDay({ chats: [840, 860, 880], appointment: { from: 845, to: 850 } })
  expect(hidden.entries.some(({ source }) => source === 'existing_calendar')).toBe(false)

  // Twenty chats, 45 minutes apart from 07:30 to 21:45. Each keeps its own entry although that is
  // more than the usual most.
  const busy = makeDay({ chats: Array.from({ length: 20 }, (_, at) => 450 + at * 45) })
  expect(busy.entries.filter(({ source }) => source === 'observed')).toHaveLength(20)
})

test('moods stay as rare as the settings say', () => {
  // Four weeks, because a single day may draw no mood at all and would prove little.
  const days = Array.from({ length: 28 }, (_, at) => `2026-02-${String(at + 1).padStart(2, '0')}`)
  const moodsOf = (day: Day) => days.map((date) => makeDay({ ...day, date }).entries.filter(({ moodType }) => moodType))
  const often = { settings: { moodFrequency: 'high', userMentionLimit: 5 } } as const
  for (const moods of moodsOf({ ...often, chats: [600] })) {
    expect(moods.length).toBeLessThanOrEqual(5)
    moods.slice(1).forEach(({ startAt }, at) => {
      // Two hours between the starts, in milliseconds, which is the 120 minutes that the mood
      // rules ask for.
      expect(startAt - moods[at]!.startAt).toBeGreaterThanOrEqual(7_200_000)
    })
  }
  const kinds = (day: Day) => new Set(moodsOf(day).flatMap((moods) => moods.map(({ moodType }) => moodType)))
  // Thoughts of the user need a chat that day and a limit above 0. The next two lines take away
  // one of these each.
  expect(kinds({ ...often, chats: [600] })).toContain('惦念')
  expect(kinds(often)).not.toContain('惦念')
  expect(kinds({ settings: { ...often.settings, userMentionLimit: 0 }, chats: [600] })).not.toContain('惦念')
  // Without moods the set is empty even with a chat, so general moods are gone as well.
  expect(kinds({ settings: { moodFrequency: 'off' }, chats: [600] }).size).toBe(0)
})

test('a role says nothing twice in a day, and nothing that is not true by then', () => {
  for (let date = 1; date <= 28; date += 1) {
    const settings = { moodFrequency: 'high', userMentionLimit: 5 } as const
    const { entries } = makeDay({ settings, chats: [600], date: `2026-02-${String(date).padStart(2, '0')}` })
    // Entries without a mood carry an empty text, which would otherwise count as a repetition.
    const said = entries.map(({ moodText }) => moodText).filter(Boolean)
    expect(new Set(said).size).toBe(said.length)
    // From the chat at 10:00 onwards. A text saying that they have not spoken yet is true only
    // before it.
    const sinceChat = entries.slice(entries.findIndex(({ source }) => source === 'observed'))
    expect(sinceChat.map(({ moodText }) => moodText).join()).not.toContain('还没和你说上一句话')
  }
})

test.each([
  ['2026-03-08', 23],
  ['2026-11-01', 25],
])('the night of %s, on which the clocks change, makes a day', (date, length) => {
  // A stretch of work lies wholly in the hour that is missing.
  const nightShift = { sleepStart: '08:00', sleepEnd: '15:00', workStart: '22:00', workEnd: '06:00' }
  // Only New York changes its clocks on these two dates. The other zones show that the same dates
  // make a valid day there too.
  for (const zone of ['America/New_York', 'Europe/Berlin', 'America/Santiago']) {
    for (const profile of [nightShift, {}]) {
      const { entries } = makeDay({ date, zone, profile, chats: [100, 200] })
      // The length is measured for the usual hours in New York; for the rest it is enough that no
      // call throws.
      if (profile === nightShift || zone !== 'America/New_York') continue
      // From the first start to the last end the day spans 23 or 25 real hours.
      expect(entries.at(-1)!.endAt - entries[0]!.startAt).toBe(length * 3_600_000)
    }
  }
})

test('a new chat changes its neighbourhood only', () => {
  const stored = makeDay()
  const fresh = makeDay({ chats: [1200, 1203] })
  const { timeline, operation } = patchTimeline(stored, fresh, 7, 1)
  expect(operation).toBe('patched')
  expect(timeline).toMatchObject({ version: 2, updatedAt: 7, id: stored.id })
  // The first ten entries, up to 18:35, stay as they were, ids and texts included. The chat at
  // 20:00 touches only what comes after.
  expect(timeline.entries.slice(0, 10)).toEqual(stored.entries.slice(0, 10))
  expect(timeline.entries.slice(10).map(({ source }) => source)).toEqual([
    'patched',
    'patched',
    'observed',
    'patched',
    'patched',
  ])
  // Patching with the same facts again must not raise the version, or each run would count as a
  // change.
  expect(patchTimeline(timeline, fresh, 8, 1)).toEqual({ timeline, operation: 'unchanged' })
  // A final day is closed: even a chat that it lacks no longer changes it.
  expect(patchTimeline({ ...stored, status: 'final' }, fresh, 8, 1).operation).toBe('unchanged')

  // Made in a zone far away, of which the day of that date has other bounds.
  const shifted = stored.entries.map((entry) => ({ ...entry, startAt: entry.startAt - 9e7, endAt: entry.endAt - 9e7 }))
  const reflection = { status: 'ready', text: '…', timelineVersion: 1, generatedAt: 1, error: '' } as const
  // The stored entries lie 25 hours early, so the fresh day replaces them. The version still goes
  // on from 4 to 5, and the reflection is kept.
  expect(patchTimeline({ ...stored, version: 4, entries: shifted, reflection }, fresh, 7, 1)).toEqual({
    timeline: { ...fresh, version: 5, updatedAt: 7, reflection },
    operation: 'regenerated_fallback',
  })
})

test('an evening that the town has given a place stays there, also after it has begun', () => {
  const usual = makeDay()
  // Entry 11 is the evening from 19:50 to 22:50.
  const evening = { ...usual.entries[11]!, title: '完成今天的训练', location: '健身房', cityLifeVersion: 1 }
  const stored = { ...usual, entries: usual.entries.with(11, evening) }
  // The evening is handed in as a plan, so the new day is cut around the chat and not filled from
  // habits there.
  const { timeline } = patchTimeline(stored, makeDay({ chats: [1260], planned: [evening] }), 7, 1)
  const training = timeline.entries.filter(({ location }) => location === '健身房')
  expect(hours({ ...timeline, entries: training })).toEqual([
    '19:50-21:00 完成今天的训练',
    '21:02-22:50 完成今天的训练',
  ])
  // The piece before the chat is still the stored entry; the one after it is new and needs its own
  // id.
  expect(training[0]!.id).toBe(evening.id)
  expect(training[1]!.id).not.toBe(evening.id)
})

test('a day with a chat every hour is never written anew', () => {
  // In some of these nights the old and the new day each think of the user once, which is once too often.
  const settings = { moodFrequency: 'high', userMentionLimit: 1 } as const
  for (let date = 1; date <= 9; date += 1) {
    const day = { settings, date: `2026-01-0${date}`, chats: [] as number[] }
    let stored = makeDay(day)
    // Thirteen chats from 08:00 to 22:24, each 72 minutes after the last.
    for (let minute = 480; minute < 1380; minute += 72) {
      day.chats.push(minute)
      const { timeline, operation } = patchTimeline(stored, makeDay(day), minute, 1)
      expect([operation, timeline.version]).toEqual(['patched', stored.version + 1])
      // The patched day is the start of the next round, so small deviations would add up and show.
      stored = timeline
    }
  }
})
