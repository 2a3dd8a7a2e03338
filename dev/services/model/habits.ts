import { refuse } from './answer'
import type { MessagesRequest } from './anthropic'
import type { ChatRequest } from './openai'

/** Asked by the name of a real model, the practice service has that model's habits. */

interface Refusal<Request> {
  model: RegExp
  when(request: Request): boolean
  message: string
}

/** Gemini itself streams each tool call whole and without an index, and answers errors as a list. */
export const isGemini = (model: string) => model.startsWith('gemini-')

/** Gemini 3 through OpenRouter signs its tool calls, and wants the signature back. */
export const SIGNING_MODEL = /^google\/gemini-3/
export const SIGNATURE = { type: 'reasoning.encrypted', data: 'practice', format: 'google-gemini-v1', index: 0 }

const forcesWhileThinking = ({ tool_choice, thinking }: ChatRequest) =>
  typeof tool_choice === 'object' && thinking?.type !== 'disabled'

export const CHAT_REFUSALS: Refusal<ChatRequest>[] = [
  { model: /^deepseek-v4/, when: forcesWhileThinking, message: 'Thinking mode does not support this tool_choice' },
  {
    model: /^kimi-k2\.6/,
    when: forcesWhileThinking,
    message: "tool_choice 'specified' is incompatible with thinking enabled",
  },
  {
    model: /^gpt-5/,
    when: (request) => 'max_tokens' in request,
    message:
      "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
  },
  {
    model: SIGNING_MODEL,
    when: ({ messages }) =>
      messages.some((sent) => sent.tool_calls && !sent.reasoning_details?.some(({ data }) => data === SIGNATURE.data)),
    message: 'Provider returned error',
  },
]

export const MESSAGES_REFUSALS: Refusal<MessagesRequest>[] = [
  {
    model: /^claude-opus-4-7/,
    when: ({ thinking }) => thinking?.type === 'enabled',
    message: '"thinking.type.enabled" is not supported for this model. Use "thinking.type.adaptive" instead.',
  },
]

export const refuseAsModel = <Request extends { model: string }>(refusals: Refusal<Request>[], request: Request) => {
  const refusal = refusals.find(({ model, when }) => model.test(request.model) && when(request))
  if (refusal) refuse(refusal.message)
}
