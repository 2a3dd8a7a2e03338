import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { type ModelService, startModelService } from '#dev/services/model/service'
import { chatLookOf } from '#src/chat/history/chat-look-rules'
import { viewHistory } from '#src/chat/history/history-view-rules'
import { createChatMembers } from '#src/chat/members'
import type { PlatformName } from '#src/platform/types'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { ToolInput } from '../tools/local-tool-rules'
import type { ToolName } from '../tools/tool-table-rules'
import type {
  ChatMessage,
  ChatSendPayload,
  ChatStreamCallbacks,
  Conversation,
  ToolContext,
  ToolPermission,
} from '../types'
import { doneBefore, replacedDeeds } from './unanswered-rules'
import { passOnVersions } from './version-rules'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const says = (...texts: string[]) => service.script(...texts.map((text) => ({ text })))

/** The app with two roles, over the practice service. */
const openChat = async (platform: PlatformName = 'web') => {
  const role = (id: string, name: string, walletBalance = 0) => ({
    id,
    character: { name, walletBalance, prompt: `我是${name}本人` },
    provider: { type: 'deepseek', baseUrl: service.baseUrl, apiKey: 'any', model: `practice-${id}` },
  })
  const settings = {
    profiles: [role('lin', '林', 100), role('su', '苏')],
    activeProfileId: 'lin',
    userProfile: { name: '小满' },
    userWalletBalance: 50,
    messageTimestamps: false,
    settingsMigrationVersion: 3,
  }
  const { rt, phone } = createTestRuntime({
    platform,
    answers: { http: fetch },
    stored: { [SETTINGS_STORE_KEY]: settings },
  })
  rt.joins.tools = []
  await rt.startUp.ready()

  const addTool = (
    name: string,
    run: (input: ToolInput, context: ToolContext) => unknown,
    permission: ToolPermission = 'allow',
  ) =>
    rt.joins.tools.push({
      name: name as ToolName,
      title: name,
      description: '',
      inputSchema: { type: 'object' },
      inTurn: 'always',
      permission: () => permission,
      run: async (input, context) => run(input, context),
    })
  const latestId = () => rt.records.db().conversations.at(-1)?.id
  return {
    rt,
    phone,
    addTool,
    /** Everything that waits for the clock or the service gets its time. */
    after: <T>(work: Promise<T>) => passUntil(phone, work),
    speak: (message: string | ChatSendPayload, callbacks?: ChatStreamCallbacks) => {
      const payload = typeof message === 'string' ? { message } : message
      return passUntil(phone, rt.turns.chatStream({ conversationId: latestId(), ...payload }, callbacks))
    },
    texts: () => rt.records.db().messages.map(({ content }) => content),
    balances: () => [rt.records.settings().userWalletBalance, rt.roles.requireRole('lin').character.walletBalance],
  }
}

const toolCall = (name: string, args: object = {}) => ({ name, arguments: args })

test('a message is stored before the role is asked, and its reply after', async () => {
  const { rt, phone, speak, texts } = await openChat()
  const stored = async () => JSON.parse((await phone.preferences.get(DB_STORE_KEY)) ?? '{}')
  const shown: string[] = []
  service.script(() => {
    expect(texts()).toEqual(['你好'])
    return { text: '好呀，周末我们一起去那家旧书店吧。' }
  })
  const onConversation = vi.fn(async (id: string) => {
    expect((await stored()).messages).toMatchObject([{ content: '你好', conversationId: id }])
  })
  const result = await speak(' 你好 ', { onConversation, onDelta: (_piece, text) => shown.push(text) })
  await onConversation.mock.results[0]?.value
  expect(result).toMatchObject({
    reply: '好呀，周末我们一起去那家旧书店吧。',
    transfer: null,
    voiceMessages: [],
    voiceFollowup: '',
  })
  expect(shown.at(-1)).toBe(result.reply)
  expect(await stored()).toMatchObject({
    conversations: [{ id: result.conversationId, characterId: 'lin', characterName: '林', title: '你好' }],
    messages: [{ role: 'user' }, { role: 'assistant', content: result.reply, usage: { tout: 10 } }],
  })

  rt.conversations.beginConversation('lin', '另一段')
  await speak({ conversationId: result.conversationId, interaction: 'kiss' })
  expect(rt.conversations.latestConversation('lin')?.id, 'a chat that is answered moves up').toBe(result.conversationId)
  expect(rt.records.db().messages.at(-2)).toMatchObject({ event: true, interaction: 'kiss' })
  expect(
    service.requests
      .at(-1)
      ?.body.messages.map(({ content }: { content: string }) => content)
      .slice(1),
  ).toEqual(['你好', result.reply, '小满轻轻亲了亲林。'])
})

test('a chat that has outgrown its model goes on with its newer messages, unless a tool has run', async () => {
  const { speak } = await openChat('android')
  for (const message of ['一', '二', '三', '四']) await speak(message.repeat(5000))
  const refusal = { error: { status: 400, message: "This model's maximum context length is exceeded" } }
  service.script(refusal, refusal, { text: '还在' })
  expect(await speak('五')).toMatchObject({ reply: '还在' })
  const sent = service.requests.slice(-3).map(({ body }) => body.messages.length - 1)
  expect(sent).toEqual([9, 3, 1])
  const told = service.requests.slice(-3).map(({ body }) => JSON.stringify(body.messages[0]).includes('【更早的聊天】'))
  expect(told, 'whether there was more').toEqual([false, true, true])

  const other = await openChat('android')
  const run = vi.fn()
  other.addTool('memory_save', run)
  const remember = { toolCalls: [toolCall('memory_save')] }
  service.script(remember, refusal, remember)
  await expect(other.speak('六')).rejects.toThrow('maximum context length')
  expect(run).toHaveBeenCalledOnce()
})

