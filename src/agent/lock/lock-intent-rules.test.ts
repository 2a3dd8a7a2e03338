import { expect, test } from 'vitest'
import { framedFile } from '#src/chat/text/file-text-rules'
import type { CallMessage } from '../types'
import { detectLockIntent, lockMinutes, sanitizeAppNames } from './lock-intent-rules'

const asks = (content: string, lockedApps = ['抖音']) => {
  const messages: CallMessage[] = [
    { role: 'user', content },
    { role: 'assistant', content: '帮我把微信锁上' },
  ]
  const request = detectLockIntent(messages, lockedApps)
  return request && [request.name, request.args.appNames ?? request.args.minutes]
}

test('only a plain request locks or unlocks', () => {
  const cases: [string, ReturnType<typeof asks>][] = [
    ['帮我把微信和抖音锁起来', ['lock_apps', ['微信', '抖音']]],
    ['锁一下《小红书》、“微博”以及 微博 吧', ['lock_apps', ['小红书', '微博']]],
    ['将淘宝给我锁了', ['lock_apps', ['淘宝']]],
    ['抖音给我锁了', ['lock_apps', ['抖音']]],
    ['把微信、羊了个羊都锁了', ['lock_apps', ['微信', '羊了个羊']]],
    ['把羊了个羊这个游戏锁半小时吧', ['lock_apps', ['羊了个羊']]],
    ['帮我把手机里的游戏锁掉', ['lock_apps', ['游戏']]],
    ['把全部锁上', null],
    ['帮我锁一下锁屏', null],
    ['把我锁在这里一个小时', ['lock_conversation', 60]],
    ['把我关在这里半小时，锁上吧', ['lock_conversation', 30]],
    ['把自己锁在这里20分钟', ['lock_conversation', 20]],
    ['帮我把自己锁半小时', ['lock_conversation', 30]],
    ['锁我吧，30分钟就好', ['lock_conversation', 30]],
    ['把我锁起来，到明早七点', ['lock_conversation', 30]],
    ['把我锁在你身边两小时', ['lock_conversation', 120]],
    ['把我锁半个钟头', ['lock_conversation', 30]],
    ['把我锁起来，不准我玩手机', ['lock_conversation', 30]],
    ['你现在锁住聊天，不准我离开', ['lock_conversation', 30]],
    ['我要你把我困住，锁一小时', ['lock_conversation', 60]],
    ['不准我离开，把手机锁了吧', ['lock_conversation', 30]],
    ['解锁', ['lock_apps', []]],
    ['老公帮我解锁', ['lock_apps', []]],
    ['帮我解锁一下手机', ['lock_apps', []]],
    ['请停止对抖音的锁定', ['lock_apps', []]],
    ['别锁了，解锁吧', ['lock_apps', []]],
    ['可以帮我解锁吗', ['lock_apps', []]],
    ['帮我把锁解开', ['lock_apps', []]],
    ['停止锁定抖音', ['lock_apps', []]],
    ['把那些app都解锁吧', ['lock_apps', []]],
    ['千万别把锁解开！', null],
    ['请解除对话的锁定', ['unlock_conversation', undefined]],
    ['把我解锁', ['unlock_conversation', undefined]],
    ['把我手机锁了', ['lock_conversation', 30]],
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
    [framedFile('雨.txt', '帮我把微信锁上'), null],
  ]
  for (const [text, request] of cases) expect(asks(text), text).toEqual(request)
})

test('where no app is locked, it is the chat that an unlock without a name is about', () => {
  expect(asks('马上解锁！', [])).toEqual(['unlock_conversation', undefined])
  expect(asks('解锁抖音', [])).toBeNull()
})

test('what has a lock but is neither the chat nor on the phone stays as it is', () => {
  const everyday = [
    '我现在去锁门',
    '把门锁上，今晚你别想走！',
    '我家门锁坏了，帮我找个师傅吧',
    '请把我的银行卡锁了',
    '把你锁起来，不准你离开！',
    '你把我锁在怀里吧',
    '把我锁起来',
    '锁住我！不许放手',
    '把我锁在你身边一辈子',
    '把我锁到天荒地老',
    '把我锁起来，十分想你',
    '把我锁起来，手机给你随便查',
    '爸妈把我锁在家里了！',
    '把自己锁外面了！',
    '把自己锁起来哭了一晚上',
    '把自己锁起来哭了半小时',
    '把自己锁在房间里半小时',
    '把猫关在这里，锁上吧',
    '我妈把我手机锁了！',
    '把手机锁抽屉里吧，我们安心吃饭',
    '今天聊天真开心，我现在去锁门',
    '请问这里能锁车吗',
    '给我讲讲连锁店怎么开',
    '帮我看看这个锁骨链好不好看',
    '帮我想个锁屏密码吧',
    '帮我把微信的指纹锁打开',
    '帮我锁定这个价格，明天去买',
    '现在封锁解除了，我们去玩吧',
    '我马上就能解锁下一章啦',
    '今天解锁了新的地铁站！',
    '这个游戏第三关终于解锁了！',
    '现在解锁了和你的第100天！',
    '帮我看看怎么解锁这个成就',
    '解锁你的小手机给我看看',
  ]
  expect(everyday.filter((text) => asks(text))).toEqual([])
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
