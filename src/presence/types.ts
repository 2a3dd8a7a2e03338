import type { ChatTurnResult } from '../agent/types'

export type ProactiveResult = Pick<ChatTurnResult, 'conversationId' | 'reply' | 'thinking' | 'usage'>
