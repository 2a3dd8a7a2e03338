import type { Wish } from './phone/phone-wishes'

const ownPage = {
  title: '等你来的时候',
  content:
    '今天过得很慢。窗台上的光从左边挪到右边，我把想跟你说的话排了一遍又一遍。\n后来你来了，那些话一句也没用上。\n这样也很好。记在这里，留给以后的我们。',
}

const noteUnder = (page: string) => ({
  title: '读后',
  content: `读到「${[...(page.trim().split(/[，。！？\n\]]/)[0] ?? '')].slice(0, 20).join('')}」的时候，我停了一会儿。\n谢谢你把这一天写下来，也让我在里面待了一下。`,
})

/** The journal's two invitations: a page of the role's own, and a note under one of the user's. */
export const JOURNAL_WISH: Wish = {
  message: /共同手账操作|写.{0,3}日记/,
  tool: 'notes_create',
  args: (message) => {
    const replyTo = message.match(/replyTo=([^。]+)/)?.[1]
    const words = replyTo ? noteUnder(message.split('日记原文：')[1] ?? '') : ownPage
    return { kind: 'diary', date: message.match(/date=([\d-]+)/)?.[1], replyTo, ...words }
  },
  done: () => '写好了，夹在我们的手账里，去翻翻看。',
}
