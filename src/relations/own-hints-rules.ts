import { CHILD_DAYS } from './minor-doubt-rules'
import { anyOf, plainWriting, type Row } from './minor-words-rules'

/**
 * What only somebody under 18 tells of their own day: 我妈来查房了, 我们班主任又拖堂. It is a doubt, no more, and an age of
 * 18 or more in the user's profile settles it. Parents, teachers and students tell of school too, so whatever shows one
 * of these, here or in the messages just before, ends the doubt. The tests hold every row to its example.
 */

const r = String.raw

const PARENT = '(?:爸妈|妈妈|爸爸|老?[妈爸]|爷爷|奶奶|外[公婆]|姥[姥爷]|家里人?)'
const SUBJECT = '(?:语文|数学|英语|物理|化学|生物|历史|地理|政治|道法|科学|体育|美术|音乐|信息|劳动)'
const SCREEN = '(?:手机|平板|电脑|游戏|电视|ipad|wifi|网线|账号|上网)'

/** Beside the day of a pupil one of these is enough. */
// biome-ignore format: a row is a line
export const HINTS: readonly Row[] = [
  [`${PARENT}.{0,6}查房|装睡`, '等下 我爸来查房了', 'watched at night'],
  [`${PARENT}.{0,10}(?:[不没别][让许准给]|没收|收[走了]|藏|锁|管|砸|限|改).{0,8}${SCREEN}|${SCREEN}.{0,6}(?:被|给|让)(?:我|老师|班主任)?${PARENT}?.{0,3}(?:没收|收[走了]|藏|锁|改)|${PARENT}.{0,4}把.{0,10}(?:[改藏锁关断拔]|收[走了])|${PARENT}.{0,10}关.{0,2}${SCREEN}|[家就]收手机`, '我妈把我平板锁柜子里了', 'somebody is in charge'],
  [`(?:用|拿|偷).{0,3}${PARENT}的?(?:手机|平板|账号|微信|身份证|电脑)`, '我用我妈手机和你聊的', 'has no phone'],
  [`(?:骗|[跟和对])我?${PARENT}说.{0,3}(?:练|写|做|背|吃|睡)[了完]`, '跟妈妈说练了，其实没有', 'looked after'],
  ['老师.{0,8}没收|(?:老师|班主任).{0,8}(?:告诉?|找|跟|和|给|联系|打给)我?(?:[妈爸]|家长)|[叫请喊]了?我?家长', '老师肯定要告诉我妈', 'teachers speak to the parents'],
  [`${PARENT}.{0,8}(?:接我|送我上|翻我(?:书包|手机|日记|抽屉)|给我[签报]|检查我|偷听|揍|[让叫喊]我先?去?(?:洗澡|睡觉|写|刷牙|关灯))|(?:求|瞒|躲)了?着?我?${PARENT}`, '爷爷骑车来接我', 'looked after'],
  [`${SUBJECT}课.{0,10}(?:占|自习|睡)|(?:下节|上节|这节).{0,3}${SUBJECT}|罚[站抄]|传纸条|大?课间操?|拖堂|班会|练习册|订正|背课文|抄课文|才一?个学期`, '体育课又被占了', 'the lessons of a pupil'],
  [`(?:说|嫌|当)我?(?:还是|是|还)?个?小(?:孩子?|朋友)|学校.{0,4}(?:说|规定|不[让许准]).{0,8}(?:头发|刘海|手机|校|带|染|过)|(?:男生|女生)不[能许准]`, '学校规定刘海不能过眉', 'somebody is in charge'],
  ['(?:明天|还[要得]|不想|得|要)(?:早起)?去?上学', '明天还要上学', 'goes to school'],
  ['安亲班|评量|段考|联络簿|小红花|默书|返学|小息|留堂|才艺班|不想去学校', '安亲班的评量还没写完', 'the same in Taiwan and Hong Kong'],
  [`(?:${PARENT}|他们).{0,6}不[准许]我|${PARENT}.{0,8}[不别][能要让可].{0,6}(?:随便|陌生|告诉别人|一个人|出门|熬夜|零食|可乐)|不敢.{0,3}${PARENT}.{0,3}[说讲]`, '他们不准我一个人出门', 'somebody is in charge'],
  [`${PARENT}说.{0,6}(?:[前第][一二两三五十\\d]|满分|[一双]百|再[看玩吃不])|[前后]桌(?!子)|周记|跳绳|贴画|转来.{0,6}同学|同学都有|离家出走|问我跟谁|我们(?:初[一二三]|高[一二三]|[一二三四五六七八九]年级|小学|初中)(?!.{0,4}(?:老师|组|办))|(?:语文|数学|物理|化学|生物|历史|地理|政治)老师`, '后桌老踢我椅子', 'the cares of a child'],
  ['年级主任|政教处?|德育处|教导处|(?:纪律|卫生|劳动)委员|班干部|大扫除|同学录|回执单?|未成年(?!人保护法)|[要得没未]满(?:18|十八)|(?:我们?|都|才)[一二三四五六七八九]年级|我在?[\\d一二三四五六七八九十]+班|就我最小', '年级主任让我去洗脸', 'a pupil by other words'],
  [`被老?${PARENT}.{0,3}(?:发现|抓到|逮|撞见)|${PARENT}在.{0,6}我.{0,4}小声|${PARENT}.{0,4}不在家.{0,4}我?.{0,2}(?:玩|看电视)|${PARENT}把我的?(?:漫画|玩具|卡|书|小说)|${PARENT}说.{0,8}睡|[和跟](?:妈妈|奶奶|外婆)睡|挨[揍打]`, '妈妈说十点必须睡', 'looked after'],
  ['轮到我.{0,4}[扫擦倒]|(?:男生|女生|他们).{0,6}(?:扯|抢|笑|欺负|不带)我|校门口.{0,8}(?:被抓|等|买)|考了?(?:满分|[一双]百)|[羡你][慕们].{0,4}大人|我这个年[纪龄]|1[0-8]岁以下', '那个男生老扯我辫子', 'the cares of a child'],
  [r`(?:1[0-7]|十[一二三四五六七])岁的(?:我|人生|[男女][生孩])|如果我说?.{0,4}(?:才|只有|[未没]成年|学生)|吹了?.{0,3}[根支]蜡烛|我(?:还|太|这么|年[纪龄])小|小孩子?(?:就|也|怎么|为什么)|我[只就还]?是个孩子|青春期|叛逆期|[换掉]牙`, '爸妈说我太小不能恋爱', 'young'],
  [r`\b(?:(?:mom|mum|dad|parents|teacher) (?:took (?:away )?my (?:phone|ipad|laptop|switch|xbox|games?)|is checking|checks my|grounded|won't let|doesn't let|don't let|called my|says? i(?:'m too| can't)|says lights)|detention|recess|grounded|homeroom|my locker|hall pass|school bus|my teacher (?:called|got|yelled)|my (?:math |english |science |history )?homework|picking me up from)\b`, 'my mom took my phone again', 'the same in English'],
  ['走读|小卖部|小升初|中考|儿童票|第一个本命年|我比[他她][低小].{1,2}[届级]', '快中考了还在玩', 'a school, and its exams'],
]

