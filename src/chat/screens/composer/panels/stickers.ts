import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { imageToJpegDataUrl, onFileChosen } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { MOST_SAVED_STICKERS } from '../../../saved-sticker-rules'
import { inputElement, writeInput } from '../input'
import { choosePicture } from '../unsent'
import { closePanel, isPanelOpen, openPanel } from './panels'

const panel = (): HTMLElement => selectElement('#emoji-panel')!

const hideEmojiPanel = (): void => {
  if (isPanelOpen('emoji-panel')) closePanel()
}

const save = (savedStickers: string[]) => agent().saveSettings({ character: { savedStickers } })

const choose = (sticker: string) => () => {
  choosePicture(sticker)
  hideEmojiPanel()
}

/** The role may have changed the list meanwhile, or another role may be here: the picture itself is taken out. */
const remove = (sticker: string, roleId: string) => async () => {
  const { activeProfileId, character } = agent().getSettings()
  if (activeProfileId !== roleId) return
  await attempt(() => save(character.savedStickers.filter((one) => one !== sticker)), '保存表情失败')
  renderSavedStickers()
}

const renderSavedStickers = (): void => {
  const { activeProfileId, character } = agent().getSettings()
  render(
    character.savedStickers.map(
      (sticker) => html`
        <span class="saved-sticker">
          <button @click=${choose(sticker)}><img src=${sticker} alt="收藏表情" /></button>
          <button class="remove" aria-label="移除表情" @click=${remove(sticker, activeProfileId)}>${icon('close')}</button>
        </span>
      `,
    ),
    panel(),
    { renderBefore: selectElement('#emoji-upload') },
  )
}

export const openEmojiPanel = (): void => {
  renderSavedStickers()
  openPanel('emoji-panel')
}

const addStickerFromFile = (file: File): Promise<void> =>
  attempt(async () => {
    const sticker = await imageToJpegDataUrl(file, 480)
    const { savedStickers } = agent().getSettings().character
    if (!savedStickers.includes(sticker)) await save([...savedStickers, sticker].slice(-MOST_SAVED_STICKERS))
    renderSavedStickers()
    showToast('表情包收藏好了，TA 也能记住并发送')
  }, '保存表情失败')

export const startStickers = (): void => {
  const input = inputElement()
  const files = selectElement<HTMLInputElement>('#emoji-file')!
  for (const emoji of panel().querySelectorAll('.emoji')) {
    emoji.addEventListener('click', () => {
      writeInput(input.value + emoji.textContent)
      input.focus()
      hideEmojiPanel()
    })
  }
  input.addEventListener('focus', hideEmojiPanel)
  phone().events.on('morvik-profile-changed', hideEmojiPanel)
  selectElement('#emoji-upload')!.addEventListener('click', () => files.click())
  onFileChosen(files, addStickerFromFile)
}
