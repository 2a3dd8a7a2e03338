import type { NativeCallState } from '#src/platform/plugins/voice/vemo-call'
import type { TrayEntry } from '../native/notification-tray'
import type { Shown } from '../native/system'
import type { PluginEvents } from '../plugin-events'
import { make } from './make'
import type { PhoneInHand, PhoneSetup } from './messages'
import styles from './panel.css?inline'
import { createVoiceBar } from './voice-bar'

const places: Record<string, string> = {
  app: '打开应用',
  browser: '在浏览器打开',
  download: '下载',
  lock: 'App 锁定',
  message: '消息',
  music: '播放',
  settings: '系统设置',
  share: '分享',
  toy: '玩具',
}

/** What one does with a phone in the hand, and what it shows beside the app. The page cannot see any of it. */
export const showPanel = (platform: PhoneSetup['platform'], phone: PhoneInHand, events: PluginEvents): void => {
  const notes = make('div', { className: 'notes' })
  const lockScreen = make('div', { className: 'lock', hidden: true })
  const actions = make('div', { className: 'actions', hidden: true })
  const handle = make('button', { className: 'handle', title: '模拟手机', ariaLabel: '模拟手机' })
  handle.onclick = () => {
    actions.hidden = !actions.hidden
  }

  const note = (title: string, text: string, onclick: () => void) => {
    const card = make('button', { className: 'note' }, make('b', { textContent: title }), text)
    card.onclick = () => {
      card.remove()
      onclick()
    }
    return card
  }
  const pop = (card: HTMLElement) => {
    notes.append(card)
    setTimeout(() => card.remove(), 8000)
  }
  const notificationCard = ({ id, content }: TrayEntry) =>
    note(content.title, content.body, () => phone.do('tapNotification', { id }))

  const drawLockScreen = async () => {
    const shown = (await phone.do('notifications')).filter((entry) => entry.shown)
    const time = new Date().toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit' })
    const back = make('button', { textContent: '回到 Vemo' })
    back.onclick = () => phone.do('setBackground', { background: false })
    lockScreen.replaceChildren(make('time', { textContent: time }), ...shown.map(notificationCard), back)
  }

  events.listen('App', 'appStateChange', (data) => {
    lockScreen.hidden = (data as { isActive: boolean }).isActive
    notes.replaceChildren()
    if (!lockScreen.hidden) void drawLockScreen()
  })
  events.listen('Hand', 'notified', (entry) => {
    if (lockScreen.hidden) pop(notificationCard(entry as TrayEntry))
    else void drawLockScreen()
  })
  events.listen('Hand', 'shown', (data) => {
    const { what, text } = data as Shown
    // The toy tells every level that a slider passes; only its last word is of interest.
    if (what === 'toy') notes.replaceChildren()
    pop(note(places[what] ?? what, text, () => /^https?:/.test(text) && window.open(text, '_blank', 'noopener')))
  })
  let callCards: HTMLElement[] = []
  events.listen('Hand', 'systemCall', (data) => {
    const { state } = data as NativeCallState
    const hangUp = () => phone.do('hangUpCall')
    for (const card of callCards) card.remove()
    callCards = []
    if (state === 'incoming')
      callCards = [note('系统来电', '接听', () => phone.do('answerCall')), note('系统来电', '拒绝', hangUp)]
    if (state === 'answered' || state === 'connected') callCards = [note('系统通话中', '挂断', hangUp)]
    notes.append(...callCards)
  })
  events.listen('Hand', 'closed', () => {
    const again = make('button', { textContent: '打开 Vemo' })
    again.onclick = () => location.reload()
    lockScreen.replaceChildren(again)
    lockScreen.hidden = false
  })

  const action = (label: string, onclick: (button: HTMLButtonElement) => void, within: HTMLElement = actions) => {
    const button = make('button', { textContent: label })
    button.onclick = () => {
      actions.hidden = true
      onclick(button)
    }
    within.append(button)
  }
  const fold = (label: string, entries: Record<string, () => unknown>) => {
    const details = make('details', {}, make('summary', { textContent: label }))
    details.setAttribute('name', 'fold')
    for (const [text, onclick] of Object.entries(entries)) action(text, onclick, details)
    actions.append(details)
  }
  action('切到后台', () => phone.do('setBackground', { background: true }))
  if (platform === 'android') action('返回键', phone.pressBack)
  action('来电', () => phone.ring(activeRole()))
  const explain = ({ message }: Error) => pop(note('模拟手机', message, () => {}))
  if (platform === 'android') action('TA 主动写来', () => phone.do('letRoleWrite', {}).catch(explain))
  if (platform === 'ios') action('系统来电', () => phone.do('letServerCall', { roleId: activeRole() }).catch(explain))
  action('服务器推送', () => phone.do('letServerPush', { roleId: activeRole() }).catch(explain))
  let online = true
  action('断网', (button) => {
    online = !online
    phone.setOnline(online)
    button.textContent = online ? '断网' : '联网'
  })
  if (platform === 'android') {
    fold('别的 App', {
      打开抖音: () => phone.do('openApp', { appName: '抖音' }),
      在抖音里待很久: () => phone.do('lingerInApp', { appName: '抖音' }),
      收到一条微信: () => phone.do('receiveMessage', { app: '微信', title: '小周', text: '今晚一起吃饭吗？' }),
      锁定服务被杀掉: () => phone.do('troubleAppLock', { trouble: 'dies' }),
      锁定页弹不出来: () => phone.do('troubleAppLock', { trouble: 'blocked' }),
    })
    fold('玩具', {
      '关机 / 走远': () => phone.do('troubleToy', { trouble: 'drops' }),
      '开机 / 回来': () => phone.do('troubleToy', { trouble: 'appears' }),
      下一次写入失败: () => phone.do('troubleToy', { trouble: 'fails a write' }),
    })
  }

  const host = document.createElement('simulated-phone')
  host
    .attachShadow({ mode: 'open' })
    .append(make('style', { textContent: styles }), createVoiceBar(phone, events), lockScreen, notes, actions, handle)
  // Beside the body, which belongs to the page.
  document.documentElement.append(host)
}

const activeRole = (): string => {
  const { MorvikAgent } = window as { MorvikAgent?: { getSettings?(): { activeProfileId: string } } }
  return MorvikAgent?.getSettings?.().activeProfileId ?? ''
}
