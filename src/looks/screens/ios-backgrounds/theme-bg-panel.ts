/*
 * Draws the settings section where each kind of background gets its picture, blur and dim, with
 * bubble colours and the tint and shimmer switches below. Each draw reads the stored values afresh
 * and renders the whole section, so a handler stores its change and then causes a redraw. Pictures
 * go through changeBackground and a reload; sliders save and call readParams, which redraws
 * without reading a picture. Home kinds are locked while the iPhone's floral home is on; the chat
 * is not.
 */
import { html, nothing, render } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { floralHomeEpoch, isIosFloralHome } from '#src/ui/stored/floral-home'
import {
  type Slot,
  THEME_BG_KINDS,
  THEME_BG_LABELS,
  THEME_BG_LIMITS,
  type ThemeBgKind,
} from '../../backgrounds/theme-bg-rules'
import { themeOf } from '../../theme-rules'
import { isShimmerOn, saveShimmerOn } from '../ink/shimmer'
import { createPictureChooser, sliderRow, smallButton, switchRow, thumbnail } from '../look-rows'
import { changeBackground, prepareThemeBgImage, readThemeBgParams, saveThemeBgParams } from './background-store'
import { pictureUrlCss } from './layers'
import { roleBackground, type ShownBackgrounds } from './shown-backgrounds'
import { bubbleRowsHtml } from './theme-bubbles'
import { currentIosTheme } from './theme-store'
import { isTintOn, saveTintOn } from './tint'

const NOTE =
  '每个主题各存一套（背景图、模糊、暗度、气泡颜色），切换主题时自动换成那个主题自己的设置，只保存在本机。没选图时显示与主题色一致的渐变；气泡颜色没设时用主题默认，字色自动挑深浅。'
const NOT_SAVED = '图片没能保存，请换一张 JPG 或 PNG 再试。'
const TINT_HINT =
  '按每张背景图的主色，给玻璃（气泡、卡片、输入框、底部导航栏、弹出面板）带一点点那个颜色，发送键等强调色也换成协调的颜色。'
const SHIMMER_HINT =
  '聊天背景图上滚动时，文字颜色随经过的明暗柔和过渡；停下后自动定格在最清楚的深色或浅色。关闭后文字保持主题原本的颜色。'

const FILE_FIELD = 'ios-theme-bg-file'

const isLocked = (kind: ThemeBgKind): boolean => kind !== 'chat' && isIosFloralHome()

/**
 * Taken at the tap, so the picture goes to the theme that was on then, even if the theme changes
 * while a file is being chosen. The chat carries no epoch because the floral home does not lock
 * it.
 */
const beginChange = (kind: ThemeBgKind) => ({
  theme: currentIosTheme(),
  kind,
  epoch: kind === 'chat' ? undefined : floralHomeEpoch(),
  final: true,
})

