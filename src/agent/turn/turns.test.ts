import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '../../../dev/phone/test-runtime'
import type { PlatformName } from '../../platform/types'
import { affectionateActionEvent } from '../../relations/affectionate-action-rules'
import type { Runtime } from '../../runtime/runtime'
import type { AgentDb, Settings } from '../../runtime/types'
import type { HistoryRequest } from '../summary/compact-history'
import type { ChatMessage, ChatSendPayload, ModelCallOptions, ModelReply } from '../types'

type Say = (options: ModelCallOptions) => Partial<ModelReply> | Promise<Partial<ModelReply>>

/** A chat with a role that says what the test tells it to. */
const openChat = (platform: PlatformName = 'web') => {
  const settings = {
    profiles: [
      {
        id: 'lin',
        character: { name: '林', userName: '小满', avatar: '', walletBalance: 100 },
        provider: { model: 'm' },
      },
      { id: 'su', character: { name: '苏', walletBalance: 0 }, provider: { model: 'other' } },
    ],
    activeProfileId: 'lin',
    userWalletBalance: 50,
    appLock: { aiLockEnabled: false },
    mcpServers: [],
  } as unknown as Settings
  const db = { conversations: [], messages: [], notes: [] } as unknown as AgentDb
  const saved: { settings: string; db: string }[] = []
  const save = async () => {
    saved.push({ settings: JSON.stringify(settings), db: JSON.stringify(db) })
  }
  const findRole = (id: string) => settings.profiles.find((role) => role.id === id)
  const asked: { system: string; history: ChatMessage[]; options: ModelCallOptions }[] = []
  const replies: Say[] = []
  const services: unknown = {
    records: { settings: () => settings, db: () => db, persistSettings: save, persistDb: save },
    roles: {
      activeRoleId: () => settings.activeProfileId,
      findRole,
      requireRole: findRole,
      patchCharacter: (id: string, patch: object) => Object.assign(findRole(id)?.character ?? {}, patch),
      userDisplayName: () => '小满',
      userNameFor: () => '小满',
    },
    chatMedia: { storeChatMedia: async (value: string) => value },
    summaries: { compactAndroidHistory: async ({ history }: HistoryRequest) => ({ history, prompt: '' }) },
    toolList: { toolNamesForTurn: async () => ['transfer_to_user'], listLocalTools: () => [] },
    prompts: { buildChatPrompt: (roleId: string) => `你是${roleId}` },
    models: {
      async streamWithDesireTag(system: string, history: ChatMessage[], _key: string, options: ModelCallOptions) {
        asked.push({ system, history, options })
        const reply = await replies.shift()?.(options)
        return { text: '好', thinking: '', usage: null, toolExecutions: options.toolExecutions, ...reply }
      },
    },
  }
  const { rt } = createTestRuntime({ platform, services: services as Partial<Runtime> })
  return {
    rt,
    settings,
    db,
    saved,
    asked,
    says: (...next: (string | Say)[]) => {
      replies.push(...next.map((one) => (typeof one === 'string' ? () => ({ text: one }) : one)))
    },
  }
}

const texts = (db: AgentDb) => db.messages.map(({ content }) => content)

test('a message is stored before the role is asked, and its reply after', async () => {
  const { rt, db, saved, asked, says } = openChat()
  const onConversation = vi.fn(() => expect(saved.at(-1)?.db).toContain('你好'))
  says('在呢')
  const first = await rt.turns.chatStream({ message: ' 你好 ' }, { onConversation })
  expect(onConversation).toHaveBeenCalledWith(first.conversationId)
  expect(first).toMatchObject({ reply: '在呢', transfer: null, voiceMessages: [] })
  expect(db.conversations).toMatchObject([{ characterId: 'lin', characterName: '林', title: '你好' }])
  expect(saved.at(-1)?.db).toContain('在呢')

  await rt.turns.chatStream({ conversationId: first.conversationId, interaction: 'kiss' })
  expect(db.messages.at(-2)).toMatchObject({ event: true, interaction: 'kiss', content: '小满轻轻亲了亲林。' })
  expect(asked.at(-1)?.history).toHaveLength(3)
  expect(db.conversations).toHaveLength(1)
})

test('a chat that has outgrown its model goes on with its newer messages', async () => {
  const { rt, db, asked, says } = openChat('android')
  for (const message of ['一', '二', '三', '四']) {
    await rt.turns.chatStream({ message, conversationId: db.conversations[0]?.id })
  }
  const refuse = () => {
    throw new Error("This model's maximum context length is 1000 tokens")
  }
  says(refuse, refuse, '还在')
  const { reply } = await rt.turns.chatStream({ message: '五', conversationId: db.conversations[0]?.id })
  expect(reply).toBe('还在')
  expect(asked.slice(-3).map(({ history }) => history.length)).toEqual([9, 3, 1])
})

