import type { TimelineEntry } from '#src/life/types'
import type { AgentDb } from '#src/runtime/types'
import type { LifeEntryView } from '../types'

/** Time of the role's own that nobody else counts on. */
export const isFreeLifeEntry = (entry: TimelineEntry): boolean =>
  !entry.isUserPresent &&
  entry.sourceEventIds.length === 0 &&
  ['identity_generated', 'patched', 'ios_city_planned'].includes(entry.source) &&
  (entry.activityType === 'personal' || entry.activityType === 'meal')

/** What the role does now and next. */
export const lifeEntriesFor = (
  { worldSystem }: Pick<AgentDb, 'worldSystem'>,
  roleId: string,
  now: number,
): LifeEntryView[] =>
  worldSystem.timelines
    .filter(({ characterId, status }) => characterId === roleId && status !== 'final')
    .flatMap(({ entries }) => entries)
    .filter(({ endAt }) => endAt > now)
    .sort((a, b) => a.startAt - b.startAt)
    .slice(0, 18)
    .map((entry) => {
      const { id, startAt, endAt, title, description, location } = entry
      return { id, startAt, endAt, title, description, location, editable: startAt > now && isFreeLifeEntry(entry) }
    })

/** The hours that no invitation may take from the role. */
export const busyEntries = ({ worldSystem }: Pick<AgentDb, 'worldSystem'>, roleId: string): TimelineEntry[] =>
  worldSystem.timelines
    .filter(({ characterId }) => characterId === roleId)
    .flatMap(({ entries }) => entries)
    .filter(
      ({ activityType, source }) =>
        ['work', 'sleep', 'commute', 'appointment'].includes(activityType) || source === 'existing_calendar',
    )
