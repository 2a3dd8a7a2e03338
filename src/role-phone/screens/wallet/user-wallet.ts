import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import markup from './user-wallet.html?raw'
import { showWalletIn } from './wallet-card'

const OVERLAY = 'ov-user-alipay'

/** The user's own wallet. The answer opens it. */
export const createUserWallet = () => {
  addMarkup(markup)
  return () => {
    if (isOverlayShown(OVERLAY)) return
    const hidden = showWalletIn(selectElement(`#${OVERLAY} .wallet-page`)!, {
      owner: 'user',
      prefix: 'user-alipay',
      texts: { field: '自定义余额', saved: '支付宝余额已保存' },
      save: agent().setUserWalletBalance,
    })
    showOverlay(OVERLAY, { isPlace: true, hidden })
  }
}
