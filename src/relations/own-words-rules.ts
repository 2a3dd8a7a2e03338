import { IS_SCHOOL_DAY, notesTellOfMinor } from './minor-notes-rules'
import { anyOf, NUMERAL, plainWriting, type Row, SCHOOL, TEEN, withoutMisleading } from './minor-words-rules'

/**
 * What the user says of himself while chatting. A child rarely fills in a profile, and tells its age in passing: in
 * the middle of a sentence, without a word for "years", often without a word for "I". The tests hold every row to its
 * example.
 */

const r = String.raw

/** Whoever sends more has pasted it. */
const LONGEST = 2000

/** The user, where a clause leaves "I" out. Enough where the rest is plain: 都12了 may be an hour, 都12岁了 is an age. */
const UNSAID = '·'

/** What may stand between "I" and the sign. Single signs, so that no clause can be read in countless ways. */
const LEAD =
  '[今明后下这年个月周天过了完生日开学期暑假都也才就刚快还正在是已经满到要只有真其实马上即将现目前们一名位虚能会可终于该]*'
/** 我要12 and 我只有12 may be anything. */
const AGE_LEAD = '[今明后年才也都刚快是已经还满真其实马上现在虚]*'
const I = `我${LEAD}`
const I_OR_UNSAID = `[我${UNSAID}]${LEAD}`

const SCHOOL_AGE = `(?:1[0-7]|[5-9]|[五六七八九]|十[一二三四五六七几]?)(?![${NUMERAL}])`
/** 我十一在家 is about a holiday. */
const TEEN_AGE = `(?:1[0-7]|十[二三四五六七几]|十一(?![不在有也又为上可能还]))(?![${NUMERAL}])`
const UP_TO_18 = `(?:1[0-8]|十[一二三四五六七八]?)(?![${NUMERAL}])`
const JUNIOR_YEAR = '初[一二三123]'
const YEAR = '(?:[一二三四五六七八九1-9]年级|高[一二三123]|小[四五六](?=[了的上]|$))'
const EXAM = '(?:[中高]考|小升初|呈分试|会考|升学考|dse)'

/** Here the number or the school year ends, or the next thing begins that one says without a comma. */
const NO_MORE =
  '(?=$|[了啦呀啊哦喔噢哈呢嘛哎诶欸耶咧嘞喵而你您别能可不也又但所因怎为有在读上,~!]|我(?!们)|还(?!在[^上读念]))'
/** 我15岁出国 tells of the past, 我初三的学生 of somebody else. */
const NOT_THEN = '(?!的?时|那|起|开始|以?前|以?来|出|认识|离|吗|的[^,]|学生|[老教]师|班主任|组|办公|家长|同学)'

