/*
 * Looks after the appearance of the moments page: cover, background, opacity of the cards, light
 * or dark. Local storage is the state: handlers write to it and redraw, and the drawing methods
 * read it back through `storedLook` and `storedPicture`. Only the opacity under a moving slider is
 * held in memory. `applyMomentsPageLook` sets styles and theme on the page element, while the
 * other drawing methods return markup.
 */
import { html, nothing } from 'lit-html'
import { attempt } from '#src/ui/attempt'
import { onFileChosen, readPicture } from '#src/ui/controls/files'
import { selectElement, writeClass, writeStyle } from '#src/ui/elements'
import { setOverlayTheme } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { localStore } from '#src/ui/stored/local-store'
import { isIos } from '#src/ui/web-view/platform'
import { MODE_THEMES, MODES, type Mode } from '../../mode-rules'
import { momentsCoverKey } from '../../moments/moment-rules'
import { isOwnPicture, MIN_CARD_ALPHA, readLook } from './feed-rules'
import { pictureSource } from './picture-source'

const BACKGROUND = 'vemo_mp_page_bg'
const ALPHA = 'vemo_mp_card_alpha'
const MODE = 'vemo_mp_mode'
const DEFAULT_COVER = '/pictures/harbour.jpg'
const HOLD_MS = 600

const MODE_LABELS: Record<Mode, string> = { auto: '跟随主题', light: '浅色', dark: '深色' }

const storedLook = () =>
  readLook(
    { alpha: localStore.getItem(ALPHA), dim: localStore.getItem('vemo_mp_bg_dim'), mode: localStore.getItem(MODE) },
    isIos(),
  )

/**
 * A stored value that is not one of the app's own pictures counts as none, so the cover falls back
 * to its default and the background is left out.
 */
const storedPicture = (key: string): string => {
  const source = localStore.getItem(key) ?? ''
  return isOwnPicture(source) ? source : ''
}

/** The palette of the page and its sheets; null while they follow the app's. */
export const momentsTheme = (): string | null => MODE_THEMES[storedLook().mode]

/** A press that lasts. A picker opens only out of a gesture, and to some web views a finger is one only as it lifts. */
const createLongPress = (run: () => void) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let runsOnLift = false
  // Also clears `runsOnLift`, so a finger that slides off the picture after the hold opens
  // nothing.
  const cancel = () => {
    clearTimeout(timer)
    runsOnLift = false
  }
  return {
    cancel,
    start() {
      // Ends an earlier press first, so two timers never run side by side.
      cancel()
      timer = setTimeout(() => {
        // When the browser still counts the touch as a gesture, the picker opens at once;
        // otherwise, or where it cannot tell, it waits for the lift.
        runsOnLift = !navigator.userActivation?.isActive
        if (!runsOnLift) run()
      }, HOLD_MS)
    },
    lift() {
      // A short tap lifts before the timer has fired, so nothing runs and the timer is cleared.
      if (runsOnLift) run()
      cancel()
    },
  }
}

