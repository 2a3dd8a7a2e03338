import type { HomeNotice } from '../types'
import { noticeAgeText } from './home-notice-rules'

const RULES = [
  '【帮 TA 设计手机首页】',
  'TA 手机上的这个 App 有一个首页，叫「耳边」，由小组件拼成：最近对话、心情、日记、日历、纪念日、朋友圈、五子棋、照片。尺寸有七种：迷你（一行三张的小方块）、矮卡（半宽，很矮）、小（半宽的方块）、竖卡（半宽，竖长，适合竖版照片和整月日历）、细条（整行，很矮）、中（整行的横卡）、大（整行，只给照片和日历）。',
  '想改它的时候，在回复的任意位置写 [[design_home:你想要的样子]]，用一句话说清（写在一行里，不换行）放哪些组件、多大、怎么排、要不要突出你们的对话。例如 [[design_home:最上面放我们的最近对话细条，下面三个迷你放心情、日记、日历，再放一张大照片]]。',
  'App 会马上照着改；TA 那边有「撤销」，随时能换回去。你自己想退回上一版，就写 [[undo_home]]。',
  '标记会从消息里藏起来，TA 看不到。话照常说，可以自然地提一句你动了首页，但不要解释标记。',
  '你看不见 TA 的首页，不过 App 设计时会看着现在的耳边背景和你的图片来配，所以只说感觉也行，比如「放一张和背景搭的照片」「背景换成温柔一点的、照片跟着配」；也可以点名【可用图片】里的编号，比如「放一张大照片用 G2」「耳边背景换成 C5」。要换背景，话里必须有「背景」两个字。只换某一页的背景，就写 [[set_page_bg:耳边:G2]]、[[set_page_bg:触点:G3]] 或 [[set_page_bg:我的:C1]]，只影响 TA 现在的主题；[[set_page_bg:耳边:默认]]，或者在设计要求里说「去掉背景」，就回到主题默认。',
  '图片只能用【可用图片】里列出的编号；没有这份列表，或者列表是空的，就只排组件。',
  '什么时候用：TA 开口要的时候，或者你真心想给 TA 一个小惊喜。不要每条消息都改；TA 刚撤销过，就别马上又改回去。',
  '只在文字聊天里用，打电话时不要写。',
  '首页只有上面这些组件。不要替它写具体的消息、日记内容或图片地址，组件自己会显示真实的内容。',
]

/** How a role changes the user's home. */
export const homeDesignPrompt = (): string => RULES.join('\n')

interface TheirHome {
  state?: string
  notices?: readonly HomeNotice[]
  now: number
  userName?: string
}

/** What the home looks like now, and what has happened to it; empty when nothing is known. */
export const homeStatePrompt = ({ state = '', notices = [], now, userName }: TheirHome): string => {
  const user = userName || 'TA'
  const heading = `【${user}那边刚发生的变化】（系统悄悄告诉你的，${user}没有在聊天里说；你可以在合适的时候自然地接一句、夸夸或调侃，也可以不提，不要说是系统通知你的）`
  const news = notices.map(({ at, text }) => `- ${noticeAgeText(at, now)}：${text}`)
  return [state && `【${user}的耳边首页·现在】${state}`, ...(news.length ? [heading, ...news] : [])]
    .filter(Boolean)
    .join('\n')
}