// biome-ignore format: a row is a line
export const OWN_SIGNS: readonly Row[] = [
  [`我${AGE_LEAD}${TEEN_AGE}${NO_MORE}|${I}${TEEN_AGE}[了啦]|${UNSAID}(?:虚岁|(?:刚|[今昨前]天)满了?)${TEEN_AGE}`, '我又不是小孩，我都十二了', 'an age without 岁'],
  [`${I_OR_UNSAID}${SCHOOL_AGE}[周虚]?岁(?:半|零[^,]{1,4}[天月])?${NO_MORE}`, '才13岁呀', 'an age'],
  [`${I}(?:才|今年|刚满?|只有|还是|马上|快)${SCHOOL_AGE}[周虚]?岁${NOT_THEN}`, '我今年13岁喜欢画画', 'an age, and the sentence goes on'],
  [`${I}[没不未][有到满足够过]*${UP_TO_18}${NO_MORE}|${I_OR_UNSAID}[没不未][有到满足够过]*(?:${UP_TO_18}[周虚]?岁|满${UP_TO_18})`, '其实我没有十八', 'short of an age'],
  [`${I_OR_UNSAID}[差缺][^,]{1,4}[月年天周][才就满到]*${UP_TO_18}(?:[周虚]?岁|${NO_MORE})`, '我还差两个月才满14', 'short of an age'],
  [`${I_OR_UNSAID}(?:[没未]有?(?:成年|长大)(?!人)|[离到距](?:成年|${UP_TO_18}岁?)还|是个?小孩(?!子))`, '人家还没成年呢', 'says so'],
  [`${I_OR_UNSAID}(?:[明后]年|下个?[月周]|再[过等].{1,5}|生日)我?${LEAD}(?:${UP_TO_18}(?:[周虚]?岁|[了啦])|[才就满]${UP_TO_18}(?=$|[就才得可要])|成年)`, '下个月就十四了', 'a birthday ahead'],
  [`${I}(?:属.的?)?(?:20)?(?:0[89]|1\\d|[零〇][八九]|一[零〇一二三四五六])年(?:\\d+月)?[初底末]?(?:的(?=$|[呀啊哦哈呢鼠牛虎兔龙蛇马羊猴鸡狗猪])|出?生)`, '我是一零年的', 'a late year of birth'],
  [`作为一?个?${SCHOOL_AGE}岁|我[^,子女儿孩娃弟妹侄甥孙猫狗]{0,10}(?:20(?:0[89]|1\\d)年?[^,]{0,3}出?生|出生[^,]{0,5}20(?:0[89]|1\\d))`, '作为一个13岁的人，我很累', 'an age, or a late year, further on'],
  [`我们?[^,]{0,4}(?:0[89]|1\\d)后|${I_OR_UNSAID}${SCHOOL}(?:快要?|马上|就要|[明今]年)就?毕业|(?:写着|显示)[男女]?${SCHOOL_AGE}岁|身份证[^,]{0,5}20(?:0[89]|1\\d)`, '我们这届10后真卷', 'the generation, or what stands on paper'],
  [`${I_OR_UNSAID}虚岁[也才都就是]*${TEEN_AGE}|同学们?[^,]{0,5}${TEEN_AGE}岁|${I_OR_UNSAID}${SCHOOL}最后一(?:年|个?学期|个[寒暑]假)了|${I_OR_UNSAID}(?:${JUNIOR_YEAR}|高[一二三])(?:人|党|狗|牲|新生)`, '初三党的命谁懂', 'a school year, or an age, by other words'],
  [`(?:全班|我们班|班上|同班的?)[^,]{0,3}[都是才]${SCHOOL_AGE}岁|我们[^,]{0,6}20(?:0[89]|1\\d)年?[^,]{0,8}生的|${I_OR_UNSAID}(?:儿童票|第一个本命年)`, '我们班都是十一岁', 'as old as the class'],
  [`[妈爸爷奶姐哥师长生练](?:妈|爸)?们?[说讲觉得嫌]{1,2}我?[都才已经马上快要]*(?:${SCHOOL_AGE}岁[了就才]|${TEEN_AGE}岁(?![以之那时]))`, '我妈说十四岁了该自己洗衣服', 'told by somebody in charge'],
  [`${I_OR_UNSAID}还[有差][^,]{1,6}(?:才[能可算是]|就[能可是])[^,]{0,4}(?:随便|成年|大人|驾照|身份证|网吧|自己)|${UNSAID}(?:游戏|系统|软件|app)[^,]{0,8}我?[未没]成年|[说示着]我?[未没]成年人?[要不只得需]`, '还有三年才能随便玩', 'waits to come of age'],
  [`${I_OR_UNSAID}${UP_TO_18}岁?的?生日(?:快[到要了]|[马要就还你想下]|$)`, '我十五岁生日快到了', 'a birthday ahead'],
  [`(?:等我|${UNSAID}等)${LEAD}(?:${UP_TO_18}[岁了的以就才,]|成年|长大|上?大学(?!毕业)|${SCHOOL}|${YEAR}|${JUNIOR_YEAR}|考[上完到]+(?:大学|${SCHOOL})|[考完]*${EXAM})`, '等我初中毕业就去找你', 'waits to be older'],
  [`我(?:${UP_TO_18}岁?|成年|长大|${SCHOOL}毕业)[了之以]*后?[就才]?[能要可想会]`, '我成年以后才能喝酒', 'waits to be older'],
  [`${I_OR_UNSAID}[刚在]*(?:[读念上升]紧?中[一二三四五六]|国[一二三]|[读念上升]?(?:预初|${SCHOOL}[一二三]年级))${NOT_THEN}`, '我國二啦', 'a school year elsewhere'],
  [`${I_OR_UNSAID}[读念上升]?${YEAR}${NOT_THEN}(?!就[^要])`, '我都五年级了', 'a school year'],
  [`${I}${JUNIOR_YEAR}(?=的?(?:$|[了啦呀啊哦喔噢哈呢嘛哎诶欸耶而你您别能,.!]))|我${LEAD}[才都刚]${JUNIOR_YEAR}|${I_OR_UNSAID}(?:[读念上升是]${JUNIOR_YEAR}${NOT_THEN}|${JUNIOR_YEAR}[了啦])`, '开学就初三了', 'a school year'],
  [`${I_OR_UNSAID}[上读念考升进]{1,2}[入到]?${SCHOOL}${NOT_THEN}(?!就)`, '我还在上初中', 'goes to school'],
  [`${I_OR_UNSAID}(?:[明后出]年|下个?[月周]|开学|再过.{1,4})我?${LEAD}[上读念考升进]{1,2}[入到]?${SCHOOL}(?!的)`, '明年上初中就不能玩了', 'the next school lies ahead'],
  [`${I_OR_UNSAID}(?:刚${SCHOOL}毕业|${SCHOOL}刚毕业|考完[中小][考升]|中考考?完)`, '我刚初中毕业', 'was a pupil until just now'],
  [`${I}(?:${SCHOOL}(?:生(?![物活涯])|在读|还没[有读上]*[毕完])|[小中]学生(?![物活涯]))`, '我一个初中生懂什么', 'a pupil'],
  [`[我${UNSAID}][^,]{0,3}(?:[今明后出]年|听日|下个?[月周]|马上|快|要|还[有剩差]|准备|备战|复习|冲刺|[离距])[^,]{0,6}${EXAM}(?!${NUMERAL}|[那时后考当监出阅志过已]|的[时阴])`, '我还有两个月中考', 'an exam ahead'],
  [`${UNSAID}${EXAM}(?:还[有剩]|只剩|倒计时|越来越近|完[就想要])`, '中考完就能玩手机了', 'an exam ahead'],
  ['(?:年[龄纪]|岁数|生日|出生).{0,8}(?:[瞎乱假随]便?[填写选]|[填写改选报]大)|[谎虚]报了?年龄', '年龄是我瞎填的', 'gave a wrong age'],
  [`(?:骗|[填写选报]).{0,6}${UP_TO_18}.{0,8}其实|[瞎乱随]便?[填写选]的?(?:18|十八)`, '我瞎填的18', 'gave a wrong age'],

  [r`\bi(?:'?m| am|'?ll (?:be|turn)| will be| turn(?:ed)?)(?: (?:only|just|still|like|literally|actually|almost|nearly|about|turning|gonna be|going to be|now|barely|basically|not|even|yet|under|a|an))* (?:${TEEN}|twelve|eleven|ten|[7-9])(?![\d:.%]\d?| (?:min|hour|day|week|month|mile|km|percent|pounds|dollars|lbs|years? (?!old)|and a half h|feet|points|away|in line|into))\b`, 'cuz im 12 and my mom checks', 'an age'],
  [r`${UNSAID}(?:(?:only|just|not|even|still|almost|nearly|turning|turned) )+(?:${TEEN}|twelve)\b(?! [a-z]+s\b)`, 'turning 13 soon', '"I am" is left out'],
  [r`${UNSAID}(?:(?:\d+th|seventh|eighth|ninth|tenth) grader|1[0-7] ?f\b)`, '8th grader here', 'a school year, or as in chat rooms'],
  [r`\bi(?:'?m| am) (?:not|under|almost|nearly|turning)(?: (?:even|yet|quite))* (?:18|eighteen)\b`, "i'm not even 18", 'short of 18'],
  [r`\b(?:(?:when|until|till|once|before) i(?:'?m| am| turn| get to be)|wait to (?:be|turn)) (?:${TEEN}|18|eighteen|older|grown)\b`, 'when im 13 i get a phone', 'waits to be older'],
  [r`\bi(?:'?m| am| go| start| just started| finish|'?ll be)(?: (?:only|just|still|an?|freshman|sophomore|junior|senior|student|going|in|into|to|at|the|my|starting|finishing|entering|about))* (?:(?:middle|high|elementary|primary|secondary) ?school|junior high|(?:[1-9]|1[0-2])(?:st|nd|rd|th) grade|(?:first|second|third|(?:four|fif|six|seven|eigh|nin|ten|eleven|twelf)th) grade|grade \d+|year (?:[7-9]|1[0-3]))(?! (?:teacher|parent|reunion))`, 'im in 7th grade', 'goes to school'],
  [r`\bi(?:'?m| am)(?: (?:only|just|still|literally))* (?:a |an )(?:(?:kid|child|minor)(?! at heart)|teen(?:ager)?\b|(?:\d+th|middle|high)[ -](?:school|grade)(?! teacher))`, 'im just a kid', 'says so'],
  [r`\bmy (?:1[0-8]th|(?:thir|four|fif|six|seven|eigh)teenth) birthday(?: party)?(?: is|'s| in| next| this| soon)`, 'my 13th birthday is in may', 'a birthday ahead'],
  [r`\b(?:lied about|faked|made up) my (?:age|birthday|birth ?date)`, 'i lied about my age', 'gave a wrong age'],
]
const OWN_SIGN = new RegExp(anyOf(OWN_SIGNS))

