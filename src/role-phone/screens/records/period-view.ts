/*
 * Shows and edits the user's period log, with a ring for the current state, start and end buttons,
 * average lengths, sharing and past entries. Tracker and status come fresh from the agent at every
 * draw. Buttons and length fields go through act, which saves and then redraws; whether a log is
 * running decides if a button starts or ends one.
 */
import { html, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { daysBetween } from '#src/runtime/basics/date-rules'
import { clamp } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { saveSwitch } from '#src/ui/controls/switch'
import { otherYear, toLocalDate } from '#src/ui/text/dates'
import type { PeriodStatus } from '../../period-rules'
import type { PeriodLog, PeriodTracker } from '../../types'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import './records.css'

/**
 * Limits only the drawn list; the running log is looked up among all logs.
 */
const SHOWN_LOGS = 24

type Ring = [percent: number, figure: string, label: string]

/**
 * The order of cases matters: null means no forecast and must go before any arithmetic, and a
 * running period wins over an overdue forecast. Day 2 of 5 gives 40%; 7 days left of a 28-day
 * cycle gives 75%.
 */
const ringOf = (tracker: PeriodTracker, { inPeriod, cycleDay, daysUntilNext }: PeriodStatus): Ring => {
  // Day 7 of an expected 5 would be 140% and is held at 100; a forecast further off than one cycle
  // would be negative and is held at 0.
  const percent = (part: number) => clamp(Math.round(100 * part), 0, 100)
  if (daysUntilNext === null) return [0, '--', '还没有记录，点下面记一笔']
  if (inPeriod) return [percent(cycleDay / Math.max(1, tracker.periodLengthDays)), `第${cycleDay}天`, '经期中']
  if (daysUntilNext < 0) return [100, '--', '已超出预计时间，可能有波动']
  const passed = percent(1 - daysUntilNext / Math.max(1, tracker.cycleLengthDays))
  return daysUntilNext === 0 ? [passed, '今天', '预计今天来'] : [passed, `${daysUntilNext}天`, '距下次预计']
}

const ringHtml = ([percent, figure, label]: Ring) => html`
  <div class="period-ring" style="--period-pct: ${percent}%">
    <b class="say">${figure}</b><span class="note">${label}</span>
  </div>
`

/**
 * The added time makes the date parse as local midnight; a bare date would be read as UTC and
 * could fall in the neighbouring year. Number drops the leading zero, so 03 becomes 3.
 */
const dayText = (date: string): string =>
  `${otherYear(Date.parse(`${date}T00:00`), '年')}${Number(date.slice(5, 7))}月${Number(date.slice(8, 10))}日`

const valueOfField = ({ target }: Event): string => (target as HTMLInputElement).value

const saveSharing = saveSwitch({
  isOn: () => agent().getPeriodTracker().shareWithAi,
  save: (shareWithAi) => agent().savePeriodTrackerConfig({ shareWithAi }),
})

/** The user's own log: the same in every role's phone. */
export const showPeriod = (view: PhoneView): void => {
  let chosenDate = toLocalDate()

  // Redraws after a failed save as well, which puts the stored values back into the fields. A date
  // field the user has cleared returns to today.
  const act = async (work: () => unknown) => {
    await attempt(work, '保存失败')
    chosenDate ||= toLocalDate()
    draw()
  }

  // With a running log the date ends it, otherwise it starts a new one. An empty date saves
  // nothing.
  const mark = (running: PeriodLog | undefined, date: string) =>
    act(() => {
      if (!date) return
      if (!running) return agent().addPeriodLog(date)
      // Year-first dates with padded months and days sort as text just as they do in time. Ending
      // on the starting day is allowed.
      if (date < running.startDate) throw new Error('结束的日子不能早于开始')
      return agent().endPeriodLog(running.id, date)
    })

  // live compares with what the field really holds. Without it, a stored value that has not
  // changed since the last draw would not replace what the user typed.
  const lengthHtml = (label: string, field: 'cycleLengthDays' | 'periodLengthDays', min: number, max: number) => html`
    <label class="row">
      <span class="text">${label}</span>
      <input class="input ph-short figures" type="number" inputmode="numeric" min=${min} max=${max}
        .value=${live(String(agent().getPeriodTracker()[field]))}
        @change=${(event: Event) => act(() => agent().savePeriodTrackerConfig({ [field]: valueOfField(event) }))} />
      <span class="note">天</span>
    </label>
  `

  // A log without an end date is the one in progress. Both end days count: from the 3rd to the 7th
  // is 4 days apart, so 5 days long.
  const logHtml = ({ id, startDate, endDate }: PeriodLog) => html`
    <div class="row period-log ${endDate ? '' : 'running'}">
      <i></i>
      <span class="text">
        <span>${dayText(startDate)}${endDate ? ` - ${dayText(endDate)}` : ' 起'}</span>
        <span class="small">${endDate ? `持续 ${daysBetween(startDate, endDate) + 1} 天` : '进行中'}</span>
      </span>
      <button class="button slim plain" @click=${() => act(() => agent().deletePeriodLog(id))}>删除</button>
    </div>
  `

  const draw = () => {
    const { status, ...tracker } = agent().getPeriodTracker()
    const { logs } = tracker
    // Undefined when no log is active, which turns both buttons into start buttons.
    const running = logs.find(({ id }) => id === status.activeLogId)
    render(
      html`
        ${viewHeadHtml(view, '经期')}
        <div class="ph-records period">
          ${ringHtml(ringOf(tracker, status))}
          <button class="button wide" @click=${() => mark(running, toLocalDate())}>${running ? '今天结束' : '记一笔：今天开始'}</button>
          <div class="ph-field-line">
            <input class="input figures" type="date" aria-label="补记日期" max=${toLocalDate()} .value=${live(chosenDate)}
              @input=${(event: Event) => (chosenDate = valueOfField(event))} />
            <button class="button quiet" @click=${() => mark(running, chosenDate)}>${running ? '记为结束' : '记为开始'}</button>
          </div>
          <div class="group">
            ${lengthHtml('平均周期', 'cycleLengthDays', 15, 60)} ${lengthHtml('平均经期', 'periodLengthDays', 1, 15)}
            <label class="row">
              <span class="text"><span>让 TA 感知并关心</span><span class="note">打开后，所有角色和你选的模型服务都会知道</span></span>
              <input class="switch" type="checkbox" role="switch" .checked=${live(tracker.shareWithAi)} @change=${saveSharing} />
            </label>
          </div>
          <h3 class="section">历史记录</h3>
          <div class="group">${logs.length ? logs.slice(0, SHOWN_LOGS).map(logHtml) : html`<p class="row note">还没有记录</p>`}</div>
        </div>
      `,
      view.place,
    )
  }

  draw()
}
