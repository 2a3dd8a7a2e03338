import { isRecord, listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'

export type RequestBody = Record<string, unknown>

/** Something in our usual request that does not suit some models, and the form that does. */
export interface Rewording {
  /** Never true of a reworded request, so none is sent again for the same reason. */
  concerns(body: RequestBody): boolean
  reword(body: RequestBody): RequestBody
}

interface Refusal extends Rewording {
  /** In the service's error message. */
  sign: RegExp
}

/** The field that holds the most tokens a reply may have. */
const limitName = (body: RequestBody) => ('max_completion_tokens' in body ? 'max_completion_tokens' : 'max_tokens')
const tokenLimit = (body: RequestBody): number => numberOf(body[limitName(body)])
const withMoreTokens = (body: RequestBody, more: number): RequestBody => ({
  ...body,
  [limitName(body)]: tokenLimit(body) + more,
})

/** More than any request asks for by itself. */
const EXTRA_TOKENS = 28_672

/** For a model whose thoughts use up all tokens before its first word. No service calls that an error. */
export const MORE_TOKENS: Rewording = {
  concerns: (body) => tokenLimit(body) < EXTRA_TOKENS,
  reword: (body) => withMoreTokens(body, EXTRA_TOKENS),
}

/** DeepSeek's own switch, SiliconFlow's and OpenRouter's; tried in turn. */
const THINKING_OFF: [name: string, off: unknown][] = [
  ['thinking', { type: 'disabled' }],
  ['enable_thinking', false],
  ['reasoning', { enabled: false }],
]

const UNSEEN_IMAGE_TEXT = '（发来了一张图片，但你看不到它）'

const isPicture = (part: unknown): boolean => ['image_url', 'image'].includes(textOf(recordOf(part).type))
const hasPicture = (message: unknown): boolean => listOf(recordOf(message).content).some(isPicture)
const withoutPicture = (message: unknown): unknown => {
  if (!isRecord(message) || !hasPicture(message)) return message
  const texts = listOf(message.content).map((part) => (isPicture(part) ? UNSEEN_IMAGE_TEXT : recordOf(part).text))
  return { ...message, content: texts.join('\n') }
}

export const WITHOUT_PICTURE: Rewording = {
  concerns: (body) => listOf(body.messages).some(hasPicture),
  reword: (body) => ({ ...body, messages: listOf(body.messages).map(withoutPicture) }),
}

/** The talk is of the newest, and some models take only one. */
export const withoutOldestPicture = (body: RequestBody): RequestBody => {
  const messages = listOf(body.messages)
  const oldest = messages.findIndex(hasPicture)
  return { ...body, messages: messages.map((message, at) => (at === oldest ? withoutPicture(message) : message)) }
}

const REFUSALS: Refusal[] = [
  {
    // DeepSeek V4 and Kimi think by default: "Thinking mode does not support this tool_choice"
    // Claude Opus 5.5: 'tool_choice: type "tool" and "any" are not supported for this model'
    sign: /tool_choice/,
    concerns: (body) => ['function', 'tool'].includes(textOf(recordOf(body.tool_choice).type)),
    reword: (body) => ({
      ...body,
      tool_choice: recordOf(body.tool_choice).type === 'tool' ? { type: 'auto' } : 'auto',
    }),
  },
  {
    // OpenAI's reasoning models: "Use 'max_completion_tokens' instead"
    sign: /max_completion_tokens/,
    concerns: (body) => 'max_tokens' in body,
    reword: ({ max_tokens, ...body }) => ({ ...body, max_completion_tokens: max_tokens }),
  },
  {
    // Claude Opus 4.7: "thinking.type.enabled" is not supported for this model
    sign: /thinking\.type.{1,3}enabled|adaptive/,
    concerns: (body) => 'budget_tokens' in recordOf(body.thinking),
    reword: (body) => ({ ...body, thinking: { type: 'adaptive' } }),
  },
  // DeepSeek V4, where tools are offered: "The `reasoning_content` in the thinking mode must be passed back to the API"
  ...THINKING_OFF.map(([name, off]) => ({
    sign: /reasoning_content/,
    concerns: (body: RequestBody) => JSON.stringify(body[name]) !== JSON.stringify(off),
    reword: (body: RequestBody) => ({ ...body, [name]: off }),
  })),
  {
    // GPT-5.5: "To use function tools, use /v1/responses or set reasoning_effort to 'none'"
    sign: /reasoning_effort/,
    concerns: (body) => 'tools' in body && body.reasoning_effort !== 'none',
    reword: (body) => ({ ...body, reasoning_effort: 'none' }),
  },
  {
    // GPT-5 and o3: "Your organization must be verified to stream this model"
    sign: /verified to stream|'stream'/,
    concerns: (body) => body.stream === true,
    reword: ({ stream, stream_options, ...body }) => body,
  },
  {
    // DeepSeek: "unknown variant `image_url`, expected `text`"; OpenRouter: "No endpoints found that support image input"
    // GLM: "messages.content.type 参数非法，取值范围 ['text']"; Qwen: "Unexpected item type in content"
    sign: /variant .image_url|image_url is only supported|support images?\b(?! format)|image inputs? (?:is |are )?not (?:supported|enabled)|not a (?:VLM|multimodal)|content\.type|item type in content/i,
    ...WITHOUT_PICTURE,
  },
  {
    // Who can't write as much as other models think: "the valid range of max_tokens is [1, 8192]"
    // SiliconFlow counts the room for the reply in: "max_total_tokens (33802) must be less than … max_seq_len (32768)"
    sign: /max_(?:completion_|total_)?tokens|context length/,
    concerns: (body) => tokenLimit(body) >= EXTRA_TOKENS,
    reword: (body) => withMoreTokens(body, -EXTRA_TOKENS),
  },
]

export const findRefusal = (sent: RequestBody, message: string): Rewording | undefined =>
  REFUSALS.find(({ sign, concerns }) => sign.test(message) && concerns(sent))

export const reworded = (body: RequestBody, known: Set<Rewording>): RequestBody =>
  [...known].reduce((soFar, { concerns, reword }) => (concerns(soFar) ? reword(soFar) : soFar), body)