/** Cover, background, the cards' opacity, light or dark. `feedOf` is the role whose feed is shown, or empty. */
export const createLook = (page: HTMLElement, feedOf: () => string, draw: () => void) => {
  // Both file inputs must be on the page before this is called.
  const coverField = selectElement<HTMLInputElement>('#mp-cover-file')!
  const backgroundField = selectElement<HTMLInputElement>('#mp-bg-file')!
  // Worked out at each call, because the feed on show can change.
  const coverKey = () => momentsCoverKey(feedOf())
  const pickCover = () => coverField.click()
  const press = createLongPress(pickCover)
  /** While the slider is held. */
  let triedAlpha: number | undefined

  // `setItem` throws when storage is full, so the good news is told only after the write. The
  // redraw follows either way and shows what is really stored.
  const store = (key: string, value: string, told?: string) => {
    try {
      localStore.setItem(key, value)
      if (told) showToast(told)
    } catch {
      showToast('本地存储已满，没能保存')
    }
    draw()
  }

  onFileChosen(coverField, (file) => {
    if (!file.type.startsWith('image/')) return
    // Taken before the picture is read. The user may open another feed meanwhile, and the cover
    // would land on the wrong role.
    const key = coverKey()
    const limit = { maxSide: 1200, maxHeight: 720, quality: 0.76 }
    return attempt(async () => store(key, await readPicture(file, limit), '朋友圈背景已经换好'), '图片处理失败')
  })
  onFileChosen(backgroundField, (file) => {
    const limit = { maxSide: 1280, quality: 0.8 }
    return attempt(async () => store(BACKGROUND, await readPicture(file, limit), '页面背景已更新'), '图片处理失败')
  })

  // While the thumb moves, the value is only shown; storage is written once, when it is let go.
  const tryAlpha = ({ target }: Event) => {
    triedAlpha = Number((target as HTMLInputElement).value)
    draw()
  }

  const keepAlpha = ({ target }: Event) => {
    // Cleared before `store` draws, so if the write fails the page returns to the stored opacity.
    triedAlpha = undefined
    store(ALPHA, (target as HTMLInputElement).value, '卡片透明度已保存')
  }

  const hasBackground = () => Boolean(storedPicture(BACKGROUND))

  return {
    pickCover,
    hasBackground,
    pickBackground: () => backgroundField.click(),

    removeBackground() {
      localStore.removeItem(BACKGROUND)
      draw()
      showToast('页面背景已还原为主题底色')
    },

    applyMomentsPageLook() {
      const { alpha, dim } = storedLook()
      // Percent becomes a fraction, 82 giving 0.82. The value being tried comes first, so the
      // cards follow the thumb.
      writeStyle(page, '--mp-card-alpha', String((triedAlpha ?? alpha) / 100))
      writeStyle(page, '--dim', String(dim / 100))
      writeClass(page, 'mp-has-bg', hasBackground())
      setOverlayTheme(page, momentsTheme())
    },

    backdropHtml() {
      const background = storedPicture(BACKGROUND)
      return background ? html`<div class="mp-backdrop"><img src=${pictureSource(background)} alt="" /></div>` : nothing
    },

    // Holding the picture opens the file picker. The context menu is held back because a long
    // press would bring it up as well.
    coverHtml: () => html`
      <div
        class="mp-cover-picture"
        @pointerdown=${press.start}
        @pointerup=${press.lift}
        @pointerleave=${press.cancel}
        @pointercancel=${press.cancel}
        @contextmenu=${(event: Event) => event.preventDefault()}
      >
        <img src=${pictureSource(storedPicture(coverKey()) || DEFAULT_COVER)} alt="" />
      </div>
    `,

    // The slider's `--at` is the share of its own range, which starts at 40 and not at 0: an
    // opacity of 82 gives 42 / 60, or 70%.
    settingsHtml() {
      const { mode, ...stored } = storedLook()
      const alpha = triedAlpha ?? stored.alpha
      // Stores the mode without a toast, since the redraw shows the change by itself.
      const modeButton = (one: Mode) => html`
        <button role="radio" aria-checked=${one === mode} class=${one === mode ? 'on' : ''} @click=${() => store(MODE, one)}>
          ${MODE_LABELS[one]}
        </button>
      `
      return html`
        <div class="mp-setting">
          卡片透明度<output class="figures">${alpha}%</output>
          <input
            class="slider"
            type="range"
            aria-label="卡片透明度"
            min=${MIN_CARD_ALPHA}
            max="100"
            step="5"
            style="--at: ${((alpha - MIN_CARD_ALPHA) / (100 - MIN_CARD_ALPHA)) * 100}%"
            .value=${String(alpha)}
            @input=${tryAlpha}
            @change=${keepAlpha}
          />
        </div>
        <div class="mp-setting">
          外观
          <div class="segment" role="radiogroup" aria-label="外观">${MODES.map(modeButton)}</div>
        </div>
      `
    },
  }
}

export type Look = ReturnType<typeof createLook>
