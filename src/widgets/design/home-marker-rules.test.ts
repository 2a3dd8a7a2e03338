import { expect, test } from 'vitest'
import { parseHomeMarkers, stripHomeMarkers } from './home-marker-rules'

test('markers are found however they are spelt, in their order', () => {
  const text = '[[ Design_Home ： 放一张大照片 ]]好[[UNDO_HOME]][[set_page_bg: 耳边 : g 2]][[set_page_bg:Ear:默认]]'
  expect(parseHomeMarkers(text)).toEqual([
    { kind: 'design', instruction: '放一张大照片' },
    { kind: 'undo' },
    { kind: 'bg', page: 'ear', code: 'G2' },
    { kind: 'bg', page: 'ear', code: 'DEFAULT' },
  ])
  expect(stripHomeMarkers(text)).toBe('好')
  expect(parseHomeMarkers(`[[design_home:${'大'.repeat(300)}]]`)).toEqual([
    { kind: 'design', instruction: '大'.repeat(200) },
  ])
})

test.each([
  ['改好了 [[undo_home]] 看看', '改好了 看看', '改好了 看看'],
  ['[[set_page_bg:客厅:G2]]换了', '换了', '换了'],
  ['[[design_home: ]]嗯', '嗯', '嗯'],
  ['[[笑]] [[看，[[undo_home]]', '[[笑]] [[看，', '[[笑]] [[看，'],
  ['换了[[und', '换了[[und', '换了'],
  ['换了[[set_page_bg：耳边：G', '换了[[set_page_bg：耳边：G', '换了'],
  ['换了\n[[undo_home]', '换了\n[[undo_home]', '换了'],
  ['换了[', '换了[', '换了'],
  ['嗯[笑 [[design_home:放[大', '嗯[笑 [[design_home:放[大', '嗯[笑'],
  ['嗯[笑', '嗯[笑', '嗯[笑'],
  ['两个  空格', '两个  空格', '两个  空格'],
  ['看[1]  这里', '看[1]  这里', '看[1]  这里'],
])('%j is shown as %j, and as %j while it is written', (text, whole, partial) => {
  expect(stripHomeMarkers(text)).toBe(whole)
  expect(stripHomeMarkers(text, { partial: true })).toBe(partial)
  if (whole === text) expect(parseHomeMarkers(text)).toEqual([])
})

test('an endless marker costs no time', () => {
  const begun = performance.now()
  for (const text of [
    '[['.repeat(10_000),
    `[[design_home:${' '.repeat(20_000)}`,
    `[[undo_home${' \n'.repeat(10_000)}`,
  ]) {
    parseHomeMarkers(text)
    stripHomeMarkers(text, { partial: true })
  }
  expect(performance.now() - begun).toBeLessThan(1000)
})
