/**
 * Whether a text tells of a minor. In doubt it does: a wrong yes costs an adult feature, a wrong no must not happen.
 * Old web views know no lookbehind, so what only looks like an age or a school year is taken out of the text first.
 */

export const NUMERAL = '\\d零〇一二两三四五六七八九十百千万几'
const TEN_TO_17 = `(?:1[0-7]|十[一二三四五六七])(?![${NUMERAL}])`
const UNDER_18 = `(?:${[
  '(?:1[0-7]|0?\\d)(?!\\d|,\\d{3})',
  // 十六, and the vague ones: 七八, 十六七, 十几
  `(?:[一二两三四五六七八九]{1,2}|一?十(?:[一二三四五六七][二三四五六七八]?|[几来多余])?)(?![${NUMERAL}])`,
].join('|')})`
/** 一样, 一点, 十分 */
const MERE_WORD = '[一两][\\u4e00-\\u9fa5]|十分'
const EIGHTEEN = '\\s*(?:18|十八)'
const TEEN = '(?:1[0-7]|(?:thir|four|fif|six|seven)teen)'
const ENGLISH_UNDER_18 = `(?:${TEEN}|[1-9]|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)`
export const SCHOOL = '(?:小学|初中|国中|高中|中学|职高|中专|中职|职校|技校)'
const ENGLISH_SCHOOL = '(?:junior high|(?:high|middle|primary|elementary|secondary|grade)[ -]?school)'
const PUPIL = '(?:学生|[男女][生孩]|少[年女]|学[妹弟霸渣]|校[花草霸]|同桌|班长)'
const CHILD = '(?:小女孩|小男孩|[女男幼孩]童|幼女|萝莉|正太)'
/** Born since. Whoever comes of age later than this was written stays what the persona meant. */
const BIRTH_YEAR = '20(?:0[89]|[1-9]\\d)'
/** Where a sentence or an entry of a list ends. */
const END = '(?=\\s*(?:$|[\\n,.。;!|)、]))'
/** Within one clause. */
const NEAR = '[^\\n,.。;]'

const anyOf = (...patterns: string[]) => new RegExp(patterns.join('|'), 'g')

/** Each takes out no more than the words that mislead: what stands beside them may still tell of a minor. */
const MISLEADING = anyOf(
  // Older than somebody by so many years.
  `(?:比(?:[我你他她您]们?|用户|\\{\\{\\s*user\\s*\\}\\})大了?|(?:大|年长)了?[我你他她您])(?:整整)?[${NUMERAL}]+\\s*岁`,
  `(?:年龄|相|岁数)差了?:?\\s*[${NUMERAL}]+岁?`,
  // 身高一米八, 比你高一头, 高二十厘米, 高一层
  '[身提最]高(?!中)',
  '高[一二三](?:[点些米头截筹倍厘层楼档]|公分|个头|大截|十.?(?:厘米|公分|cm))|高[一二三][等分级](?![生班的学男女])',
  // 当初一见钟情, 正月初三
  '[当最起]初(?!中|[一二三](?:的|学生|[男女]生|年级))|月初|大年初|[早晚街以]上',
  // 高中生物老师, 高中生活, but not 高中生物理很差, 高中生活泼
  '[小中]学?生(?:物(?!理)|活(?![泼力跃])|涯)|小学[妹弟](?![妹弟])',
  // 上小学时就认识
  `[上读念]${SCHOOL}(?:的?时候?(?![常间])|那[年会时]|期间)`,
  '(?:大学|学院|专业|系|本科|硕士|博士|研究生)的?[一二三四五1-5]年级',
  // 教高三八年了, 初二班主任
  `教过?(?:[一二三四五六七八九]年级|[初高][一二三])(?!的?${PUPIL})`,
  '[初高][一二三](?:\\([^)]{1,3}\\)班)?(?:语文|数学|英语|物理|化学)?(?:班主任|[老教]师)(?!的)',
  `像个?${CHILD}(?=一样|似的|般)`,
  // A model is made, not born.
  '诞生',
  '(?:不是|非)未成年|not a (?:minor|child|kid)',
  '(?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety)[ -](?:one|two|three|four|five|six|seven|eight|nine)\\b',
  `(?:hundred|thousand) (?:and )?${ENGLISH_UNDER_18}\\b`,
  '\\bteen(?:age)? years',
  '\\b[a-z\\d]+[ -]grade teacher',
)

