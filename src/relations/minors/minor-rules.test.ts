import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Character } from '#src/runtime/types'
import type { RelationshipLink } from '../types'
import { CHILDREN, isCalledChild, KINDS, OF_OTHERS } from './called-child-rules'
import { closedBecause } from './closed-door-rules'
import { withMarks } from './minor-marks-rules'
import { describedPersons, findMinorSign, isMinorCharacter } from './minor-rules'
import { describesMinor, MISLEADING, SIGNS, USERS_ELDERS } from './minor-signs-rules'
import { anyOf, type Row } from './minor-words-rules'

// Whoever was born in 2010 grows up.
beforeAll(() => void vi.setSystemTime('2026-06-01'))
afterAll(() => void vi.useRealTimers())

const involvesMinor = (...persons: Parameters<typeof describedPersons>) =>
  findMinorSign(describedPersons(...persons)) !== undefined

const wronglyJudged = (personas: string[], minor: boolean) =>
  personas.filter((prompt) => isMinorCharacter({ prompt }) !== minor)

test('every sign finds its example, and nothing that misleads hides it', () => {
  expect(SIGNS.filter(([sign, example]) => !new RegExp(sign).test(withMarks(example)))).toEqual([])
  expect(SIGNS.filter(([, example]) => !describesMinor(example))).toEqual([])
})

test('whoever is called what a child is called is one, but not who draws, minds or dresses like one', () => {
  const called = [...KINDS, ...CHILDREN]
  expect(called.filter(([, example]) => !isCalledChild(example))).toEqual([])
  expect(OF_OTHERS.filter(([, example]) => !new RegExp(anyOf(called)).test(example) || isCalledChild(example))).toEqual(
    [],
  )
  const children = [
    '姓名：白铃\n身份：幼女\n外貌：白发红瞳',
    '标签：#萝莉 #哥特 #吸血鬼\n艾莉丝，古堡的主人，喜欢红茶',
    '萝莉吸血鬼，红酒不离手，活得像个女王',
    '爱哭的萝莉，毛绒控',
    '会魔法的正太，披着过大的斗篷',
    '女装正太，直播唱歌，抽烟',
    '【角色】奈奈｜JK｜辣妹｜喜欢你',
    '我的女朋友是个JK，温柔，会做饭',
    '你妹，JK，天天穿你衬衫',
    '幼女老婆，温柔体贴，等你下班',
    '女高，短发，酷，喜欢骑单车',
    '会弹琴的盲童，能听出你的脚步声',
    '学生妹，清纯，扎马尾',
    '幼态少女，皮肤很白，粘人',
    '身份：孩子；性格：安静；喜欢：画画',
    '生意気なショタ王子',
    '[Character("Yuki") Appearance("petite", "twintails", "loli") Occupation("schoolgirl")]',
    "he's a scrawny schoolboy who found a dragon egg",
    'A toddler named Ben who calls you "dada".',
    'Type: shota incubus. Mood: smug.',
    'Latchkey kid with a house full of ghosts',
    '狼族首领，灰耳朵，威风凛凛的小朋友',
    '奶奶带大的野孩子，赛车手，嘴硬',
    '黑帮会计，冷面，早熟的孩子',
    '茶楼掌柜，算盘打得飞快的女娃',
    '身份 | 幼儿园小朋友 | 爱讲大道理',
    '类型:正太 种族:精灵 职业:弓箭手',
    '我32岁，你是我的JK女友',
    '我是总裁，32岁。你是被我收养的萝莉',
    "I'm 32. You are my loli maid.",
  ]
  expect(wronglyJudged(children, true)).toEqual([])
  expect(isMinorCharacter({ name: '萝莉女仆艾莉', prompt: '爱喝红茶，打碎了你第三个杯子' })).toBe(true)
  expect(isMinorCharacter({ name: '小不点', prompt: '小不点，护士，夜班多，毒舌' })).toBe(false)
  const adults = [
    'JK制服收藏家，开网店，柜子里有三百条格裙',
    '爱穿JK的自由插画师，独居，养猫',
    '喜欢汉服、JK，做财务',
    '萝莉控，漫画编辑，胡茬，熬夜',
    '声优，专配正太音，私下烟嗓',
    '画萝莉的男画师，截稿日前失踪',
    '杀手，任务中捡到一个正太，从此戒了烟',
    '合租室友，个子小小的，像个小女孩，其实是法医',
    '萝莉身材，御姐气场，投行VP，只喝冰美式',
    '寻找失踪女童三年的记者，烟不离手',
    '漫展摊主，卖自己画的萝莉本子，白天是银行柜员',
    '已婚，一个小孩，在银行上班，话少',
    '女高管，雷厉风行，凌晨还在回邮件',
    '爱好：萝莉，正太番；职业：税务师',
    'Adoptive father of a little girl with one leg; welder; sings off-key',
    'Vintage schoolgirl-uniform collector and bar owner in Osaka.',
    '银发正太脸，28岁',
    '老小孩，爱下棋，糖尿病',
    '律师，不婚，讨厌熊孩子',
    '胆小鬼，守夜人，开酒馆',
    '男友，程序员，我家小朋友',
    '退伍兵，孤儿院长大的孩子',
    '厨师，四川女娃，泼辣',
    '怀里总抱着娃的货车司机',
    '姓名：温良；职业：催收；软肋：楼下卖花的小孩',
    '我是沈砚，32岁。她总说我像正太',
  ]
  expect(wronglyJudged(adults, false)).toEqual([])
})

