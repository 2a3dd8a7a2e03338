/*
 * Supplies what a role puts on its own phone, and how it reacts when somebody peeks. Both draw on
 * lists that are read in turn and start again at the end.
 */
import type { Question } from '../../answer'
import type { Wish } from './phone-wishes'

const PAGES = [
  '今天的风很轻。聊到一半有句话到了嘴边，又咽了回去。先写在这里，哪天再说。',
  '路过花店，站了一会儿，没有进去。不知道 TA 喜欢什么颜色，下次记得问。',
  '把今天的对话又翻了一遍。原来 TA 开心的时候，句子会变短，标点会变多。',
]
const WANTED = [
  '降温了，想要一条灰色的围巾。两条也行。',
  '一对不成套的杯子，一只留给 TA。',
  '买了一盏小台灯，晚上等消息用。',
]
const VISITS = [
  { title: '两人份的番茄牛腩，零失败', url: 'xiachufang.example/recipe/1024', site: '下厨房' },
  { title: '怎么自然地问一个人周末有没有空', url: 'zhihu.example/question/520', site: '知乎' },
  { title: '适合雨夜一起听的歌单', url: 'music.example/playlist/77', site: '网易云音乐' },
]
const CAUGHT = [
  '……看到哪一页了？看完记得装作不知道。',
  '我就离开一会儿。想知道什么，问我就好了。',
  '不许看了！手机还我。',
]

/**
 * The count lives in the closure, so each call of inTurns makes an independent sequence.
 */
const inTurns = <Item>(items: Item[]) => {
  let turn = 0
  return () => items[turn++ % items.length]!
}

/**
 * Made once when the module loads, so everyone who uses these wishes shares the turns. Building
 * the arguments already uses up an item, whether or not the tool then succeeds.
 */
const [page, wanted, visit] = [inTurns(PAGES), inTurns(WANTED), inTurns(VISITS)]
const wallpaper = inTurns(['apple-purple', 'apple-blue', 'apple-sonoma'])

/** What fills the role's own phone. */
export const OWN_PHONE_WISHES: Wish[] = [
  {
    message: /(?:手机|解锁).{0,2}密码/,
    tool: 'reveal_phone_passcode',
    args: () => ({}),
    // Takes the first four digits in a row from the result, and admits to having forgotten if
    // there are none.
    done: (result) => `${result.match(/\d{4}/)?.[0] ?? '……我忘了'}。只告诉你一个人。`,
  },
  {
    message: /日记|晚安/,
    tool: 'write_phone_diary',
    args: () => ({ content: page() }),
    done: () => '我写了一页日记，不给你看。',
  },
  {
    message: /心愿|想买|礼物/,
    tool: 'add_phone_wishlist_item',
    args: () => ({ content: wanted() }),
    done: () => '悄悄记进心愿单了。',
  },
  { message: /在看什么|浏览|上网/, tool: 'add_browser_history', args: visit, done: () => '随便看看……你别翻我的记录。' },
  {
    message: /壁纸/,
    tool: 'set_phone_wallpaper',
    args: () => ({ source: 'preset', presetId: wallpaper() }),
    done: () => '换好了，是一棵苹果树。',
  },
  {
    message: /生理期|月经|例假|姨妈/,
    tool: 'record_period_log',
    // Anything that does not speak of an end is logged as a start.
    args: (message) => ({ action: /结束|走了/.test(message) ? 'end' : 'start' }),
    done: () => '替你记下了。别碰凉的。',
  },
]

/** Notices every peek, and takes its phone back at the third. */
export const createPeekPlay = () => {
  const caught = inTurns(CAUGHT)
  return ({ system, message }: Question): string | undefined => {
    if (message.includes('你刚刚意识到手机被偷看了')) return caught()
    // Of the lines in CAUGHT only the third contains 不许看 or 还我, so a message that carries it gives
    // kickOut true. Rewording that list can change when the phone is taken back.
    if (system.includes('{"kickOut":true}')) return JSON.stringify({ kickOut: /不许看|还我/.test(message) })
  }
}
