import type { Answer, Question } from '../../answer'
import { valuesOf, type Wish } from '../phone/phone-wishes'

const CARE: [asked: RegExp, action: string, done: string][] = [
  [
    /^(?!.*[我你]).*(?:喂(?:[奶饭]|一下|宝宝)|冲奶|奶瓶|饿了|辅食)/,
    'feed',
    '喂好了，嘴角还挂着一滴奶。我在拍嗝，你先歇着。',
  ],
  [/哄睡|哄.{0,3}睡|摇篮/, 'sleep', '睡着了。攥着我的手指，我就不抽出来了。'],
  [/尿布|尿不湿|洗澡|换洗/, 'clean', '换干净了。踢了我两脚，精神得很。'],
  [/陪.{0,4}玩/, 'play', '玩了一会儿。积木刚搭好就被推倒，笑得停不下来。'],
  [/抱抱?.{0,2}(?:宝宝|孩子|娃|女儿|儿子)/, 'hug', '抱起来了。小小一团，不哭了。'],
]

const MOMENT = /(?:宝宝|孩子|娃).*(?:记下|记进|收进)|(?:记下|记进|收进).*(?:宝宝|孩子|娃|成长册)/

const MOODS: Record<string, string> = {
  开心: '笑得很响',
  平静: '安安静静的',
  闹小脾气: '有点闹，想让人抱',
  不舒服: '有点不舒服，我守着',
}

/** What a role does for the baby that it raises with the user. */
export const BABY_WISHES: Wish[] = [
  {
    message: MOMENT,
    tool: 'get_baby_status',
    args: () => ({}),
    done: () => '记进成长册了，以后翻给 TA 看。',
  },
  ...CARE.map(
    ([message, action, done]): Wish => ({
      message,
      tool: 'care_for_baby',
      args: () => ({ action }),
      done: () => done,
    }),
  ),
  {
    message: /(?:宝宝|孩子|娃).*(?:小时候|性格|像谁|学会)/,
    tool: 'read_baby_memories',
    args: () => ({}),
    done: (result) => `${valuesOf(result, 'name')[0]}呀，每一页我都记得。你想听哪一段？`,
  },
  {
    message: /宝宝|孩子|娃|女儿|儿子/,
    tool: 'get_baby_status',
    args: () => ({}),
    done: (result) =>
      `刚看过${valuesOf(result, 'name')[0]}，${MOODS[valuesOf(result, 'moodState')[0] ?? ''] ?? '都好'}。`,
  },
]

/** Asked to keep a moment, the role looks first at what has really happened, and then keeps the newest of it. */
export const keepBabyMoment = ({ toolResults, tools }: Question, message: string): Answer | undefined => {
  const found = toolResults.at(-1) ?? ''
  const eventId = found.match(/"recentEvents":\s*\[\s*\{\s*"id":\s*"([^"]+)/)?.[1]
  if (!eventId || !MOMENT.test(message) || !tools.some(({ name }) => name === 'record_baby_moment')) return
  return { toolCalls: [{ name: 'record_baby_moment', arguments: { eventId, note: '今天也有你。' } }] }
}
