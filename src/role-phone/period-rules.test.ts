import { expect, test } from 'vitest'
import { periodStatus } from './period-rules'

const log = (startDate: string, endDate = '') => ({ id: startDate, startDate, endDate })

test.each([
  [
    'an open log, however old',
    [log('2026-08-29')],
    { inPeriod: true, cycleDay: 41, daysUntilNext: -12, activeLogId: '2026-08-29' },
  ],
  [
    'the newest log, wherever it stands',
    [log('2026-10-06', '2026-10-07'), log('2026-09-01', '2026-09-05')],
    { inPeriod: true, cycleDay: 3, daysUntilNext: 26 },
  ],
  [
    'a closed one',
    [log('2026-10-01', '2026-10-05')],
    { inPeriod: false, cycleDay: 8, daysUntilNext: 21, nextPredicted: '2026-10-29', activeLogId: '' },
  ],
  ['no log of a day to come', [log('2026-12-20'), log('2026-10-06')], { cycleDay: 3, activeLogId: '2026-10-06' }],
  ['none', [], { hasData: false, cycleDay: 0, daysUntilNext: null }],
  ['no start that is not a day', [log('2026-13-45')], { hasData: false }],
])('the cycle follows %s', (_, logs, expected) => {
  const tracker = { cycleLengthDays: 28, periodLengthDays: 5, shareWithAi: true, logs }
  expect(periodStatus(tracker, '2026-10-08')).toMatchObject(expected)
})
