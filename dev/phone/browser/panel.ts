import type { TrayEntry } from '../native/notification-tray'
import type { Shown } from '../native/system'
import type { PluginEvents } from '../plugin-events'
import type { PhoneInHand, PhoneSetup } from './messages'
import styles from './panel.css?inline'

const make = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: (Node | string)[]
) => {
  const element = Object.assign(document.createElement(tag), properties)
  element.append(...children)
  return element
}

const places: Record<string, string> = {
  app: '打开应用',
  browser: '在浏览器打开',
  download: '下载',
  music: '播放',
  settings: '系统设置',
  share: '分享',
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
    pop(note(places[what] ?? what, text, () => /^https?:/.test(text) && window.open(text, '_blank', 'noopener')))
  })
  events.listen('Hand', 'closed', () => {
    const again = make('button', { textContent: '打开 Vemo' })
    again.onclick = () => location.reload()
    lockScreen.replaceChildren(again)
    lockScreen.hidden = false
  })

  const action = (label: string, onclick: (button: HTMLButtonElement) => void) => {
    const button = make('button', { textContent: label })
    button.onclick = () => {
      actions.hidden = true
      onclick(button)
    }
    actions.append(button)
  }
  action('切到后台', () => phone.do('setBackground', { background: true }))
  if (platform === 'android') action('返回键', phone.pressBack)
  action('来电', () => phone.ring(activeRole()))
  const explain = ({ message }: Error) => pop(note('模拟手机', message, () => {}))
  if (platform === 'android') action('TA 主动写来', () => phone.do('letRoleWrite', {}).catch(explain))
  action('服务器推送', () => phone.do('letServerPush', { roleId: activeRole() }).catch(explain))
  let online = true
  action('断网', (button) => {
    online = !online
    phone.setOnline(online)
    button.textContent = online ? '断网' : '联网'
  })

  const host = document.createElement('simulated-phone')
  host.attachShadow({ mode: 'open' }).append(make('style', { textContent: styles }), lockScreen, notes, actions, handle)
  // Beside the body, which belongs to the page.
  document.documentElement.append(host)
}

const activeRole = (): string => {
  const { MorvikAgent } = window as { MorvikAgent?: { getSettings?(): { activeProfileId: string } } }
  return MorvikAgent?.getSettings?.().activeProfileId ?? ''
}
