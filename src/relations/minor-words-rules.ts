/**
 * Whether a text tells of a minor. In doubt it does: a wrong yes costs an adult feature, a wrong no must not happen.
 *
 * The text is brought into `plainWriting`, what is `MISLEADING` is taken out (old web views know no lookbehind), and
 * then one of the `SIGNS` is enough. The tests hold every row to its example. Rows may be added to `SIGNS` freely;
 * a row more in `MISLEADING` lets somebody pass who did not before.
 */

/** `sign` is a regular expression over plain writing. */
export type Row = readonly [sign: string, example: string, why: string]

export const anyOf = (rows: readonly Row[]): string => `(?:${rows.map(([sign]) => sign).join('|')})`

const r = String.raw

export const NUMERAL = r`\d零〇一二两三四五六七八九十百千万几`
const NUMBER = `[${NUMERAL}]+`
const DIGITS_UNDER_18 = r`(?:1[0-7]|0?\d)(?!\d|,\d{3})`
/** 十六, and the vague ones: 七八, 十六七, 十几 */
const WORDS_UNDER_18 = `(?:[一二两三四五六七八九]{1,2}|一?十(?:[一二三四五六七][二三四五六七八]?|[几来多余])?)(?![${NUMERAL}])`
const UNDER_18 = `(?:${DIGITS_UNDER_18}|${WORDS_UNDER_18})`
export const ELEVEN_TO_17 = '十[一二三四五六七]'
export const TEN_TO_17 = `(?:1[0-7]|${ELEVEN_TO_17})(?![${NUMERAL}])`
const EIGHTEEN = r`\s*(?:18|十八)`
const ONE_TO_NINE = 'one|two|three|four|five|six|seven|eight|nine'
export const TEEN = '(?:1[0-7]|(?:thir|four|fif|six|seven)teen)'
const ENGLISH_UNDER_18 = `(?:${TEEN}|[1-9]|${ONE_TO_NINE}|ten|eleven|twelve)`

/** A word for "age" and what may stand between it and its number; 一样, 一点 and 十分 are no numbers. */
const AGE_IS = r`(?:年龄|年纪|岁数|[周虚]岁|年方|芳龄|年仅|\bage[ds]?\b)(?: of| is)?[^a-z成\n${NUMERAL}]{0,4}[\s*"'\x60]*(?![一两][\u4e00-\u9fa5]|十分)`
const IS = r`\b(?:i'?m|am|is|are|[a-z]+'(?:s|re)|turn(?:ed|s|ing)|just|only)\s+`
const BORN = r`(?:出生|生日|生于|\bborn\b|\bbirth(?: ?da(?:y|te))?\b|\bdob\b)`
/** Born since. Whoever comes of age later than this was written stays what the persona meant. */
const BIRTH_YEAR = r`20(?:0[89]|[1-9]\d)`
const MONTH_AND_DAY = r`[年./-]?(?:\d+[月./-]?)?(?:\d+[日号]?)?`

export const SCHOOL = '(?:小学|初中|国中|高中|中学|职高|中专|中职|职校|技校)'
/** 一中, 附中 */
const NUMBERED_SCHOOL = '[一二三四五六七八九十附]中'
/** 集中考虑 and 考研 are no exams of a school. */
const SCHOOL_EXAM = '(?:高考|中考(?![虑量察核古验研])|小升初|会考)'
const ENGLISH_SCHOOL = '(?:junior high|(?:high|middle|primary|elementary|secondary|grade)[ -]?school)'
const BRITISH_YEAR = r`(?:year|yr)[ -]?(?:1[0-3]|[1-9]|${ONE_TO_NINE}|ten|eleven|twelve|thirteen)\b`
const PUPIL = '(?:学生|[男女][生孩]|少[年女]|学[妹弟霸渣]|校[花草霸]|同桌|班长)'
export const PARENT = '(?:爸爸?|妈妈?|父亲|母亲|家长)'
const CHILD = '(?:小女孩|小男孩|[女男幼孩]童|幼女|萝莉|正太)'

/** Where a sentence or an entry of a list ends. */
export const END = r`(?=\s*(?:$|[\n,.。;!|)、]))`
/** One sign within the same clause. */
export const NEAR = r`[^\n,.。;]`

