import { selectElement, writeClass, writeStyle } from '#src/ui/elements'
import { currentThemeId, themeScopedKey } from '#src/ui/stored/custom-look'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { localStore } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { cardPercentOf, pictureCss } from '../../backgrounds/custom-look-rules'
import { CARD_ALPHA_KEY, HOME_BG_KEYS, SINGLE_HOME_BG_KEY } from '../../look-key-rules'
import { themeOf } from '../../theme-rules'
import { paperAt } from '../theme-styles'

export type HomePageId = keyof typeof HOME_BG_KEYS

/** On Android the single picture of older versions has been copied into a theme. */
const inheritsSingle = (page: HomePageId): boolean => page === 'home-touch' && !isAndroid()

export const readHomeBackground = (page: HomePageId): string =>
  localStore.getItem(themeScopedKey(HOME_BG_KEYS[page])) ||
  (inheritsSingle(page) && localStore.getItem(SINGLE_HOME_BG_KEY)) ||
  ''

export const removeHomeBackground = (page: HomePageId): void => {
  localStore.removeItem(themeScopedKey(HOME_BG_KEYS[page]))
  if (inheritsSingle(page)) localStore.removeItem(SINGLE_HOME_BG_KEY)
}

export const readCardPercent = (): number => cardPercentOf(localStore.getItem(themeScopedKey(CARD_ALPHA_KEY)))

const cardOpacity = (percent: number, theme: string): number => {
  if (isAndroid() || !themeOf(theme).dark) return percent / 100
  return theme === 'glassnight' ? 0.42 : Math.min(percent, 55) / 100
}

export const applyCardTint = (percent: number): void => {
  const home = selectElement('#vemo-home')!
  writeStyle(home, '--home-card-alpha', (percent / 100).toFixed(2))
  writeStyle(home, '--card-bg', paperAt(cardOpacity(percent, currentThemeId())))
}

const layers = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.home-bg-layer')]

const hasPicture = (layer: HTMLElement): boolean => layer.style.getPropertyValue('--home-bg-image') !== ''

/** The picture of the page that is in front. */
export const refreshHomeBgLayers = (): void => {
  for (const layer of layers())
    writeClass(
      layer,
      'on',
      !isFloralHomeOn() && hasPicture(layer) && selectElement(`#${layer.dataset.homeBg}.active`) !== null,
    )
}

const showPicture = async (layer: HTMLElement, dark: boolean): Promise<void> => {
  const picture = readHomeBackground(layer.dataset.homeBg as HomePageId)
  const theme = currentThemeId()
  writeStyle(layer, '--home-bg-image', pictureCss(picture))
  writeStyle(layer, '--home-bg-veil', '')
  if (!hasPicture(layer)) return
  const veil = await (await import('./home-veil')).veilOver(picture, dark)
  if (theme === currentThemeId() && picture === readHomeBackground(layer.dataset.homeBg as HomePageId))
    writeStyle(layer, '--home-bg-veil', String(veil))
}

export const applyHomeBackgrounds = (): void => {
  const home = selectElement('#vemo-home')!
  const dark = themeOf(currentThemeId()).dark === true
  applyCardTint(readCardPercent())
  writeStyle(home, '--home-bg-ink', dark ? 'var(--t-ink-light-1)' : 'var(--t-ink-dark-1)')
  // A picture that cannot be looked at keeps the thickest veil.
  for (const layer of layers()) showPicture(layer, dark).catch(() => {})
  writeClass(home, 'has-home-bg', layers().some(hasPicture))
  refreshHomeBgLayers()
}
