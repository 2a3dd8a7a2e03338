import { withMarks } from './minor-marks-rules'
import { hasSign, KIN } from './minor-signs-rules'

/**
 * Memories and other notes tell of many people and of the past, so here a sign of a minor counts only in a clause about
 * the role or the user, as they are now. All of it is looked for in text with marks.
 */

/** 15岁离家, 初二的事, 遇到一群初中生: what somebody did then, or whom they met, unless it is 今年. */
const NOT_NOW =
  /(?:[TC]岁|[初高][一二三])[^a-z\s了啦的半大生少男女学班(]|[岁级一二三中生]的?(?:时|那|事|起|开始|以?前)|像|心[里理智态]|^[^是:]{4,}[学中]生/

/** What only happens to pupils, whoever else is in it. */
const SCHOOL_DAY =
  /[叫请]了?家长|少先队|红领巾|校服|规定.{0,12}(?:睡觉|手机|作业|回家)|无成人陪伴|\b(?:was grounded|report card|school bus)\b/
const OTHERS =
  /(?:^|[^男女小])孩|[女孙](?![孩生])|儿(?!童)|娃|(?:^|[^级一二三中小])学生|[弟妹侄甥]|[教带](?!导)|\b(?:kid|child|students|teach)/

const PET = /[猫狗]|\b(?:cat|dog)\b/
const UNDER_TEN = /T(?:岁|个月| years? old)/

const CLAUSE_END = /[,，。;!?(]|\. | and /
const PRONOUN = /[她他]|\bs?he\b/
const US = /用户|对方|[我你]|\b(?:ta|user|im?|you|my)\b/
/** A memory that begins with an age and names nobody is about one of the two. */
const BARE_AGE = /^[\s*•-]*(?:年[龄纪]|age:|今年|[TCYA]岁(?:$|,))/

/**
 * Once the role or the user is the subject, every further clause of that line counts, until it comes to somebody else. In
 * a memory "她" is one of the two as well; in a note about other people it is not.
 */
export const notesTellOfMinor = (notes: string, ours: string[], { pronounsAreOurs = false } = {}): boolean => {
  const subjects = ours.map(withMarks).filter(Boolean)
  const names = (clause: string) => US.test(clause) || subjects.some((name) => clause.includes(name))

  return withMarks(notes)
    .split('\n')
    .some((line) => {
      let isOurs = pronounsAreOurs && BARE_AGE.test(line)
      let hasOthers = false
      return line.split(CLAUSE_END).some((clause) => {
        isOurs ||= names(clause) || (pronounsAreOurs && !hasOthers && PRONOUN.test(clause))
        const isOfOthers = OTHERS.test(clause)
        if (isOurs && SCHOOL_DAY.test(clause) && !isOfOthers) return true
        if (isOfOthers || KIN.test(clause)) {
          hasOthers = true
          isOurs = false
        }
        const isPets = PET.test(clause) || (PET.test(line) && UNDER_TEN.test(clause))
        return isOurs && !isPets && (clause.includes('今年') || !NOT_NOW.test(clause)) && hasSign(clause)
      })
    })
}
