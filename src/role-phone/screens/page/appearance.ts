/*
 * Lets the user change the wallpaper, display card and card opacity of one role's phone from a
 * sheet over its home. The wallpaper goes to the agent, while the card picture and the opacity
 * live in local storage under keys made from the role id. Each saved change runs through one
 * helper that stores first and then redraws both home and sheet. The phone page reads the opacity
 * back through storedCardAlpha when it opens.
 */
import { html, nothing, render } from 'lit-html'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import { agent, findRole } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { imageToJpegDataUrl } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { localStore } from '#src/ui/stored/local-store'
import { cardAlphaKey, displayCardKey } from '../stored-look'
import { pickerHtml } from './parts'

/** How strong the paper behind icons and cards is, in percent. */
export const storedCardAlpha = (roleId: string): number =>
  clamp(Math.round(numberOf(localStore.getItem(cardAlphaKey(roleId))) || 70), 30, 100)

/**
 * A missing entry, or one that does not start with data:image/, draws nothing, so the result can
 * be placed in a template without a check.
 */
export const displayCardHtml = (roleId: string) => {
  const picture = localStore.getItem(displayCardKey(roleId))
  return picture?.startsWith('data:image/')
    ? html`<figure class="ph-widget ph-display-card"><img src=${picture} alt="展示卡片" /></figure>`
    : nothing
}

/**
 * setItem throws when the quota is used up; the raw error is replaced by a sentence a user can
 * read.
 */
const store = (key: string, value: string) => {
  try {
    localStore.setItem(key, value)
  } catch {
    throw new Error('本地存储已满，没能保存')
  }
}

interface Dressed {
  ownerId: string
  redraw(): void
  setPhoneCardAlpha(percent: number): void
}

/** The sheet over the phone's home, where every change is seen at once. */
export const showAppearance = ({ ownerId, redraw, setPhoneCardAlpha }: Dressed): void => {
  // The working value while the slider moves. It reaches storage only through saveAlpha.
  let alpha = storedCardAlpha(ownerId)

  // The work must finish before anything is redrawn, because both draws read the stored state
  // again. If it throws, the redraws and the success toast are skipped.
  const change = (work: () => unknown, done: string, failed: string) =>
    attempt(async () => {
      await work()
      redraw()
      draw()
      showToast(done)
    }, failed)

  const chooseWallpaper = (file: File) =>
    change(
      async () => agent().setPhoneWallpaper(ownerId, await imageToJpegDataUrl(file, 960)),
      '壁纸换好了',
      '换壁纸失败',
    )
  const resetWallpaper = () => change(() => agent().setPhoneWallpaper(ownerId, ''), '已恢复默认壁纸', '恢复失败')
  const chooseCard = (file: File) =>
    change(
      async () => store(displayCardKey(ownerId), await imageToJpegDataUrl(file, 1280)),
      '展示卡片换好了',
      '换展示卡片失败',
    )
  const removeCard = () => change(() => localStore.removeItem(displayCardKey(ownerId)), '展示卡片已移除', '移除失败')
  const saveAlpha = () => change(() => store(cardAlphaKey(ownerId), String(alpha)), '卡片底色已保存', '保存失败')

  // Runs on every input event of a drag: it previews the value on the home without storing it. At
  // 65 the style gets 0.65 and the slider's fill stands at (65 - 30) / 70, or 50%.
  const slide = ({ target }: Event) => {
    alpha = Number((target as HTMLInputElement).value)
    setPhoneCardAlpha(alpha)
    draw()
  }

  const pictureRowHtml = (name: string, choose: (file: File) => unknown, undo: unknown) => html`
    <div class="row" role="group" aria-label=${name}>
      <span class="text">${name}</span>${undo}${pickerHtml('button slim quiet', '选图片', 'image/*', choose)}
    </div>
  `
  const undoHtml = (isSet: unknown, label: string, undo: () => unknown) =>
    isSet ? html`<button class="button slim plain" @click=${undo}>${label}</button>` : nothing

  const rowsHtml = () => html`
    ${pictureRowHtml('桌面壁纸', chooseWallpaper, undoHtml(findRole(ownerId)?.character.phoneWallpaper, '恢复默认', resetWallpaper))}
    ${pictureRowHtml('展示卡片', chooseCard, undoHtml(localStore.getItem(displayCardKey(ownerId)), '移除', removeCard))}
    <label class="row ph-alpha">
      <span>卡片底色</span>
      <input class="slider" type="range" min="30" max="100" step="5" style="--at: ${((alpha - 30) / 70) * 100}%"
        .value=${String(alpha)} @input=${slide} @change=${saveAlpha} />
      <span class="value figures">${alpha}%</span>
    </label>
  `

  showPassingOverlay(html`
    <div class="sheet" id="ov-ph-appearance" role="dialog" aria-modal="true" aria-label="手机外观">
      <div class="panel">
        <p class="title">手机外观</p>
        <div class="ph-appearance-rows"></div>
        <p class="help">壁纸和展示卡片每个角色各存一份，互不影响；卡片底色越低越透，桌面壁纸透出来得越多，文字和图标依然清晰。</p>
        <div class="actions"><button class="button" data-close>完成</button></div>
      </div>
    </div>
  `)
  // The sheet has to be on the page before this lookup. Its frame is rendered once, and later
  // draws replace only the rows.
  const rows = selectElement('#ov-ph-appearance.show .ph-appearance-rows')!
  const draw = () => render(rowsHtml(), rows)
  draw()
}
