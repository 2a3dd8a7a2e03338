import type { Question } from '../answer'
import type { Wish } from './phone/phone-wishes'

const MEMOS = [
  [
    '故意没提醒你带伞',
    '你走的时候雨刚停。\n我看见那把伞了，想叫住你，又没叫。\n\n~~其实是我想见你。~~\n哪天顺路，再来拿。',
  ],
  ['晚安打了三遍', '删了两遍。第三遍发出去，只剩一个「嗯」。\n~~你会不会觉得我很冷淡。~~'],
  ['楼下的苹果树', '开花了。想拍给你，又想等你自己看见。'],
  ['多买了一个', '店里问是给谁的，我说我饿。\n~~你上次说喜欢这家的。~~'],
  ['降温了', '不知道你的袜子干没干。\n问了显得啰嗦。~~可还是想问。~~'],
] as const

export const memo = (at: number) => {
  const [title, content] = MEMOS[at % MEMOS.length]!
  return { title, content }
}

export const MEMO_WISH: Wish = {
  message: /心痕|心里话|在想什么|想你|想我/,
  tool: 'write_phone_memo',
  args: () => memo(Math.floor(Math.random() * MEMOS.length)),
  done: () => '有句话到了嘴边……算了，我自己记着。',
}

/** Two friends take the lines in turn; "TA" is the user. */
const TALK = [
  '在吗？问你个事。',
  '在。又是关于TA的吧。',
  '……TA最近是不是睡得很晚？',
  '是。你自己怎么不问？',
  '上次说的那家店，我去看过了。',
  '这么快？你不是说不感兴趣吗。',
  '顺路而已。别告诉TA。',
  '行，我不说。你欠我一杯咖啡。',
]

/** Writes the memos that fall due, and chats with another role. */
export const createPrivateLife = () => {
  let memos = 0
  return ({ system, message }: Question): string | undefined => {
    if (/^你正在以「.*」的身份写私人心痕/.test(system)) {
      const silent = system.match(/对方已有(\d+)分钟/)?.[1]
      const waiting = { title: `${silent} 分钟`, content: '没有在等。只是手机恰好放在手边。\n~~又看了一眼。~~' }
      return JSON.stringify(silent ? waiting : memo(memos++))
    }
    if (!system.includes('你正在用自己手机上的聊天软件')) return
    if (!/私聊记录|第一条私聊消息/.test(message)) return `「${message.slice(0, 12)}」？这可不像你会说的话。`
    const user = system.match(/共同认识的真人叫「(.+?)」/)?.[1]
    const said = message.match(/^\[.+?\]: /gm)?.length ?? 0
    return TALK[said % TALK.length]!.replace('TA', user ?? 'TA')
  }
}
