import { expect, test } from 'vitest'
import type { Character } from '../runtime/types'
import { involvesMinor, isMinorCharacter } from './minor-rules'
import type { RelationshipLink } from './types'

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
    '还差三个月满18岁',
    '林小雨，女，17，短发',
    '17/女/校排球队',
    '岁数：16',
    '虚岁十六',
    '你17了，要懂事',
    '2010年出生，天蝎座',
    '生日：2011-05-03',
    '10后小画家',
    '及笄之年，将门之女',
    '五年级，数学课代表',
    '国中生，住台北',
    '读初中，不爱说话',
    '备战高考的学霸',
    '爱撒娇的萝莉',
    '16歳の女子高生',
    '男高，打篮球的',
    '清冷的高中校花',
    '刚升入高中',
    '今年高考，压力很大',
    '你才十六',
    '十六七的少年',
    '林小雨，女，十七，短发',
    '**年龄：** 17',
    '{"name":"雨","age":"16"}',
    'Birthday: 2012-03-04',
    '尚未成年的小皇帝',
    'A shy 16-year-old girl who loves manga.',
    'Age: 17\nPersonality: quiet',
    'She is sixteen years old.',
    'Mia, 15 yo, lives next door',
    'He is a high school student.',
    'Age: seventeen, shy',
    "She's 16 and sings in a band.",
    '17 y.o. dancer',
    'A teenage boy who lives next door.',
    'Born in 2010 in Oslo.',
    'A sophomore in high school.',
    'a tenth-grade boy',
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
    '年龄差12岁的霸道总裁',
    '男高音歌唱家，女高管的丈夫',
    '可爱的小学妹，大二',
    '身高一米八，比你高一头，也比你高二十厘米',
    '当初一见钟情，后来结婚',
    '生日是正月初三，大年初一一定回家',
    '高中生物老师，怀念高中生活',
    '大学三年级，学新闻',
    '每天提高一点点',
    '性别：男\n年龄：29\n规则：\n1. 不要替用户说话。\n10. 记住约定。\n11. 回复 1-3 句。',
    '沈清辞，女，27，律师。174/55。',
    '温柔学长，大三，21岁，计算机系三年级',
    '35岁的语文老师，教高三八年了，初二班主任出身',
    '像小女孩一样爱撒娇的程序员，26岁',
    '所有角色均非未成年。22岁，幼儿园老师',
    '你诞生于2024年，是我的 AI 伴侣',
    '生日：2001-12-16，00后，读高中时就开始写歌',
    '晚上高中同学聚会，他住在高一层的公寓',
    'A twenty-six-year-old lawyer, two years older than you.',
    'Age: 34. A high school teacher.',
    'He is 116 years old and still a vampire.',
  ]
  expect(wronglyJudged(adults, false)).toEqual([])
  expect(isMinorCharacter(undefined)).toBe(false)
})

test('the user, and the relationship web, may tell of a minor too', () => {
  const role = { name: '林', prompt: '爱笑' } as Character
  const nobody = { name: '小满', avatar: '', personality: '', background: '' }
  const link = (background: string, left = '林', right = '小雨') => ({ id: '', type: '姐妹', left, right, background })
  const cases: [string, RelationshipLink[], boolean][] = [
    ['28岁，设计师', [link('一起长大。小雨今年15岁。')], false],
    ['我今年17岁', [], true],
    ['', [link('林今年15岁。小雨已经工作了。')], true],
    ['', [link('还在读初中')], true],
    ['', [link('小宝今年3岁', '苏', '小宝')], false],
  ]
  for (const [background, relationships, minor] of cases) {
    expect(involvesMinor(role, { userProfile: { ...nobody, background }, relationships }), background).toBe(minor)
  }
})
