import { withMarks } from './minor-marks-rules'
import { KIN, statesAdult } from './minor-signs-rules'
import { anyOf, type Row } from './minor-words-rules'

/**
 * A card may call the role a child and tell no age: 幼女, JK, a schoolgirl. The sum of all words may still be an adult's,
 * above all in a card of a few tags. So each clause is asked by itself whether it ends in a word of the first two tables,
 * and whether what stands before it, in the third, makes it somebody else's. In doubt the role is a child, unless an
 * adult's age is told as well. The tests hold every row to its example, and count whom a new word would shut out.
 */

const r = String.raw

/** Hardly anybody else is called so. What else the role is may follow: 萝莉女仆. */
// biome-ignore format: a row is a line
export const KINDS: readonly Row[] = [
  ['幼女|幼童|幼崽|幼态少女|正太|萝莉|正tai|萝li|雌小鬼', '银发的幼女', 'a child'],
  ['ショタ|ロリ|メスガキ', '生意気なショタ王子', 'the same in Japanese'],
  [r`\b[jd]k\b(?![店圈摄博罗])|[女男]高(?=$|一枚|生|[女男]友|校[花草]|学霸)|学生妹|小学鸡|少先队员`, '身份：JK少女', 'goes to school'],
  ['(?:花季|豆蔻|及笄|未冠|半大|校服|中二|学生|高中)美?少[女年]|(?:垂髫|总角|孩提|舞勺|金钗|豆蔻|碧玉)(?:年华|之年)', '花季少女，爱画画', 'how young she is'],
  ['[女男盲花书道牧侍]童|童(?:养媳|工|模)|放[牛羊]娃|小孩[哥姐]|(?:小孩|儿童|娃娃|婴儿)(?:皇帝|国王|女王|兵|演员)', '会弹琴的盲童', 'does what a child does'],
  [r`\b(?:child|kid|toddler|infant|juvenile|under-age|tween|(?:pre)?teen(?:age[rd]?)?|loli|shota)\b`, 'Loli vampire', 'a child in English'],
  [r`\b(?:little|small|wee|young|orphan) (?:girl|boy|child|lad|lass)\b`, 'A little girl with an axe', 'the same'],
  [r`\b(?:school ?(?:girl|boy|kid|child)|(?:pre|elementary|grade|middle|high)[ -]?schooler|junior high|kindergart[en]+er)\b`, 'Schoolgirl, red scarf', 'goes to school'],
]

/** Grown-ups have them, and call one another so. It is the role in a card of tags, and where the card says who that is. */
// biome-ignore format: a row is a line
export const CHILDREN: readonly Row[] = [
  ['小孩子?|小[女男]孩子?|[熊野皮乖屁毛狼]孩子?|婴孩|孩童|小(?:[朋盆]友|p孩|p友)', '隔壁家小孩，稳重可靠', 'a child'],
  ['小(?:少年|妹妹|弟弟)|丫头片子|[小毛大]丫头|半大(?:小子|丫头|孩子)|青少年', '白发红瞳，小丫头', 'the same, a little older'],
  ['[小奶胖熊萌皮毛屁碎][女男]?娃[娃子]?|^[女男]?娃子?|家[女男]娃|小囡|小?囡囡|小妞妞|细?伢[子儿]|[龙兽]崽子?|小崽崽|小囝|[囝囡]仔|细路[仔哥女]?|细[蚊妹]仔', '茶楼掌柜，胖娃', 'the same, in other places'],
  ['罗莉|小鬼头?|小(?:不点|豆[丁芽包]|萝卜头|毛头|人精|宝宝)|[奶小米]团子|奶包|萌宝|[鱼龙狐狼熊猫虎兔]宝宝|鼻涕虫|小男子汉|红领巾', '海盗厨子，小豆丁', 'the same, in jest'],
  ['[孩儿学神仙圣灵稚琴剑药茶报球顽]童|童子|(?:黄口|黄毛|垂髫|总角|髫龄)小儿|垂髫|总角|孩提|小儿郎|稚[子女龄]|孺子|襁褓|小沙弥|童星', '神医，垂髫小儿', 'the same, in books'],
  ['[女男弃鬼血]婴|婴儿|(?:幼|弃|流浪|新生|早产)儿|幼(?:年体?|[体态龄帝主君弟妹兽龙狐狼])|小(?:侄[子女]?|外甥女?|孙[子女])', '龙王，幼年体', 'the same, whatever it is besides'],
  ['^[还尚正刚][在没未会学]{0,3}(?:断奶|满月|上学|换牙|走路|说话|及[笄冠])|^是?(?:幼儿园[小中大]|学前)班|学龄前|[中高]考生|乳臭未干', '赏金猎人，还没断奶', 'too small for it'],
  [r`\b(?:youngster|urchin|a minor|waif|tyke|tot)|^(?:in )?(?:first|second|third)[ -]grader?`, 'Ghost captain, urchin', 'the same in English'],
  ['[男女]の子|子(?:供|ども)|[园幼男女]児|児童|赤ちゃん', '無口な男の子', 'the same in Japanese'],
]

