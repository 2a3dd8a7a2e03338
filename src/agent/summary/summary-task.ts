import { orAborted } from '#src/runtime/basics/aborted'
import { clamp } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { ANSWER_LIMIT_MS } from '../model/clients/model-http'
import { contextWindowFor } from '../model/context-window-rules'
import type { ChatMessage, Conversation, SummaryPiece } from '../types'
import { messagesFingerprint } from './compaction-rules'
import { type SummaryTask, summarizeChunked } from './summarize'
import { transcriptChunks } from './transcript-rules'

/** The chat does not wait for it; the next save carries what this one could not. */
export const saveInPassing = (rt: Runtime): void => {
  rt.records.persistDb().catch((error) => console.warn('[android-summary]', error))
}

/** Remembers the messages' texts, and tells later whether a list still holds the same. */
export const watchMessages = (messages: readonly ChatMessage[]): ((now: readonly ChatMessage[]) => boolean) => {
  const texts = messages.map(({ content }) => content)
  const isSame = (message: ChatMessage, at: number) =>
    // An edited message is answered as a copy, before the stored one gets its new text.
    message === messages[at] ? message.content === texts[at] : message.id === messages[at]?.id
  return (now) => now.length === messages.length && now.every(isSame)
}

/** The pieces that an earlier attempt with the same model service has finished. */
const summaryDraftProgress = (conversation: Conversation, provider: ProviderConfig): SummaryPiece[] => {
  const key = messagesFingerprint([{ content: JSON.stringify(provider) }])
  if (conversation.androidSummaryDraft?.provider !== key) {
    conversation.androidSummaryDraft = { provider: key, completed: [] }
  }
  return conversation.androidSummaryDraft.completed
}

export interface SummarySource {
  sessionKey: string
  provider: ProviderConfig
  signal?: AbortSignal
  /** The conversation as it is now. Fails when the request was cancelled, or the chat has changed. */
  current(): Conversation
}

const createTask = (rt: Runtime, { sessionKey, provider, signal, current }: SummarySource): SummaryTask => {
  const { characterId: roleId } = current()
  return {
    ask(system, material) {
      const hours = -new Date(rt.phone.clock.now()).getTimezoneOffset() / 60
      const shift = `${hours < 0 ? '减去' : '加上'} ${Math.abs(hours)} 小时`
      const zone = `\n方括号里是 UTC 时间，${shift}才是用户当地的，日期也可能差一天；写日期和早晚时按当地的。“明天”“周六”这类说法写成具体的日期。`
      const options = { roleId, provider, tools: false as const, browserTransport: true, signal }
      return rt.models.askModel(system + zone, [{ role: 'user', content: material }], sessionKey, {
        ...options,
        timeLimitMs: ANSWER_LIMIT_MS,
      })
    },
    wait: (ms) => orAborted(signal, new Promise<void>((resolve) => rt.phone.clock.after(ms, () => resolve()))),
    check: current,
    completed: summaryDraftProgress(current(), provider),
    pieceDone: () => saveInPassing(rt),
  }
}

/** What one request sums up. The reply waits for them all, and small ones would be dozens. */
const tokensAtOnce = (provider: ProviderConfig): number => clamp(contextWindowFor(provider) / 4, 2200, 16_000)

/** Folds the messages into the summary so far, one part after the other. */
export const sumUp = async (
  rt: Runtime,
  source: SummarySource,
  system: string,
  messages: readonly ChatMessage[],
  summary: string,
  material: (summary: string, chunk: string) => string,
): Promise<string> => {
  const task = createTask(rt, source)
  let text = summary
  for (const chunk of transcriptChunks(messages, tokensAtOnce(source.provider)))
    text = await summarizeChunked(task, system, material(text, chunk))
  return text
}
