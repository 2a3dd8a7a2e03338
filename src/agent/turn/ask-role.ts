import { orAborted } from '#src/runtime/basics/aborted'
import { localToday } from '#src/runtime/basics/date-rules'
import { heedTalk, isAgeAwaited } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { historyWindow } from '../history/history-window-rules'
import { stripCacheBreak } from '../history/wire-message-rules'
import { hostActionNote, LOCK_TOOL_NAMES, wasCarriedOut } from '../lock/host-lock-rules'
import type { FinishedReply } from '../reply/replies'
import { openTalk } from '../summary/compaction-rules'
import type { ChatMessage, ChatStreamCallbacks, ChatTurnResult, ToolContext, ToolExecution } from '../types'
import { answeredLate, doneBefore } from './unanswered-rules'

export interface Question extends ToolContext {
  /** What the role is to answer, the newest message last. */
  messages: readonly ChatMessage[]
  localDate?: string
  callbacks: ChatStreamCallbacks
  toolExecutions: ToolExecution[]
  /** What was done for an earlier answer to the same message. */
  doneAlready?: string[]
  /** Goes behind the system prompt. */
  extraPrompt?: string
  withheldTools?: string[]
  inCall?: boolean
  requiredToolName?: string
  /** The reply comes in one piece, and answers the newest messages only. */
  whole?: boolean
}

/** Else it denies what was said before, or makes it up. */
const EARLIER =
  '\n\n【更早的聊天】你们以前聊过的，你现在看不全。TA 提起以前说过、而你不知道的事，就照实说记不清了，或者问 TA；别否认，也别编。'

/** What is still in sight will be gone, too, a few messages later. How far a story has come would fill the memory. */
const FADING = '现在看得到的，再聊几句也会看不到：以后用得上的约定和人名，趁现在用 memory_save 记下。'

const haveTalkedElsewhere = (rt: Runtime, { roleId, conversationId }: Question): boolean =>
  rt.records
    .db()
    .conversations.filter(({ id, characterId }) => characterId === roleId && id !== conversationId)
    .some(({ id }) => rt.conversations.conversationMessages(id).some(({ role, event }) => role === 'user' && !event))

/** Asks the role of a chat for its next reply. Stores nothing. Who stops it once all is said gets it untranslated. */
export const askRole = async (rt: Runtime, question: Question): Promise<FinishedReply> => {
  const { roleId, conversationId, messages, replacedIds, callbacks, whole = false } = question
  const { signal } = callbacks
  await heedTalk(rt, [roleId], messages, { signal, inCall: question.inCall })

  const window = historyWindow(messages, rt.phone.platform)
  const ofChild = isAgeAwaited(rt) || rt.nursery.isSpokenOf(window)
  const context: ToolContext = { roleId, conversationId, ownChat: true, ofChild, replacedIds, toAnswer: messages }
  const offered = await orAborted(signal, rt.toolList.toolNamesForTurn(window, context))
  const hostAction = await rt.hostLock.runExplicitLockRequest(window, context)
  const { role, cityCard } = messages[messages.length - 1] ?? {}
  if (role === 'user' && cityCard && roleId !== rt.roles.activeRoleId()) {
    throw new Error('角色已切换，地点卡片已保存在原聊天，请切回后继续')
  }
  const provider = { ...rt.roles.requireRole(roleId).provider }
  const done = doneBefore(window, question.doneAlready)
  const readsAll = rt.phone.platform === 'android' && !whole
  const isCut = !readsAll && window.length < messages.length
  const fading = isCut && offered.includes('memory_save') && rt.memories.roomOf(roleId) ? FADING : ''
  const earlier = isCut || haveTalkedElsewhere(rt, question) ? EARLIER + fading : ''
  const late = replacedIds?.size ? '' : answeredLate(messages.at(-1), rt.phone.clock.now())
  const today = question.localDate || localToday(rt.phone.clock.now())

  const promptWith = (toolNames: string[], memoryTokens: number): string =>
    rt.prompts.buildChatPrompt(roleId, today, {
      toolNames,
      desireTag: !whole,
      ownChat: true,
      ofChild,
      memoryTokens,
      replacedIds,
    }) + stripCacheBreak((question.extraPrompt ?? '') + earlier + late + done + hostActionNote(hostAction))
  const compact = async (known: ProviderConfig, promptTokens: number) => {
    const request = { conversationId, history: messages, provider: known, signal, promptTokens }
    const { history, prompt } = await rt.summaries.compactAndroidHistory(request)
    return { history, prompt: history.length < messages.length && !earlier ? prompt + EARLIER : prompt }
  }

  const reply = await rt.turns.askWithRoom({
    context,
    provider,
    messages: window,
    offered: offered.filter((name) => !question.withheldTools?.includes(name)),
    promptWith,
    ...(readsAll && { compact, talk: openTalk(messages, rt.conversations.findConversation(conversationId)) }),
    toolExecutions: question.toolExecutions,
    ask: (...asked) => (whole ? rt.models.askModel(...asked) : rt.models.streamWithDesireTag(...asked)),
    options: {
      ...callbacks,
      disabledToolNames: hostAction ? LOCK_TOOL_NAMES : [],
      requiredToolName: question.requiredToolName,
      enforceExplicitTool: !hostAction,
      actedBefore: wasCarriedOut(hostAction) || !!done,
    },
  })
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
