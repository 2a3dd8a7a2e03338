/*
 * Builds the home screen of a role's phone as a row of app buttons, followed by shortcuts to
 * websites from its browsing history. Fixed apps are opened by id through the phone, and shortcuts
 * go directly to the browser with their site. It only returns a template, so the agent's data is
 * read again at each call.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { displayCardHtml } from '../page/appearance'
import { clockHtml, tileHtml } from '../page/parts'
import { openBrowser } from '../page/phone-apps'
import type { OpenPhone } from '../page/phone-view'
import { type Site, siteBacking, sitesLastVisited } from '../records/sites'

const signedTile = (sign: string, name: string) => html`<span class="sign">${sign}</span>${tileHtml(name)}`

/** The home of a role's phone in a browser. An app in which nothing is written yet is not there. */
export const appRowHtml = (phone: OpenPhone) => {
  const { ownerId } = phone
  // Read once for two uses: whether Safari is shown, and which sites get a shortcut.
  const history = agent().getBrowserHistory(ownerId)

  // An app needs both conditions: the phone has it, and isThere holds. The diary, for example, is
  // missing with no entries even if the phone has the app, while the shop passes no condition and
  // depends on phone.has alone.
  const appHtml = (id: string, tile: unknown, label: string, isThere = true) =>
    isThere && phone.has(id)
      ? html`<button class="ph-app" id=${id} aria-label=${label} @click=${() => phone.openApp(id)}>
          ${tile}<span class="ph-label">${label}</span>
        </button>`
      : nothing

  // Shortcuts carry no id and skip the phone.has check. Opening one goes through attempt, which is
  // given the message for a failure.
  const siteAppHtml = (site: Site) => html`
    <button class="ph-app" aria-label=${site.name} @click=${() => attempt(() => openBrowser(phone, site), '暂时打不开')}>
      <span class="ph-tile painted" style="background: ${siteBacking(site)}">${site.emoji}</span>
      <span class="ph-label">${site.name}</span>
    </button>
  `

  return html`
    <div class="ph-desk ph-app-row">
      <div class="ph-clock" data-phone-ink="light">${clockHtml()}</div>
      ${displayCardHtml(ownerId)}
      <div class="ph-apps">
        ${appHtml('ph-app-wechat', signedTile('💬', 'chat'), '微信')}
        ${appHtml('ph-app-alipay', html`<span class="ph-tile painted ph-pay-sign">支</span>`, '支付宝')}
        ${appHtml('ph-app-diary', signedTile('📔', 'diary'), '日记本', agent().getPhoneDiary(ownerId).length > 0)}
        ${appHtml('ph-app-wishlist', signedTile('🛍️', 'wish'), '购物', agent().getPhoneWishlist(ownerId).length > 0)}
        ${appHtml('ph-app-shop', signedTile('🛒', 'shop'), '商城')}
        ${appHtml('ph-app-browser', signedTile('🧭', 'compass'), 'Safari', history.length > 0)}
        ${appHtml('ph-app-period', signedTile('🌷', 'tulip'), '经期')}
        ${sitesLastVisited(history).map(siteAppHtml)}
      </div>
    </div>
  `
}
