/*
 * Draws the clock page and the calendar page. The clock draws itself again on a timer until its
 * page is left, while the calendar is computed once from the moment it opens and stays as it is.
 */
import { html, svg } from 'lit-html'
import { WEEKDAYS, weekdayOf } from '#src/runtime/basics/date-rules'
import { icon } from '#src/ui/icons/icon'
import { phone } from '#src/ui/phone'
import { appIcon, clockHtml, keepTicking } from '../page/parts'
import type { AppPage } from './types'

/**
 * Twelve marks 30 degrees apart. Those at 0, 3, 6 and 9 are 10 units long, the others 4.
 */
const HOUR_MARKS = Array.from(
  { length: 12 },
  (_, hour) => svg`<path d="M0-88v${hour % 3 ? 4 : 10}" transform="rotate(${hour * 30})" />`,
)

/**
 * The hour hand turns 30 degrees an hour plus half a degree a minute: at 3:30 it stands at 105 and
 * the minute hand at 180. Afternoon hours simply go past a full turn.
 */
const dialHtml = (now: Date) => html`
  <svg class="ph-dial" viewBox="-100 -100 200 200" aria-hidden="true">
    <circle class="ph-dial-face" r="99" />
    ${HOUR_MARKS}
    <path d="M0 0v-48" stroke-width="4.5" transform="rotate(${now.getHours() * 30 + now.getMinutes() / 2})" />
    <path d="M0 0v-72" stroke-width="2.5" transform="rotate(${now.getMinutes() * 6})" />
    <circle class="ph-dial-pin" r="5.5" />
  </svg>
`

export const showClock = (page: AppPage): void => {
  const draw = () =>
    page.draw(html`
      ${dialHtml(new Date())}
      <div class="ph-clock">${clockHtml()}</div>
      <p class="help ph-zone">当前设备时间 · ${phone().timeZone()}</p>
    `)
  draw()
  // What keepTicking returns is handed on as the leave task, which ends the ticking with the page.
  page.onLeave(keepTicking(draw))
}

export const showCalendar = (page: AppPage): void => {
  const now = new Date()
  const [year, month] = [now.getFullYear(), now.getMonth()]
  // One empty cell for each weekday before the first, counted from Sunday: a month that starts on
  // a Wednesday gets three.
  const blanks = Array.from({ length: new Date(year, month, 1).getDay() }, () => html`<span></span>`)
  const days = Array.from(
    { length: new Date(year, month + 1, 0).getDate() },
    (_, at) => html`<span aria-current=${at + 1 === now.getDate() && 'date'}>${at + 1}</span>`,
  )
  page.draw(html`
    <div class="card ph-month">
      <p class="note figures">${year}</p>
      <h2 class="say">${month + 1}月</h2>
      <div class="ph-days">${[...WEEKDAYS].map((day) => html`<small>${day}</small>`)}${blanks}${days}</div>
      <p class="help">今天 · ${weekdayOf(now)}</p>
    </div>
    <div class="group">
      <button class="row" @click=${() => page.leaveFor(() => page.phone.openApp('traces'))}>
        ${appIcon('heart')}<span class="text">翻一翻心痕</span><span class="sign">↗${icon('arrow')}</span>
      </button>
    </div>
  `)
}
