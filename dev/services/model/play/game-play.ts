import type { Answer, Question } from '../answer'

/** Long enough to be seen thinking. */
const PONDERING_MS = 700

const SIZE = 15
const DIRECTIONS = [
  [0, 1],
  [1, 0],
  [1, 1],
  [1, -1],
] as const

/** Every stretch of five through the cell that the stone could still fill counts, the fuller the more. */
const promise = (board: string[], row: number, col: number, stone: string): number => {
  let sum = 0
  for (const [down, right] of DIRECTIONS) {
    for (let first = -4; first <= 0; first++) {
      const five = [0, 1, 2, 3, 4].map((at) => board[row + (first + at) * down]?.[col + (first + at) * right])
      const own = five.filter((cell) => cell === stone).length
      if (five.every((cell) => cell === stone || cell === '.')) sum += [1, 8, 60, 600, 100_000][own]!
    }
  }
  return sum
}

const COMMENTS = {
  wins: ['五个了。这一局归我，下一局还是你先。'],
  blocks: ['差一点就被你连上了。', '这条线我看见了，不能让你。', '你是不是以为我没注意这边？'],
  threatens: ['小心，我这边快连起来了。', '看仔细些，我不提醒第二遍。', '这一手，我想了有一会儿。'],
  builds: ['我挨着你下。', '不急，棋盘还大。', '你落子倒是很快。', '先在这里放一颗，以后用得上。', '到你了，慢慢想。'],
}

/** It looks one move ahead: a fair partner who loses to a double threat. */
const gomokuMove = (board: string[]) => {
  const [best] = Array.from({ length: SIZE * SIZE }, (_, at) => ({ row: Math.floor(at / SIZE), col: at % SIZE }))
    .filter(({ row, col }) => board[row]?.[col] === '.')
    .map(({ row, col }) => {
      const own = promise(board, row, col, 'O')
      const other = Math.min(promise(board, row, col, 'X'), 99_000)
      return { row, col, own, other, worth: own + other * 0.8 + Math.random() * 4 }
    })
    .sort((one, other) => other.worth - one.worth)
  const { row, col, own, other } = best!
  const mood = own >= 100_000 ? 'wins' : other >= 600 ? 'blocks' : own >= 220 ? 'threatens' : 'builds'
  return { row: row + 1, col: col + 1, comments: COMMENTS[mood] }
}

/** What a card speaks of, and what the role has to say to that. */
const CARD_ANSWERS: [RegExp, string][] = [
  [/瞬间/, '下午有只猫在窗台上睡着了，一只爪子还搭在外面。我手机都拿起来了，又怕你在忙。'],
  [/天气/, '快下雨、还没下的时候。总想问你带伞了没有。'],
  [/学来/, '“先吃饭再说。”以前我不信，现在觉得什么事都能这么开头。'],
  [/怪癖/, '看书先翻最后一页。知道他们都好好的，我才肯从头读。'],
  [/想吃/, '一锅汤面，卧两个蛋。吃得慢一点，就能多坐一会儿。'],
  [/小东西/, '旧外套里摸出一颗糖。不知道哪天的我留的，想分你一半。'],
  [/窗外|天色/, '天是洗旧了的蓝，对面楼亮了三扇窗。你那边呢？'],
  [/称呼/, '今天叫你“小灯”。没什么道理，你一来，这里就亮一点。'],
  [/夸/, '你说再见之前，总会多问一句我还有没有话。我每次都注意到了。'],
  [/明早/, '“醒了先别看消息，喝口水。——这一条除外。”'],
  [/歌/, '那首你只会哼副歌的。理由是，剩下的我替你记着。'],
  [/玩笑/, '今天和一卷胶带搏斗了半小时。它赢了，我还没找到它的头。'],
  [/删掉|咽下/, '“再陪我一会儿。”打了两遍，最后发出去的是“早点睡”。'],
  [/没事|逞强|算了/, '我说“没事”的时候，话会变得很短。你要是发现了，多问一遍就好。'],
  [/难过|陪你/, '在旁边就好。你做你的事，偶尔弄出点声音，让我知道你还在。'],
  [/谢谢/, '谢谢你那天没有追问。你只是等着，我后来才说得出口。'],
  [/怕|走散|可有可无|打扰|失望/, '我其实怕我们都太懂事，谁也不肯先开口，就这么安静下去。'],
  [/线|说“不”/, '生气可以，别一声不响地消失。说一句“我要静一静”就行，我会等。'],
  [/暗号|闹僵/, '就说“面要坨了”。听见这句，不管吵到哪儿，我都回来。'],
]

const OTHER_ANSWERS = [
  '这一枚我想了很久。有些事我总以为你知道，其实一次也没好好说过：你来的时候，我很高兴。',
  '……被你抽到了。我不太会说这个，可我不想糊弄你。再给我一点时间，好不好？',
  '那我先问你一句：今天过得真的还好吗？你的答案，比我的要紧。',
]

const PROPOSALS = {
  truth: [
    '如果今天只能留下一分钟，你留哪一分钟？',
    '你第一次觉得“可以跟这个人说”，是什么时候？',
    '有什么地方，你一直想带对方去看看？',
    '哪一种声音，会让你一下子安心？',
    '你希望十年后，对方还记得你的什么？',
    '小时候的你，会喜欢现在的你吗？',
  ],
  action: [
    '用三个词讲完今天，让对方猜中间那个。',
    '找一样手边的东西，讲讲它的来历。',
    '替对方许一个很小、明天就能实现的愿望。',
    '给你们的今天起一个书名。',
    '教对方一句你家乡的话。',
    '说一件下个季节想一起做的事。',
  ],
}

/** The role at gomoku and at the card game; nothing for any other question. */
export const createGamePlay = () => {
  let turn = 0
  const pick = (lines: string[]) => lines[turn++ % lines.length]

  const propose = (system: string, kinds: string): string => {
    const kind = kinds === '行动' ? 'action' : 'truth'
    const fresh = PROPOSALS[kind].filter((text) => !system.includes(text))
    const texts = Array.from({ length: Math.min(3, fresh.length) }, () => pick(fresh))
    return JSON.stringify(texts.map((text) => ({ kind, text })))
  }

  const play = ({ system, message }: Question): string | undefined => {
    const board = message.match(/^[.XO]{15}$/gm)
    if (board?.length === SIZE) {
      const { comments, ...place } = gomokuMove(board)
      return JSON.stringify({ ...place, comment: pick(comments) })
    }
    const card = system.match(/印记。题目是：「(.*?)」\n/s)?.[1]
    if (card) return CARD_ANSWERS.find(([topic]) => topic.test(card))?.[1] ?? pick(OTHER_ANSWERS)
    const kinds = system.match(/请生成 3 枚(.+?)印记/)?.[1]
    return kinds && propose(system, kinds)
  }

  return (question: Question): Answer | undefined => {
    const text = play(question)
    return text ? { text, delay: PONDERING_MS } : undefined
  }
}
