import type { HttpFetch } from '#src/platform/phone'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import type { ReadingStyle } from '../../history/message-text-rules'
import type { CallMessage, ListedTool, ToolContext, ToolExecution } from '../../types'
import type { Rewording } from '../../wire/refusal-rules'

/** One model call, ready to be sent to either kind of service. */
export interface ModelRequest {
  provider: ProviderConfig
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
  /** A tool has run for this turn before the call began. */
  actedBefore: boolean
  /** For whole replies. */
  http: HttpFetch
  signal?: AbortSignal
}

/** How this install writes stored messages for a model. */
export const readingStyle = (rt: Runtime): ReadingStyle => ({
  phoneApp: rt.phone.platform !== 'web',
  songs: rt.phone.platform === 'ios',
  timestamps: rt.records.settings().messageTimestamps,
})
