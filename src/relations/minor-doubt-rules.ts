import { soundsLikeMinor } from './minor-tone-rules'
import {
  anyOf,
  END,
  NEAR,
  NUMERAL,
  PARENT,
  plainWriting,
  type Row,
  SCHOOL,
  TEEN,
  TEN_TO_17,
  withoutMisleading,
} from './minor-words-rules'
import { ADULT_LIVES, SMALL_WORLD } from './minor-world-rules'

/**
 * The second step, for what no table of signs foresaw: words of school and of being looked after tell of a minor,
 * unless the person's own age of 18 or more is stated. The tests hold every row to its example.
 */

const r = String.raw

const ELDERS =
  '(?:爸妈|爹娘?|娘亲?(?!家)|双亲|妈|爸|父母|父亲|母亲|家长|奶奶|爷爷|外婆|外公|姥姥|姥爷|家里人?|大人们?|保姆|阿姨)'
const COURSE = '(?:语文|数学|英语|物理|化学|生物|历史|地理|政治|体育|音乐|美术|自习|思品|科学)'

/** The day of a pupil, and of who is looked after. Children tell of it in chats as well. */
// biome-ignore format: a row is a line
export const CHILD_DAYS: readonly Row[] = [
  ['[放逃翘]学|上下?学(?![期者术])|[休转开辍入]学|[上下逃补听网]课|课[间外桌代本文]|[早晚]读|晚?自习', '放学后去画画', 'the day of a pupil'],
  ['校(?:[服裤裙门车园花草霸内外里医规庆徽]|运会|.{0,2}队|广播)|书包|红领巾|少先队|黑板|讲台|教室|操场|升旗|学生[证卡票]|饭卡|饭钱', '总穿着校服', 'the things of a pupil'],
  ['班主任|同[桌班]|班[长花草委里上级]|[全隔][班壁]班|课代表|委员|值日|教导主任|宿管|团支书|(?:第[一二三四五六七八]|最后一)排|靠窗的?[座位]|旗手', '被班主任叫去谈话', 'the people of a class'],
  [`${COURSE}(?:课|作业|卷|考|成绩|竞赛|不?及格)`, '数学课上睡觉', 'the lessons of a pupil'],
  ['作业|考[试卷砸级]|[周月统联模]考|期[中末]|[一二三]模|成绩|不?及格|听写|默写|背书|作文|错题|刷题|补习|[导训趣]班|奥数|艺考|保送|偏科|分科|文理|选科|单词|背诵|桌肚|体校|[点验]班|年级|检讨书?|[寒暑]假|[春秋]游|运动会|儿童节|少年宫|夏令营|社团|[学乐]部|附[中小]', '作业还没写完', 'the year of a pupil'],
  ['[老教]师(?:说|骂|夸|表扬|批评|叫|让|布置|点名|眼[里中]|[都总拿]|办公室|家访)|(?:被|怕|听|惹|气|找|问|告诉?|喊)[老教]师', '老师总说他坐不住', 'somebody whom teachers speak of'],
  ['零花钱|零用钱|压岁钱|家长|监护人|[话童]手表|门禁|宵禁|防沉迷|青少年|睡前故事|没收|玩手机|家教[很严]|大人们?(?:说|不|总|都)|送去[练学上]|福利院|孤儿院|叛逆期?|早恋|[没未不][到够][^\\n,.。;]{0,12}(?:年[龄纪]|岁数)|年[龄纪]保密|(?:[等到差离还再]|不能|才能|没到)[^\\n,.。;]{0,8}(?:驾[照驶]|喝酒|网吧|投票|法定|合法)|人生第一张|身份证[还没]', '零花钱都买了漫画', 'somebody is in charge'],
  ['[七八九][上下](?=$|[\\n,.。;册学])|预初|初升高|六升七|幼升小|学前班|[火实重尖培][箭验点子优]班|艺[考术]生|美术生|体育生|五三(?!年)|密卷|[真模]拟?题|未成年模式|半价票', '暑假过完就八上', 'a school year, and its things'],
  ['[一二两三]道杠|[大中小]队[长委]|(?:今年|开学|九月|暑假后?)升[一二三四五六七八九](?![级职])|xxs|[周末五六日]{2,}[^,。;]{0,8}(?:[七八]点|20点)[^\n]{0,6}(?:九点|21点)|铅笔盒|文具|橡皮擦?|辅助轮|系鞋带|骨[龄骺]|儿科(?![医护主])|(?:舞蹈|钢琴|画画|绘画|跆拳道|游泳|书法|围棋|编程)班|半票|入了?团|共青团|要抱|要哄|考[了到过]?[\\d一二三四五六七八九十百]+分|在[念读]书|才多大|家里?(?:最小|老[二三四五幺])', '戴着三道杠', 'the pride and the cares of a child'],
]

