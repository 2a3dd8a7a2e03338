import { expect, it } from 'vitest'
import { decorateAnniversary } from '#src/journal/anniversary-rules'
import type { Anniversary, CalendarEvent, Mood } from '#src/runtime/types'
import { anniversaryData, calendarData, calendarWindow, chatChoices, moodData } from './data-rules'

const now = new Date(2026, 2, 11, 15).getTime()

it('counts the returns of a yearly day, and lets what is over stand last', () => {
  const dates: [string, boolean][] = [
    ['2023-06-01', true],
    ['2023-03-11', true],
    ['2023-01-05', true],
    ['2025-03-11', false],
    ['2026-03-01', false],
    ['2026-12-31', true],
  ]
  const all = dates
    .map(([date, repeat]) => decorateAnniversary({ id: date, title: '', date, repeat } as Anniversary, '2026-03-11'))
    .sort((one, other) => one.daysUntil - other.daysUntil)
  expect(anniversaryData(all, now).items.map(({ date, years }) => [date, years])).toEqual([
    ['2023-03-11', 3],
    ['2023-06-01', 2],
    ['2026-12-31', 0],
    ['2023-01-05', 3],
    ['2026-03-01', 0],
    ['2025-03-11', 1],
  ])
})

it('shows the week of moods', () => {
  const mood = (date: string, emoji: string) => ({ date, emoji, note: '' }) as Mood
  const { today, week } = moodData([mood('2026-03-11', '😊'), mood('2026-03-05', '😴'), mood('2026-03-04', '😤')], now)
  expect(today?.emoji).toBe('😊')
  expect(week.map(({ day, emoji }) => day + emoji).join(' ')).toBe('四😴 五 六 日 一 二 三😊')
})

it('marks the days of this month, and lists what is still to come', () => {
  const event = (month: number, day: number, title = '看海') => {
    const startAt = new Date(2026, month, day, 12).getTime()
    return { title, startAt, endAt: startAt + 3_600_000 } as CalendarEvent
  }
  const events = [event(2, 2), event(2, 2), event(2, 11), event(2, 12, ''), event(3, 2), event(4, 1), event(4, 2)]
  const { monthDays, events: coming } = calendarData(events, now)
  expect(monthDays).toEqual([2, 11, 12])
  expect(coming.map(({ title }) => title)).toEqual(['未命名日程', '看海', '看海'])
  expect(calendarWindow(now)).toEqual([new Date(2026, 2, 1), new Date(2026, 5, 9)])
})

it('tells several chats with one role apart', () => {
  const chat = (id: string, name: string, title: string, daysAgo: number, kind: 'conv' | 'group' = 'conv') => ({
    ...{ id, name, title, kind, avatar: '', unread: 0, message: '' },
    at: now - daysAgo * 86_400_000,
  })
  const entries = [
    chat('a', '阿宁', '在吗', 0),
    chat('b', '阿宁', '在吗', 1),
    chat('c', '阿宁', '', 8),
    chat('d', '沈砚', '下雨了', 9),
    chat('e', '沈砚', '', 9, 'group'),
  ]
  expect(chatChoices(entries, now).map(({ name }) => name)).toEqual([
    '阿宁 · 15:00 · 在吗',
    '阿宁 · 昨天 · 在吗',
    '阿宁 · 3月3日',
    '沈砚',
    '沈砚（群聊）',
  ])
})