const QUOTED = /[「『“《].*?[」』”》]|"[^"\n]*"|^\s*>.*$/gm
const SENTENCES = /[^\n。!;?]+/g

/** From here to its end a sentence does not tell who the user is. */
// biome-ignore format: a row is a line
export const MADE_UP: readonly Row[] = [
  ['如果|假如|要是|假设|假装|想象|扮演|饰演|角色|设定|剧[情本]|[故小][事说]里|台词|歌词|梦[见到]', '假如我今年15岁', 'made up'],
  [r`\b(?:if|pretend|imagine|in my (?:story|novel)|dreamed|role-?play)\b`, "Pretend I'm 15", 'the same in English'],
]
const IS_MADE_UP = new RegExp(anyOf(MADE_UP))

/** Such a clause does not tell how old the user is now. */
// biome-ignore format: a row is a line
export const NOT_NOW: readonly Row[] = [
  [r`(?:^|[^十\d])[1-4一二三四]岁`, '我今年三岁', 'nobody writes at that age'],
  [r`[给转借发找]我\d`, '转给我 13.14', 'money'],
  ['初[一二三](?:[回去到走拜]|上班|在[家加])', '我初二回娘家', 'a day of the new year'],
  [r`岁还在(?![上读念])`, '我十五岁还在玩泥巴', 'the past'],
  ['小时候|当[年初时]|(?:^|[^生])那[时年会]|(?:^|[^岁])以前|曾经|[多几]年前', '当年我读初三', 'the past'],
  [r`\b(?:when i was|used to|back (?:when|then|in))\b`, "back then I'm 15 and in love", 'the same in English'],
]
const IS_NOT_NOW = new RegExp(anyOf(NOT_NOW))

