import { expect, test } from 'vitest'
import { isSilence, spokenText } from './silence-rules'

test.each([
  [' \n', '', true],
  [' (空回复)\n', '', true],
  ['PASS', 'PASS', true],
  [' pass！', 'pass！', true],
  ['PASS。。', 'PASS。。', false],
  ['PASS 吧，我累了', 'PASS 吧，我累了', false],
  ['你发了个(空回复)', '你发了个(空回复)', false],
])('%j says %j; silence: %s', (text, said, silent) => {
  expect([spokenText(text), isSilence(text)]).toEqual([said, silent])
})
