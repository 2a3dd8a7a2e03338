import { attempt } from '../../ui/attempt'
import { selectElement } from '../../ui/elements'
import type { FeatureScreens } from '../../ui/feature-screens'
import { lateScreen } from '../../ui/late-screen'
import { dressBeforeShown } from '../../ui/ready'
import { isIos } from '../../ui/web-view/platform'
import { applyCustomLook, startCustomLook } from './custom/custom-look'
import { applyHomeBackgrounds, refreshHomeBgLayers } from './custom/home-backgrounds'
import { refreshFloralHome } from './floral/floral-switch'
import { drawLookSettings, onLookSettingsShown } from './look-settings'
import { onThemeApplied, showThemeColor, startThemes } from './themes'

/** The pictures and colours that a person chooses on Android and the web. */
const startOwnLooks = (): void => {
  const settings = lateScreen(() => import('./custom/custom-look-settings'))
  startCustomLook()
  onLookSettingsShown(() => attempt(async () => (await settings()).drawCustomLookSettings(), '暂时打不开'))
  onThemeApplied(() => {
    applyCustomLook()
    applyHomeBackgrounds()
  })
}

export const createLooksScreens = () => {
  let followPage = refreshHomeBgLayers

  const startIosBackgrounds = async () => {
    const backgrounds = (await import('./backgrounds/theme-backgrounds')).initThemeBackgrounds()
    followPage = backgrounds.followPage
    await backgrounds.drawn
  }

  return {
    pages: { showThemeColor, refreshFloralHome, drawLookSettings, refreshHomeBgLayers: () => followPage() },
    start() {
      if (isIos()) dressBeforeShown(startIosBackgrounds(), '[ios-theme-system]')
      else startOwnLooks()
      startThemes()
      onThemeApplied(drawLookSettings)
      selectElement('#home-appearance')?.addEventListener('toggle', drawLookSettings)
    },
  } satisfies FeatureScreens
}
