import { expect, test } from 'vitest'
import { parseChosenParts } from './persona-reading-rules'

test.each([
  ['1, 3', [0, 2]],
  ['[2]', [1]],
  ['0', []],
  ['1\n3\n\n其余只讲角色自己。', [0, 2]],
  ['1\n拿不准的还有第 3 句', null],
  ['', null],
  ['我不能回答', null],
  ['第 2 句', null],
  ['2，9', null],
])('of three sentences the answer %j names %j', (answer, places) => {
  expect(parseChosenParts(answer, ['一', '二', '三'])).toEqual(places)
})