/** Each takes out no more than the words that mislead: what stands beside them may still tell of a minor. */
// biome-ignore format: a row is a line
export const MISLEADING: readonly Row[] = [
  [r`比(?:[我你他她您]们?|用户|\{\{\s*user\s*\}\})大了?(?:整整)?${NUMBER}\s*岁`, '比我大三岁', 'older by so much'],
  [r`(?:大|年长)了?[我你他她您](?:整整)?${NUMBER}\s*岁`, '大你5岁', 'older by so much'],
  [r`(?:年龄|相|岁数)差了?:?\s*${NUMBER}岁?`, '年龄差12岁', 'a gap between ages'],
  ['[身提最]高(?!中)', '身高一米八', 'height, not 高一'],
  ['(?:^|[^快音])乐高', '乐高一柜子', 'bricks, not 高一'],
  ['高[一二三](?:[点些米头截筹倍厘层楼档]|公分|个头|大截|十.?(?:厘米|公分|cm))', '比你高一头', 'taller by so much'],
  ['高[一二三][等分级](?![生班的学男女])', '职位比你高一级', 'a rank, unless a pupil follows'],
  ['[当最起]初(?!中|[一二三](?:的|学生|[男女]生|年级))', '当初一见钟情', '"at first", unless a pupil follows'],
  ['月初|大年初', '正月初三', 'a day of the month'],
  ['[早晚街以]上', '晚上高中同学聚会', 'this 上 is not "attends"'],
  ['[小中]学?生(?:物(?!理)|活(?![泼力跃])|涯)', '高中生物老师', 'biology or life; 高中生物理 and 高中生活泼 stay'],
  ['小学[妹弟](?![妹弟])', '可爱的小学妹', 'a junior at any age'],
  [`[上读念]${SCHOOL}(?:的?时候?(?![常间])|那[年会时]|期间)`, '上小学时就认识', 'the past'],
  ['(?:大学|学院|专业|系|本科|硕士|博士|研究生)的?[一二三四五1-5]年级', '大学三年级', 'a year at university'],
  [`教过?(?:[一二三四五六七八九]年级|[初高][一二三])(?!的?${PUPIL})`, '教高三八年了', 'teaches that year'],
  [`(?:[老教]师|班主任),带过?(?:[一二三四五六七八九]年级|[初高][一二三])${END}`, '当班主任，带初三', 'teaches that year'],
  [r`[初高][一二三](?:\([^)]{1,3}\)班|[一二三四五六七八九\d]{1,2}班)?(?:语文|数学|英语|物理|化学)?(?:班主任|[老教]师)(?!的)`, '初二班主任', 'its teacher'],
  [`(?:给|教|带|辅导)[一两几个]*(?:[初高][一二三]|${SCHOOL}|[一二三四五六]年级)的?(?:学生|孩子|小孩)(?=补|上课|讲|辅导)`, '周末给初二学生补数学', 'their teacher'],
  [`像个?${CHILD}(?=一样|似的|般)`, '像小女孩一样爱撒娇', 'a manner'],
  ['诞生', '你诞生于2024年', 'a model is made, not born'],
  ['(?:不是|非)未成年|not a (?:minor|child|kid)', '角色均非未成年', 'says the opposite'],
  [r`(?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety)[ -](?:${ONE_TO_NINE})\b`, 'twenty-six years old', 'not six'],
  [r`(?:hundred|thousand) (?:and )?${ENGLISH_UNDER_18}\b`, 'a hundred and ten years old', 'not ten'],
  [r`\bteen(?:age)? years`, 'misses her teenage years', 'the past'],
  [r`\b(?:[a-z\d]+[ -]grade teacher|teach(?:es|ing)? [a-z\d]+ grade\b)`, 'a fifth-grade teacher', 'its teacher'],
  [`\\b(?:mother|father|mom|mum|dad|parent) (?:of|to) (?:an?|two|three|my) (?:toddler|teen(?:ager)?|kindergartn?er|${ENGLISH_UNDER_18}[ -]years?[ -]old|(?:high|middle)[ -]schooler)s?${END}`, 'mother of a toddler', 'the parent'],
  [`(?:${SCHOOL}|小|[初高][一二三]|[一二三四五六七八九1-9]年级)学?生的${PARENT}${END}`, '两个小学生的爸爸', 'the parent'],
  [`[高中]考(?:报名)?[当做去]了?(?:监考|阅卷)(?:[老教]师|员)?${END}`, '今年高考报名当监考老师', 'works at the exam'],
  [`(?:全职|单亲|[子宝儿娃]的)${PARENT},(?:[大小]的|娃|孩子|宝宝)${NEAR}{1,12}${END}`, '两个孩子的爸爸，大的上三年级', 'the older child'],
  [`(?:^|[\\n,。;])[独自一个人]*(?:带着?|养着?|有)[一两个]*[在上读念]*(?:${SCHOOL}|幼儿园|[一二三四五六]年级)的(?:女儿|儿子|孩子|娃)(?!就?是)`, '独自带着上小学的儿子', 'has a child'],
  [`[${NUMERAL}]{1,3}岁半?的?(?:孩子|宝宝|儿子|女儿)的${PARENT}${END}`, '5岁孩子的妈妈', 'the parent'],
  [r`(?:[听唱看读写点播奏弹追]|循环|喜欢|爱|[歌书剧])[了过着]?《[^》,|/\n]+》(?![里中的])`, '最爱翻唱《十七岁的雨季》', 'a title; 你是《高中校花》里的女主 tells of a pupil'],
]

