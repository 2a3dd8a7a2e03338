import type { ChatTurnResult } from '#src/agent/types'

export type ProactiveResult = Pick<ChatTurnResult, 'conversationId' | 'reply' | 'thinking' | 'usage'>

/** The pairing with the iPhone's private backend; it fills up step by step. */
export interface OfflinePushSettings {
  enabled?: boolean
  endpoint?: string
  accessKey?: string
  installId?: string
  credentialVersion?: number
  /** The next key, while an old pairing moves to it. */
  migrationKey?: string
  /** The key of an activation whose reply has not come, and the address that it was made for. */
  pendingCredential?: string
  pendingEndpoint?: string
  /** Roles may call on the system's call screen. */
  calls?: boolean
  voipToken?: string
  environment?: string
  /** By the id of the call. */
  callStates?: Record<string, { answeredAt?: number }>
}