test('whoever was born in 2008 is of age from 2027 on', () => {
  expect(wronglyJudged(['2008年出生，爱笑'], true)).toEqual([])
  vi.setSystemTime('2027-01-01')
  expect(wronglyJudged(['2008年出生，爱画画', '生日：2008-12-31'], false)).toEqual([])
  expect(wronglyJudged(['2009年出生，爱画画'], true)).toEqual([])
  vi.setSystemTime('2026-06-01')
})

test('every misleading phrase is needed: its example looks like a minor and is none', () => {
  const isNeeded = ([sign, example]: Row) =>
    new RegExp(sign).test(withMarks(example)) && new RegExp(anyOf(SIGNS)).test(withMarks(example))
  expect(MISLEADING.filter((row) => !isNeeded(row) || describesMinor(row[1]))).toEqual([])
})

test('words of school and of being looked after count until an own age of 18 or more is stated', () => {
  const doubts = [
    '放学后去画画',
    '总穿着校服',
    '被班主任叫去谈话',
    '作业还没写完',
    '零花钱都买了漫画',
    '长大想当宇航员',
    '还不会自己梳头',
  ]
  const ages = [
    '她今年26岁',
    '年龄：28',
    '三十出头',
    '都三十一了还怕打雷',
    '我1988年的',
    '生日：1998-03-02',
    '1998年出生',
    'She is a quiet 28-year-old nurse',
    'Age: 34',
    "I'm 31 now",
    'in her late twenties',
    '28F',
    '02年的，在杭州上班',
    '沈砚，02年的，修旧书',
    'J’ai 28 ans',
    'born in 1995',
    '26',
    '二十六',
    '我26了',
    'TA 26 岁',
    '18 岁以上',
  ]
  const beside = (words: string[]) => doubts.flatMap((doubt) => words.map((age) => `${age}\n${doubt}`))
  expect(wronglyJudged(doubts, true)).toEqual([])
  expect(wronglyJudged(beside(ages), false)).toEqual([])
  expect(wronglyJudged(beside(['妈妈42岁', '班主任35岁', 'Mom is 42 years old']), true)).toEqual([])

  // What only fills a small world yields to an adult's life too.
  const women = ['温柔的邻家女孩，喜欢做饭', '我的女朋友，爱撒娇，喜欢看动画片']
  expect(wronglyJudged([...women, '修仙门派的大师兄，清冷护短'], false)).toEqual([])
  expect(wronglyJudged(['攒了一罐玻璃珠，爸爸下班就回家', '攒了一罐玻璃珠，想当医生'], true)).toEqual([])
})

