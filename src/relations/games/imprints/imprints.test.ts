import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { weekdayStamp } from '#src/agent/history/message-text-rules'
import type { Models } from '#src/agent/model/model-calls'
import type { Request } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'
import { MINOR_RULE } from '../../minors/minor-rules'
import type { RelationshipImprint } from '../../types'
import { IMPRINT_DECK } from './imprint-deck-rules'
import { type ImprintWish, pickImprintCard } from './imprint-rules'

const started = async (answer = '', character: Partial<Character> = { name: '沈砚' }) => {
  const asked: string[] = []
  const questions: string[] = []
  const askModel = async (system: string, [question]: { content: string }[]) => {
    asked.push(system)
    questions.push(question!.content)
    return { text: answer }
  }
  const { rt, phone } = createTestRuntime({ services: { models: { askModel } as unknown as Models } })
  await phone.finish(rt.startUp.ready())
  rt.roles.patchCharacter(rt.roles.activeRoleId(), character)
  const request: Request = (path, options) => phone.finish(rt.request(path, options))
  const keep = (body: object) => request('/relationship-imprints', { method: 'POST', body: { ...body } })
  return { rt, phone, request, keep, asked, questions }
}

test.each<[string, ImprintWish, number]>([
  ['light truths', { level: 1, kind: 'truth' }, 6],
  ['actions up to the second level', { level: 2, kind: 'action' }, 12],
  ['everything', { level: 3, kind: 'mixed' }, 36],
])('%s: no card comes again too early, and none twice in a row', (_, wish, size) => {
  const drawn: string[] = []
  let chance = 0
  while (drawn.length < 400) {
    chance = (chance + 0.618) % 1
    drawn.push(pickImprintCard(IMPRINT_DECK, wish, drawn.slice(-18), () => chance)!.id)
  }
  expect(new Set(drawn).size).toBe(size)
  const first = drawn.slice(0, Math.min(size, 18))
  expect(new Set(first).size).toBe(first.length)
  expect(drawn.every((id, at) => id !== drawn[at - 1])).toBe(true)
})

test('what was faced is remembered by the role who faced it, also when it answers late; a blank is not', async () => {
  const { rt, phone, request, keep } = await started()
  const first = rt.roles.activeRoleId()
  await phone.finish(rt.roles.createProfile({ character: { name: '小满' } }))
  const card = { characterId: first, prompt: '你怕什么？', level: 9 }
  await keep({ ...card, actor: 'assistant', answer: '怕你\n不说话' })
  await keep({ ...card, actor: 'user', answer: '暂时留白', status: 'skipped' })
  await expect(keep({ ...card, characterId: 'gone' })).rejects.toThrow('角色不存在')

  expect(await request('/relationship-imprints')).toEqual([])
  expect(rt.prompts.buildChatPrompt(rt.roles.activeRoleId(), '2026-10-08')).not.toContain('关系印记')
  const prompt = rt.prompts.buildChatPrompt(first, '2026-10-08')
  expect(prompt).toContain('- 沈砚亲自面对过「你怕什么？」，当时留下：怕你 不说话')
  expect(prompt).not.toContain('留白')
})

test('of 201 imprints the oldest goes, whoever it belongs to, but not for one that could not be saved', async () => {
  const { rt, request, keep } = await started()
  const list = rt.records.db().relationshipImprints
  for (let at = 0; at < 200; at++) {
    list.push({ id: `${at}`, characterId: at ? rt.roles.activeRoleId() : 'else', createdAt: at } as RelationshipImprint)
  }
  const { persistDb } = rt.records
  rt.records.persistDb = () => Promise.reject(new Error('存储空间不足'))
  await expect(keep({ answer: '一次' })).rejects.toThrow('存储空间不足')
  expect(list.map(({ id }) => id)).toEqual(Array.from({ length: 200 }, (_, at) => `${at}`))
  rt.records.persistDb = persistDb
  await keep({ answer: '一次' })
  expect(list).toHaveLength(200)
  expect(list[0]!.id).toBe('1')
  expect(await request('/relationship-imprints?limit=900')).toHaveLength(200)
})

test('a card is in the bank of a role once, whatever its spaces and letters', async () => {
  const { rt, phone, request } = await started()
  const write = (text: string) => request('/relationship-questions', { method: 'POST', body: { text } })
  const { id } = await write(' 说说 Monday ')
  await expect(write('说 说monday')).rejects.toThrow('这枚印记已经在题库里了')
  await expect(write(' \n')).rejects.toThrow('先写下一枚印记')
  await phone.finish(rt.roles.createProfile({ character: { name: '小满' } }))
  await request(`/relationship-questions/${id}`, { method: 'DELETE' })
  await write('说说Monday')
  expect(rt.records.db().relationshipQuestions.map(({ text }) => text)).toEqual(['说说 Monday', '说说Monday'])
})

const propose = (rt: Runtime) =>
  rt.imprints.relationshipQuestionSuggestions({ level: 2, kind: 'mixed', existing: ['旧的一枚'] })

test.each([
  [
    '```json\n[{"kind":"action","level":7,"text":" 唱一句 "},{"text":""},3,{"text":"第四"}]\n```',
    [['action', 3, '唱一句']],
  ],
  ['好的：[{"text":"说一件小事"}]', [['truth', 2, '说一件小事']]],
  ['我想不出来', '这次没有生成可用的候选印记，请再试一次'],
  ['[]', '这次没有生成可用的候选印记，请再试一次'],
  ['[{"text":"说一', '这次没有生成可用的候选印记，请再试一次'],
  ['[{"text":"说一]', '候选印记的格式不完整，请再试一次'],
])('reads the proposed cards out of %s', async (answer, expected) => {
  const { rt } = await started(answer)
  if (typeof expected === 'string') await expect(propose(rt)).rejects.toThrow(expected)
  else expect((await propose(rt)).map(({ kind, level, text }) => [kind, level, text])).toEqual(expected)
})

test('whoever is a minor is told what has no place in the game; others are not', async () => {
  const play = async (prompt: string) => {
    const { rt, asked } = await started('[{"text":"说一件小事"}]', { name: '小满', prompt })
    await rt.imprints.relationshipGameReply({ prompt: '你怕什么？', kind: 'truth', history: [] })
    await propose(rt)
    return asked.map((system) => system.includes(MINOR_RULE))
  }
  expect(await play('高二，爱画画。')).toEqual([true, true])
  expect(await play('三十四岁，修旧书。')).toEqual([false, false])
})

test('a role that is to describe the sky knows what time it is', async () => {
  const { rt, questions } = await started('天正亮着')
  await rt.imprints.relationshipGameReply({ prompt: '看一眼窗外', kind: 'action', history: [] })
  expect(questions).toEqual([`现在是${weekdayStamp(rt.phone.clock.now())}。轮到你了。别回避，看着我回答。`])
})

test.each([
  ['(空回复)', ''],
  ['沈砚：我没什么想藏的。', '我没什么想藏的。'],
])('the role answers %j: %j', async (answer, said) => {
  const { rt } = await started(answer)
  const reply = await rt.imprints.relationshipGameReply({ prompt: '你怕什么？', kind: 'truth', history: [] })
  expect(reply.text).toBe(said)
})
