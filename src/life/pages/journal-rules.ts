import { twoDigits } from '#src/runtime/basics/date-rules'
import type { TimelineEntry, WorldTimeline } from '../types'
import { zonedDateParts } from '../zone-rules'

/** What a day leaves behind, as it is told in the role's room. */

type Told = Pick<TimelineEntry, 'title'> & Partial<Pick<TimelineEntry, 'activityType'>>

const PERIODS: [untilHour: number, name: string][] = [
  [6, '夜深时'],
  [11, '早些时候'],
  [14, '午间'],
  [18, '午后'],
  [24, '入夜以后'],
]

/** Chats take place in the app, which is no place to go. */
const THE_APP = 'Vemo'
/** Stands with every chat and says nothing of it. */
const STOCK_DESCRIPTION = '一次真实发生的互动。'

export interface JournalItem {
  title: string
  place: string
  description: string
  /** Happened more than once in the same part of the day when there are several. */
  entries: TimelineEntry[]
}

export interface JournalPeriod {
  name: string
  items: JournalItem[]
}

export const lifeEntryTitle = ({ activityType, title }: Told, isNow = false): string => {
  if (activityType !== 'user_interaction' && title !== '和用户聊天') return title || '日常小事'
  return isNow ? '正在和你聊天' : '和你聊了一会儿'
}

export const lifeEntryPlace = ({ location }: Pick<TimelineEntry, 'location'>): string =>
  location === THE_APP ? '' : location

/** Empty for the words that stand with every chat. */
export const lifeEntryDescription = ({ description }: Pick<TimelineEntry, 'description'>): string =>
  description === STOCK_DESCRIPTION ? '' : description

/** What a role is doing at that moment, as far as its day is planned. */
export const entryAt = (timeline: Pick<WorldTimeline, 'entries'> | null | undefined, at: number) =>
  timeline?.entries.find(({ startAt, endAt }) => startAt <= at && at < endAt)

/** "09:05" in that zone. */
export const clockInZone = (at: number, zone: string): string => {
  const { hour, minute } = zonedDateParts(at, zone)
  return `${twoDigits(hour)}:${twoDigits(minute)}`
}

/** By the time of day; what is told in the same words is one item. */
export const groupJournalEntries = (entries: TimelineEntry[], zone = 'UTC'): JournalPeriod[] => {
  const periods = new Map<string, Map<string, JournalItem>>()
  for (const entry of [...entries].sort((a, b) => a.startAt - b.startAt)) {
    const { hour } = zonedDateParts(entry.startAt, zone)
    const name = PERIODS.find(([untilHour]) => hour < untilHour)![1]
    const items = periods.get(name) ?? new Map<string, JournalItem>()
    periods.set(name, items)
    const title = lifeEntryTitle(entry)
    const key = JSON.stringify([title, entry.activityType, entry.source === 'observed', entry.location])
    const item = items.get(key)
    if (item) item.entries.push(entry)
    else
      items.set(key, {
        title,
        place: lifeEntryPlace(entry),
        description: lifeEntryDescription(entry),
        entries: [entry],
      })
  }
  return [...periods].map(([name, items]) => ({ name, items: [...items.values()] }))
}