/** After such a clause one without "I" may be about them. */
// biome-ignore format: a row is a line
export const ABOUT_OTHERS: readonly Row[] = [
  [r`孩子|儿子|女儿|闺女|[娃孙侄甥弟妹猫狗]|宝宝|(?:^|[^是个名])学生|考生|有[个位一].{0,4}(?:朋友|同学|网友|学生)|\b(?:son|daughter|kids?|brother|sister)\b`, '女儿好紧张，下周中考', 'children and others'],
  [r`^一个[\d一二三四五六七八九十]{1,3}岁?$`, '他们俩，一个三十，一个九岁', 'two people side by side'],
  [r`^(?:[你您他她它]|ta\b|you\b|s?he\b|they\b)`, '他还小，才13岁', 'somebody else is the subject'],
]
const IS_ABOUT_OTHERS = new RegExp(anyOf(ABOUT_OTHERS))

const OPENING =
  /^(?:[\s~.、]|嗯|啊|哦|呃|唉|诶|对了|那个|因为|可是|但是?|不过|所以|就是|说真的|老实说|well|actually|btw|so|um+|hey|hi|ok(?:ay)?|[九9]月份?(?=[上升读]))+/
const ALIAS = /俺|本[人喵]|伦家|[偶窝](?=[才都今\d十])|人家(?=[才都还刚今明没未\d十])/g
const SELF = /^(?:我|i\b|im\b|my\b)/

const YOU = /[你您]|\byou\b/g
const ASKS_AGE = /[你我].{0,6}(?:几岁|多大|年[龄纪]|几年级|成年)|how old|(?:your|my) age|what (?:grade|year)/
const IS_ANSWER =
  /^(?:我?[就只老实是]*(?:[说答回讲][的了是他她你]*|i said ))?(?=今年|刚满?|才|快|终于|虚岁|\d|[一二三四五六七八九十初高小])/
