import { localToday } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import { dropLeadingReplies, endWithUser, historyWindow } from '../history/history-window-rules'
import { stripCacheBreak } from '../history/wire-message-rules'
import { hostActionNote, LOCK_TOOL_NAMES, wasCarriedOut } from '../lock/host-lock-rules'
import { throwIfAborted } from '../model/clients/model-http'
import type { FinishedReply } from '../reply/replies'
import { isTooLong } from '../summary/summary-error-rules'
import type { ChatMessage, ChatStreamCallbacks, ChatTurnResult, ModelReply, ToolContext, ToolExecution } from '../types'
import { doneBefore } from './unanswered-rules'

export interface Question extends ToolContext {
  /** What the role is to answer, the newest message last. */
  messages: readonly ChatMessage[]
  localDate?: string
  callbacks: ChatStreamCallbacks
  toolExecutions: ToolExecution[]
  /** Goes behind the system prompt. */
  extraPrompt?: string
  withheldTool?: string
  requiredToolName?: string
  /** The reply comes in one piece, and answers the newest messages only. */
  whole?: boolean
}

/** A chat that has outgrown its model goes on with its newer half, rather than not at all. */
const askWithRoom = async (
  history: ChatMessage[],
  needsLess: (error: unknown) => boolean,
  ask: (history: ChatMessage[]) => Promise<ModelReply>,
): Promise<ModelReply> => {
  try {
    return await ask(history)
  } catch (error) {
    if (!needsLess(error) || history.length < 2) throw error
    return askWithRoom(dropLeadingReplies(history.slice(Math.ceil(history.length / 2))), needsLess, ask)
  }
}

/** Asks the role of a chat for its next reply. Stores nothing. Who stops it once all is said gets it untranslated. */
export const askRole = async (rt: Runtime, question: Question): Promise<FinishedReply> => {
  const { roleId, conversationId, messages, replacedIds, callbacks, whole = false } = question
  const { signal } = callbacks
  const summarized = rt.phone.platform === 'android' && !whole
  const ask = whole ? rt.models.askModel : rt.models.streamWithDesireTag

  const window = historyWindow(messages, rt.phone.platform)
  const ofChild = rt.nursery.isSpokenOf(window)
  const context: ToolContext = { roleId, conversationId, ownChat: true, ofChild, replacedIds }
  const offered = await rt.toolList.toolNamesForTurn(window, context)
  throwIfAborted(signal)
  const hostAction = await rt.hostLock.runExplicitLockRequest(window, context)
  const { role, cityCard } = messages[messages.length - 1] ?? {}
  if (role === 'user' && cityCard && roleId !== rt.roles.activeRoleId()) {
    throw new Error('角色已切换，地点卡片已保存在原聊天，请切回后继续')
  }
  const provider = { ...rt.roles.requireRole(roleId).provider }
  const done = doneBefore(window)
  const today = question.localDate || localToday(rt.phone.clock.now())
  const promptWith = (names: string[]): string =>
    rt.prompts.buildChatPrompt(roleId, today, { toolNames: names, desireTag: !whole, ownChat: true, ofChild }) +
    stripCacheBreak((question.extraPrompt ?? '') + done + hostActionNote(hostAction))
  const { toolExecutions } = question
  const isRefusedAsTooLong = (error: unknown) => isTooLong(error) && !toolExecutions.length

  const answer = async (): Promise<ModelReply> => {
    const known = rt.contextWindows.withFound(provider)
    const { system, toolNames, tokens } = rt.prompts.briefRole({
      context,
      messages: window,
      provider: known,
      offered: offered.filter((name) => name !== question.withheldTool),
      promptWith,
    })
    const { history, prompt } = summarized
      ? await rt.summaries.compactAndroidHistory({
          conversationId,
          history: messages,
          provider: known,
          signal,
          promptTokens: tokens,
        })
      : { history: window, prompt: '' }

    const hasLearned = () => rt.contextWindows.withFound(provider).contextWindow !== known.contextWindow
    const needsLess = (error: unknown) => isRefusedAsTooLong(error) && !hasLearned()
    const askWith = (enabledToolNames: string[], briefed: string) =>
      askWithRoom(history, needsLess, (sent) =>
        ask(briefed + prompt, endWithUser(sent), conversationId, {
          ...callbacks,
          ...context,
          provider,
          systemWithoutTools: () => promptWith([]) + prompt,
          toolExecutions,
          enabledToolNames,
          disabledToolNames: hostAction ? LOCK_TOOL_NAMES : [],
          requiredToolName: question.requiredToolName,
          enforceExplicitTool: !hostAction,
          actedBefore: wasCarriedOut(hostAction) || !!done,
        }),
      )
    return askWith(toolNames, system).catch((error) => {
      // Only now anybody knows how much the model reads, and prompt, tools and chat are fitted into that.
      if (isRefusedAsTooLong(error) && hasLearned()) return answer()
      // A small model has no room for the tools, however short the chat.
      if (!needsLess(error) || !toolNames.length || rt.phone.platform === 'ios') throw error
      return askWith([], promptWith([]))
    })
  }
  const reply = await answer()
  // Nothing more is asked or locked for a chat that was deleted meanwhile.
  rt.conversations.requireConversation(conversationId)
  const finished = await rt.replies.finishReply(reply, {
    ...context,
    history: window,
    provider,
    signal,
    lockHandled: hostAction !== null,
  })
  const { desireTag, text } = reply
  if (desireTag && !ofChild && !rt.nursery.isSpokenOf([{ content: `${text}\n${desireTag.note}` }])) {
    rt.desires.applyDesireEventToRole(roleId, desireTag)
  }
  return finished
}

export const turnResult = (conversationId: string, { content, ...parts }: FinishedReply['parts']): ChatTurnResult => ({
  conversationId,
  reply: content,
  ...parts,
})