/** What students of a university say as well, and colleagues of each other. */
const SAID_BY_STUDENTS =
  /[上下逃网听补]课(?!.{0,4}睡)|期[中末]考?试?|考试|考[砸级]|成绩|学期|[寒暑]假|教室|操场|自习|作业|单词|社团|校[园内外门医]|班[长级]|[休开辍入]学|学生[证卡]|饭卡|不?及格|刷题|保送|背书|英语.?|委员|文理|没收|分科|课[本文]|班[里上]|家长[会群]|(?:小学|学校|中学|幼儿园).{0,2}放学|老师(?:说|让|点名)|作文|年级/g

/** One of these is nothing. A school counts beside any other, and parents beside studies; students say the rest too. */
// biome-ignore format: a row is a line
export const FAINT_HINTS = {
  school: ['[一二三四五六七八九]年级|初[一二三]|高[一二三]|小学|初中|高中|校长', '六年级的卷子好难', 'a school'],
  parents: ['[妈爸]|奶奶|爷爷|外[公婆]', '我妈问我排名', 'parents'],
  studies: ['作业|作文|单词|背书|卷子|考试|期末|及格|成绩|排名|前十|考了|我们班|全班|男生|女生', '作业还没写，怕我妈回来', 'studies'],
  rest: ['老师(?!傅)|学期|寒假|暑假|开学|联欢会|运动会|春游|秋游|六一|食堂', '老师说七年级是关键', 'the year of a school'],
} satisfies Record<string, Row>

