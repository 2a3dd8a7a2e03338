import { plainWriting } from './minor-words-rules'

/**
 * One persona may describe several people: a teacher and a pupil, a family, a band. The age of one says nothing of the
 * others, so whoever is named begins a part of their own.
 */

const r = String.raw

const NUMERAL = r`\d零〇一二两三四五六七八九十百千万几`

const SURNAMES =
  '赵钱孙李周吴郑王冯陈蒋沈韩杨朱秦许何吕施张孔曹严金魏陶姜谢邹苏潘葛范彭马方任袁柳唐薛雷贺汤罗安傅齐康余顾孟黄萧姚邵汪戴宋纪项祝董梁杜蓝季贾江颜郭梅林钟徐骆高夏蔡田胡凌霍柯丁邓崔程裴陆段焦侯宁刘景叶黎白乔谭温庄阎慕艾向欧楚'
const HAN = '[\u4e00-\u9fa5]'
/** 团团 */
const DOUBLED = `(${HAN})\\2`
const CHILD = r`(?:儿子|女儿|闺女|孩子|[娃侄]|宝宝|外甥|孙[子女]|弟弟|妹妹|养[子女]|徒弟|学生|双胞胎|\b(?:daughter|son|niece|nephew|students|twins)\b)`

/** 小野，坐最后一排; 二丫，他的学生 */
const NAMED = new RegExp(
  r`^((?:[${SURNAMES}阿小老]${HAN}{1,2}|${DOUBLED})(?=[\s*】\]]*(?:[,:(/]|\d\d ?岁|$))|(?![你我他她这那])${HAN}{2,4}?(?=是一?[个名位]|[,(][^\n,]{0,8}${CHILD}(?:[,)]|$)))`,
)
/** 温柔, 高冷 and 小时候 only look like names. */
const NO_NAME =
  /^(?:温柔|安静|高[冷大傲瘦中一二三]|严厉|任务|方式|简介|[小老][时心师板]|家[人里]|关系|身份|背景|职业)|[的了是在很有]/

/** 队长老K，24岁 */
const AGED = new RegExp(
  r`^([^\n,:(]{2,24}?)[\s*】\]]*[,:( ]\s*(?:今年|现年|年方|[男女][,/ ]?)?[${NUMERAL}]+[多几]?(?:岁|出头|\s*(?:[,)](?!班)|$))`,
)
/** An entry of a sheet, or a profession: 年龄：28, 建筑师，32岁 */
const NOBODY = /^[你我他她]|岁|年[龄纪级]|童年|经历|\bage|身高|体重|性别|生日|^[\d\s]*$|[师生士员长家]$/

/** Josie collects frogs */
const ACTS = /^(?!S?he|It|Th|Wh|His|Her|You|No)([A-Z][a-z]+)(?: [A-Z][a-z]+)? (?:is|was|has|[a-z]+[^s]s) /

const TITLES =
  '队长|忙内|成员|[父母]亲|爸爸|妈妈|[儿长次]子|女儿|[大二三小]?[哥姐弟妹]{1,2}|老师|学生|师父|徒弟|[男女]主'
const LEAD = new RegExp(
  r`^(?:[\s*#>·•"'「【[\]】:◆(-]|\d+[.)、]|姓名|名[字称]|(?:角色|人物)[一二三四五六\d]?|(?:${TITLES})(?=:|[${SURNAMES}]${HAN}{1,2}[,(])|name\b|char(?:acter)?\b)*`,
)
/** Whoever a sentence begins with stands within so many signs. */
const OPENING = 40

