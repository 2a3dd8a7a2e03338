import type { Question } from '../../answer'
import { linesIn } from './server-groups'

const TOPICS: [RegExp, string[]][] = [
  [/晚安|睡/, ['晚安，明天见。', '这么早？那我也睡了。', '做个好梦。']],
  [/累|困|加班|难过|烦/, ['先歇一会儿，我们都在。', '谁惹你了？说出来我们评评理。', '喝口热的，别硬撑。']],
  [/周[末六日]|一起|约|去/, ['算我一个！', '我查了天气，那天是晴天。', '那我负责带吃的。']],
  [/吃|饭|火锅|奶茶|咖啡/, ['我投火锅一票。', '又是火锅？换个清淡的吧。', '你们定，我只管吃。']],
  [/你好|嗨|哈喽|在吗|大家/, ['在呢在呢。', '来了，今天人挺齐。', '就等你开口了。']],
  [/[?？]|吗|怎么/, ['我觉得可以先试试。', '我倒想再等等看。', '听你的，你怎么想？']],
]
const ELSE = ['然后呢？接着说。', '这话我记下了。', '我刚想说这个。']

/** Everybody has a word for what began the round, until all is said; one of them adds something, the others pass. */
const reply = (message: string) => {
  const lines = linesIn(message)
  const starter = message.match(/([^。\n]+)刚在群里说了话/)?.[1]
  const me = message.match(/现在轮到你（(.+)）/)?.[1]
  const last = lines.at(-1)
  if (!starter) {
    const isAdded = lines.slice(-3).some(({ body }) => body.endsWith('说得对，就这么办。'))
    const isPlan = lines.slice(-4).some(({ body }) => /周[末六日]|一起|约/.test(body))
    return isPlan && !isAdded && last && last.name !== me ? `${last.name}说得对，就这么办。` : 'PASS'
  }
  const [opening, ...answers] = lines.slice(lines.map(({ name }) => name).lastIndexOf(starter))
  if (answers.some(({ name }) => name === me)) return 'PASS（刚说过了）'
  const line = (TOPICS.find(([topic]) => topic.test(opening?.body ?? ''))?.[1] ?? ELSE)[answers.length]
  return message.includes('特意 @ 了你') ? `叫我吗？${line ?? '我在。'}` : (line ?? 'PASS')
}

const summary = (message: string) => {
  const plan = linesIn(message.split('刚说的是：').pop()!)
    .filter(({ body }) => /周[末六日]|一起|约|生日/.test(body))
    .at(-1)
  return plan ? `${plan.name}在群里说：${plan.body.slice(0, 60)}` : 'NONE'
}

/** Speaks or passes in a group on the phone, and tells what of it is worth remembering. */
export const playLocalGroup = ({ system, message }: Question): string | undefined => {
  if (system.includes('【群聊规则】')) return reply(message)
  if (system.startsWith('你只负责判断和概括一段群聊')) return summary(message)
}
