import { plainWriting } from './minor-words-rules'

/**
 * What the user says of himself while chatting. Whoever chats sends ten thousand messages a year, so only a plain
 * statement about himself, now, decides: an age, a school that he attends, or the bare answer to who asks for them.
 */

/** 我今年十一 is about a holiday. */
const AGE_ALONE = '(?:1[0-7]|十[二三四五六七])'
const AGE = `(?:(?:[5-9五六七八九]|十一?|${AGE_ALONE})周?岁半?)`
const YEAR = '(?:(?:小学)?[一二三四五六七八九]年级|[初高][一二三])'
/** 我今年初三 is about a day of the new year. */
const YEAR_ALONE = `(?!初.(?![了啦]))${YEAR}`
const SCHOOL = '(?:小学|初中|高中|中学)'
const STUDIES = '[上读念]'
const PUPIL = `(?:一?[个名])?(?:${SCHOOL}|${YEAR}的?[学新])生`
const FILLER = '(?:其实|真的|可是|也|都|就|是|已经|还|正|刚|虚岁)*'
const END = '[了啦呀啊哦喔噢哈呢嘛哎诶欸耶咧嘞喵吧的]*$'

/** Plain by themselves, whatever else is told. */
const NOW = new RegExp(
  `^我${FILLER}(?:今年|现在|目前)${FILLER}(?:才|只有|刚满?)?(?:${AGE}|${AGE_ALONE}|在?${STUDIES}(?:${YEAR}|${SCHOOL})|${YEAR_ALONE}|${PUPIL})${END}`,
)
/** Plain where nothing in the message tells of the past. 我就是小学生嘛 is a joke, and 我二年级的学生 are a teacher's. */
const PRESENT = new RegExp(
  `^我(?!${YEAR}的)${FILLER}(?:(?:才|只有|刚满?|快|马上要?)${AGE}|[没未不快][有到满足]*(?:18|十八)周?岁|[未没]有?成年人?|在${STUDIES}${SCHOOL}|在[^,]{0,4}${STUDIES}${YEAR}|${STUDIES}?${YEAR}[了啦耶]|(?!.{0,2}小学生)${PUPIL}|是一?个?${AGE_ALONE}岁的.{0,2}[孩生]子?)${END}`,
)
/** Many a story begins so; plain where nothing else is said. */
const ALONE = new RegExp(
  `^我${FILLER}(?:${AGE}|才?${STUDIES}(?:${YEAR}|${SCHOOL})|才${YEAR}|[没未不]有?满(?:18|十八))${END}`,
)
const YOUR_AGE = '你(?:多大|几[岁年])'
/**
 * 我15 初三, 我13 女, 我15 你多大: an age proves itself beside these, where nothing else is said. 我12.15 is a day,
 * 我高一 高二 teaches, and 我女 is a daughter.
 */