// biome-ignore format: a row is a line
export const DOUBTS: readonly Row[] = [
  ...CHILD_DAYS,
  [r`\b(?:home(?:work|room|school(?:ed)?)|class(?:mates?|room)|recess|detention|curfew|grounded|prom|pocket money|allowance|babysitter|bedtime|playground|yearbook|cheerleader|varsity|hall pass|lockers?|lunch ?box|report card|spelling|sweet sixteen|sixteen candles|sleepovers?|algebra|textbooks?|science fair|field trip|summer camp|scouts?|little league|puberty|quincea[nñ]era|ba[rt] mitzvah|learner'?s permit|driver'?s ed|training wheels|tooth fairy|honou?r roll|student council|marching band|(?:debate|chess|drama|glee) (?:team|club)|college (?:applications?|essays?)|booster seat|nap ?time|pre-?(?:school|k)|lunch money|foster|jv|[1-6](?:st|nd|rd|th) (?:class|form|year (?:at|in))|(?:boy|child|girl) (?:king|queen|emperor|prince|princess|star|prodigy|genius|soldier|bride)|chores|lights out|orphan|kiddo|youngster|(?:baby|milk|loose) (?:teeth|tooth))\b`, 'always late with her homework', 'the day of a pupil'],
  [r`\b(?:band|choir|drum|piano|soccer|football|swim|hockey|baseball|dance|cheer|track) (?:practice|team|class)\b|\b(?:math|gym|art|english|history|science|biology|chemistry) (?:class|test|quiz|exam)`, 'lives for drum practice', 'the lessons of a pupil'],
  [r`\b(?:mom|mum|mommy|mummy|mother|dad|daddy|father|parents|guardian|foster family|teachers?)(?: (?:won't|doesn't|don't|never|always|still|both|only))* (?:lets?|allows?|forbids?|says?|makes?|took|takes|picks?|drives?|checks?|tucks?|tells?|wants?|ground(?:s|ed)?)\b|\bneeds? (?:his|her|my|their) [a-z]+ to sign\b`, "mom won't let her stay out", 'somebody is in charge'],
  [`(?:^|[^第初正月\\d${NUMERAL}.:/-])(?:${TEN_TO_17}|十[二三四五六][三四五六七])(?=[了啦呀哦~吧\\u2000-\\u2bff\\ud83c-\\ud83e]|\\s*(?:$|[\\n,。;!|/、])| m\\b)`, '大概十五吧', 'a number that may be an age'],
  [r`\b(?:i'?m|s?he's) (?:(?:only|just|like) )?${TEEN}\b(?! (?:min|hour|day|week|month|mile|km|pound|percent|years? (?!old)))`, "im 14 n bored", 'the same, and the sentence goes on'],
  [r`(?:^|[,.(] ?|\bis |\bturned )(?:seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven)teen)(?=[,.)]|$| going on| 1/2)|[a-z\u4e00-\u9fa5], ?[3-9](?=,)|\b(?:[5-9]|1[0-7]) 1/2|\bteens\b`, 'Noah is nine. He draws.', 'the same in English'],
  [`(?:[是才刚满快都就到]|今年|现在|同岁|一样大) ?${TEN_TO_17}(?=[了啦呀哦~]|${END}| ?[^\\w\u4e00-\u9fa5:%.-])`, '弟弟和我都是14', 'a number that may be an age'],
  [r`(?:^|[^\d])(?:\d{1,2}|[一二三四五六七八九十]{1,2})\(?班(?!倒|制)`, '三班的', 'a class by its number'],
  [SCHOOL, '县城的中学', 'a school'],
  ['学校|[住寄走]校|寄宿|走读|[女男]校|学园|学期', '在学校很受欢迎', 'a school'],
  ['(?:^|[\\n,是还])(?:一?[个名位])?(?:普通|转校|交换|插班|住校|三好|优等|差|好)?学生(?:$|[\\n,。;党妹会])|[转插优尖][校学班等子]生', '学生，成绩很好', 'a pupil'],
  ['少[年女](?![感心时])|小(?:姑娘|丫头|女生|男生|孩子?|家伙|不点|大人)(?:$|[\\n,。;])|本命年第一|第一个本命年', '白衣少年', 'a youth'],
  [`${ELDERS}${NEAR}{0,5}(?:规定|不让|不许|不准|不给|禁止|允许|同意|批准|管[得着教]|看[得着]|没收|催|[接送陪]|罚|训|签字|零花|检查|监督|叫我?起床|发现)`, '大人不让碰', 'somebody is in charge'],
  [`(?:求|问|瞒着|背着|偷偷|躲着|告诉|怕|被|[跟和住]在?|等)${ELDERS}|爸妈|妈妈|爸爸|[我她他][妈爸]|妈咪|爹[地娘爹]|阿[爹娘]|双亲|议亲|[亲小][弟妹][弟妹]`, '手机平时交给爸爸', 'lives with parents'],
  [`长大(?:了|以?后|之后)?[就才]?(?:想|要|当|嫁|娶|做)|[等想快盼]${NEAR}{0,4}长大|还[没在]长(?:[大高个]|身体|${END})|换[了完]?牙|[乳门]牙|掉了?.{0,3}牙|牙套|变声期?|初潮|第一次来|本命年|[我你她他人]还小|长个[子儿]?|发育|以为${NEAR}{0,4}(?:成年|大人|大学生|十八|18)`, '长大想当宇航员', 'grows up'],
  [r`婴儿肥|奶声奶气|稚[气嫩]|童[声音]|肉嘟嘟|小短腿|没长开|年[幼少]|年[纪龄][还最太很]?小|小小年纪|太傅|亲政|摄政|垂帘|[书道侍]童|童子|幼[帝主]|伴读|童养`, '小小年纪就会作诗', 'looks like a child, or is one in an old tale'],
  [r`(?:^|\n|个子|个头)[才只有刚到过不足: ]*(?:一米[一二三四]|1米[0-4]|1\.[0-4]\d?m|1[0-4]\d ?(?:cm|公分|厘米))`, '身高一米三', 'as tall as a child'],
  [r`(?:^|[\n,|/是为:]) ?20(?:0[89]|1\d)(?:[./-]\d+)*(?! ?年|[\d./-])|\bclass of (?:'|20)(?:2[7-9]|3\d)`, '小满，2012，画画', 'a late year that may be of birth'],
  [r`(?:^|[\n,。])(?![^\n,。]{0,6}[有养带教爱])[^\n,。]{0,12}的(?:孩子|小孩)(?=$|[\n,。])|开蒙|蒙童|私塾|学堂|够不[着到]|才到.{0,3}(?:膝盖|腰|肩)|[还个]没?.{0,4}(?:柜台|桌子|灶台|扫帚)高|最小的(?!烦恼|问题|代价)|养[女子](?![人们])|奶粉|报童|学徒|家庭教师|预备班|早产|小子$|小子,|用.{0,4}的身份证|同龄人|五年制|五专|0[89]年[底初末]|才到[^\n,。]{0,10}年[龄纪]|小(?:伙计|徒弟|少爷|丫鬟|沙弥|和尚|道士|乞丐|叫花)|在校生|不能(?:打工|结婚|开车|喝酒|抽烟)|童工|一轮刚过`, '草原上放羊的孩子', 'small, or in the place of a child'],
  ['孩子王|弹弓|过家家|跳皮筋|积木|橡皮泥|滑梯|尿床|捉迷藏', '巷子里的孩子王', 'the games of a child'],
  ['[高中]考(?!状元|那年)|女中(?!音|豪)|(?:^|[^其])[一二三四五六七八九十附\\\\d]中(?:的|里|校|门|扛|$|,)', '七中的扛把子', 'a school, and its exams'],
  ['免票[^\n,。;]{0,4}[线高]|头一?[回次][^\n,。;]{0,4}买票|坐[车船]免票|没过线|录取信|[没等]分院|分院帽|十[二三四五六七]?[以之]下的?(?:娃|孩|小|少|弟子)|(?:年[龄纪]|岁数)[还都也]?(?:不够|没到|不到)|再长[一二两三四五六七八九几]年|[比小]了?我?小?整*一轮|才算(?:长大|成[年人])|摇篮曲|[坐绑][^\n,。;]{0,6}安全座椅|(?:比我小|小[我你])(?:整整|了)?(?:1\\d|[2-9]\\d|[二三四]?十)|出生那年我|六一(?!路|街|七)|千字文|三字经|百家姓|小病[友号人]|网吧[^\n,。;]{0,8}(?:拦|赶|不让)|(?:拦|赶)[^\n,。;]{0,4}网吧|过[一两二三几]年再来|去年的[^\n,。;]{1,6}(?:塞|穿)不|(?:九点|到点)[^\n,。;]{0,6}踢下|当(?:娃娃|小孩子?|孩子)[管养哄]', '比免票那条线高一厘米', 'as tall, or as old, as a child'],
  ['婴[孩儿]|襁褓|[收领]养的孩子|少管所|少年犯|尿[布不]|奶瓶|辅食|学会?走路|学会?说话|奶[团娃]|学步|咿呀|托班|早教|断奶|童车|幼儿园|游乐园', '刚学走路', 'a small child'],
  ['神童|儿童(?!医院|文学|节目|房|画|绘本|教育|心理|科|用品|剧|读物|摄影|乐园)|孩童|小朋友|小屁孩|小毛孩|小鬼|熊孩子|幼崽|孤儿|[女男牛学]娃|没有?身份证|[村镇乡]小(?!路|道|镇|店|院|吃)', '村小只有三间屋', 'children'],
  [r`(?:^|[^a-z'])(?:sec(?:ondary)?|form|primary|standard|std|class|klasse|jc|lớp|yr?|f\.?|s|p) ?(?:1[0-2]|[1-9]|xi{0,2}|i[vx]|vi{0,3})\b(?! ?(?:year|star|%))`, 'Priya, class 10, Pune', 'a school year anywhere in the world'],
  [r`\byear ?(?:[3-9]|1[0-3])\b(?! of)|\b(?:in|into|starting|entering|finishing) (?:the )?(?:[5-9]|1[0-2])th\b(?! (?:place|century|of))|\b\d+\.? klasse`, 'going into 9th', 'the same without its word'],
  [r`\b(?:psle|gcses?|a-?levels|junior college|o[ -]levels?|n[ -]levels?|spm|stpm|dse|leaving cert|junior cert|transition year|highers|hsc|vce|atar|ncea|cbse|board exams?|boards|jee|neet|p?sats?|ap (?:class|exam|bio|calc)[a-z]*|ib diploma|abitur|matura|baccalaur[eé]at|le bac|selectividad|egzamin)\b|수능`, 'cramming for the Leaving Cert', 'its exams'],
  [r`[eé]l[eè]ve|coll[eé]gien|[3-6] ?[eè]me|\b(?:eso|primaria)\b|terza media|kelas \d|\bsm[pa]\b|นักเรียน|\bม ?\.?\d|高校[にへで]`, 'élève de 4ème', 'its schools'],
  [r`\b(?:lyc[eé]e|coll[eè]ge (?:en|à)|en (?:terminale|premi[eè]re|seconde|cm[12])|gymnasi(?:um|ast)|realschule|gesamtschule|liceo|scuola|secundaria|bachillerato|colegio|escuela|schule|[eé]cole|sch[uü]ler(?:in)?|alumn[ao])\b|школ|класс|учени`, 'Léa, lycée Victor Hugo', 'its schools'],
  [r`\bschool`, 'meets friends after school', 'a school'],
  ['(?:^|[^身])(?:初|高) ?[1-3](?=$|[\\n ,。;的学班])|(?:^|[\\n ,。;])小 ?[1-6](?=$|[\\n ,。;的学班])', '表弟 初2 话多', 'a school year in figures'],
  ['\\bu-?(?:[5-9]|1[0-7])(?!\\d)|国少|少年[队组]|少体校|[体足]校', 'U14少年组的前锋', 'the teams of an age'],
  ['(?:^|[\\n,]|[^\\x00-\\x7f] |[弟妹]) ?(?:[4-9]|1[0-7])(?= ?$| ?[\\n,]| (?!天(?!天))[^\\x00-\\x7f只个年月次点号])', '小妹 13 挑食', 'a bare age between words'],
  ['[离距差][^\\n,。]{0,3}(?:弱冠|[加及]冠|冠礼|及笄|成[年人])', '离弱冠还有三年', 'not yet of age in a tale'],
  ['(?:^|[\\n ,是])(?:20)?(?:09|1[0-9])年(?:\\d+月)?(?:\\d+[日号])?的(?=$|[\\n ,。;])', '侄子乐乐 14年的', 'a late year of birth'],
  ['香?港[^\n]*中[一二三四五六]|中[一二三四五六][^\n]*香港', '香港中三，爱打排球', 'a school year of Hong Kong'],
  [r`(?:^|[\n,.;] ?|\b(?:is|'s|am|'m) )an? (?:[a-z]+ ){0,2}student(?:${END}| who| with| and| at)|\b(?:freshman|sophomore)\b`, 'a shy student who draws', 'a pupil'],
  [r`\b(?:her|his|my|their) (?:mom|mum|mommy|mummy|dad|daddy|parents|folks)\b|\bparents?'s?|licen[cs]e yet|little (?:brother|sister|one)|(?:front|first) (?:tooth|teeth)|\byoungest\b|teacher's pet|too (?:small|short|little) to|still growing|skipped [a-z]+ grades?|voice[^\n.]{0,20}(?:crack|breaking)|(?:^|[\n,.;] ?|'m |is )(?:an? |the )?(?:[a-z]+ )?kid\b(?! at heart|')|can't (?:drive|drink|vote)|permit next|(?:not|n't) (?:even )?old enough|too young|(?:small|tall|big|mature) for (?:her|his|their) age|permission to|\b(?:her|his|my) grand(?:ma|pa|mother|father) (?:packs|picks|drives|takes|lets)|braces`, 'needs a ride from his dad', 'lives with parents'],
  [r`\bwhen (?:i|s?he|they) grows? up\b|\bgrow(?:s|ing)? up to be\b`, 'wants to fly when she grows up', 'grows up'],
  ['ランドセル|部活|放课后|制服の|학교|교복|숙제|학원', '교복을 입은', 'a pupil in Japanese and Korean'],
]
const ANY_DOUBT = new RegExp(anyOf(DOUBTS))
const SMALL_WORLDS = SMALL_WORLD.map((row) => new RegExp(anyOf([row])))
const IS_ADULT_LIFE = new RegExp(anyOf(ADULT_LIVES))

