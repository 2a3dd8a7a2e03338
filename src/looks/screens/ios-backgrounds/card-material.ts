/*
 * Holds the glass settings of the home's cards, shows them as style variables on the home and
 * draws the section that edits them. A control calls `save`, which merges the change, stores it,
 * sets the status sentence and then shows the result. `apply` reads the stored material again and
 * has to run after a change of theme, since the material in memory belongs to the theme it was
 * read for.
 */
import { html, render } from 'lit-html'
import { selectElement, writeStyle } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { dialogs } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import {
  type CardMaterial,
  defaultCardMaterial,
  imageFillLevel,
  MOST_CARD_BLUR,
  normalizeCardMaterial,
} from '../../backgrounds/card-material-rules'
import { CHAT_THEMES, themeOf } from '../../theme-rules'
import { sliderRow, smallButton, switchRow } from '../look-rows'
import { paperAt } from '../theme-styles'
import { currentIosTheme, readStoredMap, saveStoredMap } from './theme-store'

const MATERIALS = 'vemo_ios_card_material_v1'

const AT_FIRST = '只同步材质参数，不改变各主题配色。'

/** The glass of the home's cards. `changed` hears of every new one. */
export const createCardMaterial = (changed: () => void) => {
  /** Kept here, so that with a full storage a change still shows until the theme is applied again. */
  let material = defaultCardMaterial(currentIosTheme())
  // Drawn under the buttons; it holds the outcome of the last save until `apply` resets it.
  let status = AT_FIRST

  const show = () => {
    const home = selectElement('#vemo-home')!
    // Transparency is a percentage and fill its opposite as a fraction: 35 gives 650 / 1000 =
    // 0.65, and 100 gives 0.
    const fill = Math.round((100 - material.transparency) * 10) / 1000
    writeStyle(home, '--ios-material-fill', String(fill))
    // Switching the frost off leaves `blur` untouched in the material, so the former strength
    // returns with the switch.
    writeStyle(home, '--ios-material-blur', material.frosted ? `blur(${material.blur}px)` : 'none')
    writeStyle(home, '--card-bg', paperAt(fill))
    writeStyle(home, '--ew-paper', paperAt(imageFillLevel(fill)))
    changed()
  }

  // `themes` names whose entries are overwritten, by default just the current one, looked up at
  // each call. The answer is false when storing failed, though the change is shown all the same.
  const save = (change: Partial<CardMaterial>, told = '已实时保存当前主题材质', themes = [currentIosTheme()]) => {
    material = { ...material, ...change }
    const entries = Object.fromEntries(themes.map((theme) => [theme, material]))
    // The stored map is spread first, so themes that are not named keep their entries.
    const kept = saveStoredMap(MATERIALS, { ...readStoredMap(MATERIALS), ...entries })
    status = kept ? told : '存储空间不足：当前为临时预览，请释放空间后重试。'
    // Runs after `status` is set, so that a redraw started by `changed` already finds the new
    // sentence.
    show()
    return kept
  }

  const saveForAll = async () => {
    if (!(await dialogs.confirm('将当前磨砂开关、磨砂强度和透明程度应用到所有主题？各主题配色和壁纸保持不变。'))) return
    // An empty change leaves the material as it is and just copies it to every theme. The toast
    // appears only if that was stored.
    if (save({}, '已应用到所有主题，仅同步材质参数', Object.keys(CHAT_THEMES)))
      showToast('已同步材质，各主题配色保持不变')
  }

  const sectionHtml = ({ frosted, blur, transparency }: CardMaterial) => html`
    <section id="ios-card-material" aria-label="卡片材质">
      <h3 class="section">卡片材质<span class="more" id="ios-material-theme">${themeOf(currentIosTheme()).label}</span></h3>
      <p class="help">当前主题独立保存 · 耳边／触点／我的的普通功能卡片。图片卡片、聊天气泡、通话与底部导航不跟随。</p>
      ${switchRow('ios-material-frosted', '磨砂', '关闭仅取消模糊，保留透明度与上次强度', frosted, (frosted) => save({ frosted }))}
      ${sliderRow({ id: 'ios-material-blur', label: '磨砂强度', value: blur, shown: `${blur}px${frosted ? '' : '（已关闭）'}`, max: MOST_CARD_BLUR, disabled: !frosted, ends: ['清晰', '柔和模糊'], move: (blur) => save({ blur }) })}
      ${sliderRow({ id: 'ios-material-transparency', label: '透明程度', value: transparency, shown: `${transparency}%`, max: 100, ends: ['0% 不透明', '100% 完全透明'], move: (transparency) => save({ transparency }) })}
      <div class="ios-material-scene" aria-hidden="true">
        <div class="ios-material-card">
          <span class="sign">♫${icon('music')}</span>
          <span class="text">耳边的一点陪伴<span class="small">这段说明、标题和图标始终清晰</span></span>›
        </div>
      </div>
      <div class="actions">
        ${smallButton('恢复本主题默认值', () => save(defaultCardMaterial(currentIosTheme()), '已恢复本主题默认值，其他主题未变'), false, 'ios-material-reset')}
        ${smallButton('应用到所有主题', saveForAll, false, 'ios-material-all')}
      </div>
      <p class="help" id="ios-material-status" role="status">${status}</p>
    </section>`

  return {
    /** Takes the material of the theme that is worn now. */
    apply() {
      // A theme without a stored entry passes undefined here, and the normalizing also gets the
      // theme itself to go by. A change that could not be stored is lost at this point.
      material = normalizeCardMaterial(readStoredMap(MATERIALS)[currentIosTheme()], currentIosTheme())
      status = AT_FIRST
      show()
    },
    draw: () => render(sectionHtml(material), selectElement('#look-cards')!),
  }
}