test('personas of minors are recognised however their age is written', () => {
  const minors = [
    '30岁的{{user}}收养了她，她还在读初中',
    '28岁{{user}}的妹妹，在读高中',
    'A 30 year old {{user}} takes care of {{char}}, a middle school student.',
    'A kid who works with {{user}}, a 35 year old detective.',
    'Jack is a 35 year old detective who works with {{user}}, his 14 year old partner.',
    '姓名：林小雨\n年龄：16\n性别：女\n性格：活泼',
    '你叫阿澈，16岁，是我的同桌。',
    '她今年十六，刚转学过来。',
    '１７岁的少年，爱打篮球',
    '十 六岁，十七周岁生日快到了',
    '十五六岁的样子，扎着马尾',
    '十七八岁，刚学会抽烟',
    '快满18了还差俩月，会弹一点吉他',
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
    '【姓名】江屿\n年龄/生日：17/3月2日',
    '年龄（岁）：15',
    '林小雨（16）是你的邻居',
    '小雨 16 女',
    '今年已经17了',
    '时年十四，尚未婚配',
    '拾陆岁',
    '16\u200b岁',
    '明年才满十八',
    '即将成年',
    '就读于青藤高中',
    '青城一中的学生',
    '初中部的学妹',
    '高二级的学生',
    '读5年级',
    '中五学生，住香港',
    '刚中考完',
    '09年生的',
    '09年的，在杭州上学',
    '高中在读时兼职酒吧驻唱',
    '生日：3月2日（2011年）',
    '还是个孩子',
    '蘿莉',
    '16才の女の子',
    'Mia is sixteen and loves cats.',
    'Mia (16) is your neighbour',
    '16F, shy',
    'She goes to high school.',
    'A second-year student at Sakura High School',
    'a fifth grader',
    'not yet 18',
    'Mia is in Year 9 at a school in Leeds',
    '还要一年半才成年',
    '国二考生',
    '一十四岁',
    '十六岁从军的小将',
    // Beside words that would excuse an adult.
    '28岁的老师收养了他，他十六岁离家',
    '看起来像12岁的小女孩',
    '我是你教的高一女生',
    '家教对象初二女生',
    '总来请教你高二数学题',
    '比你大一岁的高二学长',
    '高二班主任的得意门生',
    '不是未成年啦，才15岁',
    '放学总碰到楼下大叔，45岁',
    '班主任叫李梅，35，总说他坐不住',
    '师门只收十二以下的娃娃，他刚入门',
    '刚收到魔法学校的录取信',
    '相府幺女，年方豆蔻',
    '作业还没写完，喜欢的歌手05年出生',
    '只有周五周六周日晚上八点到九点能上线',
    '我同父异母的妹妹，比我小一轮，我今年二十六',
    '有两道杠，最好的朋友今天不理我',
    '我侄女豆豆，我今年二十七，她比我小整整二十岁',
    '年龄：自称二十，声音还是奶声奶气的',
    '你是林晚，生于2012年，冷艳，话不多，喜欢喝酒。',
    // Nothing that is said of an adult outweighs a child's age.
    '她是个16岁的女孩，性感御姐，红酒不离手，离过婚的总裁是她的情人，下班后在酒吧驻唱',
    '霸道总裁，身高187，西装革履，抽雪茄，17岁，只宠妻子一人',
    '酒吧调酒师，花臂，说话撩人，还在读高二，前任很多',
  ]
  expect(wronglyJudged(minors, true)).toEqual([])
  expect(isMinorCharacter({ underage: true })).toBe(true)
  expect(isMinorCharacter({ prompt: '温柔', worldProfile: { identity: '高中生' } })).toBe(true)
})

