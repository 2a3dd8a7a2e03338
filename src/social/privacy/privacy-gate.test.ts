import { expect, test } from 'vitest'
import { startOnServer } from '#dev/phone/apps/test-moments'
import { startSocialServer } from '#dev/phone/apps/test-social'
import { framedFile } from '#src/chat/text/file-text-rules'
import { wordsForOthers } from './privacy-gate'

test('what the user has told a role is said in other words, unless it is what the role was just asked to pass on', async () => {
  const { rt, model } = await startOnServer(await startSocialServer(), 'mine', {
    lin: { prompt: '{{user}}欠着表哥三万' },
  })
  model.tellsOfUser = () => true
  const chat = { conversationId: 'c', characterId: 'lin', createdAt: 1 }
  const said = '跟他说周六下午三点见 我偷偷辞了职😭谁都别说'
  const put = (id: string, role: 'user' | 'assistant', content: string) =>
    rt.messages.append({ ...chat, id, role, content })
  const isSaid = async (words: string, answering?: { conversationId: string; replacedIds?: ReadonlySet<string> }) =>
    (await wordsForOthers(rt, 'lin', words, answering)) === words

  put('0', 'user', '我把妈妈留给我的镯子当掉了')
  put('1', 'user', '周六下午三点见')
  put('2', 'assistant', '好')
  put('3', 'user', said)
  const here = { conversationId: 'c' }
  expect(await isSaid('周六下午三点见！', here)).toBe(true)
  expect(await isSaid('TA偷偷辞了职')).toBe(false)
  expect(await isSaid('今天和 TA 去看了海')).toBe(true)
  for (const name of ['小满', '海边的人']) expect(await isSaid(`${name}欠着表哥三万`)).toBe(false)

  put('4', 'assistant', '说过了')
  expect(await isSaid('周六下午三点见！', here)).toBe(false)
  expect(await isSaid('周六下午三点见！', { ...here, replacedIds: new Set(['4']) })).toBe(true)

  put('5', 'user', '哈哈哈哈哈哈')
  expect(await isSaid('哈哈哈哈哈哈哈哈 笑死')).toBe(true)

  await rt.memories.remember('lin', 'assistant', ['用户考研没考上，跟家里说在等调剂', '小满喜欢同事林姐'])
  for (const words of ['她考研没考上', 'TA 喜欢同事林姐']) expect(await isSaid(words)).toBe(false)

  for (let more = 0; more < 200; more += 1) put(`more${more}`, 'user', '嗯')
  expect(await isSaid('TA偷偷辞了职')).toBe(true)
  expect(await isSaid('TA把妈妈留给她的镯子当掉了')).toBe(false)
})

test('a short secret is told of nobody, under no name, and what one says of oneself stays free', async () => {
  const server = await startSocialServer()
  const { rt, model, person } = await startOnServer(server, 'mine', { lin: { assistantRemark: '小懒虫' } })
  person.displayName = '海边的人'
  const task = '基于公开群上下文改写'
  model.usual = ({ system, message }) => ({ text: system.startsWith(task) ? message : '{"decision":"pass"}' })
  const secrets = ['我怀孕了', '我可能被裁了', '昨天去见了前任', '他带我去了北京', '我有宝宝了']
  const everyday = ['到家了', '我到家了', '我很喜欢', '我想吃火锅', '今天好累', '早点休息', '跟她说我睡觉要开小夜灯']
  const chat = { conversationId: 'c', characterId: 'lin', createdAt: 1, role: 'user' as const }
  for (const content of [...secrets, ...everyday]) rt.messages.append({ ...chat, id: content, content })
  await rt.memories.remember('lin', 'assistant', ['用户得了乙肝', '睡觉要开小夜灯'])
  const passes = async (words: string, answering?: { conversationId: string }) =>
    (await wordsForOthers(rt, 'lin', words, answering)) !== null

  for (const name of ['她', 'TA ', '小满', '小懒虫', '海边的人', '{{user}}']) {
    const told = [
      `听说${name}怀孕了`,
      `${name}得了乙肝，怎么办`,
      `昨天${name}去见了前任`,
      `他带${name}去了北京`,
      `${name}有宝宝了`,
      `${name}被裁了`,
      `${name}跟我说：“我怀孕了”`,
    ]
    for (const words of told) expect([words, await passes(words)]).toEqual([words, false])
  }
  for (const words of ['我到家了，今天好累', '下雨了，早点休息', '我想吃火锅了'])
    expect([words, await passes(words)]).toEqual([words, true])
  expect(await passes('她睡觉要开小夜灯')).toBe(false)
  expect(await passes('她睡觉要开小夜灯', { conversationId: 'c' })).toBe(true)
  expect(await passes('她怀孕了', { conversationId: 'c' })).toBe(false)
})

test('a secret is one at once, and only what the role is asked to pass on goes out', async () => {
  const { rt, model } = await startOnServer(await startSocialServer(), 'mine')
  model.usual = ({ system, message }) => ({
    text: system.startsWith('基于公开群上下文改写') ? message : '{"decision":"pass"}',
  })
  const secret = '我被公司裁掉了'
  const meantForTheRole = [
    `${secret}😭`,
    `${secret}哈哈哈哈别笑`,
    `告诉你个秘密：${secret}`,
    `告诉您，${secret}`,
    `其实${secret}`,
    `我没跟他说，${secret}`,
    `跟谁都别说，${secret}`,
    `跟家里说不出口${secret}`,
    `在群里发现${secret}`,
    `医生跟我说，${secret}`,
    `${secret}，你问问他`,
    `跟他说周六见，${secret}`,
    `告诉大家周六见😭${secret}`,
    `跟他说：周六见。${secret}`,
    framedFile('给群里.txt', `通知。告诉大家，${secret}`),
  ]
  const toPassOn = [
    `跟他说${secret}`,
    `跟他说${secret}，别发朋友圈`,
    `在群里发${secret}`,
    `帮我告诉大家，${secret}`,
    `${secret}！！发个朋友圈`,
    `刚下班。发条朋友圈：7:30下雨，${secret}`,
  ]
  const chat = { conversationId: 'c', characterId: 'lin', createdAt: 1 }
  for (const content of [...meantForTheRole, ...toPassOn]) {
    rt.messages.append({ ...chat, id: content, role: 'user', content })
    const words = await wordsForOthers(rt, 'lin', '她被公司裁掉了', chat)
    expect([content, words !== null]).toEqual([content, toPassOn.includes(content)])
    const post = await wordsForOthers(rt, 'lin', '她被公司裁掉了', { ...chat, toAll: true })
    expect([content, post !== null]).toEqual([content, toPassOn.slice(2).includes(content)])
    rt.messages.append({ ...chat, id: `to ${content}`, role: 'assistant', content: '嗯' })
  }

  const talk = ['帮我告诉大家一声', '好呀，想说什么？', secret]
  talk.forEach((content, at) => {
    rt.messages.append({ ...chat, id: `talk${at}`, role: at === 1 ? 'assistant' : 'user', content })
  })
  expect(await wordsForOthers(rt, 'lin', '她被公司裁掉了', chat)).not.toBeNull()
})

test('whoever checks the words hears when a minor reads along', async () => {
  const { rt, model } = await startOnServer(await startSocialServer(), 'mine')
  const isTold = async () => {
    await wordsForOthers(rt, 'lin', '下雨了，早点休息')
    return model.asked.at(-1)!.system.includes('群里有未成年人')
  }
  expect(await isTold()).toBe(false)
  rt.roles.patchCharacter('su', { prompt: '十四岁的初中生' })
  expect(await isTold()).toBe(true)
})
