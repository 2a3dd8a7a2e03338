import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { icon } from '#src/ui/icons/icon'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { BALANCE_CHANGED, yuanText } from '../../wallet/wallet-rules'
import './wallet-card.css'
import { renderWalletRecords } from './wallet-records'

interface WalletOwner {
  /** "user", or a role's id. */
  owner: string
  /** The ids of the wallet's elements begin with it. */
  prefix: string
  texts: { field: string; saved: string }
  save(balance: string): Promise<unknown>
}

const balanceOfOwner = (owner: string): number => {
  const { userBalance, characters } = agent().getWallets()
  return owner === 'user' ? userBalance : (characters.find(({ id }) => id === owner)?.balance ?? 0)
}

/** Draws a wallet with its balance, the field that sets it and its transfers, and keeps it true until the answer is called. */
export const showWalletIn = (place: HTMLElement, { owner, prefix, texts, save }: WalletOwner): (() => void) => {
  const field = () => place.querySelector('input')!

  const submit = (event: Event) => {
    event.preventDefault()
    void attempt(() => save(field().value).then(() => showToast(texts.saved)), '保存失败')
  }

  const draw = () => {
    const balance = balanceOfOwner(owner)
    render(
      html`
        <section class="wallet-card">
          <p><span class="wallet-badge">支</span>支付宝</p>
          <small>余额</small>
          <b class="say figures cut" id="${prefix}-balance">${yuanText(balance)}</b>
          <div class="wallet-ways">
            <span>${icon('camera')}扫一扫</span><span>${icon('yuan')}收付款</span><span>${icon('send')}转账</span>
          </div>
        </section>
        <h3 class="section">${texts.field}</h3>
        <form class="wallet-field" novalidate @submit=${submit}>
          <input class="input figures" id="${prefix}-input" type="number" inputmode="decimal" min="0" step="0.01" aria-label="余额" />
          <button class="button" id="${prefix}-save">保存</button>
        </form>
        <h3 class="section">转账记录</h3>
        <div class="group" id="${prefix}-records"></div>
      `,
      place,
    )
    field().value = String(balance)
    renderWalletRecords(place.querySelector<HTMLElement>('.group')!, owner)
  }

  draw()
  // The field must not keep a balance from before a transfer or a refund: saving it would undo that.
  const ends = ([BALANCE_CHANGED, 'morvik-wallet-changed'] as const).map((name) => phone().events.on(name, draw))
  return () => {
    for (const end of ends) end()
  }
}
