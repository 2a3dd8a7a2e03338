import { randomUUID } from 'node:crypto'
import { type Answer, countTokens, type Question, refuse, type Schema, tokens, wholeText } from './answer'
import { CHAT_REFUSALS, isGemini, refuseAsModel, SIGNATURE, SIGNING_MODEL } from './habits'

interface Message {
  role: string
  content?: string | null | { type: string; text?: string }[]
  tool_calls?: { id: string }[]
  tool_call_id?: string
  reasoning_content?: string
  reasoning_details?: { data?: string }[]
}

export interface ChatRequest {
  model: string
  messages: Message[]
  stream?: boolean
  stream_options?: { include_usage?: boolean }
  tools?: { function: { name: string; parameters?: Schema } }[]
  tool_choice?: string | { function: { name: string } }
  reasoning?: { enabled?: boolean }
  reasoning_effort?: string
  thinking?: { type: string }
  enable_thinking?: boolean
  max_tokens?: number
}

const textOf = ({ content }: Message) =>
  typeof content === 'string' ? content : (content ?? []).map((part) => part.text ?? '').join('\n')

const checkToolResults = (messages: Message[]) => {
  for (const [at, message] of messages.entries()) {
    const open = new Set(message.tool_calls?.map((call) => call.id))
    for (let next = at + 1; messages[next]?.role === 'tool'; next++) open.delete(messages[next]?.tool_call_id ?? '')
    if (open.size > 0)
      refuse(
        `An assistant message with 'tool_calls' must be followed by tool messages responding to each 'tool_call_id'. Without response: ${[...open].join(', ')}`,
      )
  }
}

export const readQuestion = (request: ChatRequest): Question => {
  if (!request.model) refuse('you must provide a model parameter')
  if (!request.messages?.length) refuse("[] is too short - 'messages'")
  checkToolResults(request.messages)
  refuseAsModel(CHAT_REFUSALS, request)
  const lastAsked = request.messages.findLastIndex((message) => message.role !== 'tool')
  return {
    model: request.model,
    system: request.messages
      .filter((message) => message.role === 'system')
      .map(textOf)
      .join('\n\n'),
    message: textOf(request.messages.findLast((message) => message.role === 'user') ?? { role: 'user' }),
    toolResults: request.messages.slice(lastAsked + 1).map(textOf),
    tools: (request.tools ?? []).map((tool) => ({
      name: tool.function.name,
      schema: tool.function.parameters ?? {},
    })),
    forcedTool: typeof request.tool_choice === 'object' ? request.tool_choice.function.name : undefined,
    thinking: request.reasoning?.enabled === true || request.thinking?.type === 'enabled',
  }
}

const newId = (kind: string) => `${kind}-${randomUUID()}`

const toolCallsOf = (answer: Answer) =>
  answer.toolCalls?.map((call) => ({
    id: newId('call'),
    type: 'function',
    function: {
      name: call.name,
      arguments: typeof call.arguments === 'string' ? call.arguments : JSON.stringify(call.arguments),
    },
  }))

const usageOf = (request: ChatRequest, answer: Answer) => {
  if (answer.usage !== undefined) return answer.usage
  const prompt = countTokens(request.messages)
  const completion = countTokens(wholeText(answer) + (answer.thinking ?? ''))
  return { prompt_tokens: prompt, completion_tokens: completion, total_tokens: prompt + completion }
}

const errorOf = ({ error }: Answer) => error && { message: error.message, code: error.code ?? error.status }

const finishOf = (answer: Answer) => answer.finishReason ?? (answer.toolCalls ? 'tool_calls' : 'stop')

/** OpenRouter takes a `reasoning` field and answers with one; the others call it `reasoning_content`. */
const reasoningField = (request: ChatRequest) => (request.reasoning ? 'reasoning' : 'reasoning_content')

const signatureOf = (request: ChatRequest, answer: Answer) =>
  answer.toolCalls && SIGNING_MODEL.test(request.model) ? { reasoning_details: [SIGNATURE] } : undefined

export const wholeReply = (request: ChatRequest, answer: Answer) =>
  answer.error
    ? { error: errorOf(answer) }
    : {
        id: newId('chat'),
        object: 'chat.completion',
        model: request.model,
        choices: [
          {
            index: 0,
            message: {
              role: 'assistant',
              content: wholeText(answer) || null,
              [reasoningField(request)]: answer.thinking,
              tool_calls: toolCallsOf(answer),
              ...signatureOf(request, answer),
            },
            finish_reason: finishOf(answer),
          },
        ],
        usage: usageOf(request, answer) ?? undefined,
      }

/** The events of a streamed reply. A number among them is a pause in milliseconds. */
export function* streamedReply(request: ChatRequest, answer: Answer): Generator<object | number> {
  const head = { id: newId('chat'), object: 'chat.completion.chunk', model: request.model }
  const event = (delta: object, finish: string | null = null) => ({
    ...head,
    choices: [{ index: 0, delta, finish_reason: finish }],
  })
  for (const piece of tokens(answer.thinking ?? '')) yield event({ [reasoningField(request)]: piece })
  const { text = '' } = answer
  for (const piece of typeof text === 'string' ? tokens(text) : text) yield event({ content: piece })
  if (answer.breaks) return
  if (answer.error) {
    yield { ...event({ content: '' }, 'error'), error: errorOf(answer) }
    return
  }
  const signature = signatureOf(request, answer)
  if (signature) yield event(signature)
  for (const [index, call] of toolCallsOf(answer)?.entries() ?? []) {
    if (isGemini(request.model)) {
      yield event({ tool_calls: [call] })
      continue
    }
    yield event({ tool_calls: [{ index, ...call, function: { name: call.function.name, arguments: '' } }] })
    for (const piece of tokens(call.function.arguments))
      yield event({ tool_calls: [{ index, function: { arguments: piece } }] })
  }
  const wanted = request.stream_options?.include_usage || answer.usage
  const usage = (wanted && usageOf(request, answer)) || undefined
  if (answer.usageAfter === undefined) {
    yield { ...event({}, finishOf(answer)), usage }
    return
  }
  yield event({}, finishOf(answer))
  yield answer.usageAfter
  yield { ...head, choices: [], usage }
}