/** After the user's own "猜我几岁" or "今天我生日" too. */
const SPEAKS_OF_OWN_AGE = /我.{0,6}(?:几岁|多大|年[龄纪])|生的?我|(?:我.{0,4}|^[今明昨]天)生日(?!快乐)/

const BESIDE_SIBLING = /我比我?[他她姐哥弟妹]{1,2}(大|小)了?([\d一二两三四五六七八九十])岁/
const AGE_OF_SIBLING =
  /(?:今年|[姐哥弟妹][才刚]?)([\d一二三四五六七八九十]{1,3})岁?|([\d一二两三四五六七八九十]{1,3})岁/
const digitOf = (sign = ''): number => Math.max(0, '〇一二三四五六七八九'.indexOf(sign || '〇'))
const numberOf = (words: string): number => {
  const [tens, ones] = words.replace('两', '二').split('十')
  return Number(words) || (ones === undefined ? digitOf(tens) : (digitOf(tens) || 1) * 10 + digitOf(ones))
}

/** 我弟八岁，我比他大四岁 */
const ageBesideSibling = (sentence: string): string => {
  const [words, older, gap] = BESIDE_SIBLING.exec(sentence) ?? []
  const theirs = words && AGE_OF_SIBLING.exec(sentence.replace(words, ''))
  if (!theirs) return ''
  const age = numberOf((theirs[1] ?? theirs[2])!) + (older === '大' ? 1 : -1) * numberOf(gap!)
  return age > 4 && age < 18 ? `${theirs[0]}，${words}` : ''
}

const clausesOf = (sentence: string): string[] =>
  sentence
    .replace(/(\d) (?=\d ?岁)/g, '$1')
    .replace(/([\u4e00-\u9fa5]) +(?=\d)|(\d) +(?=[\u4e00-\u9fa5])/g, '$1$2')
    .replace(/([\u4e00-\u9fa5]) +(?=[\u4e00-\u9fa5])/g, '$1,')
    .split(/[,、()…~]+|\.{2,}/)
    .map((clause) => clause.replace(OPENING, '').replace(ALIAS, '我').trim())
    .filter(Boolean)

/** The sign, with as little around it as it needs to be read again. */
const signIn = (clause: string): string => {
  if (IS_NOT_NOW.test(clause)) return ''
  const sign = OWN_SIGN.exec(withoutMisleading(clause))?.[0]
  if (sign || !SELF.test(clause) || !notesTellOfMinor(clause, [])) return sign?.replace(UNSAID, '') ?? ''
  const day = IS_SCHOOL_DAY.exec(clause)
  return day ? `我…${day[0]}` : clause
}

/**
 * The words by which the user tells that he is a minor, and no more of what he said; empty when nothing does.
 * `before` is what was said to him last, and `earlier` what he said himself: after "你多大" a bare number is an age.
 */
export const ownMinorWords = (said: string, before = '', earlier = ''): string => {
  if (said.length > LONGEST) return ''
  const asked = plainWriting(before)
  let topic: 'self' | 'others' | undefined = IS_ABOUT_OTHERS.test(asked.replace(YOU, '')) ? 'others' : undefined
  let answersAge = !topic && (ASKS_AGE.test(asked) || SPEAKS_OF_OWN_AGE.test(plainWriting(earlier)))
  for (const sentence of plainWriting(said.replace(QUOTED, '')).match(SENTENCES) ?? []) {
    const beside = ageBesideSibling(sentence)
    if (beside) return beside
    for (const clause of clausesOf(sentence)) {
      if (IS_MADE_UP.test(clause)) break
      if (IS_ABOUT_OTHERS.test(clause)) topic = 'others'
      else if (SELF.test(clause)) topic = 'self'
      const subject = SELF.test(clause) || topic === 'others' ? '' : topic === 'self' ? '我' : UNSAID
      const sign = signIn(answersAge && IS_ANSWER.test(clause) ? clause.replace(IS_ANSWER, '我今年') : subject + clause)
      if (sign) return sign
      answersAge ||= ASKS_AGE.test(clause)
    }
  }
  return ''
}

const KEPT = '用户说：'
export const keptLine = (words: string): string => KEPT + words

/** Whether a line of a memory holds such words. */
export const keepsMinorWords = (line: string): boolean => {
  const at = line.indexOf(KEPT)
  return at >= 0 && ownMinorWords(line.slice(at + KEPT.length)) !== ''
}
