import { expect, test } from 'vitest'
import { framedFile, withoutLongFiles } from './file-text-rules'
import { type MarkdownPart, parseMarkdown } from './markdown-rules'
import { settledEnd } from './reply-text-rules'
import { splitSentenceBubbles, withoutOpening } from './sentence-rules'

/** Bold as <text>, code as {text}, a block as [source], one that is a page as [[source]]. */
const spell = (parts: MarkdownPart[]): string =>
  parts
    .map((part) => {
      if ('block' in part) return part.block.page ? `[[${part.block.source}]]` : `[${part.block.source}]`
      return part.runs
        .map(({ text, bold, code }) => {
          const words = code ? `{${text}}` : text
          return bold ? `<${words}>` : words
        })
        .join('')
    })
    .join('')

test.each([
  ['**别急**，用 `fetch` 就好', '<别急>，用 {fetch} 就好'],
  ['**用 `npm` 装**', '<用 ><{npm}>< 装>'],
  ['2 ** 3 ** 4\n**没写完', '2 < 3 > 4\n**没写完'],
  ['```js\nconst a = `b` ** 2 ** 3\n```\n好了', '[const a = `b` ** 2 ** 3\n]\n好了'],
  ['```HTML\n<p>雨</p>\n```', '[[<p>雨</p>\n]]'],
  ['```\n  <!doctype html>\n```', '[[  <!doctype html>\n]]'],
  ['```css\np {}```尾巴', '[p {}]尾巴'],
  ['还没写完```js\nlet a', '还没写完```js\nlet a'],
])('%j reads %j', (text, read) => {
  expect(spell(parseMarkdown(text))).toBe(read)
})

test.each([
  ['你好。我在。嗯', ['你好。我在。嗯'], ['你好。', '我在。', '嗯']],
  [
    '站到棚子里面去。这种雨下不久！！',
    ['站到棚子里面去。', '这种雨下不久！！'],
    ['站到棚子里面去。', '这种雨下不久！！'],
  ],
  ['……好吧。', ['……好吧。'], ['……好吧。']],
  ['要买的东西\n鸡蛋\n盐。\n\n醋', ['要买的东西\n鸡蛋\n盐。\n醋'], ['要买的东西', '鸡蛋', '盐。', '醋']],
  ['12\n7\n30。对！', ['12\n7\n30。对！'], ['12', '7', '30。', '对！']],
  ['……\n\n  第二行的话~  ', ['……', '第二行的话~'], ['……', '第二行的话~']],
  [
    '给你做了一个：\n```js\na。b。\n```\n嗯',
    ['给你做了一个：', '```js\na。b。\n```', '嗯'],
    ['给你做了一个：', '```js\na。b。\n```', '嗯'],
  ],
])('%j has a bubble for each sentence', (text, joined, single) => {
  const texts = (joinShort: boolean) => splitSentenceBubbles(text, { joinShort }).map((piece) => piece.text)
  expect(texts(true)).toEqual(joined)
  expect(texts(false)).toEqual(single)
})

test.each([
  ['（他笑了一下。）“你来了。”他撑开伞。', '（他笑了一下。）|“你来了。”|他撑开伞。'],
  ['“他问：‘真的吗？！’……然后走了。”她叹气。', '“他问：‘真的吗？！’……|然后走了。”|她叹气。'],
  ['他愣住了。“……你怎么来了？”（……）她没有说话。', '他愣住了。|“……你怎么来了？”|（……）她没有说话。'],
  ['"你来了。"他撑开伞。"走吧，回家。"', '"你来了。"|他撑开伞。|"走吧，回家。"'],
  [`"Did he say 'Really?'" she asked! "I don't know..."`, `"Did he say 'Really?'"|she asked!|"I don't know..."`],
  ['* *他笑了笑。*你终于来了。*撑开伞。*', '* *他笑了笑。*|你终于来了。|*撑开伞。*'],
  ['**你终于来了！**他把灯打开。**坐吧！喝点什么？**', '**你终于来了！**|他把灯打开。|**坐吧！喝点什么？**'],
  [
    '看看https://shop.test/item?id=3;a=1#!/b 3~5点到!你在家吗?',
    '看看https://shop.test/item?id=3;a=1#!/b 3~5点到!|你在家吗?',
  ],
  ['赢了!!!MVP是你', '赢了!!!|MVP是你'],
  ['”没有开头。”他说完了。“没有结尾。他走了。', '”没有开头。”|他说完了。|“没有结尾。|他走了。'],
])('%j is cut behind what closes', (text, bubbles) => {
  expect(
    splitSentenceBubbles(text)
      .map((piece) => piece.text)
      .join('|'),
  ).toBe(bubbles)
})

test('while a reply is written, no words leap from one bubble to the next', () => {
  const reply =
    '（他笑了。）“你来了。”他说。"坐。"她点头。“……嗯。”\n**你来了！快坐。**好的……那*走吧！*好！\n嗯。\n12\n7\n要买\n鸡蛋\n牛奶和洗衣液\n盐\n“真的？！”……他愣住了。\n\n沈砚\n\n第二章\n\n天亮了。'
  let before: string[] = []
  for (let length = 1; length <= reply.length; length += 1) {
    const soFar = reply.slice(0, length)
    const end = settledEnd(soFar, 0)
    const now = [
      ...splitSentenceBubbles(soFar.slice(0, end)),
      ...splitSentenceBubbles(withoutOpening(soFar.slice(end))),
    ]
    const kept = before.map((words, at) => now[at]?.text.slice(0, at < before.length - 1 ? undefined : words.length))
    expect(kept, soFar).toEqual(before)
    before = now.map((piece) => piece.text)
  }
  expect(before).toEqual(splitSentenceBubbles(reply).map((piece) => piece.text))
})

test.each(['```a', '`', '**', '…', '。a', '中文 ', '[[set_bg:', '“…', '"。', '。”', '**a！', '。好\n'])(
  '100,000 signs of %j take no time',
  (sign) => {
    const text = sign + sign.slice(-1).repeat(50_000) + sign.repeat(50_000 / sign.length)
    const start = performance.now()
    parseMarkdown(text)
    splitSentenceBubbles(text)
    // Going over the text again for each sign would take many times longer; a busy computer does not.
    expect(performance.now() - start).toBeLessThan(2000)
  },
)

test('a long document is drawn by its name, a short one whole', () => {
  const [long, short] = [framedFile('雨.txt', '雨。'.repeat(400)), framedFile('伞.txt', '伞。')]
  expect(withoutLongFiles(`看看\n\n${long}\n\n${short}`)).toBe(`看看\n\n[文件：雨.txt]\n（正文 800 字）\n\n${short}`)
})
