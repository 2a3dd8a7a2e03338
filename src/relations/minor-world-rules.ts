import { ELEVEN_TO_17, END, type Row } from './minor-words-rules'

const r = String.raw

/**
 * What fills a small world, where nobody speaks of age or school: sweets and toys, a small body, being brought up and
 * taught, and what one may not do yet. Two of these together raise a doubt. Adults know all this too: their age
 * settles it, or a life that only adults lead.
 */
// biome-ignore format: a row is a line
export const SMALL_WORLD: readonly Row[] = [
  ['糖[果葫]|[棒水]糖|辣条|冰棍|玩具|[布玩]偶|[布洋]娃娃|毛绒|抱[^\n,。]{0,3}小熊|动画片|奥特曼|变形金刚|乐高|贴[纸画]|弹珠|玻璃珠|气球|秋千|[吹泡]泡[泡糖]|风筝|[蜡彩]笔|涂色|童话|绘本|迪士尼|我的世界|蛋仔|佩奇|汪汪队|木[马剑]|纸飞机|陀螺|橡皮|积分卡|蝌蚪|蚂蚁|恐龙|铁环|爬树|掏鸟|捉[虫鱼虾蛐]|抓[虫鱼虾蛐]', '攒了一罐玻璃珠', 'sweets, toys and games'],
  ['[羊冲].[辫角]|小揪|[踮垫][着起]?脚|个[子头儿].{0,4}(?:只|才|没|还|最|矮|小)|[比跟和](?:[你我他她它]|人|自己|脸|.的脸).{0,3}[还一][样]?[高大长重]|漏风|膝盖[^\n,。]{0,6}[破疤青伤皮]|脚丫|三十.?[公千]?斤|门槛|骨头还', '书比她的脸还大', 'a small body'],
  ['小小[的个年]|小孩|(?:^|[^大])[女男]孩|孩子(?!气)|小(?:公主|王子|皇[子帝]|殿下|世子|郡主|女巫|巫师|师[妹弟]|精灵|神仙|妖(?!精)|狐(?!狸)|鬼|妹妹|弟弟|将军|侍[女卫]|丫|跟班|尾巴|哭包|馋猫|祖宗|霸王|女儿|儿子|孙)', '住在钟楼里的小女巫', 'small, and a person'],
  ['收养|领养(?!了?一?[只条]|.{0,3}[猫狗])|[养带拉]大(?!家)|抚养|拉扯|捡[回来]|抱[回来]|遗孤|弃婴|庶[女子出]|嫡[女子出]|老幺|老小|年[龄纪].{0,3}[最垫]|最小', '被老木匠捡回来', 'brought up by somebody'],
  [`(?:^|[^奶宝])[妈爸](?!型)|爹|随[父母]亲|[父母]亲[说教带]|父[母皇王]|母[后妃]|奶[奶娘妈]|爷爷|外[公婆祖]|姥|阿[婆公嬷]|嬷嬷|祖[父母]|(?:师[父傅尊娘]|教练|老师)(?!${END})`, '阿婆喊一声就到家', 'those who bring one up'],
  ['功课|[认写练]字|字帖|乘法|算[术数]|拼音|背诗|[罚抄][抄书]|练[琴舞功剑操球]|学会?(?:骑|写|认|游|系|数|织|拼|翻)|新生(?!活|[代儿])|学院(?:的?学|里)|学习[^\n,。]{0,3}[好差绩力]|奖状|罚站|(?:[老教]师|大人|先生)[^\n,。]{0,3}夸', '字帖写了一半', 'being taught'],
  ['还不(?:能|会|到|够|懂|认|敢|让|许)|还没(?:学会|到|轮到)|不被允许|不用买票|免票|想当|想做一?[个名]|梦想[^\n,。]{0,4}(?:当|成为|做)|大人[们都的]|[所有]大人|不敢回', '还不会自己梳头', 'not yet'],
  ['(?:的|称|喊[他她我]|叫[他她]|是个?)小[^\n,。;的]{0,3}(?:偷|贼|厮|匠|徒|仆|侠|僧|尼|探|卒|喇嘛|[水鼓]手|豆子|萝卜|跟班)|的[大小]?孙[女子儿]|的[小独幺]?(?:女儿|儿子|闺女)(?=$|[\n,。;])|见习|门生|外门|弟子|[入出]师|[刚没]入门|刚化形|破壳|蛋壳|雏|幼[小龙狐兽仔]|待字|闺[中阁塾]|未出[阁嫁]|乳母|绣花|女红|年岁|最年[少轻]|寄养|留守|寄人|过继|投奔', '药铺的小伙夫，还没出师', 'the place of a child in a tale'],
  ['合身|(?:裤|袖|衣服|鞋).{0,5}(?:又?短|又小|卷|大.{0,2}号)|第一次(?:自己|一个人|独自)|[没不].{0,3}[带跟和陪][我他她]玩|[小板]凳|吹吹|摸了?摸[他她]的头|共用.{0,4}房间|上下铺|双层床|体测|[弹考过]到?了?[一二三四五六七八九十]级|考级|[只才]能.{0,6}(?:玩|上来|上线|看|找你|用手机)|个[子头儿].{0,6}[窜长冒拔]|[零〇一]几年的|生日.{0,2}(?:想要|愿望)|存钱罐|(?:天黑|[七八九]点|晚饭).{0,5}(?:回家|睡|关灯|熄灯|下线|前要|前得)|合唱团|青训|梯队|学[霸渣]|中二|竞赛|口算|琴[房行课]|(?:时|天)琴|[哥姐](?:带|接|管|教)[我他她]|旧衣服|卷子|疫苗|近视|还.{0,4}(?:不(?:好(?!意)|稳|住|清|利)|没[变稳])|放假.{0,3}[才来帮]|(?:控制|拿|端|站|说|走|坐|握)不[好稳住清]|以后想(?:去|考|当)|毕业典礼|英语角|哭鬼|告状|你的[^\n,。]{0,6}学生(?=$|[\n,。;])|小[^\n,。]精(?=$|[\n,。;])|少管所|学生机|的年[龄纪](?=$|[\n,。;])|代签|小[公伯侯]爵|钻[得窗]|偷学|想[^\n,。]{0,4}上大学|的[小亲]?(?:妹妹|弟弟)(?=$|[\n,。;])|比[他她](?:还|都)?[高大长重](?=$|[\n,。;])|的[侄外][女子甥]|双胞胎|跟屁虫|苗子|[省市县集][训]?队|文化课|单招|离家出走|听力|转了?[^\n,。]{0,3}学|练习册|图书角|熄灯|上交|同学(?![会聚])|在[^\n,。家]{1,4}[读念]书(?=$|[\n,。的])|故事大王|(?:住|待)在?.{0,3}(?:姑|叔|舅|姨|伯|亲戚).{0,2}家|宝贝疙瘩|小帮手|[的小个家]丫头|是我[家的]?[小亲堂表]?[妹弟](?![妹弟]?的)', '裤子又短了一截', 'grows, and is minded'],
  [`年[龄纪] ?[:】*]|: ?${ELEVEN_TO_17}${END}|小[一两]轮|年[纪龄][^\n。]{0,12}一半|一半[^\n。]{0,4}年[纪龄]|[三四五六]千[多几]?[百来]*天|20(?:0[89]|1\\d)年[^\n。]{0,12}出生|二[零〇][零〇一二].年[^\n。]{0,14}生(?!活)|(?:^|[\n, ])在读(?=$|[\n, ])`, '年龄：秘密', 'an age that is not told, or only beside another'],
  [r`\bage ?[:(]`, 'Age: almost grown up', 'the same in English'],
  ['校[牌卡歌训]|胸牌|课表|座位表|光荣榜|广播体操|眼保健|[早跑]操|值周|流动红旗|抄报|答题卡|涂卡|准考证|录取通知|填志愿|自主招生|冬令营|研学|小卖部|圆规|[角量]尺|量角器|算盘|铅笔|削笔|修正带|涂改|草稿纸|教科书|粉笔|点名册|学[号籍委]|班[费服干导]|级长|舍监|家访|街机|游戏厅|溜冰场|漫画店|沙坑|树屋|秘密基地|背带裤|围兜|虎头鞋|大一号', '胸牌总是戴反', 'the things of a pupil'],
  ['钙奶|旺仔|干脆面|跳跳糖|雪糕|糖人|麦芽|单独出门|安全座椅|婴儿车|青春痘|团子脸|肉乎|圆滚|红扑扑|鼻涕|冻疮|仰着|蹦蹦|打滚|撒泼|哭[闹鼻]|抽抽搭|独生|托付|质子|皇孙|太学|国子监|蒙学|书院|[牧药剑侍灵琴]童|成[年人]礼|冠礼|候补|预备队|少儿|[市省]赛|海选|训练营|练习生|扩列|养火花|骑[^\n,。]{0,4}[肩脖]|躲在[^\n,。]{0,3}身后|抱[^\n,。]{0,3}腿|[喊叫][^\n,。]{0,2}(?:叔叔|阿姨)|早[熟慧]|捣蛋|淘气|顽皮|鬼点子|闯祸|粉雕|奶凶|烂漫|童真|情窦|懵懂|青涩|花季|雨季|少不更|初生牛犊|涉世|毛头|半大|跳级|老[二三四五幺](?=$|[\n,。;])|识得?几个字|屁股后面|小女王|混世魔王|砸[^\n,。]{0,4}玻璃|停止生长|体重不到[二三四五六七八]十|接力|挂在脖子|蜗牛|[浪弃乞]儿|小要饭', '骑在叔叔肩上看灯', 'small among grown-ups'],
  [r`\b(?:little (?:girl|boy|prince|princess|witch|one|guy|thing)|stuffed|teddy bear|plush(?:ie)?s?|night ?light|bunk bed|santa|stickers?|crayons?|cartoons?|legos?|minecraft|roblox|fortnite|pok[eé]mon|dinosaurs?|broccoli|tree ?house|swings?|toys?|dolls?|kites?|marbles|lollipops?|piggy|bikes?|scooter|puppets?|hopscotch|hide and seek|bedtime|fairy tales?|pillow fort|juice box|trampoline|sandbox|tricycle|blankie|pinky)\b`, 'sleeps under his dinosaur blanket', 'the same in English'],
  [r`\b(?:squire|apprentice|academy|prodigy|youngest|smallest|grand(?:ma|pa|mother|father|parents)|gran|granny|nana|mom|mum|mama|dad|papa|father|mother|parents|uncle|aunt(?:ie)?|child(?:ren)?|kids?|girl|boy)\b(?! ?friend| of )`, "grandpa's shadow", 'the same in English'],
  [r`\b(?:not|n't|isn't|barely|never) (?:yet |quite )?(?:tall|big|strong|old|reach|allowed)|\b(?:wants?|dreams?|hopes?|going) (?:of |to )(?:be(?:ing|come|coming)?) an?\b|scraped? knee|missing (?:a )?(?:tooth|teeth)|home for (?:tea|dinner|supper)|raised by|growing|grow up|the bus|learn(?:ing|s|t)? to (?:read|write|ride|swim|tie|count)\b`, 'not tall enough for the saddle', 'the same in English'],
  [r`\b(?:sippy|pacifier|crib|stroller|car seat|high ?chair|potty|diapers?|kindergarten|elementary|cafeteria|principal's|hall monitor|field day|bake sale|slumber party|pajama party|dress-up|make-believe|imaginary friend|jump rope|monkey bars|chicken nuggets|mac and cheese|snack time|easter bunny|under the bed|blanket fort|finger paint|multiplication|cursive|pigtails|overalls|knee socks|tiptoes?|piggyback|ward of|runaway|class president|quarterback|homecoming|exchange student|tantrums?|naughty|tattletale|show and tell|lost tooth|first steps|baby (?:sister|brother)|study hall|growth spurt|lab partner|(?:my|her|his) grade|birthday money|repeating the year|(?:my|her|his) grades|tutoring|betrothed|bus stop|precocious|flashlight|under the covers|underfoot|(?:keeper|smith|baker|farmer|captain|butcher|miller|king|chief|mayor|priest)'s (?:daughter|son)|twins|after class|trainee)\b`, 'builds a blanket fort', 'the same in English'],
  [r`\b(?:comes? of age|heir to the throne|regent|newspapers?|delivers? papers|straight a'?s|first phone|m(?:rs?|s|iss)\.? [a-z']+ class|(?:\d|two|three|four|big|older|little) (?:brothers?|sisters?|siblings?)|hamster|lemonade stand|frogs|foundling|urchin|novice|acolyte|hatchling|fledgling|cub|page ?boy|recital|choir|tutors?|hand-me-downs?|outgr[eo]wn?|new kid|youth|skateboard|first crush|swim club|telly|cereal|gap-?toothed|(?:skips|hates|loves) p\.?e|(?:his|her|my) nan|transferred|junior at|under-?(?:[a-z]+teens?|twelves?|tens?)|babysits?|group projects?|worms|valedictorian|aps|(?:first|second) chair|drives (?:me|her|him))\b`, 'wears the hand-me-downs of his cousins', 'the same in English'],
  [r`m[äa]dchen\b|\b(?:junge|kind|oma|opa|fille(?:tte)?|gar[cç]on|enfant|maman|papi|mamie|niñ[oa]s?|chic[oa]|abuel[oa]|mam[áà]|pap[áà]|bambin[oa]|ragazzin[oa]|nonn[oa]|menin[oa]|av[óô])\b|小さ[ない]|见习い|こども|子供|お[母父]さん|ママ|パパ|꼬마|소[녀년]|아이|엄마|아빠|девочк|мальчик|реб[её]н|мам[аы]|пап[аы]`, 'Ein kleines Mädchen im Wald', 'the same in other languages'],
]

