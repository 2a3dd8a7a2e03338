import { attempt } from '../../ui/attempt'
import type { FeatureScreens } from '../../ui/feature-screens'
import { lateScreen } from '../../ui/late-screen'
import { isAndroid } from '../../ui/web-view/platform'
import type { PanelSelection } from './group-memory/panel-content'

export const createSocialScreens = () => {
  const groupMemory = lateScreen(() =>
    import('./group-memory/group-memory-panel').then((m) => m.createGroupMemoryPanel()),
  )
  const openGroupMemory = async (selection?: PanelSelection) => (await groupMemory()).open(selection)
  return {
    cells: {
      ...(isAndroid() && { 'home-group-memory': () => openGroupMemory() }),
    },
    start() {
      if (!isAndroid()) return
      window.addEventListener('vemo-open-group-memory', (event) =>
        attempt(() => openGroupMemory((event as CustomEvent<PanelSelection>).detail), '暂时打不开'),
      )
    },
  } satisfies FeatureScreens
}
