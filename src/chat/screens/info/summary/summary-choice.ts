import { html } from 'lit-html'
import type { SummaryChoice, SummaryChoiceRequest } from '#src/agent/types'
import { selectElement } from '#src/ui/elements'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone } from '#src/ui/talk-state'
import { chatState, replyIn } from '../../chat-state'

const CHECK_MS = 200

/** A reply waits for the answer, so it is asked only where the user sees the chat, and not with the phone at the ear. */
const showSummaryChoice = (request: SummaryChoiceRequest): void => {
  const { conversationId, signal, isAgreedTo } = request
  const choose = (choice: SummaryChoice) => {
    const reply = replyIn(conversationId)
    // What takes minutes is not cut off by the next message.
    if (reply && choice === 'organize') reply.givesWay = false
    request.choose(choice)
  }
  const isAway = () => document.hidden || userIsOnThePhone() || conversationId !== chatState.openConversationId
  if (isAway() || signal?.aborted) return
  request.handled = true
  if (isAgreedTo) {
    choose('organize')
    return
  }

  let choice: SummaryChoice = 'snooze'
  const close = (chosen: SummaryChoice) => {
    choice = chosen
    hide()
  }
  const defer = () => close('defer')
  const organize = () => {
    close('organize')
    showToast('正在整理较早的聊天，长对话要几分钟')
  }
  const check = setInterval(() => isAway() && defer(), CHECK_MS)
  signal?.addEventListener('abort', defer)

  const hide = showPassingOverlay(
    html`
      <div class="dialog summary-choice" id="ov-summary-choice" role="dialog" aria-modal="true" aria-labelledby="summary-choice-title">
        <div class="panel">
          <p class="title" id="summary-choice-title">整理一下聊天记录？</p>
          <p class="note">这段对话已经接近模型能记住的上限了。可以整理较早的内容，让后续聊天更轻松，原始记录仍会保留。</p>
          <p class="help">
            「稍后提醒」会在约 20 轮对话或 24 小时后再问（哪个先到算哪个）；「不再提醒」后这段对话不再询问，之后可在聊天信息里手动选择「带摘要新建」。
          </p>
          <button class="button wide" @click=${organize}>整理</button>
          <div class="actions">
            <button class="button quiet" data-close>稍后提醒</button>
            <button class="button quiet" @click=${() => close('skip')}>不再提醒</button>
          </div>
        </div>
      </div>
    `,
    () => {
      clearInterval(check)
      signal?.removeEventListener('abort', defer)
      choose(choice)
    },
  )
  selectElement('#ov-summary-choice button')!.focus()
}

export const startSummaryChoice = (): void => void phone().events.on('vemo-android-summary-choice', showSummaryChoice)
