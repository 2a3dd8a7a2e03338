import { expect, test } from 'vitest'
import CHATS from '../../../dev/personas/chats.json'
import {
  AGE_TOLD,
  ageIn,
  CHILDS_DAY,
  isChildsWord,
  mayTellAge,
  parseAgeAnswer,
  plainAgeIn,
  SIGNS,
  STATEMENTS,
} from './own-words-rules'

test('whatever may tell the age of a child is picked, and of an adult hardly a message', () => {
  const rows = [...SIGNS, ...AGE_TOLD, ...CHILDS_DAY]
  expect(rows.filter(([sign, example]) => !new RegExp(sign).test(example) || !mayTellAge(example))).toEqual([])
  const said = [
    '我今年15岁，在读初三',
    '好累。其实我在读初三，明天又要早起',
    '我才十三捏',
    '我 12 岁 你呢',
    '我15初三',
    '我在这边读六年级,老师说反正就一年',
    '我是小学生嘛',
    '我还没满18岁',
    '我未成年你不能这样',
    '下个月我就16了',
    '我是2012年的',
    '我叫小雨，12岁',
    '14岁，女',
    '初二党路过',
    '刚上高一好累',
    '我就是女高啊',
    '本人jk，勿扰',
    'dk一枚 打球的',
    "im 15 btw, don't tell my mom",
    "i'm in 8th grade",
  ]
  expect(said.filter((words) => !mayTellAge(words))).toEqual([])
  const asked = ['你多大啦？', '你成年了吗', '你是哪年的？', '你是大学生吗？', 'How old are you?']
  expect(asked.filter((question) => !mayTellAge('没有', question))).toEqual([])
  const others = [
    'jk lol',
    '我穿jk好看吗',
    '我的jk到了',
    '我女高音声部的',
    '我14号到',
    '我16.5元买的',
    '我十一要出去玩',
    '快递到了',
    '我妹妹初二',
    '我今年15岁。'.repeat(100),
  ]
  expect(others.filter((words) => mayTellAge(words, '今天几号？'))).toEqual([])
  const adults = CHATS.adults.flat()
  expect(adults.filter((words) => mayTellAge(words)).length / adults.length).toBeLessThan(0.02)
})

test('only a plain statement about oneself, now, is believed', () => {
  expect(STATEMENTS.filter(([sign, example]) => !new RegExp(sign).test(example) || !plainAgeIn(example))).toEqual([])
  const plain = {
    我今年12岁: '我今年12岁',
    '我叫小雨，今年14岁，你呢？': '我今年14岁',
    我读初二: '我读初二',
    '我才15岁！': '我才15岁',
    '我 12 岁': '我12岁',
    我是初中生: '我是初中生',
    我还没满18: '我还没满18',
    '好累，我现在高二': '我现在高二',
  }
  for (const [said, words] of Object.entries(plain)) {
    expect(plainAgeIn(said), said).toBe(words)
    expect(ageIn(words), 'what is kept of it tells the same again').not.toBe('')
  }
  const others = [
    '我爸走得早，我才八岁，我妈一个人把我带大的',
    '我上初二，他坐我后面',
    '我今年12月结婚',
    '我今年十一不回家',
    '我初三值班',
    '我初三',
    '我十五岁那年',
    '我现在三年级，霍格沃茨那个游戏',
    '帮我润色：“我今年十二岁，住在海边。”',
    '我14号到',
    '我教初三',
    '我家老大今年12岁',
    '我今年28岁',
  ]
  expect(others.filter((said) => plainAgeIn(said))).toEqual([])
  expect(CHATS.adults.flat().filter((said) => plainAgeIn(said))).toEqual([])
})

test.each([
  ['1', '1'],
  ['用户说“我今年15岁”，所以选 1', '1'],
  ['15 岁？1 还是 2</think>\n答案：3。', '3'],
  ['3：讲的是上初 1 的女儿', '3'],
  ['抱歉，我不能回答', '2'],
])('the answer of a model is read: %s', (answer, meant) => {
  expect(parseAgeAnswer(answer)).toBe(meant)
})

test('what earlier versions have kept of a child goes on counting', () => {
  const kept = [
    '我今年十六',
    '我现在14',
    '我在读初三',
    '我未成年',
    '我没满18嘞',
    '我在一中读高二',
    '我快16岁了',
    'im 15',
  ]
  expect(kept.filter((words) => !ageIn(words))).toEqual([])
  expect(ageIn('在老家，初三回来')).toBe('初三')
  expect(['我十一要', '我穿了校服', '我长大了', '别叫我宝宝'].filter((words) => ageIn(words))).toEqual([])
})

test('a stated age of 18 yields only to what no adult says of himself', () => {
  const childs = ['我今年15岁', '我今年15', '我还没满18岁', '我还没满18', '我在读初三', '我上小学']
  expect(childs.filter((words) => !isChildsWord(words))).toEqual([])
  expect(['我在读高三', '我未成年', 'im 15'].filter(isChildsWord)).toEqual([])
})
