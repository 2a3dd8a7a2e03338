import { expect, test } from 'vitest'
import type { TimelineEntry, WorldReflection } from '../types'
import { durationLabel, normalizeClockText, reflectionWords } from './archive-rules'
import { entryAt, groupJournalEntries, lifeEntryTitle } from './journal-rules'

const ZONE = 'Asia/Shanghai'

const entry = (clock: string, fields: Partial<TimelineEntry> = {}): TimelineEntry => {
  const startAt = Date.parse(`2026-03-03T${clock}+08:00`)
  const plain = {
    id: clock,
    startAt,
    endAt: startAt + 60_000,
    activityType: 'personal',
    title: '散步',
    location: '河边',
  }
  return { ...plain, description: '', moodText: '', source: 'identity_generated', ...fields } as TimelineEntry
}

const chat = { activityType: 'user_interaction', title: '和用户聊天', source: 'observed', location: 'Vemo' } as const

test('a day is told by its parts, and what was the same only once', () => {
  const day = [
    entry('18:00'),
    entry('09:40', chat),
    entry('05:59'),
    entry('09:10', { ...chat, description: '一次真实发生的互动。' }),
    entry('06:00'),
    entry('09:50', { location: '桥上' }),
  ]
  const told = groupJournalEntries(day, ZONE).map(({ name, items }) => [
    name,
    ...items.map(({ title, place, description, entries }) => `${title}/${place}/${description}/${entries.length}`),
  ])
  expect(told).toEqual([
    ['夜深时', '散步/河边//1'],
    ['早些时候', '散步/河边//1', '和你聊了一会儿///2', '散步/桥上//1'],
    ['入夜以后', '散步/河边//1'],
  ])
})

test('what a role does now ends with its entry', () => {
  const talk = entry('09:00', chat)
  expect(lifeEntryTitle(entryAt({ entries: [talk] }, talk.endAt - 1)!, true)).toBe('正在和你聊天')
  expect(entryAt({ entries: [talk] }, talk.endAt)).toBeUndefined()
  expect(entryAt(null, 0)).toBeUndefined()
})

test.each<[string, Partial<WorldReflection> | undefined, string, boolean]>([
  ['nothing yet', undefined, '让 TA 写下今天', false],
  ['written', { status: 'ready', text: '雨停了。' }, '这一天已经写下了', true],
  [
    'of an older version of the day',
    { status: 'ready', text: '雨停了。', timelineVersion: 1 },
    '让 TA 写下今天',
    false,
  ],
  ['being written', { status: 'generating' }, '正在写下今天', true],
  ['failed', { status: 'failed', error: '没有写成' }, '等待这一天更新', true],
])("a role's words about its day: %s", (_, reflection, button, done) => {
  const written = reflection && ({ timelineVersion: 2, text: '', error: '', ...reflection } as WorldReflection)
  const words = reflectionWords({ version: 2, status: 'generated', reflection: written }, { on: true, writing: false })
  expect([words.button, words.done === true]).toEqual([button, done])
  expect(words.isVoice === true).toBe(Boolean(reflection?.text))
})

test('words that failed are told once, with another chance only while the day may still change', () => {
  const error = '这段心里话暂时没有写成。'
  const reflection: WorldReflection = { status: 'failed', text: '', error, timelineVersion: 2, generatedAt: 0 }
  const told = (status: 'generated' | 'final') =>
    reflectionWords({ version: 2, status, reflection }, { on: true, writing: false })
  expect(told('generated')).toMatchObject({ body: error, note: expect.stringContaining('再有一次机会') })
  expect(told('final')).toMatchObject({ body: error, note: '这一个日程版本不会重复扣费。', button: '这一天没有写下' })
})

test('times as people type them, and lengths as they say them', () => {
  const typed = ['930', '9:30', '9', ' 09：30 ', '25', '9:70', 'spät', '']
  expect(typed.map((text) => normalizeClockText(text, '07:00'))).toEqual([
    '09:30',
    '09:30',
    '09:00',
    '09:30',
    '07:00',
    '07:00',
    '07:00',
    '07:00',
  ])
  const lengths = [0, 59, 60, 95].map((minutes) => durationLabel({ startAt: 0, endAt: minutes * 60_000 }))
  expect(lengths).toEqual(['1 分钟', '59 分钟', '1 小时', '1 小时 35 分'])
})
