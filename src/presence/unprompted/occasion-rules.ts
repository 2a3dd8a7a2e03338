import { cutText } from '#src/runtime/basics/text-rules'

/** What happened before a role wrote: the model reads `content`, the chat shows `eventLabel` as a line. */
export interface Occasion {
  content: string
  eventLabel: string
}

export const instructedOccasion = (instruction: string, label = ''): Occasion => ({
  content: `（这是一条系统事件，不是用户说的话：${instruction}。请你据此主动开口，像平时发消息一样自然地说，不要复述或提及这行括号里的内容，也不要说"系统提示"。）`,
  eventLabel: cutText(label, 120) || '系统事件',
})

/** The label of a text that nothing has brought about. */
export const OUT_OF_THE_BLUE = '主动消息'

export const CHECK_IN_OCCASION: Occasion = {
  content: '（这是一条系统事件，不是用户说的话：用户冷落了你太久，你查岗时说了这句话。这条不需要你回应。）',
  eventLabel: 'TA 来查岗了',
}

export const PEEK_OCCASION: Occasion = {
  content:
    '（这是一条系统事件，不是用户说的话：用户没有密码，却偷偷翻看了你的手机，你发现后说了这句话。这条不需要你回应。）',
  eventLabel: '偷看手机被发现了',
}

export const blockOccasion = (blocked: boolean): Occasion => ({
  content: `（这是一条系统事件，不是用户说的话：用户${blocked ? '拉黑了你' : '把你从黑名单里放了出来'}。这条不需要你回应。）`,
  eventLabel: blocked ? '你拉黑了 TA' : '你取消了拉黑',
})

export const RUNTIME_OCCASION: Occasion = {
  content: '（这是一条连续运行时事件，不是用户说的话：你决定主动发出下一条消息。这条不需要你回应。）',
  eventLabel: '连续运行时唤醒',
}

/** The title of a chat that a role has begun. It stands empty until the first words have come. */
export const BEGUN_BY_ROLE = '主动消息'
