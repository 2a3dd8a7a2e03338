import { recordOf } from '#src/runtime/basics/value-rules'

export type RequestBody = Record<string, unknown>

/** Something in our usual request that some models don't take, and the form they take instead. */
export interface Refusal {
  /** In the service's error message. */
  sign: RegExp
  /** Never true of a reworded request, so none is sent again for the same reason. */
  concerns(body: RequestBody): boolean
  reword(body: RequestBody): RequestBody
}

const REFUSALS: Refusal[] = [
  {
    // DeepSeek V4 and Kimi think by default: "Thinking mode does not support this tool_choice"
    sign: /tool_choice/,
    concerns: (body) => recordOf(body.tool_choice).type === 'function',
    reword: (body) => ({ ...body, tool_choice: 'auto' }),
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
]

export const findRefusal = (sent: RequestBody, message: string): Refusal | undefined =>
  REFUSALS.find(({ sign, concerns }) => sign.test(message) && concerns(sent))

export const reworded = (body: RequestBody, known: Set<Refusal>): RequestBody =>
  [...known].reduce((soFar, { concerns, reword }) => (concerns(soFar) ? reword(soFar) : soFar), body)
