import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { isAndroid } from '#src/ui/web-view/platform'
import { startBlockReactionToast } from './block-reaction-toast'
import type { PanelSelection } from './group-memory/panel-content'
import { refreshGroupList, startGroupList } from './groups/group-list'

export const createSocialScreens = () => {
  const groupMemory = lateScreen(() =>
    import('./group-memory/group-memory-panel').then((m) => m.createGroupMemoryPanel()),
  )
  const openGroupMemory = async (selection?: PanelSelection) => (await groupMemory()).open(selection)
  const friends = lateScreen(() => import('./friends/friends-screen').then((m) => m.createSocialScreen()))
  const openFriends = async () => (await friends()).open()
  const moments = lateScreen(() => import('./moments/moments-page').then((m) => m.createMomentsPage()))
  const groupPage = lateScreen(() => import('./groups/group-page').then((m) => m.createGroupPage()))
  return {
    pages: {
      openGroupMemory,
      refreshGroupList,
      openGroupCreate: () =>
        attempt(async () => (await import('./groups/group-create')).openGroupCreate(), '暂时打不开'),
      openGroupChat: (groupId) => attempt(async () => (await groupPage())(groupId), '暂时打不开'),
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
      phone().events.on('morvik-moments-changed', () => pages.refreshUnreadBadges())
      startGroupList()
      afterReady(() => agent().takeUpUnheardMoments())
      if (!isAndroid()) return
      phone().events.on('vemo-open-group-memory', (selection) =>
        attempt(() => openGroupMemory(selection), '暂时打不开'),
      )
    },
  } satisfies FeatureScreens
}