test('of a refused message nothing remains', async () => {
  const { rt, db, settings } = openChat('android')
  await rt.turns.chatStream({ message: '你好' })
  const [conversation] = db.conversations
  db.conversations.push({ ...conversation!, id: 'hers', characterId: 'su' })
  const before = JSON.stringify([db, settings])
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
    [{ transfer: { amount: 50.01 } }, '我的余额不足'],
    [{ transfer: { amount: 10 }, image: 'data:image/png;base64,AA' }, '磁盘满了'],
  ]
  for (const [payload, message] of cases) await expect(rt.turns.chatStream(payload)).rejects.toThrow(message)
  expect(JSON.stringify([db, settings])).toBe(before)
})

test('a turn that fails keeps what the user said, gives back what the role gave, and the next one works', async () => {
  const { rt, db, settings, says } = openChat()
  const give = async (options: ModelCallOptions, amount: number) =>
    options.toolExecutions?.push({
      name: 'transfer_to_user',
      output: await rt.wallet.createRoleTransfer(options.roleId!, { amount }),
    })
  const linHas = () => settings.profiles[0]?.character.walletBalance
  const speak = (message: string) => rt.turns.chatStream({ message, conversationId: db.conversations[0]?.id })

  says(async (options) => {
    await give(options, 30)
    expect(linHas()).toBe(70)
    throw new Error('网络断了')
  })
  await expect(speak('零花钱呢')).rejects.toThrow('网络断了')
  expect([texts(db), linHas()]).toEqual([['零花钱呢'], 100])

  says(async (options) => {
    await give(options, 30)
    await give(options, 20)
    return { text: '拿去' }
  })
  const { transfer } = await speak('再给一次')
  expect(transfer).toMatchObject({ amount: 20, direction: 'toUser', status: 'pending', characterId: 'lin' })
  expect([texts(db), linHas()]).toEqual([['零花钱呢', '再给一次', '拿去'], 80])

  says(async (options) => {
    await give(options, 30)
    db.conversations.pop()
    return {}
  })
  await expect(speak('算了')).rejects.toThrow('这段会话已经不存在')
  expect([db.messages.length, linHas()]).toEqual([4, 80])
})

test('a turn stays with its role when another one is opened meanwhile', async () => {
  const { rt, db, settings, asked, says } = openChat()
  rt.toolList.toolNamesForTurn = async () => {
    settings.activeProfileId = 'su'
    return []
  }
  says('还是我')
  await rt.turns.chatStream({ message: '你是谁' })
  expect(asked[0]).toMatchObject({ system: '你是lin', options: { roleId: 'lin', provider: { model: 'm' } } })
  expect(db.messages.map(({ characterId }) => characterId)).toEqual(['lin', 'lin'])
})

test('in a call the role speaks, and sees the game beside it', async () => {
  const { rt, asked } = openChat('ios')
  rt.toolList.toolNamesForTurn = async () => ['send_voice_message', 'get_local_time']
  const game = { type: 'gomoku', moveCount: 2, turn: 'user', result: '' } as const
  const recentMoves = [
    { row: 7, col: 7, player: 1 },
    { row: 20, col: 0, player: 2 },
  ]
  await rt.turns.chatStream({ message: '喂', mode: 'voice', activity: { ...game, recentMoves } })
  await rt.turns.chatStream({ message: '喂', activity: { ...game, moveCount: 0 } })
  expect(asked[0]?.options.enabledToolNames).toEqual(['get_local_time'])
  expect(asked[0]?.system).toContain('再次强调：')
  expect(asked[0]?.system).toContain(
    '现在轮到用户落黑棋。最近几手是：用户用黑棋落在第8行第8列；你用白棋落在第15行第1列。',
  )
  expect(asked[1]?.system).not.toMatch(/电话|最近几手/)
})

test('a turn that is cancelled while its reply is being finished stores none', async () => {
  const { rt, db, says } = openChat()
  const controller = new AbortController()
  says(() => {
    controller.abort()
    return { text: '来晚了' }
  })
  await expect(rt.turns.chatStream({ message: '算了' }, { signal: controller.signal })).rejects.toThrow()
  expect(texts(db)).toEqual(['算了'])
})

