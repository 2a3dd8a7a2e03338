import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import type { Runtime } from '#src/runtime/runtime'
import { createMorvikAgent, type MorvikAgent } from './morvik-agent'

type Work = (agent: MorvikAgent, chat: { id: string; reply: string }) => Promise<unknown>

/** What 林 has begun when the user turns to 苏, and the words that then come from the model. */
const WORK: Record<string, [work: Work, said?: string]> = {
  'a reply': [(agent, { id }) => agent.chatStream({ conversationId: id, message: '好累' })],
  'a reply written anew': [(agent, { id, reply }) => agent.regenerateReply({ conversationId: id, messageId: reply })],
  'another reply': [(agent, { id }) => agent.continueReply({ conversationId: id })],
  'a journal page': [(agent) => agent.chatStream({ message: '写一页吧', journal: { date: '2026-03-03' } })],
  'a message of its own': [(agent) => agent.proactiveReply({ instruction: '你想起了用户' })],
  'words about its day': [(agent) => agent.generateWorldTimelineNow(), '这一天很安静，我在想一件很小的事。'.repeat(12)],
  'a memory out of a file': [(agent) => agent.organizeMemoryImport('小满怕黑。'), '["小满怕黑"]'],
  'words about a peek': [(agent) => agent.getPhonePeekReaction('lin')],
  'a moment': [(agent) => agent.postMomentAs()],
}

const ownedBy = (rt: Runtime, roleId: string): string => {
  const lists = Object.values(rt.records.db()).filter(Array.isArray) as { characterId?: string; authorId?: string }[][]
  const rows = lists.flatMap((list) => list.filter((row) => [row.characterId, row.authorId].includes(roleId)))
  return JSON.stringify([rt.roles.findRole(roleId)?.character, rows])
}

test.each(Object.entries(WORK))(
  '%s is for the role that began it, whoever is open by then',
  async (_, [work, said = '在想你']) => {
    const { rt, phone, model, chat, holdAnswer } = await startWithRoles({
      platform: 'android',
      settings: { aiPhoneEnabled: true, worldSystem: { enabled: true, modelReflectionEnabled: true } },
    })
    const agent = createMorvikAgent(rt)
    for (const role of ['su', 'lin']) await chat(role)
    await phone.finish(agent.runWorldSchedule({ forceToday: true, notify: false }))
    const reply = rt.records
      .db()
      .messages.filter(({ characterId }) => characterId === 'lin')
      .pop()!
    const before = ownedBy(rt, 'lin')
    const asked = model.asked.length

    const writes = { name: 'write_phone_diary', arguments: { content: '今天很想 TA' } }
    const give = holdAnswer()
    model.usual = () => ({ text: said })
    const begun = work(agent, { id: reply.conversationId, reply: reply.id })
    while (model.asked.length === asked) await phone.advance(10)
    await phone.finish(rt.roles.switchProfile('su'))
    const ofSu = ownedBy(rt, 'su')
    give(model.asked.at(-1)!.tools.some(({ name }) => name === writes.name) ? { toolCalls: [writes] } : { text: said })
    await phone.finish(begun)

    expect(ownedBy(rt, 'lin')).not.toBe(before)
    expect(ownedBy(rt, 'su')).toBe(ofSu)
    expect(rt.records.settings().character).toEqual(rt.roles.requireRole('su').character)
  },
)
