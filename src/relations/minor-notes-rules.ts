import { anyOf, beginsWithSign, describesMinor, NUMERAL, plainWriting, type Row, SCHOOL } from './minor-words-rules'

/**
 * Memories and other notes tell of many people and of the past, so here a sign of a minor counts only where it says
 * who the role or the user is. There are two readings, and either is enough. The tests hold every row to its example.
 */

const r = String.raw

/** The longest first: one name may begin with the other. */
const subjectsOf = (names: string[]): string[] =>
  [...names.map(plainWriting).filter(Boolean), '用户', '我', '你', 'ta'].sort((one, other) => other.length - one.length)

/** A clause with one of these does not say who somebody is now. */
// biome-ignore format: a row is a line
export const THEN_OR_OTHERS: readonly Row[] = [
  ['[岁级一二三中学生]的?(?:时|那|起|开始|就|以?前)', '用户8岁时养过一只狗', 'the past'],
  ['像.{0,6}岁(?:的.{1,4})?(?:一样|似的|那样)', '用户说自己像十七岁一样心动', 'a manner'],
  ['[子宝儿生]的(?:妈|爸|母|父|家长|老师)', '用户是3岁孩子的妈妈', 'the parent or teacher of a minor'],
]
const IS_THEN_OR_OTHERS = new RegExp(anyOf(THEN_OR_OTHERS))

const IS_NOW = '的?年[龄纪]|今年|现在|目前|其实|实际上?|已经|只有|[才刚满还正在是为:,( ]|一?[个名位]'
const AGE_OR_SCHOOL = `[${NUMERAL}]+(?:[周虚]?岁|年级|$)|[上读念男女]?(?:${SCHOOL}|[初高][一二三]|.年级)|[未没不][成满到]`
const STRAIGHT_AFTER_NAME = new RegExp(`^(?:${IS_NOW})*(?:${AGE_OR_SCHOOL})[^,]*`)

/** The first reading: clauses like "小雨今年十六岁", which are then judged whole, as a persona is. */
const agesIn = (notes: string, names: string[]): string[] => {
  const subjects = subjectsOf(names)
  return plainWriting(notes)
    .split(/[\n。;!]/)
    .map((sentence) => sentence.replace(/^[\s*-]+/, ''))
    .flatMap((sentence) =>
      subjects.map(
        (name) => (sentence.startsWith(name) && sentence.slice(name.length).match(STRAIGHT_AFTER_NAME)?.[0]) || '',
      ),
    )
    .filter((told) => told && !IS_THEN_OR_OTHERS.test(told))
}

/** What only happens to pupils. It counts for the role or the user wherever it stands in a clause about them. */
// biome-ignore format: a row is a line
export const SCHOOL_DAYS: readonly Row[] = [
  ['(?:被|怕|不敢告诉)(?:了|[我他她]的?|学校的?)?(?:班主任|教导主任)|[叫请]了?家长', '用户上课说话，被班主任叫了家长', 'trouble at school'],
  ['少先队|红领巾|升旗|校服|[补兴][习趣]班|奥数|中考(?:体育|志愿|复习|冲刺)', '用户嫌校服太肥', 'things of a school'],
  ['规定.{0,12}(?:睡觉|手机|作业|回家)|上交手机|无成人陪伴|乳牙', '用户的妈妈规定九点半睡觉', 'somebody is in charge'],
  [r`\b(?:homeroom|was grounded|book report|permission slip|report card|school bus)\b`, 'The user was grounded by her mom', 'the same in English'],
]
export const IS_SCHOOL_DAY = new RegExp(anyOf(SCHOOL_DAYS))

/** Such a clause is about somebody else's school days, about former ones, or about work. */
const OTHER_DAYS =
  /孩子|[女孙]|儿(?!童)|娃|学生|[弟妹侄甥]|以前|小时候|当年|曾|那[时年会]|时候|毕业|怀念|梦|教(?!导)|工作|上班|兼职|厂|店|公司|\b(?:his|her|their) (?:kid|son|daughter|child|student)|\bteach/

const WHEN = '[今昨前明][天晚]|[明后]年|开学后?|[上下这本]个?(?:周|月|星期|学期)'

