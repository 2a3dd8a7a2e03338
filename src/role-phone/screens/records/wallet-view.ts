/*
 * Draws a role's wallet on their phone: the balance, a form that sets it and the list of
 * transfers. Saving stores the typed balance and draws again, and so does a change of any wallet
 * reported on the window, until the view is left.
 */
import { html, render } from 'lit-html'
import { agent } from '../../../ui/agent'
import { attempt } from '../../../ui/attempt'
import { icon } from '../../../ui/icons/icon'
import { showToast } from '../../../ui/overlays/toast'
import { yuanText } from '../../wallet-rules'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import './records.css'
import { renderWalletRecords } from './wallet-records'

export const showWallet = (view: PhoneView): void => {
  const { ownerId, place } = view
  const field = () => place.querySelector('input')!

  const save = (event: Event) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    void attempt(async () => {
      await agent().setCharacterWalletBalance(ownerId, field().value)
      draw()
      showToast('TA 的支付宝余额已保存')
    }, '保存失败')
  }

  const draw = () => {
    const { characters } = agent().getWallets()
    // A role with no wallet yet is shown with 0.
    const balance = characters.find(({ id }) => id === ownerId)?.balance ?? 0
    render(
      html`
        ${viewHeadHtml(view, '支付宝')}
        <div class="ph-records">
          <section class="ph-pay">
            <p><span class="ph-pay-badge">支</span>支付宝</p>
            <small>余额</small>
            <b class="say figures" id="ph-wallet-balance">${yuanText(balance)}</b>
            <div class="ph-pay-ways">
              <span>${icon('camera')}扫一扫</span><span>${icon('yuan')}收付款</span><span>${icon('send')}转账</span>
            </div>
          </section>
          <h3 class="section">余额设置</h3>
          <form class="ph-field-line" novalidate @submit=${save}>
            <input class="input figures" type="number" inputmode="decimal" min="0" step="0.01" aria-label="余额" />
            <button class="button">保存</button>
          </form>
          <h3 class="section">转账记录</h3>
          <div class="group"></div>
        </div>
      `,
      place,
    )
    // Set as a property after the render: once someone has typed, the value attribute no longer
    // changes what the field shows. Text not yet saved is overwritten by each draw.
    field().value = String(balance)
    // The template leaves this group empty for a list rendered apart, so it must be in the page
    // first.
    renderWalletRecords(place.querySelector<HTMLElement>('.group')!, ownerId)
  }

  draw()
  // The field must not keep a balance from before a transfer: saving it would undo the transfer.
  window.addEventListener('morvik-wallet-changed', draw)
  view.onLeave(() => window.removeEventListener('morvik-wallet-changed', draw))
}
