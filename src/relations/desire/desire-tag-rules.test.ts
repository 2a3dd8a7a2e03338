import { expect, test } from 'vitest'
import { createDesireTagFilter, parseDesireTag, stripDesireTags, stripPartialDesireTag } from './desire-tag-rules'

test.each([
  ['晚安。<desire delta="+3" event="none" note=""/>', { delta: 3, event: 'none', note: '' }],
  ["<desire delta='+30' event='EDGE' note=' 差 \n 一点 '/></desire>", { delta: 25, event: 'edge', note: '差 一点' }],
  ['<Desire delta=-50 event=dance note=x/>', { delta: -40, event: 'none', note: 'x' }],
  ['<desire delta="1"/>又<desire delta="很多" note="平静->心动"/>', { delta: 0, event: 'none', note: '平静->心动' }],
  ['没有标签 <design/>', null],
])('reads the last tag of %s', (text, tag) => {
  expect(parseDesireTag(text)).toEqual(tag)
})

test.each([
  ['晚安。  \n<desire delta="+3" event="none" note="a>b"/></desire>\n', '晚安。'],
  ['晚安。<desire delta="+3" note="说"好""/>', '晚安。'],
  ['晚安。<desire delta="+3', '晚安。'],
  ['晚安。<des', '晚安。'],
  ['晚安 >_<', '晚安 >_<'],
])('takes the tag out of %s', (text, rest) => {
  expect(stripDesireTags(text)).toBe(rest)
})

test('a tag never shows while it streams, nor when the reply starts again', () => {
  const filter = createDesireTagFilter()
  const reply = '1 < 2，>_< 晚安。<desire delta="+3" event="none" note="静->动"/></desire>好梦'
  let full = ''
  let pieces = ''
  for (const character of reply) {
    full += character
    const shown = filter(character, full)
    pieces += shown.piece
    expect(shown.fullText).toBe(pieces)
    expect(stripPartialDesireTag(full)).toBe(pieces)
    expect('1 < 2，>_< 晚安。好梦'.startsWith(pieces)).toBe(true)
  }
  expect(pieces).toBe('1 < 2，>_< 晚安。好梦')
  expect(filter('早', '早')).toEqual({ piece: '早', fullText: '早' })
})
