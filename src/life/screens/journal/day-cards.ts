/*
 * Tells a day as cards that open on a tap, grouped into periods of the day. `groupJournalEntries`
 * decides on the periods and on which entries share a card; the code here only draws them. The
 * archive page takes the template from `renderLifeJournal`, while `showLifeJournal` renders it
 * into an element handed over by its caller.
 */
import { html, nothing, render } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import { clockInZone, groupJournalEntries, type JournalItem, lifeEntryDescription } from '../../pages/journal-rules'
import type { TimelineEntry } from '../../types'
import './day-cards.css'

/**
 * A source without a line here is shown as '生活安排'.
 */
const KINDS: Partial<Record<TimelineEntry['source'], string>> = {
  observed: '已经发生的互动',
  existing_calendar: '共同约定',
}

const voice = (words: string) => (words ? html`<p class="voice">${words}</p>` : nothing)

/** One after another; nobody waits for the last of a long day. */
export const appearAfter = (place: number): string => `animation-delay: ${Math.min(place * 45, 600)}ms`

const entryHtml = (entry: TimelineEntry, { description }: JournalItem, zone: string) => {
  // Dropped when it equals the card's description, which already stands above the entries.
  const own = lifeEntryDescription(entry)
  return html`
    <p class="small figures">
      ${clockInZone(entry.startAt, zone)}—${clockInZone(entry.endAt, zone)} · ${KINDS[entry.source] ?? '生活安排'}
    </p>
    ${own === description ? nothing : voice(own)} ${voice(entry.moodText)}
  `
}

/**
 * One entry with the user is enough to mark the whole card.
 */
const cardHtml = (item: JournalItem, place: number, zone: string) => html`
  <details
    class="is-card ${item.entries.some(({ isUserPresent }) => isUserPresent) ? 'is-together' : ''}"
    style=${appearAfter(place)}
  >
    <summary>
      <span class="voice">${item.title}</span>
      ${item.place ? html`<span class="small cut">${item.place}</span>` : nothing}
      <span class="sign">＋${icon('plus')}</span>
    </summary>
    ${voice(item.description)} ${item.entries.map((entry) => entryHtml(entry, item, zone))}
  </details>
`

/** A role's day as it is kept in its room: told by the time of day, with the hours behind a tap. */
export const renderLifeJournal = (entries: TimelineEntry[], zone: string) => {
  if (!entries.length) return html`<p class="is-day note">这一天还没有留下片段，慢慢来。</p>`
  // Counts on across the periods, so the cards appear in one run. With 3 cards and then 2, the
  // delays are 0, 45, 90, 135 and 180 ms; from place 14 on (630) the limit of 600 holds.
  let place = 0
  return html`
    <div class="is-day">
      ${groupJournalEntries(entries, zone).map(
        ({ name, items }) => html`
          <section class="is-period">
            <h3><span class="sign">✧${icon('twinkle')}</span>${name}</h3>
            ${items.map((item) => cardHtml(item, place++, zone))}
          </section>
        `,
      )}
    </div>
  `
}

export interface ShownDay {
  entries: TimelineEntry[]
  timezone: string
  root: HTMLElement
  label: HTMLElement
}

export const JOURNAL_LABEL = '这一天，留下这些'

/**
 * Replaces the label's text and renders into `root`; calling it again with the same root updates
 * that day in place.
 */
export const showLifeJournal = ({ entries, timezone, root, label }: ShownDay): void => {
  label.textContent = JOURNAL_LABEL
  render(renderLifeJournal(entries, timezone), root)
}
