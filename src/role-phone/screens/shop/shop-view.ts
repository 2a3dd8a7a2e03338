/*
 * Runs the shop on a role's phone: products with search and categories, past purchases and the
 * cart. The stock is read before the view opens and kept in one variable, together with the page,
 * the choice of products and the number drawn; draw renders all of it anew. Buttons only ask the
 * agent for a change. The shop's change event then has the stock read again and drawn, until the
 * view is left.
 */
import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { displayTime } from '#src/agent/tools/local-tool-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { tellIfClosed } from '#src/ui/closed-door'
import { imageToJpegDataUrl, takeChosenFile } from '#src/ui/controls/files'
import { isNearEnd } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { showToast } from '#src/ui/overlays/toast'
import { productCategories } from '../../shop/category-rules'
import { cartSums, compactCount } from '../../shop/product-rules'
import type { ProductId, ShopCartRow, ShopFootprint, ShopProduct } from '../../types'
import { yuanText } from '../../wallet/wallet-rules'
import type { PhoneView } from '../page/phone-view'
import { emptyHistoryHtml, emptyWishlistHtml } from '../records/empty'
import { cartRowHtml, followShop, pictureHtml } from './goods'
import { showListingForm } from './listing-form'
import './shop-view.css'

const PAGES = [
  { name: 'shop', label: '首页', sign: 'store' },
  { name: 'hist', label: '足迹', sign: 'steps' },
  { name: 'cart', label: '购物车', sign: 'cart' },
] as const

/** So many products are drawn at first, and so many more whenever the end comes near. */
const BATCH = 24

const readStock = async (roleId: string) => ({
  products: await agent().getShopProducts(roleId),
  cart: await agent().getShopCart(roleId),
  footprints: await agent().getShopHistory(roleId),
})

type Stock = Awaited<ReturnType<typeof readStock>>

/**
 * A purchase without a time is shown with the present one.
 */
const footprintHtml = (footprint: ShopFootprint) => html`
  <li class="shop-row">
    ${pictureHtml(footprint)}
    <div class="shop-row-text">
      <p class="shop-name">${footprint.name}</p>
      <p class="small figures">${displayTime(footprint.at || Date.now())} · ¥${footprint.price}</p>
    </div>
  </li>
`

