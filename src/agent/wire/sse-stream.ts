import type { Clock } from '#src/platform/phone'
import { orAborted, throwIfAborted } from '#src/runtime/basics/aborted'
import { isRecord } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import { brokenOff } from '../model/model-error-rules'

/** "finish": what matters has arrived, but a last event may follow within the grace. */
export type Verdict = 'more' | 'stop' | 'finish'

const DONE = '[DONE]'
/** Lines that only keep the connection open. */
const COMMENTS = /^:.*$/gm

const eventData = (event: string): string =>
  event
    .split(/\r?\n/)
    .filter((line) => line.startsWith('data:'))
    .map((line) => line.slice(5).trimStart())
    .join('\n')

/** Cuts a stream of text into its events; an unfinished one waits, and is not searched again. */
const createEventCutter = () => {
  const blankLine = /\r?\n\r?\n/g
  let buffer = ''
  return {
    push(text: string): string[] {
      const events: string[] = []
      let from = 0
      blankLine.lastIndex = Math.max(0, buffer.length - 3)
      buffer += text
      for (let end = blankLine.exec(buffer); end; end = blankLine.exec(buffer)) {
        events.push(buffer.slice(from, end.index))
        from = blankLine.lastIndex
      }
      buffer = buffer.slice(from)
      return events
    },
    rest: () => buffer,
  }
}

const IDLE_LIMIT_MS = 60_000

/** What the service sends next; fails when nothing comes. */
export const nextFromService = async <Value>(clock: Clock, work: Promise<Value>): Promise<Value> => {
  const value = await within(clock, IDLE_LIMIT_MS, work)
  if (value === 'late') throw new Error('模型超过 60 秒没有继续输出，已停止本次生成；可以直接重试')
  return value
}

export interface StreamEnd {
  /** The body ended by itself, without the service's "[DONE]". */
  withoutDone: boolean
  /** A body without any event: some services don't stream, whatever they are asked for. */
  plainBody: string
}

/** Reads a reply event by event, until it ends, `onEvent` has enough, or nothing comes any more. */
export const readSseStream = async (
  clock: Clock,
  response: Response,
  onEvent: (event: object) => Verdict,
  { finishGraceMs = 0, signal }: { finishGraceMs?: number; signal?: AbortSignal } = {},
): Promise<StreamEnd> => {
  if (!response.body) throw new Error('当前 WebView 不支持流式响应')
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  const cutter = createEventCutter()
  let deadline = 0
  let lastData = ''
  let beforeEvents = ''

  const handle = (event: string, cutOff = false): Verdict => {
    throwIfAborted(signal)
    const data = eventData(event)
    lastData = data || lastData
    if (!data || data.trim() === DONE) return 'more'
    let json: unknown
    try {
      json = JSON.parse(data)
    } catch (error) {
      if (cutOff && !deadline) throw brokenOff(error)
      console.warn('[stream]', error)
      return 'more'
    }
    return isRecord(json) ? onEvent(json) : 'more'
  }

  try {
    for (;;) {
      const next = reader.read().catch((error) => {
        // A finished reply does not fail for the sake of its last event.
        if (deadline) return 'late' as const
        throw brokenOff(error)
      })
      const reading = orAborted(signal, next)
      const chunk = deadline
        ? await within(clock, Math.max(0, deadline - clock.now()), reading)
        : await nextFromService(clock, reading)
      if (chunk === 'late') break
      const text = decoder.decode(chunk.value, { stream: !chunk.done })
      if (!lastData) beforeEvents += text
      const verdicts = cutter.push(text).map((event) => handle(event))
      if (verdicts.includes('stop')) break
      if (verdicts.includes('finish')) deadline = clock.now() + finishGraceMs
      if (deadline && lastData.trim() === DONE) break
      if (chunk.done) {
        handle(cutter.rest(), true)
        const plainBody = lastData ? '' : beforeEvents.replace(COMMENTS, '').trim()
        return { withoutDone: lastData.trim() !== DONE, plainBody }
      }
    }
    return { withoutDone: false, plainBody: '' }
  } finally {
    reader.cancel().catch(() => {})
  }
}
