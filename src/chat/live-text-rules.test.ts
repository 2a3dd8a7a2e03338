import { expect, test } from 'vitest'
import { settledEnd } from './live-text-rules'

test.each([
  ['a line that goes on', '下雨了，我在等', ''],
  ['a line that is over', '下雨了。\n你带伞了吗', '下雨了。\n'],
  ['what may still join the line before', '下雨了。\n嗯', ''],
  ['code that is open', '看这个：\n```js\nconst a = 1\nconst b', '看这个：\n'],
  ['code that is closed', '看：\n```js\na\n```\n这样就可以了', '看：\n```js\na\n```\n'],
])('%s', (_, text, settled) => {
  expect(text.slice(0, settledEnd(text, 0))).toBe(settled)
})
