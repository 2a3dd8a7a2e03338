/*
 * Holds the pictures chosen for the next post, in order, and draws their previews. Files arrive
 * through a file input outside this markup, are read one after another, and each result is saved
 * as a draft and shown. Removal takes the same path through `keep`.
 */
import { html, nothing } from 'lit-html'
import { readPicture } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { showToast } from '#src/ui/overlays/toast'
import { keepDraftPictures, readDraftPictures } from '#src/ui/stored/draft-pictures'
import { USER } from '#src/ui/stored/drafts'
import { MOMENT_IMAGE_LIMIT } from '../../moments/moment-rules'
import { pictureSource } from '../moments/picture-source'

/** The pictures of the next post. */
export const createPictures = (draw: () => void) => {
  const field = selectElement<HTMLInputElement>('#mp-img-file')!
  let composerImages: string[] = []
  // The end of a chain: each choice of files waits for the one before. Two running side by side
  // could both count the same free room and go over the limit.
  let reading: Promise<void> = Promise.resolve()

  // Leaves storage alone, for pictures that have just come out of it.
  const show = (images: string[]) => {
    composerImages = images
    draw()
  }
  const keep = (images: string[]) => {
    keepDraftPictures(USER, images)
    show(images)
  }

  const add = async (files: File[]) => {
    // With 2 places left and 5 files chosen, the toast names 2 and only the first 2 are read.
    const room = MOMENT_IMAGE_LIMIT - composerImages.length
    if (room <= 0) return showToast(`一条动态最多 ${MOMENT_IMAGE_LIMIT} 张图片`)
    if (files.length > room) showToast(`一条动态最多 ${MOMENT_IMAGE_LIMIT} 张，已选前 ${room} 张`)
    for (const file of files.slice(0, room)) {
      // A file that cannot be read becomes an empty string and is skipped, and the rest go on.
      // `composerImages` is read after the wait, so a picture removed meanwhile stays removed.
      const picture = await readPicture(file, { maxSide: 1080, quality: 0.82 }).catch(() => '')
      if (picture) keep([...composerImages, picture])
    }
  }

  field.addEventListener('change', () => {
    const files = [...(field.files ?? [])]
    // Emptied only after the files were copied, as this clears the input's list. Without it,
    // choosing the same file again would fire no change event.
    field.value = ''
    if (files.length) reading = reading.then(() => add(files))
  })

  const pictureHtml = (source: string, at: number) => html`
    <span>
      <img src=${pictureSource(source)} alt="待发图片 ${at + 1}" />
      <button
        class="sign"
        aria-label="移除第 ${at + 1} 张"
        @click=${() => keep(composerImages.filter((_, other) => other !== at))}
      >×${icon('close')}</button>
    </span>
  `

  return {
    pick: () => field.click(),
    clear: () => keep([]),
    isEmpty: () => !composerImages.length,

    /** Those that the last page left behind. */
    async resume() {
      const images = await readDraftPictures(USER)
      // Pictures added while storage was being read win over the stored ones.
      if (images.length && !composerImages.length) show(images)
    },

    /** Waits for those that are still being read. */
    async chosen() {
      await reading
      return composerImages
    },

    html: () =>
      composerImages.length
        ? html`
            <div id="mp-img-prev">
              <div class="mp-chosen">${composerImages.map(pictureHtml)}</div>
              <button class="note reach" @click=${() => keep([])}>全部移除</button>
            </div>
          `
        : nothing,
  }
}
