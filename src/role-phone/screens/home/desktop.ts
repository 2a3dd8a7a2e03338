/*
 * Builds the phone's home screen: clock, two widgets, a grid of apps and a dock. Grid and dock
 * come from fixed tables, filtered by what the phone has, and each tap hands the target to the
 * phone's openApp. The memos are read from the agent whenever the template is built.
 */
import { html } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { isAndroid } from '#src/ui/web-view/platform'
import { displayCardHtml } from '../page/appearance'
import { appIcon, clockHtml, tileHtml } from '../page/parts'
import type { OpenPhone } from '../page/phone-view'

/**
 * The first entry names the tile's picture, the second is the text for the user. The target is
 * what phone.has and openApp are given, so it has to be a name they both know.
 */
type App = [icon: string, label: string, target: string]

/**
 * The order here is the order on the screen; an app the phone lacks leaves no gap.
 */
const PHONE_APPS: App[] = [
  ['chat', '微信', 'ph-app-wechat'],
  ['photo', '相册', 'album'],
  ['heart', '心痕', 'traces'],
  ['music', '音乐', 'music'],
  ['map', '地图', 'map'],
  ['calendar', '日历', 'calendar'],
  ['wallet', '钱包', 'ph-app-alipay'],
  ['shop', '商城', 'ph-app-shop'],
  ['compass', 'Safari', 'ph-app-browser'],
  ['clock', '时钟', 'clock'],
  ['wish', '心愿', 'ph-app-wishlist'],
  ['settings', '设置', 'settings'],
]

/**
 * Repeats targets of the grid, so one app can appear twice and under two labels: "微信" there and
 * "聊天" here both open ph-app-wechat.
 */
const PHONE_DOCK: App[] = [
  ['chat', '聊天', 'ph-app-wechat'],
  ['photo', '相册', 'album'],
  ['heart', '心痕', 'traces'],
  ['settings', '设置', 'settings'],
]

/**
 * openApp is taken out of the phone object and called on its own, so it must not depend on "this".
 */
const widgetsHtml = ({ ownerId, openApp }: OpenPhone) => {
  // The widget shows the title of the first memo and the number of them all. Without memos, both
  // texts fall back to fixed phrases.
  const memos = agent().getPhoneMemos(ownerId)
  return html`
    <div class="ph-widgets">
      <button class="ph-widget ph-widget-traces" @click=${() => openApp('traces')}>
        <small>${appIcon('heart')}心痕</small>
        <strong>${memos[0]?.title ?? '未说出口的念头'}</strong>
        <small>${memos.length ? `${memos.length} 条留痕` : '有些话，只留在这里'}<span class="sign">↗${icon('arrow')}</span></small>
      </button>
      <button class="ph-widget" @click=${() => openApp('music')}>
        <span class="ph-record"></span>
        <strong>留一首歌</strong>
        <small>${icon('music')}打开音乐</small>
      </button>
    </div>
  `
}

/** The home of a role's phone in the phone apps. */
export const desktopHtml = (phone: OpenPhone) => {
  const installed = (apps: App[]) => apps.filter(([, , target]) => phone.has(target))
  const appHtml = ([name, label, target]: App) => html`
    <button class="ph-app" data-target=${target} @click=${() => phone.openApp(target)}>
      ${tileHtml(name)}<span class="ph-label" data-phone-ink="light">${label}</span>
    </button>
  `
  // The dock shows no text under its tiles, so the label is given as aria-label.
  const dockedHtml = ([name, label, target]: App) =>
    html`<button class="ph-app" aria-label=${label} @click=${() => phone.openApp(target)}>${tileHtml(name)}</button>`
  // The home bar stays in the markup on Android too, but hidden.
  return html`
    <div class="ph-desk">
      <div class="ph-clock" data-phone-ink="light">${clockHtml()}</div>
      ${widgetsHtml(phone)}
      <div class="ph-apps">${installed(PHONE_APPS).map(appHtml)}</div>
      <div class="ph-pager" data-phone-ink="light" aria-hidden="true"></div>
      <nav class="ph-dock">${installed(PHONE_DOCK).map(dockedHtml)}</nav>
      ${displayCardHtml(phone.ownerId)}
      <div class="ph-homebar" aria-hidden="true" ?hidden=${isAndroid()}></div>
    </div>
  `
}