/** "本主题背景" in the settings. `redraw` shows on the whole page, this panel too, what is stored now. */
export const createThemeBgPanel = (backgrounds: ShownBackgrounds, redraw: () => void) => {
  const chooser = createPictureChooser()
  // Kept between draws: a failed save leaves its message here until a picture is stored.
  let note = NOTE

  // The redraw follows a failure too, so that the controls are drawn from what is really stored.
  const saved = (kept: boolean) => {
    if (!kept) showToast('存储空间不足，没能保存')
    redraw()
  }

  const announce = ({ theme, kind }: Slot, action: 'image' | 'reset') => {
    // Not awaited: listeners may hear the event before the new picture is loaded.
    void backgrounds.reload()
    phone().events.emit('vemo-theme-bg-changed', { theme, kind, action })
  }

  const pick = (kind: ThemeBgKind) => {
    if (isLocked(kind)) return
    const change = beginChange(kind)
    chooser.open(FILE_FIELD, async (file) => {
      if (!file.type.startsWith('image/')) return showToast('请选择图片文件')
      try {
        await changeBackground({ ...change, blob: await prepareThemeBgImage(file) })
        // Set before announce, because the reload started there draws the panel with this note.
        note = NOTE
        announce(change, 'image')
      } catch {
        // The note lies at the end of the panel, perhaps out of sight.
        showToast(NOT_SAVED)
        note = NOT_SAVED
        draw()
      }
    })
  }

  const reset = async (kind: ThemeBgKind) => {
    if (isLocked(kind)) return
    const change = beginChange(kind)
    try {
      await changeBackground({ ...change, blob: null, params: { blur: 0, dim: 0 } })
      announce(change, 'reset')
    } catch (error) {
      console.warn('[ios-theme-system] 恢复默认失败', error)
    }
  }

  const endRoleBackground = async () => {
    await agent()
      .clearSelfBg()
      .catch((error) => console.error('[ios-theme-system] 恢复主题背景失败', error))
    // Runs after a failed clear as well, since the error is caught above. The theme's picture
    // comes back only if the role's is gone.
    await backgrounds.reload()
  }

  // For the chat this can be the role's own picture, while the sliders in the same row show the
  // theme's stored values. Without a picture a style variable is used.
  const imageOf = (kind: ThemeBgKind): string => {
    const { picture } = backgrounds.of(kind)
    return picture ? pictureUrlCss(picture.url) : `var(${kind === 'chat' ? '--t-chat-bg-image' : '--t-bg-image'})`
  }

  const roleHintHtml = () => html`
    <div class="look-row" id="ios-self-bg-hint">
      <span class="text note">${agent().getSettings().character.name.trim() || 'TA'} 自己设置了背景，已覆盖此处</span>
      ${smallButton('恢复', endRoleBackground)}
    </div>`

  const rowHtml = (kind: ThemeBgKind) => {
    const slot = { theme: currentIosTheme(), kind }
    const params = readThemeBgParams(slot)
    // Dim is stored as a percentage: 30 shows as 30% here and becomes 0.3 in readParams.
    const slider = (param: 'blur' | 'dim', label: string, unit: string) =>
      sliderRow({
        label,
        param,
        value: params[param],
        shown: params[param] + unit,
        max: THEME_BG_LIMITS[param],
        move(value) {
          // The params are read again at each move, because those from the draw may be out of
          // date: saving blur with them could bring back an older dim or imageId.
          if (!isLocked(kind)) saveThemeBgParams(slot, { ...readThemeBgParams(slot), [param]: value })
          // Runs for a locked kind too; nothing was stored, so the redraw starts from the old
          // value.
          backgrounds.readParams()
        },
      })
    return html`
      <div class="look-ruled" data-bg-kind=${kind}>
        <div class="look-row">
          ${thumbnail(imageOf(kind))}<span class="text">${THEME_BG_LABELS[kind]}</span>
          ${smallButton('选图片', () => pick(kind))}
          ${smallButton('恢复默认', () => reset(kind), !params.hasImage && !params.blur && !params.dim)}
        </div>
        ${slider('blur', '模糊', 'px')}${slider('dim', '暗度', '%')}
        ${kind === 'chat' && roleBackground() ? roleHintHtml() : nothing}
      </div>`
  }

  const paletteOf = (kind: ThemeBgKind) => backgrounds.of(kind).picture?.palette

  const swatchHtml = (kind: ThemeBgKind) => {
    const color = paletteOf(kind)?.dominant
    return html`<span class="note"><i class=${color ? '' : 'empty'} style=${styleMap({ background: color })} title=${color ?? '未设图或图里没有明显颜色'}></i>${kind === 'chat' ? '聊天' : THEME_BG_LABELS[kind]}</span>`
  }

  const tintPreviewHtml = () => {
    // The sample shows the chat if it has a palette, else the first kind that has one: with
    // colours only for mine, it shows mine. With none at all it shows the chat with a transparent
    // tint.
    const kind = (['chat', ...THEME_BG_KINDS] as const).find(paletteOf) ?? 'chat'
    const palette = paletteOf(kind)
    const sample = {
      'background-image': imageOf(kind),
      '--ios-tint': palette?.tint ?? 'transparent',
      '--t-accent-fill': palette?.accentFill,
      '--t-on-accent': palette && '#ffffff',
    }
    return html`
      <div id="ios-bg-tint-preview">
        <div class="ios-tint-swatches">${THEME_BG_KINDS.map(swatchHtml)}</div>
        <div class="ios-tint-sample" style=${styleMap(sample)}><span class="note">示例气泡：今天也在这里</span><span class="button slim">发送</span></div>
      </div>`
  }

  const draw = () => {
    const panel = html`
      <section id="ios-theme-bg-panel">
        <h3 class="section">本主题背景<span class="more" id="ios-theme-bg-name">${themeOf(currentIosTheme()).label}</span></h3>
        ${THEME_BG_KINDS.map(rowHtml)}${bubbleRowsHtml(saved)}${chooser.field(FILE_FIELD)}
        <div class="look-ruled" id="ios-bg-tint-row">
          ${switchRow('ios-bg-tint-toggle', '跟随背景取色', TINT_HINT, isTintOn(), (on) => saved(saveTintOn(on)))}
          ${isTintOn() ? tintPreviewHtml() : nothing}
          <p class="help" id="ios-bg-tint-note">只在本机计算，结果按图片缓存；没设背景图的页面保持主题默认玻璃色。</p>
        </div>
        <div class="look-ruled" id="ios-scroll-shimmer-row">
          ${switchRow('ios-scroll-shimmer-toggle', '滚动流光', SHIMMER_HINT, isShimmerOn(), (on) => saved(saveShimmerOn(on)))}
        </div>
        <p class="help ios-theme-bg-note">${note}</p>
      </section>`
    // lit-html updates the nodes of the draw before instead of building the section anew, which
    // matters because each slider move leads back here.
    render(panel, selectElement('#look-backgrounds')!)
  }

  return { draw }
}
