import { cutText } from '#src/runtime/basics/text-rules'
import { seededFraction } from '../../seed-rules'
import type { TimelineEntry, WorldTimeline } from '../../types'

export const MOST_MOMENTS = 5

/** All that a role's model is told of a day: neither times nor descriptions, and no word of a chat. */
export interface DayMoments {
  localDate: string
  status: WorldTimeline['status']
  moments: {
    title: string
    location: string
    source: 'observed' | 'existing_calendar' | 'patched' | 'identity_generated'
    sharedWithUser: boolean
    mood: { label: string; text: string } | null
  }[]
}

const toldSource = (source: TimelineEntry['source']): DayMoments['moments'][number]['source'] =>
  source === 'observed' || source === 'existing_calendar' || source === 'patched' ? source : 'identity_generated'

/**
 * Moments with the user or with a mood first, then what the role did by itself, then anything; told in the order of the
 * day. Its hours of work and its meals are the same every day: its own time goes before them, and each day others stay.
 */
export const timelineMoments = ({ localDate, status, entries }: WorldTimeline, most = MOST_MOMENTS): DayMoments => {
  // One chat stands for them all: where there are many, the role would know of nothing else.
  const chat = entries.find(({ source }) => source === 'observed')
  const told = entries.filter((entry) => entry.source !== 'observed' || entry === chat)
  const turnOf = ({ activityType, title }: TimelineEntry) =>
    activityType === 'personal' ? -1 : seededFraction(localDate, title)
  const chosen = new Set([
    ...told.filter(({ isUserPresent, moodType }) => isUserPresent || moodType),
    ...told
      .filter(({ activityType, source }) => activityType !== 'sleep' && source !== 'observed')
      .sort((one, other) => turnOf(one) - turnOf(other)),
    ...told,
  ])
  return {
    localDate,
    status,
    moments: [...chosen]
      .slice(0, most)
      .sort((one, other) => one.startAt - other.startAt)
      .map(({ title, location, source, isUserPresent, moodType, moodText }) => ({
        title: cutText(title, 120) || '日常安排',
        location: cutText(location, 120),
        source: toldSource(source),
        sharedWithUser: isUserPresent,
        mood: moodType ? { label: cutText(moodType, 24), text: cutText(moodText, 160) } : null,
      })),
  }
}