test('a model that has no room for the tools answers the whole chat without them', async () => {
  const { speak, addTool } = await openChat('android')
  addTool('memory_save', vi.fn())
  await speak('一')
  service.script({ error: { status: 400, message: "This model's maximum context length is 4096 tokens" } })
  await speak('二')
  const sent = service.requests.slice(-2).map(({ body }) => [body.messages.length - 1, Boolean(body.tools)])
  expect(sent).toEqual([
    [3, true],
    [3, false],
  ])
})

test('of a refused message nothing remains', async () => {
  const { rt, speak } = await openChat('android')
  await speak('你好')
  const { conversations } = rt.records.db()
  conversations.unshift({ ...conversations[0]!, id: 'hers', characterId: 'su' })
  const records = () => JSON.stringify([rt.records.db(), rt.records.settings()])
  const before = records()
  rt.chatMedia.storeChatMedia = async (value) => {
    if (value) throw new Error('磁盘满了')
    return value
  }
  const cases: [ChatSendPayload, string][] = [
    [{ message: '  ' }, '消息不能为空'],
    [{ voiceNote: { audio: 'https://example.org/a.mp3' } }, '消息不能为空'],
    [{ message: '嗨', conversationId: 'gone' }, '这段会话已经不存在，请返回后重新选择'],
    [{ message: '嗨', conversationId: 'hers' }, '这段会话属于另一个角色，请返回会话列表重新打开'],
    [{ message: '看', journal: { entryId: 'n1' } }, '找不到这篇共同手账'],
    [{ transfer: { amount: 50.01 }, conversationId: '' }, '我的余额不足'],
    [{ transfer: { amount: 10 }, image: 'data:image/png;base64,AA', conversationId: '' }, '磁盘满了'],
  ]
  for (const [payload, message] of cases) await expect(speak(payload), message).rejects.toThrow(message)
  expect(records()).toBe(before)
})

test('money that a role gives arrives on one message or goes back', async () => {
  const { rt, speak, addTool, balances } = await openChat()
  addTool('transfer_to_user', ({ amount }, { roleId }) => rt.wallet.createRoleTransfer(roleId, { amount }))
  const give = (amount: number) => toolCall('transfer_to_user', { amount })

  service.script({ toolCalls: [give(30)] }, () => {
    expect(balances()).toEqual([50, 70])
    return { error: { status: 400, message: '坏了' } }
  })
  await expect(speak('零花钱呢')).rejects.toThrow('坏了')
  expect(balances()).toEqual([50, 100])

  service.script({ toolCalls: [give(30), give(20)] }, { text: '拿去' })
  const { transfer } = await speak('再给一次')
  expect(transfer).toMatchObject({ amount: 20, direction: 'toUser', status: 'pending', senderName: '林' })
  expect(balances()).toEqual([50, 80])

  service.script({ toolCalls: [give(30)] }, () => {
    rt.records.db().conversations.pop()
    return { text: '拿去' }
  })
  await expect(speak('还有吗')).rejects.toThrow('这段会话已经不存在')
  expect(rt.records.db().messages).toHaveLength(4)
  expect(balances()).toEqual([50, 80])
})

test('what is said while a role speaks is stored at once, and answered in its turn', async () => {
  const { rt, after, texts } = await openChat()
  const answers = [rt.turns.chatStream({ message: '讲个故事' })]
  const say = (message: string) =>
    new Promise<void>((stored) => {
      const { conversationId } = rt.records.db().messages[0]!
      const callbacks = { earlier: answers.at(-1)!.then(() => {}), onConversation: () => stored() }
      answers.push(rt.turns.chatStream({ conversationId, message }, callbacks))
    })
  service.script(
    () => ({ text: '从前有座山。', delay: say('看这张').then(() => say('好看吗')) }),
    { text: '看到了。' },
    { text: '好看。' },
  )
  for (const at of [0, 1, 2]) await after(answers[at]!)
  expect(texts()).toEqual(['讲个故事', '从前有座山。', '看这张', '看到了。', '好看吗', '好看。'])
  const times = rt.records.db().messages.map(({ createdAt }) => createdAt)
  expect(times).toEqual([...times].sort((a, b) => a - b))
})

test('a turn stays with its role when another one is opened meanwhile', async () => {
  const { rt, speak, addTool } = await openChat()
  const contexts: ToolContext[] = []
  addTool('memory_save', (_input, context) => contexts.push(context))
  service.script(
    () => {
      void rt.roles.switchProfile('su')
      return { toolCalls: [toolCall('memory_save')] }
    },
    { text: 'Still me, my dear.' },
    { text: '还是我，亲爱的。' },
  )
  expect(await speak('你是谁')).toMatchObject({ reply: 'Still me, my dear.\n中文：还是我，亲爱的。' })
  expect(rt.roles.activeRoleId()).toBe('su')
  expect(contexts).toMatchObject([{ roleId: 'lin', ownChat: true }])
  expect(service.requests.map(({ body }) => body.model)).toEqual(['practice-lin', 'practice-lin', 'practice-lin'])
  expect(rt.records.db().messages.map(({ characterId }) => characterId)).toEqual(['lin', 'lin'])
})

test.each(['ios', 'android'] as const)(
  'a role that is opened before the model is asked does not answer for the one that was written to (%s)',
  async (platform) => {
    const { rt, speak } = await openChat(platform)
    await speak('你是谁', { onConversation: () => void rt.roles.switchProfile('su') })
    expect(service.requests.map(({ body }) => [body.model, body.messages[0].content.slice(0, 5)])).toEqual([
      ['practice-lin', '我是林本人'],
    ])
  },
)

