/*
 * Mounts two cards that each keep one photo in an IndexedDB store under the card's key. A tap
 * opens the file chooser, and a long press or the × button asks whether to remove the photo.
 * Loading, saving and removing all go through `change`, which disables the buttons while it works,
 * and `show` merges the outcome into the card's state and renders it.
 */
import { html, nothing, render } from 'lit-html'
import { createDatabase } from '#src/platform/database'
import { readPicture, takeChosenFile } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { ask } from '#src/ui/overlays/dialog'
import './photo-spaces.css'

const TITLES = { home: '留一张喜欢的风景', personal: '把喜欢的瞬间放在这里' }
const STORE = 'photos'
const MOST_BYTES = 20 * 1024 * 1024
const LIMIT = { maxSide: 1200, quality: 0.85 }
const HOLD_MS = 600

/**
 * The store has no key path, so each write passes the card's key itself.
 */
const photoSpaceStore = createDatabase('vemo-photo-spaces', { [STORE]: {} })

const mountPhotoSpace = async (key: string, title: string): Promise<void> => {
  const card = selectElement(`[data-photo-space="${key}"]`)!
  const state = { photo: '', status: '', busy: false }
  let holding: ReturnType<typeof setTimeout> | undefined
  let wasHeld = false

  /** `work` answers what the card shows from then on; when it fails the photo stays. */
  const change = async (work: () => Promise<string>, failed: string) => {
    show({ busy: true })
    try {
      show({ photo: await work(), status: '', busy: false })
    } catch (error) {
      // Browsers give this error name when storage is full; any other failure shows the caller's
      // sentence.
      const isFull = (error as Error | null)?.name === 'QuotaExceededError'
      show({ status: isFull ? '存储空间不足，照片没能保存。' : failed, busy: false })
    }
  }

  const save = async (file: File) => {
    // A refused file changes only the status line; the photo stays. Exactly 20,971,520 bytes is
    // accepted.
    if (!file.type.startsWith('image/') || file.size > MOST_BYTES) return show({ status: '请选择 20 MB 以内的图片。' })
    await change(async () => {
      const photo = await readPicture(file, LIMIT)
      // The card shows the photo only after this write succeeds. Writing the same key again gives
      // the same result, as the database may run the work twice.
      await photoSpaceStore((db) => db.put(STORE, photo, key))
      return photo
    }, '未能保存照片，请试试 JPG 或 PNG 图片。')
  }

  const remove = async () => {
    // Holding an empty card ends here without a question.
    if (!state.photo || !(await ask({ title: '移除这张照片？', yes: '移除', no: '取消', danger: true }))) return
    await change(() => photoSpaceStore((db) => db.delete(STORE, key)).then(() => ''), '移除失败，请重试。')
  }

  const release = () => clearTimeout(holding)

  const press = () => {
    release()
    // Cleared at each press, because a touch whose end was prevented brings no click and `tap`
    // could not clear it.
    wasHeld = false
    // Lifting after 400 ms cancels the timer and counts as a tap; at 600 ms the question opens
    // while the finger is still down. Leaving the button or a cancelled pointer stops the timer
    // too.
    holding = setTimeout(() => {
      wasHeld = true
      void remove()
    }, HOLD_MS)
  }

  /** Or the finger's lift would be a tap on the question that has opened under it. */
  const lift = (event: TouchEvent) => {
    if (wasHeld && event.cancelable) event.preventDefault()
  }

  const tap = () => {
    // A click that still follows a hold, as with a mouse, must not open the chooser as well.
    if (!wasHeld) card.querySelector('input')!.click()
    wasHeld = false
  }

  const show = (changed: Partial<typeof state>): void => {
    // Fields left out of `changed` keep their value, so a new status alone does not lose the
    // photo.
    const { photo, status, busy } = Object.assign(state, changed)
    const invitation = html`${icon('image')}<span class="text"><b>${title}</b><span class="small">轻点添加照片 · 仅保存在本机</span></span>`
    render(
      html`
        <button class="photo-space-pick ${photo ? 'has-photo' : ''}" aria-label="${title}，选择照片" ?disabled=${busy}
          @click=${tap} @pointerdown=${press} @pointerup=${release} @pointerleave=${release} @pointercancel=${release}
          @touchend=${lift} @contextmenu=${(event: Event) => event.preventDefault()}
        >${photo ? html`<img src=${photo} alt="你选择的照片" draggable="false" />` : invitation}</button>
        <button class="photo-space-remove" aria-label="移除照片" ?hidden=${!photo} ?disabled=${busy} @click=${remove}>×</button>
        <input type="file" accept="image/*" hidden @change=${({ target }: Event) => takeChosenFile(target as HTMLInputElement, save)} />
        <p class="note" role="status" ?hidden=${!status}>${status || nothing}</p>`,
      card,
    )
  }

  // Must stand below `show`, which cannot be used before its definition has run. A key without a
  // record gives an empty photo, hence the invitation; a failed read ends in the status line and
  // does not reject the mount.
  await change(async () => (await photoSpaceStore((db) => db.get(STORE, key))) ?? '', '照片存储暂不可用，请重试。')
}

/** A photo of one's own under the greeting, and one on 我的. */
export const mountPhotoSpaces = (): Promise<unknown> =>
  Promise.all(Object.entries(TITLES).map(([key, title]) => mountPhotoSpace(key, title)))