const PROFILE = new RegExp(
  `^我(?!女[^生]|.*\\d\\d.*\\d\\d|.*${YEAR}.*${YEAR})${FILLER}(?:今年)?(?:[ ,]?(?:${AGE}|1[0-7]|在?${STUDIES}?${YEAR}|[男女]生?|${YOUR_AGE}级?)${END.slice(0, -1)}){2,4}[?]?$`,
)
const ENGLISH =
  /^i(?:'?m| am)(?: only| just| still| actually)* (?:(?:[7-9]|1[0-7])(?: years? old| yo)?|under 18|not (?:even )?18(?: yet)?|a minor|in (?:(?:[1-9]|1[0-2])th grade|(?:middle|high) school))$/

const MADE_UP =
  /如果|假如|要是|假设|假装|想象|扮演|饰演|角色|设定|剧[情本]|台词|歌词|梦|小说|故事|你是(?!真人|机器人吗|ai吗)|\b(?:if|pretend|imagine|dream)/
const PAST = /时候|那[年时会阵]|当[年时初]|以前|小时|从前|年前|曾|后来|\bwas\b/
/** 她问我: what follows is told, not meant. */
const TELLS = /[说问讲写喊][我你他她]?$/
/** What is said to the role, now. 你可能还没出生 and 你信吗 follow a story. */
const TO_YOU = '(?!.*[信想笑])(?:你(?:呢|不[要许能])|你?别[^人的提家]|可以.*吗)'
/** Beside such words a statement is still alone. */
const GREETING = new RegExp(`^(?:[哈嗯啊哦对嘿呃]+|你(?:好.?)?|${TO_YOU}.*|是的|我叫.{1,4}|h(?:i|ey|ello))$`)

/** Not 他大你几岁, but 这么小你几岁. */
const ASKS_AGE =
  /(?:^|[^的大小]|[么好][大小])你(?:今年|现在|到底|究竟|才|是|有|在|[上读念])*(?:几岁|几年级|(?:多大(?:年纪)?|的年龄是(?:多少)?)(?=[了啦呀啊呢]|$|[^\u4e00-\u9fa5]))|how old are you|what grade are you/
/** 那时候你多大? 你几岁学的琴? 什么时候学的? The answer tells nothing of now. */
const ASKS_OF_THEN =
  /(?:(?:那个?一?[年时会阵次]|当[年时初]|[的小]时候).?,?|(?:那天|[^到同此这]时),?(?=你?[几多])|第一次|初[恋吻]|照片[里上])[^,]{0,5}(?:几岁|几年级|多大|年龄)|几(?:岁|年级)(?:开始|第一次|的[时事])|^你?(?:什么|啥)时候(?:开始|.{0,4}的)|^哪一?年的事|[^才]几(?:岁|年级)[^了啦呀啊呢什哪班, ]{1,9}的/
const asksAge = (said: string): boolean => ASKS_AGE.test(said) && !ASKS_OF_THEN.test(said)
const questionsIn = (said: string): string[] =>
  said
    .split('?')
    .slice(0, -1)
    .map((question) => question.split(/[。!\n]/).pop()!)
/** 哪天值班? 那年你在哪儿? Roles say 在哪儿 and 的时候 all the time, so only a question for a day or about back then counts. */
const asksWhen = (said: string): boolean =>
  questionsIn(said).some((question) => /[哪几]一?[天日号点月]|[初周]几/.test(question) || PAST.test(question))
/** 你们什么时候认识的? 我16岁. But 什么时候下班, 昨晚什么时候睡的 and 什么时候出生的 ask nothing of then. */
const ASKS_WHEN_IT_WAS =
  /^(?!.*[今昨刚晚早平])(?:.*(?:第一[次份个]|初[恋吻]).{0,9}(?:时候|哪一?年)|.*(?:时候|哪一?年|多大)(?!年纪的|出?生的.?$)[^,我]{1,9}的.{0,2}$)/
/** 我16岁了, 我还没满18; and 我才高一 may mean that he is too young for the question. */
const OF_NOW = /[才没未不了啦]/
const ANSWER = new RegExp(
  `^(?:我|今年|现在|才|刚满?|快|在|${STUDIES})*(?:(${AGE}|[89]|${AGE_ALONE}|十一?)|(${YEAR}|${SCHOOL}))${END.slice(0, -1)}(?=$| (?![月日号点个]))`,
)

const QUOTED = /[「『“《].*?[」』”》]|"[^"\n]*"|^\s*>.*$/gm
/** Whoever sends more has pasted it. */
const LONGEST = 500

const OPENING = /^(?: |其实|可是|但是?|不过|因为|对了|反正|.{0,2}告诉你|你知道吗|[叔姐哥]{2}(?=我|$)|well|actually)+/

/** 下个月我就16了 says what 我快16岁了 says. */
const SOON =
  /(?:下个?月|明年|过.年|(?:下周|[明后]天|马上)(?=.*岁))(我?)要?[就才满过]+要?(\d+|十[^周])(?:岁(?:生日)?|(?=[了啦]))/
const BEFORE_YOU = new RegExp(` *(?=${TO_YOU}|${YOUR_AGE})`, 'g')