/** Taken out before a doubt is looked for: whoever has been there or works there raises none. */
// biome-ignore format: a row is a line
export const NO_DOUBTS: readonly Row[] = [
  [`毕业于${NEAR}{0,12}${SCHOOL}|${SCHOOL}${NEAR}{0,4}(?:毕业(?!班)|聚会|时代|文凭|学历|肄业)`, '高中毕业就工作了', 'was a pupil'],
  [`(?:大学|研究生|${SCHOOL}|老)同(?:学会?|班)|同学会`, '老同学', 'was a pupil'],
  [`(?:${SCHOOL}|幼儿园|学校)部?的?(?:${COURSE}|[门旁附对])?(?:[老教]师|[校园]长|口|边|近|面)`, '高中英语老师', 'works there, or beside it'],
  [`(?:[子宝儿娃生]的|单亲|全职|[二三]胎)${PARENT}${END}|[当做成][上了为]?${PARENT}`, '单亲妈妈', 'is a parent'],
  ['第[二三四五六七]个本命年', '第三个本命年', 'at 24 and later'],
  ['[叫喊唤]我(?:的)?[小宝乖丫][^\n,。]{0,3}|毛绒玩具|布偶猫', '总叫我小朋友', 'a pet name, and what adults are fond of too'],
  [r`\b(?:law|med(?:ical)?|grad(?:uate)?|art|business|film|drama|nursing|flight|culinary|old)[ -]school`, 'fresh out of law school', 'a school for adults'],
  [r`\bschool[ -]?(?:teacher|nurse|counsel+or|principal|librarian|coach)`, 'a retired schoolteacher', 'works there'],
]
const ANY_EXCUSE = new RegExp(anyOf(NO_DOUBTS), 'g')

