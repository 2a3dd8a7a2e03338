import { agent } from '../../ui/agent'
import { attempt } from '../../ui/attempt'
import type { FeatureScreens } from '../../ui/feature-screens'
import { lateScreen } from '../../ui/late-screen'
import { pages } from '../../ui/pages'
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
  const moments = lateScreen(() => import('./moments/moments-page').then((m) => m.createMomentsPage()))
  return {
    pages: {
      openGroupMemory,
      openSocialProfile: async () => (await friends()).openProfile(),
      openMomentsPage: async (roleId?: string) => (await moments()).openMomentsPage(roleId),
    },
    cells: {
      'home-moments-entry': () => pages.openMomentsPage(),
      'home-detail-moments': () => pages.openMomentsPage(agent().getSettings().activeProfileId),
      ...(isAndroid() && { 'home-android-social': openFriends, 'home-android-social-touch': openFriends }),
    },
    start() {
      startBlockReactionToast()
      window.addEventListener('morvik-moments-changed', () => pages.refreshUnreadBadges())
      if (!isAndroid()) return
      window.addEventListener('vemo-open-group-memory', (event) =>
        attempt(() => openGroupMemory((event as CustomEvent<PanelSelection>).detail), '暂时打不开'),
      )
    },
  } satisfies FeatureScreens
}
