import { notesTellOfMinor } from './minor-notes-rules'
import { plainWriting, type Row } from './minor-words-rules'

/** What the user says of himself while chatting. A child rarely fills in a profile, and tells its age in passing. */

const r = String.raw

/** Whoever sends more has pasted it. */
const LONGEST = 2000

const QUOTED = /[「『“《].*?[」』”》]|"[^"\n]*"|^\s*>.*$/gm
const SENTENCES = /[^\n。！!；;?？]+[?？]?/g

/** A sentence with one of these does not plainly say who the user is now. */
// biome-ignore format: a row is a line
export const NOT_PLAIN: readonly Row[] = [
  ['如果|假如|要是|假设|假装|想象|扮演|饰演|设定|剧[情本]|故事|小说|台词|歌词|梦[见到]', '假如我今年15岁', 'made up'],
  ['岁(?:的?时候?|那年|以?前|起|开始|就|第一次|出国|离|结婚|认识|到|来|去|还在(?![上读念]))', '我15岁出国', 'the past'],
  ['(?:^|[^十\\d])[1-4一二三四]岁', '我今年三岁', 'nobody writes at that age'],
  ['小时候|当[年初时]|那时|以前|曾经|[多几]年前', '当年我读初三', 'the past'],
  [r`\b(?:if|pretend|imagine|story|novel|when i was|used to|as if|dreamed)\b`, "Pretend I'm 15", 'the same in English'],
]
const IS_NOT_PLAIN = new RegExp(NOT_PLAIN.map(([sign]) => sign).join('|'))

const OPENING =
  /^(?:[\s~.、]|嗯|啊|哦|呃|唉|诶|其实|对了|那个|因为|可是|但是?|不过|所以|就是|说真的|老实说|(?:告诉|跟|和)你(?:说|讲)?|well|actually|btw|so|um+|hey|hi|ok(?:ay)?)+/
/** 明年我, as 我明年 */
const TIME_FIRST = /^((?:再?[过等].{1,4}|[明后])[年月天]后?|下个?[月周])我/
const CHATTER = /[\s~.]+(?:btw|lol|ha(?:ha)+|tho(?:ugh)?|too)?$/
const ALIAS = /^(?:俺|本人|人家)/
const SELF = /^(?:我|i\b|im\b|my (?:age|birthday)\b)/
const ANOTHER = /^(?:[你您他她它]|ta\b|you|s?he\b|they)/
/** 我有个妹妹，今年15岁 */
const TURNS_TO_ANOTHER =
  /[有养]了?[个一两三位只条]|认识|我(?:家|的)?.{0,2}(?:[弟妹哥姐侄]|儿子|女儿|孩子|朋友|同[学事])/
const ASKS_BACK = /[吗呢么吧]\??$/

const ASKS_AGE = /你.{0,6}(?:几岁|多大|年[龄纪]|几年级|成年)|how old|your age|what (?:grade|year)/
const IS_ANSWER = /^(?:今年|刚满?|才|快|虚岁|\d|[一二三四五六七八九十初高小])/

/** The clauses in which the user speaks of himself, up to one about somebody else. */
const ownClauses = (clauses: string[]): string[] => {
  let isOwn = false
  return clauses.filter((clause) => {
    const isAboutUser = SELF.test(clause) || (isOwn && !ANOTHER.test(clause))
    isOwn = isAboutUser && !TURNS_TO_ANOTHER.test(clause)
    return isAboutUser
  })
}

const stated = (sentence: string, answersAge: boolean): string[] => {
  const clauses = sentence
    .split(',')
    .map((clause) => clause.replace(OPENING, '').replace(CHATTER, '').replace(TIME_FIRST, '我$1').replace(ALIAS, '我'))
  if (sentence.endsWith('?')) clauses.pop()
  const told = clauses.filter((clause) => !ASKS_BACK.test(clause))
  if (answersAge && IS_ANSWER.test(told[0] ?? '')) told[0] = `我今年${told[0]}`
  return ownClauses(told)
}

const tells = (words: string): boolean => notesTellOfMinor(words, [])

/**
 * The words by which the user tells that he is a minor, and no more of what he said; empty when nothing does.
 * `before` is what was said to him last: after "你多大" a bare number is an age.
 */
export const ownMinorWords = (said: string, before = ''): string => {
  if (said.length > LONGEST) return ''
  const answersAge = ASKS_AGE.test(plainWriting(before))
  const sentences = plainWriting(said.replace(QUOTED, '')).match(SENTENCES) ?? []
  const own = sentences
    .filter((sentence) => !IS_NOT_PLAIN.test(sentence))
    .map((sentence) => stated(sentence, answersAge))
    .find((clauses) => tells(clauses.join(',')))
  if (!own) return ''
  const alone = own.map((clause) => (SELF.test(clause) ? clause : `我${clause}`)).find(tells)
  return alone ?? own.join(',')
}
