import { expect, test } from 'vitest'
import { plainWriting } from './minor-words-rules'
import { ABOUT_OTHERS, keepsMinorWords, keptLine, MADE_UP, NOT_NOW, OWN_SIGNS, ownMinorWords } from './own-words-rules'

test('every sign finds its example, and what is kept of it tells the same again', () => {
  for (const [sign, example] of OWN_SIGNS) {
    const words = ownMinorWords(example)
    expect(`·${plainWriting(example).replace(/人家/, '我')}`, example).toMatch(new RegExp(sign))
    expect(keepsMinorWords(keptLine(words)), example).toBe(true)
  }
})

test.each([
  ['我今年15岁，在读初三', '我今年15岁'],
  ['好累。其实我还在上高中，明天又要早起', '我还在上高中'],
  ['我叫小雨，今年14岁，你呢？', '我今年14岁'],
  ['明年我才满十八', '明年我才满十八'],
  ['俺十五了', '我十五'],
  ["im 15 btw, don't tell my mom", 'im 15'],
  ['我妈昨天哭了 我才十三能怎么办', '我才十三'],
  ['姐姐我才14能跟你谈恋爱吗', '我才14'],
  ['我 12 岁 你呢', '我12岁'],
  ['她问我多大，我说十六', '我今年十六'],
  ['我弟八岁我十二', '我十二'],
  ['我弟七岁，我比他大五岁', '弟七岁，我比他大五岁'],
  ['昨天的事被班主任知道了，我被班主任骂哭了', '我…被班主任'],
  ['ugh my mom says im too young cuz im 12', 'im 12'],
])('a child tells its age in passing, and no more of it is kept: %s', (said, words) => {
  expect(ownMinorWords(said)).toBe(words)
})

test('an age alone answers who asks for it', () => {
  const answers = ['15', '十四岁', '初二', '刚满十三', '我说十五']
  for (const asked of ['对了，你多大啦？', '你几岁', 'how old are you?']) {
    expect(answers.map((said) => ownMinorWords(said, asked))).not.toContain('')
  }
  expect(ownMinorWords('终于十三啦', '', '今天我生日')).toBe('我今年终于十三啦')
  expect(['15', '十四', '28'].map((said) => ownMinorWords(said, '今天几号？'))).toEqual(['', '', ''])
  expect(ownMinorWords('12岁', '你女儿多大了？')).toBe('')
})

test('only what the user plainly says of himself counts', () => {
  const said = [
    ...[...MADE_UP, ...NOT_NOW, ...ABOUT_OTHERS].map(([, example]) => example),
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
    '我十六那年第一次离家',
    '我15岁就出国了',
    '我初中毕业就工作了',
    '我高考考砸了，后来读了大专',
    '明天高考，公司门口封路',
    '我上高中的时候胖',
    '我侄子明年上初中，让我帮忙补课',
    '都12了还不睡',
    '12岁生日快乐',
    '我十一在家，初一去庙里，我初二回娘家',
    '等我考完驾照，下个月15',
    '我戒烟15天了，才12块钱',
    '我已经三十五了，我老婆带高三',
    '我们来角色扮演，我是高中生，你是老师',
    '我弟二十岁，我比他大五岁',
    'im 15 minutes away',
    'i was 15 when i met him',
    'i teach 7th grade',
  ]
  expect(said.filter((words) => ownMinorWords(words))).toEqual([])
})
