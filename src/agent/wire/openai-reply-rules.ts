import { parseJson, parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { isRecord, listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { createStampFilter, withoutStamp } from '../history/message-text-rules'
import { createDsmlFilter, type DsmlCall, parseDsmlCalls } from './dsml-rules'
import type { WireMessage, WireToolCall } from './openai-request-rules'
import { createThinkSplitter, splitThinkTags, type ThinkingHabit } from './think-rules'
import type { ReportedUsage } from './usage-rules'

/** What one request brought. */
export interface RoundReply {
  text: string
  /** From the service's own field for it. */
  reasoning: string
  /** From think blocks in the text. */
  thought: string
  calls: WireToolCall[]
  /** The assistant's message as the next round sends it back. */
  message: WireMessage
  finishReason: string
}

/** The text of a content, which some services send in parts. */
const flattenContent = (content: unknown): string => {
  if (typeof content === 'string') return content
  if (Array.isArray(content)) return content.map(flattenContent).join('')
  return isRecord(content) ? textOf(content.text ?? content.content) : ''
}

/** Mistral thinks in parts of the content. */
const thinkingParts = (content: unknown): string =>
  listOf(content)
    .map((part) => flattenContent(recordOf(part).thinking))
    .join('')

const reasoningOf = ({ reasoning, reasoning_content, content }: Record<string, unknown>): string =>
  textOf(reasoning || reasoning_content) || thinkingParts(content)

const writtenCalls = (calls: DsmlCall[], round: number): WireToolCall[] =>
  calls.map(({ name, args }, at) => ({
    id: `dsml_${round}_${at}`,
    type: 'function',
    function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
  }))

/** Services refuse a whole chat for one call whose arguments were cut off or left empty. */
const readable = (call: WireToolCall): WireToolCall => {
  const { name, arguments: given } = call.function
  return typeof given !== 'string' || parseJson(given) !== undefined
    ? call
    : { ...call, function: { name, arguments: JSON.stringify(parseModelJson(given) ?? {}) } }
}

const assistantMessage = (text: string, calls: WireToolCall[]): WireMessage => ({
  role: 'assistant',
  content: text || null,
  tool_calls: calls.map(readable),
})

/** `offered`: the names of the tools that the model has. */
export const readWholeRound = (body: unknown, round: number, offered: string[] = []): RoundReply => {
  const choice = recordOf(listOf(recordOf(body).choices)[0])
  const message = recordOf(choice.message)
  const split = splitThinkTags(flattenContent(message.content))
  const { text: written, calls } = parseDsmlCalls(split.visible, offered)
  const nativeCalls = listOf<WireToolCall>(message.tool_calls).filter((call) => isRecord(call.function))
  const text = withoutStamp(written, nativeCalls.length + calls.length > 0)
  const ownCalls = writtenCalls(calls, round)
  return {
    text,
    reasoning: reasoningOf(message),
    thought: split.reasoning,
    calls: nativeCalls.length ? nativeCalls : ownCalls,
    message: nativeCalls.length
      ? { ...message, tool_calls: nativeCalls.map(readable) }
      : assistantMessage(text, ownCalls),
    finishReason: textOf(choice.finish_reason),
  }
}

const filled = (facts: object) => Object.fromEntries(Object.entries(facts).filter(([, value]) => value))

const DETAIL_TEXTS: Record<string, string> = { 'reasoning.text': 'text', 'reasoning.summary': 'summary' }

/** OpenRouter streams a block of thought in pieces, its signature last; the signature holds for the whole block only. */
const mergeReasoningDetail = (details: Record<string, unknown>[], piece: Record<string, unknown>): void => {
  const open = details[details.length - 1]
  const field = DETAIL_TEXTS[textOf(piece.type)]
  if (field && open && !open.signature && open.type === piece.type && open.index === piece.index) {
    Object.assign(open, filled(piece), { [field]: textOf(open[field]) + textOf(piece[field]) })
  } else {
    details.push({ ...piece })
  }
}

interface ToolCallDelta extends Record<string, unknown> {
  index?: number
  function?: { name?: string; arguments?: string }
}

/** Gemini numbers no calls: there a new id with a name begins the next one under the same index. */
const callOfDelta = (slot: WireToolCall[], { id, function: piece }: ToolCallDelta): WireToolCall => {
  const open = slot.find((call) => id && call.id === id) ?? slot[slot.length - 1]
  const isNext = id && open?.id && id !== open.id && piece?.name
  if (open && !isNext) return open
  const call = { id: '', type: 'function', function: { name: '', arguments: '' } }
  slot.push(call)
  return call
}

/** What else a service says of a call, such as Gemini's signature, it wants back with the result. */
const mergeToolCallDelta = (slots: WireToolCall[][], delta: ToolCallDelta): void => {
  const { index, function: piece, ...facts } = delta
  const at = index ?? 0
  slots[at] ??= []
  const call = callOfDelta(slots[at], delta)
  Object.assign(call, filled(facts))
  call.function.name += piece?.name ?? ''
  call.function.arguments += piece?.arguments ?? ''
}

export interface StreamEvent {
  usage?: ReportedUsage | null
  choices?: unknown
}

export interface StreamListener {
  onText(piece: string): void
  /** All text until now were thoughts. */
  onTakenBack?(): void
  onReasoning(piece: string, all: string): void
}

/** Puts one streamed reply together. However long it grows, an event costs only what it brings. */
export const createStreamedRound = (
  round: number,
  listener: StreamListener,
  habit?: ThinkingHabit,
  offered: string[] = [],
) => {
  const splitter = createThinkSplitter(habit, () => {
    begin()
    listener.onTakenBack?.()
  })
  let filter = createDsmlFilter()
  let stamp = createStampFilter()
  const calls: WireToolCall[][] = []
  const details: Record<string, unknown>[] = []
  let text = ''
  let reasoning = ''
  let reasoningContent = ''
  let finishReason = ''
  let promisesFinish = false

  const begin = () => {
    text = ''
    filter = createDsmlFilter()
    stamp = createStampFilter()
  }

  return {
    /** Answers the finish reason when the event carries one. */
    take(event: StreamEvent): string {
      const choice = recordOf(listOf(event.choices)[0])
      const delta = recordOf(choice.delta)
      const said = splitter.push(flattenContent(delta.content))
      const piece = stamp.push(filter.push(said))
      text += piece
      if (piece) listener.onText(piece)
      for (const detail of listOf(delta.reasoning_details).filter(isRecord)) mergeReasoningDetail(details, detail)
      reasoningContent += textOf(delta.reasoning_content)
      const thinking = reasoningOf(delta)
      reasoning += thinking
      if (thinking) listener.onReasoning(thinking, reasoning)
      for (const call of listOf<ToolCallDelta>(delta.tool_calls).filter(isRecord)) mergeToolCallDelta(calls, call)
      const finish = textOf(choice.finish_reason)
      finishReason = finish || finishReason
      promisesFinish ||= choice.finish_reason === null
      return finish
    },
    /** The service is one that says when it has finished, and has not said so. */
    isUnfinished: (): boolean => promisesFinish && !finishReason,
    end(): RoundReply {
      const rest = splitter.flush(finishReason === 'length')
      const released = filter.push(rest.visible)
      const markup = parseDsmlCalls(filter.flush(), offered)
      const nativeCalls = calls.flat()
      const all = nativeCalls.length ? nativeCalls : writtenCalls(markup.calls, round)
      const last = stamp.push(released + markup.text) + (all.length ? '' : stamp.rest())
      if (last) listener.onText(last)
      text += last
      return {
        text,
        reasoning,
        thought: rest.reasoning,
        calls: all,
        // A service that thinks in these fields wants its thoughts back with the tool results.
        message: {
          ...assistantMessage(text, all),
          ...(reasoningContent && { reasoning_content: reasoningContent }),
          ...(details.length > 0 && { reasoning_details: details }),
        },
        finishReason,
      }
    },
  }
}
