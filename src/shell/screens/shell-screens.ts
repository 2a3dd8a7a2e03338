import type { FeatureScreens } from '#src/ui/feature-screens'
import { homeIsShown } from '#src/ui/home-shown'
import { lateScreen } from '#src/ui/late-screen'
import { afterReady } from '#src/ui/ready'
import { isAndroid } from '#src/ui/web-view/platform'
import { startAndroidRecovery } from './android-recovery'
import { openFullSettings, refreshHomeParts, refreshUnreadBadges, refreshVemoHome, startHome } from './home/home'
import { homeChats, openHomeChat, openRecentChats, refreshConversationList } from './home/lists/chat-list'
import { refreshSettingsHub } from './home/settings-hub'
import { activeHomePage, openRosterPage, switchHomeTab } from './home/tabs'
import { refreshDiaryCard, refreshMoodCard } from './home/today/cards'
import { startBack } from './navigation/back'
import { installEdgeSwipeBack } from './navigation/edge-swipe'
import { createNavigation } from './navigation/navigation'
import { askAdultOnce } from './settings/adult-confirmation'
import { fillSettingsSwitches } from './settings/settings-switches'

export const createShellScreens = () => {
  const navigation = createNavigation(refreshHomeParts)
  const help = lateScreen(() => import('./help/help').then((m) => m.createHelp()))
  const openGuide = async () => (await help()).openGuide()
  return {
    pages: {
      goHome: navigation.goHome,
      goChat: navigation.goChat,
      goToEar() {
        if (!homeIsShown()) navigation.resetToHome()
        switchHomeTab('home-ear')
      },
      switchHomeTab,
      activeHomePage,
      openFullSettings,
      homeChats,
      openHomeChat,
      openRecentChats,
      goToRoster() {
        if (!homeIsShown()) navigation.resetToHome()
        openRosterPage()
      },
      refreshVemoHome,
      refreshConversationList,
      refreshUnreadBadges,
      refreshSettingsHub,
      refreshMoodCard,
      refreshDiaryCard,
      askAdultOnce,
    },
    cells: {
      'home-roster-entry': openRosterPage,
      'home-about-vemo': async () => (await help()).openAbout(),
      ...(isAndroid() && { 'home-guide': openGuide, 'home-guide-settings': openGuide }),
    },
    start() {
      installEdgeSwipeBack(navigation)
      startAndroidRecovery(navigation)
      startHome()
      afterReady(fillSettingsSwitches)
      startBack()
    },
  } satisfies FeatureScreens
}
