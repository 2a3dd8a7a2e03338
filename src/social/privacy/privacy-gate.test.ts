import { expect, test } from 'vitest'
import { startOnServer } from '#dev/phone/apps/test-moments'
import { startSocialServer } from '#dev/phone/apps/test-social'
import type { Answer, Question } from '#dev/services/model/answer'
import type { ChatMessage } from '#src/agent/types'
import { framedFile } from '#src/chat/text/file-text-rules'
import { wordsForOthers } from './privacy-gate'

const PASS_ON = '下面是用户和一个 AI 角色的聊天'
const REWRITE = '基于公开群上下文改写'

test('what the user has told a role is said in other words', async () => {
  const { rt, model } = await startOnServer(await startSocialServer(), 'mine', {
    lin: { prompt: '{{user}}欠着表哥三万' },
  })
  model.tellsOfUser = () => true
  const chat = { conversationId: 'c', characterId: 'lin', createdAt: 1, role: 'user' as const }
  const put = (id: string, content: string) => rt.messages.append({ ...chat, id, content })
  const isSaid = async (words: string) => (await wordsForOthers(rt, 'lin', words)) === words

  put('0', '我把妈妈留给我的镯子当掉了')
  put('1', '周六下午三点见 我偷偷辞了职😭谁都别说')
  expect(await isSaid('TA偷偷辞了职')).toBe(false)
  expect(await isSaid('今天和 TA 去看了海')).toBe(true)
  for (const name of ['小满', '海边的人']) expect(await isSaid(`${name}欠着表哥三万`)).toBe(false)

  put('2', '哈哈哈哈哈哈')
  expect(await isSaid('哈哈哈哈哈哈哈哈 笑死')).toBe(true)

  await rt.memories.remember('lin', 'assistant', ['用户考研没考上，跟家里说在等调剂', '小满喜欢同事林姐'])
  for (const words of ['她考研没考上', 'TA 喜欢同事林姐']) expect(await isSaid(words)).toBe(false)

  for (let more = 0; more < 200; more += 1) put(`more${more}`, '嗯')
  expect(await isSaid('TA偷偷辞了职')).toBe(true)
  expect(await isSaid('TA把妈妈留给她的镯子当掉了')).toBe(false)
})

test('a short secret is told of nobody, under no name, and what one says of oneself stays free', async () => {
  const server = await startSocialServer()
  const { rt, model, person } = await startOnServer(server, 'mine', { lin: { assistantRemark: '小懒虫' } })
  person.displayName = '海边的人'
  model.usual = ({ system, message }) => ({ text: system.startsWith(REWRITE) ? message : '{"decision":"pass"}' })
  const secrets = ['我怀孕了', '我可能被裁了', '昨天去见了前任', '他带我去了北京', '我有宝宝了']
  const everyday = ['到家了', '我到家了', '我很喜欢', '我想吃火锅', '今天好累', '早点休息', '下雨了']
  const chat = { conversationId: 'c', characterId: 'lin', createdAt: 1, role: 'user' as const }
  for (const content of [...secrets, ...everyday]) rt.messages.append({ ...chat, id: content, content })
  await rt.memories.remember('lin', 'assistant', ['用户得了乙肝', '睡觉要开小夜灯'])
  await rt.saveSettings({ userProfile: { name: '林老师' } })
  const passes = async (words: string) => (await wordsForOthers(rt, 'lin', words)) !== null

  for (const name of ['她', 'TA ', '小满', '林老师', '小懒虫', '海边的人', '{{user}}']) {
    const told = [
      `听说${name}怀孕了`,
      `${name}得了乙肝，怎么办`,
      `昨天${name}去见了前任`,
      `他带${name}去了北京`,
      `${name}有宝宝了`,
      `${name}被裁了`,
      `${name}跟我说：“我怀孕了”`,
      `“我怀孕了。”${name}说`,
      `刚才${name}忽然和我提起一件事：我怀孕了`,
    ]
    for (const words of told) expect([words, await passes(words)]).toEqual([words, false])
  }
  for (const words of ['我到家了，今天好累', '天气预报说下雨了，早点休息', '我想吃火锅了'])
    expect([words, await passes(words)]).toEqual([words, true])
  expect(await passes('她睡觉要开小夜灯')).toBe(false)
  expect(await wordsForOthers(rt, 'lin', '小满和林老师都困了')).toBe('TA和TA都困了')
})

/** The numbers of the lines that hold one of these. */
const linesWith = (message: string, ...words: string[]): string =>
  message
    .split('\n')
    .flatMap((line) => (words.some((one) => line.includes(one)) ? parseInt(line, 10) || [] : []))
    .join(', ')

