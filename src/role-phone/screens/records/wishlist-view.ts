/*
 * Shows what a role has noted as wished for or bought, as a receipt that grows in steps, or a note
 * on how entries come about when there are none.
 */
import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { phone } from '#src/ui/phone'
import type { PhoneEntry } from '../../types'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import { emptyWishlistHtml, writesHereHtml } from './empty'
import { growingList } from './growing-list'
import './records.css'

const HINT = '聊天时 TA 想要什么、买了什么，会自己记下来。'

/** "2026/3/2 08:05:00". The locale's own formatter takes longer to start than the whole list to draw. */
const timeText = (date: Date): string =>
  `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()} ${date.toTimeString().slice(0, 8)}`

const wishHtml = ({ content, createdAt }: PhoneEntry) =>
  html`<li class="ph-wish" style="--signs: ${content.length}"><p>${content}</p><time class="small figures">${timeText(new Date(createdAt))}</time></li>`

export const showWishlist = (view: PhoneView): void => {
  // Asked for once per visit; later draws do not ask again.
  const wishes = agent().getPhoneWishlist(view.ownerId)
  const draw = () => {
    const list = wishes.length
      ? html`<ul class="ph-receipt">${soFar(wishes).map(wishHtml)}</ul>`
      : emptyWishlistHtml('还没记过心愿单/购物记录', writesHereHtml('add_phone_wishlist_item', '小手机·心愿单', HINT))
    render(html`${viewHeadHtml(view, '购物')}<div class="ph-records">${list}</div>`, view.place)
  }
  // Needs draw, while draw calls soFar, so the first draw has to wait until this line has run.
  const soFar = growingList(view, draw)
  draw()
  // The subscription's own undo is handed over, so a view that was left is not drawn again.
  view.onLeave(phone().events.on('morvik-settings-changed', draw))
}