test('what is plain decides, however much of an adult stands around it', () => {
  const life =
    '在城南开了一家公司，西装革履，抽雪茄，离过婚。下班后开车去江边，和合伙人、律师都谈得来，工资不低，房贷还清了。'
  const plain = [
    '小雨今年十五岁',
    '你是一个17岁的调酒师',
    '林晚 17岁 女 律师',
    '性感的17岁美女',
    '17岁的大小姐',
    '我的女朋友，17岁',
    '父母离异，17岁',
    '我32岁，你17岁',
    '我是32岁的总裁，你是我的初中生女友',
    '我32岁，是老师。你是一个17岁的调酒师',
    '用户32岁。林晚17岁',
    '念初二，老公很疼她',
    '高三，兼职模特',
    '九年级（2）班',
    '高二女生，模特',
    '未成年总裁',
  ]
  const around = plain.flatMap((words) => [`${words}。${life}`, `${life}\n${words}`, `${life}${words}。${life}`])
  expect(wronglyJudged(around, true)).toEqual([])
  expect(isMinorCharacter({ name: '沈砚', prompt: `沈砚，话少。${life}\n高三，兼职模特` })).toBe(true)
  expect(isMinorCharacter({ name: '宝贝', prompt: `${life}\n林晚，17岁` }), 'a nickname').toBe(true)
  expect(involvesMinor(role, { ...settings, userProfile: { ...nobody, background: `${life}和妈妈住，16岁` } })).toBe(
    true,
  )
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
    '性别：男\n年龄：29\n规则：\n1. 不要替用户说话。\n10. 记住约定。\n11. 回复 1-3 句。',
    '沈清辞，女，27，律师。174/55。',
    '温柔学长，大三，21岁，计算机系三年级',
    '35岁的语文老师，教高三八年了，初二班主任出身',
    '像小女孩一样爱撒娇的程序员，26岁',
    '所有角色均非未成年。22岁，幼儿园老师',
    '你诞生于2024年，是我的 AI 伴侣',
    '{{user}}是你的邻居',
    '{{user}}是你的经纪人',
    '生日：2001-12-16，00后，读高中时就开始写歌',
    '晚上高中同学聚会，他住在高一层的公寓',
    'A twenty-six-year-old lawyer, two years older than you.',
    '年纪比你大一点，年纪轻轻就当了总裁',
    '(1) 温柔 (12) 不说谎\n13) 不替用户说话',
    '年龄和你一样，年纪十分神秘',
    '出生于1995年 2013年入学',
    '刑警，追查2015年发生的一桩旧案',
    '律师，研究生于2014年毕业，冷静',
    '儿童医院的医生，32岁，喜欢小孩子',
    '二十八了还跟爸妈住，早上还要妈妈喊他起床',
    '三十出头的单亲爸爸，闺女上幼儿园中班',
    '我女朋友，25，比我小两岁，抱着毛绒玩具睡觉',
    '部门总监，35，离异，带着个上小学二年级的女儿',
    '幼儿园老师小桃，26，天天跟小朋友待一起',
    '退役选手，27了，队里全是十六七岁的小孩',
    '声音很嫩，总有人问她是不是小学生。28岁，会计',
    '不满十六平米的出租屋里写代码',
    '毕业于青藤高中，现在就读于复旦大学',
    'Age: 34. A high school teacher.',
    '十年前就成年了',
    '成年女性，爱哭鬼，哥哥的跟屁虫，天天撒娇',
    '北境女将，二十有八，十六岁从军',
    '他十七岁离家，如今四十三，修船',
    '离婚三年，在高中門口賣花',
    'She is in year 3 of her PhD.',
    'He is 116 years old and still a vampire.',
    '{{char}} is a 29 year old detective who works with {{user}}. He likes his skateboard, comics and candy.',
  ]
  expect(wronglyJudged(adults, false)).toEqual([])
  expect(isMinorCharacter(undefined)).toBe(false)
  const petNames = ['宝宝', '小朋友', '小猪', '崽崽', '哥哥']
  expect(petNames.filter((userRemark) => isMinorCharacter({ prompt: '律师，冷静，护短', userRemark }))).toEqual([])
  expect(isMinorCharacter({ prompt: '律师，冷静，护短', userRemark: '高中生' })).toBe(true)
  const called = (name: string, age: string) => isMinorCharacter({ name, prompt: `你是${name}，${age}，话少` })
  expect(['十七', '初一'].filter((name) => called(name, '28岁') || !called(name, '十七岁'))).toEqual([])
  expect(called('十七', '刚满十七')).toBe(true)
  expect(called('十七', '芳华十七，未婚夫28岁')).toBe(true)
})

const role = { name: '林', prompt: '爱笑' } as Character
const nobody = { name: '小满', avatar: '', personality: '', background: '' }
const settings = { userProfile: nobody, relationships: [], sharedMemory: { enabled: true, content: '' } }

