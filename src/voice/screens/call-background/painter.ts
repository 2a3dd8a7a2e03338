import { pictureCss } from '#src/looks/backgrounds/custom-look-rules'
import { BLACK, parseCssColor, type Rgb, WHITE } from '#src/looks/color-rules'
import { groundUnder } from '#src/looks/sampled-grid-rules'
import { selectElement, writeStyle } from '#src/ui/elements'
import { sampleImageGrid } from '#src/ui/pictures/sample-grid'
import { readCustomLook } from '#src/ui/stored/custom-look'
import { isNativeApp } from '#src/ui/web-view/platform'
import {
  CALL_GRADIENT,
  CALL_GREY,
  type CallBackgroundStyle,
  dimOpacity,
  normalizeCallBgStyle,
  shadesOver,
} from '../../call-background/call-background-rules'
import { pictureOf, storedStyleFor } from './stored-background'

/** Each is a picture's address, or a colour or gradient. */
export const chatBackground = (): string => readCustomLook('bg') || CALL_GREY

const isPicture = (background: string): boolean => /^(data|blob):/.test(background)

export const backgroundCss = (background: string): string => {
  if (!isPicture(background)) return background
  const picture = background.startsWith('blob:') ? `url("${background}")` : pictureCss(background)
  return picture ? `${picture} center / cover no-repeat` : CALL_GREY
}

/** What cannot be looked at is taken for white. */
const brightestOf = async (background: string): Promise<Rgb> => {
  // The least shade is deep enough for our own gradients.
  if (background === CALL_GRADIENT || background === CALL_GREY) return BLACK
  if (!isPicture(background)) {
    const { rgb, a } = parseCssColor(background)
    return a ? rgb : WHITE
  }
  const grid = await sampleImageGrid(background).catch(() => undefined)
  const whole = { left: 0, top: 0, right: grid?.iw ?? 0, bottom: grid?.ih ?? 0 }
  return (grid && groundUnder(grid, whole, whole)?.brightest) ?? WHITE
}

/** Paints the layers of a call screen or of its preview, with as much shade over them as the words need. */
export const createPainter = (layer: HTMLElement, dimLayer: HTMLElement, blurPerStep: number) => {
  let shown = { background: '', brightest: WHITE }
  let dim = 0

  const shade = () => {
    for (const [place, depth] of Object.entries(shadesOver(shown.brightest, dim))) {
      writeStyle(layer.parentElement!, `--shade-${place}`, String(depth))
    }
  }
  const show = async (background: string) => {
    const next = { background, brightest: WHITE }
    shown = next
    writeStyle(layer, 'background', backgroundCss(background))
    next.brightest = await brightestOf(background)
    shade()
  }

  return (style: CallBackgroundStyle, picture: string): void => {
    const own = style.mode === 'custom' ? picture : ''
    const background = own || (style.mode === 'gradient' ? CALL_GRADIENT : chatBackground())
    if (background !== shown.background) void show(background)
    const { px, py, blur } = own ? style : { px: 0.5, py: 0.5, blur: 0 }
    writeStyle(layer, 'background-position', `${Math.round(px * 100)}% ${Math.round(py * 100)}%`)
    writeStyle(layer, 'filter', blur ? `blur(${(blur * blurPerStep).toFixed(1)}px)` : '')
    // Blurred edges stay outside the screen.
    writeStyle(layer, 'transform', blur ? 'scale(1.12)' : '')
    dim = style.dim
    writeStyle(dimLayer, 'opacity', String(dimOpacity(dim)))
    shade()
  }
}

let paintCall: ReturnType<typeof createPainter> | undefined

/** Picture and style are the caller's; the chat background that stands in for them is the active role's. */
export const applyCallBackground = (roleId: string): void => {
  paintCall ??= createPainter(selectElement('#call-bg')!, selectElement('#call-bg-dim')!, 0.3)
  if (isNativeApp()) paintCall(normalizeCallBgStyle(storedStyleFor(roleId)), pictureOf(roleId) || pictureOf())
  else paintCall(normalizeCallBgStyle({ mode: 'custom' }), pictureOf(roleId))
}
