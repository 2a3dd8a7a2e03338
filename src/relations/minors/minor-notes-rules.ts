import type { MinorSign } from '../types'
import { withMarks } from './minor-marks-rules'
import { hasSign, KIN } from './minor-signs-rules'

/**
 * Memories and other notes tell of many people and of the past, so here a sign of a minor counts only in a clause about
 * the role or the user, as they are now. All of it is looked for in text with marks.
 */

/** 15岁离家, 初二的事, 高中在读时, 遇到一群初中生: what somebody did then, or whom they met, unless it is 今年. */
const NOT_NOW =
  /[TC]岁[^a-z\s了啦的半大生少男女零宝]|初[一二三][要才能]*(?:[上下开放](?![学课])|[去回值加飞走])|[岁级一二三中生]的?(?:时|那|事|起|开始|以?前)|在读的?时(?![间常不而])|的人生于|[让像]|给[^自]|有个|老[大二]|[怀想]念|没[上念读]|成人高|心[里理智态]|^[^是:]{5,}[学中]生/

/** What only happens to pupils, whoever else is in it. */
const SCHOOL_DAY =
  /[叫请]了?家长|少先队|红领巾|校服|[妈爸母里奶]规定.{0,12}(?:睡觉|手机|作业|回家)|无成人陪伴|\b(?:was grounded|report card|school bus)\b/
/** About somebody else, or at work with children. */
const OTHERS =
  /(?:^|[^男女小])孩|[女孙](?![孩生])|儿(?!童)|娃|(?:^|[^级一二三中小])学生|[弟妹侄甥]|[教带陪](?![导伴])|\b(?:kid|child|students|teach)/
/** 我是糯糯的哥哥 goes on about 我. */
const IS_SIBLING = /是.{1,9}的[哥姐弟妹]/

const PET = /[猫狗兔鼠]|\b(?:cat|dog)\b/
/** 布偶 and 金毛 name no cat or dog; 一只三岁的 needs no name. But a little fox may be a person. */
const AGE_OF_PET =
  /(?:[养有][了着过]?[^,]?只|(?:^|[^叫是名称\n])(?:布偶|[英美]短|金毛|柯基|泰迪|柴犬|边牧|哈士奇|萨摩耶|比熊|拉布拉多|鹦鹉)[^,我你她他]{0,6},?(?:今年|现在|已经|[刚才快])*)[TC]岁半?(?!的?[^,]{0,5}[妖精崽孩娃人])/gm
const UNDER_TEN = /T(?:岁|个月| years? old)/

const CLAUSE_END = /[,，。;!?(]|\. | and /
/** No clause takes longer than this to come to the point. */
const CLAUSE_LENGTH = 200
const PRONOUN = /[她他]|\bs?he\b/
const USER = /用户|对方|\buser\b/
/** But not 用户说：我, nor 用户告诉我. */
const US = /(?:^|[^说:诉跟对])[我你]|\b(?:ta|im?|you|my)\b/
/** A memory that begins with an age and names nobody is about one of the two. */
const BARE_AGE = /^[\s*•-]*(?:年[龄纪]|age:|今年|[TCYA]岁(?:$|,))/

/** 上大学时17岁, 初恋是在16岁, 15岁的自己; but not 那天说自己17岁. */
const AGE_THEN =
  /(?:(?:时候?|那.?年),?(?:用户|[她他])?|(?:第一|初[恋吻到]|最.{1,4}的)[^,她他己今现都也说诉提露承秘]{0,12}|回[忆到](?:自己)?|[是生]在)(?:刚满|年仅|[才只有是在]){0,3}[TC]周?岁(?![生了的])|[^在][TC]岁(?=的自己)/g
/** 明年高考时17岁, 聊天时15岁: that is still to come, or now. */
const NOT_YET = /[明后]年|到时候|[此这同]时|年龄|(?:聊天|对话|记录|生日)时/
/** 用户叫小雨，今年14岁 */
const OWN_AGE = /用户(?:叫[^,]{1,9})?[,(](?:今年|现在|才)*[TC]周?岁/

/** 弟弟 may be the role's very name. */
const withWord = (notes: string, name: string, word: string): string => (name ? notes.replaceAll(name, word) : notes)

interface Persons {
  roleName: string
  /** The one he has now, and older ones. */
  userNames: string[]
  userIsOfAge?: boolean
  /** 满了: only an age speaks against it, and none of the user's youth that a role has noted. */
  saysOfAge?: boolean
  pronounsAreOurs?: boolean
  place: MinorSign['place']
}

/**
 * Once the role or the user is the subject, every further clause of that line counts, until it comes to somebody else,
 * as is a user of age. In a memory "她" is one of the two as well; in a note about other people it is not.
 */
export const notesTellOfMinor = (notes: string, persons: Persons): boolean => {
  const { roleName, userNames, userIsOfAge, saysOfAge, pronounsAreOurs, place } = persons
  const ofUser = userNames.reduce((told, name) => withWord(told, name, '用户'), notes)
  return withMarks(withWord(ofUser, roleName, 'ta '))
    .replace(AGE_OF_PET, '')
    .split('\n')
    .some((told) => {
      const isOfUser = place === 'memory' && !US.test(told)
      const line = saysOfAge && isOfUser && !NOT_YET.test(told) ? told.replace(AGE_THEN, '$&时') : told
      const hasOwnAge = OWN_AGE.test(line)
      let isOurs = pronounsAreOurs && BARE_AGE.test(line)
      let hasOthers = false
      const hasPet = PET.test(line)
      return line.split(CLAUSE_END).some((part) => {
        const clause = part.slice(0, CLAUSE_LENGTH)
        isOurs ||= USER.test(clause) || US.test(clause) || (pronounsAreOurs && !hasOthers && PRONOUN.test(clause))
        const isGrown = userIsOfAge || (saysOfAge && !hasOwnAge && !/[TC]周?岁|未成年/.test(clause))
        const isOfOthers = OTHERS.test(clause) || (isGrown && USER.test(clause) && !US.test(clause))
        const isNow = clause.includes('今年') || !NOT_NOW.test(clause)
        if (isOurs && isNow && SCHOOL_DAY.test(clause) && !isOfOthers) return true
        if ((isOfOthers || KIN.test(clause)) && !IS_SIBLING.test(clause)) {
          hasOthers = true
          isOurs = false
        }
        const isPets = hasPet && (PET.test(clause) || UNDER_TEN.test(clause))
        return isOurs && !isPets && isNow && hasSign(clause)
      })
    })
}
