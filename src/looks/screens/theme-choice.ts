/*
 * Draws the theme chips into the settings and reports a pressed one through `choose`. The floral
 * home is switched here directly and is offered only in the native app. Pressed states are
 * computed at drawing time, so it has to be drawn again after each change.
 */
import { html, nothing, render } from 'lit-html'
import { selectElement } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { isNativeApp } from '#src/ui/web-view/platform'
import { CHAT_THEMES, type ChatThemeId, FLORAL_THEME, isOffered, pageThemeOf } from '../theme-rules'
import { setFloralHome } from './floral/floral-switch'

const chooseFloralHome = (): void => {
  try {
    // This can throw, in which case the person is told by a toast.
    setFloralHome(true)
  } catch {
    showToast('存储空间不足，没能换上花间来信')
  }
}

const floralChoice = (on: boolean) => html`
  <div class="fl-choice">
    <button id="fl-theme-choice" aria-pressed=${on} @click=${chooseFloralHome}>${FLORAL_THEME.label}</button>
    <p class="help">花间来信包含耳边、触点、我的和配套聊天外观；首页布局固定。选择其他主题可恢复原来的布局与聊天外观。</p>
  </div>
`

/** Every theme as a small page that wears it. */
export const drawThemeChoice = (chosen: string, choose: (id: ChatThemeId) => void): void => {
  const place = selectElement('#home-theme-choice')
  if (!place) return
  // `floral` is no key of `CHAT_THEMES`, so no chip is marked while the floral home is on, though
  // a chosen theme waits beneath.
  const worn = isFloralHomeOn() ? 'floral' : chosen
  // iOS gets seven of the sixteen themes, other platforms all but `wxdark`, in the order of
  // `CHAT_THEMES`.
  const ids = (Object.keys(CHAT_THEMES) as ChatThemeId[]).filter((id) => isOffered(id, phone().platform))
  const chips = ids.map(
    (id) => html`
      <button
        class="home-theme-chip ${id === worn ? 'on' : ''}"
        data-home-theme=${id}
        aria-pressed=${id === worn}
        @click=${() => choose(id)}
      >
        <span class="theme-sample" data-theme=${pageThemeOf(id)} data-chat-theme=${id} aria-hidden="true"><i></i><i></i></span>
        ${CHAT_THEMES[id].label}
      </button>`,
  )
  render([chips, isNativeApp() ? floralChoice(worn === 'floral') : nothing], place)
}
