import { startOnboarding } from './agent/screens/role/onboarding'
import { startRoleRefresh } from './agent/screens/role/role-refresh'
import { createRuntime } from './app/create-runtime'
import { createMorvikAgent } from './app/morvik-agent'
import { closeLongPressMenu } from './chat/screens/actions/press-menu'
import { closeDrawer, startChatPage } from './chat/screens/chat-page'
import { refreshIMsgBlackContactCard } from './chat/screens/contact-card'
import {
  continueChat,
  conversationDeleted,
  newChat,
  openConversation,
  reloadOpenConversation,
} from './chat/screens/conversation'
import { restoreLastChat } from './chat/screens/last-chat'
import { refreshRoleHeader } from './chat/screens/role-header'
import { scrollChatToEnd } from './chat/screens/scroll'
import { startViewers } from './chat/screens/viewers/open-viewers'
import { showThemeColor, startThemes } from './looks/screens/themes'
import { createPagePhone } from './platform/page/page-phone'
import { startEmotionChanges } from './relations/screens/feelings/show-changes'
import { startAndroidBack } from './shell/screens/android-back'
import { startAndroidRecovery } from './shell/screens/android-recovery'
import { showOpenElsewhere, startBootFinish, startBootStatus } from './shell/screens/boot-finish'
import { refreshConversationList } from './shell/screens/home/chat-list'
import { refreshHomeParts, refreshUnreadBadges, refreshVemoHome, startHome } from './shell/screens/home/home'
import { refreshSettingsHub } from './shell/screens/home/hub'
import { installEdgeSwipeBack } from './shell/screens/navigation/edge-swipe'
import { createNavigation } from './shell/screens/navigation/navigation'
import { dialogs } from './ui/dialog'
import { lateScreen } from './ui/late-screen'
import { startOverlays } from './ui/overlays'
import { fillPages } from './ui/pages'
import { setPhone } from './ui/phone'
import { startWebView } from './ui/web-view/start'

const phone = createPagePhone({ onWaiting: showOpenElsewhere, dialogs })
setPhone(phone)
const rt = createRuntime(phone)
window.MorvikAgent = createMorvikAgent(rt)

startBootStatus()
startWebView()

startOverlays()
const navigation = createNavigation({
  refreshHomeParts,
  beforeChat: showThemeColor,
  chatShown() {
    refreshIMsgBlackContactCard()
    scrollChatToEnd()
  },
  beforeHome() {
    closeDrawer()
    closeLongPressMenu()
    showThemeColor()
  },
})
const roleConfig = lateScreen(() => import('./agent/screens/role/role-config').then((m) => m.createRoleConfig()))
const feelings = lateScreen(() => import('./relations/screens/feelings/feelings').then((m) => m.createFeelingsPanels()))
const starMap = lateScreen(() => import('./relations/screens/star-map/star-map').then((m) => m.createStarMap()))
const gomoku = lateScreen(() => import('./relations/screens/gomoku/gomoku').then((m) => m.createGomokuPage()))
const imprint = lateScreen(() => import('./relations/screens/imprint/imprint').then((m) => m.createImprintPage()))
const memoryList = lateScreen(() => import('./relations/screens/memory/memory-list').then((m) => m.createMemoryList()))
const people = lateScreen(() => import('./relations/screens/people/people').then((m) => m.createPeopleEditors()))
const toolConfig = lateScreen(() => import('./agent/screens/tools/tool-config').then((m) => m.createToolConfig()))
const chatInfo = lateScreen(() => import('./chat/screens/info/chat-info').then((m) => m.createChatInfo()))
const messageSearch = lateScreen(() => import('./chat/screens/search/search').then((m) => m.createMessageSearch()))
const pinnedNotes = lateScreen(() => import('./chat/screens/pinned/pinned-notes').then((m) => m.createPinnedNotes()))
fillPages({
  goHome: navigation.goHome,
  goChat: navigation.goChat,
  refreshRoleHeader,
  refreshVemoHome,
  refreshConversationList,
  refreshUnreadBadges,
  refreshSettingsHub,
  openConversation,
  reloadOpenConversation,
  newChat,
  continueChat,
  conversationDeleted,
  openChatInfo: async () => (await chatInfo())(),
  openMessageSearch: async () => (await messageSearch())(),
  openPinnedNotes: async () => (await pinnedNotes())(),
  openRoleConfig: async () => (await roleConfig()).open(),
  openAiAffection: async () => (await feelings()).openAiAffection(),
  openBlockedCharacters: async () => (await feelings()).openBlockedCharacters(),
  openUserAffection: async () => (await feelings()).openUserAffection(),
  openEmotionCard: async (changes) => (await feelings()).openEmotionCard(changes),
  openDesirePanel: async () => (await feelings()).openDesirePanel(),
  openStarMap: async () => (await starMap()).openStarMap(),
  openGomoku: async () => (await gomoku()).openGomoku(),
  openImprint: async () => (await imprint()).openImprint(),
  openMemoryList: async () => (await memoryList())(),
  openUserProfileEditor: async () => (await people()).openUserProfileEditor(),
  openRelationships: async () => (await people()).openRelationships(),
  openSharedMemory: async () => (await people()).openSharedMemory(),
  openRemarks: async () => (await people()).openRemarks(),
  openToolConfig: async () => (await toolConfig()).open(),
})
window.__vemoDevStarMapSample = async (cards) => (await starMap()).showSample(cards)
startRoleRefresh()
startOnboarding()
startEmotionChanges()
installEdgeSwipeBack(navigation)
startThemes()
startAndroidRecovery(navigation)
startHome()
startChatPage()
startViewers(
  lateScreen(() => import('./chat/screens/viewers/image-viewer').then((m) => m.installImageViewer())),
  lateScreen(() => import('./chat/screens/viewers/page-preview').then((m) => m.installPagePreview())),
)
startAndroidBack()
startBootFinish(restoreLastChat)