const showShop = (view: PhoneView, firstStock: Stock): void => {
  const { ownerId, place } = view
  let stock = firstStock
  let page: (typeof PAGES)[number]['name'] = 'shop'
  let category = 'all'
  let search = ''
  let drawn = BATCH
  // One file input serves all the cards, so the product a photo is meant for is remembered here
  // while the user chooses.
  let waitingForPhoto: ProductId = ''

  // Finds nothing before the first draw.
  const scroller = () => place.querySelector('.shop-page')!

  /** Shows another page, or another choice of products, from its top. */
  const turn = (change: () => unknown) => {
    change()
    drawn = BATCH
    draw()
    // The render keeps the same scrolling element, which would otherwise stay as far down as on
    // the page before.
    scroller().scrollTop = 0
  }

  const drawMoreNearEnd = () => {
    // With 60 products the number drawn goes 24, 48, 72 and then stops; the slice does not mind
    // going past the end.
    if (!isNearEnd(scroller()) || drawn >= stock.products.length) return
    drawn += BATCH
    draw()
  }

  // An empty search is part of every name, so it lets all products through. Upper and lower case
  // count as different.
  const foundProducts = () =>
    stock.products.filter(({ cat, name }) => [cat, 'all'].includes(category) && name.includes(search))

  /** It stands at the end of a long list. */
  const showListed = async ({ id }: ShopProduct) => {
    // Read here as well, since the read that follows the change event may not be done yet.
    stock = await readStock(ownerId)
    const at = foundProducts().findIndex((product) => product.id === id)
    // During the wait the user may have left or turned to another page, and the chosen category or
    // search may not include the new product.
    if (!view.isOpen() || page !== 'shop' || at < 0) return
    // The card must be drawn before it can be scrolled to: for index 60 at least 61 are needed. A
    // longer list is not shortened.
    drawn = Math.max(drawn, at + 1)
    draw()
    const card = place.querySelectorAll('.shop-card')[at]!
    // The cards stand in the order of the found products, so the index fits both. If the card's
    // top is at 900 and the scroller's at 100, the list moves on by 800.
    scroller().scrollTop += card.getBoundingClientRect().top - scroller().getBoundingClientRect().top
  }

  // Tells of success only once the work is done. It draws nothing itself; that is left to the
  // change event.
  const act = (work: () => Promise<unknown>, told: string, failure: string) =>
    attempt(() => work().then(() => showToast(told)), failure)

  const choosePhoto = (id: ProductId) => {
    waitingForPhoto = id
    place.querySelector<HTMLInputElement>('[type="file"]')!.click()
  }

  const takePhoto = (file: File) => {
    // Taken now, because the picture is converted first, and another product may be chosen in the
    // meantime.
    const id = waitingForPhoto
    const save = async () => agent().shopSetProductImage(id, await imageToJpegDataUrl(file, 640), ownerId)
    return act(save, '图片已更新', '图片处理失败')
  }

  const cardHtml = (product: ShopProduct) => {
    // A product without a sales figure counts as sold 0 times. The badge needs any lister, the
    // button for taking it down needs the user as lister.
    const { id, name, price, sold = 0, listedBy, listedByName } = product
    const unlist = () => act(() => agent().unlistUserShopProduct(id, ownerId), '已下架', '下架失败')
    const add = () => act(() => agent().shopAddToCart(ownerId, id, 1), '已加入购物车', '加入失败')
    return html`
      <article class="shop-card">
        ${pictureHtml(product, listedBy && html`<span class="shop-lister cut">${listedByName || 'TA'}上架</span>`)}
        ${listedBy === 'user' ? html`<button class="shop-tool unlist" aria-label="下架这件商品" title="下架" @click=${unlist}>${icon('close')}</button>` : nothing}
        <button class="shop-tool" aria-label="给这件商品传张图" title="传图" @click=${() => choosePhoto(id)}>${icon('camera')}</button>
        <h3 class="shop-name">${name}</h3>
        <p class="shop-buy"><span class="shop-price">¥${price}</span><span class="small">${compactCount(sold)}人付款</span></p>
        <button class="shop-add" aria-label="加入购物车" @click=${add}><span class="sign">+${icon('plus')}</span></button>
      </article>
    `
  }

  const rowHtml = (row: ShopCartRow) =>
    cartRowHtml(row, {
      price: `¥${row.price}`,
      signs: ['−', '+'],
      // Cart buttons give no toast, as the number in the row shows the result; a failure only
      // reaches the console.
      changeBy: (delta) => agent().shopChangeQty(ownerId, row.id, delta).catch(console.warn),
      remove: () => agent().shopRemoveFromCart(ownerId, row.id).catch(console.warn),
    })

  // Keyed by id, so that when a row goes, the others keep their own elements. The limit drawn
  // holds on all three pages.
  const eachHtml = <Item extends ShopProduct>(items: Item[], itemHtml: (item: Item) => unknown) =>
    repeat(items.slice(0, drawn), ({ id }) => id, itemHtml)

  const pageHtml = () => {
    const { cart, footprints } = stock
    if (page === 'cart')
      return cart.length ? html`<ul>${eachHtml(cart, rowHtml)}</ul>` : emptyWishlistHtml('购物车是空的')
    if (page === 'hist') {
      if (!footprints.length) return emptyHistoryHtml('还没有购买记录')
      // The copy matters: reverse works in place and would turn the stored list around at every
      // draw.
      return html`<ul>${eachHtml([...footprints].reverse(), footprintHtml)}</ul>`
    }
    const found = foundProducts()
    return found.length
      ? html`<div class="shop-grid">${eachHtml(found, cardHtml)}</div>`
      : emptyHistoryHtml('没找到相关商品')
  }

  /** Whoever looks for something is taken to the products. */
  const lookFor = (nextCategory: string, nextSearch: string) =>
    turn(() => {
      // Typing in the search field while the cart is open leads to the products too.
      page = 'shop'
      category = nextCategory
      // Only the stored search is trimmed; the field keeps its spaces, as nothing is written back
      // to it.
      search = nextSearch.trim()
    })

  const chipHtml = ({ id, name }: { id: string; name: string }) =>
    html`<button class="chip ${id === category ? 'on' : ''}" aria-pressed=${id === category} @click=${() => lookFor(id, search)}>${name}</button>`

  const fewerHtml = html`<button class="chip" @click=${() => tellIfClosed(ownerId, '少了几个品类')}>少了几类？</button>`

  const checkout = () => act(() => agent().shopCheckout(ownerId), '购买成功', '结算失败')

  const draw = () => {
    const { count, total } = cartSums(stock.cart)
    // Asked at every draw, so the chips follow a change in what the role may be shown.
    const categories = [{ id: 'all', name: '全部' }, ...productCategories(agent().isWithMinor(ownerId))]
    render(
      html`
        <div class="shop-awning"></div>
        <div class="shop-top">
          <button class="icon-button" aria-label="返回" @click=${view.goHome}><span class="sign">‹${icon('back')}</span></button>
          <label class="shop-search">
            ${icon('search')}<input placeholder="搜商品" aria-label="搜商品" enterkeyhint="search"
              @input=${({ target }: Event) => lookFor(category, (target as HTMLInputElement).value)} />
          </label>
          <button class="button quiet slim" title="自己上架一件商品" @click=${() => showListingForm(ownerId, showListed)}>+ 上架</button>
        </div>
        <div class="shop-chips">${categories.map(chipHtml)}${agent().minorSign(ownerId) ? fewerHtml : nothing}</div>
        <div class="shop-page" @scroll=${drawMoreNearEnd}>${pageHtml()}</div>
        ${
          page === 'cart' && count
            ? html`<div class="shop-checkout">
                <span class="shop-price">${yuanText(total)}</span><button class="button" @click=${checkout}>结算(${count})</button>
              </div>`
            : nothing
        }
        <nav class="tabbar shop-tabs" data-page=${page}>
          ${PAGES.map(
            ({ name, label, sign }) => html`
              <button class="tab ${name === page ? 'active' : ''}" aria-current=${name === page} @click=${() => turn(() => (page = name))}>
                ${icon(sign)}${label}${name === 'cart' && count ? html`<span class="badge has-count">${count}</span>` : nothing}
              </button>`,
          )}
        </nav>
        <input type="file" accept="image/*" hidden @change=${({ target }: Event) => takeChosenFile(target as HTMLInputElement, takePhoto)} />
      `,
      place,
    )
  }

  place.classList.add('shop-view')
  draw()
  view.onLeave(
    followShop(async () => {
      // A read can end after the view was left, hence the check before drawing. The undo that
      // followShop gives back is what onLeave calls.
      stock = await readStock(ownerId)
      if (view.isOpen()) draw()
    }),
  )
}

/** The shop opens with its shelves full. */
export const loadShop = async (roleId: string) => {
  // A failed read rejects here, before there is a view to draw.
  const stock = await readStock(roleId)
  return (view: PhoneView) => showShop(view, stock)
}
