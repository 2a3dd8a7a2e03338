import type { FeatureScreens } from '../../ui/feature-screens'
import { refreshFloralHome } from './floral/floral-switch'
import { showThemeColor, startThemes } from './themes'

export const createLooksScreens = () =>
  ({ pages: { showThemeColor, refreshFloralHome }, start: startThemes }) satisfies FeatureScreens
