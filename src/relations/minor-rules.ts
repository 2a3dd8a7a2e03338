import { recordOf, textOf } from '../runtime/basics/value-rules'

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
const ENGLISH_UNDER_18 =
  '1[0-7]|[1-9]|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven)teen'

const anyOf = (...patterns: string[]) => new RegExp(patterns.join('|'), 'g')

const MISLEADING = anyOf(
  // Older than somebody by so many years.
  `(?:比(?:[我你他她您]们?|用户|\\{\\{\\s*user\\s*\\}\\})大了?|大了?[我你他她您])(?:整整)?\\s*[\\d${DIGIT}]+\\s*岁`,
  // 身高一米八, 比你高一头, 高二十厘米
  '[身提最]高',
  '高[一二三](?:[点些米头截筹等倍厘公]|个头|大截|十.?(?:厘米|公分|cm))',
  // 当初一见钟情, 正月初三
  '[当最起月]初|大年初',
  // 高中生物老师, 高中生活, but not 高中生物理很差, 高中生活泼
  '[小中]学?生(?:物(?!理)|活(?![泼力跃])|涯)',
  '(?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety|hundred|thousand)[ -](?:and )?[a-z]+',
)

const MINOR = anyOf(
  `(?:^|[^\\d${DIGIT}])(?:${UNDER_18})\\s*(?:[-~—至到]\\s*[\\d${DIGIT}]+\\s*)?周?岁`,
  `(?:年龄|年纪|年方|芳龄|年仅|\\bage[ds]?\\b)[^\\da-z${DIGIT}]{0,3}(?:${UNDER_18})`,
  `今年[才刚满]*(?:${UNDER_18})(?=$|[\\n,.。;!])`,
  `\\b(?:${ENGLISH_UNDER_18})[ -]*(?:(?:years?|yrs?)[ -]*old|yo|y/o)\\b`,
  '未成年|[未不]满\\s*(?:18|十八)',
  '(?:小学|初中|高中|中学)(?:生|学生|在读|[一二三四五六]年级)',
  '在[上读念](?:小学|初中|高中|中学)',
  '[初高][一二三]|[六七八九]年级',
  'underage|(?:high|middle|primary|elementary)[ -]?school(?:er|[ -]?(?:student|girl|boy|kid|senior|junior))',
)

/** Takes a role's character as stored, whatever it holds. */
export const isMinorCharacter = (character: unknown): boolean => {
  const { underage, isMinor, prompt, description, worldProfile } = recordOf(character)
  if (underage === true || isMinor === true) return true
  const { identity, secondaryIdentity } = recordOf(worldProfile)
  const text = [prompt, description, identity, secondaryIdentity]
    .map(textOf)
    .join('\n')
    .normalize('NFKC')
    .toLowerCase()
    .replace(/歲/g, '岁')
  return text.replace(MISLEADING, ' ').search(MINOR) >= 0
}
