/*
 * Shows a sheet in which the user describes a product and lists it in the shop. On submit the
 * typed values go to the agent; once it has answered, the sheet closes, a toast tells of it and
 * the caller receives the stored product.
 */
import { html } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { closedNoteHtml } from '#src/ui/closed-door'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { productCategories } from '../../shop/category-rules'
import type { ShopProduct } from '../../types'

const fieldHtml = (label: string, control: unknown) =>
  html`<label class="field"><span class="label">${label}</span>${control}</label>`

/** The user lists a product of their own, on that role's phone. `done` hears of it. */
export const showListingForm = (roleId: string, done: (product: ShopProduct) => unknown): void => {
  const submit = async (event: Event) => {
    event.preventDefault()
    const form = event.target as HTMLFormElement
    const button = form.querySelector<HTMLButtonElement>('[type="submit"]')!
    // Read before any waiting, so later typing cannot change what is sent. The keys are the name
    // attributes of the fields below.
    const typed = new FormData(form)
    // The names on the left and the keys on the right must keep the same order.
    const [cat, name, desc, price, emoji] = ['cat', 'name', 'desc', 'price', 'emoji'].map((key) => typed.get(key))
    // Disabled before the request starts, so that two quick taps do not list the product twice.
    // After a failure the sheet is still shown, and the button is enabled again for another try.
    button.disabled = true
    await attempt(async () => {
      // The form is novalidate, so the browser does not hold back a price outside min and max; it
      // goes along as the text that was typed.
      const { product } = await agent().listUserShopProduct({ cat, name, desc, price, emoji }, roleId)
      // The user may have closed the sheet during the wait. It is then not closed again, but the
      // toast and the caller's answer still follow.
      if (isShown) close()
      showToast('已上架')
      done(product)
    }, '上架失败')
    // On its way out the sheet takes no second tap.
    button.disabled = !isShown
  }

  const categories = productCategories(agent().isWithMinor(roleId))
  // Declared before the overlay, whose callback clears it.
  let isShown = true
  const close = showPassingOverlay(
    html`
    <div class="sheet" role="dialog" aria-modal="true" aria-label="上架一件商品">
      <form class="panel shop-listing" novalidate autocomplete="off" @submit=${submit}>
        <p class="title">上架一件商品</p>
        <p class="help">跟 TA 上架的商品放在同一个商城里，大家都能看到、加进购物车。纯叙事，没有真实交易。</p>
        ${fieldHtml('商品名称', html`<input class="input" name="name" maxlength="60" placeholder="比如「手写的一张卡片」" />`)}
        ${fieldHtml('描述（可不填）', html`<input class="input" name="desc" maxlength="100" placeholder="一句话介绍" />`)}
        <div class="pair">
          ${fieldHtml('品类', html`<select class="input" name="cat">${categories.map(({ id, name }) => html`<option value=${id}>${name}</option>`)}</select>`)}
          ${fieldHtml('价格', html`<input class="input figures" name="price" type="number" inputmode="numeric" min="1" max="9999" value="1" />`)}
        </div>
        ${closedNoteHtml(roleId, { about: '少了几个品类：' })}
        ${fieldHtml('图标 emoji（可不填，默认用品类图标）', html`<input class="input" name="emoji" maxlength="4" placeholder="🎁" />`)}
        <div class="actions">
          <button class="button quiet" type="button" data-close>取消</button>
          <button class="button" type="submit">上架</button>
        </div>
      </form>
    </div>
  `,
    () => {
      isShown = false
    },
  )
}
