import { generateTimeline } from '#src/life/days/timeline-rules'
import type { TimelineEntry, WorldSettings, WorldState } from '#src/life/types'
import { addDays, localDateInZone } from '#src/life/zone-rules'
import type { RoleProfile } from '#src/runtime/types'
import { busyEntries } from './life-entry-rules'

/** The hours that are taken; today and tomorrow by the role's habits, as long as nobody has made those days. */
export const busyHours = (
  world: WorldState,
  { id: characterId, character }: RoleProfile,
  worldSettings: WorldSettings,
  now: number,
): TimelineEntry[] => {
  const { timezone } = worldSettings
  const today = localDateInZone(now, timezone)
  const isMade = (date: string) =>
    world.timelines.some((day) => day.characterId === characterId && day.localDate === date)
  const usual = [today, addDays(today, 1)]
    .filter((date) => !isMade(date))
    .map((localDate) =>
      generateTimeline({
        characterId,
        characterName: character.name,
        localDate,
        timezone,
        worldProfile: character.worldProfile,
        worldSettings,
        facts: { date: localDate, userSegments: [], calendarAnchors: [] },
        planned: [],
        talkedYesterday: false,
        now,
      }),
    )
  return busyEntries({ worldSystem: { ...world, timelines: [...world.timelines, ...usual] } }, characterId)
}