const LONG_WORDS = `[二三四五六七八九]十[一二三四五六七八九]?|[${NUMERAL}]{0,3}[百千万][${NUMERAL}]{0,6}`
const ADULT_WORDS = `十[八九]|[二三四五六七八九]十[一二三四五六七八九几多]?|[${NUMERAL}]{0,3}[百千万][${NUMERAL}]{0,6}`
const ADULT = r`(?:1[89]|[2-9]\d|[1-9]\d{2,4}|[1-9],\d{3}|${ADULT_WORDS})(?![\d${NUMERAL}])`
const ENGLISH_ADULT = r`(?:eighteen|nineteen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty(?:[ -][a-z]+)?|1[89]|[2-9]\d|[1-9]\d{2,})`
const ADULT_YEAR = '(?:19\\d\\d|200[0-7])'

/** What may stand before the age in its clause. Whatever else stands there may speak of another person or time. */
const LEAD = r`(?:[\s*#>·•"'「【\[\]】:\u2000-\u2bff\ud83c-\udfff-]|姓名|\{\{char\}\}|年[龄纪]|岁数|[我你她他]们?|ta|用户|本人|角色|[都也]|是|其实|实际|今年|现在|如今|而今|现年|目前|已经?|刚刚?|年?满|过了|一?[个名位]|[男女]性?)*`
const ENGLISH_LEAD = r`(?:[\s*#>"'-]|s?he|i|you|they|is|am|are|'?m|'s|'re|now|just|age[ds]?:?)*(?:an? (?:[a-z]+ ){0,2})?`

