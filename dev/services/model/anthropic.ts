import { randomUUID } from 'node:crypto'
import { type Answer, countTokens, type Question, refuse, type Schema, wholeText } from './answer'
import { MESSAGES_REFUSALS, refuseAsModel } from './habits'

type Block =
  | { type: 'text'; text: string }
  | { type: 'thinking'; thinking: string; signature: string }
  | { type: 'image' }
  | { type: 'tool_use'; id: string; name: string; input: unknown }
  | { type: 'tool_result'; tool_use_id: string; content: string }

interface Message {
  role: 'user' | 'assistant'
  content: string | Block[]
}

export interface MessagesRequest {
  model: string
  system?: string | { text: string }[]
  messages: Message[]
  max_tokens: number
  stream?: boolean
  thinking?: { type: string; budget_tokens: number }
  tools?: { name: string; input_schema: Schema }[]
  tool_choice?: { type: string; name?: string }
}

const blocksOf = (message?: Message): Block[] =>
  typeof message?.content === 'string' ? [{ type: 'text', text: message.content }] : (message?.content ?? [])

const textOf = (message?: Message) =>
  blocksOf(message)
    .flatMap((block) => (block.type === 'text' ? [block.text] : []))
    .join('\n')

const resultsOf = (message?: Message) =>
  blocksOf(message).flatMap((block) => (block.type === 'tool_result' ? [block] : []))

const check = (request: MessagesRequest) => {
  if (!request.model) refuse('model: Field required')
  if (!request.max_tokens) refuse('max_tokens: Field required')
  if (!request.messages?.length) refuse('messages: at least one message is required')
  if (request.stream) refuse('stream: the practice service answers this interface whole')
  if (request.thinking?.type === 'enabled') {
    if (request.max_tokens <= request.thinking.budget_tokens)
      refuse('`max_tokens` must be greater than `thinking.budget_tokens`')
    if (request.tool_choice?.type === 'tool') refuse('Thinking may not be enabled when tool_choice forces tool use.')
  }
  for (const [at, message] of request.messages.entries()) {
    const blocks = blocksOf(message)
    if (blocks.length === 0 || blocks.some((block) => block.type === 'text' && !block.text))
      refuse(`messages.${at}: text content blocks must be non-empty`)
    const answered = new Set(resultsOf(request.messages[at + 1]).map((result) => result.tool_use_id))
    const open = blocks.flatMap((block) => (block.type === 'tool_use' && !answered.has(block.id) ? [block.id] : []))
    if (open.length > 0)
      refuse(
        `messages.${at}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${open.join(', ')}`,
      )
  }
}

export const readQuestion = (request: MessagesRequest): Question => {
  check(request)
  refuseAsModel(MESSAGES_REFUSALS, request)
  const { system = '' } = request
  return {
    model: request.model,
    system: typeof system === 'string' ? system : system.map((part) => part.text).join('\n\n'),
    message: textOf(request.messages.findLast((message) => message.role === 'user' && textOf(message) !== '')),
    toolResults: resultsOf(request.messages.at(-1)).map((result) => result.content),
    tools: (request.tools ?? []).map((tool) => ({ name: tool.name, schema: tool.input_schema })),
    forcedTool: request.tool_choice?.name,
    thinking: ['enabled', 'adaptive'].includes(request.thinking?.type ?? ''),
  }
}

export const wholeReply = (request: MessagesRequest, answer: Answer) => {
  if (answer.error)
    return { type: 'error', error: { type: answer.error.code ?? 'api_error', message: answer.error.message } }
  const text = wholeText(answer)
  const content: Block[] = []
  if (answer.thinking) content.push({ type: 'thinking', thinking: answer.thinking, signature: 'practice' })
  if (text) content.push({ type: 'text', text })
  for (const call of answer.toolCalls ?? [])
    content.push({ type: 'tool_use', id: `toolu_${randomUUID()}`, name: call.name, input: call.arguments })
  return {
    id: `msg_${randomUUID()}`,
    type: 'message',
    role: 'assistant',
    model: request.model,
    content,
    stop_reason: answer.finishReason ?? (answer.toolCalls ? 'tool_use' : 'end_turn'),
    usage: answer.usage ?? {
      input_tokens: countTokens(request.messages) + countTokens(request.system ?? ''),
      output_tokens: countTokens(text + (answer.thinking ?? '')),
      cache_read_input_tokens: 0,
      cache_creation_input_tokens: 0,
    },
  }
}
