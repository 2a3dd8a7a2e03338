import { expect, test } from 'vitest'
import { timedOut } from '#src/agent/model/model-error-rules'
import type { HeartTraceState, TraceLine } from '../types'
import { chooseTraceTrigger, dailyTraceWindow, heartTraceError } from './schedule-rules'

const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime()
const line = (role: TraceLine['role'], createdAt: number, content = '嗯') => ({ role, content, createdAt })

const hello = line('user', at(3, 10))
const unprompted = { ...line('assistant', at(3, 11)), proactive: true }
const written = { dailyDay: '2026-03-03' }
const quiet = { idleUserAt: hello.createdAt }
const begun = { key: '2026-03-02', scheduledAt: at(2, 22), endAt: at(3, 0), messages: [line('user', at(2, 9))] }

test.each<[string, number, HeartTraceState, TraceLine[], object | null]>([
  ['the user never wrote', at(3, 23), {}, [unprompted], null],
  ['before the slot', at(3, 21, 59), quiet, [hello], null],
  ['at the slot', at(3, 22), { emotionAt: at(3, 21) }, [hello], { kind: 'daily', key: '2026-03-03', catchUp: false }],
  ['after midnight', at(4, 0, 30), {}, [hello], { key: '2026-03-03', reason: expect.stringContaining('（补记）') }],
  ['a begun day comes first', at(3, 23), { pendingDaily: begun }, [hello], { ...begun, catchUp: true }],
  ['the day ended before the start', at(4, 9), { ...quiet, startedAt: at(4, 0) }, [hello], null],
  ['pausing after a failure', at(3, 22), { retryAfter: at(3, 22, 1) }, [hello], null],
  ['a short silence', at(3, 11, 59), {}, [hello], null],
  ['a long one', at(3, 12), {}, [hello], { kind: 'idle', reason: expect.stringContaining('120分钟') }],
  ['cooling down', at(3, 14), { emotionAt: at(3, 12, 1) }, [hello, unprompted], null],
  [
    'its own message before the silence',
    at(4, 10),
    written,
    [hello, unprompted],
    { kind: 'proactive', key: at(3, 11) },
  ],
  ['a day after its own message', at(4, 11), { ...written, ...quiet }, [hello, unprompted], null],
  ['all is written about', at(3, 15), { ...quiet, proactiveAt: at(3, 11) }, [hello, unprompted], null],
])('what is due: %s', (_case, now, state, messages, due) => {
  expect(chooseTraceTrigger({ options: undefined, state, messages, now })).toEqual(due && expect.objectContaining(due))
})

test('who has just spoken to the role in the town has not left it alone', () => {
  const due = (now: number) =>
    chooseTraceTrigger({ options: undefined, state: {}, messages: [hello], now, heardAt: at(3, 13) })
  expect(due(at(3, 14, 59))).toBeNull()
  expect(due(at(3, 15))).toMatchObject({ kind: 'idle', reason: expect.stringContaining('已有120分钟') })
})

test('a day is written from its own last lines, each once, and never without the user', () => {
  const replies = Array.from({ length: 25 }, (_, minute) => line('assistant', at(3, 11, minute)))
  const messages = [line('user', at(4, 1)), ...replies, replies[24]!, hello, line('user', at(3, 9))]
  const window = dailyTraceWindow({ time: '22:00', now: at(4, 2), state: {}, messages })
  expect(window?.messages).toEqual([hello, ...replies.slice(-19)])
})

test.each([
  [new Error('model HTTP 429'), 'model_http_429'],
  [timedOut(1000), 'model_timeout'],
  [new Error('请先填写模型名称'), 'generation_or_save_failed'],
])('%s is noted as %s', (error, code) => {
  expect(heartTraceError(error, 7)).toEqual({ code, at: 7 })
})
