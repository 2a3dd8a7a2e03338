import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { closeLongPressMenu } from './actions/press-menu'
import { refreshIMsgBlackContactCard } from './black-theme/contact-card'
import { startChatPage } from './chat-page'
import { chatIsBusy, chatState, replyInFlight } from './chat-state'
import { sayInChat, sendLibraryPicture } from './composer/chat-posting'
import { closePanel } from './composer/panels/panels'
import { chatForVoiceNote } from './composer/send-message'
import {
  continueChat,
  conversationDeleted,
  followConversation,
  newChat,
  openConversation,
  reloadOpenConversation,
  showArrivals,
} from './conversation'
import { restoreLastChat } from './last-chat'
import { showBackCount } from './phone-apps/back-count'
import { refreshRoleHeader } from './role-header'
import { glideChatToEnd, scrollChatToEnd } from './scroll'
import { startViewers } from './viewers/open-viewers'

export const createChatScreens = () => {
  const chatInfo = lateScreen(() => import('./info/chat-info').then((m) => m.createChatInfo()))
  const messageSearch = lateScreen(() => import('./search/search').then((m) => m.createSearchPage()))
  const pinnedNotes = lateScreen(() => import('./pinned/pinned-notes').then((m) => m.createPinnedNotesPage()))
  return {
    pages: {
      openConversation,
      reloadOpenConversation,
      newChat,
      continueChat,
      openConversationId: () => chatState.openConversationId,
      followConversation,
      conversationDeleted,
      showArrivals,
      sayInChat,
      sendLibraryPicture,
      chatIsBusy,
      replyInFlight,
      rolesAreWriting: () => chatState.replies.size > 0,
      chatForVoiceNote,
      restoreLastChat,
      refreshRoleHeader,
      showBackCount,
      glideChatToEnd,
      chatShown() {
        refreshIMsgBlackContactCard()
        scrollChatToEnd()
      },
      chatLeft() {
        closePanel()
        closeLongPressMenu()
        pages.stopDictation()
        pages.stopReadingAloud()
      },
      openChatInfo: async () => (await chatInfo())(),
      openMessageSearch: async () => (await messageSearch())(),
      openPinnedNotes: async () => (await pinnedNotes())(),
    },
    cells: { 'home-pinned-notes': () => pages.openPinnedNotes() },
    start() {
      startChatPage()
      startViewers()
    },
  } satisfies FeatureScreens
}
