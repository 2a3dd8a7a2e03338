import type { Answer } from './answer'
import type { MessagesRequest } from './anthropic'
import type { ChatRequest } from './openai'

/** Asked by the name of a real model, the practice service has that model's habits. */

interface Refusal<Request> {
  model: RegExp
  when(request: Request): boolean
  message: string
}

/** Gemini itself streams each tool call whole and without an index. */
export const isGemini = (model: string) => model.startsWith('gemini-')

const GEMINI_THOUGHTS = 6000

/** Gemini's thoughts count as a part of the reply; without room for more, they are all of it. */
export const thoughtAway = ({ model, max_tokens = 0 }: ChatRequest): Answer | undefined =>
  isGemini(model) && max_tokens <= GEMINI_THOUGHTS ? { finishReason: 'length' } : undefined

const ERROR_FORMS: [model: RegExp, form: (status: number, message: string) => object][] = [
  [/^gemini-/, (code, message) => [{ error: { code, message } }]],
  // SiliconFlow
  [/^deepseek-ai\//, (_status, message) => ({ code: 20_015, message, data: null })],
  [/^mistral-/, (_status, detail) => ({ detail })],
]

/** An error as that model's service words it. */
export const errorOf = (model: string, { status, message, code }: NonNullable<Answer['error']>) => {
  const [, form] = ERROR_FORMS.find(([models]) => models.test(model)) ?? []
  return Object.assign(new Error(message), { status, code, body: form?.(status, message) })
}

/** Gemini 3 through OpenRouter signs its tool calls, and wants the signature back. */
export const SIGNING_MODEL = /^google\/gemini-3/
export const SIGNATURE = { type: 'reasoning.encrypted', data: 'practice', format: 'google-gemini-v1', index: 0 }

const forcesWhileThinking = ({ tool_choice, thinking }: ChatRequest) =>
  typeof tool_choice === 'object' && thinking?.type !== 'disabled'

const lacksThoughts = ({ messages, tools }: ChatRequest) =>
  tools !== undefined && messages.some((sent) => sent.role === 'assistant' && sent.reasoning_content === undefined)

const hasPicture = ({ messages }: ChatRequest) =>
  messages.some(({ content }) => Array.isArray(content) && content.some(({ type }) => type === 'image_url'))

const THOUGHTS_WANTED = 'The `reasoning_content` in the thinking mode must be passed back to the API.'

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
    model: /^deepseek-v4/,
    when: (request) => request.thinking?.type !== 'disabled' && lacksThoughts(request),
    message: THOUGHTS_WANTED,
  },
  {
    model: /^deepseek-ai\/DeepSeek-V4/,
    when: (request) => request.enable_thinking !== false && lacksThoughts(request),
    message: THOUGHTS_WANTED,
  },
  {
    model: /^deepseek-v4/,
    when: hasPicture,
    message:
      'Failed to deserialize the JSON body into the target type: messages[1]: unknown variant `image_url`, expected `text` at line 1 column 99',
  },
  { model: /^glm-5/, when: hasPicture, message: "messages.content.type 参数非法，取值范围 ['text']" },
  {
    model: /^qwen-plus/,
    when: hasPicture,
    message:
      '<400> InternalError.Algo.InvalidParameter: The provided messages input is invalid. The error info is [Unexpected item type in content.]',
  },
  {
    model: /^gpt-5\.[56]/,
    when: ({ tools, reasoning_effort }) => tools !== undefined && reasoning_effort !== 'none',
    message:
      "Function tools with reasoning_effort are not supported for this model in /v1/chat/completions. To use function tools, use /v1/responses or set reasoning_effort to 'none'.",
  },
  {
    // For organisations that have not shown their papers.
    model: /^(?:gpt-5|o3)(?:-|$)/,
    when: ({ stream }) => stream === true,
    message: 'Your organization must be verified to stream this model.',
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
  {
    model: /^claude-(?:opus-5-5|fable-5-1)/,
    when: ({ tool_choice }) => tool_choice?.type === 'tool' || tool_choice?.type === 'any',
    message: 'tool_choice: type "tool" and "any" are not supported for this model',
  },
]

export const refuseAsModel = <Request extends { model: string }>(refusals: Refusal<Request>[], request: Request) => {
  const refusal = refusals.find(({ model, when }) => model.test(request.model) && when(request))
  if (refusal) throw errorOf(request.model, { status: 400, message: refusal.message })
}