test('while the tool of one role waits, a new chat and its tools belong to the role on the screen', async () => {
  const { rt, speak, after, addTool } = await openChat()
  const actors: string[] = []
  addTool('memory_save', async (_input, { roleId }) => {
    if (roleId === 'su') await rt.turns.chatStream({ message: '在吗' })
    actors.push(roleId)
  })
  const remember = { toolCalls: [toolCall('memory_save')] }
  service.script(remember, remember, { text: '在' }, { text: '好' }, remember, { text: '还在' })
  const options = { allowedToolNames: ['memory_save'] }
  const background = rt.models.askAsCharacter(rt.roles.requireRole('su'), '', '想一想', 'alone', options)
  await after(background)
  await speak('还在吗')
  expect(actors).toEqual(['lin', 'su', 'lin'])
  expect(rt.records.db().conversations).toMatchObject([{ characterId: 'lin' }])
})

test.each(['regenerated', 'edited', 'continued'] as const)(
  'a reply that is %s for a role that is deleted meanwhile leaves nothing',
  async (how) => {
    const { rt, speak, after } = await openChat()
    const { conversationId } = await speak('你好')
    const [question, reply] = rt.records.db().messages.map(({ id }) => ({ conversationId, messageId: id }))
    service.script(() => {
      void rt.roles.deleteProfile('lin')
      return { text: 'Good night, my dear.' }
    })
    const ask = {
      regenerated: () => rt.turns.regenerateReply(reply!),
      edited: () => rt.turns.editMessageAndResend({ ...question!, content: '晚安' }),
      continued: () => rt.turns.continueReply({ conversationId }),
    }
    await expect(after(ask[how]())).rejects.toThrow('这段会话已经不存在，请返回后重新选择')
    expect(rt.records.db()).toMatchObject({ conversations: [], messages: [] })
    expect(service.requests, 'nor is it translated').toHaveLength(2)
  },
)

test('a tool that is allowed only after its turn was cancelled does not run', async () => {
  const { phone, speak, addTool } = await openChat()
  const run = vi.fn()
  addTool('memory_save', run, 'ask')
  const controller = new AbortController()
  phone.dialogs.confirm = async () => {
    controller.abort()
    return true
  }
  service.script({ toolCalls: [toolCall('memory_save')] })
  await expect(speak('记住', { signal: controller.signal })).rejects.toThrow('aborted')
  expect(run).not.toHaveBeenCalled()
})

test('money that waits goes back to its sender with its last card, and only once', async () => {
  const { rt, speak, after, addTool, balances } = await openChat()
  addTool('transfer_to_user', ({ amount }, { roleId }) => rt.wallet.createRoleTransfer(roleId, { amount }))
  const gives = (amount: number) =>
    service.script({ toolCalls: [toolCall('transfer_to_user', { amount })] }, { text: '给你' })
  const live = () => rt.records.db().messages
  const deleteMessage = (at: number) =>
    after(createChatMembers(rt).deleteConversationMessage(conversationId, live()[at]!.id))
  const regenerate = () => after(rt.turns.regenerateReply({ conversationId, messageId: live().at(-1)!.id }))

  // Three versions, each with a card of the user's 20.
  gives(7)
  const { conversationId } = await after(
    rt.request('/chat', { method: 'POST', body: { transfer: { amount: 20 } } }) as Promise<{ conversationId: string }>,
  )
  gives(3)
  await regenerate()
  gives(1)
  await regenerate()
  expect(balances()).toEqual([30, 89])
  await after(rt.turns.deleteBranch({ conversationId }))
  expect(balances()).toEqual([30, 90])
  await deleteMessage(1)
  expect(balances()).toEqual([30, 93])

  // Taken in one version, whose card then goes: the card in the other one pays nothing.
  const { id } = live()[0]!.transfer!
  await after(rt.wallet.settleWalletTransfer(id, 'receive', 'character'))
  await deleteMessage(0)
  await after(rt.turns.switchBranch({ conversationId, direction: 'prev' }))
  await expect(rt.wallet.settleWalletTransfer(id, 'return', 'character')).rejects.toThrow('这笔转账已经领取')

  says('嗯', '嗯')
  await speak({ transfer: { amount: 5 } })
  expect(balances()).toEqual([25, 113])
  await after(rt.request(`/conversations/${conversationId}`, { method: 'DELETE' }))
  expect(balances()).toEqual([30, 120])
})

test('a transfer makes the role decide, except through the local router, whose reply comes whole', async () => {
  const { rt, speak, after, addTool, balances, texts } = await openChat('android')
  addTool('respond_to_transfer', () => ({ ok: true }))
  says('谢谢', '又给？')
  const { conversationId } = await speak({ transfer: { amount: 20 } })
  const body = JSON.stringify({ conversationId, transfer: { amount: 5 } })
  const result = await after(rt.request('/chat', { method: 'POST', body }))
  expect(result).toMatchObject({ conversationId, reply: '又给？', thinking: '', transfer: null })
  expect(service.requests.map(({ body }) => [body.stream, body.tool_choice])).toEqual([
    [true, { type: 'function', function: { name: 'respond_to_transfer' } }],
    [undefined, 'auto'],
  ])
  expect(texts()).toHaveLength(4)
  expect(balances()).toEqual([25, 100])
})

