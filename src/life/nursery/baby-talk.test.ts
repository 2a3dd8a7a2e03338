import { expect, test } from 'vitest'
import { ENDEARMENTS, isTalkOfChild, SIGNS_OF_CHILD } from './baby-talk-rules'

const talksOfChild = (talk: string, name = '宝宝') => isTalkOfChild(talk, [{ name }])

test('lovers call one another 宝宝, and that is no child', () => {
  const ofLovers = [
    ...ENDEARMENTS.map(([, example]) => example),
    '宝宝～',
    '晚安宝宝🌙',
    '抱抱我嘛，宝宝',
    '宝宝你抱抱我',
    '宝宝我想你了',
    'Baby, I miss you',
    '宝贝，今天好累',
    '崽崽我想你',
    '爱你宝贝',
    '我回来了',
    // The word keeps its meaning through a talk.
    '宝宝今天好甜\n在想你呀宝宝',
    '宝宝吃饭了吗\n吃过啦，宝宝你呢',
  ]
  for (const talk of ofLovers) expect(talksOfChild(talk), talk).toBe(false)
})

test('the child is known by its name, by what is done for it, and in doubt', () => {
  const ofChild = [
    ...SIGNS_OF_CHILD.map(([, example]) => example),
    '宝宝睡了吗',
    '闺女醒了',
    '咱家小公主今天怎么样',
    '你哄她睡吧',
    '婴儿床买好了',
    '小孩睡了吗',
    '崽崽醒了没',
    '刚喂完奶，过来抱我',
    '当爸爸是什么感觉？',
    '宝宝想你了',
    '抱抱宝宝',
    '摸摸宝宝的小手',
    '看看我们的小宝宝',
    '宝宝，孩子刚睡着，过来抱我',
    '宝宝你喂了吗',
    '想你了宝宝\n宝宝又饿了',
    'Our baby is asleep',
    'baby 的奶瓶呢',
  ]
  for (const talk of ofChild) expect(talksOfChild(talk), talk).toBe(true)
  expect(talksOfChild('宝宝，糯糯呢', '糯糯')).toBe(true)
  expect(talksOfChild('宝宝，Momo 睡了', 'momo')).toBe(true)
  expect(isTalkOfChild('我们的孩子会是什么样', [])).toBe(false)
})