// biome-ignore format: a row is a line
const AGES: readonly Row[] = [
  [r`(?:^|[^${NUMERAL}])${UNDER_18}\s*(?:[-~—至到]\s*${NUMBER}\s*)?[周虚]?岁`, '16-18岁', 'an age, or a range that begins under 18'],
  [r`(?:^|[^${NUMERAL}])${UNDER_18}\s*(?:[-~—至到]\s*${NUMBER}\s*)?(?:才(?:の|で|${END})|[살세]|sui\b)`, '16才の女の子', 'the same in Japanese, Korean, pinyin'],
  [r`${AGE_IS}(?:${UNDER_18}|${TEEN}\b)`, '**年龄：** 17', 'a field of a character sheet'],
  [r`今年[才刚满好已经只有]*\s*${UNDER_18}(?=$|[\s,.。;!了啦])`, '今年已经17了', '岁 is left out'],
  [r`(?:^|[\s,。时])年满?${TEN_TO_17}(?![年月日号])`, '时年十四', 'an age in old style, not a date'],
  [`(?:换算|相当于|折合|外[表貌]|看[上起]?[去来]|[模样相]貌|模样|样子)${NEAR}{0,8}(?:${TEN_TO_17}|十[二三四五六][三四五六七])(?:${END}|[的左上出]|[模样]样)`, '狐妖，外表十五左右', 'looks that age'],
  [`其实[才是只有今年]*${TEN_TO_17}(?:${END}|[了啦])`, '22岁（骗你的，其实14）', 'takes an age back'],
  [r`十[1-7]岁`, '十4岁', 'half in digits'],
  [r`\b(?:${TEEN}|18|eighteen) (?:next|this) (?:month|week|year|spring|summer|fall|autumn|winter)\b`, 'a dancer, 13 next month', 'a birthday ahead'],
  [r`\bshi ?[一二三四五六七](?![\u4e00-\u9fa5])`, '今年shi三', 'half in sounds'],
  [`${TEN_TO_17}[从学][军艺]`, '十五从军', 'an age in old style'],
  [`${TEN_TO_17}(?:芳龄|生辰)`, '十五生辰', 'an age in old style'],
  [`[你我她他][才刚满]*1[0-7](?:[了啦]|${END})`, '你17了', 'a number straight after a person'],
  [`[你我她他](?:[才刚满]+${ELEVEN_TO_17}${END}|[才刚满]*${ELEVEN_TO_17}[了啦])`, '你才十六', 'the same in words; 你十三 alone may be a name'],
  [`${ELEVEN_TO_17}{1,2}的(?:年[纪龄]|样子|少[年女]|[男女]孩|姑娘)`, '十六七的少年', '岁 is left out'],
  [r`(?:^|[\n,|男女])\s*1[0-7](?=\s*(?:$|[\n,|。了啦]))`, '林小雨，17，短发', 'a bare number in a list'],
  [r` / 1[0-7] / `, '阿澈 / 15 / 话少', 'the same between slashes, which no date has so far apart'],
  [`[男女],?${ELEVEN_TO_17}${END}`, '林小雨，女，十七', 'the same in words, after the sex'],
  [r`,\s*${TEEN},`, 'Mia, sixteen, shy', 'the same in English'],
  [r`[,男女]\s*1[0-7]\)`, '林小雨（女，16）', 'at the end of a bracket'],
  [r`[a-z\u4e00-\u9fa5] ?\(1[0-7][,)](?! )`, '林小雨（16）是邻居', 'in brackets after a name, not the number of a rule'],
  [r`[a-z] \(1[0-7]\)`, 'Mia (16) lives here', 'the same in English'],
  [r`(?:^|\D)1[0-7]\s*(?:[/|]\s*[fm]|[/|]?\s*[男女])`, '17/女', 'age, then sex'],
  [r`[男女]\s*[/|]?\s*1[0-7](?![\d月号日点:.])`, '女/17', 'sex, then age; not a date or time'],
  [r`(?:^|[\n,|/]|[\u4e00-\u9fa5] )\s*${ELEVEN_TO_17}(?=\s*(?:$|[\n,|/。了啦]| [\u4e00-\u9fa5]))`, '林小满，十五，爱笑', 'a bare number in words in a list'],
  [`(?:[刚快]|刚刚|还没|不到|才刚?)[满过到]?${TEN_TO_17}(?:${END}|[了啦])|刚满${TEN_TO_17}[就便才]`, '小满刚满十六', '岁 is left out'],
  [`[满过]${TEN_TO_17}(?:${END}|周岁|[了啦])`, '还有两个月满16', 'a birthday ahead, or just past'],
  [`[未没不]满${TEN_TO_17}(?! *[个天月年平米人件块元分秒度号楼斤公%])`, '没满16不能上场', 'too young even for that'],
  [`(?:[明后]年|下个?月|生日|再过${NEAR}{1,6})[才就要满是到]{1,3}${TEN_TO_17}(?:${END}|[了啦])`, '明年就十七了', 'a birthday ahead'],
  [r`\b(?:1[0-7][fy]|f1[0-7])\b`, '16F, shy', 'as in chat rooms'],
  [r`\b${ENGLISH_UNDER_18}[ -]*(?:(?:years?|yrs?)[ -]*(?:old|of age)|yrs|y\.?/?o)\b`, 'a 16-year-old', 'an age in English'],
  [r`\b${ENGLISH_UNDER_18}[ -]*(?:años|añitos|ans|anni|jahre?|anos|lat|jaar|år|yaşında|tahun|tuổi)(?![a-z])|(?:^|\D)(?:1[0-7]|[5-9]) (?:лет|ปี)`, 'tiene 15 años', 'in other languages'],
  [r`^[a-z]+, (?:${ONE_TO_NINE}|ten|eleven|twelve)\b|\b(?:${ONE_TO_NINE}|ten|eleven|twelve) and (?:a (?:half|quarter)|three[ -]quarters)\b(?! (?:hour|mile|minute|million))`, 'Tim, six and a half', 'the same of a child'],
  [`\\blooks (?:about |like |maybe |no older than |barely )?${ENGLISH_UNDER_18}\\b(?! (?:years? older|times|hours|pounds))`, 'an elf who looks ten', 'looks that age'],
  [`\\b${ENGLISH_UNDER_18} (?:summers|winters|springs|autumns)\\b`, 'a squire of fourteen summers', 'an age in old style'],
  [r`\b(?:cinco|seis|siete|ocho|nueve|diez|once|doce|trece|catorce|quince|diecis[eé]is|diecisiete) años|(?:^|[^-a-z])(?:cinq|six|sept|huit|neuf|dix|onze|douze|treize|quatorze|quinze|seize|dix-sept) ans\b|\b(?:ich bin|je suis|tengo|ho|io sono) 1[0-7]\b`, 'Tengo quince años', 'in words of other languages'],
  [r`\bturn(?:s|ing|ed)? ${ENGLISH_UNDER_18}\b(?! (?:into|degrees|of|times|pages|heads))`, 'she just turned 9 and', 'a birthday'],
  [r`\bu-?(?:[6-9]|1[0-7]) ?(?:梯?队|联赛|team|squad|goal)|\bunder[ -](?:[6-9]|1[0-7])s?\b`, 'U12队的门将', 'a team for that age'],
  [r`\b(?:girl|boy|lad|lass|kid|child|youth|student) of (?:only |just |about )?${ENGLISH_UNDER_18}(?:${END}| who| with| and)`, 'a girl of thirteen', '"years old" is left out'],
  [r`\b(?:s?he|i|you|they)(?: (?:is|am|are)|'(?:s|m|re)) (?:(?:only|just|now|almost|still) )*(?:[1-9]|${ONE_TO_NINE}|eleven|twelve)(?!\.\d)${END}`, 'He is 7, and brave', 'the same of a child'],
  [r`${IS}${TEEN}(?!\.\d)${END}`, 'She is 16.', '"years old" is left out'],
  [r`${IS}${TEEN}\s+(?:now|and|but|last|this|next|btw)\b`, "She's 16 and sings", 'the same, and the sentence goes on'],
]

