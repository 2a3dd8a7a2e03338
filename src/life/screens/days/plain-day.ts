/*
 * Tells a day as a plain list, with a label that counts its entries. `plainDayHtml` sorts a copy
 * by start time, so the timeline it was given keeps its order, and the position after sorting sets
 * how late a row appears. Times are shown in the timeline's own zone. An empty day gets a sentence
 * in place of the list.
 */
import { html, nothing } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import { durationLabel, timelineIcon, worldSourceLabel } from '../../pages/archive-rules'
import { clockInZone, lifeEntryTitle } from '../../pages/journal-rules'
import type { TimelineEntry, WorldTimeline } from '../../types'
import { appearAfter } from '../journal/day-cards'

/** "这一天的时间线 · 共 12 段 · 与你有关 2 段 · 3 条心情", which breaks after a dot only. */
export const plainDayLabel = (entries: TimelineEntry[]): string => {
  const withUser = entries.filter(({ isUserPresent }) => isUserPresent).length
  const moods = entries.filter(({ moodText }) => moodText).length
  // A count of 0 makes its part falsy and `flatMap` drops it: 12 entries, 0 with the user and 3
  // moods give two parts. Spaces inside a part and before the dot are no-break ones, which leaves
  // the space after the dot as the place to wrap.
  return [`这一天的时间线 · 共 ${entries.length} 段`, withUser && `与你有关 ${withUser} 段`, moods && `${moods} 条心情`]
    .flatMap((part) => (part ? part.replace(/ /g, '\u00a0') : []))
    .join('\u00a0· ')
}

/**
 * `place` is the row's index in the sorted day and only sets the delay of its animation.
 */
const entryHtml = (entry: TimelineEntry, place: number, zone: string) => {
  const { location, description, moodType, moodText, isUserPresent, activityType } = entry
  const { drawing, sign } = timelineIcon(entry)
  // An empty location or description leaves no stray dot, and with both empty the whole line is
  // omitted.
  const details = [location && `在${location}`, description].filter(Boolean).join(' · ')
  return html`
    <li class="life-moment ${isUserPresent ? 'is-together' : ''}" data-type=${activityType} style=${appearAfter(place)}>
      <span class="sign">${sign}${icon(drawing)}</span>
      <div>
        <p class="small figures">
          ${clockInZone(entry.startAt, zone)} – ${clockInZone(entry.endAt, zone)} · ${durationLabel(entry)}
          <span>${worldSourceLabel(entry.source)}${isUserPresent ? html` · <b>与你有关</b>` : nothing}</span>
        </p>
        <p class="voice life-moment-title">${lifeEntryTitle(entry)}</p>
        ${details ? html`<p class="note">${details}</p>` : nothing}
        ${moodText ? html`<p class="life-mood">✦ ${moodType} <span class="voice">${moodText}</span></p>` : nothing}
      </div>
    </li>
  `
}

/** The day entry by entry, as the browser shows it. */
export const plainDayHtml = ({ entries, timezone }: Pick<WorldTimeline, 'entries' | 'timezone'>) =>
  entries.length
    ? html`
        <ol>
          ${[...entries].sort((a, b) => a.startAt - b.startAt).map((entry, place) => entryHtml(entry, place, timezone))}
        </ol>
      `
    : html`<p class="note">今天没有需要特别写下的片段。</p>`
