import { html } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import { phone } from '#src/ui/phone'
import { SHOP_CHANGED } from '../../shop/product-rules'
import type { ShopCartRow, ShopProduct } from '../../types'
import './goods.css'

/** An imported product may name any address: nothing is fetched from elsewhere. */
const OWN_PICTURE = /^(?:data:image\/|\/shop-photos\/)/
const GRADIENT = /^linear-gradient\([#\w,.%\s]+\)$/

const isSeveralSigns = (text: string): boolean => [...text.replace(/\ufe0f|\p{Emoji_Modifier}/gu, '')].length > 1

/** The product's photo, else its emoji on a plate; `above` lies over it. */
export const pictureHtml = ({ img = '', bg = '', emoji }: ShopProduct, above?: unknown) => html`
  <span class="shop-picture" style=${styleMap({ backgroundImage: GRADIENT.test(bg) ? bg : undefined })}>
    ${
      OWN_PICTURE.test(img)
        ? html`<img src=${img} alt="" loading="lazy" decoding="async" />`
        : html`<span class="shop-emoji ${isSeveralSigns(emoji) ? 'several' : ''}" aria-hidden="true">${emoji || '🛍️'}</span>`
    }${above}
  </span>
`

interface CartRowWays {
  price: string
  /** The signs on the buttons for one fewer and one more. */
  signs: [string, string]
  changeBy(delta: number): unknown
  remove(): unknown
}

export const cartRowHtml = (row: ShopCartRow, { price, signs: [fewer, more], changeBy, remove }: CartRowWays) => html`
  <li class="shop-row">
    ${pictureHtml(row)}
    <div class="shop-row-text">
      <p class="shop-row-line">
        <span class="shop-name">${row.name}</span><button class="shop-remove" @click=${remove}>删除</button>
      </p>
      <p class="shop-row-line">
        <span class="shop-price">${price}</span>
        <span class="shop-qty">
          <button aria-label="少一件" @click=${() => changeBy(-1)}>${fewer}</button>
          <b class="figures">${row.qty}</b>
          <button aria-label="多一件" @click=${() => changeBy(1)}>${more}</button>
        </span>
      </p>
    </div>
  </li>
`

/** Draws after every change of the shop, a role's too, until the answer is called. */
export const followShop = (draw: () => unknown): (() => void) => phone().events.on(SHOP_CHANGED, draw)
