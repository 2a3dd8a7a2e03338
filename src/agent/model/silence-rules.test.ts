import { expect, test } from 'vitest'
import { isSilence, saysPass, spokenText } from './silence-rules'

test.each([
  [' \n', '', true],
  [' (空回复)\n', '', true],
  ['PASS', 'PASS', true],
  [' pass！', 'pass！', true],
  ['（PASS）', '（PASS）', true],
  ['**PASS**', '**PASS**', true],
  ['PASS（没看懂）', 'PASS（没看懂）', true],
  ['（PASS）\n没什么想说的', '（PASS）\n没什么想说的', true],
  ['PASS。没看懂', 'PASS。没看懂', true],
  ['（PASS，没看懂）', '（PASS，没看懂）', true],
  ['Pass. Not tonight.', 'Pass. Not tonight.', false],
  ['PASS 吧，我累了', 'PASS 吧，我累了', false],
  ['你发了个(空回复)', '你发了个(空回复)', false],
])('%j says %j; silence: %s', (text, said, silent) => {
  expect([spokenText(text), isSilence(text)]).toEqual([said, silent])
})

test('PASS may grow, and more may follow it; "Pass me the salt" is something to say', () => {
  for (const text of ['“PA', '（PASS）', 'PASS（那是我的论文）', 'PASS\n<desire/>']) expect(saysPass(text)).toBe(true)
  for (const text of ['Pass me the salt', 'PASSWORD', 'P图']) expect(saysPass(text)).toBe(false)
})
