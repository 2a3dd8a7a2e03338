import type { ChatStreamCallbacks, ChatTurnResult } from '#src/agent/types'
import { homeIsShown } from '#src/ui/home-shown'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { markConversationRead } from '#src/ui/stored/read-marks'
import { chatState, isReplyShown, type RunningReply } from './chat-state'
import { reloadOpenConversation } from './conversation'
import { startLiveReply } from './live-reply'

const STARTERS = '#send, #continue-chip-btn, #interaction-chips button'

const holdControls = (held: boolean): void => {
  for (const control of document.querySelectorAll<HTMLButtonElement>(STARTERS)) control.disabled = held
}

/** While one reply is written nothing may start another. */
export const beginReply = (bubble: HTMLElement | null): RunningReply => {
  holdControls(true)
  chatState.reply = { view: chatState.view, conversationId: chatState.openConversationId, bubble }
  return chatState.reply
}

export const endReply = (): void => {
  chatState.reply = null
  holdControls(false)
  void pages.refreshConversationList()
}

/** The reply has its conversation; a chat that was new becomes that one. */
export const enterConversation = (reply: RunningReply, conversationId: string): void => {
  reply.conversationId = conversationId
  if (isReplyShown(reply)) chatState.openConversationId = conversationId
}

/** Shows what the reply has left behind, unless the page has gone on to something else. */
export const showStored = (reply: RunningReply): void => {
  if (!isReplyShown(reply)) return
  reloadOpenConversation()
  if (!document.hidden && !homeIsShown()) markConversationRead(reply.conversationId ?? '')
}

/**
 * Asks the role for a reply and shows it as it comes; true when it came. An error takes the reply's
 * place. With `toast`, the words for an error that has none, it is a toast over the stored chat instead.
 */
export const runReply = async (
  ask: (callbacks: ChatStreamCallbacks) => Promise<ChatTurnResult>,
  { toast = '', readAloud = false } = {},
): Promise<boolean> => {
  const live = startLiveReply()
  const reply = beginReply(live.row)
  const reader = readAloud ? pages.readReplyAloud() : null
  try {
    const { conversationId, reply: text } = await ask({
      onConversation: (id) => enterConversation(reply, id),
      onDelta(delta, text) {
        reader?.push(delta)
        live.show({ text })
      },
      onThinking: (_, thinking) => live.show({ thinking }),
    }).finally(endReply)
    reader?.finish(text)
    enterConversation(reply, conversationId)
    showStored(reply)
    return true
  } catch (error) {
    // What came is read to its end; a song waits for that.
    reader?.finish('')
    const message = (error as Error).message || toast || 'TA 暂时没有回复'
    if (toast) {
      live.row.remove()
      showStored(reply)
    } else {
      live.fail(message)
    }
    if (!live.row.isConnected || homeIsShown()) showToast(message)
    return false
  }
}