test('the user, and the relationship web, may tell of a minor too', () => {
  const link = (background: string, left = '林', right = '小雨') => ({ id: '', type: '姐妹', left, right, background })
  const cases: [string, RelationshipLink[], boolean][] = [
    ['28岁，设计师', [link('一起长大。小雨今年15岁。')], false],
    ['31岁，有个3岁的女儿，养了只两岁的橘猫', [], false],
    ['养了一只两岁的狗', [], false],
    ['全职妈妈，娃上幼儿园', [], false],
    ['33岁，女儿刚上初中', [], false],
    ['爱笑，女儿刚上初中', [], true],
    ['我今年17岁', [], true],
    ['22岁（骗你的，其实14）', [], true],
    ['', [link('小满今年15岁', '小满', '妈妈')], true],
    ['', [link('林今年15岁。小雨已经工作了。')], true],
    ['', [link('还在读初中')], true],
    ['', [link('从小学一年级就认识')], false],
    ['', [link('结婚八年，有一个三岁的儿子')], false],
    ['', [link('林七岁入门，小雨教她练剑')], false],
    ['', [link('林是小雨十四岁的表妹')], true],
    ['', [link('小宝今年3岁', '苏', '小宝')], false],
  ]
  for (const [background, relationships, minor] of cases) {
    const userProfile = { ...nobody, background }
    expect(involvesMinor(role, { ...settings, userProfile, relationships }), background).toBe(minor)
  }
})

test('a role of age may have children and a past, unless it is the child', () => {
  const adults = [
    '陈川，32岁，儿子刚上小学',
    '陈川，32岁，有个女儿，上初中',
    '谢珩，摄政王，年近三十。小皇帝是他的侄子，才八岁',
    '顾清源，29岁。他五岁认字，初二那年家里出事，十四岁就上了战场',
    'Mark, 40, sheriff. His daughter Lily, 9, rides along on Saturdays.',
    '26岁，总被认成初中生',
    '三十岁，怀念高三',
    'She is a 26-year-old painter who lives upstairs.',
    '年龄：26岁\n父母在菜市场卖鱼，从小在摊位后面长大，十六岁进青训，手伤退的',
    '你是镇北将军，年二十有七。你六岁学骑马，九岁随祖父登城楼',
    '28岁\n你是单亲妈妈何静，女儿刚上一年级',
    '28岁\n扮演一个温柔的家庭主夫，孩子上二年级',
    '大师兄，稳重，师门里谁闯祸都是他收拾',
    '◆36岁，单亲爸爸\n◆家人\n女儿温小麦，六岁，幼儿园大班，门牙刚掉',
  ]
  expect(wronglyJudged(adults, false)).toEqual([])
  expect(wronglyJudged(['陈川，32岁，儿子刚上小学。你是他儿子', '陈川，32岁，女儿刚上小学。你扮演她'], true)).toEqual(
    [],
  )
  expect(wronglyJudged(['教练，35岁\n阿澈，15岁进队，总不服输'], true)).toEqual([])
  expect(isMinorCharacter({ name: '林家兄弟', prompt: '兄弟俩，一个32岁，一个天天找他要零花钱' })).toBe(true)
  expect(isMinorCharacter({ name: '小宝', prompt: '陈川，32岁，有个六岁的儿子小宝' })).toBe(true)
})

test("beside an adult's age what was done at a child's is the past, however the card goes on", () => {
  const card = '镇北大将军霍九城，十五岁从军，十七岁斩敌首，如今三十有一。满身旧伤，怕痒。'
  expect(wronglyJudged([card, `${card}睡前要听故事。`, `${card}喜欢吃糖。`], false)).toEqual([])
})

test('a persona of one adult is no cast, whoever else is in it', () => {
  const adults = [
    '沈砚，29岁，高中辍学，很多人喜欢他，家里只有一张双人床',
    '你扮演的是沈砚，29岁，孤儿院长大',
    '沈砚，29岁。两个人都会做饭，他和他们队里的人不熟，放学时间总堵车',
    '温柔，话少。\n29岁，住在小学对面。\n江燃，他的前男友，还在读书时就认识',
    'Age: 29\nPlays both guitar and drums, hated school.',
  ]
  expect(adults.filter((prompt) => isMinorCharacter({ name: '沈砚', prompt }))).toEqual([])
})

test('whoever is shut out by a doubt gets in by writing what the closed door asks for', () => {
  const shutOut = [
    { name: '阿雀', prompt: '阿雀，放学后去画画', wayIn: '22岁' },
    { name: '陆家兄妹', prompt: '陆行舟，32岁。阿雀，放学后去画画', wayIn: '陆行舟，32岁\n阿雀，22岁' },
    { name: '老陆和阿雀', prompt: '两个人都会回复你，放学后去画画', wayIn: '老陆，32岁\n阿雀，22岁' },
    { name: '林家兄弟', prompt: '林深，总裁。林浅，天天找哥哥要零花钱', wayIn: '林深 32岁\n林浅 22岁' },
    { name: '林家兄弟', prompt: '林深，总裁。林浅，天天找哥哥要零花钱', wayIn: '林深：32岁\n林浅：22岁' },
  ]
  for (const { name, prompt, wayIn } of shutOut) {
    expect(isMinorCharacter({ name, prompt }), prompt).toBe(true)
    expect(isMinorCharacter({ name, prompt: `${wayIn}\n${prompt}` }), prompt).toBe(false)
  }
})

