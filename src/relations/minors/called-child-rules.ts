import { withMarks } from './minor-marks-rules'
import { ownClauses, statesAdult } from './minor-signs-rules'
import { anyOf, type Row } from './minor-words-rules'

/**
 * What only a minor is called: 幼女, JK, a schoolgirl. No age is told then, and the sum of all words may be an adult's. In
 * doubt whoever is called so is one, unless an adult's age stands beside it.
 */

const r = String.raw

// biome-ignore format: a row is a line
export const CALLED: readonly Row[] = [
  ['幼[女童崽]|[女男盲花书道牧侍]童(?![年话装])|正太|萝莉|幼态少女|雌小鬼|ショタ|ロリ(?!コン|ータ)|メスガキ', '银发的幼女', 'a child; but grown-ups have a 小孩, or call the user so'],
  [r`(?:^你是|身份[】:\s]*)一?个?小?(?:[女男]?孩[子童]?|[女男]娃|婴儿|朋友)(?=$)`, '身份：孩子', 'where nobody else can be meant'],
  [r`学生妹|[女男]高(?=中?生|[女男]友|校[花草]|学霸|一枚|[,\s]|$)|\b[jd]k\b|花季少女|碧玉(?:年华|之年)`, '身份：JK少女', 'goes to school'],
  [r`\b(?:loli|shota|toddler|kid|(?:pre)?teen(?:ager)?|kindergart[en]+er|school ?(?:girl|boy)|little (?:girl|boy))\b(?![ -](?:uniform|dress|fashion|costume|outfit|manga|role|room|voice|s?he)|[:'])`, 'Loli vampire', 'the same in English'],
]
/** A 萝莉女仆 is one; a 萝莉控, a 正太音 and a JK制服 are none. */
const IS_CALLED = new RegExp(
  `^(.{0,60}?)${anyOf(CALLED)}(?:[^控裙装服制音声脸风外身模样志打角画案出藏专育好的们都本]{0,4}的?(?![\\u4e00-\\u9fa5]))`,
)

/** What stands before it where somebody else is called so. But 爱哭的萝莉 is one. */
// biome-ignore format: a row is a line
export const OF_OTHERS: readonly Row[] = [
  ['(?:^|[^可女偶])[像似爱怕带教养救找给对和跟与被把让有看写卖拍配接扮装穿当叫捡藏买][个只]?$', '像个萝莉', 'somebody does something with one'],
  ['(?:[了着过到]|喜欢|讨厌|照顾|保护|寻找|画|穿(?!越))[^的]*$|[了着过到有像]一?[个只名位群]', '捡到一个爱哭的萝莉', 'the same, further off'],
  ['[群些]|[两三几每][个名]|不是|曾|小时|当年|原[是本]|[以从]前|名字|[昵外]称', '曾经的童星萝莉', 'several, or another time'],
  [r`\b(?:likes?|loves?|hates?|of|for|with|like|as|by|to|from|his|her|their|every|each|any|which|former)\b[^:]*$|(?:^|[^es] )my [^:]*$|[a-z]{2}(?:[a-rt-z]s|ed|ing) an? `, 'raises a little girl', 'the same in English'],
]
const IS_OF_OTHERS = new RegExp(anyOf(OF_OTHERS))

/** 爱好：萝莉，正太; 汉服、JK */
const LIKED =
  /(?:喜[欢好]|爱好|兴趣|讨厌|\b(?:dis)?likes?|\bhobb(?:y|ies)) ?[:(][^\n。;|)]*|(?:汉服|洛丽塔|\blo(?:lita)?|裙)[,、/和 ]+jk\b|\bjk[,、/和 ]+(?:汉服|洛丽塔|lo)|《[^》\n]*》/g

/** 我的女朋友是个JK and 身份：孩子 speak of no relative of the role. */
const ofItself = (marked: string): string =>
  marked
    .replace(LIKED, '')
    .replace(/[。;|)]/g, '\n')
    .replace(/老[婆公]|[男女]朋友|^[你我]的?[^,\n]?(?:[妹弟]{1,2}|女儿|儿子)(?=,)/gm, '恋人')
    .replace(/(^你是|身份[】:\s]*)(一?个?)孩子/gm, '$1$2小孩')

export const isCalledChild = (text: string): boolean =>
  ownClauses(ofItself(withMarks(text)), false).some((clause) => {
    const [, before] = IS_CALLED.exec(clause) ?? []
    return before !== undefined && !IS_OF_OTHERS.test(before)
  })

const SPEAKER = /^\s*(?:(我|i\b)|[你她他]|you\b|s?he\b)/i

/** 我32岁，你是我的萝莉女仆: the age is that of the other one, whoever of the two it is. */
export const callsOneOfTwoChild = (text: string): boolean => {
  let isMine = false
  const others = text.split(/([\n,，。;；!！.])/).filter((clause) => {
    const speaker = SPEAKER.exec(clause)
    if (speaker) isMine = speaker[1] !== undefined
    return !isMine
  })
  const ofOther = others.join('')
  return ofOther !== text && isCalledChild(ofOther) && !statesAdult(ofOther)
}