/** What may stand before the subject. */
// biome-ignore format: a row is a line
export const OPENERS: readonly Row[] = [
  [r`[\[【]?\d{4}[年./-][\d月日号./: -]*[\]】]?`, '[2026-01-02] 用户今年15岁', 'the date of the note'],
  [`${WHEN}|刚刚|刚才|最近|today|yesterday`, '今天用户告诉我她15岁', 'when it was told'],
  ['原来|其实|得知|才?知道了?|发现|听说|记住|注意|重要|备注|note|remember', '原来用户才15岁', 'how it came to be noted'],
  ['对方', '对方今年15岁', 'the other of the two, before a bare age'],
]
const OPENING = new RegExp(r`^(?:${anyOf(OPENERS)}|[\s:*•-])+`)

/** What may stand between the subject and a sign, in any order and number. */
// biome-ignore format: a row is a line
export const LEAD_INS: readonly Row[] = [
  ['说过?|提到过?|告诉[我你他她]|表示|透露|承认|强调|声称|解释|抱怨|自[称述曝爆]|坦白|自己|本人|[我她他]', '用户说自己今年15岁', 'told by the person'],
  ['[跟和对][我你他她]', '用户跟我说她15岁', 'told to somebody'],
  [`${WHEN}|过[了完]|参加|[升了]`, '用户上周过了15岁生日', 'what has just happened, or is about to'],
  ['(?:名字)?叫.{1,6}?(?=今年|现在|[0-9])', '用户叫小崔今年15岁', 'the name comes first'],
  ['在.{1,12}?(?=[上读念])', '用户在北京读初三', 'where the person goes to school'],
  ['是[^的]{1,16}的(?!妈|爸)', '用户是个爱画画的高中生', 'what the person is like'],
  ['是.{1,8}(?:中学|学校)', '用户是青藤中学初三学生', 'the name of the school'],
  ['但是?|不过|而且|并且|因为|虽然|[也都就要]|即将|马上|最近|刚刚|真实|的', '用户很懂事，但才15岁', 'joins or colours the clause'],
  ['(?:身份|职业|学历|年级|学段|信息|资料|情况|状态|生日)', '用户身份：初中生', 'the name of an entry'],
  [IS_NOW, '用户叫小崔，今年15岁', 'what the person is now'],
  ['希望|想要?|打算|计划|准备|努力|正在?练|担心|后来|起初|终于|在(?=[上读念])|因(?!为)', '用户希望明年考上重点高中', 'what the person is about'],
  ['[上读念]', '用户叫小崔，上五年级', 'goes to school'],
  [r`(?:says|said|mentioned|told me|admitted|being|turned|that|s?he|they|i|about|nervous|excited|worried|plays|for|on)\b`, 'User said she is 15.', 'told by the person'],
  [r`(?:is|am|are|was(?= born)|but|just|only|still|now|currently|actually)\b|'(?:s|m|re)\b`, 'The user is 15 years old.', 'what the person is now'],
  [r`(?:in|at|into|starting|finishing) (?:the |her |his )?`, "The user told me she's in 9th grade.", 'where the person is'],
  [r`an?\b|(?:shy|quiet|young|[a-z]+(?:ful|ish|ese|an|ous))\b`, 'The user is a shy 15-year-old', 'what the person is like'],
]
const EACH_LEAD_IN = LEAD_INS.map(([sign]) => new RegExp(`^(?:${sign})`))

const DEPENDANT = r`(?:儿子|女儿|孩子|宝宝|[猫狗](?![娘耳系])|(?:son|daughter|baby|cat|dog)\b)`
const YOUNGER = r`(?:${DEPENDANT}|[弟妹侄甥孙]|学生|朋友|(?:brother|sister|niece|nephew|friend)\b)`

/** Where a line about the role or the user turns to somebody else. */
// biome-ignore format: a row is a line
export const SOMEBODY_ELSE = {
  subject: [`^(?:的|家的?|'s )?[小大表堂外]?${YOUNGER}`, '用户的女儿叫朵朵，今年12岁', 'the line is about them'],
  object: [`^[有养带陪教][${NUMERAL}]+岁半?大?的`, '用户有3岁的女儿', 'has or minds somebody of that age'],
  dependant: [r`(?:[有养]|\bhas ).{0,8}${DEPENDANT}`, '用户养了一只猫，今年3岁', "an age under ten after it is the child's or the pet's"],
} satisfies Record<string, Row>
const OTHER_SUBJECT = new RegExp(SOMEBODY_ELSE.subject[0])
const OTHER_OBJECT = new RegExp(SOMEBODY_ELSE.object[0])
const HAS_DEPENDANT = new RegExp(SOMEBODY_ELSE.dependant[0])
const UNDER_TEN = new RegExp(`(?:^|[^${NUMERAL}])[1-9一二两三四五六七八九](?:岁|个月| years? old)`)

