import { expect, test } from 'vitest'
import { type JournalEntry, readingOrder, splitIntoPages } from './reading-rules'

test.each([0, 1, 2, 300, 511, 512, 513, 1400, 5000])('pages of %i characters give the text back whole', (room) => {
  const text = '雨😊 a\n'.repeat(300)
  const fits = (slice: string) => [...slice].length <= room
  const slices = splitIntoPages(text, fits)
  for (const guess of [0, room - 1, room, room + 7]) expect(splitIntoPages(text, fits, () => guess)).toEqual(slices)
  expect(slices.join('')).toBe(text)
  expect(slices).toHaveLength(Math.ceil(1500 / Math.max(1, room)))
  expect(slices.filter((slice) => /\p{Surrogate}/u.test(slice))).toEqual([])
})

test.each([
  ['今天下雨。回家', 4, ['今天下', '雨。回家']],
  ['他说：「好。」走了', 5, ['他说：「', '好。」走了']],
  ['爱你❤️。回家', 4, ['爱你', '❤️。回', '家']],
  ['等。。。。。。', 4, ['等。。。', '。。。']],
  ['。。', 1, ['。', '。']],
])('%s: a page begins with no ending sign, tears no emoji and is never left empty for it', (text, room, pages) => {
  expect(splitIntoPages(text, ({ length }) => length <= room)).toEqual(pages)
})

test('the oldest comes first with its replies behind it; a reply without its page stands on its own day', () => {
  const entry = (id: string, date: string, content: string, replyTo?: string): JournalEntry => ({
    id,
    date,
    content,
    replyTo,
    createdAt: id.charCodeAt(0),
  })
  const order = readingOrder(
    [
      entry('e', '2026-03-09', '再回', 'd'),
      entry('d', '2026-03-09', '回信', 'a'),
      entry('c', '2026-03-02', '孤信', 'gone'),
      entry('b', '2026-03-01', ''),
      entry('a', '2026-03-01', '一二三'),
    ],
    (text) => splitIntoPages(text, ({ length }) => length <= 2),
  )
  expect(order.map(({ entry, text, part, total, reply }) => [entry.id, text, part, total, reply])).toEqual([
    ['a', '一二', 0, 2, false],
    ['a', '三', 1, 2, false],
    ['d', '回信', 0, 0, true],
    ['e', '再回', 0, 0, true],
    ['b', '', 0, 1, false],
    ['c', '孤信', 0, 1, true],
  ])
})