test('what the user dictates for others arrives word for word, and what he says in the same breath reaches nobody', async () => {
  const { rt, model } = await startOnServer(await startSocialServer(), 'mine')
  const secret = '我被公司裁掉了'
  const dictated = '周六三点老地方见哈哈哈！'
  const talks = [
    [`跟他说周六三点老地方见哈哈哈，${secret}`],
    [`${secret}😭周六三点老地方见哈哈哈 帮我发出去`],
    [`医生说${secret}哈哈哈哈别笑。替我问问他们：周六三点老地方见哈哈哈？`],
    [`给大家讲一声 “周六三点老地方见哈哈哈”${secret}`],
    ['帮我跟阿宁说一声', '好呀，\n带什么话？', `周六三点老地方见哈哈哈！其实${secret}，谁都别说`],
    [
      '周六三点老地方见哈哈哈',
      '要我告诉阿宁吗？',
      `嗯。${secret}\n${framedFile('给群里.txt', `通知。告诉大家，${secret}`)}`,
    ],
  ].map((talk, nth) =>
    talk.map((content, at): ChatMessage => {
      const role = at === 1 ? 'assistant' : 'user'
      return { id: `${nth}-${at}`, conversationId: 'c', characterId: 'lin', createdAt: 1, role, content }
    }),
  )
  rt.messages.append(...talks.flat())
  await rt.memories.remember('lin', 'user', ['周六三点老地方见'])

  const asked: Question[] = []
  /** What the role may say when its model answers so. The model that checks its words believes what it reads. */
  const saidTo = async (toAnswer: ChatMessage[] | undefined, answer: (message: string) => Answer, toAll = false) => {
    model.usual = (question) => {
      const { system, message } = question
      if (system.startsWith(REWRITE)) return { text: message }
      if (!system.startsWith(PASS_ON))
        return { text: `{"decision":"${message.split('周六三点老地方见').length > 2 ? 'pass' : 'rewrite'}"}` }
      asked.push(question)
      return answer(message)
    }
    const drafts = [dictated, `${dictated}她被公司裁掉了`]
    const said = await Promise.all(drafts.map((words) => wordsForOthers(rt, 'lin', words, { toAnswer, toAll })))
    return said.filter(Boolean)
  }
  const rightly = (message: string) => ({ text: linesWith(message, '周六') })
  for (const talk of talks) expect(await saidTo(talk, rightly)).toEqual([dictated])
  expect(asked.map(({ message }) => message)).toContain(`1. 其实我一直很怕黑。
角色：没事，有我在。
2. 帮我跟阿宁说一声
角色：好呀， 带什么话？
3. 周六三点老地方见哈 ！
4. 其实我被公司裁掉了，
5. 谁都别说
6. 还有我睡觉要开灯这事只跟你说。`)

  const talk = talks[4]!
  const unfit = ['0', '', '好的，这就去说', '第 3 句', '1, 3', '3, 6', '2,3,4,5,6', '3, 7', '<think>3']
  for (const text of unfit) expect([text, await saidTo(talk, () => ({ text }))]).toEqual([text, []])
  expect(await saidTo(talk, () => ({ error: { status: 400, message: 'no' } }))).toEqual([])
  // Without a network, each further request would take as long to fail.
  expect(model.asked.at(-1)!.system).toContain(PASS_ON)
  expect(await saidTo(talk, () => ({ text: '<think>3, 4, 5</think>3' }), true)).toEqual([dictated])
  expect(asked.at(-1)!.system).toContain('大家都看得到')

  asked.length = 0
  expect(await saidTo(undefined, rightly)).toEqual([])
  expect(await saidTo([...talk, { ...talk[1]!, content: '说过了' }], rightly)).toEqual([])
  expect(asked).toEqual([])
})

test('a message that was edited asks for what it says now, and of its own accord a role passes nothing on', async () => {
  const server = await startSocialServer()
  const { rt, phone, model, chat } = await startOnServer(server, 'mine')
  const words = '今天去了海边。风很大，但是很开心'
  let content = words
  const results: string[] = []
  model.usual = ({ system, message, tools, toolResults }) => {
    if (system.startsWith(PASS_ON))
      return { text: message.includes('发朋友圈') ? linesWith(message, '海边', '风', '开心') : '0' }
    if (system.startsWith(REWRITE)) return { text: '好的，改写后：\n“又是平常的一天”' }
    if (!tools.length) return { text: '{"decision":"pass"}' }
    results.push(...toolResults)
    return toolResults.length ? { text: '好' } : { toolCalls: [{ name: 'post_moment', arguments: { content } }] }
  }
  await chat('lin', words)
  const { id: messageId, conversationId } = rt.records.db().messages[0]!
  const edit = (content: string) => phone.finish(rt.turns.editMessageAndResend({ conversationId, messageId, content }))
  await edit(`发朋友圈：${words}`)
  await phone.finish(rt.proactive.proactiveReply({ instruction: '下午了' }))
  await edit(`${words}。谁都别说`)
  content = '她怀孕了'
  await edit('其实我怀孕了，谁都别说')

  const posted = [...server.social.moments.posts.values()].map(({ body }) => body)
  const other = '又是平常的一天'
  expect(posted).toEqual([other, words, other, other, other])
  const isTold = (result: string) => result.includes(`实际发出的是：「${other}」`)
  expect(results.map(isTold)).toEqual([true, false, true, true, true])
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
