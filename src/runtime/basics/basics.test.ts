import { expect, test } from 'vitest'
import { deepClone } from './clone-rules'
import { daysBetween, localToday } from './date-rules'
import { parseModelJson } from './loose-json-rules'
import { cutText, escapeMarkup } from './text-rules'
import { numberOf, textOf } from './value-rules'

test('a copy is deep and whole, whatever its keys are called', () => {
  const original = JSON.parse('{"list":[{"text":"早"}],"none":null,"__proto__":{"kept":[1]}}')
  const copy = deepClone(original)
  expect(JSON.stringify(copy)).toBe(JSON.stringify(original))
  copy.list[0].text = '晚'
  expect(original.list[0].text).toBe('早')
})

test('days are counted on the calendar, across months and daylight saving', () => {
  expect(localToday(new Date(2026, 0, 5, 23, 59).getTime())).toBe('2026-01-05')
  expect(daysBetween('2026-03-28', '2026-03-30')).toBe(2)
  expect(daysBetween('2024-02-28', '2024-03-01')).toBe(2)
  expect(daysBetween('2026-01-02', '2026-01-01')).toBe(-1)
})

test.each([
  ['晚安🌙', 3, '晚安'],
  ['晚安🌙', 4, '晚安🌙'],
  ['抱抱👍🏽！', 4, '抱抱'],
  ['家👨‍👩‍👧', 7, '家'],
  ['心❤️', 2, '心'],
  ['🇨🇳🇫🇷', 6, '🇨🇳'],
  ['🇨🇳🇫🇷🇩🇪', 8, '🇨🇳🇫🇷'],
  ['plain', 3, 'pla'],
])('%s cut to %i leaves no half of an emoji', (text, max, cut) => {
  expect(cutText(text, max)).toBe(cut)
})

test('no name leaves its brackets', () => {
  expect(escapeMarkup(`<a title="x" id='y'>&amp;`)).toBe('&lt;a title=&quot;x&quot; id=&#39;y&#39;&gt;&amp;amp;')
  expect([0, undefined].map(escapeMarkup)).toEqual(['0', ''])
})

test('hostile values read as nothing and never throw', () => {
  const hostile = JSON.parse('{"toString":1,"valueOf":1}')
  for (const value of [hostile, [], null, undefined]) {
    expect(numberOf(value, 7)).toBe(7)
    expect(textOf(value)).toBe('')
  }
  expect(numberOf('', 7)).toBe(7)
  expect(numberOf('12.5')).toBe(12.5)
})

test.each([
  ['{"delta": +5, "at": 1e+5,}', { delta: 5, at: 100_000 }],
  ['["第一行\n第二行\\n", "",]', ['第一行\n第二行\n', '']],
  ['[{"a":"她说"别等我"，走了"},{"a":"\\"x\\""}]', [{ a: '她说"别等我"，走了' }, { a: '"x"' }]],
  ['{"a":"他说"好","再见"\n"晚安"","b":1}', { a: '他说"好","再见"\n"晚安"', b: 1 }],
  ['{"reason":"他说"晚安","delta":5}', { reason: '他说"晚安', delta: 5 }],
])('reads what a model meant by %s', (written, value) => {
  expect(parseModelJson(written)).toEqual(value)
})

test.each([
  '{"score": 50+5}',
  '{"a":"x" "b":"y"}',
  '["怕黑" "怕高"]',
  '["喜欢"猫","狗"两样"]',
  '{"a":"想他",b:"x"}',
  '{"summary":"x","entries":[{"a":"他说"好"}',
  '{"a":"他说"好","再见',
  `{"a":"${'x "y '.repeat(50_000)}`,
])('guesses nothing (%#)', (written) => {
  expect(parseModelJson(written)).toBeUndefined()
})
