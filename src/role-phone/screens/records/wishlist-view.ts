import { html, render } from 'lit-html'
import { displayTime } from '../../../agent/tools/local-tool-rules'
import { agent } from '../../../ui/agent'
import type { PhoneEntry } from '../../types'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import { emptyWishlistHtml } from './empty'
import './records.css'

const wishHtml = ({ content, createdAt }: PhoneEntry) =>
  html`<li class="ph-wish"><p>${content}</p><time class="small figures">${displayTime(createdAt)}</time></li>`

export const showWishlist = (view: PhoneView): void => {
  const wishes = agent().getPhoneWishlist(view.ownerId)
  const list = wishes.length
    ? html`<ul class="ph-receipt">${wishes.map(wishHtml)}</ul>`
    : emptyWishlistHtml('还没记过心愿单/购物记录')
  render(html`${viewHeadHtml(view, '购物')}<div class="ph-records">${list}</div>`, view.place)
}
