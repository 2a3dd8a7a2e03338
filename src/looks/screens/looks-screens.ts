import type { FeatureScreens } from '../../ui/feature-screens'
import { showThemeColor, startThemes } from './themes'

export const createLooksScreens = () => ({ pages: { showThemeColor }, start: startThemes }) satisfies FeatureScreens
