import type { TimelineEntry } from '#src/life/types'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { AgentDb } from '#src/runtime/types'
import type { LifeEntryView, TravelPlan } from '../types'

/** A plan as it is told in a chat. */
export interface ToldPlan extends Pick<TimelineEntry, 'startAt' | 'endAt' | 'title' | 'location'> {
  running: boolean
}

/** Time of the role's own that nobody else counts on. */
export const isFreeLifeEntry = (entry: TimelineEntry): boolean =>
  !entry.isUserPresent &&
  entry.sourceEventIds.length === 0 &&
  ['identity_generated', 'patched', 'ios_city_planned'].includes(entry.source) &&
  (entry.activityType === 'personal' || entry.activityType === 'meal')

/** An hour that no invitation may take from the role. */
export const isBusyEntry = ({ activityType, source }: TimelineEntry): boolean =>
  ['work', 'sleep', 'commute', 'appointment'].includes(activityType) || source === 'existing_calendar'

/** Every invitation leads to the user, whose dates stand in the shared calendar: none of those keeps the role away. */
export const keepsFromUser = ({ source }: TimelineEntry): boolean => source !== 'existing_calendar'

/** A shift or a dentist of the user's own stands in the shared calendar, too. */
export const toldTitle = ({ title, source }: Pick<TimelineEntry, 'title' | 'source'>): string =>
  source === 'existing_calendar' ? `${title}（日历上的，你们一起的或只是用户自己的）` : title

type NamedDate = TravelPlan & { location: string }

const openEntries = ({ worldSystem }: Pick<AgentDb, 'worldSystem'>, roleId: string): TimelineEntry[] =>
  worldSystem.timelines
    .filter(({ characterId, status }) => characterId === roleId && status !== 'final')
    .flatMap(({ entries }) => entries)
    .sort((a, b) => a.startAt - b.startAt)

const entriesAhead = (data: Pick<AgentDb, 'worldSystem'>, roleId: string, now: number): TimelineEntry[] =>
  openEntries(data, roleId).filter(({ endAt }) => endAt > now)

const isChat = ({ activityType }: TimelineEntry): boolean => activityType === 'user_interaction'

/** When the chat ends that is going on; now without one. */
const endOfChat = (entries: TimelineEntry[], now: number): number =>
  entries.find((entry) => isChat(entry) && entry.startAt <= now && entry.endAt > now)?.endAt ?? now

/** Nobody sits down to a meal for less. */
const SHORTEST_MS = 20 * MINUTE_MS

/** What the role's dates leave of its free time. */
export const besideDates = <Entry extends TimelineEntry>(entries: Entry[], dates: readonly TravelPlan[]): Entry[] =>
  dates.reduce(
    (left, { departAt, endsAt }) =>
      left.flatMap((entry) => {
        const { startAt, endAt } = entry
        if (isBusyEntry(entry) || endAt <= departAt || startAt >= endsAt) return [entry]
        const parts = [
          { ...entry, endAt: departAt },
          { ...entry, startAt: endsAt },
        ]
        return parts.filter((part) => part.endAt - part.startAt >= SHORTEST_MS)
      }),
    entries,
  )

const dateEntry = ({ arriveAt, endsAt, location }: NamedDate): TimelineEntry => ({
  id: `date_${arriveAt}`,
  startAt: arriveAt,
  endAt: endsAt,
  activityType: 'appointment',
  title: '去见你',
  description: '',
  location,
  participants: ['user'],
  moodType: '',
  moodText: '',
  source: 'existing_calendar',
  sourceEventIds: [],
  isUserPresent: true,
  sortOrder: 0,
})

/** The day as the user has seen it. What the two wrote to each other on a date happened, too. */
export const dayWithDates = (entries: TimelineEntry[], dates: readonly NamedDate[]): TimelineEntry[] => [
  ...entries.flatMap((entry) => (isChat(entry) ? entry : besideDates([entry], dates))),
  ...dates.map(dateEntry),
]

/** What the role does now and next, beside its dates if they are given. */
export const lifeEntriesFor = (
  data: Pick<AgentDb, 'worldSystem'>,
  roleId: string,
  now: number,
  dates: readonly TravelPlan[] = [],
): LifeEntryView[] =>
  besideDates(
    entriesAhead(data, roleId, now).map((entry) => ({
      ...entry,
      editable: entry.startAt > now && isFreeLifeEntry(entry),
    })),
    dates,
  )
    .slice(0, 18)
    .map(({ id, startAt, endAt, title, description, location, editable }) => ({
      id,
      startAt,
      endAt,
      title,
      description,
      location,
      editable,
    }))

export interface Outings {
  /** Where the role is now, out of its planned day; empty without one. */
  outing: string
  dates: NamedDate[]
}

/**
 * The chat itself is no plan. The one that it holds up would begin later with every message: it counts as running.
 * Who is out somewhere else has given up the hour that was planned, unless somebody counts on it.
 */
export const plansToTell = (
  data: Pick<AgentDb, 'worldSystem'>,
  roleId: string,
  now: number,
  { outing, dates }: Outings,
): ToldPlan[] => {
  const ahead = entriesAhead(data, roleId, now)
  // What follows a date does not begin before its end.
  const chatEnd = dates.some(({ departAt }) => departAt <= now) ? now : endOfChat(ahead, now)
  const planned = besideDates(ahead, dates)
    .filter((entry) => !isChat(entry) && entry.endAt > now)
    .map((entry) => {
      const { startAt, endAt, location } = entry
      const running = startAt <= chatEnd
      const isGivenUp = running && outing && !isBusyEntry(entry)
      const told = isGivenUp ? { title: '', location: outing } : { title: toldTitle(entry), location }
      return { startAt, endAt, running, ...told }
    })
  const agreed = dates.map(({ arriveAt: startAt, endsAt: endAt, location }) => {
    const running = startAt <= now
    return { startAt, endAt, running, title: '', location: running ? outing : location }
  })
  return [...planned, ...agreed].sort((a, b) => a.startAt - b.startAt)
}

/**
 * Where its plans have the role now; a chat takes it nowhere else. Empty when nothing is planned, and while something
 * of the calendar's goes on, which may be the user's alone.
 */
export const plannedPlace = (data: Pick<AgentDb, 'worldSystem'>, roleId: string, now: number): string => {
  const entries = openEntries(data, roleId)
  if (!entries.some(({ startAt, endAt }) => startAt <= now && endAt > now)) return ''
  const chatEnd = endOfChat(entries, now)
  const begun = entries.filter((entry) => !isChat(entry) && entry.startAt <= chatEnd)
  const entry = begun[begun.length - 1]
  return entry && entry.source !== 'existing_calendar' ? entry.location : ''
}

export const busyEntries = ({ worldSystem }: Pick<AgentDb, 'worldSystem'>, roleId: string): TimelineEntry[] =>
  worldSystem.timelines
    .filter(({ characterId }) => characterId === roleId)
    .flatMap(({ entries }) => entries)
    .filter(isBusyEntry)
