import { html, render } from 'lit-html'
import { selectElement } from '../../../ui/elements'
import { chatState } from '../chat-state'
import { chatLook } from '../messages/chat-look'
import { runMessageAction } from './message-actions'

const HOLD_MS = 500

const opensOn = (target: EventTarget | null): HTMLElement | null => {
  const look = chatLook()
  const rows = look.usesIosPressMenu ? '.msg, .ig' : look.isWeChatTheme || look.isSilver ? '.msg' : ''
  return rows && target instanceof Element ? target.closest<HTMLElement>(rows) : null
}

const itemsFor = (row: HTMLElement): [action: string, label: string][] => [
  ['copy', '复制'],
  row.classList.contains('me') ? ['edit', '编辑'] : ['regenerate', '重新生成'],
  ...(chatState.openConversationId
    ? ([
        ['pin', '钉便签'],
        ['delete', '删除'],
      ] as [string, string][])
    : []),
]

let menu: HTMLElement | undefined

export const closeLongPressMenu = (): void => {
  menu?.remove()
  menu = undefined
}

const openLongPressMenu = (x: number, y: number, row: HTMLElement): void => {
  const { msgId, msgContent = '' } = row.dataset
  const isCard = !row.classList.contains('me') && row.querySelector('.chat-transfer-card, .voice-message')
  if (!msgId || (!msgContent && !isCard)) return
  closeLongPressMenu()
  const run = (action: string) => (event: Event) => {
    event.stopPropagation()
    closeLongPressMenu()
    void runMessageAction(action, msgId, msgContent)
  }
  menu = document.body.appendChild(document.createElement('div'))
  menu.className = 'wx-menu'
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
  for (const end of ['touchmove', 'touchend', 'touchcancel']) messages.addEventListener(end, letGo, { passive: true })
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