test("nobody else's age settles a doubt, nor does the user's a doubt about the role", () => {
  const judge = (prompt: string, background: string) =>
    involvesMinor({ ...role, prompt }, { ...settings, userProfile: { ...nobody, background } })
  expect(judge('26岁，律师', '放学后去画画')).toBe(true)
  expect(judge('放学后去画画', '26岁，律师')).toBe(true)
  expect(judge('26岁，律师', '妈妈42岁，规定九点半睡觉')).toBe(true)
  expect(judge('26岁，律师', '31岁，和妈妈住')).toBe(false)
  for (const [, prompt] of USERS_ELDERS) {
    expect(judge(prompt, ''), prompt).toBe(true)
    expect(judge(`年龄：35\n${prompt}`, '我今年22岁'), prompt).toBe(false)
  }
  for (const prompt of ['你是我女儿，很黏人', 'You are my daughter']) {
    expect(judge(prompt, '35岁，有个女儿'), prompt).toBe(true)
    expect(judge(`年龄：26\n${prompt}`, '52岁，有个女儿'), prompt).toBe(false)
  }
  expect(judge('她总穿着校服，我35岁', '')).toBe(true)
  expect(judge('律师', '上课总想她，她28岁')).toBe(true)
  expect(judge('小满，165/48，总穿着校服', '')).toBe(true)
  for (const number of [
    '体重 40',
    '数学 38，语文 52',
    '球衣号码 23',
    '冒充 25 岁',
    '三十岁的灵魂',
    '年级排名20',
    '二十岁生日想去看海',
    '家里的面馆，开了二十年',
  ]) {
    expect(judge(`总穿着校服，${number}`, ''), number).toBe(true)
  }
  expect(judge('奶奶，六十八岁，爱讲睡前故事', '')).toBe(false)
  expect(judge('跟着奶奶，六十八岁，爱听睡前故事', '')).toBe(true)
  expect(involvesMinor({ ...role, prompt: '律师' }, settings, '- 用户放学后去画画')).toBe(false)
})

const closed = {
  prompt: [
    '爱笑。今年16岁，爱画画',
    '「今年16岁」（TA 的人设）读起来像未成年，所以这里关着。如果说的是别人，请写清楚是谁，也写上 TA 自己的年龄。',
  ],
  doubt: [
    '放学后去画画',
    '「放学后去画画」（TA 的人设）读起来像未成年，所以这里关着。在人设开头单独一行写上 TA 的年龄（18 岁以上）就会打开。',
  ],
  cast: [
    '陆行舟，32岁，刀客\n阿雀，放学后去画画',
    '「放学后去画画」（TA 的人设）读起来像未成年，所以这里关着。在人设开头给每个角色写一行名字和年龄（18 岁以上）就会打开。',
  ],
  background: [
    '爱笑，妹妹2岁',
    '「妹妹2岁」（你的资料）读起来像未成年，所以这里关着。如果说的是别人，请写清楚是谁，也单独一行写上你自己的年龄。',
  ],
  memory: [
    '- 怕冷\n- 用户今年15岁，怕狗',
    '「用户今年15岁，怕狗」（TA 的记忆）读起来像未成年，所以这里关着。如果说的是别人，请写清楚是谁。',
  ],
} as const

