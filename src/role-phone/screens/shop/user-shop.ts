/*
 * Runs the user's own shop overlay, with a mall tab and a cart tab. Opening it adds nothing to the
 * page, as the markup is put there once at creation; it reads products and cart, renders both and
 * then shows the overlay. While that is open, each change of the shop renders them again and
 * refreshes the settings hub.
 */
import { html, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { cartSums } from '../../shop/product-rules'
import type { ProductId, ShopCartRow, ShopProduct } from '../../types'
import { yuanText } from '../../wallet/wallet-rules'
import { emptyWishlistHtml } from '../records/empty'
import { cartRowHtml, followShop, pictureHtml } from './goods'
import './user-shop.css'
import markup from './user-shop.html?raw'

const OVERLAY = 'ov-user-shop'
/**
 * The mall shows no more than this many products, the first ones in the agent's order.
 */
const ON_SHOW = 18

const add = (id: ProductId) =>
  agent()
    .userShopAddToCart(id)
    .then(() => showToast('已加入我的购物车'), console.warn)

const productHtml = (product: ShopProduct) => html`
  <button class="shop-card" @click=${() => add(product.id)}>
    ${pictureHtml(product)}
    <span class="shop-name">${product.name}</span>
    <span class="shop-buy"><span class="shop-price">${yuanText(product.price)}</span></span>
    <span class="shop-add"><span class="sign">＋${icon('plus')}</span></span>
  </button>
`

const rowHtml = (row: ShopCartRow) => {
  const changeBy = (delta: number) => agent().userShopChangeQty(row.id, delta).catch(console.warn)
  return cartRowHtml(row, {
    price: yuanText(row.price),
    signs: ['－', '＋'],
    changeBy,
    // Removing is a change by the whole quantity: a row of 3 is changed by -3, down to 0.
    remove: () => changeBy(-row.qty),
  })
}

const renderUserShop = async () => {
  // Both reads end before anything is written, so a failure leaves the old contents standing.
  const products = await agent().getShopProducts()
  const rows = await agent().getUserShopCart()
  const { count, total } = cartSums(rows)
  writeText('user-shop-cart-count', rows.length ? `(${count})` : '')
  render(products.slice(0, ON_SHOW).map(productHtml), selectElement('#user-shop-products')!)
  render(
    rows.length
      ? html`
          <p class="user-shop-sums"><span class="note">共 ${count} 件</span><b class="voice">合计 ${yuanText(total)}</b></p>
          <ul>${repeat(rows, ({ id }) => id, rowHtml)}</ul>
        `
      : emptyWishlistHtml('购物车还是空的'),
    selectElement('#user-shop-cart')!,
  )
}

/** The user's own corner of the shop. The answer opens it. */
export const createUserShop = () => {
  // Has to come first: the tabs are looked up once, right after it.
  addMarkup(markup)
  const tabs = document.querySelectorAll<HTMLElement>('[data-user-shop-tab]')

  const showUserShopTab = (name: string | undefined) => {
    for (const tab of tabs) {
      writeClass(tab, 'on', tab.dataset.userShopTab === name)
      writeAttribute(tab, 'aria-pressed', String(tab.dataset.userShopTab === name))
    }
    for (const pane of document.querySelectorAll<HTMLElement>('[data-user-shop-pane]')) {
      pane.hidden = pane.dataset.userShopPane !== name
    }
  }
  for (const tab of tabs) tab.addEventListener('click', () => showUserShopTab(tab.dataset.userShopTab))

  const redraw = () => Promise.all([renderUserShop(), pages.refreshSettingsHub()])

  return async () => {
    // Rendered before it is shown, so the overlay does not open empty.
    await renderUserShop()
    // If it is open already, fresh contents are enough. Going on would jump back to the mall and
    // subscribe a second time.
    if (isOverlayShown(OVERLAY)) return
    showUserShopTab('mall')
    // The subscription starts here, and its undo runs when the overlay is hidden.
    showOverlay(OVERLAY, { isPlace: true, hidden: followShop(redraw) })
  }
}
