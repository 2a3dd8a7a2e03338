import type { ImprintKind } from '../../types'

export interface ImprintCard {
  id: string
  kind: ImprintKind
  /** From 1, light, to 3. */
  level: number
  /** May hold {{name}} and {{user}}. */
  text: string
}

/** Either player can face each of them, also one who is only there through the phone. None asks for a touch. */
const TEXTS: Record<ImprintKind, string[][]> = {
  truth: [
    [
      '今天有哪个瞬间，你差点就拿起手机讲给对方听？',
      '什么样的天气，会让你想起对方？',
      '有哪句话，是你从对方那里学来的？',
      '你有什么小怪癖，到现在还没告诉对方？',
      '今晚要是能坐在同一张桌子前，你想吃什么？',
      '最近有什么小东西，让你没来由地高兴了一下？',
    ],
    [
      '上一次你说“没事”的时候，其实怎么了？',
      '有没有一句话，你打好了，又一个字一个字删掉？',
      '难过的时候，你想有人说话，还是有人在旁边就好？',
      '什么时候你会担心，自己打扰了对方？',
      '哪件事你嘴上说算了，心里还没有？',
      '你逞强的时候，会在哪里露出破绽？',
    ],
    [
      '如果有一天你们走散了，你猜会是因为什么？',
      '你需要什么，却一直在等对方自己发现？',
      '哪条线，你希望对方永远不要跨过来？',
      '对方做什么的时候，你会觉得自己可有可无？',
      '为了不让对方失望，你藏起过什么？',
      '你最怕对方有一天看清你的什么？',
    ],
  ],
  action: [
    [
      '看一眼窗外，把此刻的天色讲给对方听。',
      '给对方取一个只在今天用的称呼。',
      '夸对方一件很小、很具体的事。',
      '写好对方明早醒来会看到的第一句话。',
      '挑一首歌送给此刻的对方，只说一个理由。',
      '把今天最麻烦的一件事，用一句玩笑讲完。',
    ],
    [
      '把一句欠了很久的谢谢，现在说出来。',
      '承认一件你做得不够好的事，不加“但是”。',
      '告诉对方：你不说话的时候，怎样陪你最好。',
      '问对方一个你一直想问、又怕多余的问题。',
      '讲一件对方以为你早就忘了的小事。',
      '慢慢呼吸三次，再说一句刚才想咽下去的话。',
    ],
    [
      '对一件你总是勉强答应的事，今天说“不”。',
      '把一句“你应该懂的”，换成一个明白的请求。',
      '说出一条底线，请对方只听，先不解释。',
      '和对方约一个暗号：吵得太凶时，说出它就先停下来。',
      '用“我其实怕”开头，把这句话说完。',
      '告诉对方：闹僵以后，哪句话能让你愿意回来。',
    ],
  ],
}

const cardsOf = (kind: ImprintKind): ImprintCard[] =>
  TEXTS[kind].flatMap((texts, deep) =>
    texts.map((text, at) => ({ id: `${kind[0]}${deep + 1}0${at + 1}`, kind, level: deep + 1, text })),
  )

export const IMPRINT_DECK: ImprintCard[] = [...cardsOf('truth'), ...cardsOf('action')]