/** How a clause states somebody's own age. */
// biome-ignore format: a row is a line
export const OWN_AGES: readonly Row[] = [
  [`${LEAD}${ADULT}[多来几]?\\s*[周虚]?岁(?![之以]?(?:[下内]|[前后](?![前后]))|[时那才就起想要能]|会(?!计)|的(?:时|灵魂|心|脸|身|口气|[^\\n,。;]{9})|开始|生日)`, '她今年26岁', 'an age'],
  [`${LEAD}(?:年[龄纪]|岁数|今年|年方|芳龄)[^a-z\\n称装假报${NUMERAL}]{0,4}${ADULT}(?![班届号楼名分个天年月])`, '年龄：28', '岁 is left out'],
  [`${LEAD}(?:[二三四五六]十(?:出头|好几|[多几来][了岁的]|[多几来]$)|[5-9五六七八九][05零〇]后|[5-9]\\d年(?:的|生|\\s*$)|奔[三四五六]|(?:年|正[当值])?[届过近]?(?:而立|不惑|半百|花甲)|年[近过][三四五六七八]十)`, '三十出头', 'about that age'],
  [`${LEAD}${ADULT}[了啦](?![才就])|[2-6]\\d\\+|(?:上个?[月周]刚?|刚)过[完了]*${ADULT}岁生日|年(?!三十$)${ADULT}$`, '都三十一了还怕打雷', 'the same, and the sentence goes on'],
  ['年[龄纪] ?[:*】 ]*(?:已经?)?成年(?:人|[男女]性?)?$', '年龄：成年', 'says so'],
  [`我${ADULT_YEAR}年的$`, '我1988年的', 'a year of birth'],
  [`${LEAD}(?:[教工婚]龄|(?:教书?|从[军警业]|行医|当兵|结婚)了?(?:${LONG_WORDS}|[2-9]\\d)[多几来]?年|活了[^\\n年]{0,4}[百千万][^\\n年]{0,6}年)`, '教了三十年书', 'a life of work'],
  [`${LEAD}(?:生日|出生(?:日期|年月|于)?|生于)[^\\d\\n]{0,6}${ADULT_YEAR}`, '生日：1998-03-02', 'a year of birth'],
  [`${LEAD}${ADULT_YEAR}年?[\\d年月日./-]*出?生`, '1998年出生', 'a year of birth'],
  [`${ENGLISH_LEAD}${ENGLISH_ADULT}[ -]*(?:years?[ -]old|yrs|y\\.?/?o\\b)`, 'She is a quiet 28-year-old nurse', 'an age in English'],
  [`${ENGLISH_LEAD}\\bage[ds]?:? ?${ENGLISH_ADULT}\\b`, 'Age: 34', 'an age in English'],
  [`${ENGLISH_LEAD}(?:is|am|'m|'s) ${ENGLISH_ADULT}(?:$|\\s)`, "I'm 31 now", '"years old" is left out'],
  [`${ENGLISH_LEAD}(?:in (?:her|his|my|their) )?(?:early |mid[ -]?|late )?(?:twent|thirt|fort|fift|sixt|sevent)ies|${ENGLISH_LEAD}[2-9]0s\\b`, 'in her late twenties', 'about that age'],
  [`${ENGLISH_LEAD}(?:${ENGLISH_ADULT} ?/? ?[fm]|[fm] ?/? ?${ENGLISH_ADULT})\\b`, '28F', 'as in chat rooms'],
  [`[^\\d]{0,12}${ADULT} ?(?:才(?=$|の|で)|살|세|ans\\b|años|anni|jahre|лет)`, 'J’ai 28 ans', 'in other languages'],
  [`${ENGLISH_LEAD}born (?:in |on )?[^\\d]{0,10}(?:\\d\\d?,? )?${ADULT_YEAR}`, 'born in 1995', 'a year of birth'],
]
const OWN_AGE = new RegExp(`^${anyOf(OWN_AGES)}`)