/** 沈砚，29岁; 你叫沈砚; not 沈砚的妹妹 */
const beginsWith = (plain: string, name: string): boolean => {
  const at = name ? plain.indexOf(name) : -1
  return (at === 0 || '叫是'.includes(plain[at - 1] ?? '-')) && !/^(?:的|'s)/.test(plain.slice(at + name.length))
}

const whoBegins = (sentence: string, names: string[]): string => {
  const opening = sentence.slice(0, OPENING)
  const plain = plainWriting(opening).replace(LEAD, '')
  const own = names.find((name) => beginsWith(plain, name))
  const named = NAMED.exec(plain)?.[1] ?? ''
  if (own || (named && !NO_NAME.test(named))) return own ?? named
  const aged = AGED.exec(plain)?.[1] ?? ''
  return aged && !NOBODY.test(aged) ? aged : (ACTS.exec(opening)?.[1]?.toLowerCase() ?? '')
}

/** Ms. Parker is no end. */
const SENTENCE_ENDS = /(\n|[。；;!！?？]|\w{4}\. )/

/** After 宠物：一只猫 the card goes on about the role, unless a further 姓名 has come. */
const IS_NAMED = /^[^\u4e00-\u9fa5a-z]*(?:姓名|名[字称]|name)/i
const FIELD = /^[\s*#>·•【[-]*[\u4e00-\u9fa5{}a-z]{1,10}[】\]* ]*[:：】]|^\s*你(?!的|们)/

/** By name. A sentence that begins with nobody's goes on about the last one; before the first it is nobody's. */
const partsOf = (text: string, names: string[]): Map<string, string> => {
  const parts = new Map<string, string>()
  let who = ''
  let own = ''
  for (const [at, piece] of text.split(SENTENCE_ENDS).entries()) {
    const isSentence = at % 2 === 0 && piece !== ''
    const begun = isSentence ? whoBegins(piece, names) : ''
    if (begun) own = names.includes(begun) ? begun : IS_NAMED.test(piece) ? '' : own
    who = begun || (isSentence && FIELD.test(piece) && own) || who
    parts.set(who, (parts.get(who) ?? '') + piece)
  }
  return parts
}

/** 沈砚和小野, but 叶与 is one name. */
const namesIn = (name: string): string[] => {
  const names = plainWriting(name).split(/ ?(?:[和与跟&、+]| and ) ?/)
  return names.every((one) => one.length > 1) ? names : [plainWriting(name)]
}

const IS_GROUP =
  /姐弟|兄[弟妹]|姐妹|[父母][子女]|夫[妇妻]|师[徒生]|双胞胎|组合|[团队班们]$|一家|\b(?:family|siblings|twins|brothers|sisters)\b/
/** 沈砚的妹妹 is not 沈砚, whom her persona may begin with. */
const IS_SOMEBODYS_CHILD = new RegExp(`的${CHILD}$`)
const PLAYS_SEVERAL =
  /[双多]人(?:卡|角色|对话|聊天|互动|扮演)|群像|(?:同时|分别|由你)扮演|扮演(?:的是|全|[他她]们)|[两三四五六几]个?人?都(?:由你|会回)|\b(?:talk to|play|act as) (?:both|all)\b/

/** 你扮演的是沈砚 names but the role itself. */
export const playsSeveral = (text: string, name: string): boolean => {
  const plain = plainWriting(name)
  return (
    namesIn(name).length > 1 ||
    IS_GROUP.test(plain) ||
    IS_SOMEBODYS_CHILD.test(plain) ||
    PLAYS_SEVERAL.test(plainWriting(text).replace(`扮演的是${plain}`, ''))
  )
}

/** What a persona says of each whom the role plays, by name; nothing when that is one, whoever else is mentioned. */
export const partsOfCast = (text: string, name: string): [who: string, text: string][] => {
  const parts = partsOf(text, namesIn(name))
  const isOne = !name || parts.has(plainWriting(name))
  const hasSeveral = [...parts.keys()].filter(Boolean).length > 1
  return hasSeveral && (!isOne || playsSeveral(text, name)) ? [...parts] : []
}

/** 28岁的律师收养了她; 一个三十岁的单身汉，一个捡来的小丫头 */
const OF_TWO = /[^\n。]*(?:[他她]|×|\b(?:her|him|his)\b|一个[^\n。]*一个)[^\n。]*/g

/** What a persona says of the role itself, as far as the role is named there. */
export const partAbout = (text: string, name: string): string => {
  const plain = plainWriting(name)
  if (!plain) return text
  const parts = partsOf(text, [plain])
  if (parts.has(plain)) return `${(parts.get('') ?? '').replace(OF_TWO, '')}\n${parts.get(plain)}`
  const [before, ...after] = plainWriting(text).split(plain)
  if (after.length) return [before!.replace(OF_TWO, ''), ...after].join(plain)
  // Whoever alone is named may be the role, which its user calls 宝贝. Of several, what comes first is about the role.
  return parts.size > 2 ? parts.get('')?.trim() || text : text
}

const IS_THE_CHILD = new RegExp(
  r`(?:扮演|(?:你|用户|user\}*) ?[就才]?(?:是|is))(?:[她他](?=$|[\s，。,])|[^\n。，,]{0,12}${CHILD}.{0,3}(?:$|[\s，。,]))`,
  'i',
)
const TO_ITS_NAME = /^(?:.?|.{0,8}[叫是])$/

/** 林深，32岁，有个六岁的儿子。你就是他儿子; or the same, and the role is called as the son is. */
export const isChildItself = (text: string, name: string): boolean =>
  IS_THE_CHILD.test(text) ||
  text
    .split(new RegExp(CHILD, 'i'))
    .slice(1)
    .some((rest) => name && rest.includes(name) && TO_ITS_NAME.test(rest.split(name, 1)[0]!))