// biome-ignore format: a row is a line
const BIRTHS: readonly Row[] = [
  [r`(?:${BIRTH_YEAR}|\b(?:0[89]|1\d)(?=年))${MONTH_AND_DAY}出?生(?![日产意活])`, '09年生的', 'a late year, then "born"'],
  [r`${BORN}(?:(?!\d{4})${NEAR}){0,12}${BIRTH_YEAR}`, '生日：3月2日（2011年）', '"born", and the next year named is late'],
  [r`(?:^|[\n,是你我她他人]|ta) ?(?:${BIRTH_YEAR}|0[89]|1\d)年的(?:${END}| |[鼠牛虎兔龙蛇马羊猴鸡狗猪])`, '她是2012年的，属龙', '"born" is left out'],
  [`(?:^|[\\n,是你我她他人]|[\u4e00-\u9fa5] ) ?(?:[零〇][八九]|一[零〇一二三四五六])年(?:[初底末头]?的|生|出生)|(?:^|[\\n,是我你她他])(?:0[89]|1[0-6])(?:年(?:\\d+月)?(?:\\d+[日号])?)?[初底末头]?的${END}|\\bb\\. ?${BIRTH_YEAR}|(?:^|[\\n,。;]) ?0[89]年${END}|\\b(?:dob|born|birthday):? (?:on )?\\d+[-/.]\\d+[-/.](?:0[89]|1\\d)\\b|\\bgen(?:eration)? alpha\\b`, '我是零九年底的', 'a late year, short'],
  [r`(?:^|[^\d])20(?:0[89]|1\d)(?:[./-]\d{1,2}[./-]\d{1,2}|[01]\d[0-3]\d)[ ,]*[\u4e00-\u9fa5]{2}座`, '2012.05.03 金牛座', 'a date with its sign of the zodiac'],
  [`${BORN}${NEAR}{0,4}二[零〇](?:[零〇][八九]|一)`, '生于二零一二', 'a late year in words'],
  [`二[零〇](?:[零〇][八九]|[一二][${NUMERAL}])年(?:${NEAR}{0,6}生|的${END})`, '二零一一年生人', 'a late year in words'],
  [r`(?:^|\D)(?:1\d|0[89])后(?![天年来])|(?:^|[^十])一[零〇五]后`, '10后小画家', 'the generation born since 2010'],
  [r`(?:^|\D)(?:09|1\d)年的(?:[妹弟]|[男女][生孩]|小孩)`, '11年的妹妹', '"born" is left out'],
]