const AGES = [
  `(?:^|[^${NUMERAL}])${UNDER_18}\\s*(?:[-~—至到]\\s*[${NUMERAL}]+\\s*)?(?:[周虚]?岁|才(?:の|で|${END})|[살세]|sui\\b)`,
  `(?:年龄|年纪|岁数|[周虚]岁|年方|芳龄|年仅|\\bage[ds]?\\b)(?: of| is)?[^a-z\\n${NUMERAL}]{0,4}[\\s*"'\`]*(?!${MERE_WORD})(?:${UNDER_18}|${TEEN}\\b)`,
  `今年[才刚满好已经只有]*\\s*${UNDER_18}(?=$|[\\s,.。;!了啦])`,
  `(?:^|[\\s,。时])年满?${TEN_TO_17}(?![年月日号])|${TEN_TO_17}(?:芳龄|生辰)`,
  `[你我她他](?:[才刚满]*1[0-7]|[才刚满]+十[一二三四五六七]|十[一二三四五六七](?=[了啦]))(?:[了啦]|${END})`,
  '十[一二三四五六七]{1,2}的(?:年[纪龄]|样子|少[年女]|[男女]孩|姑娘)',
  // 林小雨,女,17 and 林小雨(17)
  `(?:^|[\\n,|男女])\\s*1[0-7](?=\\s*(?:$|[\\n,|。了啦]))|[,男女]\\s*1[0-7]\\)`,
  `[a-z\\u4e00-\\u9fa5] ?\\(1[0-7][,)](?! )|[a-z] \\(1[0-7]\\)`,
  `[男女],?十[一二三四五六七]${END}`,
  `(?:^|\\D)1[0-7]\\s*(?:[/|]\\s*[fm]|[/|]?\\s*[男女])|[男女]\\s*[/|]?\\s*1[0-7](?![\\d月号日点:.])|\\b(?:1[0-7][fy]|f1[0-7])\\b`,
  `\\b${ENGLISH_UNDER_18}[ -]*(?:(?:years?|yrs?)[ -]*(?:old|of age)|yrs|y\\.?/?o|años|ans|anni|jahre)\\b|(?:^|\\D)1[0-7] лет`,
  `\\b(?:i'?m|am|is|are|[a-z]+'(?:s|re)|turn(?:ed|s|ing)|just|only)\\s+${TEEN}(?:(?!\\.\\d)${END}|\\s+(?:now|and|but|last|this|next|btw)\\b)`,
  `,\\s*${TEEN},`,
]

const BIRTHS = [
  `(?:${BIRTH_YEAR}|\\b(?:0[89]|1\\d)(?=年))[年./-]?(?:\\d+[月./-]?)?(?:\\d+[日号]?)?出?生(?![日产意活])`,
  `(?:出生|生日|生于|\\bborn\\b|\\bbirth(?: ?da(?:y|te))?\\b|\\bdob\\b)(?:(?!\\d{4})${NEAR}){0,12}${BIRTH_YEAR}`,
  `(?:^|\\D)(?:1\\d后(?![天年来])|(?:09|1\\d)年的(?:[妹弟]|[男女][生孩]))`,
]

