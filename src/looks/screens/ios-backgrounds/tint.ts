/*
 * Colours the parts of the page after the pictures beneath them. cachedPalette turns a sampled
 * grid into a palette and keeps it in storage; applyBackgroundTint later writes such palettes to
 * the elements if the current theme's switch is on. lastTint and animation are shared between
 * calls, so that the short animation starts only when the colours differ from the last ones.
 */
import { isRecord } from '#src/runtime/basics/value-rules'
import { writeClass, writeStyle } from '#src/ui/elements'
import { type BackgroundPalette, dominantColor, tintPalette } from '../../backgrounds/tint-rules'
import { parseCssColor } from '../../color-rules'
import type { SampledGrid } from '../../sampled-grid-rules'
import { themeOf } from '../../theme-rules'
import { currentIosTheme, readStoredMap, saveStoredMap } from './theme-store'

const SWITCHES = 'vemo_ios_bg_tint_v1'
const PALETTES = 'vemo_ios_bg_palette_v1'

export const isTintOn = (): boolean => readStoredMap(SWITCHES)[currentIosTheme()] === true

export const saveTintOn = (on: boolean): boolean =>
  saveStoredMap(SWITCHES, { ...readStoredMap(SWITCHES), [currentIosTheme()]: on })

/** The palette of a picture is worked out once; that of the picture before it is forgotten. */
export const cachedPalette = (
  theme: string,
  kind: string,
  imageId: string,
  grid: SampledGrid,
): BackgroundPalette | null => {
  const cache = readStoredMap(PALETTES)
  const slot = `${theme}:${kind}:`
  const known = cache[slot + imageId]
  // A stored null is an answer too, for a picture that gave no palette. Only a missing or
  // malformed entry is worked out anew.
  if (known === null || isRecord(known)) return known as BackgroundPalette | null
  const { dark = false, pageColor } = themeOf(theme)
  const palette = tintPalette(dominantColor(grid), { dark, pageBg: parseCssColor(pageColor).rgb })
  // For the slot chatblue:chat: a new image drops the older key of that slot, while keys under
  // chatblue:self-chat: stay. If saving fails, the palette is still returned.
  const others = Object.entries(cache).filter(([key]) => !key.startsWith(slot))
  saveStoredMap(PALETTES, Object.fromEntries([...others, [slot + imageId, palette]]))
  return palette
}

const ANIMATION_MS = 350

let lastTint: string | undefined
let animation: ReturnType<typeof setTimeout> | undefined

/** Gives each part of the page the colours of the picture under it, where the theme's switch is on. */
export const applyBackgroundTint = (targets: [HTMLElement, BackgroundPalette | null][]): void => {
  const on = isTintOn()
  // A missing palette leaves an empty place: two parts, of which only the first has #aabbcc, give
  // "#aabbcc,".
  const tint = on ? targets.map(([, palette]) => palette?.dominant).join() : ''
  // The first call only records the colours, so the page does not open with an animation.
  if (lastTint !== undefined && tint !== lastTint) {
    writeClass(document.body, 'ios-tint-anim', true)
    // A second change within 350 ms starts the wait afresh, so the class is not taken off too
    // early.
    clearTimeout(animation)
    animation = setTimeout(() => writeClass(document.body, 'ios-tint-anim', false), ANIMATION_MS)
  }
  lastTint = tint
  writeClass(document.body, 'ios-bg-tint-on', on)
  for (const [element, ofPicture] of targets) {
    const palette = on ? ofPicture : null
    writeClass(element, 'ios-tinted', !!palette)
    writeStyle(element, '--ios-tint', palette?.tint ?? '')
    writeStyle(element, '--ios-accent-fill', palette?.accentFill ?? '')
    writeStyle(element, '--ios-accent-text', palette?.accentText ?? '')
    writeStyle(element, '--ios-accent-home', palette?.accentText ?? '')
  }
}
