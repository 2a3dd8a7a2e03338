import type { HttpFetch } from '#src/platform/phone'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import type { ReadingStyle } from '../../history/message-text-rules'
import type { CallMessage, ChatStreamCallbacks, ListedTool, ToolContext, ToolExecution } from '../../types'
import type { Rewording } from '../../wire/refusal-rules'
import type { ThinkingHabit } from '../../wire/think-rules'

/** One model call, ready to be sent to either kind of service. */
export interface ModelRequest
  extends Pick<ChatStreamCallbacks, 'onDelta' | 'onWhole' | 'onToolRan' | 'onThinking' | 'signal'> {
  provider: ProviderConfig
  /** Of the role that speaks. */
  name: string
  system: string
  /** For a service that takes no tools. */
  systemWithoutTools(): string
  messages: CallMessage[]
  tools: ListedTool[]
  /** The tool that the first round must call; empty for none. */
  forcedTool: string
  sessionKey: string
  context: ToolContext
  /** What the call's tools have done so far. */
  executions: ToolExecution[]
  /** How requests to this model of this service have to differ, as far as it has said; shared by all its calls. */
  rewordings: Set<Rewording>
  /** Shared the same way. */
  thinkingHabit: ThinkingHabit
  /** The reply must not say that something was done when no tool has run. */
  checksClaims: boolean
  /** For whole replies. */
  http: HttpFetch
}

/** How this install writes stored messages for a model. */
export const readingStyle = (rt: Runtime): ReadingStyle => ({
  phoneApp: rt.phone.platform !== 'web',
  songs: rt.phone.platform === 'ios',
  timestamps: rt.records.settings().messageTimestamps,
})
