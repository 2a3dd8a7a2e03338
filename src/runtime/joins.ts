import type { PromptRows } from '#src/agent/prompt/prompt-row-rules'
import type { LocalTool } from '#src/agent/tools/local-tool-rules'
import type { ChatMessage, ChatSendPayload, ListedTool } from '#src/agent/types'
import type { Routes } from './local-router'
import type { LoadedRecords } from './records/records'
import type { Leftovers } from './storage/import-note'

/** Work that runs once, so long after the app is ready. A failure is logged under the tag. */
export interface DelayedJob {
  delay: number
  tag: string
  run(loaded: LoadedRecords): unknown
}

export interface LateTools {
  /** Answers once `joins.tools` and `joins.promptRows` are full. */
  come(): Promise<void>
}

/**
 * Where features join in. `app/joins.ts` lists them in their fixed order, one line each;
 * the core runs these lists and does not know who is on them.
 */
export interface Joins {
  /** In the order in which a model is offered them. They come late: `rt.lateTools` tells when. */
  tools: LocalTool[]
  /** Rows of the system prompt. They come with the tools. */
  promptRows: PromptRows
  /** What the local router serves. */
  routes: Routes
  /** A role is about to be asked in its chat; its tools and its prompt wait for these. They never fail. */
  beforeTurn: (() => Promise<void>)[]
  /** A chat turn has put the user's message, a gesture or the reply into its chat; the data is saved right after. */
  chatMessageAdded: ((message: ChatMessage) => void)[]
  /** The user's message is saved, and the role will be asked. */
  userMessageStored: ((message: ChatMessage, payload: ChatSendPayload) => void)[]
  /** A reply is saved. Without a message of the user the role went on by itself. */
  replyStored: ((reply: ChatMessage, userMessage?: ChatMessage) => void)[]
  /** Messages of the role's chat were exchanged for others; the data is saved right after. */
  chatRewritten: ((roleId: string) => void)[]
  /** A tool answered or failed. A tool that reports its own failure has an outcome that is not ok. */
  toolRan: ((tool: ListedTool, outcome: { ok: boolean; error?: string }) => void)[]
  /** Over the live data, right before its text is made. */
  beforeDataSave: (() => void)[]
  /** After the data was written; a failure never fails the save. */
  afterDataWrite: (() => Promise<void>)[]
  /** After the settings were written. */
  afterSettingsWrite: (() => Promise<void>)[]
  /** The first start after an import waits for this, before any step or job runs. */
  recordsImported(leftovers: Leftovers): Promise<void>
  /** Start-up steps between the loaded records and `morvik-ready`, not awaited. */
  startSteps: (() => void)[]
  delayedJobs: DelayedJob[]
  /** Whenever the page comes back to the front, once the app is ready. */
  pageShown: (() => void)[]
  /** Apple has given the token for pushes to this phone; the registration waits for these, one after another. */
  pushTokenStored: { tag: string; run(token: string): unknown }[]
  /** The role's chats and records are still there, and go right after; both records are saved then. */
  beforeRoleDeleted: ((roleId: string) => void)[]
  /** What still points at a deleted role goes here. */
  roleDeleted: ((roleId: string) => void)[]
  /** A role was made, or a role's model service changed; runs 1.2 s later. */
  rosterGrew: (() => void)[]
}