test('what was read of a reply that is stopped stays, with what its tools have done, and the role goes on from there', async () => {
  const { rt, speak, after, addTool, texts, balances } = await openChat()
  addTool('transfer_to_user', ({ amount }, { roleId }) => rt.wallet.createRoleTransfer(roleId, { amount }))
  const give = { toolCalls: [toolCall('transfer_to_user', { amount: 30 })] }
  const stopAt = (words: string) => {
    const controller = new AbortController()
    const onDelta = (_piece: string, text: string) => text.includes(words) && controller.abort()
    return { signal: controller.signal, onDelta }
  }
  service.script(give, { text: '拿去买奶茶，然后我们一起去[[set_bg:', breaks: 'silence' })
  await expect(speak('零花钱呢', stopAt('[[set'))).rejects.toThrow('aborted')
  expect(rt.records.db().messages).toMatchObject([
    { content: '零花钱呢' },
    { content: '拿去买奶茶，然后我们一起去', brokenOff: true, transfer: { amount: 30, status: 'pending' } },
  ])
  expect(balances()).toEqual([50, 70])

  const { conversationId } = rt.records.db().messages[0]!
  says('看海。')
  await after(rt.turns.continueReply({ conversationId }))
  expect(texts().slice(1)).toEqual(['拿去买奶茶，然后我们一起去', '看海。'])
  expect(service.requests.at(-1)?.body.messages[0].content).toContain('说到一半断开了')

  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  const controller = new AbortController()
  service.script({ text: 'Too late, my dear.' }, () => {
    controller.abort()
    return { text: '太晚了' }
  })
  await expect(speak('算了', { signal: controller.signal })).rejects.toThrow('aborted')
  const { content, brokenOff } = rt.records.db().messages.at(-1)!
  expect([content, brokenOff], 'only its translation is missing').toEqual(['Too late, my dear.', undefined])
})

test('on Android a reply is whole while its role is asked whether it has done what it says', async () => {
  const { rt, speak } = await openChat('android')
  const controller = new AbortController()
  service.script({ text: '闹钟改到七点了。早点睡。' }, () => {
    controller.abort()
    return { text: 'PASS' }
  })
  await expect(speak('改到七点吧', { signal: controller.signal })).rejects.toThrow('aborted')
  const { content, brokenOff, unexecuted } = rt.records.db().messages.at(-1)!
  expect([content, brokenOff, unexecuted]).toEqual(['闹钟改到七点了。早点睡。', undefined, undefined])
})

test('a role knows that its chat is older than what it reads, and notes what fades while it has room', async () => {
  const { rt, speak, addTool, after } = await openChat()
  addTool('memory_save', () => {})
  says(...Array.from({ length: 10 }, () => '嗯'))
  for (let at = 0; at < 9; at++) await speak(`第${at}句`)
  await after(rt.memories.remember('lin', 'assistant', Array(200).fill('怕黑')))
  await speak('第9句')
  const firstAndLast = (words: string) => {
    const told = service.requests.map(({ body }) => JSON.stringify(body.messages[0]).includes(words))
    return [told.indexOf(true), told.lastIndexOf(true)]
  }
  expect([firstAndLast('【更早的聊天】'), firstAndLast('趁现在用 memory_save')]).toEqual([
    [8, 9],
    [8, 8],
  ])
})

test.each(['web', 'android'] as const)('a role knows in a new chat that there were others (%s)', async (platform) => {
  const { rt, speak, after } = await openChat(platform)
  const isTold = async (roleId: string, message: string) => {
    const { id } = rt.conversations.beginConversation(roleId, message)
    await after(rt.roles.switchProfile(roleId))
    says('嗯')
    await speak({ conversationId: id, message })
    return JSON.stringify(service.requests.at(-1)?.body.messages[0]).includes('【更早的聊天】')
  }
  expect(await isTold('lin', '豆豆住院了'), 'the first one').toBe(false)
  expect(await isTold('su', '你好'), 'only another role was told').toBe(false)
  expect(await isTold('lin', '昨天跟你说的豆豆今天出院了')).toBe(true)
})

test('a reply that its service ends with an error is no whole one', async () => {
  const { rt, speak } = await openChat()
  service.script({ text: '好的，我想想，先', finishReason: 'error' })
  await expect(speak('周末去哪')).rejects.toThrow('模型的回复中途断开了')
  expect(rt.records.db().messages.at(-1)).toMatchObject({ content: '好的，我想想，先', brokenOff: true })
  expect(service.requests).toHaveLength(1)
})

test('a reply that ends where its model may say no more is no whole one', async () => {
  const { rt, speak } = await openChat()
  service.script({ text: '从前有座山，山里', finishReason: 'length' })
  await speak('讲个故事')
  expect(rt.records.db().messages.at(-1)).toMatchObject({ content: '从前有座山，山里', brokenOff: true })
})

test('what a role has said beside a tool call stays when the rest breaks off', async () => {
  const { rt, speak, addTool } = await openChat()
  addTool('add_reminder', () => ({ ok: true }))
  // From now on its words wait for that tag.
  says('想一想\n</think>\n嗯')
  await speak('在吗')
  service.script({ text: '等我设个闹钟', toolCalls: [toolCall('add_reminder')] }, { breaks: 'dropped connection' })
  await expect(speak('七点叫我')).rejects.toThrow()
  expect(rt.records.db().messages.at(-1)).toMatchObject({ content: '等我设个闹钟', brokenOff: true })
})

test('a role that is asked again knows what its tools have done for the reply that failed', async () => {
  const { rt, speak, after, addTool } = await openChat()
  addTool('add_reminder', ({ title }) => ({ ok: true, title }))
  addTool('transfer_to_user', ({ amount }, { roleId }) => rt.wallet.createRoleTransfer(roleId, { amount }))
  const again = () => after(rt.turns.continueReply({ conversationId: rt.records.db().conversations[0]!.id }))
  const prompt = () => service.requests.at(-1)?.body.messages[0].content as string
  const calls = [toolCall('add_reminder', { title: '吃药' }), toolCall('transfer_to_user', { amount: 30 })]
  const broken = { error: { status: 401, message: '坏了' } }

  service.script(
    { toolCalls: calls },
    broken,
    { text: '记好了，八点', breaks: 'dropped connection' },
    { text: '提醒你。' },
  )
  await expect(speak('提醒我吃药')).rejects.toThrow()
  await expect(again()).rejects.toThrow()
  expect(prompt()).toMatch(/不要再做一次.*\nadd_reminder .*吃药/)
  expect(prompt(), 'the money has gone back').not.toMatch(/\ntransfer_to_user/)
  await again()
  expect(prompt()).toMatch(/\nadd_reminder .*吃药/)
  await speak('谢谢')
  expect(prompt()).not.toContain('add_reminder {')
})

