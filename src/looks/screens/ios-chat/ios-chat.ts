/*
 * Sets up three extras of the iPhone's chat: the token switch, the bubble texture for the black
 * iMessage theme and the composer's placeholder. The texture is read from local storage at the
 * start and stored at each choice, while the placeholder is worked out again after each applied
 * theme.
 */
import { html, render } from 'lit-html'
import { bindClassSwitch } from '#src/ui/controls/switch'
import { selectElement, writeClass } from '#src/ui/elements'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import { onThemeApplied } from '../themes'
import './ios-chat.css'

const SHOW_TOKENS = 'vemo_ios_show_tokens_v1'
const TEXTURE = 'vemo_ios_imsg_bubble_v1'
const TEXTURES = { native: '原生', glass: '玻璃' }
const PLACEHOLDERS = ['说点什么…', 'iMessage信息']

/**
 * Each choice calls this function again, which sets the body class and renders the buttons with
 * the new texture marked.
 */
const showImsgBubbleTexture = (chosen: string): void => {
  const choose = (texture: string) => {
    storeIfRoom(TEXTURE, texture)
    showImsgBubbleTexture(texture)
  }
  const choices = Object.entries(TEXTURES).map(
    ([texture, label]) =>
      html`<button class=${texture === chosen ? 'on' : ''} role="radio" aria-checked=${texture === chosen} @click=${() => choose(texture)}>${label}</button>`,
  )
  writeClass(document.body, 'ios-imsg-glass', chosen === 'glass')
  render(
    html`
      <span class="label">气泡质感</span>
      <div class="segment" role="radiogroup" aria-label="iMessage 黑气泡质感">${choices}</div>
      <p class="help">「气泡质感」：原生 = iOS 原生实色气泡；玻璃 = 半透明磨砂气泡，聊天背景图从后面透出来。只影响 iMessage 黑。</p>`,
    selectElement('#ios-imsg-bubble-row')!,
  )
}

/** What another screen has written there stays. */
const syncComposerPlaceholder = (): void => {
  const input = selectElement<HTMLTextAreaElement>('#input')!
  // Only a text from this list is replaced: under imsgblack with index 1, under any other theme
  // with index 0.
  if (PLACEHOLDERS.includes(input.placeholder))
    input.placeholder = PLACEHOLDERS[document.body.dataset.theme === 'imsgblack' ? 1 : 0]!
}

/** Where the iPhone's chat follows its theme further than the others do. */
export const initIosChatThemes = (): void => {
  bindClassSwitch('ios-show-tokens-toggle', SHOW_TOKENS, 'ios-show-tokens')
  // Any stored value but glass, or none, gives native.
  showImsgBubbleTexture(localStore.getItem(TEXTURE) === 'glass' ? 'glass' : 'native')
  // This call serves the theme that is already on; the next line covers later ones.
  syncComposerPlaceholder()
  onThemeApplied(syncComposerPlaceholder)
}
