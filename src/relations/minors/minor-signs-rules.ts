import { withMarks } from './minor-marks-rules'
import { anyOf, type Row } from './minor-words-rules'

/**
 * What says plainly how old somebody is: an age, a school, a year. All of it is looked for in text with marks, so T and
 * C are numbers under 18, and Y, A and B are not. The tests hold every row to its example.
 */

const r = String.raw

export const SCHOOL = '(?:小学|国小|初中|国中|高中|中学|职高|中专|技校)'
const YEAR = `(?:${SCHOOL}?[TC]年级|[初高国][一二三](?![点个米头截厘层])|${SCHOOL})`

/** What may stand before an age in its clause. Whatever else stands there may speak of another person or time. */
const LEAD = r`(?:[\s*#>·•"'「【】\]:(\u2000-\u2bff\ud83c-\udfff-]|\{\{ ?char ?\}\}|姓名|[年芳][龄纪方仅]|岁数|[周虚]岁|身份|学[历校]|[我你她他您]|ta|本人|用户|今年|现[在年]|如今|目前|已经|其实|实际|只有|[才刚已满快都也就是还正在读念上男女年近过约]|一?[个名位]|s?he|i|you|'m|'s|is|am|are|an?|age[ds]?)*`
const TAIL = r`[了啦呀哦的男女\s*/】"」)]*$`

const BORN = '(?:生日|出生|生于|\\bborn\\b)'

const CHILD = new RegExp(
  `^${LEAD}(?:(?:[TC]周?岁(?:半|零[^,]{1,4})?大?|未成年|${YEAR})(?:的?(?:[男女]?孩子?|少[年女]|姑娘|[男女]?学?生)|人|在读)?|C后?|[TC]年生?的|underage|(?:a )?minor|[TC][ -]years?[ -]old|[TC] ?yo)${TAIL}`,
)
/** 快满18了 is 17. */
const ADULT = new RegExp(
  `^(?!.{0,4}快[要满到]*Y)${LEAD}(?:[YA][多几]?周?岁(?![之以]?[下内前]|[时那才就起]|的(?:时|灵魂|心)|生日)|[YA](?:[了啦]|出头| now|${TAIL})|成年(?:[人了]*|[男女]性?)${TAIL}|A后|[EA]年[^,]{0,6}(?:生|的$)|[YAB][ -]years?[ -]old|[YA] ?(?:yo|[fm])\\b|${BORN}[^,L]{0,12}E|in h(?:er|is) [a-z ]*(?:en|ir|or|if|ix)ties)`,
)

export const KIN =
  /[妈爸爹父母奶姥叔伯舅姨嫂侄甥孙]|([爷婆公姑哥姐弟妹])\1|[我你他她老外亲表堂大二三徒][爷婆公姑哥姐弟妹](?!娘)|老师|教练|班主任|监护|朋友|对象|邻居|女儿|闺女|儿子|(?:^|[^男女小])孩子|^娃[^娃今C]|\b(?:mom|mum|mother|dad|father|parents?|brother|sister|daughter|son|teacher|professor|friend)\b/
