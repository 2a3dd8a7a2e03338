/*
 * Shows one day of the active role: a bar to step between days, a status line, the role's own
 * words and the timeline. The state is three variables in the closure: the day, the message told
 * and the work being waited for. Handlers change these and then call `draw`, which asks the agent
 * for the data again and renders the whole page, so nothing fetched is kept here. `draw` does
 * nothing while the page is hidden, so the page must be shown first. The phones and the browser
 * share the logic but differ in wording, order and the form of the timeline.
 */
import { html, nothing, render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { explainFailure } from '#src/agent/model/model-advice-rules'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { hideOverlay, isOverlayShown, onOverlaysChanged } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isNativeApp } from '#src/ui/web-view/platform'
import { reflectionWords, timelineStatus } from '../../pages/archive-rules'
import type { WorldTimeline } from '../../types'
import { addDays, localDateInZone } from '../../zone-rules'
import { JOURNAL_LABEL, renderLifeJournal } from '../journal/day-cards'
import { activeRoleName, headHtml, showPage } from './page-parts'
import { plainDayHtml, plainDayLabel } from './plain-day'

/** "12月26日周六". A date is the same wherever it is read. */
const dateText = new Intl.DateTimeFormat('zh-CN', { month: 'long', day: 'numeric', weekday: 'short', timeZone: 'UTC' })

/**
 * Takes the archive's place while `enabled` is off in the world settings. The click is wrapped
 * because `openWorldPage` takes status words as its argument and would otherwise receive the
 * event.
 */
const offHtml = () => html`
  <div class="life-off" id="world-archive-off">
    <p class="say">角色生活未开启</p>
    <p class="note">开启后，TA 会按自己的节奏生活，并在每天的归档时间整理出这一页；不会读取聊天正文。</p>
    <button class="button" id="world-archive-goto-settings" @click=${() => pages.openWorldPage()}>去生活设置</button>
  </div>
`

/** Stands in for a day of which only the role's words are left. */
const dayOfWords = (text: string) => ({
  version: 1,
  status: 'final' as const,
  reflection: { status: 'ready' as const, text, timelineVersion: 1, generatedAt: 0, error: '' },
})

/**
 * Without a timeline, today points to the button that makes one, while another day only says that
 * nothing was left.
 */
const dayHtml = (timeline: WorldTimeline | null, isToday: boolean) => {
  if (!timeline && !isToday) return html`<p class="life-none note">这一天还没有留下片段，慢慢来。</p>`
  if (!timeline)
    return html`
      <div class="life-none note" id="world-archive-moments">
        <p>今天还没有整理出片段。</p>
        <p>点上面的「整理今天」，把真实互动和生活安排收进档案。</p>
      </div>
    `
  const { entries, timezone } = timeline
  return html`
    <h2 class="section" id="world-archive-timeline-label">${isNativeApp() ? JOURNAL_LABEL : plainDayLabel(entries)}</h2>
    <div id="world-archive-moments">${isNativeApp() ? renderLifeJournal(entries, timezone) : plainDayHtml(timeline)}</div>
  `
}

