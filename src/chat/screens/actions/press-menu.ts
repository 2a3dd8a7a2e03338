import { html, render } from 'lit-html'
import { layOnTop } from '#src/ui/back'
import { selectElement } from '#src/ui/elements'
import { chatState } from '../chat-state'
import { chatLook } from '../messages/chat-look'
import { versionOfRow } from '../messages/message-list'
import { hasPressMenu } from '../messages/message-row'
import { runMessageAction } from './message-actions'
import { switchReplyVersion } from './reply-versions'

const HOLD_MS = 500

/** A picture has the menu in every theme: a tap on it belongs to the viewer. */
const opensOn = (target: EventTarget | null): HTMLElement | null =>
  target instanceof Element && (hasPressMenu(chatLook()) || target.matches('.pic'))
    ? target.closest<HTMLElement>('#messages > [data-msg-id]:not(.msg-event)')
    : null

/** A row that has words to copy or to edit carries them; the user's transfer can only be pinned. */
const itemsFor = (row: HTMLElement): [action: string, label: string][] => {
  const mine = row.classList.contains('me')
  const hasWords = !!row.dataset.msgContent
  const isOpen = !!chatState.openConversationId
  // Some themes draw no pager.
  const version = row.querySelector('.msg-ver') ? undefined : versionOfRow(row)
  const items: [action: string, label: string, offered: boolean][] = [
    ['copy', '复制', hasWords || (!mine && !!row.querySelector('.chat-transfer-card, .voice-message'))],
    ['edit', '编辑', mine && hasWords],
    ['regenerate', '重新生成', !mine],
    ['prev', '上一版本', !!version && version.index > 0],
    ['next', '下一版本', !!version && version.index < version.count - 1],
    ['pin', '钉便签', isOpen],
    ['delete', '删除', isOpen && !(mine && row.querySelector('.chat-transfer-card'))],
  ]
  return items.filter(([, , offered]) => offered).map(([action, label]) => [action, label])
}

let menu: HTMLElement | undefined
let takeOffTop: (() => void) | undefined

export const closeLongPressMenu = (): void => {
  takeOffTop?.()
  menu?.remove()
  menu = undefined
}

const openLongPressMenu = (x: number, y: number, row: HTMLElement): void => {
  const { msgId = '', msgContent = '' } = row.dataset
  closeLongPressMenu()
  const leave = () => {
    if (menu?.contains(document.activeElement)) row.focus({ preventScroll: true })
    closeLongPressMenu()
  }
  const run = (action: string) => (event: Event) => {
    event.stopPropagation()
    leave()
    const version = versionOfRow(row)
    if (version && (action === 'prev' || action === 'next')) return void switchReplyVersion(version.anchorKey, action)
    void runMessageAction(action, msgId, msgContent)
  }
  menu = document.body.appendChild(document.createElement('div'))
  menu.className = 'wx-menu'
  takeOffTop = layOnTop(leave)
  render(
    itemsFor(row).map(
      ([action, label], at) =>
        html`${at ? html`<span class="wx-menu-sep"></span>` : ''}<button class=${action === 'delete' ? 'danger' : ''} @click=${run(action)}>${label}</button>`,
    ),
    menu,
  )
  const { offsetWidth: width, offsetHeight: height } = menu
  menu.style.left = `${Math.max(8, Math.min(x, window.innerWidth - width - 8))}px`
  menu.style.top = `${Math.max(8, Math.min(y + 10, window.innerHeight - height - 8))}px`
}

export const startPressMenu = (): void => {
  const messages = selectElement('#messages')!
  let holding: ReturnType<typeof setTimeout> | undefined
  const letGo = () => clearTimeout(holding)

  messages.addEventListener('contextmenu', (event) => {
    const row = opensOn(event.target)
    if (!row) return
    event.preventDefault()
    openLongPressMenu(event.clientX, event.clientY, row)
  })
  messages.addEventListener(
    'touchstart',
    ({ target, touches }) => {
      letGo()
      const row = opensOn(target)
      const { clientX, clientY } = touches[0]!
      if (row) holding = setTimeout(() => openLongPressMenu(clientX, clientY, row), HOLD_MS)
    },
    { passive: true },
  )
  messages.addEventListener('touchend', (event) => {
    letGo()
    // The finger that opened the menu does not tap what lies under it.
    if (menu && event.cancelable) event.preventDefault()
  })
  messages.addEventListener('keydown', (event) => {
    const row = event.key === 'Enter' && opensOn(event.target)
    if (!row || row !== event.target || row.querySelector('.msg-actions')) return
    event.preventDefault()
    const { left, bottom } = row.getBoundingClientRect()
    openLongPressMenu(left, bottom, row)
    menu?.querySelector('button')?.focus()
  })
  for (const end of ['touchmove', 'touchcancel']) messages.addEventListener(end, letGo, { passive: true })
  selectElement('#chat')!.addEventListener('scroll', () => {
    letGo()
    closeLongPressMenu()
  })
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (menu && !menu.contains(target as Node)) closeLongPressMenu()
    },
    true,
  )
}
