import type { Answer, Question } from '../../answer'

const KINDS: [word: RegExp, type: string][] = [
  [/对话|聊天/, 'recent-chat'],
  [/心情/, 'mood'],
  [/日记/, 'diary'],
  [/日历/, 'calendar'],
  [/纪念日/, 'anniversary'],
  [/朋友圈/, 'moments'],
  [/五子棋|下棋/, 'gomoku'],
  [/照片/, 'photo'],
]

const SIZES: [word: RegExp, size: string][] = [
  [/迷你/, 'xs'],
  [/矮卡/, 'hs'],
  [/竖/, 'tall'],
  [/细条/, 'bar'],
  [/大/, 'l'],
  [/中/, 'm'],
]

type Item = [type: string, size: string]

/** Asked for nothing in particular, it has an idea of its own each time. */
const IDEAS: Item[][] = [
  [
    ['recent-chat', 'bar'],
    ['mood', 'xs'],
    ['diary', 'xs'],
    ['calendar', 'xs'],
    ['photo', 'tall'],
    ['anniversary', 's'],
    ['gomoku', 'hs'],
  ],
  [
    ['photo', 'm'],
    ['recent-chat', 'tall'],
    ['mood', 's'],
    ['calendar', 'hs'],
    ['diary', 'bar'],
  ],
  [
    ['recent-chat', 'm'],
    ['calendar', 's'],
    ['diary', 's'],
    ['anniversary', 'm'],
    ['moments', 'bar'],
  ],
]

/** What is meant by 几个小的. */
const SOME = ['recent-chat', 'mood', 'diary', 'calendar']

/** Part by part, what is named in the wish, in the size that is said with it. */
const itemsNamedIn = (wish: string): Item[] =>
  wish.split(/[，。；,;]/).flatMap((part) => {
    const size = SIZES.find(([word]) => word.test(part))?.[1] ?? 's'
    const found = KINDS.filter(([word]) => word.test(part)).map(([word, type]) => ({ type, at: part.search(word) }))
    const kinds = found.sort((one, other) => one.at - other.at).map(({ type }) => type)
    const some = /几个|一些/.test(part) ? SOME.slice(size === 'xs' ? 1 : 0) : []
    return (kinds.length ? kinds : some).map((type): Item => [type, size])
  })

const ASKED_TO_DESIGN = /首页的布局设计助手/
const WISH = /首页|小组件/

/** On the iPhone it redesigns the home when it is asked to, and then draws the plan of it too. */
export const createHomeDesignPlay = () => {
  let turn = 0

  const plan = (prompt: string): string => {
    const wish = prompt.match(/这次的要求：(.*)$/s)?.[1] ?? ''
    const codes = [...prompt.matchAll(/"id":"([CG]\d+)"/g)].map(([, code]) => code!)
    const wanted = wish.match(/[CG]\d+/i)?.[0].toUpperCase()
    const picture = codes.find((code) => code === wanted) ?? codes.pop()
    const named = itemsNamedIn(wish)
    /** Nobody is surprised by an empty frame. */
    const idea = () =>
      IDEAS[turn++ % IDEAS.length]!.map(([type, size]): Item => [type === 'photo' && !picture ? 'moments' : type, size])
    const items = (named.length ? named : idea()).map(([type, size]) => ({
      id: null,
      type,
      size,
      ...(type === 'photo' && picture && { assetId: picture }),
    }))
    return JSON.stringify({ reply: '重新排好了', items })
  }

  return ({ system, message: prompt }: Question, message: string): Answer | undefined => {
    if (ASKED_TO_DESIGN.test(system)) return { text: plan(prompt) }
    if (!system.includes('【帮 TA 设计手机首页】') || !WISH.test(message)) return
    if (/撤销|换回|改回|恢复/.test(message)) return { text: '好，换回原来的样子。[[undo_home]]' }
    if (!/[改换排放设布弄整]|加|好看|惊喜/.test(message)) return
    return {
      text: `你的首页交给我。[[design_home:${message.replace(/[[\]\n]/g, ' ').slice(0, 200)}]]\n等一下回去看看，喜不喜欢？`,
    }
  }
}