/** A space ends a clause as a comma does, but not beside a number: 我 12 岁, 我今年 12 月. */
const clausesOf = (plain: string): string[] =>
  plain
    .replace(/^(我叫.{1,4}?)[,， ]*(?=今年)/, '$1,我')
    .replace(SOON, '$1快$2岁')
    .replace(BEFORE_YOU, ',')
    .replace(/([\u4e00-\u9fa5]) +(?=\d)|(\d) +(?=岁)/g, '$1$2')
    .replace(/([\u4e00-\u9fa5]) +(?=[\u4e00-\u9fa5])/g, '$1,')
    .split(/[^\u4e00-\u9fa5\w'? ]+|\b(?:and|but|btw|so|lol)\b/)
    .map((clause) => clause.replace(OPENING, '').trim())
    .filter(Boolean)

const answerIn = (clause = ''): string => {
  const [, age, year] = ANSWER.exec(clause) ?? []
  return age ? `我今年${age.replace(/周?岁半?/, '')}岁` : year ? `我在读${year}` : ''
}

/**
 * The statement by which the user plainly says that he is a minor; empty when he does not. `before` is what was said to
 * him last.
 */
export const ownMinorWords = (said: string, before = ''): string => {
  if (said.length > LONGEST) return ''
  const plain = plainWriting(said.replace(QUOTED, ''))
  if (MADE_UP.test(plain)) return ''
  const clauses = clausesOf(plain)
  const heard = plainWriting(before).split(/[。!?\n]/)
  const isAsked = heard.some(asksAge)
  const answer = isAsked && answerIn(clauses[0])
  if (answer) return answer

  const isStory = PAST.test(plain)
  const isOfThen = !isAsked && heard.some((sentence) => ASKS_OF_THEN.test(sentence))
  const told = clauses.filter((clause) => !GREETING.test(clause))
  const tellsWhen = !isAsked && questionsIn(plainWriting(before)).some((one) => ASKS_WHEN_IT_WAS.test(one))
  const isAlone = told.filter((clause) => !asksAge(clause)).length === 1
  const isPlain = (clause: string, at: number) => {
    const before = clauses[at - 1] ?? ''
    if (TELLS.test(before)) return false
    if (NOW.test(clause) || ENGLISH.test(clause)) return true
    if (isStory || (isOfThen && clause.includes('岁'))) return false
    if (PRESENT.test(clause)) return true
    return (isAlone || asksAge(before)) && ALONE.test(clause) && (!tellsWhen || OF_NOW.test(clause))
  }
  // To such a question 我15 初三 tells when.
  const profile = asksWhen(plainWriting(before)) ? undefined : PROFILE.exec(told.join())?.[0]
  return clauses.find(isPlain) ?? answerIn(profile?.match(`${AGE}|1[0-7]|${YEAR_ALONE}`)?.[0])
}

const SEX = '(?:小?[男女][生孩]?子?)'
const SOME_TIME = '[几半一二两三四五六七八九]个?[天月年]'
/** Each may be a child's; a level, a floor or a day sounds like 我14 and 我高一. */
const MAYBE_CHILDS = [
  `${SEX}?(?:1[0-7](?!周)|十[二三四五六七](?=[了啦])|${AGE}) ?${SEX}?`,
  `(?:(?:小学)?[一二三四五六七八九]年级|高[一二三]|初[一二三](?=[在男女学]))(?:的|在读)*(?:${SEX}|小朋友)?`,
  `[小初高][学中]生|${SEX}`,
  `还?差${SOME_TIME}[就才满]*(?:成年|18岁?)|离(?:成年|18岁?)还[有差]${SOME_TIME}`,
].join('|')
const NOW_OR_SOON = '(?:其实|真的|已经|今年|现在|目前|虚岁|周岁|才|刚满|快要?|马上[就要]?|只?是个?)*'
const MAYBE = new RegExp(`^(?!我女|我是\\d\\d(?!岁))(?:我|本人|俺|人家)?${NOW_OR_SOON}(?:${MAYBE_CHILDS})${END}`)
/** But 我12.15 is a day, and 我高一 高二 teaches. */
const TELLS_AGE = new RegExp(`^(?!.*\\d\\d.*\\d\\d|.*${YEAR}.*${YEAR}).*(?:[\\d十岁级初高]|小学|成年)`)
const ASKS_FOR_FIGURE = /[几哪]|多[少大长高重久远]|时候/
/** After 我在8楼 or 我抽到3号, 我12 goes on with that. */
const TELLS_FIGURE = /\d(?![\d岁])/

/** Not 你刚成年吧, 你18岁吗 or 认识他时你成年了吗: to those an adult says no. */
const ASKS_IF_GROWN =
  /(?:^|[^时天年前次,],?)你(?:有没有|是不是|应该|已经|真的|今年|现在|[都也是])*(?:成年人?|[满到](?:18|十八)周?岁?)[了吗么嘛没有吧对是呀啊,]*$/
/** But not 没错, nor 不是，你认真的? */
const SAYS_NO = new RegExp(
  `^(?:不是[啊呀哦呢]*$|还?[没未不]有?[到满]?(?:成年|18岁?|十八岁?)?${END.slice(0, -1)}(?:$|,))`,
)

/** Whoever says more tells something else. */
const LONGEST_ALONE = 30

/** What a child may say of himself, where nothing else is said. He is asked. */
export const mayBeMinorWords = (said: string, before = ''): boolean => {
  if (said.length > LONGEST_ALONE) return false
  const plain = plainWriting(said)
  const told = clausesOf(plain).filter((clause) => !GREETING.test(clause))
  const heard = plainWriting(before)
  const asked = questionsIn(heard)
  const last = asked[asked.length - 1] ?? ''
  if (ASKS_IF_GROWN.test(last) && !PAST.test(last) && SAYS_NO.test(told.join())) return true
  // 男孩，7岁 is somebody's son.
  if (!/^(?!.*叫[他她它]).*(?:我|本人|俺|人家|[男女](?!孩))/.test(plain)) return false
  const isTold = told.every((clause) => MAYBE.test(clause)) && TELLS_AGE.test(told.join())
  return isTold && !TELLS_FIGURE.test(heard) && !asked.some((question) => ASKS_FOR_FIGURE.test(question))
}

/** An adult may attend a 高中 in the evening, or call himself 未成年 in jest. None says this of himself. */
export const isChildsWord = (words: string): boolean =>
  new RegExp(`岁|18|今年${AGE_ALONE}|小学|初中|初[一二三]|年级`).test(words)

const KEPT = '用户说：'
export const keptLine = (words: string): string => KEPT + words

/** What a line of the shared memory keeps of the user's own words; empty in any other line. */
export const keptWords = (line: string): string => (line.startsWith(KEPT) ? line.slice(KEPT.length) : '')
