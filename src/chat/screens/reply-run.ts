import { explainFailure } from '#src/agent/model/model-advice-rules'
import type { ChatStreamCallbacks, ChatTurnResult, UnsavedError } from '#src/agent/types'
import { agent, findRole } from '#src/ui/agent'
import { homeIsShown } from '#src/ui/home-shown'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { markConversationRead } from '#src/ui/stored/read-marks'
import type { ReplyReader } from '#src/voice/types'
import {
  chatPlace,
  chatState,
  createMilestone,
  isShown,
  mayBeginAnew,
  mayBeLost,
  type RunningReply,
  shownReplies,
  stopReply,
} from './chat-state'
import { reloadOpenConversation } from './conversation'
import { startLiveReply } from './live-reply'
import { emptyList } from './messages/message-list'
import { tellReply } from './messages/told-reply'
import { forgetFailure, refreshMissingReply, rememberFailure } from './missing-reply'
import { refreshReplyControls } from './reply-controls'

export const beginReply = (bubble: HTMLElement | null, givesWay = false): RunningReply => {
  const reply: RunningReply = {
    ...chatPlace(),
    roleId: agent().getSettings().activeProfileId,
    bubble,
    beganAt: Date.now(),
    givesWay,
    stored: createMilestone(),
    ended: createMilestone(),
    stopping: new AbortController(),
  }
  forgetFailure(reply.conversationId ?? '')
  chatState.replies.add(reply)
  refreshReplyControls()
  return reply
}

export const endReply = (reply: RunningReply): void => {
  chatState.replies.delete(reply)
  reply.stored.reach()
  reply.ended.reach()
  refreshReplyControls()
  void pages.refreshConversationList()
}

/** The reply has its conversation; a chat that was new becomes that one. */
export const enterConversation = (reply: RunningReply, conversationId: string): void => {
  const wasShown = isShown(reply)
  reply.conversationId = conversationId
  if (wasShown) chatState.openConversationId = conversationId
  reply.stored.reach()
}

/** Shows what the reply has left behind, unless the page has gone on to something else. */
export const showStored = (reply: RunningReply): void => {
  if (!isShown(reply)) return
  // Of a first message that was refused nothing remains.
  if (!reply.conversationId) {
    emptyList()
    return
  }
  reloadOpenConversation()
  if (!document.hidden && !homeIsShown()) markConversationRead(reply.conversationId)
}

/** Who has failed to reply, where the page does not show it. */
const speakerOf = (reply: RunningReply): string => {
  const name = findRole(reply.roleId)?.character.name.trim()
  return name && (!isShown(reply) || homeIsShown()) ? `${name}：` : ''
}

/** Below the chat if a reply is missing there, else in passing. */
const tellFailure = (reply: RunningReply, error: Error): void => {
  const { conversationId, roleId } = reply
  // A role that was deleted meanwhile owes nobody an answer.
  if (!findRole(roleId)) return
  if (conversationId) rememberFailure(conversationId, roleId, error)
  if (isShown(reply) && refreshMissingReply() && !homeIsShown()) return
  showToast(speakerOf(reply) + explainFailure(error))
}

/**
 * Asks the role for a reply, shows it as it comes, and then what is stored; true when it came to its end.
 * The user may stop it. Behind an earlier one it waits for that one's end, or ends it if it may begin anew.
 */
export const runReply = async (
  ask: (callbacks: ChatStreamCallbacks, conversationId: string | null) => Promise<ChatTurnResult>,
  { readAloud = false, givesWay = false } = {},
): Promise<boolean> => {
  const before = shownReplies()
  const earlier = before.at(-1)
  const live = startLiveReply()
  const reply = beginReply(live.row, givesWay)
  const { signal } = reply.stopping
  let reader = null as ReplyReader | null
  // It silences what is still read aloud.
  const startReading = () => {
    if (readAloud) reader ??= pages.readReplyAloud()
  }
  if (!earlier) startReading()
  void Promise.resolve(earlier?.ended.reached).then(() => {
    reply.awaitedSince ??= Date.now()
  })
  try {
    // The first message of a new chat makes the conversation.
    await earlier?.stored.reached
    reply.conversationId ??= earlier?.conversationId ?? null
    const callbacks: ChatStreamCallbacks = {
      signal,
      earlier: earlier?.ended.reached,
      onConversation(id, mayTellAge) {
        enterConversation(reply, id)
        for (const one of before) {
          if (!mayBeginAnew(one) && !(mayTellAge && one.givesWay)) continue
          if (!mayBeLost(one)) reply.awaitedSince = one.awaitedSince
          stopReply(one)
        }
      },
      onDelta(delta, text) {
        if (text) reply.givesWay = false
        startReading()
        reader?.push(delta)
        live.show({ text })
      },
      onThinking(_, thinking) {
        reply.thinksAloud = true
        live.show({ thinking })
      },
    }
    const answer = await ask(callbacks, reply.conversationId)
      .catch((error: UnsavedError) => {
        if (error.unsavedIn) enterConversation(reply, error.unsavedIn)
        throw error
      })
      .finally(() => endReply(reply))
    startReading()
    reader?.finish(answer.reply)
    enterConversation(reply, answer.conversationId)
    showStored(reply)
    if (isShown(reply) && !homeIsShown()) tellReply(answer.messageId)
    return true
  } catch (error) {
    // What came of a reply that fails is read to its end; a song waits for that.
    if (signal.aborted) reader?.cancel()
    else reader?.finish('')
    showStored(reply)
    if (!signal.aborted) tellFailure(reply, error as Error)
    return false
  }
}
