import { html, nothing } from 'lit-html'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { CalendarEvent } from '#src/runtime/types'
import { icon } from '#src/ui/icons/icon'
import { draftPlace } from '#src/ui/stored/drafts'
import { toLocalDate } from '#src/ui/text/dates'
import { dayOf } from '../../book/reading-rules'
import { ALL_DAY, coversDay, monthAfter, monthGrid, timeOn } from '../../calendar/day-rules'
import { fieldsOf, goOnAtEnter, saveAppointment } from '../forms'
import { bowHtml, dayStickersHtml } from '../stickers/layers'
import { type Book, control, loadEntries, openSheet, readAt, redraw, sayFailure } from './book'
import { openEditor } from './editor'

const DURATIONS = { 60: '1 小时', 120: '2 小时', [ALL_DAY]: '全天' }
const REMINDERS = { 0: '不提前提醒', 10: '提前 10 分钟', 30: '提前 30 分钟', 60: '提前 1 小时' }

const optionsHtml = (labels: Record<number, string>) =>
  Object.entries(labels).map(([minutes, label]) => html`<option value=${minutes}>${label}</option>`)

const reload = async (book: Book, status = ''): Promise<void> => {
  await loadEntries(book)
  redraw(book, status)
}

const monthArrowHtml = (book: Book, step: 1 | -1) => html`
  <button
    class="icon-button"
    aria-label=${step > 0 ? '下个月' : '上个月'}
    @click=${control(book, () => {
      book.month = monthAfter(book.month, step)
      return reload(book)
    })}
  >${icon(step > 0 ? 'next' : 'back')}</button>
`

const daysHtml = (book: Book) => {
  const written = new Set(book.entries?.filter(({ replyTo }) => !replyTo).map(dayOf))
  return monthGrid(book.month).map(
    ({ date, current }) => html`
      <button
        class="jn-day ${current ? '' : 'jn-outside'}"
        data-date=${date}
        aria-current=${date === toLocalDate() ? 'date' : nothing}
        aria-pressed=${date === book.day}
        @click=${control(book, () => {
          book.day = date
          redraw(book)
        })}
      >
        <b>${Number(date.slice(8))}</b>${dayStickersHtml(book, date)}
        <small>${written.has(date) ? '▤' : ''}${book.events.some((event) => coversDay(event, date)) ? ' •' : ''}</small>
      </button>
    `,
  )
}

const eventHtml = (event: CalendarEvent, day: string) => html`
  <div class="jn-event">
    <small>${timeOn(event, day)}</small><b>${event.title}</b>
    <p>${[event.location, event.description].filter(Boolean).join(' · ')}</p>
  </div>
`

const dayDetailHtml = (book: Book) => {
  const { day } = book
  const events = book.events.filter((event) => coversDay(event, day))
  return html`
    <div class="jn-detail">
      <button class="jn-refresh" aria-label="刷新日历 ↻" @click=${control(book, () => reload(book))}>刷新日历${icon('redo')}</button>
      <h3>${day.slice(5, 7)}月${day.slice(8)}日</h3>
      ${events.length ? events.map((event) => eventHtml(event, day)) : html`<p class="jn-nothing">今天的留白，等一个小约定。</p>`}
      ${book.anniversaries
        .filter(({ date }) => date.slice(5) === day.slice(5))
        .map(({ title }) => html`<p class="jn-anniversary">♡ ${title}</p>`)}
    </div>
  `
}

export const monthHtml = (book: Book) => html`
  <div class="jn-month">
    ${bowHtml(book)}
    <div class="jn-month-head">
      ${monthArrowHtml(book, -1)}
      <div>
        <small class="jn-caption">${book.month.slice(0, 4)} · OUR LITTLE DAYS</small>
        <h2><b>${Number(book.month.slice(5))}</b>月<span>慢慢过</span></h2>
      </div>
      ${monthArrowHtml(book, 1)}
    </div>
    <div class="jn-week">${[...'一二三四五六日'].map((name) => html`<span>${name}</span>`)}</div>
    <div class="jn-days">${daysHtml(book)}</div>
    <p class="jn-month-line">
      ${book.art.style === 'decorated' ? '把值得记住的日子，贴在这里。' : '点选日期，贴上属于你的日常。'}
    </p>
  </div>
  ${dayDetailHtml(book)}
`

/** From the calendar to what was written on the chosen day, or to a new page for it. */
export const openDayPage = async (book: Book): Promise<void> => {
  book.kind = 'shared'
  await loadEntries(book)
  readAt(book, (order) => order.findIndex(({ entry }) => dayOf(entry) === book.day))
  if (!book.entries?.some(({ date }) => date === book.day)) openEditor(book)
}

export const openEventForm = (book: Book): void => {
  // Nobody asks before a call closes the journal.
  const unsaved = draftPlace(book.owner, 'appointment')
  const { title, time, location, description } = recordOf(unsaved.read())
  let saving = false
  const save = async (event: Event) => {
    event.preventDefault()
    if (saving) return
    saving = true
    book.paint()
    try {
      await saveAppointment(event.target as HTMLFormElement)
      unsaved.drop()
      // It is written. The form must not stay for a second try, even if the month cannot be read now.
      redraw(book, '约定已保存')
      await loadEntries(book)
      book.paint()
    } catch (error) {
      saving = false
      sayFailure(book, error)
    }
  }
  const typed = ({ currentTarget }: Event) => unsaved.keep(fieldsOf(currentTarget as HTMLFormElement))
  openSheet(book, {
    title: '写下一个小约定',
    body: () => html`
      <form class="jn-form" @submit=${save} @input=${typed} @keydown=${goOnAtEnter}>
        <input class="input voice" name="title" required maxlength="100" aria-label="约定的名字" placeholder="约定的名字" .value=${textOf(title)} />
        <div class="pair">
          <input class="input" name="date" type="date" required max="9999-12-31" aria-label="日期" value=${book.day} />
          <input class="input" name="time" type="time" required aria-label="时间" value=${textOf(time) || '12:00'} />
        </div>
        <label class="jn-pick">时长<select class="pick" name="duration">${optionsHtml(DURATIONS)}</select></label>
        <input class="input" name="location" maxlength="200" aria-label="地点" placeholder="地点" .value=${textOf(location)} />
        <textarea class="input" name="description" rows="2" maxlength="2000" aria-label="想记住的小事" placeholder="想记住的小事" .value=${textOf(description)}></textarea>
        <label class="jn-pick">提醒<select class="pick" name="reminder">${optionsHtml(REMINDERS)}</select></label>
        <button class="button wide" ?disabled=${saving}>保存约定</button>
      </form>
    `,
  })
}
