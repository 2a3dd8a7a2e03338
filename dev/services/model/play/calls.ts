import type { Answer, Question } from '../answer'

const OPENINGS: [told: RegExp, lines: string[]][] = [
  [/叫用户起床，用户刚刚接起/, ['早呀，听得见吗？该起床了，太阳都到窗台了。']],
  [/刚刚接起了你的电话/, ['喂，是我。没什么事，就是忽然想听听你的声音。', '你接啦。我还在想，会不会打扰到你。']],
  [/主动拨通了你的电话/, ['喂？我在呢。怎么想起给我打电话了？', '喂，我刚好也在想你。你说，我听着。']],
  [/叫用户起床，但用户没有接/, ['不接呀……那再睡一会儿，明天我还打。']],
  [/但电话被挂断了/, ['挂得倒是挺快。忙完了记得回我一个。']],
]

const TURNS: [heard: RegExp, line: string][] = [
  [/^(?:喂|听得[见到]|在吗)/, '听得见，很清楚。你那边呢？'],
  [/^(?:等|先停|停|别说)/, '好，我不说了。你说。'],
  [/挂了|拜拜|再见/, '好，你先挂。我等你挂了再放下。'],
  [/晚安|要睡/, '晚安。不用挂，我再陪你一会儿。'],
  [/睡不着/, '那就不挂。你闭上眼睛，我慢慢说给你听。'],
  [/雨/, '我这边也在下雨。你听，是同一场。'],
  [/累|难过|烦/, '听出来了，声音都轻了。先靠一会儿，我在。'],
  [/想你/, '再说一遍？这句我想多听一次。'],
]

const IN_ENGLISH = "I can hear you. Take your time, I'm not going anywhere.\n中文：我听得见。慢慢说，我哪儿也不去。"

/** On the phone a role says little, and nothing that cannot be spoken. Nothing for other questions. */
export const createCallPlay = () => {
  let turn = 0
  const pick = (lines: string[]) => lines[turn++ % lines.length]
  return ({ system, toolResults }: Question, message: string): Answer | undefined => {
    const opening = message.includes('这是一条系统事件') && OPENINGS.find(([told]) => told.test(message))
    if (opening) return { text: pick(opening[1]) }
    if (!system.includes('【实时语音通话】') || toolResults.length) return undefined
    if (system.includes('先只用自然的英语回答')) return { text: IN_ENGLISH }
    const line = TURNS.find(([heard]) => heard.test(message))?.[1]
    if (line) return { text: line }
    if (system.includes('【正在一起下五子棋】')) return { text: '一边聊一边下，你是想让我分心吧？' }
    const quoted = message.split(/[，。！？!?\n]/)[0]?.slice(0, 12)
    return { text: pick([`嗯，${quoted}。然后呢？`, '我在听。你接着说，不着急。', '这样啊。听你说话，时间过得真快。']) }
  }
}
