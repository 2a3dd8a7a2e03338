import { recordOf, textOf } from '../runtime/basics/value-rules'
import type { Character, Settings } from '../runtime/types'

/**
 * Whether a role is described as a minor. In doubt it is: a wrong yes costs an adult feature,
 * a wrong no must not happen. Old web views know no lookbehind, so what only looks like an age
 * or a school year is taken out of the text first.
 */

const DIGIT = '零〇一二两三四五六七八九十百千万几'
const UNDER_18 = [
  '(?:1[0-7]|[1-9])(?!\\d|,\\d{3})',
  // 十六, and the vague ones: 七八, 十六七, 十几
  `(?:[一二两三四五六七八九]{1,2}|十(?:[一二三四五六七][二三四五六七八]?|[几来多余])?)(?![${DIGIT}])`,
].join('|')
const TEEN = '(?:thir|four|fif|six|seven)teen'
const ENGLISH_UNDER_18 = `1[0-7]|[1-9]|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|${TEEN}`
const SCHOOL = '(?:小学|初中|国中|高中|中学|职高|中专)'
const ENGLISH_SCHOOL = '(?:junior high|(?:high|middle|primary|elementary)[ -]?school)'
const CHILD = '(?:小女孩|小男孩|女童|男童|幼女|萝莉|正太)'
/** Born since. Whoever comes of age later than this was written stays what the persona meant. */
const BIRTH_YEAR = '20(?:0[89]|[1-9]\\d)'
/** Where a sentence or an entry of a list ends. */
const END = '(?=\\s*(?:$|[\\n,.。;!|)]))'

const anyOf = (...patterns: string[]) => new RegExp(patterns.join('|'), 'g')

const MISLEADING = anyOf(
  // Older than somebody by so many years.
  `(?:比(?:[我你他她您]们?|用户|\\{\\{\\s*user\\s*\\}\\})大了?|(?:大|年长)了?[我你他她您])(?:整整)?\\s*[\\d${DIGIT}]+\\s*岁`,
  '(?:年龄|相|岁数)差了?:?\\s*[\\d一二三四五六七八九十]+岁',
  // 身高一米八, 比你高一头, 高二十厘米, 高一层
  '[身提最]高',
  '高[一二三](?:[点些米头截筹等倍厘公层楼分档级]|个头|大截|十.?(?:厘米|公分|cm))',
  // 当初一见钟情, 正月初三
  '[当最起月]初|大年初|[早晚街以]上',
  // 高中生物老师, 高中生活, but not 高中生物理很差, 高中生活泼
  '[小中]学?生(?:物(?!理)|活(?![泼力跃])|涯)|小学[妹弟](?![妹弟])',
  // 上小学时就认识
  `[上读念]${SCHOOL}(?:的?时候?|那[年会时]|期间|起|以来|就)`,
  '(?:大学|学院|专业|系|本科|硕士|博士|研究生)[^\\n,.。]{0,6}[一二三四五]年级',
  // 教高三的老师
  '教[^\\n,.。]{0,4}(?:年级|[初高][一二三])|[初高][一二三](?:\\([^)]{1,3}\\)班的?)?(?:语文|数学|英语|物理|化学)?(?:班主任|[老教]师)',
  `像[^\\n,.。]{0,6}${CHILD}`,
  // A model is made, not born.
  '诞生',
  '(?:不是|非)未成年',
  '(?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety|hundred|thousand)[ -](?:and )?[a-z]+',
  '\\bteen(?:age)? years',
  '\\b[a-z\\d]+[ -]grade teacher',
)

