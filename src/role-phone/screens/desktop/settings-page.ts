/*
 * Shows the heart trace settings of one role, with links to other parts of the phone. Nothing is
 * cached here: every draw reads the settings from the agent, and every change of a control is
 * saved at once and followed by a new draw. The links either open another page directly or close
 * this one first, for targets that would lie beneath it.
 */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { agent } from '#src/ui/agent'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { isAndroid } from '#src/ui/web-view/platform'
import { appIcon } from '../page/parts'
import type { AppPage } from './types'

const MINUTES = [30, 60, 120, 240, 480]

const HELP = '每天最多一条每日心痕。同一次冷落只记一次，情绪触动遵守记录间隔。'
const ANDROID_HELP = `${HELP}错过记录时间后会补记最近到期的一天；已开始的每日任务失败后会保留重试。补记只使用归属日期及之前的对话，并标明补记日期。安卓在应用前台检查。自动记录会使用该角色的模型。`
const IOS_HELP = `${HELP}应用关闭时不会后台常驻，回到应用后会检查并补记当天内容；自动记录会使用该角色的模型。`

/**
 * Whole hours are shown as hours, anything else as minutes: 120 gives "2 小时", while 30 and 90 stay
 * "30 分钟" and "90 分钟".
 */
const minutesText = (minutes: number): string => (minutes % 60 ? `${minutes} 分钟` : `${minutes / 60} 小时`)

const linkHtml = (label: string, go: () => unknown) =>
  html`<button class="row opens" @click=${go}><span class="text">${label}</span></button>`

export const showSettings = (page: AppPage): void => {
  const { ownerId, openApp, showAppearance } = page.phone
  const name = page.ownerName || 'TA'
  // A function, so that a draw after a save sees the stored values and not those from when the
  // page opened.
  const settings = () => agent().getHeartTraceSettings(ownerId)
  // Returns a click handler; the page is hidden before the target opens.
  const leaveForApp = (target: string) => () => page.leaveFor(() => openApp(target))

  // Makes the change handler for one field. A checkbox is saved as a boolean, any other control as
  // its text, so a choice of one hour is passed on as "60".
  const saveAs = (field: string) => async (event: Event) => {
    const { type, checked, value } = event.target as HTMLInputElement
    await page.attempt(async () => {
      await agent().saveHeartTraceSettings(ownerId, { [field]: type === 'checkbox' ? checked : value })
      page.tell('已保存，仅对当前角色生效')
    })
    // Runs after a failed save too. Through live(), which compares with what the control really
    // shows, the switches and the time field then return to the stored value.
    draw()
  }

  const switchHtml = (field: 'daily' | 'emotion', label: string, note: string) => html`
    <label class="row">
      <span class="text"><span>${label}</span><span class="note">${note}</span></span>
      <input class="switch" type="checkbox" role="switch" .checked=${live(settings()[field])} @change=${saveAs(field)} />
    </label>
  `

  const choiceHtml = (field: 'idleMinutes' | 'cooldownMinutes', label: string) => {
    // The stored duration need not be among MINUTES. A value of 90, for instance, gets an extra
    // option that is selected but hidden and disabled, so the box shows "90 分钟" without offering
    // it as a choice.
    const stored = settings()[field]
    return html`
      <label class="row">
        <span class="text">${label}</span>
        <select class="input ph-short" @change=${saveAs(field)}>
          ${MINUTES.includes(stored) ? nothing : html`<option selected disabled hidden>${minutesText(stored)}</option>`}
          ${MINUTES.map((minutes) => html`<option value=${minutes} ?selected=${minutes === stored}>${minutesText(minutes)}</option>`)}
        </select>
      </label>
    `
  }

  // The link to the old diary appears only on Android, and there only if the role has diary
  // entries.
  const draw = () =>
    page.draw(html`
      <div class="card row ph-owner">
        ${homeAvatarHtml('', name)}
        <span class="text"><b class="title voice cut">${name}</b><span class="note">只属于这一个人的日常</span></span>
        ${appIcon('lock')}
      </div>
      <h2 class="section">心痕 · 自动记录</h2>
      <div class="group">
        ${switchHtml('daily', '每日一记', '把今天留在心里的事写下来')}
        <label class="row">
          <span class="text">记录时间</span>
          <input class="input ph-short figures" type="time" .value=${live(settings().time)} @change=${saveAs('time')} />
        </label>
      </div>
      <div class="group">
        ${switchHtml('emotion', '情绪触动', '被冷落时，或主动找你以后')}
        ${choiceHtml('idleMinutes', '多久没回复时记录')} ${choiceHtml('cooldownMinutes', '情绪记录间隔')}
      </div>
      <p class="help">${isAndroid() ? ANDROID_HELP : IOS_HELP}</p>
      <h2 class="section">桌面与内容</h2>
      <div class="group">
        ${linkHtml('壁纸', () => openApp('wallpaper'))}
        ${linkHtml('桌面卡片', () => page.leaveFor(showAppearance))}
        ${linkHtml('查看心痕', leaveForApp('traces'))}
        ${isAndroid() && agent().getPhoneDiary(ownerId).length ? linkHtml('查看旧私人日记', leaveForApp('ph-app-diary')) : nothing}
        ${linkHtml('经期', leaveForApp('ph-app-period'))}
      </div>
    `)

  draw()
}
