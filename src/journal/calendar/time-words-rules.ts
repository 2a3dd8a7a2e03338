/** Who is still awake lives in the day before, and models count from the date. */
export const AFTER_MIDNIGHT = '过了零点还没睡的人说“明天”，多半是指天亮后的今天，拿不准就问'

/** Talk of appointments and of the time of day brings reminders and the calendar into a turn. */
const TIME_WORDS =
  /提醒|闹钟|到点|别忘|日程|行程|约会|会议|(?:早上|晚上|凌晨|[上中下]午|半夜)(?![好吃])|预约|日历|calendar|remind|schedule|appointment|几点(?!睡的)|几号|(?:^|[^我])哪天|哪天[有没]空|星期几|周几|今天.{0,2}日期|现在.{0,2}时间|多久|(?:^|[^是又])(?:周|星期|礼拜)[一二三四五六日天](?![了啊])|[\d一二三四五六七八九十][号月]|下周|后天|月底|生日|(?:[今明]天|[今明]儿|周末?|下个?月|最近).{0,8}(?:[^同故]事|安排|空|忙|假|约)|约了|日子(?!没)|[啥么]时候|休.?假|标[一上注]|\b(?:sun|mon|tue|wed|thu|fri|sat)(?:[a-z]*day)?\b/i

/** Not "叫我姐姐", which gives a name. */
const CALL_ME =
  /[叫喊催].?我(?:$|[\s，,。！!？?了吧吗嘛哦哈啊呀起去吃睡喝看把])|[叫喊弄]醒|[叫喊]早|起床|睡过|闹[铃我]|监督|别让我|记着|记一下|[帮替]我[记定设]|到时|明[早晚]|着.{0,2}时间|[定计]时|说一?声|戳|[盯看]着点|起不来|早八|打.{0,4}给我|给我.{0,3}打|打个?电话[吗嘛吧呗]|wake|alarm|call我|morning call/im

/** "明天" alone is small talk, and so is "告诉我"; together they ask for something that has to ring. */
const LATER =
  /[\d二两三四五六七八九十]点|小时|钟|[明后]天|明儿|下周|周[一二三四五六日末]|每|[等待过一]会|等下|时候|[睡饭门班][前后]|月底|[\d一二三四五六七八九十]号/
const FOR_ME = /你.*我|[帮替跟找把盯管拉问打让看叫喊催诉].?我|记得|忘|一[下声句]/

/** An hour, what comes after a while, or nothing but the while, and what it takes: "三分钟", "面膜敷十五分钟". */
const HOUR =
  /(?:[\d二两三四五六七八九十]|十一)点|一点[半钟]|\d[:：]\d|(?:小时|钟头|分钟|刻钟)[之以]?后|(?:^|[眯睡躺泡敷烤炖煮蒸炸洗着呢])[\d一二两三四五六七八九十半]+ ?个?半?(?:小时|钟头|分钟|刻钟|min).?$/
/** "睡到十点", "四点才睡": nothing that could still ring. */
const PAST = /[了才到]/

/** There are too many ways to ask for a reminder to list them: most name an hour, or a day and the user. */
export const mayWantReminder = (words: string): boolean =>
  TIME_WORDS.test(words) ||
  CALL_ME.test(words) ||
  (LATER.test(words) && FOR_ME.test(words)) ||
  words.split(/[\s，,。！!？?]/).some((clause) => HOUR.test(clause) && !PAST.test(clause))