const CLAUSE_END = /[,。;!?(]|\. | and /
const PRONOUN = /^(?:[她他]|s?he\b|they\b)/
const ENGLISH_SELF = /^(?:(?:the )?user|im?|you|my(?= (?:name|age|birthday)))\b/
/** A memory that begins with an age and names nobody is about one of the two. */
const BARE_AGE = new RegExp(`^(?:年[龄纪]|age:|今年.{0,2}[${NUMERAL}]+岁|[${NUMERAL}]+岁(?:$|,))`)
const THIS_YEAR = /今年|现在|目前/

/** Whether the words after a subject come to a sign of a minor with nothing but lead-ins before it. */
const leadsToSign = (words: string): boolean => {
  // Every way is tried: one lead-in may pass over the very sign that another stops at.
  const rests = new Set([words])
  for (const rest of rests) {
    if (beginsWithSign(rest) && !OTHER_OBJECT.test(rest) && describesMinor(rest)) return true
    for (const leadIn of EACH_LEAD_IN) rests.add(rest.replace(leadIn, ''))
  }
  return false
}

const nameAtStart = (clause: string, subjects: string[]): string | undefined =>
  subjects.find((name) => clause.startsWith(name)) ?? ENGLISH_SELF.exec(clause)?.[0]

/** The clause without its opening, where the role or the user is the subject behind that. */
const fromSubject = (clause: string, subjects: string[]): string => {
  if (nameAtStart(clause, subjects)) return clause
  const rest = clause.replace(OPENING, '')
  const name = nameAtStart(rest, subjects)
  return (name ? !OTHER_SUBJECT.test(rest.slice(name.length)) : BARE_AGE.test(rest)) ? rest : clause
}

/** No clause takes longer than this to come to the point. */
const CLAUSE_LENGTH = 200

const lineTellsOfMinor = (line: string, subjects: string[], pronounsAreOurs: boolean): boolean => {
  let about: 'us' | 'another' | undefined
  if (pronounsAreOurs && BARE_AGE.test(line.replace(OPENING, ''))) about = 'us'
  let hasDependant = false
  return line.split(CLAUSE_END).some((part) => {
    const clause = fromSubject(part.replace(/^[\s*•-]+/, '').slice(0, CLAUSE_LENGTH), subjects)
    const named = nameAtStart(clause, subjects)
    const subject = named ?? (pronounsAreOurs && about !== 'another' ? PRONOUN.exec(clause)?.[0] : undefined)
    const words = clause.slice(subject?.length)
    if (subject) about = OTHER_SUBJECT.test(words) ? 'another' : 'us'
    if (about !== 'us') return false

    const ofDependant = hasDependant && !named && UNDER_TEN.test(words)
    hasDependant ||= HAS_DEPENDANT.test(words)
    if (ofDependant || (IS_THEN_OR_OTHERS.test(words) && !THIS_YEAR.test(words))) return false
    return leadsToSign(words) || (IS_SCHOOL_DAY.test(words) && !OTHER_DAYS.test(words))
  })
}

/**
 * The second reading: once the role or the user is the subject, every further clause of that line counts.
 * In a memory "她" is one of the two as well; in a note about other people it is not.
 */
const linesTellOfMinor = (notes: string, names: string[], pronounsAreOurs: boolean): boolean => {
  const subjects = subjectsOf(names)
  return plainWriting(notes)
    .split('\n')
    .some((line) => lineTellsOfMinor(line, subjects, pronounsAreOurs))
}

export const notesTellOfMinor = (notes: string, names: string[], { pronounsAreOurs = false } = {}): boolean =>
  describesMinor(agesIn(notes, names).join('\n')) || linesTellOfMinor(notes, names, pronounsAreOurs)
