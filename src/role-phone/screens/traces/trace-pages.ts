/*
 * Builds the markup for a role's heart traces: a list of cards grouped by day, and the page of a
 * single memo. It keeps no state and renders nothing itself; the caller passes the memos, how many
 * to draw and what to do when a card is opened.
 */
import { html, nothing } from 'lit-html'
import { clockText, localToday, monthDayOf, twoDigits, weekdayOf } from '#src/runtime/basics/date-rules'
import { icon } from '#src/ui/icons/icon'
import { isAndroid } from '#src/ui/web-view/platform'
import { heartTracePreview, MAX_MEMOS } from '../../traces/heart-trace-rules'
import type { HeartTraceMemo } from '../../types'

/**
 * A template, not an element, so the same mark can stand in many cards at once.
 */
const MARK = html`<svg class="icon trace-mark" viewBox="0 0 64 32" aria-hidden="true">
  <path d="M2 24c8 4 18 5 27 1 7-3 14-9 13-15-.8-5-7.5-5.5-9.5.5C30.5 4 23 4.5 22.5 10c-.5 6 7 12 14 15 8 3.4 17 2 25-4" />
</svg>`

const LAMP = html`<svg class="icon" viewBox="0 0 120 130" aria-hidden="true">
  <path d="M60 0v84" />
  <circle cx="60" cy="115" r="9" fill="var(--t-lamp)" stroke="none" />
  <path d="M55 92v-5a3 3 0 0 1 3-3h4a3 3 0 0 1 3 3v5" fill="var(--t-lamp)" stroke="var(--t-lamp)" />
  <path d="M26 115c2-14 16-23 34-23s32 9 34 23z" fill="var(--t-surface)" />
  <path d="M36 108c3-5 8-8 14-10" opacity=".5" />
</svg>`

const EMPTY = html`
  <div class="trace-empty">${MARK}<p class="say">这一页，暂时空着。</p><p class="note">等一个没有说出口的念头。</p></div>
`

const dayOf = (at: number) => {
  const date = new Date(at)
  return { day: monthDayOf(date), year: date.getFullYear(), weekday: weekdayOf(date) }
}

/**
 * Groups by local calendar day. A Map keeps the order in which keys were first set, so days and
 * the memos within them stay in the order they came in.
 */
const byDay = (memos: HeartTraceMemo[]): HeartTraceMemo[][] => {
  const days = new Map<string, HeartTraceMemo[]>()
  for (const memo of memos) {
    const day = localToday(memo.createdAt)
    days.set(day, [...(days.get(day) ?? []), memo])
  }
  return [...days.values()]
}

/** What stands between two pairs of tildes is struck out. The styles keep the line breaks. */
const renderHeartTraceText = (content: string) =>
  content.split(/~~([^~]+)~~/).map((part, at) => (at % 2 ? html`<del>${part}</del>` : part))

interface MemoList {
  name: string
  memos: HeartTraceMemo[]
  /** So many of them are drawn. */
  shown: number
  open(memoId: string): void
}

export const listHtml = ({ name, memos, shown, open }: MemoList) => {
  // The position counts within one day, so the tones run 1, 2, 3, 1 and start again at 1 with the
  // next day.
  const cardHtml = ({ id, title, content, createdAt }: HeartTraceMemo, at: number) => html`
    <button class="trace-card" data-tone=${(at % 3) + 1} @click=${() => open(id)}>
      <time>${clockText(createdAt)}</time><strong>${title}</strong>
      <span class="trace-preview">${heartTracePreview(content)}</span>
      <span class="trace-foot">未说出口<span class="sign">↗${icon('arrow')}</span>${MARK}</span>
    </button>
  `
  const dayHtml = (ofDay: HeartTraceMemo[]) => {
    // A group comes into being with its first memo, so there is one to take the date from.
    const { day, year, weekday } = dayOf(ofDay[0]!.createdAt)
    return html`<section><h2 class="trace-day">${day}<small>${year} · ${weekday}</small></h2>${ofDay.map(cardHtml)}</section>`
  }
  // The heading counts all memos, not just those drawn: with 40 kept and 20 shown it says 40. The
  // note about a full book also goes by the whole number.
  return html`
    <div class="trace-lamp">${LAMP}</div>
    <header class="trace-heading">
      <div><p>没有寄出的，只言片语</p><h1>心痕</h1></div>
      <p><span class="cut">${name}的角落</span><b>${twoDigits(memos.length)}</b> 条留痕</p>
    </header>
    ${memos.length < MAX_MEMOS ? nothing : html`<p class="trace-full note">这里已经写满 ${MAX_MEMOS} 条，TA 暂时写不下新的。删掉几条，TA 就能接着写。</p>`}
    <p class="trace-rule trace-caps">WORDS LEFT IN THE DARK</p>
    ${memos.length ? byDay(memos.slice(0, shown)).map(dayHtml) : EMPTY}
    <footer class="trace-end">有些话，写下来就够了。<span aria-hidden="true">—</span></footer>
  `
}

/** The newest memo has the position 1. */
export const memoHtml = (memo: HeartTraceMemo, position: number, name: string) => {
  const { day, year } = dayOf(memo.createdAt)
  // The note of a later entry needs both the flag and the day it belongs to, and appears on
  // Android alone.
  const late = isAndroid() && memo.catchUp && memo.traceDay ? ` · 补记 ${memo.traceDay}` : nothing
  // The split in renderHeartTraceText captures the struck words, so they land at odd places: "a
  // ~~b~~ c" gives "a ", "b" and " c", and only "b" is struck out. A lone pair of tildes stays as
  // plain text.
  return html`
    <p class="trace-meta"><span>${day} · ${year}</span><time>${clockText(memo.createdAt)}${late}</time></p>
    <article class="trace-paper">
      <header><span class="trace-stamp">未寄出</span><span class="trace-caps">NOTE / ${twoDigits(position)}</span></header>
      <h1 class="say">${memo.title}</h1>
      <p class="trace-text">${renderHeartTraceText(memo.content)}</p>
      <footer><b>${name}</b>留在这里。</footer>
    </article>
    <p class="trace-end">有涂改，也算数。${MARK}</p>
  `
}
