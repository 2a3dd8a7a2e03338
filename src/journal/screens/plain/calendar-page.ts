import { html, nothing, render } from 'lit-html'
import { clockText, localToday } from '#src/runtime/basics/date-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import type { CalendarEvent } from '#src/runtime/types'
import { attempt } from '#src/ui/attempt'
import { createFieldKeeper } from '#src/ui/controls/field-keeper'
import { selectElement, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { callLocalApi } from '#src/ui/local-api'
import { ask } from '#src/ui/overlays/dialog'
import { showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { USER } from '#src/ui/stored/drafts'
import { nextHalfHour, startText } from '../../calendar/day-rules'
import { loadComingEvents } from '../coming-events'
import { fieldsOf, fillFields, goOnAtEnter, saveAppointment } from '../forms'
import markup from './calendar-page.html?raw'
import { dayBlockHtml } from './day-block'
import './plain.css'

const NO_WORDS = { title: '', location: '', description: '' }

const say = (status: string): void => writeText('calendar-status', status)

/** A leaf of the calendar tells none. */
const yearOf = ({ startAt }: CalendarEvent): string => {
  const year = new Date(startAt).getFullYear()
  return year === new Date().getFullYear() ? '' : `${year}年`
}

const wordsOf = (event: CalendarEvent): string =>
  [yearOf(event), startText(event), event.location, event.description].filter(Boolean).join(' · ')

const remove = async ({ id }: CalendarEvent): Promise<void> => {
  if (!(await ask({ title: '删除这个约定？', yes: '删除', no: '取消', danger: true }))) return
  await callLocalApi(`/calendar-events/${encodeURIComponent(id)}`, { method: 'DELETE' })
  await load()
}

const removeHtml = (event: CalendarEvent) => html`
  <button class="icon-button" aria-label="删除约定" @click=${() => attempt(() => remove(event), '没能删除')}>
    ${icon('close')}
  </button>
`

const eventHtml = (event: CalendarEvent) => html`
  <div class="plain-entry">
    ${dayBlockHtml(localToday(event.startAt))}
    <span class="text">
      <b>${event.title || '未命名日程'}</b>
      <span class="note">${wordsOf(event)}</span>
      <span class="small">${event.source === 'system' ? '手机系统日历' : 'Vemo 本地日历'}</span>
    </span>
    ${event.source === 'system' ? nothing : removeHtml(event)}
  </div>
`

/** `done` is said in place of the count. */
const load = async (done?: string): Promise<void> => {
  const list = selectElement('#calendar-list')!
  say(done ?? '正在读取日历……')
  try {
    const events = await loadComingEvents()
    const nothingYet = html`<p class="note">接下来还没有约定。<br />可以由你写下，也可以在聊天里让 TA 帮你创建。</p>`
    render(events.length ? events.map(eventHtml) : nothingYet, list)
    writeText(
      'calendar-source',
      phone().hasPlugin('VemoCalendar') ? '已连接手机系统日历' : '当前版本使用 Vemo 本地日历',
    )
    say(done ?? (events.length ? `已经找到 ${events.length} 个接下来的日程` : '日历已经连好，可以写下第一个约定'))
  } catch (error) {
    const message = messageOf(error) || '暂时无法读取日历'
    render(html`<p class="note">⚠ ${message}<br />如果刚刚拒绝了权限，可以点右上角“刷新”再次申请。</p>`, list)
    say(message)
  }
}

export const createCalendarPage = (): (() => Promise<void>) => {
  addMarkup(markup)
  const form = selectElement<HTMLFormElement>('#calendar-form')!
  const button = selectElement<HTMLButtonElement>('#calendar-save')!
  const unsaved = createFieldKeeper(form)
  form.addEventListener('keydown', goOnAtEnter)
  // Only a phone's own calendar reminds.
  selectElement('#calendar-reminder')!.hidden = !phone().hasPlugin('VemoCalendar')

  selectElement('#calendar-refresh')!.addEventListener('click', () => load())
  form.addEventListener('submit', async (event) => {
    event.preventDefault()
    const { date, title } = fieldsOf(form)
    if (!title?.trim()) return say('先给这个约定起个名字')
    if (!date) return say('先选一个日期')
    button.disabled = true
    say('正在写进日历……')
    try {
      await saveAppointment(form)
      unsaved.drop()
      fillFields(form, NO_WORDS)
      unsaved.begin(USER, 'appointment')
      await load('写好了。这个约定已经进入你们的共同上下文。')
    } catch (error) {
      say(`没有写进去：${messageOf(error)}`)
    }
    button.disabled = false
  })

  return () => {
    const soon = nextHalfHour(Date.now())
    const time = { date: localToday(soon), time: clockText(soon) }
    fillFields(form, { ...NO_WORDS, ...time })
    unsaved.begin(USER, 'appointment')
    // The words may have waited until their day was over.
    if (fieldsOf(form).date! < time.date) fillFields(form, time)
    showOverlay('calendar-page')
    return load()
  }
}
