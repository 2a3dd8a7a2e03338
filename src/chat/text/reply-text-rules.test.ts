import { expect, test } from 'vitest'
import { settledEnd, shownReplyText } from './reply-text-rules'

test.each([
  ['ios', '换一张。[[set_bg:G2]]好看吗[[set_av', '换一张。 好看吗'],
  ['android', '祝你生日快乐！\n祝你生日快乐！来[[express_aff', '祝你生日快乐！\n祝你生日快乐！来'],
  ['web', '我把窗留了一条缝。我把窗留了一条缝。', '我把窗留了一条缝。我把窗留了一条缝。'],
] as const)('on %s a reply that is being written reads as it will when it is stored', (platform, text, shown) => {
  expect(shownReplyText(text, platform, { partial: true })).toBe(shown)
})

test.each([
  ['a line that goes on', '下雨了，我在等', ''],
  ['a line that is over', '下雨了。\n你带伞了吗', '下雨了。\n'],
  ['what may still join the line before', '下雨了。\n嗯', ''],
  ['code that is open', '看这个：\n```js\nconst a = 1\nconst b', '看这个：\n'],
  ['code that is closed', '看：\n```js\na\n```\n这样就可以了', '看：\n```js\na\n```\n'],
])('%s', (_, text, settled) => {
  expect(text.slice(0, settledEnd(text, 0))).toBe(settled)
})