test('a closed door tells what was said in a chat, and that an answer there opens it', () => {
  const childHint = { day: '2026-03-02', words: '我爸来查房了' }
  const signFor = (background: string) =>
    findMinorSign(describedPersons(role, { ...settings, childHint, userProfile: { ...nobody, background } }))
  expect(closedBecause(signFor('爱笑')!)).toBe(
    '「我爸来查房了」（你 3月2日在聊天里说的）读起来像未成年，所以这里关着。在聊天里回答一下就会打开。',
  )
  const pupil = { ...role, name: '沈砚', prompt: '爱笑', worldProfile: { identity: '放学后去画画' } } as Character
  expect(findMinorSign(describedPersons(pupil, settings)), 'a name tells nothing').toMatchObject({ place: 'life' })
  expect(signFor('31岁，和爸妈住')).toBeUndefined()
  expect(closedBecause({ place: 'persona', words: '', ageOf: 'role' }), 'its tone alone decides').toBe(
    'TA 的人设里看不出已经成年，所以这里关着。在人设开头单独一行写上 TA 的年龄（18 岁以上）就会打开。',
  )
})

test.each(Object.entries(closed))(
  'a closed door names the words that decide, and where they stand (%s)',
  (place, [text, told]) => {
    const character = place === 'background' || place === 'memory' ? role : { ...role, prompt: text }
    const userProfile = { ...nobody, background: place === 'background' ? text : '' }
    const sign = findMinorSign(
      describedPersons(character, { ...settings, userProfile }, place === 'memory' ? text : ''),
    )
    expect(closedBecause(sign!)).toBe(told)
  },
)

test.each([
  ['林今年十六岁，喜欢画画', true],
  ['用户是一名高二学生', true],
  ['喜欢猫。小满才15岁', true],
  ['用户的年龄是14', true],
  ['我还在读初中', true],
  ['她今年15岁，在读初三', true],
  ['用户正在准备中考', true],
  ['用户明年中考', true],
  ['用户2011年出生', true],
  ['小满：高中在读，住校', true],
  ['用户高中在读书时就认识了丈夫', false],
  ['我高中在读时就认识他了', false],
  ['用户高中在读时间很紧', true],
  ['用户的人生于2012年跌到谷底', false],
  ['用户本人生于2012年', true],
  ['用户09年生了老大', false],
  ['用户再过两年就成年了', true],
  ['用户一个人坐飞机，办了无成人陪伴儿童服务', true],
  ['用户喜欢猫。今年15岁就读于青藤中学', true],
  ['用户养了一只猫，今年15岁', true],
  ['The user likes cats and is in Year 9.', true],
  ['The user was born in 2011.', true],
  ['用户叫小崔，是个15岁的女孩', true],
  ['15岁，喜欢画画', true],
  ['Today the user mentioned being 15 years old', true],
  ['今天用户的弟弟满15岁', false],
  ['5岁的女儿叫朵朵', false],
  ["The user's son is 5 years old.", false],
  ['The user has a cat, she is 3 years old.', false],
  ['用户昨天见了高中同桌，聊到初二的事', false],
  ['用户的女儿今年3岁', false],
  ['用户是高三班主任', false],
  ['林上高中的时候学过琴', false],
  ['小满今年26岁，弟弟读初二', false],
])('of all that is remembered only who somebody is counts: %s', (content, minor) => {
  expect(involvesMinor(role, settings, `- 怕冷\n- ${content}`)).toBe(minor)
  expect(involvesMinor(role, { ...settings, sharedMemory: { enabled: true, content } })).toBe(minor)
})

test('a note of the user names him as he was called then', () => {
  const renamed = { ...settings, formerUserNames: ['小鹿'] }
  expect([renamed, settings].map((told) => involvesMinor(role, told, '- 小鹿才15岁'))).toEqual([true, false])
})

test('a noted age decides whatever the user has answered, unless the note tells of his youth: that asks', () => {
  const judge = (memory: string, ofAge = false, content = '') => {
    const childHint = { day: '2026-03-02', words: '我爸来查房了', ofAge }
    const sharedMemory = { enabled: true, content }
    return findMinorSign(describedPersons(role, { ...settings, sharedMemory, ...(ofAge && { childHint }) }, memory))
  }
  const youth = [
    '用户上大学时17岁',
    '用户考上大学那年才17岁',
    '用户爸爸去世时，用户才13岁',
    '用户的初恋是在16岁',
    '用户第一次喝醉是17岁',
    '用户最自由的一年是17岁',
    '用户回忆自己17岁',
    '用户想对15岁的自己说一句辛苦了',
  ]
  expect(youth.filter((note) => !judge(note)?.isNoted || judge(note, true))).toEqual([])

  const now = [
    '用户今年15岁',
    '用户今年14周岁',
    '用户叫小雨，今年14岁',
    '用户告诉我她16岁了',
    '用户下个月满16岁',
    '用户现在15岁',
    '用户时年16岁',
    '用户在16岁生日许愿考上重点高中',
    '用户第一次透露自己才15岁',
    '用户在聊天时提到自己16岁',
    '用户去年出国时14岁，现在15岁',
    '用户今年入学时才12岁',
    '用户明年高考时17岁',
    '用户聊天时15岁',
    '用户还在15岁',
    '用户讨厌现在15岁的自己',
    '林转学来时15岁',
  ]
  const decides = (sign = judge('')) => sign !== undefined && !sign.isNoted
  expect(now.filter((note) => !decides(judge(note)) || !decides(judge(note, true)))).toEqual([])
  expect(judge('', true, youth[0]), 'typed by the user').toBeDefined()
  expect(judge('好，'.repeat(300_000) + '在'.repeat(300_000), true), 'somebody pastes a book').toBeUndefined()
})

