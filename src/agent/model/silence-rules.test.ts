import { expect, test } from 'vitest'
import { isSilence, spokenText, unlessPassed } from './silence-rules'

test.each([
  [' \n', '', true],
  [' (空回复)\n', '', true],
  ['PASS', 'PASS', true],
  [' pass！', 'pass！', true],
  ['（PASS）', '（PASS）', true],
  ['**PASS**', '**PASS**', true],
  ['PASS（没看懂）', 'PASS（没看懂）', true],
  ['**PASS**（没看懂）', '**PASS**（没看懂）', true],
  ['PASS。\n她没问我', 'PASS。\n她没问我', true],
  ['PASS。没看懂', 'PASS。没看懂', true],
  ['PASS，没看懂', 'PASS，没看懂', true],
  ['（PASS，没看懂）', '（PASS，没看懂）', true],
  ['（沉默）…PASS', '（沉默）…PASS', true],
  ['*低头喝粥*\n\nPASS', '*低头喝粥*\n\nPASS', true],
  ['（听着）PASS，等她说', '（听着）PASS，等她说', true],
  ['（低头喝粥）', '（低头喝粥）', false],
  ['（挑眉）加班？PASS', '（挑眉）加班？PASS', false],
  ['Pass. Not tonight.', 'Pass. Not tonight.', false],
  ['PASS 不了一点', 'PASS 不了一点', false],
  ['Pass me the salt', 'Pass me the salt', false],
  ['你发了个(空回复)', '你发了个(空回复)', false],
])('%j says %j; silence: %s', (text, said, silent) => {
  expect([spokenText(text), isSilence(text)]).toEqual([said, silent])
})

test.each([
  ['话题和我关系不大。\n\nPASS', ''],
  ['不需要我接。\n（PASS）', ''],
  ['我就不插嘴了。PASS。', ''],
  ['嗯，PASS。', ''],
  ['我选择PASS。', ''],
  ['没什么想说的，PASS', ''],
  ['没什么话想接 **PASS**', ''],
  ['加班？PASS', '加班？PASS'],
  ['恭喜！科目二 PASS！', '恭喜！科目二 PASS！'],
  ['PASS 不了一点。\n好吃', 'PASS 不了一点。\n好吃'],
  ['Nope. Pass.', 'Nope. Pass.'],
])('among others %j says %j', (text, said) => expect(unlessPassed(text)).toBe(said))