/** The days of the active role, and what it says of each. */
export const createArchivePage = () => {
  const page = selectElement('#world-archive-page')!
  /** Empty until a day is looked at. */
  let date = ''
  /** Stands in the status line until the reader moves on. */
  let told = ''
  // Undefined when nothing runs. Either value disables both work buttons, so two requests cannot
  // be started from here at once; 'words' also makes the reflection card say that it is being
  // written.
  let waitingFor: 'day' | 'words' | undefined

  // Today by the zone of the world settings, which can differ from the device's own day.
  const todayInZone = () => localDateInZone(Date.now(), agent().getWorldSettings().timezone)
  const timelineOfDate = () => agent().getWorldTimeline({ localDate: date })

  // Nothing watches `told`, so setting it must be followed by a drawing. Empty words bring back
  // the status computed from the day.
  const say = (words: string) => {
    told = words
    draw()
  }
  // Moves the day before `say` draws, and drops a message that belonged to the day just left.
  const turn = (days: number) => {
    date = addDays(date, days)
    say('')
  }

  /** What the work answers, or how it failed, stands in the status line. */
  const waitFor = async (what: typeof waitingFor, words: string, work: () => Promise<string>, failed: string) => {
    // Set before `say`, because that drawing must already disable the buttons; for the same reason
    // it is cleared before the last one.
    waitingFor = what
    say(words)
    // The failure becomes words here, so the lines below still run. If it were thrown on,
    // `waitingFor` would stay set and the buttons disabled.
    const end = await work().catch((error) => explainFailure(error) || failed)
    waitingFor = undefined
    say(end)
  }

  const arrangeToday = async () => {
    // Compared with the clock at the moment of the click: a page left open over midnight still
    // holds yesterday and gets this answer.
    if (date !== todayInZone()) return say('已经过去的归档会在开启后的首次运行补上；现在只能手动整理今天。')
    const arrange = async () => {
      const { enabled, timeline } = await agent().generateWorldTimelineNow()
      // Thrown, not returned, so it takes the same way through `waitFor` as a failed request.
      if (!enabled) throw new Error('请先保存并开启角色生活世界')
      // Follows the day that was really arranged, should midnight have passed during the work.
      if (timeline) date = timeline.localDate
      return timeline ? `已整理 ${timeline.localDate}。` : '今天还没有可归档的日程。'
    }
    await waitFor('day', '正在整理今天的真实互动与生活安排……', arrange, '归档失败，请重试')
  }

  // Needs the setting and a timeline. Without the setting it leads to the settings page with a
  // hint in its status line; without a timeline it arranges today instead and writes nothing yet,
  // so the words take another tap.
  const letRoleWrite = async () => {
    if (!agent().getWorldSettings().modelReflectionEnabled)
      return pages.openWorldPage('开启「由 TA 自己写下今天想说」后，再回到归档页即可。')
    const timeline = timelineOfDate()
    if (!timeline) return arrangeToday()
    // Taken before the wait, so the request keeps its role and day even if the reader turns to
    // another one meanwhile.
    const { characterId, localDate } = timeline
    const write = async () => {
      const result = await agent().generateWorldTimelineReflection({ characterId, localDate })
      // Empty on success: the status line then returns to the state of the day, and the new words
      // show in their card.
      return result.enabled && result.discarded ? '这一天刚刚有了变化，这段话没有留下。可以让 TA 重新写。' : ''
    }
    await waitFor('words', 'TA 正在把今天慢慢写下来……', write, '这段心里话暂时没有写成。')
  }

  // Dates are compared as strings, which holds because they are written year first. `Date.parse`
  // reads such a date as midnight UTC, hence the formatter's UTC zone; with a local zone west of
  // it, the day before would be shown.
  const dayBarHtml = (today: string) => html`
    <div class="life-daybar" id="world-archive-daybar">
      <button class="icon-button" id="world-archive-prev" aria-label="前一天" @click=${() => turn(-1)}>${icon('back')}</button>
      <p id="world-archive-date">
        <span class="say">${dateText.format(Date.parse(date))}</span>
        <span class="small figures">${date === today ? '今天' : date}</span>
      </p>
      <button class="icon-button" id="world-archive-next" aria-label="后一天" ?disabled=${date >= today} @click=${() => turn(1)}>
        ${icon('next')}
      </button>
    </div>
  `

  const reflectionHtml = (timeline: Parameters<typeof reflectionWords>[0]) => {
    const on = agent().getWorldSettings().modelReflectionEnabled
    const words = reflectionWords(timeline, { on, writing: waitingFor === 'words' })
    return html`
      <section class="card life-words" id="world-archive-reflection">
        <p class="small">TA TODAY</p>
        <h2 class="title voice">“今天想说</h2>
        <p class=${words.isVoice ? 'voice' : 'note'} id="world-reflection-body">${words.body}</p>
        <p class="small" id="world-reflection-meta">${words.note}</p>
        <button
          class="button slim quiet"
          id="world-reflection-generate"
          ?disabled=${words.done || waitingFor !== undefined}
          @click=${letRoleWrite}
        >${words.button}</button>
      </section>
    `
  }

  const archiveHtml = () => {
    const today = todayInZone()
    // Drawing also settles the day: an empty date becomes today, and one that lies ahead, as after
    // a change of zone, falls back to today.
    if (!date || date > today) date = today
    const timeline = timelineOfDate()
    // Asked only when the timeline is gone. If words are found, the card shows them and the
    // timeline part is left out altogether.
    const wordsLeft = timeline ? '' : agent().wordsLeftOfWorldDay({ localDate: date })
    const noHours = wordsLeft ? '日子久了，这一天的时刻已经收起，TA 写下的话还在。' : '这一天还没有整理成归档。'
    const status = timeline ? `${date} · ${timelineStatus(timeline, agent().countDayUpdates(timeline))}` : noHours
    const isToday = date === today
    // Another day begins with all its cards closed.
    const parts = [
      reflectionHtml(wordsLeft ? dayOfWords(wordsLeft) : timeline),
      wordsLeft ? nothing : keyed(date, dayHtml(timeline, isToday)),
    ]
    // The phones show the day first and the words below, the browser the other way round.
    // Reversing in place does no harm, as `parts` is built anew in each drawing.
    return html`
      ${dayBarHtml(today)}
      <div class="life-arrange">
        <p class="note" id="world-archive-status" role="status">${told || status}</p>
        <button
          class="button slim ${isToday && !timeline ? '' : 'quiet'}"
          id="world-archive-generate"
          ?disabled=${waitingFor !== undefined}
          @click=${arrangeToday}
        >整理今天</button>
      </div>
      ${isNativeApp() ? parts.reverse() : parts}
    `
  }

  // Events and overlay changes call this at any time; the check spares the work while the page is
  // hidden.
  const draw = () => {
    if (!isOverlayShown(page.id)) return
    const name = activeRoleName()
    const head = {
      title: isNativeApp() ? `${name || 'TA'}的一天` : '今日归档',
      line: isNativeApp() ? '日常慢慢过，值得记住的留下来' : `${name || '这个角色'}的一天 · 只保存在此设备`,
      lead: isNativeApp()
        ? '一些日常，一些与你有关的时刻。'
        : '这里留下 TA 今天值得记住的片段，和一段只属于 TA 的心里话。',
    }
    const other = html`
      <button class="button slim quiet" id="world-archive-settings" @click=${() => pages.openWorldPage()}>
        ${isNativeApp() ? '生活档案' : '生活设置'}
      </button>
    `
    render(
      html`
        ${headHtml({ backId: 'world-archive-close', title: head.title, line: html`<p class="small" id="world-archive-role-copy">${head.line}</p>`, other })}
        <div class="life-page">
          ${isNativeApp() ? html`<div class="life-view"></div>` : nothing}
          <p class="note">${head.lead}</p>
          ${agent().getWorldSettings().enabled ? archiveHtml() : offHtml()}
        </div>
      `,
      page,
    )
  }

  phone().events.on('vemo-android-life-changed', draw)
  // The settings may have lain above it, and begun a day.
  onOverlaysChanged(draw)
  phone().events.on('morvik-world-reflection-changed', ({ characterId, localDate }) => {
    // News of another role or day is ignored. `waitingFor` stays as it is, so the buttons wait for
    // the request itself to end.
    if (characterId === agent().getSettings().activeProfileId && localDate === date) say('')
  })

  return {
    draw,
    // Clears the old message but keeps `date`, so the page comes back on the day last looked at
    // unless `turnToToday` has emptied it.
    open() {
      told = ''
      // The settings may lie above it. One comes from there, and goes back there.
      hideOverlay(page.id)
      showPage(page, { ofRole: 'always' })
      draw()
    },
    /** The settings have changed, which may have begun a day. It is ready when another look for new days has ended. */
    async turnToToday() {
      // Left empty for `archiveHtml` to fill in. If the page is hidden now, that happens when it
      // is next drawn.
      date = ''
      draw()
      // A failed run is passed over: the second drawing then shows what is already stored, and the
      // caller gets no rejection.
      await agent()
        .runWorldSchedule()
        .catch(() => {})
      draw()
    },
  }
}
