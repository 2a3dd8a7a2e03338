import { html, render } from 'lit-html'
import { cutText } from '#src/runtime/basics/text-rules'
import { listOf, messageOf } from '#src/runtime/basics/value-rules'
import { selectElement } from '#src/ui/elements'
import { readStoredJson, storeIfRoom } from '#src/ui/stored/local-store'
import { defaultLayout } from '../layout-rules'
import { localUserId, replaceLayout } from './layout-storage'
import './errors.css'

const ERRORS = 'vemo_ear_widgets_errors_v1'
const MOST_ERRORS = 5

interface WidgetFailure {
  at: number
  where: 'init' | 'render' | 'change' | 'editor' | 'agent'
  message: string
  stack: string
}

const restoreDefaults = (): void => {
  try {
    const scope = { userId: localUserId(localStorage), themeId: document.body.dataset.chatTheme || 'chatblue' }
    // A role can still bring it back.
    replaceLayout(localStorage, defaultLayout(scope, Date.now()), scope)
  } catch {
    // Then the next start shows the same layout, or the same card.
  }
  location.reload()
}

const showWidgetErrorCard = ({ where, message, stack }: WidgetFailure): void => {
  const page = selectElement('#home-ear')
  if (!page) return
  const known = page.querySelector<HTMLElement>('.ew-error-card')
  const card = known ?? Object.assign(document.createElement('div'), { className: 'ew-error-card' })
  if (!known) (page.querySelector('.home-ear-hero') ?? page.firstElementChild)?.after(card)
  render(
    html`
      <b>首页小组件出了点问题</b>
      <p class="note">${where}：${message}</p>
      <p class="small">${stack}</p>
      <button class="button slim" @click=${restoreDefaults}>恢复本主题默认布局</button>
      <button class="button slim quiet" @click=${() => card.remove()}>知道了</button>
    `,
    card,
  )
}

/** Something of the widget home has failed. The note outlives a restart, the newest first. */
export const widgetErrorLog = (where: WidgetFailure['where'], error: unknown): void => {
  console.error(`[ear-widgets] ${where} failed:`, error)
  const stack = (error instanceof Error && error.stack) || ''
  const failure: WidgetFailure = {
    at: Date.now(),
    where,
    message: cutText(messageOf(error), 200),
    stack: cutText(stack.split('\n').slice(0, 3).join(' | '), 400),
  }
  storeIfRoom(ERRORS, JSON.stringify([failure, ...listOf(readStoredJson(ERRORS))].slice(0, MOST_ERRORS)))
  showWidgetErrorCard(failure)
}