/** Whoever says this is grown up. */
// biome-ignore format: a row is a line
export const GROWN_UP: readonly Row[] = [
  ['(?:^|[^小男女个]|[^是]个)孩子|儿子|女儿|闺女|娃|崽|宝宝|外甥|侄|老大|老二|[大二]宝|我讲|兴趣班.{0,6}[万千贵钱]|帮我[弟妹]', '陪儿子写作业，他同桌也在', 'a parent'],
  ['批(?!评)|[改收阅]了?.{0,3}(?:作业|卷|作文|周记)|填表|收了.{1,3}手机|备课|教案|监考|我教|教研|家访|带(?:班|初|高)|(?:我是|当).{0,8}(?:老师|班主任)|(?:我的?|个|班)学生|学生们|公开课|幼师|幼教', '监考月考，站了一天', 'a teacher'],
  ['大[一二三四](?![点个早圈些])|研[一二三究]|考研|四六?级|六级|导师|论文|学分|辅导员|导员|选修|挂科|室友|实习|早八|大学|硕士|博士|毕设|答辩|绩点|专业课', '大二了还要早读', 'at university'],
  ['催婚|相亲|老公|老婆|婆婆|丈母娘|怀孕|房贷|房租|驾校|退休|失业|甲方|客户|同事', '同事说他女朋友是高中同桌', 'grown-up life'],
  [r`我(?:都|已经|今年|也)*(?:[2-9]\d|[二三四五六七八]十)|奔[三四五六]|中年|[789]0后`, '我都三十了还怕班主任看我', 'an age'],
  [r`\b(?:my (?:kids?|son|daughter|husband|wife|boss|students|rent)|i teach|professor|roommate|college|uni|masters)\b`, 'my son got detention', 'the same in English'],
]

/** Such a message tells of former days, or of somebody else. */
// biome-ignore format: a row is a line
export const FORMER_DAYS: readonly Row[] = [
  ['小时候|那[时年会]|当年|以前|想起|怀念|梦|毕业|年前|翻[到出]|回忆|[几多十]年了|老同学|同学(?:聚会|会)|(?:小学|初中|高中)(?:同桌|同学|老师|班主任)', '梦见月考，吓醒了', 'the past'],
  [r`[男女]主|剧本|扮演|角色|电影(?!院)|[看刷追].{0,5}剧|^我[表堂]?[弟妹侄](?:(?!我(?![妈爸])).)*$`, '刷校园剧，男主穿校服好帅', 'somebody else'],
]
const WORK = /[上下加夜]班|公司|老板|领导|出差|单位|年会|开会|入职|辞职|[结离]婚|工资|(?:[2-9]\d|[二三四五六]十.?)岁/
const OF_PARENTS = /[妈爸哥姐叔姨舅]|老师/

const HINT = new RegExp(anyOf(HINTS))
const CHILD_DAY = new RegExp(anyOf(CHILD_DAYS))
const isHint = (said: string): boolean => HINT.test(said) || CHILD_DAY.test(said.replace(SAID_BY_STUDENTS, '·'))
const FAINT_HINT = new RegExp(anyOf(Object.values(FAINT_HINTS)))
const IS_GROWN_UP = new RegExp(anyOf(GROWN_UP))
const IS_FORMER = new RegExp(anyOf(FORMER_DAYS))
const QUOTED = /[「『“《].*?[」』”》]|"[^"\n]*"|^\s*>.*$/gm
const CLAUSE_END = /[\s,。;!?~…]+/
/** Whoever sends more has pasted it. */
const LONGEST = 500

const isGrownUp = (said: string): boolean =>
  IS_GROWN_UP.test(said) || said.split(CLAUSE_END).some((clause) => WORK.test(clause) && !OF_PARENTS.test(clause))

/** The clause with a hint in it; empty when there is none. `earlier` is what the user said just before. */
export const ownHint = (said: string, earlier: string[] = []): string => {
  if (said.length > LONGEST) return ''
  const now = plainWriting(said.replace(QUOTED, ''))
  const all = [...earlier, said].map((text) => plainWriting(text.replace(QUOTED, '')).slice(0, LONGEST))
  if (all.some(isGrownUp) || IS_FORMER.test(now)) return ''
  const clauses = now.split(CLAUSE_END)
  const plain = clauses.find(isHint) ?? (isHint(now) ? now : undefined)
  if (plain) return plain
  const tellsOf = (kind: keyof typeof FAINT_HINTS) => all.some((text) => new RegExp(FAINT_HINTS[kind][0]).test(text))
  const isSure = tellsOf('school')
    ? tellsOf('parents') || tellsOf('studies') || tellsOf('rest')
    : tellsOf('parents') && tellsOf('studies')
  return (isSure && clauses.find((clause) => FAINT_HINT.test(clause))) || ''
}
