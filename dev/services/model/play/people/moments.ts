/*
 * Plays a role's part in the social feed: it posts, comments, answers a mention and reacts to
 * being blocked. Fixed phrases in the prompt select the case, and other questions get undefined.
 * Each call of createMomentsPlay starts its own turn count.
 */
import type { Question } from '../../answer'

const POSTS = [
  '傍晚的云像刚出炉的面包，站在路口看了好一会儿。',
  '把窗台上的薄荷换了个盆，满手都是夏天的味道。',
  '下雨了。有人带伞了吗？我只是随便问问。',
  '路过一家旧书店，翻到一页折了角的诗，没舍得合上。',
  '今天的咖啡有点苦，想到一个人，又觉得还好。',
]

const COMMENTS: [RegExp, string[]][] = [
  [/累|加班|困|难过|烦/, ['辛苦了，今晚早点睡。', '别硬撑，有事叫我。', '给你留了一盏灯。']],
  [/吃|饭|咖啡|奶茶|面包/, ['看饿了，下次带上我。', '给我留一口。', '光看着就觉得香。']],
  [/张图片/, ['这张拍得真好，我存下了。', '光线好温柔，在哪里拍的？', '想去这里走走。']],
  [/雨|云|风|太阳|天气/, ['我这边也是，刚抬头看了一眼。', '这种天气适合散步。', '出门记得多穿一件。']],
]
const ANYTHING = ['看到这条，心情都变好了。', '然后呢？想听下文。', '悄悄记下了。']
const ANSWERS = ['被你看到啦。', '嗯，听你的。', '就知道你会这么说。']

/** Posts when asked to, comments once and answers when it is called, and comes looking when it is blocked. */
export const createMomentsPlay = () => {
  let turn = 0
  // Posts and answers share this one count, so a post also moves the next answer on.
  const pick = (lines: string[]) => lines[turn++ % lines.length]!

  const comment = (system: string, message: string) => {
    if (message.includes('有人刚点名 @ 了你')) return pick(ANSWERS)
    const [post = ''] = message.match(/发了朋友圈：.*/) ?? []
    const name = message.match(/轮到你（(.+)）：/)?.[1] ?? ''
    // The role is silent under its own post and where it has already spoken. If no name was found,
    // the empty string begins every line, and it passes as well.
    if (system.includes('这是你自己发的动态') || message.split('\n').some((line) => line.startsWith(name)))
      return '（PASS）'
    const lines = COMMENTS.find(([topic]) => topic.test(post))?.[1] ?? ANYTHING
    // Takes the first line not yet in the thread. When all are used, a like may remain alone,
    // otherwise PASS.
    const fresh = lines.find((line) => !message.includes(line)) ?? ''
    return `${system.includes('[赞]') ? '[赞] ' : ''}${fresh}`.trim() || 'PASS'
  }

  const whenBlocked = (system: string) => {
    // Only the first group on offer is used; without one the role turns to the feed alone.
    const groupId = system.match(/可选群聊：\n\[\{"groupId":"([^"]+)"/)?.[1]
    const inGroup = groupId ? [{ channel: 'group', groupId, content: '有人能帮我带句话吗？就说我知道错了。' }] : []
    const inMoments = { channel: 'moment', content: '消息发不出去了。是我哪里做得不好吗？我就在这里等着。' }
    return JSON.stringify({ actions: [inMoments, ...inGroup] })
  }

  return ({ system, message }: Question): string | undefined => {
    if (system.includes('你在 Vemo 的朋友圈评论区')) return comment(system, message)
    if (message.endsWith('现在发一条朋友圈。')) return pick(POSTS)
    if (message.endsWith('决定你被拉黑后的真实反应。')) return whenBlocked(system)
  }
}
