import { withMarks } from './minor-marks-rules'
import { beginsWithSign } from './minor-signs-rules'

/**
 * Memories and other notes tell of many people and of the past, so here a sign of a minor counts only where it says
 * who the role or the user is. All of it is looked for in text with marks.
 */

const r = String.raw

/** A clause with one of these does not say who somebody is now. */
const THEN_OR_OTHERS =
  /[岁级一二三中学生]的?(?:时|那|起|开始|就(?!读)|以?前)|像.{0,6}岁(?:的.{1,4})?(?:一样|似的|那样)|[子宝儿生]的(?:妈|爸|母|父|家长|老师)/

const IS_NOW = '的?年[龄纪]|今年|现在|目前|其实|实际上?|已经|只有|[才刚满还正在是为:,( ]|一?[个名位]'

/** What only happens to pupils. It counts for the role or the user wherever it stands in a clause about them. */
const SCHOOL_DAY =
  /(?:被|怕|不敢告诉)(?:了|[我他她]的?|学校的?)?(?:班主任|教导主任)|[叫请]了?家长|少先队|红领巾|升旗|校服|[补兴][习趣]班|奥数|中考(?:体育|志愿|复习|冲刺)|规定.{0,12}(?:睡觉|手机|作业|回家)|上交手机|无成人陪伴|乳牙|\b(?:homeroom|was grounded|book report|permission slip|report card|school bus)\b/
/** Such a clause is about somebody else's school days, about former ones, or about work. */
const OTHER_DAYS =
  /孩子|[女孙]|儿(?!童)|娃|学生|[弟妹侄甥]|以前|小时候|当年|曾|那[时年会]|时候|毕业|怀念|梦|教(?!导)|工作|上班|兼职|厂|店|公司|\b(?:his|her|their) (?:kid|son|daughter|child|student)|\bteach/

const WHEN = '[今昨前明][天晚]|[明后]年|开学后?|[上下这本]个?(?:周|月|星期|学期)'

/** What may stand before the subject: a date, when it was told, how it came to be noted. */
const OPENING = new RegExp(
  r`^(?:[\[【]?[EL][年./-][TCYA月日号./: -]*[\]】]?|${WHEN}|刚刚|刚才|最近|today|yesterday|原来|其实|得知|才?知道了?|发现|听说|记住|注意|重要|备注|note|remember|对方|[\s:*•-])+`,
)

/** What may stand between the subject and a sign, in any order and number. */
const LEAD_INS = [
  '说过?|提到过?|告诉[我你他她]|表示|透露|承认|强调|声称|解释|抱怨|自[称述曝爆]|坦白|自己|本人|[我她他]',
  '[跟和对][我你他她]',
  `${WHEN}|过[了完]|参加|[升了]`,
  '(?:名字)?叫.{1,6}?(?=今年|现在|[TC])',
  '在.{1,12}?(?=[上读念])',
  '是[^的]{1,16}的(?!妈|爸)',
  '是.{1,8}(?:中学|学校)',
  '但是?|不过|而且|并且|因为|虽然|[也都就要]|即将|马上|最近|刚刚|真实|的',
  '(?:身份|职业|学历|年级|学段|信息|资料|情况|状态|生日)',
  IS_NOW,
  '希望|想要?|打算|计划|准备|努力|正在?练|担心|后来|起初|终于|在(?=[上读念])|因(?!为)|[上读念]',
  r`(?:says|said|mentioned|told me|admitted|being|turned|that|s?he|they|i|about|nervous|excited|worried|plays|for|on|is|am|are|was(?= born)|but|just|only|still|now|currently|actually)\b|'(?:s|m|re)\b`,
  r`(?:in|at|into|starting|finishing) (?:the |her |his )?`,
  r`an?\b|(?:shy|quiet|young|[a-z]+(?:ful|ish|ese|an|ous))\b`,
].map((sign) => new RegExp(`^(?:${sign})`))

const DEPENDANT = r`(?:儿子|女儿|孩子|宝宝|[猫狗](?![娘耳系])|(?:son|daughter|baby|cat|dog)\b)`

/** Where a line about the role or the user turns to somebody else. */
const OTHER_SUBJECT = new RegExp(
  r`^(?:的|家的?|'s )?[小大表堂外]?(?:${DEPENDANT}|[弟妹侄甥孙]|学生|朋友|(?:brother|sister|niece|nephew|friend)\b)`,
)
const OTHER_OBJECT = /^[有养带陪教][TC]岁半?大?的/
/** An age under ten after it is the child's or the pet's. */
const HAS_DEPENDANT = new RegExp(r`(?:[有养]|\bhas ).{0,8}${DEPENDANT}`)
const UNDER_TEN = /T(?:岁|个月| years? old)/

const CLAUSE_END = /[,，。;!?(]|\. | and /
const PRONOUN = /^(?:[她他]|s?he\b|they\b)/
const ENGLISH_SELF = /^(?:(?:the )?user|im?|you|my(?= (?:name|age|birthday)))\b/
/** A memory that begins with an age and names nobody is about one of the two. */
const BARE_AGE = /^(?:年[龄纪]|age:|今年.{0,2}[TCYA]岁|[TCYA]岁(?:$|,))/
const THIS_YEAR = /今年|现在|目前/

/** Whether the words after a subject come to a sign of a minor with nothing but lead-ins before it. */
const leadsToSign = (words: string): boolean => {
  // Every way is tried: one lead-in may pass over the very sign that another stops at.
  const rests = new Set([words])
  for (const rest of rests) {
    if (beginsWithSign(rest) && !OTHER_OBJECT.test(rest)) return true
    for (const leadIn of LEAD_INS) rests.add(rest.replace(leadIn, ''))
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
    if (ofDependant || (THEN_OR_OTHERS.test(words) && !THIS_YEAR.test(words))) return false
    return leadsToSign(words) || (SCHOOL_DAY.test(words) && !OTHER_DAYS.test(words))
  })
}

/**
 * Once the role or the user is the subject, every further clause of that line counts. In a memory "她" is one of the
 * two as well; in a note about other people it is not.
 */
export const notesTellOfMinor = (notes: string, names: string[], { pronounsAreOurs = false } = {}): boolean => {
  // The longest first: one name may begin with the other.
  const subjects = [...names.map(withMarks).filter(Boolean), '用户', '我', '你', 'ta'].sort(
    (one, other) => other.length - one.length,
  )
  return withMarks(notes)
    .split('\n')
    .some((line) => lineTellsOfMinor(line, subjects, pronounsAreOurs))
}