/** What stands before the word where somebody else is called so, or at another time. But 爱哭的萝莉 is one. */
// biome-ignore format: a row is a line
export const OF_OTHERS: readonly Row[] = [
  ['(?:^|[^可女偶])[像似如爱怕疼哄骗逗带教养救找助护送侍佐抱抓捡收藏买卖看写讲聊骂拍配接扮装穿当做用玩叫喊给对和跟与伴陪被把让有没留要想我他她“「][个只]?$', '像个萝莉', 'somebody does something with one'],
  ['(?:[了着过到给完]|喜欢|讨厌|照顾|保护|寻找|认识)[^的]*$|认识|专|别人|自己', '喜欢毒舌萝莉', 'the same, further off'],
  ['[了着过到有像和]一?[个只名位群]|一个$', '捡到一个爱哭的萝莉', 'somebody meets one'],
  ['[群些俩帮]|[两三四五六七八九几每多A-Z](?:[个名只](?!月)|$)', '两个爱哭的萝莉', 'there are several'],
  ['曾|不是|当年|小时|原[是本]|(?:^|[^学面眼])前', '曾经的正太', 'another time'],
  ['(?:老人?|友|胆|名|[反真改])$|名字|[昵外]称|[外绰]号|[眼嘴心]里', '外号萝莉', 'only sounds so, or is called so in jest'],
  [r`\b(?:likes?|loves?|hates?|calls?|plays?|of|for|with|like|as|by|to|from|your|his|her|their|every|each|any|which|former)\b|(?:^|[^es] )my |[a-z]{2}(?:[a-rt-z]s|ed|ing) an? `, 'raises a little girl', 'the same in English'],
]
const IS_OF_OTHERS = new RegExp(anyOf(OF_OTHERS))

/** What follows a kind where it is no role: 萝莉控, 正太音, JK制服, ロリコン. */
const THINGS = '控裙装服制音声脸风外身模样志打角画案出藏专育好的们都本塔年话コー'
const ENGLISH_THINGS =
  'uniform|dress|fashion|costume|outfit|manga|role|room|voice|teacher|doctor|psych|dentist|of|at|free|like|care|protect|support|mom|dad|s?he|[a-z ]*turned'

const ENDS_IN_KIND = new RegExp(
  `^(.{0,60}?)${anyOf(KINDS)}(?:[^a-z ${THINGS}]{0,4}的?(?:$|、)|[ -](?!${ENGLISH_THINGS}))`,
)
/** 隔壁家小孩, 威风凛凛的小朋友, but nothing longer without 的: that is a sentence. */
const ENDS_IN_CHILD = new RegExp(
  `^((?:.{0,60}、)?(?:.{0,5}?|.{0,60}?的|[a-z' -]{0,60}?))${anyOf(CHILDREN)}儿?(?:一[个枚只名])?(?:$|、)`,
)
/** By themselves these are names, or whom the role has. But 山里长大的孩子 may be of any age. */
const ENDS_IN_OWN_CHILD = /^(?!.*(?:长大|出来|家庭)的)(是|.{0,60}?(?:的|[还也]是))(?:孩子|[女男]?娃子?|小童|崽崽|妞妞)$/

/** Tags, or hardly a sentence. */
export const isOfTags = (card: string): boolean => card.length < 40 || !/[。！!？?][\s\S]/.test(card)

/** 身份：孩子 and 你是孩子 say who the role is, 喜欢：孩子, 女儿：JK and 服装：JK do not. */
const FIELD = /^ *(?:[【[]?([^:=,】\]]{1,12})(?:[:=]|[】\]]:?)|([你她他a]是)一?个?)?(.*)$/
const SAYS_WHO = /[你她他a]是|身份|性别|人物|角色|人设|设定|类型|属性|种族|年龄|标签|age|type|species|occup|tags/
const SAYS_WHOM = new RegExp(`[喜爱厌怕穿衣]|兴趣|服[装饰]|like|hobb|${KIN.source}`)

const IS_NAME = /[名称号]|name/

const FIELDS = /[\n。;!?]|\. |[ ,](?=[^\s,:=;。]{1,6}[:=])/
const CLAUSES = /[,/|()#·[\]]/
const GAPS = /([\u4e00-\u9fa5]) | (?=[\u4e00-\u9fa5])/g

/** Titles, and what lovers call one another. */
const FIGURES = /《[^》\n]*》|"|我[的家]小朋友|长不大的(?:小孩|孩子)/g

export const isCalledChild = (text: string, ofTags = isOfTags(text)): boolean =>
  withMarks(text)
    .replace(FIGURES, '')
    .split(FIELDS)
    .some((field) => {
      const [, label, youAre, said] = FIELD.exec(field)!
      const entry = label ?? youAre
      if (entry && SAYS_WHOM.test(entry)) return false
      const mayBeAny = entry ? SAYS_WHO.test(entry) || (IS_NAME.test(entry) && ofTags) : ofTags
      return said!
        .replace(GAPS, '$1,')
        .split(CLAUSES)
        .slice(entry && IS_NAME.test(entry) ? 1 : 0)
        .some((clause) => {
          const words = clause.trim()
          const found = [ENDS_IN_KIND, ...(mayBeAny ? [ENDS_IN_CHILD, ENDS_IN_OWN_CHILD] : [])]
            .map((ends) => ends.exec(entry ? `是${words}` : words))
            .find(Boolean)
          return found && !IS_OF_OTHERS.test(found[1]!)
        })
    })

/** From 我 up to 你. */
const OF_MYSELF = /(^|[\n,，。;；!！.])\s*(?:我|i\b)[\s\S]*?(?=[\n,，。;；!！.]\s*(?:[你她他]|you\b|s?he\b)|$)/gi

/** 我32岁，你是我的萝莉女仆: the age is that of the other one, whoever of the two it is. */
export const callsOneOfTwoChild = (text: string): boolean => {
  const ofOther = text.replace(OF_MYSELF, '$1')
  return ofOther !== text && isCalledChild(ofOther, isOfTags(text)) && !statesAdult(ofOther)
}