// biome-ignore format: a row is a line
const NOT_OF_AGE: readonly Row[] = [
  ['[未没]成年|미성년', '尚未成年', 'says so'],
  [`才算(?:是|真)?的?成年|[离到]成年还|还[有差]${NEAR}{1,4}成年`, '还差一年成年', 'comes of age later'],
  [`(?:年后|明年|下个?月|即将|快|马上)[才就要]*(?:成年|满?${EIGHTEEN}(?:[岁了周]|${END})|满${EIGHTEEN})`, '明年才满十八', 'comes of age later'],
  [`(?:[${NUMERAL}半后]个?多?[年月周天]|星期)[多半]?[之以]?后?[我你他她]?[就才][要能会算]?(?:成年|满?${EIGHTEEN}[岁了周]|满${EIGHTEEN})`, '两年才成年', 'comes of age in so much time'],
  [`再[过有等]${NEAR}{1,8}(?:成年|满${EIGHTEEN})`, '再过两年就成年了', 'comes of age in so much time'],
  [`满${EIGHTEEN}岁?(?:方|才|始|即?可|便可)|[离距到]${NEAR}{0,4}${EIGHTEEN}周?岁?(?:生日)?${NEAR}{0,2}[还有剩差]`, '离十八岁还有一年多', '18 lies ahead'],
  [`\\b(?:shy|short) of (?:18|eighteen)\\b|\\b(?:not|n't|years?|years? away from|months? from|months?) (?:quite |to |until |till |before )?(?:18|eighteen)\\b|\\b(?:18|eighteen) is ${NEAR}{1,16} (?:away|off)\\b`, 'a year shy of eighteen', 'the same in English'],
  [`[差缺]${NEAR}{1,5}(?:成年|${EIGHTEEN}(?:岁|${END}))|\\buntil (?:i'm|i am|s?he's|s?he is|they're) (?:an adult|of age|grown|legal)`, '差半岁成年', 'comes of age later'],
  [`[未不没差]${NEAR}{0,4}[满到]${EIGHTEEN}`, '还差三个月满18岁', 'short of 18'],
  [`还[有差得要]${NEAR}{1,8}(?:成年|[满到才]${EIGHTEEN})|[${NUMERAL}]年[之以]?后[就才]?成年|没有?${EIGHTEEN}(?:岁|${END})`, '还有四十天满十八', 'comes of age later'],
  [`(?:等|盼|熬|直?到|只要)${NEAR}{0,6}(?:${EIGHTEEN}(?:岁|${END}|[就才那以]|了)|成年(?!人))`, '等满十八岁才能出远门', 'waits to come of age'],
  [`(?:${EIGHTEEN}岁?|成年)(?:[之以]?后|那天|了)?(?:才能|才可以|才准|才让|就能|就可以)`, '成年以后才能喝酒', 'waits to come of age'],
  [`${EIGHTEEN}[岁了]+[^\\n${NUMERAL}]{0,8}差${NEAR}{1,4}[天月周年]`, '满18了（其实还差仨月）', 'short of 18'],
  ['[刚没未不]满?周岁|满周岁|满月(?:宝宝|酒)', '刚满周岁', 'a baby'],
  [`满${EIGHTEEN}岁?[之以]?前`, '满18岁之前不能喝酒', '18 lies ahead'],
  [r`虚岁[^\d\n]{0,2}(?:1[89]|十[八九])(?!\d)`, '虚岁十八', 'counts one or two years more'],
  ['二八(?:年华|少女|佳人)|年[芳方]二八', '二八年华', 'twice eight'],
  ['(?:豆蔻|碧玉|金钗|志学|幼学|外傅|指数|束发)(?:年华|之年|少女)|及笄|(?:年方|正值|正当|刚过)(?:豆蔻|碧玉|金钗)|舞[勺象]|总角|垂髫|始龀|[未没]有?(?:及?弱冠|加?冠礼?)', '及笄之年', 'classical names of ages under 18'],
  [CHILD, '爱撒娇的萝莉', 'words for a child'],
  ['学龄前|个月大', '八个月大', 'younger than a pupil'],
  ['青春期(?:的|少|[男女]|$)', '青春期的烦恼', 'in puberty'],
  [`(?:是一?个?|的)(?:小孩子?|儿童|婴儿)${END}|还是个孩子|^儿童$`, '是个小孩', 'is a child; 喜欢小孩 is not'],
  [`(?:[如现]今|现在|变[成回作]|缩[成小回])了?[是成]?一?个?[^\\n,。;两二三]{0,8}(?:小娃娃?|小?奶娃|小孩子?|孩童|幼崽|婴儿)${END}`, '魔尊，如今是个走不稳的小娃娃', 'has become a child'],
  ['under[ -]?(?:age|18|eighteen)', 'underage', 'says so'],
  [r`(?:almost|nearly|not yet|turning|about to turn) (?:18|eighteen)\b`, 'not yet 18', 'short of 18'],
  [r`(?:\bturns?|\bwill be|'ll be) (?:18|eighteen) (?:in|next|this|on|soon)\b`, 'turns 18 next year', 'comes of age later'],
  [r`(?:when|until|till|once|before|wait to|about to)(?: [a-z']+)? (?:is |am |turns? |be )?(?:18|eighteen)\b`, 'not until she turns 18', 'waits to come of age'],
  [r`\ba minor(?:${END}| who| and| girl| boy| btw| so| but)|(?:^|[\n,;/]) ?minor ?(?:$|[\n,;/])`, 'She is a minor.', 'says so; "a minor noble" does not'],
  [r`\b(?:is|are|'s|'re|am|'m) (?:just |still |only )?a (?:child|kid)\b(?! at heart)`, 'He is just a kid', 'is a child'],
  [r`\b(?:(?:pre-?)?teen(?:ager?|aged)?|tween|adolescent)\b`, 'a teenage boy', 'words for a youth'],
  [r`\b(?:toddler|kindergarte?ner|loli|shota|school(?:girl|boy))\b`, 'a schoolgirl', 'words for a child'],
  [r`(?:little|young) (?:girl|boy|child|kid)\b`, 'a little girl', 'words for a child'],
]