test('an app that is ended in the middle of a reply has stored what its tools have done', async () => {
  const { rt, phone, speak, addTool } = await openChat()
  addTool('notes_create', ({ content }) => ({ ok: true, content }))
  // The role says no more before that.
  const delay = vi.waitFor(async () => {
    const { messages } = JSON.parse((await phone.preferences.get(DB_STORE_KEY)) ?? '')
    expect(doneBefore(messages)).toMatch(/\nnotes_create .*让座/)
  }, 5000)
  service.script({ toolCalls: [toolCall('notes_create', { content: '让座' })] }, { text: '写好了。', delay })
  await speak('写进日记')
  const tellsOfThem = rt.records.db().messages.map(({ toolsRan }) => Boolean(toolsRan))
  expect(tellsOfThem, 'in the end only the reply').toEqual([false, true])
})

test('a role that answers anew knows what it has done for all answers to these words', async () => {
  const { rt, speak, after, addTool } = await openChat()
  addTool('post_moment', ({ content }) => ({ ok: true, content }))
  addTool('get_current_location', () => ({ ok: true, content: '家' }))
  const posts = (content: string) => ({
    toolCalls: [toolCall('post_moment', { content }), toolCall('get_current_location')],
  })
  const told = () => {
    const [, deeds = ''] = service.requests.at(-1)!.body.messages[0].content.split('不要再做一次')
    return [...deeds.matchAll(/"content":"(.)"/g)].map(([, content]) => content)
  }
  const latest = () => rt.records.db().messages.at(-1)!
  const again = () => {
    const { id: messageId, conversationId } = latest()
    return after(rt.turns.regenerateReply({ conversationId, messageId }))
  }

  service.script(posts('一'), { text: '发了。' })
  await speak('发条朋友圈')
  service.script(posts('二'), { error: { status: 401, message: '坏了' } })
  await expect(again()).rejects.toThrow()
  service.script(posts('三'), { text: '发啦。' })
  await again()
  expect(told()).toEqual(['一', '二'])

  const { conversationId } = latest()
  await after(rt.turns.switchBranch({ conversationId, direction: 'prev' }))
  says('去看看。', '那我再发一条。', '不谢。')
  await again()
  expect(told()).toEqual(['一', '二', '三'])
  const { id: messageId } = rt.records.db().messages.at(-2)!
  await after(rt.turns.editMessageAndResend({ conversationId, messageId, content: '发条开心点的朋友圈' }))
  expect(told()).toEqual(['一', '二', '三'])
  await speak('谢谢')
  expect(told()).toEqual([])
})

test('only a first answer that comes late is told what time it is now', async () => {
  const { rt, phone, speak, after } = await openChat()
  const broken = { error: { status: 401, message: '坏了' } }
  service.script(broken)
  await expect(speak('我去睡了')).rejects.toThrow()
  await phone.advance(12 * HOUR_MS)
  const { id: messageId, conversationId } = rt.records.db().messages[0]!
  const isToldTime = () => service.requests.at(-1)!.body.messages[0].content.includes('你到现在才能回')

  service.script(broken, broken, { text: '醒了吗' })
  await expect(after(rt.turns.continueReply({ conversationId }))).rejects.toThrow()
  expect(isToldTime()).toBe(true)
  const edit = { conversationId, messageId, content: '我昨晚睡着了' }
  await expect(after(rt.turns.editMessageAndResend(edit))).rejects.toThrow()
  expect(isToldTime()).toBe(true)
  await after(rt.turns.continueReply({ conversationId }))
  await after(rt.turns.regenerateReply({ conversationId, messageId: rt.records.db().messages[1]!.id }))
  expect(isToldTime()).toBe(false)
  await speak('早')
  expect(isToldTime()).toBe(false)
})

test('what went out of sight with an answer may be sent again', () => {
  const said = {
    role: 'assistant',
    content: '喏',
    toolsRan: 'send_saved_sticker {}\ntransfer_to_user {}\nplay_music {}',
  }
  const [question, sticker, reply] = [
    { role: 'user' },
    { role: 'assistant', image: 'data:,' },
    { ...said, brokenOff: true },
  ] as ChatMessage[]
  const later = { ...said, toolsRan: 'post_moment {}' } as ChatMessage
  expect(replacedDeeds([reply!, question!, later])).toEqual(['send_saved_sticker {}', 'play_music {}'])
  expect(replacedDeeds([question!, sticker!, reply!])).toEqual(['play_music {}'])
  expect(replacedDeeds([question!])).toEqual([])
})

test('a role that answers anew is not told of money whose card goes with the answer before', async () => {
  const { rt, speak, after, addTool } = await openChat('android')
  addTool('transfer_to_user', ({ amount }, { roleId }) => rt.wallet.createRoleTransfer(roleId, { amount }))
  const prompt = () => JSON.stringify(service.requests.at(-1)?.body.messages[0].content)
  service.script({ toolCalls: [toolCall('transfer_to_user', { amount: 30 })] }, { text: '拿去。' }, { text: '嗯。' })
  await speak('零花钱呢')
  const { id: messageId, conversationId } = rt.records.db().messages.at(-1)!
  await speak('好')
  expect(prompt()).toContain('你转给 TA ¥30.00')
  says('给。')
  await after(rt.turns.regenerateReply({ conversationId, messageId }))
  expect(prompt()).not.toContain('你转给 TA')
})

