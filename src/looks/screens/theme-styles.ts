import { type CssColor, parseCssColor } from '../color-rules'

/** A colour of the theme that the page wears now. */
export const themeColor = (token: `--t-${string}`): CssColor =>
  parseCssColor(getComputedStyle(document.body).getPropertyValue(token))

/** The theme's paper at that opacity; old web views cannot mix colours in a style. */
export const paperAt = (opacity: number): string => `rgba(${themeColor('--t-surface').rgb.join(', ')}, ${opacity})`

/** A style element of that id holds these rules, and no others. */
export const writeRules = (id: string, rules: string): void => {
  const style =
    document.getElementById(id) ?? document.head.appendChild(Object.assign(document.createElement('style'), { id }))
  if (style.textContent !== rules) style.textContent = rules
}