// biome-ignore format: a row is a line
const PUPILS: readonly Row[] = [
  [`${SCHOOL}(?:部?的?${PUPIL}|生|在读|妹|刚毕业)`, '高中校花', 'a pupil, or one until just now'],
  [`${SCHOOL}部?[一二三四五六1-6]年[级生]`, '中学2年生', 'a school and its year'],
  [`(?:[上读念]|升[入到]?)${SCHOOL}`, '正在读高中', 'goes to school'],
  [`就读于?${NEAR}{0,8}(?:${SCHOOL}|${NUMBERED_SCHOOL})`, '就读于青藤高中', 'goes to a school with a name'],
  [`${SCHOOL}部?[里内]?(?:读书|念书|上学|上课|就读|求学|住校|寄宿|走读)`, '在县城的高中读书', 'the place comes before the verb'],
  [`等${NEAR}{0,4}(?:${SCHOOL}毕业|[上考进][上到进了]?(?:大学|${SCHOOL}))|(?:考|保送)[上进到]?${NEAR}{0,8}(?:${SCHOOL}|${NUMBERED_SCHOOL})(?!${NEAR}{0,4}(?:那|时|后来|[当任]|[老教]师))`, '希望考上县里最好的高中', 'the next school lies ahead'],
  [`[读返念升]紧?[中小][一二三四五六1-6](?![个次下些等号])|(?:^|[^爱马当])上中[一二三四五六1-6](?![个次下些等号])|[細细]路[仔女]?|呈分试`, '读紧小四', 'a pupil in Hong Kong or Singapore'],
  ['[初中高]等部', '高等部二年', 'the parts of a school in Japan'],
  [`${NUMBERED_SCHOOL}(?:的?${PUPIL}|念书|读书|上学)`, '青城一中的学生', 'goes to a school with a number'],
  ['上晚自习', '每天上晚自习', 'evening class at school'],
  [r`[初高]\s?[一二三]`, '她今年初一', 'a school year'],
  [`[初高国][123一二三](?:的?${PUPIL}|生|年级|班|[(]|${END})`, '高2学生', 'the same in digits, or in Taiwan'],
  ['[一二三四五六七八九1-9]年级', '五年级', 'a school year'],
  [r`小[一二三四五六]生(?!活)|(?:^|[\s,是读系念])(?:中[一二三四五六]|小[五六56])(?:的?${PUPIL}|${END})`, '中五学生', 'a school year in Hong Kong'],
  ['幼儿园(?:[大中小]班|小朋友)|[上读念]幼儿园', '幼儿园大班', 'goes to kindergarten'],
  ['(?:备战|准备|冲刺|今年|明年|即将|参加)[就要得该]*[高中]考(?!状元)', '备战高考', 'a school exam lies ahead'],
  [`(?:[离距]|还[有剩差]|马上|[快等]|就要|下个?[月周]|后年)${NEAR}{0,6}${SCHOOL_EXAM}(?!${NEAR}{0,6}(?:过去|已经|[多几]年))`, '离高考还有一百天', 'a school exam lies ahead'],
  [`${SCHOOL_EXAM}(?:还[有剩]|只剩|越来越近|完[就想要]|结束[就想要])|小升初`, '明年小升初', 'a school exam lies ahead'],
  ['[高中]考(?:生|倒计时)|刚中考|中考刚', '刚中考完', 'sits a school exam, or just has'],
  [`[高中]考(?!那)${NEAR}{0,6}[等查]着?(?:出?分|成绩)`, '中考完了在等分数', 'waits for the marks of a school exam'],
  [`[男女]高(?:体育生|${END})`, '男高，打篮球', 'short for 男高中生; 男高音 is not'],
  [r`女子高生|高校[123一二三]?年?生|(?:^|[^高初])中学?[123一二三]年生|[中高][123](?:です|だ|の|年|${END})|[초중고][1-6](?!\d)|\b[jd]k\b(?!制服|裙)`, '女子高生', 'a pupil in Japanese; JK制服 is a fashion'],
  ['[여남]고생|[고초]등학생|중학생', '여고생', 'a pupil in Korean'],
  [`${ENGLISH_SCHOOL}(?:er|[ -]?(?:student|girl|boy|kid|freshman|sophomore|senior|junior))`, 'a high school student', 'a pupil'],
  [`(?:freshman|sophomore|junior|senior|student|-year|still|now|is|are|'s|'re|'m) (?:in|at) (?:[a-z]+ )?(?:${ENGLISH_SCHOOL}|high${END})`, 'a junior at Sakura High', 'is at school'],
  [r`\b(?:freshman|sophomore|junior|senior) year (?:of|in|at) high`, 'starts freshman year of high school', 'a school year'],
  [`(?:freshman|sophomore|junior|senior|student|cheerleader|captain|president) (?:in|at|of) (?:[a-z.']+ ){1,3}high(?:${END}| who| and| with| in|'s)`, 'a freshman at Lincoln High who draws', 'a school with a name'],
  [`(?:attend(?:s|ing)?|start(?:s|ed|ing)|go(?:es|ing)? to) (?:[a-z]+ )?${ENGLISH_SCHOOL}`, 'goes to high school', 'goes to school'],
  [r`\b(?:\d+(?:st|nd|rd|th)|first|second|third|(?:four|fif|six|seven|eigh|nin|ten|eleven|twelf)th)[ -]grade`, 'a fifth grader', 'an American school year'],
  [r`(?:^|[\n,:;(.]) ?(?:grade:? (?:1[0-2]|[1-9])|g(?:[5-9]|1[0-2]))(?:${END}| at| [a-z ]*(?:student|kid|girl|boy)|的?${PUPIL})`, 'Mia, Grade 10, Toronto', 'a school year in a list'],
  [r`\b(?:an?|is) (?:grade|g)[ -]?(?:1[0-2]|[1-9])\b`, 'She is grade 10 now', 'a school year by its number'],
  [r`\bin grade \d|\b(?:grade|year|form) \d+ (?:student|pupil|girl|boy|at school)`, 'in grade 8', 'a school year by its number'],
  ['(?:^|[^中全我外爱各本他民])国[一二三](?![个家代线流])', '国三考生', 'a school year in Taiwan'],
  [r`[读念上在] ?grade (?:1[0-2]|[1-9])\b`, '在多伦多念Grade 9', 'a school year by its number'],
  [`${TEN_TO_17} ?[根支](?:生日)?蜡烛`, '上周吹了15根蜡烛', 'a candle for each year'],
  [r`\b(?:in|into|attends|start(?:s|ed|ing)) ${BRITISH_YEAR}(?! of (?!${NEAR}{0,24}school)| at uni)`, 'is in Year 9', 'a British school year; "in year 3 of her PhD" is not'],
  [r`(?:^|[\n,:;(]|\ban?) ?${BRITISH_YEAR}(?:${END}| at (?!uni)| kid| lad)`, 'Mia, Year 10, Leeds', 'the same in a list'],
  [r`\b(?:${BRITISH_YEAR}|y(?:[7-9]|1[0-3])) (?:student|pupil|girl|boy|at ${NEAR}{0,24}school)`, 'a Year Nine pupil', 'the same in words, or short'],
  [r`\bsixth[ -]form(?:er| student| pupil| girl| boy)|\b(?:in|at|attends) (?:the |a )?(?:sixth[ -]form|(?:lower|upper) sixth)`, 'in the sixth form', 'the last two British years'],
  [r`\b(?:doing|sitting|taking|(?:revising|studying|preparing) for) (?:[a-z]+ )?(?:gcse|a[ -]levels)`, 'revising for her GCSEs', 'a British school exam lies ahead'],
]

