import { expect, test } from 'vitest'
import type { BranchPoint, ChatMessage } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import { ANSWERED } from '#src/voice/call/talk-rules'
import { chatLookOf } from './chat-look-rules'
import { countLater, eventText, viewHistory } from './history-view-rules'
import { dayLabel, imsgTimeLabel, wxTimeLabel } from './time-label-rules'

const at = (time: string) => Date.parse(`${time.length > 5 ? time : `2025-10-08 ${time}`}+08:00`)
const NOW = at('23:00')

/** "u" and "a" stand for the user and the role, "e" for a line of the role's. */
const chat = (rows: [who: string, time?: string][]) =>
  rows.map(([who, time], index) => ({
    id: `m${index}`,
    role: who === 'u' ? 'user' : 'assistant',
    event: who === 'e',
    content: `${index}`,
    createdAt: time ? at(time) : 0,
  })) as ChatMessage[]

const view = (
  messages: ChatMessage[],
  {
    theme = 'minimal',
    platform = 'web',
    versions = {},
    from = 0,
  }: {
    theme?: string
    platform?: PlatformName
    versions?: Record<string, number>
    from?: number
  } = {},
) => {
  const branchPoints = Object.fromEntries(
    Object.entries(versions).map(([key, count]) => [
      key,
      { versions: Array(count).fill([]), activeIndex: 1 } as unknown as BranchPoint,
    ]),
  )
  const look = chatLookOf({ platform, floral: false, theme, chatTheme: theme })
  return viewHistory({ messages, branchPoints }, from, { look, platform, now: NOW, pinned: new Set(['m1']) })
}

test('a message is read once the role has written or done anything after it', () => {
  const views = view(chat([['u'], ['a'], ['u'], ['e'], ['u']]))
  expect(views.map(({ readStatus }) => readStatus)).toEqual(['read', undefined, 'read', undefined, 'delivered'])
  expect(views.map(({ pinned }) => !!pinned)).toEqual([false, true, false, false, false])
})

test("an answered call has come through once the role's words follow", () => {
  const call = { ...chat([['e']])[0]!, role: 'user', eventLabel: ANSWERED } as ChatMessage
  const labelIn = (messages: ChatMessage[]) => view(messages)[0]!.message.eventLabel
  expect([[call], [call, ...chat([['u']])], [call, ...chat([['a']])]].map(labelIn)).toEqual([
    ANSWERED,
    ANSWERED,
    '⚡ 电话接通了',
  ])
})

test('another answer takes out of the chat what was said since, not what it replaces', () => {
  const messages = chat([['u'], ['a'], ['a'], ['u'], ['a']])
  expect([0, 1, 2, 3, 4].map((at) => countLater(messages, at))).toEqual([2, 2, 2, 0, 0])
})

test.each([
  ['the first question and its answer', [['u'], ['a'], ['u']], { __root__: 3 }, [0, 1]],
  ['a later question and its answer', [['u'], ['a'], ['u'], ['a']], { m1: 2 }, [2, 3]],
  ['a reply that the role wrote by itself', [['u'], ['a'], ['a']], { m1: 2 }, [2]],
  ['a reply that opens the chat', [['a'], ['u']], { __root__: 2 }, [0]],
  ['an answer that a deletion has put right behind its anchor', [['u'], ['a'], ['u']], { m0: 2 }, [1]],
  ['what a deletion has put behind an event', [['a'], ['e'], ['u'], ['a'], ['u']], { m0: 2 }, [2, 3]],
  ['nothing while there is one version', [['u'], ['a']], { __root__: 1 }, []],
] as [string, [string][], Record<string, number>, number[]][])('%s can be paged', (_, rows, versions, paged) => {
  const views = view(chat(rows), { versions })
  expect(views.flatMap(({ version }, index) => (version ? [index] : []))).toEqual(paged)
})

test.each([
  ['wxios', 'web', ['上午 10:00', '上午 10:09']],
  ['imsgblack', 'ios', ['今天 上午10:00', '今天 上午10:30']],
  ['imsgblack', 'android', ['今天']],
  ['minimal', 'web', []],
] as [string, PlatformName, string[]][])('in %s on %s times stand between messages', (theme, platform, labels) => {
  const messages = chat(
    [
      ['u', '10:00'],
      ['a', '10:03'],
      ['u', '10:09'],
      ['a', '10:30'],
    ].slice(0, theme === 'wxios' ? 3 : 4) as [string, string][],
  )
  expect(view(messages, { theme, platform }).flatMap(({ label }) => label ?? [])).toEqual(labels)
})

test('a role that says the same twice is shown once on a phone', () => {
  const messages = chat([
    ['u', '10:00'],
    ['a', '10:01'],
    ['a', '10:02'],
  ]).map((message) => ({ ...message, content: '雨下得好大，记得带伞。' }))
  expect(view(messages, { platform: 'android' })).toHaveLength(2)
  expect(view(messages)).toHaveLength(3)
})

test.each([
  ['00:30', '凌晨 12:30', '今天 凌晨12:30', '今天'],
  ['13:05', '中午 1:05', '今天 下午1:05', '今天'],
  ['2025-10-07 18:30', '昨天 下午 6:30', '昨天 晚上6:30', '昨天'],
  ['2025-10-05 19:00', '10月5日 晚上 7:00', '星期日 晚上7:00', '10月5日 周日'],
  ['2024-12-31 08:00', '2024年12月31日 上午 8:00', '2024年12月31日 上午8:00', '2024年12月31日 周二'],
])('%s', (time, wx, imsg, day) => {
  expect([wxTimeLabel(at(time), NOW), imsgTimeLabel(at(time), NOW), dayLabel(at(time), NOW)]).toEqual([wx, imsg, day])
})

test.each([
  ['⚡ 沈砚  拍了拍你 ⚡', '沈砚 拍了拍你'],
  ['⚡ 主动想你了', '主动消息'],
  ['⚡ ⚡', '系统事件'],
  [undefined, '系统事件'],
])('what happened as %j reads %j', (label, text) => {
  expect(eventText(label)).toBe(text)
})
