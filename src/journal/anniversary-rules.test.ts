import { expect, test } from 'vitest'
import { decorateAnniversary } from './anniversary-rules'

test.each([
  ['2020-12-31', true, '2026-12-31', { isToday: true, daysUntil: 0, years: 6 }],
  ['2020-12-31', true, '2027-01-01', { isToday: false, daysUntil: 364, years: 6 }],
  ['2020-02-29', true, '2026-02-28', { isToday: true, daysUntil: 0, years: 6 }],
  ['2020-02-29', true, '2028-02-28', { isToday: false, daysUntil: 1, years: 8 }],
  ['2026-10-01', false, '2026-10-08', { isToday: false, daysUntil: -7, years: 0 }],
  ['2027-10-08', true, '2026-10-08', { isToday: true, daysUntil: 0, years: 0 }],
])('%s (every year: %s) on %s', (date, repeat, today, expected) => {
  const anniversary = { id: '1', characterId: 'lin', title: '', date, repeat, note: '', createdAt: 1 }
  expect(decorateAnniversary(anniversary, today)).toMatchObject(expected)
})