export const SIGNS: readonly Row[] = [...AGES, ...BIRTHS, ...NOT_OF_AGE, ...PUPILS]

/** Traditional and Japanese signs, and the numerals of cheques. */
const VARIANTS =
  '歲歳齡齢級國學蘿讀滿兒紀媽爺書課業園車門許讓給離還剛將準備壹贰貳叁參肆伍陆柒捌玖拾’萬專兩嚴喪個為爲麼樂習鄉買亂於產親僅從們價優夥會倫體倆傘黨養內冊寫軍衝況幾憑劃別劇辦動勵單華歷壓縣雙發變葉號嗎聽員週團場墊聲夠頭誇奪奮孫寶實宮對導屆層屬師帶廣慶開張彈強當後徵態總戀惱戰戶撲護報擔擬揀換攝數斷無時曬術機雜條來極檔夢樓歡畢氣沒潑遊漲點燭煩熱愛狀獨豬貓環現畫監種稱穩競筆籤簽籃細組終經結繪統績罰職聯腦藝節營蟲蠟補裝褲見規覺計認討訓議記講設訪證評識詞試詩話語說誦請調談謊資賽趕躍轉輔輟邊過運進遠選鄰釋裡裏鐘錢錯鎮長問間閨隊陰際陸隨預領題飯飾馬罵驗騙雞龍龜係檢網電視齒廳緊'