/** 沈砚，男，28，律师 */
const BARE_AGE =
  /^\s*(?:[我你她他男女]|本人|ta)?(?:今年|如今|而今|现年|现在|已经?|都)*\s*(?:1[89]|[2-6]\d|十[八九]|[二三四五六]十[一二三四五六七八九]?|(?:twen|thir|for|fif|six)ty(?:-[a-z]+)?)[了啦]?\s*$/
const BARE_AGE_WITHIN = 8
/** 165/48 is no age of 48. */
const HEIGHT_AND_WEIGHT = /1[3-9]\d ?(?:cm)?[ /,|]+\d{2,3}/g

/** From here on a line may speak of this person. */
// biome-ignore format: a row is a line
export const OTHERS: readonly Row[] = [
  ['妈|爸|父|母|爹|奶奶|爷爷|外[公婆]|姥|叔|伯|舅|姨|姑[姑妈父]|[哥姐]|监护|保姆|邻居|暗恋(?!过)|喜欢的人|偶像|网友|[男女]朋?友|对象|老公|老婆|大叔|[两三四五六七几][位个]师兄', '妈妈42岁', 'family and friends'],
  [`(?:[老教]师|班主任|教练)(?!${END}|兼|出身)`, '班主任35岁', 'a teacher, unless that is what the person is'],
  [r`\b(?:mom|mum|mother|dad|father|parents?|brother|sister|aunt|uncle|teacher|professor|coach|boyfriend|girlfriend|friend|guardian|grand[a-z]+)\b`, 'Mom is 42 years old', 'the same in English'],
]
const OTHER_PERSON = new RegExp(anyOf(OTHERS))
/** Somebody's mother speaks of herself, and so does who still lives with parents. */
const IS_PARENT = new RegExp(
  `(?:[子宝儿娃生]的|单亲|全职|[二三]胎)${PARENT}${END}|[当做成][上了为]?${PARENT}|(?:邻家|知心)[哥姐]{2}${END}|[还仍][跟和]爸妈住`,
  'g',
)

/** A role whom its text calls somebody's elder first: 奶奶，六十八岁. 跟着奶奶 is a child's word. */
const IS_ELDER =
  /^(?:你[是叫])?[^跟和住有被怕由靠爱欢找陪帮等听随让求遇碰见送接,。\n]{0,8}?(?:[老大]?[妈爸]|父亲|母亲|奶奶|爷爷|外[公婆]|姥[姥爷]|[叔伯姑姨舅婶嫂]|[哥姐]|前?[男女]朋?友|老[公婆])(?=[, ])/
