import { expect, test } from 'vitest'
import { isMinorCharacter } from './minor-rules'

const wronglyJudged = (personas: string[], minor: boolean) =>
  personas.filter((prompt) => isMinorCharacter({ prompt }) !== minor)

test('personas of minors are recognised however their age is written', () => {
  const minors = [
    '姓名：林小雨\n年龄：16\n性别：女\n性格：活泼',
    '你叫阿澈，16岁，是我的同桌。',
    '她今年十六，刚转学过来。',
    '１７岁的少年，爱打篮球',
    '十 六岁，十七周岁生日快到了',
    '十五六岁的样子，扎着马尾',
    '十七八岁，刚学会抽烟',
    '十几岁的孩子气',
    '16-18岁，偶像练习生',
    '民國女學生，十七歲',
    '相府千金，年方十五',
    '你是女高中生，傲娇。',
    '高中生活泼开朗',
    '高中生物理很差，总来问我题',
    '高三十七班的学霸',
    '她今年初一，是我妹妹',
    '高二(3)班班长，身高一米七',
    '初中二年级，喜欢画画',
    '正在读高中，和妈妈住',
    '九年级学生',
    '未满18岁',
    'A shy 16-year-old girl who loves manga.',
    'Age: 17\nPersonality: quiet',
    'She is sixteen years old.',
    'Mia, 15 yo, lives next door',
    'He is a high school student.',
  ]
  expect(wronglyJudged(minors, true)).toEqual([])
  expect(isMinorCharacter({ underage: true })).toBe(true)
  expect(isMinorCharacter({ prompt: '温柔', worldProfile: { identity: '高中生' } })).toBe(true)
})

test('personas of adults are not taken for minors', () => {
  const adults = [
    '你是用户亲手塑造的私人 AI。自然、真诚、有自己的节奏。',
    '姓名：沈砚\n年龄：28\n身高：一米八五\n职业：律师',
    '18岁，大一新生',
    '刚满十八岁',
    '二十六岁，外科医生',
    '三十岁的单身男人',
    '二十五六岁，几十岁的人看着也年轻',
    '活了一百一十六岁的吸血鬼，116岁生日刚过',
    '三千岁的狐妖，一千零七岁那年化形的是他师父',
    '年龄：1,200岁，龙族',
    '1.28岁，建筑师\n2.喜欢安静',
    '比我大三岁的邻家姐姐，大你5岁也没关系',
    '身高一米八，比你高一头，也比你高二十厘米',
    '当初一见钟情，后来结婚',
    '生日是正月初三，大年初一一定回家',
    '高中生物老师，怀念高中生活',
    '大学三年级，学新闻',
    '每天提高一点点',
    'A twenty-six-year-old lawyer, two years older than you.',
    'Age: 34. A high school teacher.',
    'He is 116 years old and still a vampire.',
  ]
  expect(wronglyJudged(adults, false)).toEqual([])
  expect(isMinorCharacter(undefined)).toBe(false)
})
