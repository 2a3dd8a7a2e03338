/** What the service says next. Every field is optional; `{}` is an empty reply. */
export interface Answer {
  /** Streamed in small pieces; a list goes out piece by piece as it stands. */
  text?: string | string[]
  thinking?: string
  /** Arguments given as text go out unchanged, so they may be malformed. */
  toolCalls?: { name: string; arguments: object | string }[]
  finishReason?: string
  /** The service's own usage object; null when it reports none. */
  usage?: object | null
  /** Milliseconds after the finish at which the usage follows in an event of its own. */
  usageAfter?: number
  /** With status 200 the error stands inside a successful reply, after the text. */
  error?: { status: number; message: string; code?: string }
  /** Milliseconds before the first byte, or what it waits for. */
  delay?: number | Promise<void>
  /** 0 sends everything at once. */
  tokensPerSecond?: number
  /** What happens after the text instead of a proper end. Silence without a text is silence from the start. */
  breaks?: 'dropped connection' | 'half an event' | 'early end' | 'silence'
}

export interface Tool {
  name: string
  schema: Schema
}

export interface Schema {
  type?: string
  properties?: Record<string, Schema>
  required?: string[]
  enum?: unknown[]
  minimum?: number
  items?: Schema
}

/** A request, whichever way it was written. */
export interface Question {
  model: string
  /** The system prompt. */
  system: string
  /** What the user said last. */
  message: string
  /** The results of the tools that were just called, as JSON texts. */
  toolResults: string[]
  tools: Tool[]
  forcedTool?: string
  thinking: boolean
}

/** A request that a real service would not take either. */
export const refuse = (message: string, status = 400): never => {
  throw Object.assign(new Error(message), { status })
}

export const wholeText = ({ text = '' }: Answer) => (typeof text === 'string' ? text : text.join(''))

/** About as much as one token holds. */
export const tokens = (text: string) => text.match(/[\u3400-\u9fff]{1,2}|[^\u3400-\u9fff]{1,4}/gsu) ?? []

export const countTokens = (value: unknown) => tokens(typeof value === 'string' ? value : JSON.stringify(value)).length
