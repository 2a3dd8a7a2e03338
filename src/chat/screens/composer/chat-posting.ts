import { explainFailure } from '#src/agent/model/model-advice-rules'
import { isUnanswered } from '#src/agent/turn/unanswered-rules'
import type { ChatTurnResult } from '#src/agent/types'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { callLocalApi } from '#src/ui/local-api'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { type Pages, pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { voiceIsBusy } from '#src/ui/talk-state'
import { toLocalDate } from '#src/ui/text/dates'
import { isNativeApp } from '#src/ui/web-view/platform'
import { shownReplyText } from '../../text/reply-text-rules'
import type { ChatPosting } from '../../types'
import { replyIn, replyInFlight } from '../chat-state'
import { showNewest } from '../messages/message-list'
import { beginReply, endReply, enterConversation, showStored } from '../reply-run'
import { stickToBottom } from '../scroll'

declare global {
  interface Window {
    /** In the phone apps. */
    VemoListenChat?: { send: Pages['sayInChat'] }
    VemoLibraryChat?: { send: Pages['sendLibraryPicture'] }
  }
}

const refuse = (waiting: string): never => {
  throw new Error(`等 TA 回完这句话或结束通话，再${waiting}。`)
}

/** What is said while no chat is open goes into the newest one; null when there is none. */
const newestChat = async (waiting: string): Promise<string | null> => {
  const [newest] = await callLocalApi('/conversations')
  if (newest && replyIn(newest.id)) refuse(waiting)
  return newest?.id ?? null
}

/** It was said before, and the reply failed: then only that is asked for again, and nobody says the same thing twice. */
const isWaitingThere = async (
  conversationId: string,
  { message = '', journal, music, libraryImageId, cityCard }: ChatPosting,
): Promise<boolean> => {
  if (music || libraryImageId) return false
  const { messages } = await callLocalApi(`/conversations/${conversationId}`)
  const last = messages.at(-1)
  return (
    isUnanswered(last) &&
    last?.content === message.trim() &&
    last.journal?.entryId === journal?.entryId &&
    last.cityCard?.invitationId === cityCard?.invitationId
  )
}

export const sayInChat = async ({
  signal,
  onDelta,
  onSaved,
  waiting = '一起听',
  ...posted
}: ChatPosting): Promise<ChatTurnResult> => {
  if (replyInFlight() || voiceIsBusy()) refuse(waiting)
  const roleId = agent().getSettings().activeProfileId
  const isWanted = () => !signal?.aborted && agent().getSettings().activeProfileId === roleId
  const reply = beginReply(null)
  const { stopping } = reply
  signal?.addEventListener('abort', () => stopping.abort(signal.reason))
  try {
    reply.conversationId ??= await newestChat(waiting)
    const conversationId = reply.conversationId ?? undefined
    const isAgain = conversationId !== undefined && (await isWaitingThere(conversationId, posted))
    if (!isWanted()) throw new Error('角色已切换，请重新发送')
    const onConversation = (id: string) => {
      if (!isWanted()) return
      enterConversation(reply, id)
      onSaved?.()
    }
    const localDate = toLocalDate()
    const shown = (text: string, partial = false) => shownReplyText(text, phone().platform, { partial })
    const callbacks = {
      signal: stopping.signal,
      onDelta: (piece: string, text: string) => onDelta?.(piece, shown(text, true)),
      onConversation,
    }
    const result = await (isAgain
      ? agent().continueReply({ conversationId, localDate }, callbacks)
      : agent().chatStream({ ...posted, conversationId, localDate }, callbacks))
    return { ...result, reply: shown(result.reply) }
  } catch (error) {
    throw new Error(explainFailure(error as Error), { cause: error })
  } finally {
    endReply(reply)
    showStored(reply)
  }
}

export const sendLibraryPicture = async (libraryImageId: string, done?: () => void): Promise<ChatTurnResult> => {
  const onSaved = () => {
    hideOverlay('ov-chat-more')
    pages.goChat()
    showNewest()
    stickToBottom()
    pages.reloadOpenConversation()
    done?.()
  }
  try {
    return await sayInChat({ libraryImageId, message: '', waiting: '发给 TA', onSaved })
  } catch (error) {
    showToast(messageOf(error) || '图片发送未完成')
    throw error
  }
}

export const startChatPosting = (): void => {
  if (!isNativeApp()) return
  window.VemoListenChat = { send: sayInChat }
  window.VemoLibraryChat = { send: sendLibraryPicture }
}
