import { blendOver, type CssColor, parseCssColor, rgbToHex } from '../color-rules'

/** A colour of the theme that the page wears now. */
export const themeColor = (token: `--t-${string}`): CssColor =>
  parseCssColor(getComputedStyle(document.body).getPropertyValue(token))

/** What a bubble of that side shows on the page when nobody has chosen a colour for it. */
export const themeBubbleColor = (side: 'me' | 'ai'): string => {
  const { rgb, a } = themeColor(side === 'me' ? '--t-bubble-out' : '--t-bubble-in')
  return rgbToHex(blendOver(rgb, a, themeColor('--t-bg').rgb))
}

/** The theme's paper at that opacity; old web views cannot mix colours in a style. */
export const paperAt = (opacity: number): string => `rgba(${themeColor('--t-surface').rgb.join(', ')}, ${opacity})`

/** A style element of that id holds these rules, and no others. */
export const writeRules = (id: string, rules: string): void => {
  const style =
    document.getElementById(id) ?? document.head.appendChild(Object.assign(document.createElement('style'), { id }))
  if (style.textContent !== rules) style.textContent = rules
}