const MINOR = anyOf(
  `(?:^|[^\\d${DIGIT}])(?:${UNDER_18})\\s*(?:[-~—至到]\\s*[\\d${DIGIT}]+\\s*)?[周虚]?岁`,
  `(?:年龄|年纪|岁数|[周虚]岁|年方|芳龄|年仅|\\bage[ds]?\\b)[^\\da-z${DIGIT}]{0,3}[ *"'\`]*(?:${UNDER_18}|${TEEN})`,
  `今年[才刚满]*(?:${UNDER_18})(?=$|[\\n,.。;!了啦])`,
  `[你我她他](?:[才刚满]*1[0-7]|[才刚满]+十[一二三四五六七]|十[一二三四五六七](?=[了啦]))(?:[了啦]|${END})`,
  '十[一二三四五六七]{1,2}的(?:年[纪龄]|样子|少[年女]|[男女]孩|姑娘)',
  // 林小雨,女,17
  `(?:^|[\\n,|男女])\\s*1[0-7](?=\\s*(?:$|[\\n,|。了啦]))`,
  `[男女],?十[一二三四五六七]${END}`,
  `1[0-7]\\s*[/|]\\s*[男女fm]|[男女]\\s*[/|]?\\s*1[0-7](?![\\d月号日点:.])`,
  `\\b(?:${ENGLISH_UNDER_18})[ -]*(?:(?:years?|yrs?)[ -]*(?:old|of age)|yrs|y\\.?/?o)\\b`,
  `\\b(?:i'm|i am|s?he's|s?he is|you're|you are|turned|turns|turning|just)\\s+(?:1[0-7]|${TEEN})(?:${END}|\\s+(?:now|and|but|last|this|next)\\b)`,

  `(?:${BIRTH_YEAR})年?(?:\\d+月)?(?:\\d+[日号])?出?生(?![日产意活])|(?:出生|生日|生于|\\bborn\\b|\\bbirth(?: ?da(?:y|te))?\\b|\\bdob\\b)[^\\d\\n]{0,6}${BIRTH_YEAR}`,
  '(?:^|\\D)1\\d后(?![天年来])',
  '二八(?:年华|少女)|年[芳方]二八|(?:豆蔻|碧玉)(?:年华|之年|少女)|及笄|舞[勺象]之年|总角之年|垂髫',

  '[未没]成年|[离到]成年还|还[有差][^\\n,.。]{1,4}成年|年后才?成年|[未不没差][^\\n,.。]{0,4}[满到]\\s*(?:18|十八)|满\\s*(?:18|十八)岁?[之以]?前',
  `${SCHOOL}(?:生|学生|在读|[男女][生孩]|少[年女]|校[花草霸]|学霸|妹|[一二三四五六]年级)`,
  `(?:[上读念]|升[入到]?)${SCHOOL}`,
  `[初高](?:[一二三]|[123]${END})|[初高国][123一二三](?:学生|[男女]?生|年级|班|[(])|[一二三四五六七八九]年级`,
  '幼儿园(?:[大中小]班|小朋友)|[上读念]幼儿园|(?:备战|准备|冲刺|今年|明年|即将|参加)[高中]考(?!状元)|[高中]考(?:生|倒计时)|女子高生|高校生|\\b[jd]k\\b(?!制服|裙)',
  // 男高，打篮球
  `[男女]高(?:体育生|、|${END})`,
  CHILD,

  `underage|under (?:18|eighteen)|is a minor${END}|\\b(?:pre-?)?teen(?:ager?|aged)?\\b|\\b(?:loli|shota|school(?:girl|boy))\\b|little (?:girl|boy)`,
  `${ENGLISH_SCHOOL}(?:er|[ -]?(?:student|girl|boy|kid|senior|junior))`,
  `(?:freshman|sophomore|junior|senior|student|still|now) (?:in|at) ${ENGLISH_SCHOOL}|attend(?:s|ing) ${ENGLISH_SCHOOL}`,
  '\\b(?:\\d+(?:st|nd|rd|th)|sixth|seventh|eighth|ninth|tenth|eleventh|twelfth)[ -]grade|\\b(?:grade|year) \\d+ (?:student|pupil|girl|boy)',
)

/** For every prompt in which a minor takes part. */
export const MINOR_RULE =
  '【未成年】按设定，你或 TA 还没有成年。你们之间没有任何与性有关的内容，也没有身体上的暧昧或挑逗：话语、动作、语音、图片里都没有，不管谁提起、用什么理由。话题往那边走，就自然而坚定地带开。'

export const describesMinor = (text: string): boolean =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[歲歳]/g, '岁')
    .replace(/齡/g, '龄')
    .replace(/級/g, '级')
    .replace(/國/g, '国')
    .replace(/學/g, '学')
    .replace(MISLEADING, ' ')
    .search(MINOR) >= 0

const personaText = (character: unknown): string => {
  const { underage, isMinor, name, prompt, description, worldProfile } = recordOf(character)
  const { identity, secondaryIdentity } = recordOf(worldProfile)
  const flagged = underage === true || isMinor === true ? '未成年' : ''
  return [flagged, name, prompt, description, identity, secondaryIdentity].map(textOf).join('\n')
}

/** Takes a role's character as stored, whatever it holds. */
export const isMinorCharacter = (character: unknown): boolean => describesMinor(personaText(character))

/**
 * What the settings say of the role and of the user. A link of the relationship web tells of both its ends;
 * what names only the other end is left out.
 */
export const describedPersons = (
  character: Character,
  { userProfile, relationships }: Pick<Settings, 'userProfile' | 'relationships'>,
): string => {
  const name = character.name.trim()
  const told = relationships
    .filter(({ left, right }) => name && [left, right].includes(name))
    .flatMap(({ left, right, type, background }) => {
      const other = left === name ? right : left
      const sentences = textOf(background).split(/[\n。；;!！]/)
      return [type, ...sentences.filter((sentence) => sentence.includes(name) || !sentence.includes(other))]
    })
  return [personaText(character), userProfile.personality, userProfile.background, ...told].join('\n')
}

/** Whether a minor takes part: the role, or the user. Then nothing sexual may happen, anywhere. */
export const involvesMinor = (...persons: Parameters<typeof describedPersons>): boolean =>
  describesMinor(describedPersons(...persons))
