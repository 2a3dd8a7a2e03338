import { html, nothing } from 'lit-html'
import type { WalletTransfer } from '#src/role-phone/types'
import { agent } from '#src/ui/agent'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { isAndroid } from '#src/ui/web-view/platform'
import { transferCardText } from '../../text/card-rules'

/** The chat draws itself anew when money has moved. */
const settle = (transferId: string, action: 'receive' | 'return') => async (event: Event) => {
  const button = event.currentTarget as HTMLButtonElement
  button.disabled = true
  try {
    const { status } = await agent().settleWalletTransfer(transferId, action)
    showToast(status === 'returned' ? '这笔转账已退回' : '转账已领取')
    void pages.refreshSettingsHub()
  } catch (error) {
    showToast((error as Error).message || '处理转账失败')
    button.disabled = false
  }
}

export const transferCardHtml = (transfer: WalletTransfer) => {
  const { status, title, amount, note, icon, foot, canSettle } = transferCardText(transfer, isAndroid())
  const button = (action: 'receive' | 'return', label: string, kind: string) =>
    html`<button
      class="button slim ${kind}"
      data-transfer-id=${transfer.id}
      data-transfer-action=${action}
      @click=${settle(transfer.id, action)}
    >${label}</button>`
  return html`
    <div class="chat-transfer-card ${status}" role="group" aria-label="${title} ${amount}">
      <span class="seal">${icon}</span>
      <p class="amount figures">${amount}</p>
      <p class="note cut">${note}</p>
      <p class="small foot ${status}">${foot}</p>
      ${
        canSettle
          ? html`<div class="pair">${button('receive', '领取', 'receive')}${button('return', '退回', 'quiet')}</div>`
          : nothing
      }
    </div>
  `
}

export const transferTipHtml = (transfer: WalletTransfer) => {
  const { tip } = transferCardText(transfer, isAndroid())
  return tip ? html`<p class="transfer-system-tip small">${tip}</p>` : nothing
}