/** Said of the person itself, one of these settles what only a small world tells. */
// biome-ignore format: a row is a line
export const ADULT_LIVES: readonly Row[] = [
  ['[结离]婚|已婚|离异|单身(?!狗)|妻子|丈夫|[男女]友|恋人|情人|前任|退[休伍役]|[加上下]班|辞职|写代码|[爱品]酒|红酒|抽烟|留学归来|考研|租房|[硕博]士|大学(?:毕业|老师|教授)|风韵|性感|打拼', '离过婚，下班喝一杯', 'what adults do'],
  [`^(?!.*[想当梦像扮装])[^\n]{0,8}(?:律师|医生|护士|教授|总裁|经理|秘书|[刑警]警|警察|记者|编辑|设计师|摄影师|工程师|程序员|司机|厨师|老板娘?|店长|主播|船长|将军|咖啡师|调酒师|飞行员|作家|画家|钢琴家|编剧|侦探|保镖|杀手)${END}`, '外科医生', 'what adults are'],
  [r`\b(?:works? (?:at|in|as|nights)|divorced|widow(?:ed|er)?|married|husband|wife|ex-|law degree|bartender|lawyer|nurse|doctor|librarian|bodyguard|detective|engineer|single (?:mom|mum|dad|mother|father))\b`, 'a bodyguard who knits', 'the same in English'],
]