test('what tools leave behind becomes part of the reply', async () => {
  const { rt, db, says } = openChat()
  const gesture = (action: string) => ({
    name: 'express_affectionate_action',
    output: { ok: true, interaction: affectionateActionEvent(action, 'assistant', { user: '小满', role: '林' }) },
  })
  says(() => {
    const voice = { audioDataUrl: 'data:audio/mp3;base64,AA', duration: 2 }
    const ids = [
      rt.replies.keepVoiceMessage({ ...voice, transcript: '晚安', chineseTranslation: '' }),
      rt.replies.keepVoiceMessage({ ...voice, transcript: 'Good night', chineseTranslation: '晚安' }),
    ]
    const voices = ids.map((voiceMessageId) => ({ name: 'send_voice_message', output: { ok: true, voiceMessageId } }))
    return { text: '晚安', toolExecutions: [gesture('pat'), gesture('kiss'), gesture('touch'), ...voices] }
  })
  await rt.turns.chatStream({ message: '睡了' })
  expect(texts(db)).toEqual(['睡了', '林轻轻亲了亲小满。', '林轻轻摸了摸小满。', '晚安\n\nGood night\n中文：晚安'])
  expect(db.messages.at(-1)).toMatchObject({ voiceFollowup: '', voiceMessages: [{ duration: 2 }, { duration: 2 }] })
})

test('answers given at one place are versions of it, whatever they contain', async () => {
  const { rt, db, says } = openChat()
  says('一', '二', '三', '四')
  const { conversationId } = await rt.turns.chatStream({ message: '问' })
  const [question, first] = db.messages
  await rt.turns.chatStream({ conversationId, message: '再问' })
  const followUp = db.messages[3]!
  await rt.turns.regenerateReply({ conversationId, messageId: followUp.id })
  expect(texts(db)).toEqual(['问', '一', '再问', '三'])

  const anchor = { conversationId }
  const edited = { conversationId, messageId: question!.id, content: '改问' }
  await rt.turns.editMessageAndResend(edited)
  expect(texts(db)).toEqual(['改问', '四'])
  expect(db.messages[0]).toMatchObject({ id: question!.id, editedAt: expect.any(Number) })

  expect(await rt.turns.switchBranch({ ...anchor, direction: 'prev' })).toMatchObject({
    activeIndex: 0,
    versionCount: 2,
  })
  expect(texts(db)).toEqual(['问', '一', '再问', '三'])
  await expect(rt.turns.switchBranch({ ...anchor, direction: 'prev' })).rejects.toThrow('已经是这一侧最后一个版本了')
  const inner = { conversationId, anchorKey: first!.id }
  await rt.turns.switchBranch({ ...inner, direction: 'prev' })
  expect(texts(db)).toEqual(['问', '一', '再问', '二'])

  expect(await rt.turns.deleteBranch(inner)).toMatchObject({ activeIndex: 0, versionCount: 1 })
  expect(texts(db)).toEqual(['问', '一', '再问', '三'])
  await expect(rt.turns.deleteBranch(inner)).rejects.toThrow('这条消息没有可单独删除的其他分支')

  says(() => {
    throw new Error('网络断了')
  })
  const before = JSON.stringify(db)
  await expect(rt.turns.editMessageAndResend({ ...edited, content: '又改' })).rejects.toThrow('网络断了')
  expect(JSON.stringify(db)).toBe(before)
})

test('money that was taken in one version is not taken again in another', async () => {
  const { rt, db, settings } = openChat()
  const { conversationId } = await rt.turns.chatStream({ transfer: { amount: 20, note: '奶茶' } })
  expect(texts(db)[0]).toBe('[微信转账] 小满向林转账 ¥20.00，备注：奶茶。等待对方领取或退回。')
  await rt.turns.regenerateReply({ conversationId, messageId: db.messages[1]!.id })
  const { id } = db.messages[0]!.transfer!
  await rt.wallet.settleWalletTransfer(id, 'receive', 'character')
  await rt.turns.switchBranch({ conversationId, direction: 'prev' })
  await expect(rt.wallet.settleWalletTransfer(id, 'return', 'character')).rejects.toThrow('这笔转账已经领取')
  expect([settings.userWalletBalance, settings.profiles[0]?.character.walletBalance]).toEqual([30, 120])
})

test('a role may go on without an answer', async () => {
  const { rt, db, asked } = openChat()
  const { conversationId } = await rt.turns.chatStream({ message: '嗯' })
  await rt.turns.continueReply({ conversationId })
  expect(asked.at(-1)?.history.at(-1)).toMatchObject({ role: 'user', event: true, eventLabel: '没有回复' })
  expect(db.messages.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'assistant'])
})
