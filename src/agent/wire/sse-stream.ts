import type { Clock } from '../../platform/phone'
import { isRecord } from '../../runtime/basics/value-rules'
import { within } from '../../runtime/basics/within'
import { brokenOff } from '../model/model-error-rules'

/** "finish": what matters has arrived, but a last event may follow within the grace. */
export type Verdict = 'more' | 'stop' | 'finish'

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

/** Reads a reply event by event, until it ends, `onEvent` has enough, or nothing comes any more. */
export const readSseStream = async (
  clock: Clock,
  response: Response,
  onEvent: (event: object) => Verdict,
  graceMs = 0,
): Promise<void> => {
  if (!response.body) throw new Error('当前 WebView 不支持流式响应')
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  const cutter = createEventCutter()
  let deadline = 0

  const handle = (event: string, cutOff = false): Verdict => {
    const data = eventData(event)
    if (!data || data === '[DONE]') return 'more'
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
      const reading = reader.read().catch((error) => {
        throw brokenOff(error)
      })
      const chunk = deadline
        ? await within(clock, Math.max(0, deadline - clock.now()), reading)
        : await nextFromService(clock, reading)
      if (chunk === 'late') return
      const verdicts = cutter.push(decoder.decode(chunk.value, { stream: !chunk.done })).map((event) => handle(event))
      if (chunk.done) handle(cutter.rest(), true)
      if (chunk.done || verdicts.includes('stop')) return
      if (verdicts.includes('finish')) deadline = clock.now() + graceMs
    }
  } finally {
    reader.cancel().catch(() => {})
  }
}