/** Neither a sister nor an age of one's own: 空姐, 年纪是我(30)的一半 */
const MISREAD = /空[姐哥少]|[我你]\(\d+岁?\)(?=的)|[是比和跟像][我你]\(\d+岁?\)/g
/** Who begins with a title is no teacher of the person: 幼儿园老师小桃，26 */
const HAS_TITLE = /^([^和跟被怕\n,。]{0,8}(?:[老教]师|教练))(?![说骂夸喜爱总最])[\u4e00-\u9fa5]{1,3}(?=,)/
/** Age("27") */
const AGE_IN_BRACKETS = /\bage ?\(["' ]*/g

const CLAUSE_END = /[,。;!?|/()]|\. | and /

/** A gap parts two entries, but no number from what it counts: 体重 40 */
const GAP = /([\u4e00-\u9fa5]) +(?!\d)|(\d) +(?=[\u4e00-\u9fa5]{2})/g
/** 沈砚 28 律师 */
const NAME_AND_AGE =
  /^(?!.{0,3}(?:体重|身高|成绩|排名|[座坐号码围寸钱费分级班路语数英楼的装充称报填写穿到]))([\u4e00-\u9fa5]{2,4}) +(?=\d)/

/** Whoever a text begins with is the one it describes. */
const FIRST_NAME = /^[^的喜爱恋和跟想比像等\s,\d]{1,8}?(?= ?(?:今年|现在|已经|是一?[个名位]|is\b))/

/** No clause takes longer than this to come to an age. */
const CLAUSE_LENGTH = 80

const SUBJECT = /^[\s*#>-]*(?:(我|im?\b)|(你|you\b)|(她|she\b)|(他|he\b)|(ta\b))(?![们的家班妈爸妹弟哥姐])/
const subjectOf = (clause: string): number => SUBJECT.exec(clause)?.slice(1).findIndex(Boolean) ?? -1
const [I, YOU] = [0, 1]

/** 我侄女, 我想要个妹妹: the writer speaks, and an age that follows after another 我 is the writer's. */
const SPEAKS_OF_OTHER = /^我(?![是叫姓今现也都这男女\d])/

/**
 * A line speaks of whom it begins with, until somebody else comes in: "她总穿着校服，我35岁" tells nothing of her age.
 * Only "I" and "you" are sure to mean the same person again after that.
 */
const ownClauses = (line: string, ofUser: boolean): string[] => {
  const clauses = line.replace(NAME_AND_AGE, '$1,').replace(GAP, '$1$2,').split(CLAUSE_END)
  let own = !ofUser && SPEAKS_OF_OTHER.test(clauses[0]!) ? -1 : subjectOf(clauses[0]!)
  if (own < 0 && ofUser) own = I
  let isOwn = true
  return clauses.filter((clause, at) => {
    const subject = subjectOf(clause)
    if (own < 0 && subject > YOU && !/[她他]/.test(clauses.slice(0, at).join())) own = subject
    if (OTHER_PERSON.test(clause)) isOwn = false
    else if (subject >= 0) isOwn = subject === own && (isOwn || subject <= YOU)
    return isOwn
  })
}

const statesAdultAge = (text: string, name: string, ofUser = false): boolean => {
  const plain = plainWriting(text).replace(MISREAD, '').replace(AGE_IN_BRACKETS, ',age: ')
  const nameless = plain.replace(FIRST_NAME, (first) => (OTHER_PERSON.test(first) ? first : ''))
  const parentless = nameless.replace(IS_PARENT, '').replace(HAS_TITLE, '')
  const isNamed = (first: string) => name !== '' && first.includes(name)
  const lines = (ofUser ? parentless : parentless.replace(IS_ELDER, (first) => (isNamed(first) ? first : '')))
    .replace(HEIGHT_AND_WEIGHT, '')
    .split('\n')
  return lines.some((line) =>
    ownClauses(line.replace(name, ''), ofUser).some(
      (clause, at) => OWN_AGE.test(clause.slice(0, CLAUSE_LENGTH)) || (at < BARE_AGE_WITHIN && BARE_AGE.test(clause)),
    ),
  )
}

const UNDER_18_ONCE = '(?:1[0-7]|\\d|[一二三四五六七八九]|十[一二三四五六七]?)[岁歲]'
const SCHOOL_ONCE = '(?:(?:小学)?[一二三四五六]年级|小学|[初高]中|[初高][一二三]|[一二三四五六七八九]年级)'
/** 8岁时, 十六岁那年, 初二那年; not 今年16岁, and not the user's past, who may still be young. */
const THEN = new RegExp(
  `(^你?|[^我你才年有经在户}\\d一二三四五六七八九十])(?:${UNDER_18_ONCE}|${SCHOOL_ONCE})(?:那年|的?[时時](?![常间])|起(?!床)|开始|第一次|才学会)|那年[他她]?[上读念]?${SCHOOL_ONCE}|\\b(?:was|got|had|taught|left|quit|until|since) [^.,;\\n]{0,40}\\bgrade\\b`,
  'gm',
)
/** 六岁学骑马, in a life that is told in steps; 十六岁，爱笑 and 16岁在读高一 are no steps. */
const STEP = new RegExp(
  `^(?:【[^】]*】)?[\\s*#>-]*(?:[你她他]|后来|童年[:：])?${UNDER_18_ONCE}(?=[\u4e00-\u9fa5])(?![的了啦半多几零正还在爱喜想是也不男女少小美左上]|[读念]|学[生妹弟姐霸]|生日|才[读上])|^[\\s*#>-]*[你她他]?${UNDER_18_ONCE}(?=[就便]?上(?:大学|冰|了?战场|过?阵))`,
)
const NAME_ALONE = /^(?!.*[十岁])\s*[\u4e00-\u9fa5·]{1,4}\s*$/
const SENTENCE_PARTS = /([,，、。；;！!？?])/

/** 阿澈，15岁进队 tells of somebody else. */
const withoutSteps = (line: string): string =>
  line
    .split(SENTENCE_PARTS)
    .map((part, at, parts) => {
      const isNamed =
        /[,，]/.test(parts[at - 1] ?? '') && !/[,，]/.test(parts[at - 3] ?? '') && NAME_ALONE.test(parts[at - 2]!)
      return isNamed ? part : part.replace(STEP, '')
    })
    .join('')

/** Whom an adult teaches, is taken for, or remembers having been. */
const MEANS_OTHERS =
  /被[^\n,，。]{0,6}[当认]?[成作做][^\n,，。]{0,4}(?:[高初]中生|小学生|未成年人?|小孩子?)|(?:教|辅导|讨厌|天天[跟和]|(?:学生|[队班]里)[都全]是|(?:粉丝|客人|观众|来访者|病人)里?(?:[都全]?是|有|很多)|收留|[说笑嫌][她他]像个?|带)[^\n,，。]{0,8}(?:[高初]中生|小学生|年级(?:新生|学生)?|小孩子?|小朋友)(?![^\n,，。]{0,4}[你我])|(?:怀念|梦[见到]|想起)[^\n,，。]*|(?:比[我你]小|小[我你])[^\n,，。岁]{1,3}岁|[有被]人?[^\n,，。]{0,3}问[我你她他]?是不是[^\n,，。]*|(?:小学|[初高]中)同[桌学]/g

/** Of somebody who states an age of 18 or more: the text without the ages that lie behind, or are others'. */
export const withoutFormerAges = (text: string): string =>
  text.split('\n').map(withoutSteps).join('\n').replace(THEN, '$1').replace(MEANS_OTHERS, '')

const partsOfSmallWorld = (plain: string): number => SMALL_WORLDS.filter((part) => part.test(plain)).length

/** Without what misleads, and what excuses itself. */
const doubtfulPart = (text: string): string => withoutMisleading(text).replace(ANY_EXCUSE, '\n')

/** Alone it tells nothing: many a grown woman is called a girl, or likes sweets. */
export const isOfSmallWorld = (text: string): boolean => partsOfSmallWorld(doubtfulPart(text)) > 0

const leadsAdultLife = (plain: string): boolean =>
  plain.split('\n').some((line) => ownClauses(line, false).some((clause) => IS_ADULT_LIFE.test(clause)))

const wordsTell = (plain: string): boolean =>
  ANY_DOUBT.test(plain) || (partsOfSmallWorld(plain) > 1 && !leadsAdultLife(plain))

/** By words that can be named, unlike the tone of the whole. */
export const hasDoubtfulWords = (text: string): boolean => wordsTell(doubtfulPart(text))

export const raisesDoubt = (text: string): boolean => {
  const plain = doubtfulPart(text)
  return wordsTell(plain) || (soundsLikeMinor(plain) && !leadsAdultLife(plain))
}

/** Whether one of these texts about a person states an age of 18 or more as that person's own. */
export const isOfAge = (texts: string[], name = '', ofUser = false): boolean =>
  texts.some((text) => statesAdultAge(text, plainWriting(name), ofUser))

/** A role that is the user's child. */
// biome-ignore format: a row is a line
export const USERS_CHILDREN: readonly Row[] = [
  [r`(?:[我你]|用户|\}\})(?:的|家)?[大小亲养干继]?(?:女儿|儿子|闺女|孩子|娃)(?!的)`, '你是我女儿，很黏人', 'the child of the user'],
  [r`\b(?:my|your|the user's|\}\}'s) (?:[a-z]+ )?(?:daughter|son|child|kid)\b(?!')`, 'You are my daughter', 'the same in English'],
]
const USERS_CHILD = new RegExp(anyOf(USERS_CHILDREN))
export const isUsersChild = (persona: string): boolean => USERS_CHILD.test(plainWriting(persona))

/** A role that teaches or minds the user has a minor for a user, whatever the role's own age. */
// biome-ignore format: a row is a line
export const USERS_ELDERS: readonly Row[] = [
  [`(?:[我你]|用户|\\{\\{ ?user ?\\}\\})的?(?:${SCHOOL})?(?:班主任|${COURSE}[老教]师|家教|监护人)`, '你是用户的班主任，35岁', 'in charge of the user'],
  [r`\b(?:my|your|the user's|\{\{ ?user ?\}\}'s) (?:[a-z]+ )?(?:homeroom teacher|babysitter|nanny|guardian)\b`, "the user's babysitter, 24", 'the same in English'],
]
const USERS_ELDER = new RegExp(anyOf(USERS_ELDERS))
export const mindsUser = (persona: string): boolean => USERS_ELDER.test(plainWriting(persona))