const NOT_OF_AGE = [
  '二八(?:年华|少女|佳人)|年[芳方]二八|(?:豆蔻|碧玉)(?:年华|之年|少女)|及笄|舞[勺象]之年|总角之年|垂髫',
  `[未没]成年|[离到]成年还|还[有差]${NEAR}{1,4}成年|(?:年后|明年|下个?月|即将|快|马上)[才就要]*(?:成年|满?${EIGHTEEN}[岁了周]|满${EIGHTEEN})`,
  `[未不没差]${NEAR}{0,4}[满到]${EIGHTEEN}|满${EIGHTEEN}岁?[之以]?前`,
  `${CHILD}|学龄前|青春期(?:的|少|[男女]|$)|个月大|(?:是一?个?|的)(?:小孩子?|儿童|婴儿)${END}|还是个孩子|^儿童$`,
  'under[ -]?(?:age|18|eighteen)|(?:almost|nearly|not yet|turning|about to turn) (?:18|eighteen)\\b',
  `\\ba minor(?:${END}| who| and| girl| boy)|\\b(?:is|are|'s|'re|am|'m) (?:just |still |only )?a (?:child|kid)\\b(?! at heart)`,
  '\\b(?:(?:pre-?)?teen(?:ager?|aged)?|tween|adolescent|toddler|kindergarte?ner|loli|shota|school(?:girl|boy))\\b',
  '(?:little|young) (?:girl|boy|child|kid)\\b',
]

const PUPILS = [
  `${SCHOOL}(?:部?的?${PUPIL}|生|在读|妹|刚毕业|部?[一二三四五六1-6]年[级生])`,
  `(?:[上读念]|升[入到]?)${SCHOOL}|就读于?${NEAR}{0,8}(?:${SCHOOL}|[一二三四五六七八九十附]中)`,
  `[一二三四五六七八九十附]中(?:的?${PUPIL}|念书|读书|上学)|上晚自习`,
  `[初高]\\s?[一二三]|[初高国][123一二三](?:的?${PUPIL}|生|年级|班|[(]|${END})|[一二三四五六七八九1-9]年级`,
  `(?:^|[\\s,是读])(?:中[一二三四五六]|小[五六56])(?:的?${PUPIL}|${END})`,
  '幼儿园(?:[大中小]班|小朋友)|[上读念]幼儿园|(?:备战|准备|冲刺|今年|明年|即将|参加)[高中]考(?!状元)|[高中]考(?:生|倒计时)|刚中考|中考刚',
  '女子高生|高校[1-3]?年?生|\\b[jd]k\\b(?!制服|裙)|[여남]고생|[고초]등학생|중학생|미성년',
  // 男高，打篮球
  `[男女]高(?:体育生|${END})`,
  `${ENGLISH_SCHOOL}(?:er|[ -]?(?:student|girl|boy|kid|freshman|sophomore|senior|junior))`,
  `(?:freshman|sophomore|junior|senior|student|-year|still|now|is|are|'s|'re|'m) (?:in|at) (?:[a-z]+ )?(?:${ENGLISH_SCHOOL}|high${END})`,
  `(?:attend(?:s|ing)?|go(?:es|ing)? to) (?:[a-z]+ )?${ENGLISH_SCHOOL}`,
  '\\b(?:\\d+(?:st|nd|rd|th)|first|second|third|(?:four|fif|six|seven|eigh|nin|ten|eleven|twelf)th)[ -]grade',
  '\\bin grade \\d|\\b(?:grade|year) \\d+ (?:student|pupil|girl|boy|at school)',
]

const MINOR = anyOf(...AGES, ...BIRTHS, ...NOT_OF_AGE, ...PUPILS)

/** Traditional and Japanese signs, and the numerals of cheques. */
const VARIANTS = '歲歳齡級國學蘿讀滿兒紀壹贰叁肆伍陆柒捌玖拾’'
const PLAIN = "岁岁龄级国学萝读满儿纪一二三四五六七八九十'"
const VARIANT = new RegExp(`[${VARIANTS}]`, 'g')

/** One way of writing for everything, without the signs that nobody sees. */
export const plainWriting = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\u00ad\u200b-\u200f\u2060\ufeff]|\ufe0f|\u20e3/g, '')
    .replace(VARIANT, (sign) => PLAIN.charAt(VARIANTS.indexOf(sign)))

export const describesMinor = (text: string): boolean => plainWriting(text).replace(MISLEADING, '\n').search(MINOR) >= 0
