import { writeText } from '#src/ui/elements'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import type { VemoCityMap } from '../types'

declare global {
  interface Window {
    /** In the phone apps. */
    VemoCityMap?: VemoCityMap
  }
}

/** The town is in the phone apps; in a browser a map of the real world stands in its place. */
export const createTownScreens = () => {
  const townMap = lateScreen(() => import('./map/town-map').then((m) => m.createTownMap()))
  const worldMap = lateScreen(() => import('./world-map/world-map').then((m) => m.createWorldMapPage()))
  return {
    pages: {
      openTown: async (options) => (await townMap()).open(options),
    },
    cells: {
      'home-world-map': async () => (isNativeApp() ? pages.openTown() : (await worldMap())()),
    },
    start() {
      if (isNativeApp()) {
        window.VemoCityMap = { open: pages.openTown, close: async () => (await townMap()).close() }
      }
      if (isIos()) writeText('home-world-map-copy', '走进我们的小城')
    },
  } satisfies FeatureScreens
}