test('a message that finds no room in the storage stays in its chat until there is some', async () => {
  const { rt, phone, speak, texts } = await openChat()
  const set = vi.spyOn(phone.preferences, 'set').mockRejectedValue(new Error('QuotaExceededError'))
  const failure = await speak('在吗').catch((error) => error)
  expect(failure.message).toBe('没能保存，可能是存储空间不足，请腾出一些空间再试。这条消息还在，先别关掉 App')
  expect(failure.unsavedIn).toBe(rt.records.db().conversations[0]?.id)
  expect(texts()).toEqual(['在吗'])

  set.mockRestore()
  says('在')
  await speak('听得到吗')
  expect(await phone.preferences.get(DB_STORE_KEY)).toContain('在吗')
})

test('in a call the role speaks, and sees the game beside it', async () => {
  const { speak, addTool } = await openChat('ios')
  addTool('send_voice_message', () => {})
  addTool('get_local_time', () => {})
  const game = { type: 'gomoku', moveCount: 2, turn: 'user', result: '' } as const
  const recentMoves = [
    { row: 7, col: 7, player: 1 },
    { row: 20, col: 0, player: 2 },
  ]
  await speak({ message: '喂', mode: 'voice', activity: { ...game, recentMoves } })
  await speak({ message: '喂', activity: { ...game, moveCount: 0 } })
  const [inCall, beside] = service.requests.map(({ body }) => JSON.stringify(body))
  expect(inCall).toContain('"get_local_time"')
  expect(inCall).not.toContain('"send_voice_message"')
  expect(inCall).toContain('再次强调：')
  expect(inCall).toContain('现在轮到用户落黑棋。最近几手是：用户用黑棋落在第8行第8列；你用白棋落在第15行第1列。')
  expect(beside).toContain('现在轮到用户落黑棋。')
  expect(beside).not.toMatch(/再次强调|最近几手/)
})

test('a role described as a minor is not kissed', async () => {
  const { rt, speak } = await openChat()
  rt.roles.patchCharacter('lin', { prompt: '林今年16岁' })
  await expect(speak({ interaction: 'kiss' })).rejects.toThrow('消息不能为空')
  await speak({ interaction: 'kiss', message: '早' })
  await speak({ interaction: 'pat' })
  expect(rt.records.db().messages.map(({ interaction }) => interaction)).toEqual([
    undefined,
    undefined,
    'pat',
    undefined,
  ])
})

test('what tools leave behind becomes part of the reply', async () => {
  const { rt, speak, after, addTool, texts } = await openChat()
  const voice = { audioDataUrl: 'data:audio/mp3;base64,AA', duration: 2 }
  addTool('send_voice_message', async ({ transcript, chineseTranslation }) => {
    const said = { ...voice, transcript: String(transcript), chineseTranslation: String(chineseTranslation) }
    return { ok: true, voiceMessageId: await rt.replies.keepVoiceMessage(said) }
  })
  addTool('express_affectionate_action', ({ action }, { roleId }) => ({
    ok: true,
    interaction: rt.bodies.affectionateAction(roleId, action, 'assistant'),
  }))
  const gestures = ['pat', 'kiss', 'touch'].map((action) => toolCall('express_affectionate_action', { action }))
  const voices = [
    toolCall('send_voice_message', { transcript: '晚安', chineseTranslation: '' }),
    toolCall('send_voice_message', { transcript: 'Good night', chineseTranslation: '晚安' }),
  ]
  service.script({ toolCalls: [...gestures, ...voices] }, { text: '晚安' })
  await speak('睡了')
  expect(texts()).toEqual(['睡了', '林轻轻亲了亲小满。', '林轻轻摸了摸小满。', '晚安\n\nGood night\n中文：晚安'])
  const reply = rt.records.db().messages.at(-1)!
  expect(reply).toMatchObject({ voiceFollowup: '', voiceMessages: [voice, voice] })

  service.script({ toolCalls: voices.slice(0, 1) }, { text: '' })
  await after(rt.turns.regenerateReply({ conversationId: reply.conversationId, messageId: reply.id }))
  expect(texts().slice(2)).toEqual(['林轻轻摸了摸小满。', '晚安'])
  expect(service.requests.at(-2)?.body.messages.at(-1).role, 'nobody answers their own gesture').toBe('user')
})

test('answers given at one place are versions of it, whatever they contain', async () => {
  const { rt, speak, after, texts } = await openChat('android')
  const { turns } = rt
  says('一', '二', '三', '四')
  const { conversationId } = await speak('问')
  await speak('再问')
  const [question, first, , second] = rt.records.db().messages
  await after(turns.regenerateReply({ conversationId, messageId: second!.id }))
  expect(texts()).toEqual(['问', '一', '再问', '三'])

  const edit = { conversationId, messageId: question!.id, content: '改问' }
  await after(turns.editMessageAndResend(edit))
  expect(texts()).toEqual(['改问', '四'])
  expect(rt.records.db().messages[0]).toMatchObject({ id: question!.id, editedAt: expect.any(Number) })

  const outer = { conversationId }
  const inner = { conversationId, anchorKey: first!.id }
  const previous = { direction: 'prev' } as const
  expect(await after(turns.switchBranch({ ...outer, ...previous }))).toMatchObject({ activeIndex: 0, versionCount: 2 })
  expect(texts()).toEqual(['问', '一', '再问', '三'])
  await expect(turns.switchBranch({ ...outer, ...previous })).rejects.toThrow('已经是这一侧最后一个版本了')
  await after(turns.switchBranch({ ...inner, ...previous }))
  expect(texts()).toEqual(['问', '一', '再问', '二'])

  expect(await after(turns.deleteBranch(inner))).toMatchObject({ activeIndex: 0, versionCount: 1 })
  expect(texts()).toEqual(['问', '一', '再问', '三'])
  await expect(turns.deleteBranch(inner)).rejects.toThrow('这条消息没有可单独删除的其他分支')

  service.script({ error: { status: 400, message: '坏了' } })
  const before = JSON.stringify(rt.records.db())
  await expect(after(turns.editMessageAndResend({ ...edit, content: '又改' }))).rejects.toThrow('坏了')
  expect(JSON.stringify(rt.records.db())).toBe(before)
})

