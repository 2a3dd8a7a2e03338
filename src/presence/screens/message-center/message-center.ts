import { html, nothing, render, svg } from 'lit-html'
import type { PhoneNotification } from '#src/platform/plugins/vemo-media'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { icon } from '#src/ui/icons/icon'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { drawingHtml } from '#src/ui/pictures/drawing'
import './message-center.css'

const OVERLAY = 'ov-message-center'
const ALL = '全部'
const TABS = [ALL, '微信', 'QQ', '抖音']
const NO_ACCESS = '请先在设置中授予通知使用权'

const letterbox = drawingHtml(
  120,
  svg`<path fill="var(--t-lamp)" opacity=".75" d="M196 14h20v13h-20z" />`,
  svg`
    <path d="M1 116h348M171 116V76M179 116V76M128 76V52a16 16 0 0 1 32 0v24zM144 36h62a16 16 0 0 1 16 16v24h-62" />
    <path d="M196 56V14h20v13h-20M138 58h12M192 116c1-8 4-12 9-15M158 116c-1-6-3-9-7-11" />
  `,
)

/** The notifications, or why there are none. */
const readNotifications = async (): Promise<PhoneNotification[] | string> => {
  if (!phone().hasPlugin('VemoMedia')) return NO_ACCESS
  try {
    const { messages } = await phone().plugins.VemoMedia.getRecentMessages({ limit: 40 })
    return listOf(messages)
      .map(recordOf)
      .map(({ app, title, text }) => ({ app: textOf(app), title: textOf(title), text: textOf(text) }))
  } catch (error) {
    return (error as Error).message || NO_ACCESS
  }
}

const openApp = (appName: string) =>
  attempt(() => phone().plugins.VemoAppLauncher.openApp({ appName }), '暂时无法打开这个 App')

const rowHtml = ({ app, title, text }: PhoneNotification) => html`
  <li class="row">
    ${homeAvatarHtml('', app || '?')}
    <span class="text"><span class="cut">${title || app || '新消息'}</span><span class="note">${text || '通知未显示正文'}</span></span>
    <button class="button slim quiet" @click=${() => openApp(app)}>打开</button>
  </li>
`

const openSystemPage = () => attempt(() => phone().plugins.VemoMedia.openNotificationSettings(), '打开系统设置失败')

const collect = () =>
  attempt(async () => {
    if (!(await agent().setMessageAccess(true)).ok) throw new Error('保存失败')
  }, '保存失败')

/** The next thing that has to be allowed before there can be any. */
const wayOnHtml = (isRefused: boolean, retry: () => void) => {
  if (!phone().hasPlugin('VemoMedia')) return html`<p class="note">只有安卓 App 能读到其他应用的通知。</p>`
  if (isRefused) return html`<button class="button quiet allow" @click=${openSystemPage}>去系统设置授权</button>`
  if (agent().getSettings().messageAccess.aiEnabled) return nothing
  return html`
    <p class="note">打开「消息通知读取」以后，新通知会留在这里，TA 也看得到。</p>
    <button class="button quiet" @click=${() => collect().then(retry)}>打开</button>
  `
}

/** What other apps have notified of lately. */
export const createMessageCenter = (): (() => void) => {
  const host = document.body.appendChild(document.createElement('div'))
  let tab = ALL
  /** Undefined while they are being read. */
  let found: PhoneNotification[] | string | undefined
  let readings = 0

  const nothingHtml = (why: string, isRefused: boolean) => html`
    <div class="empty-state">
      ${letterbox}
      <p class="voice">${why}</p>
      ${wayOnHtml(isRefused, loadMessageCenter)}
    </div>
  `

  const listHtml = () => {
    if (found === undefined)
      return html`<p class="note reading"><span class="dots"><i></i><i></i><i></i></span>正在读取本机通知…</p>`
    if (typeof found === 'string') return nothingHtml(found, true)
    const shown = found.filter(({ app }) => tab === ALL || app.includes(tab))
    return shown.length ? html`<ul>${shown.map(rowHtml)}</ul>` : nothingHtml('还没有可读取的消息通知', false)
  }

  const choose = (name: string) => {
    tab = name
    draw()
  }

  const draw = () =>
    render(
      html`
        <section class="overlay" id=${OVERLAY} role="dialog" aria-label="消息中心">
          <header class="bar">
            <button class="icon-button" data-close aria-label="关闭">${icon('back')}</button>
            <h1 class="text">消息中心</h1>
            <button class="icon-button" aria-label="刷新" @click=${loadMessageCenter}>${icon('redo')}</button>
          </header>
          <div class="message-center">
            <div class="segment" role="group" aria-label="应用">
              ${TABS.map(
                (name) =>
                  html`<button class=${name === tab ? 'on' : ''} aria-pressed=${name === tab} @click=${() => choose(name)}>${name}</button>`,
              )}
            </div>
            <p class="help">仅显示手机系统通知中的摘要；点击可尝试打开对应 App。</p>
            <div>${listHtml()}</div>
          </div>
        </section>
      `,
      host,
    )

  const loadMessageCenter = async () => {
    const mine = ++readings
    found = undefined
    draw()
    const read = await readNotifications()
    if (mine !== readings) return
    found = read
    draw()
  }

  phone().page.onShow(() => isOverlayShown(OVERLAY) && loadMessageCenter())

  return () => {
    void loadMessageCenter()
    showOverlay(OVERLAY, { isPlace: true })
  }
}
