import { expect, test } from 'vitest'
import type { ChatMessage } from '#src/agent/types'
import {
  findLookImage,
  listLookImages,
  lookImagesPrompt,
  parseLookMarkers,
  stripLookMarkers,
} from './look-marker-rules'

const pictures = (count: number) =>
  Array.from(
    { length: count },
    (_, at) => ({ id: `m${at}`, role: 'user', image: `p${at}`, content: '' }) as ChatMessage,
  )

test('a role is offered the newest pictures of the chat and the first of its gallery', () => {
  const gallery = [{ note: '没有图' }, ...Array.from({ length: 70 }, (_, at) => ({ image: `g${at}` }))]
  const list = listLookImages({ messages: pictures(35), gallery })
  expect(list).toHaveLength(90)
  expect(findLookImage(list, 'c 1')?.image).toBe('p5')
  expect(findLookImage(list, 'G60')?.image).toBe('g59')
})

test('markers are found however they are spelt', () => {
  expect(parseLookMarkers('[[ SET_BG ： g 12 ]]嗯[[set_avatar:C3]][[set_bg:12]]')).toEqual([
    { kind: 'bg', code: 'G12' },
    { kind: 'avatar', code: 'C3' },
  ])
})

test.each([
  ['换好了 [[set_bg:G2]] 好看吗', '换好了 好看吗', '换好了 好看吗'],
  [
    '他抬头。\n[[set_bg:G2]]\n　　海。\n\n[[set_bg:G3]]\n\n　　雨。',
    ...Array<string>(2).fill('他抬头。\n　　海。\n\n　　雨。'),
  ],
  ['换好了[[set_a', '换好了[[set_a', '换好了'],
  ['换好了\n[[set_bg:G2]', '换好了\n[[set_bg:G2]', '换好了'],
  ['看[1] 和 [[别的]]', '看[1] 和 [[别的]]', '看[1] 和 [[别的]]'],
  ['  没有标记  ', '  没有标记  ', '  没有标记  '],
  [
    '好[[set_bg:G2]] \n```\nif a[0]:\n    b()\n\n\nc()',
    '好\n```\nif a[0]:\n    b()\n\n\nc()',
    '好\n```\nif a[0]:\n    b()\n\n\nc()',
  ],
])('%j is shown as %j, and as %j while it is written', (text, whole, partial) => {
  expect(stripLookMarkers(text)).toBe(whole)
  expect(stripLookMarkers(text, { partial: true })).toBe(partial)
})

test('the list tells where each picture comes from', () => {
  const createdAt = Date.parse('2025-10-08T12:00:00Z')
  const [message] = pictures(1)
  const list = listLookImages({
    messages: [{ ...message!, content: '看，\n海', createdAt }],
    gallery: [{ image: 'g', note: '你的猫', addedAt: createdAt }],
  })
  expect(lookImagesPrompt({ list, userName: '小雨', selfBg: { code: 'G1' } })).toBe(
    '【可用图片】\nC1：小雨在10月8日发给你的图片（同一条消息里写着：「看， 海」）\n' +
      'G1：小雨放进你图库的图片（小雨的备注：「你的猫」），10月8日上传\n' +
      '现在的聊天背景是你自己设的 G1；你现在用的是原来的头像。',
  )
  expect(lookImagesPrompt({ list: [] })).toMatch(/^【可用图片】（暂时没有）\n/)
})
