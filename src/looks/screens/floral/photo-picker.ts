/*
 * Shows a sheet in which one photo of a role is replaced or reset. A chosen file is checked,
 * turned into a blob and handed to the photo store; a reset sends null down the same path. Success
 * closes the sheet and tells the caller, while a failure leaves it open with a sentence and
 * working buttons.
 */
import { html } from 'lit-html'
import { onFileChosen, readPicture } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { pictureBlob } from '#src/ui/pictures/picture-blob'
import { type PhotoKind, writeFloralPhoto } from './photo-store'

/**
 * Also the handle by which the photo owner hides the sheet when the role changes.
 */
export const PHOTO_PICKER = 'fl-photo-picker'

const MAX_BYTES = 30 * 1024 * 1024
const LIMIT = { maxSide: 1200, quality: 0.88, ground: '#faf6f0' }
const TITLES = { ear: '耳边的照片', touch: '触点的照片' }

const prepareFloralPhoto = async (file: File): Promise<Blob> => {
  if (!file.type.startsWith('image/')) throw new Error('请选择一张图片')
  if (file.size > MAX_BYTES) throw new Error('图片太大了，请选择 30 MB 以内的图片')
  const photo = pictureBlob(await readPicture(file, LIMIT, '这张图片无法读取，请换一张试试'))
  // The store takes a missing photo as an order to delete, so a failed conversion must stop here
  // or it would wipe the photo already kept.
  if (!photo?.size) throw new Error('图片保存失败，请重试')
  return photo
}

/**
 * Messages thrown above reach the user as they are; a full storage gets its own sentence in place
 * of the browser's.
 */
const sentenceOf = (error: Error | null): string =>
  error?.name === 'QuotaExceededError' ? '存储空间不足，照片没能保存' : error?.message || '保存失败，请重试'

/** A save that has not begun to write when the sheet goes is dropped. */
export const openPhotoPicker = (roleId: string, kind: PhotoKind, saved: () => void): void => {
  // The sheet is looked up by its id below, so a second one must not open beside the first.
  if (selectElement(`#${PHOTO_PICKER}`)) return
  let isOpen = true

  const showState = (saving: boolean, status: string) => {
    for (const button of buttons) button.disabled = saving
    sheet.querySelector('.told')!.textContent = status
  }

  const save = async (file?: File) => {
    showState(true, '正在保存…')
    try {
      // `isOpen` goes in as a function, because preparing the file takes time and the sheet may be
      // gone by the time the database is ready.
      await writeFloralPhoto(roleId, kind, file ? await prepareFloralPhoto(file) : null, () => isOpen)
      if (isOpen) close()
      // Also after a late "取消": the page shows what is stored.
      saved()
    } catch (error) {
      showState(false, sentenceOf(error as Error))
    }
  }

  const close = showPassingOverlay(
    html`
      <div class="sheet" id=${PHOTO_PICKER} role="dialog" aria-modal="true" aria-label="自定义照片">
        <div class="panel fl-picker">
          <i class="fl-art fl-art-letter"></i>
          <h2 class="title">${TITLES[kind]}</h2>
          <p class="note">只更换这里的照片，为当前角色单独保存。</p>
          <input type="file" accept="image/*" hidden />
          <button class="button wide" @click=${() => field.click()}>从相册选择</button>
          <button class="button wide quiet" @click=${() => save()}>恢复默认照片</button>
          <button class="button wide plain" data-close>取消</button>
          <p class="told" role="status"></p>
        </div>
      </div>
    `,
    () => {
      isOpen = false
    },
  )
  const sheet = selectElement(`#${PHOTO_PICKER}`)!
  const field = sheet.querySelector('input')!
  // The cancel button is left out, so it still works while a save is running.
  const buttons = [...sheet.querySelectorAll<HTMLButtonElement>('button:not([data-close])')]
  onFileChosen(field, save)
  buttons[0]!.focus({ preventScroll: true })
}
