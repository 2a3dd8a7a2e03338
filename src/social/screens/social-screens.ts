import { attempt } from '../../ui/attempt'
import type { FeatureScreens } from '../../ui/feature-screens'
import { lateScreen } from '../../ui/late-screen'
import { isAndroid } from '../../ui/web-view/platform'
import { startBlockReactionToast } from './block-reaction-toast'
import type { PanelSelection } from './group-memory/panel-content'

export const createSocialScreens = () => {
  const groupMemory = lateScreen(() =>
    import('./group-memory/group-memory-panel').then((m) => m.createGroupMemoryPanel()),
  )
  const openGroupMemory = async (selection?: PanelSelection) => (await groupMemory()).open(selection)
  const friends = lateScreen(() => import('./friends/friends-screen').then((m) => m.createSocialScreen()))
  const openFriends = async () => (await friends()).open()
  return {
    pages: {
      openSocialProfile: async () => (await friends()).openProfile(),
    },
    cells: {
      ...(isAndroid() && { 'home-android-social': openFriends, 'home-android-social-touch': openFriends }),
      ...(isAndroid() && { 'home-group-memory': () => openGroupMemory() }),
    },
    start() {
      startBlockReactionToast()
      if (!isAndroid()) return
      window.addEventListener('vemo-open-group-memory', (event) =>
        attempt(() => openGroupMemory((event as CustomEvent<PanelSelection>).detail), '暂时打不开'),
      )
    },
  } satisfies FeatureScreens
}
