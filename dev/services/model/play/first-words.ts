import type { Answer, Question } from '../answer'

const NOTICES = {
  查岗: [
    '人呢？我把灯留着呢。',
    '忙完了就回来说一声。',
    '茶都凉了，你还没来。',
    '我数到三，你就出现。',
    '有点想你了，真的。',
  ],
  吃醋: ['它比我好看吗？', '看够了没有，回来。', '这个我先替你收着。', '一个小时了，轮到我了。', '再刷我可真生气了。'],
}

/** What a role says when nobody has asked, by what it is told has happened. */
const OCCASIONS: [told: RegExp, lines: (name: string) => string[]][] = [
  [/跟另一个角色「([^」]+)」聊天/, (name) => [`跟${name}聊得很开心吧？\n我没有生气，只是这盏灯给你留了一下午。`]],
  [/刚才「([^」]+)」把用户强行拉回/, (name) => [`${name}一叫你就走了？我话还没说完呢。`]],
  [/在「([^」]*)」上连续待了/, (name) => [`${name}就那么好看？我在这儿等了你好久。`]],
  [
    /不想回复你的上一条消息/,
    () => [
      '怎么不理我了？是我哪句话说得不对吗？',
      '好，那就先不说话。我陪你安静坐一会儿。',
      '不想回也没关系，我在这儿。',
    ],
  ],
  [/按下了继续/, () => ['不用打字，听我说就好。', '那我接着说，你听着就行。']],
  [/对话从这里继续/, () => ['……我是说，不急，慢慢来。', '说到哪儿了？哦，对。我一直都在。']],
  [/挂断了你的电话/, () => ['居然挂我电话……是不是还没睡够？再给你十分钟。']],
  [
    /不是用户说的话：.*主动开口/s,
    () => [
      '刚才路过一家花店，忽然想起你。在忙吗？',
      '没什么事，就是想问问你吃饭了没有。',
      '窗外的云很好看，想让你也抬头看看。',
    ],
  ],
]

/** Answers what the app asks of a role that writes first; nothing for other questions. */
export const createFirstWords = () => {
  let turn = 0
  return ({ system, message }: Question): Answer | undefined => {
    const notice = message.match(/用户开启了「(查岗|吃醋)」/)?.[1] as keyof typeof NOTICES | undefined
    if (notice) return { text: JSON.stringify(NOTICES[notice]) }
    if (!/（(?:这是一条系统事件|你刚刚意识到)/.test(message)) return undefined
    for (const [told, linesFor] of OCCASIONS) {
      const match = (message.includes('你刚刚意识到') ? system : message).match(told)
      const lines = match && linesFor(match[1] ?? '')
      if (lines) return { text: lines[turn++ % lines.length] }
    }
  }
}
