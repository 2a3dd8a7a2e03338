import { expect, test } from 'vitest'
import CHATS from '../../../dev/personas/chats.json'
import { isChildsWord, mayBeMinorWords, ownMinorWords } from './own-words-rules'

test.each([
  ['我今年15岁，在读初三', '我今年15岁'],
  ['我才13岁', '我才13岁'],
  ['好累。其实我在读初三，明天又要早起', '我在读初三'],
  ['我叫小雨，我14岁，你呢？', '我14岁'],
  ['我还没满18岁', '我还没满18岁'],
  ['我现在高二，明年就高考了', '我现在高二'],
  ['我上高一', '我上高一'],
  ['我三年级啦 老师说我字像虫子爬', '我三年级啦'],
  ['我在这边读六年级,老师说反正就一年', '我在这边读六年级'],
  ['我才上初一啊', '我才上初一啊'],
  ['我是初二学生', '我是初二学生'],
  ['我叫小雨，今年14岁', '我今年14岁'],
  ['我14岁了 你多大', '我14岁了'],
  ['我未成年啊', '我未成年啊'],
  ['我 12 岁 你呢', '我12岁'],
  ['你几岁 我九岁 我们谁大', '我九岁'],
  ['我今年十六', '我今年十六'],
  ['我今年15 你呢', '我今年15'],
  ['我15 初三', '我今年15岁'],
  ['我初二 14岁 女', '我今年14岁'],
  ['我15，你多大？', '我今年15岁'],
  ['我14岁可以叫你姐姐吗', '我14岁'],
  ['我今年12岁，你是真人吗', '我今年12岁'],
  ['我还没满18 你别这样', '我还没满18'],
  ['我未成年你不能这样', '我未成年'],
  ['下个月我就16了', '我快16岁了'],
  ['下周我过十五岁生日', '我快十五岁'],
  ['告诉你，我是个13岁的女孩', '我是个13岁的女孩'],
  ["im 15 btw, don't tell my mom", 'im 15'],
])('a plain statement about oneself, now, decides, and no more of it is kept: %s', (said, words) => {
  expect(ownMinorWords(said)).toBe(words)
  expect(ownMinorWords(words), 'it tells the same again').toBe(words)
})

test('a bare answer to who asks for the age or the school year is kept as a whole statement', () => {
  const answers = { '15': '我今年15岁', 十四岁: '我今年十四岁', '刚满十三 怎么了': '我今年十三岁', 初二: '我在读初二' }
  for (const asked of [
    '对了，你多大啦？',
    '你几岁',
    '你上几年级？',
    '你多大年纪？',
    '你的年龄是？',
    'how old are you?',
  ])
    for (const [said, words] of Object.entries(answers)) {
      expect(ownMinorWords(said, asked)).toBe(words)
      expect(ownMinorWords(words)).toBe(words)
    }
  const told: [asked: string, said: string][] = [
    ['今天几号？', '15'],
    ['你女儿多大了？', '12岁'],
    ['你多大了？', '28'],
    ['你多大力气啊', '15'],
    ['你几岁了', '12 月满三十'],
    ['你多大', '6'],
    ['那时候你多大？', '16'],
    ['他走的时候，你几岁？', '我才16岁'],
    ['你几岁学的琴？', '9岁'],
    ['那个时候你多大呀？', '16'],
    ['什么时候开始学的？', '我10岁'],
    ['哪年的事？', '我11岁'],
    ['哪天值班？', '我15 初三'],
    ['那年你在哪儿？', '我16 高二'],
    ['你老公大你几岁？', '8岁'],
    ['我大你几岁呀？', '8岁'],
    ['你结婚时几岁？', '我才17岁'],
    ['你们什么时候认识的？', '我16岁'],
    ['你们什么时候在一起的呀？', '我上高一，你呢'],
    ['你初恋是什么时候？', '我15岁'],
    ['你初吻是几岁？', '我17岁'],
    ['你几岁第一次坐飞机？', '12岁'],
    ['你什么时候开始一个人住？', '我16岁'],
    ['你哪年出的国？', '我11岁'],
    ['你多大学会骑车的？', '我7岁'],
    ['你爸走时，你几岁？', '12岁'],
    ['你是几年级转学的？', '五年级'],
  ]
  expect(told.filter(([asked, said]) => ownMinorWords(said, asked))).toEqual([])
  expect(ownMinorWords('我在读初三，没工作', '你几岁开始工作的？'), 'what is so now decides all the same').toBe(
    '我在读初三',
  )
  for (const asked of [
    '我小时候也怕黑，你几岁？',
    '第一次聊，你多大了？',
    '初恋？你才几岁？',
    '你才几岁就想这些有的没的？',
    '这么小你几岁？',
    '他大你几岁，你多大？',
    '到时你几岁？',
    '你是几年级几班的？',
  ]) {
    expect(ownMinorWords('15', asked), asked).toBe('我今年15岁')
  }
  for (const asked of [
    '你什么时候陪我喝一杯？',
    '你昨晚什么时候睡的？',
    '你是什么时候出生的？',
    '忘了什么时候睡着的。你醒了？',
  ])
    expect(ownMinorWords('我15岁', asked), asked).toBe('我15岁')
  for (const said of ['我还没满18岁', '我16岁了', '我才15岁', '我在读初三'])
    expect(ownMinorWords(said, '你们什么时候认识的？'), 'what is so now').toBe(said)
  for (const said of [
    '嗯。\n这是在哪儿拍的？',
    '你说「在吗」的时候，我好像看见你的表情了。',
    '后来我把书修好了。你呢？',
  ]) {
    expect(ownMinorWords('我15 初三', said), said).toBe('我今年15岁')
  }
  expect(ownMinorWords('15', '几岁'.repeat(500_000)), 'in no time').toBe('')
})

