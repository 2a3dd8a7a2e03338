import { html } from 'lit-html'
import { drawOnce, selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { isIos } from '#src/ui/web-view/platform'
import { closePanel, isPanelOpen } from '../composer/panels/panels'
import { openEmojiPanel } from '../composer/panels/stickers'
import { startPlusSheet } from './plus-sheet'
import './composer-card.css'

const toggleEmojiPanel = () => (isPanelOpen('emoji-panel') ? closePanel() : openEmojiPanel())

const wxEmojiButton = html`<button class="icon-button" id="ios-wx-emoji" aria-label="表情" @click=${toggleEmojiPanel}>${icon('smile')}</button>`

/** In the phone apps the composer is a card of two rows. Its styles make it one: nothing in it changes its place. */
export const startComposerCard = (): void => {
  if (isIos()) selectElement('#composer .box')!.after(drawOnce(wxEmojiButton))
  // The field alone is too low for a finger.
  selectElement('#composer > .line')!.addEventListener('click', ({ target }) => {
    if ((target as Element).matches('.line, .box')) selectElement('#input')!.focus()
  })
  startPlusSheet()
}
