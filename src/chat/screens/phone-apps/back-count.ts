import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { isIos } from '#src/ui/web-view/platform'
import { unreadBackLabel } from '../../history/chat-look-rules'
import { chatState } from '../chat-state'

/** On the iPhone the way back tells what waits in the home's other chats. The counts go by the chats' ids. */
export const showBackCount = (unread: Record<string, number>): void => {
  if (!isIos()) return
  const elsewhere = Object.entries(unread).filter(([id]) => id !== chatState.openConversationId)
  const label = unreadBackLabel(elsewhere.reduce((sum, [, count]) => sum + count, 0))
  writeText('ios-back-count', label)
  writeAttribute(selectElement('#btn-home')!, 'aria-label', label ? `返回，${label} 条未读` : '返回首页')
}
