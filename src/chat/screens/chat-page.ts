import { agent } from '../../ui/agent'
import { selectElement, writeClass } from '../../ui/elements'
import { pages } from '../../ui/pages'
import { afterReady } from '../../ui/ready'
import { startEditMessage } from './actions/edit-message'
import { startMessageActions } from './actions/message-actions'
import { startPressMenu } from './actions/press-menu'
import { startBlackThemeSettings } from './black-theme'
import { startAttachFile } from './composer/attach-file'
import { startComposer } from './composer/composer'
import { startContinueChip } from './composer/continue-chip'
import { startEmbodiedPanel } from './composer/embodied-panel'
import { startPlusPanel } from './composer/plus-panel'
import { startStickers } from './composer/stickers'
import { startTransferSheet } from './composer/transfer-sheet'
import { startContactCard } from './contact-card'
import { newChat, startConversation } from './conversation'
import { startContextNotice } from './info/context-notice'
import { startSummaryChoice } from './info/summary-choice'
import { startLastChat } from './last-chat'
import { startScrolling } from './scroll'
import { startToolBadge } from './tool-badge'

export const closeDrawer = (): void => writeClass(document.body, 'drawer-open', false)

/** Roles may write while the app is closed; the phone asks once whether they may be heard then. */
const askForNotifications = async (): Promise<void> => {
  const { display } = await agent().checkNotificationPermission()
  if (display === 'prompt') await agent().requestNotificationPermission()
}

export const startChatPage = (): void => {
  startScrolling()
  startConversation()
  startComposer()
  startPlusPanel()
  startStickers()
  startAttachFile()
  startTransferSheet()
  startEmbodiedPanel()
  startContinueChip()
  startSummaryChoice()
  startContextNotice()
  startMessageActions()
  startPressMenu()
  startEditMessage()
  startToolBadge()
  startContactCard()
  startBlackThemeSettings()
  startLastChat()
  selectElement('#btn-home')!.addEventListener('click', () => pages.goHome())
  selectElement('#btn-menu')!.addEventListener('click', () => pages.openChatInfo())
  selectElement('#agent-empty-connect')!.addEventListener('click', () => pages.openRoleConfig())
  selectElement('#scrim')!.addEventListener('click', closeDrawer)
  selectElement('#new-chat')!.addEventListener('click', () => {
    closeDrawer()
    newChat()
  })
  selectElement('#btn-memory')!.addEventListener('click', () => {
    closeDrawer()
    void pages.openMemoryList()
  })
  selectElement('#btn-imprint')!.addEventListener('click', () => {
    closeDrawer()
    void pages.openImprint()
  })
  selectElement('#btn-chat-search')!.addEventListener('click', () => {
    closeDrawer()
    void pages.openMessageSearch()
  })
  afterReady(askForNotifications)
}
