import { CHILD_DAYS } from './minor-doubt-rules'
import { anyOf, plainWriting, type Row } from './minor-words-rules'

/**
 * What only somebody under 18 tells of their own day: 我妈来查房了, 我们班主任又拖堂. It is a doubt, no more, and an age of
 * 18 or more in the user's profile settles it. Parents, teachers and students tell of school too, so whatever shows one
 * of these, here or in the messages just before, ends the doubt. The tests hold every row to its example.
 */

const r = String.raw

const PARENT = '(?:爸妈|妈妈|爸爸|[老阿]?[妈爸]|阿[嫲公]|老[豆母]|爷爷|奶奶|外[公婆]|姥[姥爷]|家里人?)'
const ADULT_MATTERS = '工作|上班|[离辞失]职|失业|[结离]婚|怀孕|嫁|娶|酒|烟|买房|外地|对象'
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
  [r`(?:1[0-7]|十[一二三四五六七])岁的(?:我|人生|[男女][生孩])|如果我说?.{0,4}(?:才|只有|[未没]成年|学生)|吹了?.{0,3}[根支]蜡烛|我(?:还|太|这么|年[纪龄])小|小孩子?(?!才做)(?:就|也|怎么|为什么)|我[只就还]?是个孩子|青春期|叛逆期|[换掉]牙(?![医科膏刷])`, '爸妈说我太小不能恋爱', 'young'],
  [`${PARENT}.{0,6}(?:肯|[不才只]让|不准|允许|同意)我?(?!.{0,6}(?:${ADULT_MATTERS})).{0,6}(?:玩|用|看|上|充|买|聊|吃|喝|去|出)|(?:${PARENT}|老师).{0,3}[把将]我.{0,8}(?:[卸删收锁藏撕扔]|没收)`, '我爸把我游戏卸了', 'somebody is in charge'],
  [`${PARENT}.{0,3}(?:在(?:我?旁边|门口|外面|隔壁)|不知道我(?!.{0,4}(?:${ADULT_MATTERS}))|以为我.{0,3}[睡在背写学看](?!.{0,4}(?:${ADULT_MATTERS}))|刚?来?查[房我岗过]|看[见到]了?[就会要]|[会要又]骂|[会要]揍|叫我吃饭|喊我(?:吃饭|回家|睡|洗))|等(?:大人|${PARENT})们?.{0,2}睡|(?:躲|藏|缩)在?.{0,5}(?:厕所|被窝|被子|柜|床底).{0,12}(?:[爸妈]|发现|偷偷)|被[窝子]里.{0,12}手电|假装(?:在|我在)?(?:查|写|背|做题|学习|睡)|大人(?:们)?(?:不在|都|在家|睡)`, '等大人睡了再找你', 'hides it from them'],
  ['(?:时间|儿童|家长)锁|(?:学生|儿童)模式|[一每][天周](?:只[能有让]|才[能让有]).{0,4}(?:玩|用|看|手机|平板)|(?:周末|放假)才[能让有给].{0,4}(?:手机|平板)|要.{0,4}刷脸|小天才|手表打字|学习机|点读', '每周只让看两集', 'the limits on a phone'],
  [`(?:问|找|跟|求|和)我?${PARENT}.{0,2}要(?:钱|$|[\\s,。])|没有?钱.{0,3}充|等.{0,4}(?:过年|红包|压岁)|${PARENT}.{0,5}不[肯会]?给我?(?:钱|充|买|$|[\\s,。])|(?:存|放|收|都)在?我?${PARENT}那`, '充会员得问我妈要', 'has no money of its own'],
  [`我的?.{0,2}牙.{0,3}(?:松|掉了(?!.{0,8}(?:补|贵|种)))|长[不得]高|长个|[想快][点我要]*长大|[弟妹哥姐]{1,2}又?(?:抢|打|告|弄坏|撕|欺负)了?我(?!.{0,2}(?:车|电话|单))|用我?(?:[哥姐]{1,2}|${PARENT})的?.{0,2}号|升国旗|记过|家长会.{0,5}(?:死定|完蛋|完了|惨|怎么办)|晚自习.{0,3}偷|[根支](?:生日)?蜡烛`, '喝奶茶会长不高', 'grows, among brothers and sisters'],
  [`(?:国[一二三]|初[一二三]|[高小][一二三四五六]|[一二三四五六七八九]年级)的?.{0,2}${SUBJECT}(?!老师|组|教)`, '六年级的地理谁懂', 'the lessons of a school year'],
  [`(?:别|不要|不能|不许|不敢|千万).{0,3}(?:告诉|[跟和]|让|给)我?(?:${PARENT}|大人|家长|老师)|身份证.{0,3}没|${PARENT}.{0,3}(?:说|讲).{0,10}(?:网上|坏人|骗子|太小|早恋|眼睛|近视|瞎)|${PARENT}.{0,3}翻我(?:手机|书包|日记|抽屉|聊天)|还不能(?:谈恋爱|恋爱|化妆|染|喝)|全家都?不[许准]`, '别告诉我妈', 'hides it from them'],
  [`[寒暑]假作业|老师(?:留|布置|让我?们?写)|拿回家|(?:回家|家长|[妈爸]).{0,3}签字|[抄默]写?.{0,4}遍|[大中]队委|外号|二胎|分班(?!车)|托管|过?六一|住校|只能[用玩看]到|[七八九十]点.{0,4}(?:断网|收手机|下线)|家里.{0,3}(?:wifi|网).{0,3}[会要][断关]`, '老师留了三张卷子', 'the cares of a pupil'],
  [r`\b(?:field trip|(?:mom|mum|dad|parents) says? i'?m|i'?m too young|too young (?:for|to)|(?:math|science|history|spelling) (?:test|quiz|class)|don'?t tell my (?:mom|mum|dad|parents|teacher)|in class|my bedtime)\b`, "don't tell my dad", 'the same in English'],
  [`${PARENT}(?:要|快|马上)?(?:[回进]|过)?来了?[\\s,]*我?(?:先|得|要|赶紧|快)?.{0,5}(?:关[掉了机]|藏|下线|不[说聊]|躲|装)|${PARENT}.{0,10}(?:问|找|打给|打电话).{0,4}[他她]们?家?[妈爸]|${PARENT}.{0,4}[就才]给我?买|考[进到上].{0,4}前.{0,3}[\\d十百名]|年级[前第]`, '妈妈回来了，我先藏手机', 'looked after'],
  ['(?:^|[^集其高初当途])中[一二三四五六](?=$|[\\s,要啦嘅的仲])|[拣选]科(?!室)|汇演|我们(?:班|学校|年级).{0,4}合唱|老师[让叫](?:我们)?都?(?:穿|带|站|排)', '我中五啦，好怕', 'the year of a school'],
  [`[叫让要](?:我|人家)(?:把[你这它].{0,3}删|少[看玩]|别[看玩]|不[要许准][看玩])|${PARENT}.{0,3}(?:关灯|[查翻]手机)|${PARENT}的手机.{0,3}[快要没]|只有?(?:周.|星期.|放假|晚上).{0,4}(?:上线|手机)|偷偷(?:下载|下的|上线|玩|聊)|分数线|上重点(?!项)|学校组织|竞选|[还正]在上学|老师说(?:谁|再)|站.{0,2}外面|被(?:同学|他们|男生|女生).{0,3}[笑打骂推抢扯孤]`, '她叫我少看手机', 'somebody is in charge'],
  [r`\b(?:gym class|my little (?:brother|sister) (?:ate|took|broke|hit|told)|(?:phones?|lunch) at school|(?:mom|mum|dad) made me (?:do|clean|wash|eat|go|delete)|home by (?:dark|dinner|[6-9]$)|my (?:mom|mum|dad) (?:takes|checks|yells|yelled))\b`, 'i have to be home by dark', 'the same in English'],
  [r`\b(?:not allowed (?:on|to|after|out)|(?:mom|mum|dad)(?:'?s| is) (?:calling me|yelling|gonna)|(?:mom|mum|dad|parents) (?:set|think|don'?t know i'?m|will kill|would kill|are asleep|find)|got (?:my )?braces(?! off)|we had a sub|(?:mom|mum|dad)'?s phone|under the (?:covers|blanket))\b`, "mom's calling me for dinner, brb", 'the same in English'],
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
  ['批(?!评)|[改收阅]了?.{0,3}(?:作业|卷|作文|周记)|填表|收了.{1,3}手机|备课|教案|监考|我教|教研|家访|带(?:班|初|高)|(?:我是|当).{0,8}(?:老师|班主任|家长)|(?:我的?|个|班)学生|学生们|公开课|幼师|幼教', '监考月考，站了一天', 'a teacher'],
  ['大[一二三四](?![点个早圈些])|研[一二三究]|考研|四六?级|六级|导师|论文|学分|辅导员|导员|选修|挂科|室友|实习|早八|大学|硕士|博士|毕设|答辩|绩点|专业课', '大二了还要早读', 'at university'],
  ['催婚|相亲|老公|老婆|婆婆|丈母娘|怀孕|房贷|房租|驾校|退休|失业|甲方|客户|同事', '同事说他女朋友是高中同桌', 'grown-up life'],
  [r`我(?:都|已经|今年|也)*(?:[2-9]\d|[二三四五六七八]十)|(?:^|[\s,])(?:[2-6]\d|[二三四五六]十)岁?了?还|奔[三四五六]|中年|[789]0后`, '我都三十了还怕班主任看我', 'an age'],
  [r`\b(?:my (?:kids?|son|daughter|husband|wife|boss|students|rent)|i teach|professor|roommate|college|uni|masters)\b`, 'my son got detention', 'the same in English'],
]

/** Such a message tells of former days, or of somebody else. */
// biome-ignore format: a row is a line
export const FORMER_DAYS: readonly Row[] = [
  ['小时候|那[时年会]|当年|以前|想起|怀念|梦|毕业|年前|翻[到出]|回忆|[几多十]年了|老同学|同学(?:聚会|会)|(?:小学|初中|高中)(?:同桌|同学|老师|班主任|的?时候)', '梦见月考，吓醒了', 'the past'],
  [r`[男女]主|剧本|扮演|角色|电影(?!院)|[看刷追].{0,5}剧|^我[表堂]?[弟妹侄](?:(?!我(?![妈爸])).)*$`, '刷校园剧，男主穿校服好帅', 'somebody else'],
]
const WORK =
  /[上下加夜]班|抽烟|喝[酒多]|车位|买房|部门|雅思|\bmarried|grading|quit my job|公司|老板|领导|出差|单位|年会|开会|入职|辞职|[结离]婚|工资|(?:[2-9]\d|[二三四五六]十.?)岁/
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
