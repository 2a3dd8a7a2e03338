/*
 * Pins down three rules of the feed with small tables: how text splits at mentions, how ages are
 * worded, and how the stored look is read.
 */
import { expect, test } from 'vitest'
import { momentRelativeTime, readLook, splitAtMentions } from './feed-rules'

// A lone @ splits nothing, and neighbouring mentions leave empty text between them. Names end
// after twelve characters, and a moon counts as one.
test.each([
  ['@阿宁：早', ['', '阿宁', '：早']],
  ['问 @ 小满@沈砚 吧', ['问 ', '小满', '', '沈砚', ' 吧']],
  ['@，@', ['@，@']],
  ['@一二三四五六七八九十<&>', ['', '一二三四五六七八九十<&', '>']],
  [`@${'a'.repeat(11)}🌙🌙`, ['', `${'a'.repeat(11)}🌙`, '🌙']],
])('mentions in %s', (text, pieces) => {
  expect(splitAtMentions(text)).toEqual(pieces)
})

test('times are rounded down, and a clock that is ahead says "just now"', () => {
  // Built in local time, as the date shown after a full day is local too.
  const now = new Date(2026, 9, 22, 12).getTime()
  const times = [-5, 0.99, 59.9, 60, 1439, 1440].map((minutes) => momentRelativeTime(now - minutes * 60_000, now))
  expect(times).toEqual(['刚刚', '刚刚', '59 分钟前', '1 小时前', '23 小时前', '2026/10/21'])
})

// Out of range is clamped, unreadable falls back, and a stored dim of 0 counts as unset.
test.each([
  [{ alpha: null, dim: null, mode: null }, false, { alpha: 82, dim: 30, mode: 'auto' }],
  [{ alpha: '20', dim: '0', mode: 'dark' }, false, { alpha: 40, dim: 30, mode: 'dark' }],
  [{ alpha: 'x', dim: null, mode: 'x' }, true, { alpha: 82, dim: 0, mode: 'auto' }],
  [{ alpha: '300', dim: '95', mode: 'light' }, true, { alpha: 100, dim: 80, mode: 'light' }],
])('the look stored as %o, on iOS: %s', (stored, onIos, look) => {
  expect(readLook(stored, onIos)).toEqual(look)
})
