/*
 * Lists the sites a role has visited, grouped by day, inside the role's phone. The visits are read
 * and filtered once on opening; growingList then cuts them to the length read so far, and daysHtml
 * groups that part. Scrolling and changed settings both lead back to the same draw.
 */
import { html, render } from 'lit-html'
import { clockText } from '#src/runtime/basics/date-rules'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { phone } from '#src/ui/phone'
import type { BrowserHistoryEntry } from '../../types'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import { emptyHistoryHtml, writesHereHtml } from './empty'
import { growingList } from './growing-list'
import './records.css'
import { phoneDayLabel, type Site, siteBacking, siteIconFor } from './sites'

const HINT = 'TA 聊天时查过、看过什么，会自己留在这里。'

const visitHtml = (visit: BrowserHistoryEntry) => {
  const site = siteIconFor(visit)
  return html`
    <div class="row ph-visit">
      <span class="ph-visit-icon" style="background: ${siteBacking(site)}" aria-hidden="true">${site.emoji}</span>
      <span class="text"><span>${visit.title}</span><span class="small cut">${visit.url}</span></span>
      <time class="small figures">${clockText(visit.createdAt)}</time>
    </div>
  `
}

/**
 * Starts a new group whenever the label differs from the previous visit's. Labels A, A, B give two
 * groups, but A, B, A give three: the visits are not sorted here, so they must come in order of
 * time.
 */
const daysHtml = (visits: BrowserHistoryEntry[]) => {
  const days: { label: string; visits: BrowserHistoryEntry[] }[] = []
  for (const visit of visits) {
    const label = phoneDayLabel(visit.createdAt, Date.now())
    if (days[days.length - 1]?.label !== label) days.push({ label, visits: [] })
    days[days.length - 1]!.visits.push(visit)
  }
  return days.map(
    (day) => html`
      <section>
        <h3 class="section">${day.label}</h3>
        <div class="group">${day.visits.map(visitHtml)}</div>
      </section>
    `,
  )
}

/** The whole history, or what names that site. */
export const showBrowser = (view: PhoneView, only?: Site): void => {
  // With a site given, a visit counts if either its site or its title matches the pattern.
  const visits = agent()
    .getBrowserHistory(view.ownerId)
    .filter(({ site, title }) => !only || only.pattern.test(site) || only.pattern.test(title))
  const draw = () =>
    render(
      html`
      ${viewHeadHtml(view, 'Safari')}
      <div class="ph-records">
        <p class="ph-address note"><span class="sign">🔒${icon('lock')}</span>${only ? `${only.name} 的浏览记录` : '搜索或输入网站名称'}</p>
        ${visits.length ? daysHtml(soFar(visits)) : emptyHistoryHtml(only ? `还没有${only.name}的浏览记录` : '还没有浏览记录', writesHereHtml('add_browser_history', '小手机·浏览记录', HINT))}
      </div>
    `,
      view.place,
    )
  // draw uses soFar and growingList needs draw, so the first draw must come after this line.
  const soFar = growingList(view, draw)
  draw()
  // The empty page's hint depends on a tool permission, so a settings change redraws it; the
  // listener ends with the view.
  view.onLeave(phone().events.on('morvik-settings-changed', draw))
}