/** One chat whose newest reply is regenerated, and whose messages are deleted. */
const openVersions = async (platform?: PlatformName) => {
  const chat = await openChat(platform)
  const { rt, speak, after, texts } = chat
  const { conversationId } = await speak('问')
  const live = () => rt.conversations.conversationMessages(conversationId)
  /** All that one finds by paging back from the newest message, and the way to it again. */
  const older = async () => {
    const { messages, branchPoints = {} } = rt.conversations.readConversation(conversationId)
    const look = chatLookOf({ platform: 'web', floral: false, theme: 'minimal', chatTheme: 'minimal' })
    const context = { look, platform: rt.phone.platform, now: 0, pinned: new Set<string>() }
    const { anchorKey, index } = viewHistory({ messages, branchPoints }, 0, context).at(-1)!.version!
    const page = (direction: 'prev' | 'next') => after(rt.turns.switchBranch({ conversationId, anchorKey, direction }))
    const found: string[] = []
    for (let at = index; at > 0; at -= 1) {
      await page('prev')
      found.push(texts().join())
    }
    for (let at = 0; at < index; at += 1) await page('next')
    return found
  }
  return {
    ...chat,
    live,
    older,
    regenerate: () => after(rt.turns.regenerateReply({ conversationId, messageId: live().at(-1)!.id })),
    forget: (at: number) => createChatMembers(rt).deleteConversationMessage(conversationId, live()[at]!.id),
  }
}

test('whatever is deleted before it, and whenever, an older version stays within reach', async () => {
  says('一', '又一', '二', '又二', '三')
  const { speak, after, texts, older, regenerate, forget } = await openVersions()
  await regenerate()
  await speak('再问')
  await regenerate()
  await after(forget(1))
  expect([texts().join(), await older()]).toEqual(['问,再问,又二', ['问,再问,二']])
  await after(forget(0))
  expect([texts().join(), await older()]).toEqual(['再问,又二', ['再问,二', '问,一']])

  await speak('三问')
  // While the model writes.
  service.script(() => {
    void forget(1)
    return { text: '又三' }
  })
  await regenerate()
  expect([texts().join(), await older()]).toEqual(['再问,三问,又三', ['再问,三问,三']])
  await after(forget(1))
  expect([texts().join(), await older()]).toEqual(['再问,又三', ['再问,三问,三']])

  service.script(() => {
    void forget(0)
    void forget(0)
    return { text: '还是三' }
  })
  await regenerate()
  const others = ['三问,三', '再问,二', '问,一']
  expect([texts().join(), await older()], 'nothing is left of the one that was live').toEqual(['还是三', others])
})

test.each([
  ['an event', { event: true }],
  ['a page of the journal', { journal: { date: '2026-01-01' } }],
])('%s, which shows no pager, hides no version', async (_, aside) => {
  says('一', '又二', '三', '又三')
  const { rt, speak, after, texts, live, older, regenerate, forget } = await openVersions('android')
  const [question, answer] = live()
  rt.messages.append({ ...question!, id: 'aside', content: '旁', ...aside }, { ...answer!, id: 'reply', content: '二' })
  await regenerate()
  await after(forget(3))
  await speak('再问')
  await regenerate()
  expect([texts().join(), await older()]).toEqual(['问,一,旁,再问,又三', ['问,一,旁,再问,三', '问,一,旁,二']])
  await after(forget(1))
  expect([texts().join(), await older()]).toEqual(['问,旁,再问,又三', ['问,旁,再问,三', '问,旁,二']])
})

test('versions that move to another message keep what stands inside them, also beside those of an earlier app', () => {
  const said = (id: string) => ({ id }) as ChatMessage
  const inner = { versions: [[said('d')], [said('e')]], activeIndex: 0, descendants: [{}, {}] }
  const own = { versions: [[said('a')], [said('b')], [said('c')]], activeIndex: 1, descendants: [{}, {}, { c: inner }] }
  const earlier = { versions: [[said('x')], [said('y')]], activeIndex: 0, descendants: [] }
  const chat = { branchPoints: { own, earlier } } as object as Conversation
  passOnVersions(chat, 'earlier', [said('own')])
  const versions = ['a', 'x', 'y', 'c'].map((id) => [said(id)])
  expect(chat.branchPoints).toEqual({ own: { versions, activeIndex: 1, descendants: [{}, {}, {}, { c: inner }] } })
})

test('words typed in the place of a voice note that nobody could hear reach the role, now and later', async () => {
  const { rt, speak, after } = await openChat('android')
  const heard = () => service.requests.at(-1)?.body.messages[1].content
  const { conversationId } = await speak({ voiceNote: { audio: 'data:audio/wav;base64,AAAA', failed: '网络不太稳' } })
  expect(heard()).toBe('（这是一条语音消息，但没能听清内容：网络不太稳）')
  const messageId = rt.records.db().messages[0]!.id
  await after(rt.turns.editMessageAndResend({ conversationId, messageId, content: '我到家了' }))
  const corrected = '（这是一条语音消息，你听到了）\n我到家了'
  expect(heard()).toBe(corrected)
  await speak('饿了')
  expect(heard()).toBe(corrected)
})

