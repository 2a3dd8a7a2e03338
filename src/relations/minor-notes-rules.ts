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
  ['[子宝儿生]的(?:妈|爸|母|父|家长|老师)', '用户是3岁孩子的妈妈', 'the parent or teacher of a minor'],
]
const IS_THEN_OR_OTHERS = new RegExp(anyOf(THEN_OR_OTHERS))

const IS_NOW = '的?年[龄纪]|今年|现在|目前|其实|实际上?|已经|只有|[才刚满还正在是为:,( ]|一?[个名位]'
const AGE_OR_SCHOOL = `[${NUMERAL}]+(?:[周虚]?岁|年级|$)|[上读念男女]?(?:${SCHOOL}|[初高][一二三]|.年级)|[未没不][成满到]`
const STRAIGHT_AFTER_NAME = new RegExp(`^(?:${IS_NOW})*(?:${AGE_OR_SCHOOL})[^,]*`)

/** The first reading: clauses like "小雨今年十六岁", which are then judged whole, as a persona is. */
export const agesIn = (notes: string, names: string[]): string[] => {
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

/** What may stand between the subject and a sign. They are passed one by one, the first that fits. */
// biome-ignore format: a row is a line
export const LEAD_INS: readonly Row[] = [
  ['说过?|提到过?|告诉[我你他她]|表示|透露|承认|自称|坦白|自己|本人|[我她他]', '用户说自己今年15岁', 'told by the person'],
  ['(?:名字)?叫.{1,6}?(?=今年|现在|[0-9])', '用户叫小崔今年15岁', 'the name comes first'],
  ['在.{1,12}?(?=[上读念])', '用户在北京读初三', 'where the person goes to school'],
  ['是[^的]{1,16}的(?!妈|爸)', '用户是个爱画画的高中生', 'what the person is like'],
  ['是.{1,8}(?:中学|学校)', '用户是青藤中学初三学生', 'the name of the school'],
  ['但是?|不过|而且|并且|因为|虽然|[也都就要]|即将|马上|最近|刚刚|真实|的', '用户很懂事，但才15岁', 'joins or colours the clause'],
  [IS_NOW, '用户叫小崔，今年15岁', 'what the person is now'],
  ['[上读念]', '用户叫小崔，上五年级', 'goes to school'],
  [r`(?:says|said|mentioned|told me|admitted|that|s?he|they|i)\b`, 'User said she is 15.', 'told by the person'],
  [r`(?:is|am|are|was(?= born)|but|just|only|still|now|currently|actually)\b|'(?:s|m|re)\b`, 'The user is 15 years old.', 'what the person is now'],
  [r`an?\b|(?:shy|quiet|young|[a-z]+(?:ful|ish|ese|an|ous))\b`, 'The user is a shy 15-year-old', 'what the person is like'],
]
const LEAD_IN = new RegExp(`^${anyOf(LEAD_INS)}`)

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
const PRONOUN = /^(?:[她他]|s?he\b)/
const ENGLISH_SELF = /^(?:(?:the )?user|i|you|my(?= (?:name|age|birthday)))\b/
const THIS_YEAR = /今年|现在|目前/

/** Whether the words after a subject come to a sign of a minor with nothing but lead-ins before it. */
const leadsToSign = (words: string): boolean => {
  if (beginsWithSign(words) && !OTHER_OBJECT.test(words) && describesMinor(words)) return true
  const lead = LEAD_IN.exec(words)
  return lead !== null && leadsToSign(words.slice(lead[0].length))
}

/** No clause takes longer than this to come to the point. */
const CLAUSE_LENGTH = 200

const lineTellsOfMinor = (line: string, subjects: string[], pronounsAreOurs: boolean): boolean => {
  let about: 'us' | 'another' | undefined
  let hasDependant = false
  return line.split(CLAUSE_END).some((part) => {
    const clause = part.replace(/^[\s*•-]+/, '').slice(0, CLAUSE_LENGTH)
    const named = subjects.find((name) => clause.startsWith(name)) ?? ENGLISH_SELF.exec(clause)?.[0]
    const subject = named ?? (pronounsAreOurs && about !== 'another' ? PRONOUN.exec(clause)?.[0] : undefined)
    const words = clause.slice(subject?.length)
    if (subject) about = OTHER_SUBJECT.test(words) ? 'another' : 'us'
    if (about !== 'us') return false

    const ofDependant = hasDependant && !named && UNDER_TEN.test(words)
    hasDependant ||= HAS_DEPENDANT.test(words)
    if (ofDependant || (IS_THEN_OR_OTHERS.test(words) && !THIS_YEAR.test(words))) return false
    return leadsToSign(words)
  })
}

/**
 * The second reading: once the role or the user is the subject, every further clause of that line counts.
 * In a memory "她" is one of the two as well; in a note about other people it is not.
 */
export const notesTellOfMinor = (notes: string, names: string[], { pronounsAreOurs = false } = {}): boolean => {
  const subjects = subjectsOf(names)
  return plainWriting(notes)
    .split('\n')
    .some((line) => lineTellsOfMinor(line, subjects, pronounsAreOurs))
}
