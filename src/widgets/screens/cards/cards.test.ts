import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnniversaryItem, WidgetBind, WidgetData, WidgetKind, WidgetSize } from '../../types'
import { WIDGET_KINDS } from '../../widget-rules'
import { WIDGET_RENDERERS } from './renderers'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 21, 42) })
})
afterEach(() => {
  vi.useRealTimers()
})

/** What one reads in a template, its attributes left out. */
const wordsOf = (drawn: unknown): string => {
  if (Array.isArray(drawn)) return drawn.map(wordsOf).join('')
  if (typeof drawn === 'string' || typeof drawn === 'number') return String(drawn)
  const { strings, values } = (drawn ?? {}) as { strings?: string[]; values?: unknown[] }
  if (!strings || !values) return ''
  return strings.map((piece, at) => piece + wordsOf(values[at])).join('')
}

const read = <Kind extends WidgetKind>(kind: Kind, size: WidgetSize, data: WidgetData[Kind], bind: WidgetBind = {}) =>
  wordsOf(WIDGET_RENDERERS[kind](size, data, bind))
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

test('every kind says something in each of its sizes when there is nothing yet', () => {
  const nothing: WidgetData = {
    'recent-chat': { entries: [], none: '还没有对话' },
    mood: { today: null, week: [] },
    diary: { entries: [] },
    calendar: { monthDays: [], events: [] },
    anniversary: { items: [] },
    moments: { latest: null, unread: 0 },
    gomoku: { board: null, moves: 0, active: true, result: '' },
    photo: { url: null },
  }
  for (const kind of Object.keys(nothing) as WidgetKind[]) {
    for (const size of WIDGET_KINDS[kind].sizes) expect(read(kind, size, nothing[kind]), `${kind} ${size}`).toBeTruthy()
  }
  expect(read('mood', 'xs', nothing.mood)).toContain('今晚想说点什么')
  expect(read('mood', 'xs', nothing.mood)).not.toContain('？')
  expect(read('mood', 'hs', nothing.mood)).toContain('今晚想说点什么？')
  expect(read('photo', 'm', nothing.photo)).toBe('留一张喜欢的风景')
  expect(read('photo', 'l', nothing.photo)).toContain('轻点添加照片 · 仅保存在本机')
})

test('a chat that is gone gives way to the newest one', () => {
  const entry = { kind: 'conv' as const, title: '', avatar: '', at: Date.now(), unread: 0, message: '在吗' }
  const entries = [
    { ...entry, id: 'a', name: '沈砚' },
    { ...entry, id: 'b', name: '小满' },
  ]
  expect(read('recent-chat', 'hs', { entries, none: '' }, { conversationId: 'b' })).toContain('小满')
  expect(read('recent-chat', 'hs', { entries, none: '' }, { conversationId: 'gone' })).toContain('沈砚')
  expect(read('recent-chat', 'tall', { entries, none: '' }, { conversationId: 'b' })).toMatch(/小满.*沈砚/)
  expect(read('recent-chat', 'tall', { entries: entries.slice(1), none: '' })).toContain('21:42')
})

test.each<[changes: Partial<AnniversaryItem>, said: string[]]>([
  [{ isToday: true, daysUntil: 0, years: 3 }, ['今天', '6月1日 · 第 3 年']],
  [{ years: 3 }, ['82 天后', '6月1日 · 第 4 年']],
  [{ repeat: false, years: 3 }, ['82 天后', '6月1日']],
  [{ repeat: false, daysUntil: -365 }, ['已过', '6月1日']],
])('an anniversary with %o', (changes, said) => {
  const item = { id: '1', title: '初见', date: '2023-06-01', daysUntil: 82, isToday: false, repeat: true, years: 0 }
  expect(read('anniversary', 's', { items: [{ ...item, ...changes }] })).toBe(`纪念日 ${said[0]} 初见 ${said[1]}`)
})

test('a post without words tells what it was, and many new ones are not counted out', () => {
  const latest = { author: '南屿', content: '', image: '', hasImage: true, at: Date.now() }
  expect(read('moments', 's', { latest, unread: 120 })).toBe('朋友圈 99+ 条新动态 南屿 · 21:42 分享了一张图片')
  const voice = { ...latest, hasImage: false }
  expect(read('moments', 's', { latest: voice, unread: 0 })).toBe('朋友圈 南屿 · 21:42 分享了一条语音')
})

test.each([
  [{ moves: 0 }, '还没开局', '开一局'],
  [{ moves: 9 }, '对局中 · 第 9 手', '继续对局'],
  [{ moves: 9, active: false, result: 'assistant' }, '上一局 TA 赢了', '开一局'],
  [{ moves: 9, active: false, result: 'constructor' }, '上一局已结束', '开一局'],
])('a game with %o', (changes, status, action) => {
  const game = { board: null, active: true, result: '', ...changes }
  expect(read('gomoku', 'm', game)).toBe(`五子棋 ${status} ${action} ›`)
})
