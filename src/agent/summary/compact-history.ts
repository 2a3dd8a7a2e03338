import { DAY_MS } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { estimateContextTokens } from '../history/token-rules'
import type { ChatMessage, Conversation, SummaryChoice, SummaryChoiceRequest } from '../types'
import {
  type CompactionPlan,
  isSummarySnoozed,
  markedHistory,
  newestWithin,
  planCompaction,
  summaryBlock,
} from './compaction-rules'
import { ABOUT_MATERIAL } from './summarize'
import { summaryErrorText } from './summary-error-rules'
import { saveInPassing, sumUp, watchMessages } from './summary-task'

export interface HistoryRequest {
  conversationId: string
  /** The messages that the reply answers, oldest first; an edited one may stand at the end with its new text. */
  history: readonly ChatMessage[]
  provider: ProviderConfig
  signal?: AbortSignal
  /** What the system prompt and the tools cost already. */
  promptTokens: number
}

export interface CompactHistory {
  history: ChatMessage[]
  /** For the end of the system prompt. */
  prompt: string
}

const SYSTEM = `你在压缩一段聊天记录。${ABOUT_MATERIAL}
只输出一份连续的摘要，不超过900字。保留身份、关系、重要的事实、用户的偏好、约定、未完成的事和情绪的变化；否定和不确定的说法照原样保留，不编造。
把旧摘要并进来，重复的细节只留一次。`

const LEFT_OUT = '对话太长，较早的消息没有发给 TA。用聊天信息里的「带摘要新建」，TA 就能记着它们。'

const askSummaryChoice = (
  rt: Runtime,
  { conversationId, signal }: HistoryRequest,
  { isAgreedTo }: CompactionPlan,
): Promise<SummaryChoice> =>
  new Promise((choose) => {
    const question: SummaryChoiceRequest = { conversationId, signal, isAgreedTo, choose, handled: false }
    rt.phone.events.emit('vemo-android-summary-choice', question)
    if (!question.handled) choose('defer')
  })

/** Answers the conversation, as long as the turn still has its purpose and its messages. */
const watch = (rt: Runtime, { conversationId, history, signal }: HistoryRequest): (() => Conversation) => {
  const isUnchanged = watchMessages(history)
  return () => {
    if (signal?.aborted) throw new Error('已取消')
    const conversation = rt.conversations.findConversation(conversationId)
    const messages = rt.conversations.conversationMessages(conversationId).slice(0, history.length)
    if (!conversation || !isUnchanged(messages)) {
      throw new Error('对话已经改变，请回到原对话重试')
    }
    return conversation
  }
}

/**
 * What a turn on Android sends of its conversation: every message that no summary covers. When they grow too many for
 * the model, the older ones are summed up first, if the user agrees. A summary that fails only leaves a notice. What
 * the model then has no room for is left out, and a notice says so.
 */
export const compactAndroidHistory = async (rt: Runtime, request: HistoryRequest): Promise<CompactHistory> => {
  const { conversationId, history, provider, signal, promptTokens } = request
  const marked = markedHistory(history)
  const current = watch(rt, request)
  const showNotice = () => rt.phone.events.emit('vemo-android-context', { conversationId })

  const snooze = (conversation: Conversation) => {
    const place = { count: history.length, fingerprint: marked.fingerprintOf(history.length) }
    conversation.androidSummarySnooze = { ...place, until: rt.phone.clock.now() + DAY_MS }
  }

  const organize = async ({ summary, covered, compress, recent, isAgreedTo }: CompactionPlan) => {
    const carry = current().androidContextCarry ?? ''
    const source = { sessionKey: `android-summary:${conversationId}`, provider, signal, current }
    const material = (text: string, chunk: string) => `旧摘要：${text}\n更早会话：${carry}\n待压缩记录：\n${chunk}`
    const text = await sumUp(rt, source, SYSTEM, compress, summary, material)
    const conversation = current()
    const count = covered + compress.length
    const mark = { count, fingerprint: marked.fingerprintOf(count), updatedAt: rt.phone.clock.now() }
    conversation.androidContextSummary = { ...mark, text }
    if (!isAgreedTo) conversation.androidSummaryBaseline = mark
    conversation.androidContextNotice = ''
    delete conversation.androidSummarySnooze
    delete conversation.androidSummaryDraft
    saveInPassing(rt)
    return { history: recent, prompt: summaryBlock(conversation, text) }
  }

  const giveUp = (error: unknown) => {
    const conversation = current()
    const isCut = conversation.androidContextNotice?.endsWith(LEFT_OUT)
    conversation.androidContextNotice = summaryErrorText(error) + (isCut ? LEFT_OUT : '')
    snooze(conversation)
    showNotice()
    saveInPassing(rt)
  }

  const decline = (choice: SummaryChoice) => {
    const conversation = current()
    if (choice === 'snooze') snooze(conversation)
    else if (choice === 'skip') {
      conversation.androidSummaryDeclined = true
      conversation.androidContextNotice = ''
    } else return
    saveInPassing(rt)
  }

  const conversation = current()
  const { androidSummaryMode: mode, androidSummarySensitivity: sensitivity } = rt.records.settings()
  const plan = planCompaction(marked, conversation, { provider, promptTokens, sensitivity })
  const prompt = summaryBlock(conversation, plan.summary)

  const asItIs = (): CompactHistory => {
    const open = history.slice(plan.covered)
    const sent = newestWithin(open, provider, promptTokens + estimateContextTokens(prompt))
    const isCut = sent.length < open.length
    const told = current()
    const isTold = !!told.androidContextNotice?.endsWith(LEFT_OUT)
    // Said when it begins, not with every message; and not anew while a chat is just as long as the model reads.
    if (isCut ? !isTold : isTold && !plan.compress.length) {
      told.androidContextNotice = isCut ? LEFT_OUT : ''
      showNotice()
      saveInPassing(rt)
    }
    return { history: sent, prompt }
  }

  if (!plan.compress.length) {
    const { androidContextNotice: notice } = conversation
    if (notice && !notice.endsWith(LEFT_OUT)) showNotice()
    return asItIs()
  }
  if (mode === 'off' || conversation.androidSummaryDeclined) return asItIs()
  if (isSummarySnoozed(marked, conversation.androidSummarySnooze, rt.phone.clock.now())) return asItIs()

  const choice = mode === 'silent' ? 'organize' : await askSummaryChoice(rt, request, plan)
  if (choice !== 'organize') {
    decline(choice)
    return asItIs()
  }
  try {
    return await organize(plan)
  } catch (error) {
    const sent = asItIs()
    giveUp(error)
    return sent
  }
}
