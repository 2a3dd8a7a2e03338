import { expect, test } from 'vitest'
import { detectLockIntent, lockMinutes, sanitizeAppNames } from './lock-intent-rules'

const asks = (content: string) => {
  const request = detectLockIntent([
    { role: 'user', content },
    { role: 'assistant', content: '帮我把微信锁上' },
  ])
  return request && [request.name, request.args.appNames ?? request.args.minutes]
}

test('only a plain request locks or unlocks', () => {
  const cases: [string, ReturnType<typeof asks>][] = [
    ['帮我把微信和抖音锁起来', ['lock_apps', ['微信', '抖音']]],
    ['锁一下《小红书》、“微博”以及 微博 吧', ['lock_apps', ['小红书', '微博']]],
    ['将淘宝给我锁了', ['lock_apps', ['淘宝']]],
    ['把全部锁上', null],
    ['帮我锁一下锁屏', null],
    ['把我锁在这里一个小时', ['lock_conversation', 60]],
    ['你现在锁住聊天，不准我离开', ['lock_conversation', 30]],
    ['解锁', ['lock_apps', []]],
    ['别锁了，解锁吧', ['lock_apps', []]],
    ['请解除对话的锁定', ['unlock_conversation', undefined]],
    ['不要锁我', null],
    ['把抖音锁起来，今晚都别解锁', null],
    ['现在不要解锁微信', null],
    ['现在不许解锁微信', null],
    ['把抖音锁起来，不准解锁', ['lock_apps', ['抖音']]],
    ['求你了，别再解锁抖音了吧', null],
    ['为什么你会锁定我？', null],
    ['我把钥匙锁在家里了', null],
    ['你好', null],
    [`帮我把微信锁上${'。'.repeat(294)}`, null],
  ]
  for (const [text, request] of cases) expect(asks(text), text).toEqual(request)
})

test('a duration is read as a whole and kept within two hours', () => {
  const cases: [string, number][] = [
    ['锁我1.5小时', 90],
    ['锁 1000 分钟', 120],
    ['锁我三个小时', 120],
    ['锁二十五分钟', 25],
    ['锁一百零五分钟', 105],
    ['锁0分钟', 1],
    ['锁我', 30],
  ]
  for (const [text, minutes] of cases) expect(lockMinutes(text), text).toBe(minutes)
})

test('a model may name the same app twice, the screen lock, or no list at all', () => {
  expect(sanitizeAppNames(['QQ 音乐', 'qq音乐', ' ', 'Lock_Screen', null])).toEqual({
    appNames: ['QQ 音乐'],
    rejected: ['Lock_Screen'],
  })
  expect(sanitizeAppNames('微信')).toEqual({ appNames: [], rejected: [] })
})
