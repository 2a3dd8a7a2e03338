import { expect, test } from 'vitest'
import { parsePersonaAnswer } from './persona-reading-rules'

test.each([
  ['1, 3', [0, 2]],
  ['[2]', [1]],
  ['0', []],
  ['', null],
  ['我不能回答', null],
  ['第 2 句', null],
  ['2，9', null],
])('of three sentences the answer %j names %j', (answer, places) => {
  expect(parsePersonaAnswer(answer, ['一', '二', '三'])).toEqual(places)
})
