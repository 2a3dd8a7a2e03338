import { expect, test } from 'vitest'
import { compareSeq, mergeBySeq, nextSeq } from './seq-rules'

test.each([
  ['0012', '9', 1],
  ['007', '7', 0],
  [undefined, '000', 0],
  ['9007199254740992', '9007199254740993', -1],
])('%s against %s is %i', (a, b, order) => {
  expect(Math.sign(compareSeq(a, b))).toBe(order)
})

test('the next number carries over', () => {
  expect(['0', '18', '099', '999', '1909', '9007199254740992'].map(nextSeq).join()).toBe(
    '1,19,100,1000,1910,9007199254740993',
  )
})

test('repeated and reordered messages stand once, in order', () => {
  const line = (seq: string, body = '') => ({ id: `m${seq}`, seq, body })
  expect(mergeBySeq([line('9'), line('10')], [line('11'), line('10', 'new'), line('8'), line('11')])).toEqual([
    line('8'),
    line('9'),
    line('10', 'new'),
    line('11'),
  ])
})