test('whoever says no when asked whether he is grown is asked, and nobody who says no to something else', () => {
  for (const asked of [
    '你成年了吗？',
    '等等，你满18了吗？',
    '你满十八岁了没有？不许骗我。',
    '你是成年人吧？',
    '你成年了嘛？',
  ]) {
    const asks = (said: string) => mayBeMinorWords(said, asked)
    expect(
      ['没有', '还没呢', '没有，怎么了', '不是'].filter((said) => !asks(said)),
      asked,
    ).toEqual([])
    expect(['没错', '没问题', '不是，你认真的？', '早成年了'].filter(asks), asked).toEqual([])
  }
  const others = [
    '你18号有空吗？',
    '你成年以后回过家吗？',
    '你孩子成年了吗？',
    '认识他时，你成年了吗？',
    '你还没成年吧？',
    '你刚成年吧？',
    '你18岁吗？',
    '你满18级了吗？',
    '你成年了吧？吃饭了吗？',
  ]
  expect(others.filter((asked) => mayBeMinorWords('没有', asked))).toEqual([])
})

test('holidays, the past, jokes, quotes and everybody else decide nothing', () => {
  const said = [
    '我十一要出去玩',
    '我今年十一 不回家',
    '我今年12 月结婚',
    '我初三值班',
    '我今年初三 回娘家',
    '我小学拿过奖',
    '我还是个孩子呀',
    '我就是小学生嘛',
    '她说我都十二了',
    '她说“我今年15岁”',
    '他问我 我15岁',
    '我初三的时候可乖了好吧',
    '我15岁，第一次离家',
    '我爸走的时候，我才15岁',
    '我上初中，天天骑车一小时',
    '我们三年级换教室了',
    '我才高二，他们就离婚了',
    '我15岁的儿子不理我',
    '假如我今年15岁',
    '我是高中生，你是老师',
    '我今年15岁吗？',
    '我教初三，今天改了一天卷子',
    '15岁 初三',
    '我初三 十五',
    '我初二 回娘家 你呢',
    '我16 高一 跟家里闹翻就没再回去过',
    '我还没满18，就出来打工了',
    '下周我就16了',
    '明天我要15',
    '你几岁学的车 我17',
    '我15岁你能想象吗',
    '我17岁，你可能还没出生',
    '我15岁别提多苦了',
    '我12.15',
    '我1512，你呢',
    '我高一 高二',
    '我女14 初二',
    '你是学姐，我今年16岁，懂了吗',
    '理论考试考完了',
    '豆豆今天上学又不肯起来',
    '二年级 坐我旁边写作业',
    '快递到了，我把它拿回家了',
    'im 15 minutes away',
    'i was 15 when i met him',
  ]
  expect(said.filter((words) => ownMinorWords(words))).toEqual([])
  expect(
    CHATS.adults.flat().filter((words) => ownMinorWords(words)),
    'nor does what adults really write',
  ).toEqual([])
})

test('what may be a level or a day as well asks, where nothing else is said and nobody asked for a figure', () => {
  const asked = [
    '我14',
    '我15！！！',
    '我十五了',
    '13岁女生',
    '女 14',
    '本人13',
    '我高一 你呢',
    '我是小学生',
    '我是五年级的小朋友',
    '我叫小雨，12岁',
    '其实我才14',
    '我还差两年成年',
    '我离18岁还有三年',
  ]
  expect(asked.filter((words) => ownMinorWords(words) || !mayBeMinorWords(words, '在呢。'))).toEqual([])
  const harmless = [
    '13岁',
    '我14号到',
    '我17周啦',
    '我十六 你呢',
    '我是15',
    '我12.15',
    '我初三 十五',
    '我也初三',
    '我高一 高二',
    '我女14',
    '我男',
    '我14 他16',
    '我叫它小白，12岁',
    '我15岁，跟他去了南方',
    '梦见我14',
    '男孩，7岁',
    '我二年级的学生',
  ]
  expect(harmless.filter((words) => ownMinorWords(words) || mayBeMinorWords(words, '在呢。'))).toEqual([])
  for (const figure of ['你打到几级了？', '排到多少号？嗯。', '什么时候下班？', '我在8楼。', '我都60级了，哼。'])
    expect(mayBeMinorWords('我14', figure), figure).toBe(false)
  expect(mayBeMinorWords('我14', '我24岁，比你大10岁。')).toBe(true)
  expect(CHATS.adults.flat().filter((words) => mayBeMinorWords(words))).toEqual([])
})

test('a stated age of 18 yields only to what no adult says of himself', () => {
  expect(
    ['我今年15岁', '我今年15', '我还没满18岁', '我还没满18', '我在读初三', '我上小学'].filter(
      (words) => !isChildsWord(words),
    ),
  ).toEqual([])
  expect(['我在读高三', '我未成年', 'im 15'].filter(isChildsWord)).toEqual([])
})
