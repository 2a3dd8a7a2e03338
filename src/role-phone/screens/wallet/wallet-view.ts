import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import { showWalletIn } from './wallet-card'

export const showWallet = (view: PhoneView): void => {
  const { ownerId, place } = view
  render(html`${viewHeadHtml(view, '支付宝')}<div class="wallet-page"></div>`, place)
  view.onLeave(
    showWalletIn(place.querySelector<HTMLElement>('.wallet-page')!, {
      owner: ownerId,
      prefix: 'ph-wallet',
      texts: { field: '余额设置', saved: 'TA 的支付宝余额已保存' },
      save: (balance) => agent().setCharacterWalletBalance(ownerId, balance),
    }),
  )
}