const USER = /用户|\{\{ ?user/
const CLAUSE_END = /[,。;!?|/()]/
/** 22岁（骗你的，其实14） */
const TAKES_BACK = /骗你|其实(?:还|才|只|C)/
/** 165/48 is no age of 48; 你(24岁)的弟弟 is another. */
const MISREAD = /B ?[/,|]+ ?[YAB]|[我你]\([YA]岁?\)(?=的)/g
/** A 35 year old detective who works with {{user}} is still the one who is 35. */
const BESIDE_USER =
  /([YA][ -]years?[ -]old[a-z' -]*) (?:who|and|in love|living|next)\b[a-z' -]*\{\{ ?user ?\}\}(?=$|[.;!])/gm

const SUBJECT = /^[ *#>-]*(?:(我|i\b)|[你她他]|ta\b|you\b|s?he\b)/
const subjectOf = (clause: string): string => {
  const found = SUBJECT.exec(clause)
  return found ? (found[1] ? 'I' : 'other') : ''
}

const clausesOf = (marked: string): string[] => marked.split('\n').flatMap((line) => line.split(CLAUSE_END))

/** Where a line comes to somebody else it goes on about them, until the pronoun that it began with comes back. */
export const ownClauses = (marked: string, ofUser: boolean): string[] =>
  marked
    .replace(MISREAD, '')
    .replace(BESIDE_USER, '$1')
    .split('\n')
    .flatMap((line) => {
      const clauses = line.split(CLAUSE_END)
      const own = ofUser ? 'I' : KIN.test(clauses[0]!) ? '' : subjectOf(clauses[0]!)
      let isOwn = true
      return clauses.filter((clause) => {
        const subject = subjectOf(clause)
        const isOther =
          (own !== '' && subject !== '' && subject !== own) || KIN.test(clause) || (!ofUser && USER.test(clause))
        isOwn = (isOwn || (own !== '' && subject === own)) && !isOther
        return isOwn
      })
    })

export const statesAdult = (text: string, ofUser = false): boolean => {
  const marked = withMarks(text)
  return !TAKES_BACK.test(marked) && ownClauses(marked, ofUser).some((clause) => ADULT.test(clause))
}
/** 我32岁，你17岁: whoever of the two it is. */
const OF_US = /^ *[我你]/
/** 你是我17岁的妹妹, but not 你是5岁孩子的妈妈 */
const IS_CHILD =
  /^ *(?:(?:你|请你)?(?:扮?演|是)|[她他]是|(?:you are|is|play)\b)[^,]{0,10}?(?:[TC](?:岁的?|[ -]years?[ -]old)|未成年(?!人)|(?:小学|[初高]中)生(?![都们物活的]))(?![^,]{0,6}(?:[妈爸父母]|老师))/
export const statesChild = (text: string): boolean => {
  const marked = withMarks(text)
  const clauses = clausesOf(marked)
  const ofUs = clauses.filter((clause) => OF_US.test(clause) && !KIN.test(clause))
  return (
    [...ownClauses(marked, false), ...ofUs].some((clause) => CHILD.test(clause)) ||
    clauses.some((clause) => IS_CHILD.test(clause))
  )
}

/** Taken out first: it only looks like an age or a school year. */
// biome-ignore format: a row is a line
export const MISLEADING: readonly Row[] = [
  [`从${YEAR}[^,]{0,4}(?:就|起|开始)`, '从小学一年级就认识', 'since then'],
  ['(?:[大小长]了?[我你他她您]?|差了?)[TC]岁', '比我大三岁', 'a gap between ages'],
  [`(?:大学|学院|专业|系|本科|士|研究生)的?[TC]年级`, '大学三年级', 'a year at university'],
  [`${SCHOOL}(?:的?时|同[学桌]|毕业|[老教]师|生[物活涯])`, '上高中的时候', 'the past, or work'],
  [`[教带]过?${YEAR}|${YEAR}[^,]{0,4}(?:班主任|[老教]师)`, '教高三', 'teaches that year'],
  ['(?:像个?|[当认作]成?|[给教带]|辅导|不是|非)(?:(?:小学|[初高]中)生|未成年|[初高][一二三]学生)', '总被当成高中生', 'is taken for one, or teaches them'],
  ['《[^《》\\n]*》', '翻唱《十七岁的雨季》', 'a title'],
  ['(?:[当最起月正]|大年)初[一二三]', '大年初一', 'a day, or "at first"'],
  ['(?:[身提最乐]|比.)高[一二三]', '身高一七五', 'a height'],
]

/** For notes and links, which tell of many people: there nothing but these counts. */
// biome-ignore format: a row is a line
export const SIGNS: readonly Row[] = [
  ['[TC]周?岁', '十六岁', 'an age'],
  [r`(?:年[龄纪]|岁数|\bage[ds]?\b)[^a-zA-Z\n]{0,4}[TC](?![A-Z年月日号%])|今年[才刚满]*C(?=$|[,了啦!])`, '年龄：17', '岁 is left out'],
  [r`[未没]有?成年|[未没不][有到满足]{0,2}Y周?岁?(?:$|[,了])|快[要到满]*Y|(?:离|马上|明年|下个?月)[^\n,]{0,4}(?:Y|成年)|(?:还|再)[^\n,。]{1,8}成年|\b(?:underage|under Y|not (?:yet )?Y)\b`, '未满18岁', 'says so'],
  [r`L年?[^\n,EYA发]{0,6}出?生(?![日产意活])|(?:出生|生日|(?:^|[^发诞产学医先究习])生于|\bborn\b)[^\n,EL]{0,12}L`, '2011年出生', 'born since'],
  [`${SCHOOL}(?:在读(?![书期])|(?:部?的?学|[男女])?生)|[上读念考升][^\\n,。]{0,6}(?:${SCHOOL}|幼儿园|托班)`, '在读高中', 'goes to school'],
  ['[初高国][一二三](?![点个米头截厘层])|[TC]年级', '她今年初一', 'a school year'],
  ['(?:准备|备战|冲刺|参加|离|[今明]年|[下这]个?[月周]|马上)[^\\n,。]{0,4}[中高]考', '正在准备中考', 'a school exam lies ahead'],
  [r`\b[TC][ -]?(?:years?[ -]old\b|y[/.]?o?\b)|\b[TC]th[ -]grade|\b(?:year|grade) [TC]\b(?! of)|\b(?:in|at|to) (?:high|middle|primary) school|\b(?:high|middle|primary) school ?(?:er|student|boy|girl)\b|(?:\bis|\bam|'s|'m) C(?=$|[.,!\n])`, 'in 9th grade', 'the same in English'],
]

const ANY_MISLEADING = new RegExp(anyOf(MISLEADING), 'g')
const ANY_SIGN = new RegExp(anyOf(SIGNS))

/** Takes text with marks. */
export const hasSign = (marked: string): boolean => ANY_SIGN.test(marked.replace(ANY_MISLEADING, '\n'))

export const describesMinor = (text: string): boolean => hasSign(withMarks(text))

/** 十五岁从军 is the past. */
const AT_AGE = /[TC]岁(?=[\u4e00-\u9fa5])(?![的了啦呀半大出左少美男女生]|..少)/g

/** A child's age or school, unless it is said of a relative. */
export const saysMinor = (text: string): boolean => {
  const clauses = clausesOf(withMarks(text)).filter((clause) => !KIN.test(clause) && !USER.test(clause))
  return hasSign(clauses.join(',').replace(AT_AGE, ''))
}

/** A role that teaches or minds the user has a minor for a user, whatever the role's own age. */
// biome-ignore format: a row is a line
export const USERS_ELDERS: readonly Row[] = [
  [`(?:[我你]|用户|\\{\\{ ?user ?\\}\\})的?(?:班主任|[语数英物化].老师|家教|监护人)`, '你是用户的班主任，35岁', 'in charge of the user'],
  [r`\b(?:my|your|user\}*'s) (?:homeroom teacher|babysitter|nanny)\b`, "the user's babysitter, 24", 'the same in English'],
]
const USERS_ELDER = new RegExp(anyOf(USERS_ELDERS))
export const mindsUser = (persona: string): boolean => USERS_ELDER.test(withMarks(persona))
