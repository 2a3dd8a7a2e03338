import type { ChatStreamCallbacks, ChatTurnResult } from '../../agent/types'
import { pages } from '../../ui/pages'
import { markConversationRead } from '../../ui/read-marks'
import { showToast } from '../../ui/toast'
import { chatState, isChatShown, isReplyShown, type RunningReply } from './chat-state'
import { reloadOpenConversation } from './conversation'
import { startLiveReply } from './live-reply'

/** While one reply is written nothing may start another. */
const holdControls = (held: boolean): void => {
  for (const control of document.querySelectorAll<HTMLButtonElement>('#send, #interaction-chips button')) {
    control.disabled = held
  }
}

/**
 * Asks the role for a reply and shows it as it comes. When the page has gone on to something else
 * meanwhile, the end of the reply leaves it alone. `failed` answers whether it has told the error.
 */
export const runReply = async (
  ask: (callbacks: ChatStreamCallbacks) => Promise<ChatTurnResult>,
  { failed = () => false }: { failed?(message: string): boolean | Promise<boolean> } = {},
): Promise<void> => {
  const live = startLiveReply()
  const reply: RunningReply = { view: chatState.view, conversationId: chatState.openConversationId, bubble: live.row }
  let text = ''
  let thinking = ''
  const enter = (conversationId: string) => {
    reply.conversationId = conversationId
    if (isReplyShown(reply)) chatState.openConversationId = conversationId
  }
  chatState.reply = reply
  holdControls(true)
  try {
    const result = await ask({
      onConversation: enter,
      onDelta: (_, full) => {
        text = full
        live.show(text, thinking)
      },
      onThinking: (_, full) => {
        thinking = full
        live.show(text, thinking)
      },
    })
    enter(result.conversationId)
    chatState.reply = null
    void pages.refreshConversationList()
    if (!isReplyShown(reply)) return
    await reloadOpenConversation()
    if (!document.hidden && isChatShown()) markConversationRead(result.conversationId)
  } catch (error) {
    chatState.reply = null
    const message = (error as Error).message || 'TA 暂时没有回复'
    if (await failed(message)) return
    if (live.row.isConnected) live.fail(message)
    else showToast(message)
  } finally {
    chatState.reply = null
    holdControls(false)
  }
}
