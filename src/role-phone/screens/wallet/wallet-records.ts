import { html, render } from 'lit-html'
import { shortDateTime } from '#src/runtime/basics/date-rules'
import { agent } from '#src/ui/agent'
import { otherYear } from '#src/ui/text/dates'
import type { WalletTransaction, WalletTransfer } from '../../types'
import { yuanText } from '../../wallet/wallet-rules'
import './wallet-records.css'

const transferStatusLabel = (status: WalletTransfer['status']): string =>
  status === 'pending' ? '待领取' : status === 'returned' ? '已退回' : '已到账'

const recordHtml = ({ direction, senderName, receiverName, note, createdAt, amount, status }: WalletTransaction) => {
  const income = direction === 'in'
  return html`
    <div class="row wallet-record ${income ? 'income' : ''}">
      <span class="wallet-record-sign" aria-hidden="true">${income ? '收' : '转'}</span>
      <span class="text">
        <span class="cut">${income ? `收到 ${senderName || '对方'}` : `转给 ${receiverName || '对方'}`}</span>
        <span class="small">${note || '转账'} · ${otherYear(createdAt, '/')}${shortDateTime(createdAt)}</span>
      </span>
      <span class="wallet-record-sum">
        <b class="voice figures">${income ? '+' : '-'}${yuanText(amount)}</b>
        <span class="small">${transferStatusLabel(status)}</span>
      </span>
    </div>
  `
}

/** Fills a `.group` with the transfers of the user's wallet, or of a role's. */
export const renderWalletRecords = (container: HTMLElement, owner = 'user'): void => {
  const rows = agent().getWalletTransactions(owner)
  render(rows.length ? rows.map(recordHtml) : html`<p class="row note">还没有转账记录</p>`, container)
}