test('a chat, and the one that continues it, are no longer called by words that were deleted or changed', async () => {
  const { rt, speak, after } = await openChat('android')
  const secret = '我偷偷辞了职，谁都别说，尤其是爸妈，他们会担心得睡不着'
  const { conversationId } = await speak(secret)
  await after(rt.summaries.continueAndroidConversation(conversationId))
  const titles = () => rt.records.db().conversations.map(({ title }) => title)
  const [first] = rt.records.db().messages.map(({ id }) => id)
  const forget = (id: string) => after(createChatMembers(rt).deleteConversationMessage(conversationId, id))
  expect(titles()).toEqual([secret.slice(0, 24), `${secret.slice(0, 24)} · 续聊`])

  await after(rt.turns.editMessageAndResend({ conversationId, messageId: first!, content: '嗯' }))
  expect(titles()).toEqual(['嗯', '嗯 · 续聊'])
  await after(rt.turns.switchBranch({ conversationId, direction: 'prev' }))
  expect(titles()[0], 'as the version that is shown').toBe(secret.slice(0, 24))
  await after(rt.turns.deleteBranch({ conversationId }))
  expect(titles()).toEqual(['嗯', '嗯 · 续聊'])

  await speak({ conversationId, message: '嗯，我去睡了' })
  await forget(rt.records.db().messages.at(-2)!.id)
  const elsewhere = rt.conversations.beginConversation('lin', '早')
  await speak({ conversationId: elsewhere.id, message: '嗯' })
  await after(createChatMembers(rt).deleteConversationMessage(elsewhere.id, rt.records.db().messages.at(-2)!.id))
  expect(titles(), 'one only begins like the title, the other is in another chat').toEqual(['嗯', '嗯 · 续聊', '早'])
  await forget(first!)
  expect(titles()).toEqual(['', '', '早'])
  await speak({ conversationId, message: '早' })
  expect(titles()).toEqual(['早', '', '早'])
})

test('a daily greeting goes on naming its chat when one of them goes; the words of a deleted chat name no other', async () => {
  const { rt, speak, after } = await openChat('android')
  const { conversationId } = await speak('早安')
  await speak('早安')
  await after(rt.summaries.continueAndroidConversation(conversationId))
  const titles = () => rt.records.db().conversations.map(({ title }) => title)
  const { id: second } = rt.conversations.conversationMessages(conversationId)[2]!
  await after(rt.turns.editMessageAndResend({ conversationId, messageId: second, content: '我偷偷辞了职' }))
  expect(titles()).toEqual(['早安', '早安 · 续聊'])

  const namesake = rt.conversations.beginConversation('lin', '早安')
  await speak({ conversationId: namesake.id, message: '早安' })
  await after(rt.request(`/conversations/${namesake.id}`, { method: 'DELETE' }))
  expect(titles(), 'another chat was continued').toEqual(['早安', '早安 · 续聊'])
  await after(rt.request(`/conversations/${conversationId}`, { method: 'DELETE' }))
  expect(titles()).toEqual([''])
})

test.each(['switchBranch', 'deleteBranch'] as const)(
  'money that was taken in one version stays taken after %s',
  async (leave) => {
    const { rt, speak, after, texts, balances } = await openChat()
    const { conversationId } = await speak({ transfer: { amount: 20, note: '奶茶' } })
    expect(texts()[0]).toBe('[微信转账] 小满向林转账 ¥20.00，备注：奶茶。等待对方领取或退回。')
    const [message, reply] = rt.records.db().messages
    await after(rt.turns.regenerateReply({ conversationId, messageId: reply!.id }))
    const { id } = message!.transfer!
    await after(rt.wallet.settleWalletTransfer(id, 'receive', 'character'))
    await after(rt.turns[leave]({ conversationId, direction: 'prev' }))
    await expect(rt.wallet.settleWalletTransfer(id, 'return', 'character')).rejects.toThrow('这笔转账已经领取')
    expect(balances()).toEqual([30, 120])
  },
)

test('a role may go on without an answer', async () => {
  const { rt, speak, after } = await openChat()
  const { conversationId } = await speak('嗯')
  await after(rt.turns.continueReply({ conversationId }))
  const { messages } = rt.records.db()
  expect(messages.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'assistant'])
  expect(messages[2]).toMatchObject({ event: true, eventLabel: '没有回复' })
  expect(service.requests.at(-1)?.body.messages.at(-1)).toMatchObject({ role: 'user', content: messages[2]?.content })
})

test('asking again for a reply that has failed adds nothing to the chat', async () => {
  const { rt, speak, after, addTool } = await openChat()
  addTool('respond_to_transfer', () => ({ ok: true }))
  const kinds = () => rt.records.db().messages.map(({ role, eventLabel }) => eventLabel ?? role)
  const refused = { error: { status: 401, message: '坏了' } }
  const again = () => after(rt.turns.continueReply({ conversationId: rt.records.db().conversations[0]!.id }))

  service.script(refused, refused, { text: '谢谢' })
  await expect(speak({ transfer: { amount: 5 } })).rejects.toThrow()
  await expect(again()).rejects.toThrow()
  await again()
  expect(service.requests.at(-1)?.body.tool_choice, 'the money still waits').toMatchObject({ type: 'function' })
  expect(kinds()).toEqual(['user', 'assistant'])

  service.script(refused, { text: '不理我' })
  await expect(again()).rejects.toThrow()
  await again()
  expect(kinds()).toEqual(['user', 'assistant', '没有回复', 'assistant'])
})
