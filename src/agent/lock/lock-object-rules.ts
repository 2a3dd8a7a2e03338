/** What a sentence with 锁 would have locked. Much that has a lock is neither the chat nor on the phone. */
export interface LockObject {
  chat: boolean
  apps: string[]
  /** "解锁吧", "把手机解锁": whatever is locked. */
  everything: boolean
}

/** Names of apps are written with and without blanks and capitals. */
export const appNameKey = (name: string): string => name.replace(/[\s_-]/g, '').toLowerCase()

/** What people call the apps that they would have locked; the phone does not tell which it has. */
const USUAL_APPS = new Set(
  (
    '游戏 相册 浏览器 邮箱 微信 企业微信 微信读书 qq qq音乐 qq浏览器 抖音 抖音极速版 tiktok 快手 快手极速版 小红书 微博 ' +
    'b站 哔哩哔哩 bilibili 知乎 豆瓣 贴吧 百度贴吧 百度 头条 今日头条 淘宝 天猫 京东 拼多多 闲鱼 得物 唯品会 支付宝 美团 饿了么 ' +
    '大众点评 爱奇艺 优酷 腾讯视频 芒果tv 西瓜视频 红果 红果短剧 番茄小说 起点 起点读书 晋江 网易云 网易云音乐 酷狗 酷狗音乐 ' +
    '酷我音乐 汽水音乐 喜马拉雅 虎牙 斗鱼 钉钉 飞书 陌陌 探探 soul 王者 王者荣耀 和平精英 原神 崩坏星穹铁道 星穹铁道 明日方舟 ' +
    '英雄联盟 英雄联盟手游 蛋仔派对 第五人格 阴阳师 消消乐 开心消消乐 光遇 恋与深空 金铲铲 金铲铲之战 穿越火线 我的世界 迷你世界 ' +
    '斗地主 欢乐斗地主 youtube 油管 instagram ins facebook twitter 推特 telegram whatsapp discord steam netflix reddit'
  ).split(' '),
)

/** 《…》 and "…这个软件" name an app, whatever it is called. */
const CALLED_AN_APP = /[”》"]|.(?:应用|软件|游戏|app)$/i

const LOCK = '(?:锁定|锁上|锁住|锁一下|锁掉|锁起来|困住|锁)(?![屏骨链匠孔喉眼芯])'
const UNLOCK = '(?:解锁|解开|放开|(?:解除|取消|停止)(?:锁定)?)'
const CHAT = /^(?:[困关留]在)?这里$|(?:对话|聊天|页面|vemo)$/i
/** After the verb: 锁在门外, 锁抽屉里. */
const PLACE = /^好?[在进入][^，,。]*|^[^，,。]{1,5}里(?=了|吧|$)/
const PLACE_IN_CHAT = /这里|对话|聊天|页面|vemo|手机/i
/** After the verb: 锁到十二点, 锁一晚上, 锁半个钟头. 锁到老 ends at no hour. */
const UNTIL =
  /^[^，,。]{0,2}(?:[，,]?到.{0,3}[点早晚午明下\d]|[一两二三四五六几半个\d].{0,3}(?:会|小时|[天晚夜午刻钟h]))/
const KEPT_IN = /(?:不准|不让|不能)(?!你).{0,8}(?:离开|退出)/

const CLAUSE_END = /[，,。！!？?]/

/** "十分想你" is no time. */
const DURATION = /(?:[\d.]+\s*分|(?:[\d.]+|[零一二两三四五六七八九十百半几]+)\s*个?半?(?:小时|分钟)).*$/
/** Words around a name that are none of it. */
const BEFORE =
  /^(?:[把将请先再也就都\s]|对(?!话)|麻烦|[帮替给]我|求求?你了?|拜托|你|现在|马上|立刻|赶紧|快点?|直接|重新|能不能|可以|一下|我?手机[里上]的?|我(?!们|$)的?|这个|那个|当前|所有的?)+/
const AFTER =
  /(?:这些|这几个|这个(?:游戏)?|应用程序|应用|软件|apps?|的?锁定|给我|一下|[也都全先再了吧吗呗呀啊嘛啦\s]|好不好|[好行]吗|可以吗)+$/i

const bare = (words: string): string => words.replace(DURATION, '').replace(AFTER, '').replace(BEFORE, '')

/** Where the verb has its object: 把X锁了, 锁X, X锁了. */
const findObject = (text: string, verb: string): { words: string; rest: string; isList?: boolean } => {
  const [, taken, rest = ''] = text.match(new RegExp(`[把将](.+?)${verb}(.*)`)) ?? []
  if (taken) return { words: taken, rest, isList: true }
  const [, before = '', after = ''] = text.match(new RegExp(`(.*?)${verb}(.*)`)) ?? []
  if (bare(after.split(CLAUSE_END)[0] ?? '')) return { words: after, rest: after }
  const clause = before.split(CLAUSE_END).pop() ?? ''
  return { words: clause.replace(/^.*(?:[帮替]我|麻烦|请|求你了?|拜托|你)/, ''), rest: after }
}

export const readLockObject = (text: string, unlocks: boolean, lockedApps: string[]): LockObject => {
  const { words, rest, isList } = findObject(text, unlocks ? UNLOCK : LOCK)
  const [place] = rest.replace('在你身边', '').match(PLACE) ?? []
  if (place && !PLACE_IN_CHAT.test(place)) return { chat: false, apps: [], everything: false }

  const parts = words.split(/[、，,。！!？?和与]|以及|还有/).map((part) => ({ part, name: bare(part) }))
  const isApp = ({ part, name }: (typeof parts)[0]) =>
    name && (USUAL_APPS.has(appNameKey(name)) || lockedApps.includes(name) || CALLED_AN_APP.test(part))
  const first = bare(words.split(CLAUSE_END)[0] ?? '')
  // "把自己锁外面了" tells of a door.
  const isMyself = first === '自己' && (place !== undefined || rest.search(DURATION) === 0)
  // "把我锁起来，谁也不给看" is for the role to understand: only a time or a place in it means the phone.
  const isMe =
    /^我们?$/.test(first) &&
    (unlocks || place !== undefined || DURATION.test(text) || UNTIL.test(rest) || /[玩看用刷碰]手机|退出/.test(text))
  const everything = /^(?:全部|所有|一切|它们?|[这那](?:些|几个)|手机|锁)?$/.test(first)
  return {
    chat: CHAT.test(first) || isMyself || isMe || (!unlocks && first === '手机') || (everything && KEPT_IN.test(text)),
    // One that is known tells what the others are.
    apps: parts.filter((one) => (isList && parts.some(isApp) ? one.name : isApp(one))).map(({ name }) => name),
    everything,
  }
}