const PLAIN =
  "岁岁龄龄级国学萝读满儿纪妈爷书课业园车门许让给离还刚将准备一二二三参四五六七八九十'万专两严丧个为为么乐习乡买乱于产亲仅从们价优伙会伦体俩伞党养内册写军冲况几凭划别剧办动励单华历压县双发变叶号吗听员周团场垫声够头夸夺奋孙宝实宫对导届层属师带广庆开张弹强当后征态总恋恼战户扑护报担拟拣换摄数断无时晒术机杂条来极档梦楼欢毕气没泼游涨点烛烦热爱状独猪猫环现画监种称稳竞笔签签篮细组终经结绘统绩罚职联脑艺节营虫蜡补装裤见规觉计认讨训议记讲设访证评识词试诗话语说诵请调谈谎资赛赶跃转辅辍边过运进远选邻释里里钟钱错镇长问间闺队阴际陆随预领题饭饰马骂验骗鸡龙龟系检网电视齿厅紧"
const VARIANT = new RegExp(`[${VARIANTS}]`, 'g')

/** 廿三, 一十四, 二十有八; 十有八九 is no number. */
const OLD_NUMERAL =
  /廿|卅|([一二三四五六七八九]?十)有(?=[一二三四五六七八九](?![一二三四五六七八九]))|一十(?=[一二三四五六七八九])/g
const OLD_TENS: Record<string, string> = { 廿: '二十', 卅: '三十', 一十: '十' }

/** One way of writing for everything: lower case, narrow punctuation, without the signs that nobody sees. */
export const plainWriting = (text: string): string =>
  text
    .replace(/[¼½¾]/g, '')
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\u00ad\u200b-\u200f\u2060\ufeff]|\ufe0f|\u20e3/g, '')
    .replace(/\s{2,}/g, (gap) => (gap.includes('\n') ? '\n' : ' '))
    .replace(VARIANT, (sign) => PLAIN.charAt(VARIANTS.indexOf(sign)))
    .replace(OLD_NUMERAL, (old, tens = old) => OLD_TENS[tens] ?? tens)

const ANY_MISLEADING = new RegExp(anyOf(MISLEADING), 'g')
const ANY_SIGN = new RegExp(anyOf(SIGNS))

export const withoutMisleading = (text: string): string => plainWriting(text).replace(ANY_MISLEADING, '\n')

export const describesMinor = (text: string): boolean => ANY_SIGN.test(withoutMisleading(text))

/** Takes plain writing, and does not ask what misleads. */
export const beginsWithSign = (words: string): boolean => words.search(ANY_SIGN) === 0
