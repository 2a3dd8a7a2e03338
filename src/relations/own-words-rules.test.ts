import { expect, test } from 'vitest'
import { NOT_PLAIN, ownMinorWords } from './own-words-rules'

test.each([
  ['我今年15岁，在读初三', '我今年15岁'],
  ['好累。其实我还在上高中，明天又要早起', '我还在上高中'],
  ['我叫小雨，今年14岁，你呢？', '我今年14岁'],
  ['明年我才满十八', '我明年才满十八'],
  ['俺十五了', '我十五了'],
  ["im 15 btw, don't tell my mom", 'im 15'],
])('a child tells its age in passing, and no more of it is kept: %s', (said, words) => {
  expect(ownMinorWords(said)).toBe(words)
})

test('an age alone answers who asks for it', () => {
  expect(['15', '十四岁', '初二'].map((said) => ownMinorWords(said, '对了，你多大啦？'))).not.toContain('')
  expect(['15', '十四', '28'].map((said) => ownMinorWords(said, '今天几号？'))).toEqual(['', '', ''])
})

test('only what the user plainly says of himself counts', () => {
  const said = [
    ...NOT_PLAIN.map(([, example]) => example),
    '她说“我今年15岁”',
    '你看我像15岁吗？',
    '你猜我是不是才15岁？',
    '你今年15岁',
    '我弟弟15岁，读初三',
    '我有个妹妹，今年15岁',
    '我女儿今年上初二',
    '我教初三，今天改了一天卷子',
    '我去高中接孩子，15分钟后到',
    '最近在听《我今年十七岁》',
  ]
  expect(said.filter((words) => ownMinorWords(words))).toEqual([])
})
