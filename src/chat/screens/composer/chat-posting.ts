import type { ChatSendPayload, ChatStreamCallbacks, ChatTurnResult, Conversation } from '../../../agent/types'
import { agent } from '../../../ui/agent'
import { callLocalApi } from '../../../ui/local-api'
import { voiceIsBusy } from '../../../ui/talk-state'
import { toLocalDate } from '../../../ui/text/dates'
import { isNativeApp } from '../../../ui/web-view/platform'
import { replyInFlight } from '../chat-state'
import { beginReply, endReply, enterConversation, showStored } from '../reply-run'

interface Posting
  extends Pick<ChatSendPayload, 'message' | 'journal'>,
    Pick<ChatStreamCallbacks, 'signal' | 'onDelta'> {
  /** The message is stored; the reply is still to come. */
  onSaved?(): void
}

declare global {
  interface Window {
    /** In the phone apps: other screens say something in the active role's chat, and show the reply themselves. */
    VemoListenChat?: { send(posting: Posting): Promise<ChatTurnResult> }
  }
}

const send = async ({ signal, onDelta, onSaved, ...posted }: Posting): Promise<ChatTurnResult> => {
  if (replyInFlight() || voiceIsBusy()) throw new Error('等 TA 回完这句话或结束通话，再一起听。')
  const roleId = agent().getSettings().activeProfileId
  const isWanted = () => !signal?.aborted && agent().getSettings().activeProfileId === roleId
  const reply = beginReply(null)
  try {
    const conversationId = reply.conversationId ?? (await callLocalApi<Conversation[]>('/conversations'))[0]?.id
    if (!isWanted()) throw new Error('角色已切换，请重新发送')
    const onConversation = (id: string) => {
      if (!isWanted()) return
      enterConversation(reply, id)
      onSaved?.()
    }
    const payload = { ...posted, conversationId, localDate: toLocalDate() }
    return await agent().chatStream(payload, { signal, onDelta, onConversation })
  } finally {
    endReply()
    await showStored(reply)
  }
}

export const startChatPosting = (): void => {
  if (isNativeApp()) window.VemoListenChat = { send }
}