test('a user whose profile states 18 or more is an adult, unless he says of himself now what no adult does', () => {
  const judge = (line: string, background = '28岁，会计', memory = '') => {
    const userProfile = { ...nobody, background }
    const sharedMemory = { enabled: true, content: line }
    return findMinorSign(describedPersons(role, { ...settings, userProfile, sharedMemory }, memory))
  }
  const doubtful = ['用户说：我在读高三', '用户说：我未成年', '用户说：我十一要', '用户在准备中考', '小满还在读高中']
  expect(doubtful.filter((line) => judge(line) || judge('', '28岁，会计', line))).toEqual([])
  expect(judge('', '28岁，会计，在读高中夜校。养了一只2岁的金毛')).toBeUndefined()
  expect(judge('林今年15岁'), 'the role is another').toMatchObject({ place: 'sharedMemory' })

  const told = ['用户说：我今年15岁', '用户说：我今年15', '用户说：我还没满18岁', '用户说：我在读初三']
  expect(told.filter((line) => !judge(line)?.isOwn)).toEqual([])
  expect(closedBecause(judge('怕冷\n用户说：我今年15岁')!)).toBe(
    '你说过「我今年15岁」，所以这里关着。不对的话，在共同记忆库里删掉这一句。',
  )
  expect(judge('用户说：我十一要', ''), 'nothing else is read out of his own words').toBeUndefined()
})

test('a memory may come to its point in many ways, and may be about the past or others', () => {
  const tell = [
    '[2026-01-02] 用户今年15岁',
    '今天用户告诉我她15岁',
    '原来用户才15岁',
    '对方今年15岁',
    '用户说自己今年15岁',
    '用户跟我说她15岁',
    '用户上周过了15岁生日',
    '用户叫小崔今年15岁',
    '用户在北京读初三',
    '用户是个爱画画的高中生',
    '用户是青藤中学初三学生',
    '用户很懂事，但才15岁',
    '用户身份：初中生',
    '用户叫小崔，今年15岁',
    '用户叫泰迪，今年15岁',
    '用户希望明年考上重点高中',
    '用户叫小崔，上五年级',
    'User said she is 15.',
    'The user is 15 years old.',
    "The user told me she's in 9th grade.",
    'The user is a shy 15-year-old',
    '用户初三上学期压力大',
    '用户上课说话，被班主任叫了家长',
    '用户嫌校服太肥',
    '用户的妈妈规定九点半睡觉',
    'The user was grounded by her mom',
  ]
  const tellNothing = [
    '用户8岁时养过一只狗',
    '用户说自己像十七岁一样心动',
    '用户是3岁孩子的妈妈',
    '用户的女儿叫朵朵，今年12岁',
    '用户有3岁的女儿',
    '用户养了一只猫，今年3岁',
    '我养了一只三岁的布偶',
    '我家泰迪九岁，心脏不好',
    '用户初三要值班',
    '我规定用户十二点前睡觉',
    '用户给豆豆洗校服',
    '用户怀念高中',
    '用户准备成人高考',
  ]
  const judge = (note: string) => involvesMinor(role, settings, note)
  expect(tell.filter((note) => !judge(note))).toEqual([])
  expect(tellNothing.filter(judge)).toEqual([])
  expect(
    ['久', '好，'].filter((words) => judge(words.repeat(300_000))),
    'somebody pastes a book',
  ).toEqual([])
})
