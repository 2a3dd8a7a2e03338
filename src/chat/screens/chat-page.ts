import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady, dressBeforeShown } from '#src/ui/ready'
import { isNativeApp } from '#src/ui/web-view/platform'
import { startEditMessage } from './actions/edit-message'
import { startMessageActions } from './actions/message-actions'
import { startPressMenu } from './actions/press-menu'
import { startBlackThemeSettings } from './black-theme/black-theme'
import { startContactCard } from './black-theme/contact-card'
import { startAttachFile } from './composer/attach-file'
import { startChatPosting } from './composer/chat-posting'
import { startComposer } from './composer/composer'
import { startContinueChip } from './composer/continue-chip'
import { startEmbodiedPanel } from './composer/panels/embodied-panel'
import { startPlusPanel } from './composer/panels/plus-panel'
import { startStickers } from './composer/panels/stickers'
import { startTransferSheet } from './composer/panels/transfer-sheet'
import { startConversation } from './conversation'
import { startContextNotice } from './info/summary/context-notice'
import { startSummaryChoice } from './info/summary/summary-choice'
import { startLastChat } from './last-chat'
import { startMissingReply } from './missing-reply'
import { startScrolling } from './scroll'
import { startToolBadge } from './tool-badge'

/** Roles may write while the app is closed; the phone asks once whether they may be heard then. */
const askForNotifications = async (): Promise<void> => {
  const { display } = await agent().checkNotificationPermission()
  if (display === 'prompt') await agent().requestNotificationPermission()
}

export const startChatPage = (): void => {
  startScrolling()
  startConversation()
  startComposer()
  startChatPosting()
  startPlusPanel()
  startStickers()
  startAttachFile()
  startTransferSheet()
  startEmbodiedPanel()
  startContinueChip()
  startMissingReply()
  startSummaryChoice()
  startContextNotice()
  startMessageActions()
  startPressMenu()
  startEditMessage()
  startToolBadge()
  startContactCard()
  startBlackThemeSettings()
  startLastChat()
  if (isNativeApp())
    dressBeforeShown(
      import('./phone-apps/composer-card').then((m) => m.startComposerCard()),
      `[${phone().platform}-composer]`,
    )
  selectElement('#btn-home')!.addEventListener('click', () => pages.goHome())
  for (const way of ['#btn-menu', '.ios-imsg-name', '#imsgblack-contact-avatar'])
    selectElement(way)!.addEventListener('click', () => pages.openChatInfo())
  for (const id of ['agent-empty-connect', 'missing-reply-connect'])
    selectElement(`#${id}`)!.addEventListener('click', () => pages.openRoleConfig('model'))
  afterReady(askForNotifications)
}
