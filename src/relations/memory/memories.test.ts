import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { writtenOn } from '#src/agent/history/message-text-rules'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { isByRole, memoryWithin } from './memory-rules'

const openMemories = async () => {
  const profiles = ['lin', 'su'].map((id) => ({ id, character: { name: id } }))
  const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: { profiles } } })
  await passUntil(phone, rt.startUp.ready())
  const save = rt.joins.tools.find(({ name }) => name === 'memory_save')!
  return {
    rt,
    memories: rt.memories,
    after: <T>(work: Promise<T>) => passUntil(phone, work),
    /** What the role writes down by itself. */
    saveAs: (roleId: string, content: string) =>
      passUntil(phone, save.run({ content }, { roleId, conversationId: 'c' })) as Promise<{ duplicated?: boolean }>,
    texts: (roleId: string) => rt.memories.linesOf(roleId).map(({ content }) => content),
  }
}

test('the user writes, changes and deletes lines of the active role only', async () => {
  const { rt, memories, after, saveAs, texts } = await openMemories()
  await saveAs('su', '怕黑')
  const { id } = await after(memories.addMemoryEntry(`  ${'猫'.repeat(501)}`))
  expect(memories.listMemoryEntries()).toMatchObject([
    { content: '猫'.repeat(500), source: 'user', characterId: 'lin' },
  ])
  await expect(memories.addMemoryEntry(' \n')).rejects.toThrow('记忆内容不能为空')

  const [hers] = memories.linesOf('su')
  await expect(memories.updateMemoryEntry(hers!.id, '不怕黑')).rejects.toThrow('这条记忆不存在')
  await after(memories.deleteMemoryEntry(hers!.id))
  expect(texts('su')).toEqual(['怕黑'])

  expect(await after(memories.updateMemoryEntry(id, ' 养了两只猫 '))).toMatchObject({ content: '养了两只猫' })
  await after(memories.deleteMemoryEntry(id))
  expect(rt.records.db().memoryEntries).toMatchObject([{ characterId: 'su', source: 'assistant' }])
})

test('a full memory takes what the user types, and nothing from the role', async () => {
  const { memories, after, saveAs, texts } = await openMemories()
  const lines = Array.from({ length: 199 }, (_, at) => `第 ${at} 件事`)
  await after(memories.remember('lin', 'import', lines))
  expect(await saveAs('lin', ' 第 5 件事 ')).toMatchObject({ duplicated: true })
  await saveAs('lin', '最后一件')
  await after(memories.remember('lin', 'world_reflection', ['2026-10-07 的归档自述：平常的一天']))
  await expect(saveAs('lin', '再来一件')).rejects.toThrow('记忆条目已达上限（200 条）')
  await after(memories.addMemoryEntry('我喜欢被叫小崔'))
  expect(texts('lin')).toHaveLength(202)
  expect(memories.roomOf('lin')).toBe(0)
})

test('however many days a role looks back on, it remembers what it is told', async () => {
  const { memories, after, saveAs, texts } = await openMemories()
  const days = Array.from({ length: 300 }, (_, at) => `第 ${at} 天的归档自述：平常的一天`)
  await after(memories.remember('lin', 'world_reflection', days))
  await saveAs('lin', '她怕冷')
  expect(texts('lin')).toContain('她怕冷')
})

test('what comes by itself, day after day, takes no place from what a role is told', async () => {
  const { rt, memories, after, saveAs } = await openMemories()
  await saveAs('lin', '她对花生过敏')
  for (let day = 0; day < 100; day += 1) {
    await after(memories.remember('lin', 'world_reflection', [`2026-${day} 的归档自述：平常的一天`]))
    await after(memories.remember('lin', 'assistant', [`【小城现场·公园】${day}`, `【群聊「茶话会」】${day}`]))
    rt.records.db().memoryEntries.at(-2)!.citySceneId = `${day}`
  }
  expect([memories.roomOf('lin'), memories.roomForNewsOf('lin')]).toEqual([199, 0])

  await saveAs('lin', '她怕黑')
  expect(memories.lastLinesOf('lin', 2).slice(1)).toEqual([
    '- 2026-99 的归档自述：平常的一天',
    '- 【小城现场·公园】99',
    '- 【群聊「茶话会」】99',
    '- 她怕黑',
  ])
  rt.roles.requireRole('lin').provider.contextWindow = 200
  expect(memories.promptText('lin')).toMatch(/^.*\n- 她对花生过敏\n[\s\S]*- 她怕黑$/)
})

test('a year of looks back does not go along with every word; what the user made of one does', async () => {
  const { memories, after } = await openMemories()
  const days = Array.from({ length: 365 }, (_, at) => `归档自述：${at}`)
  await after(memories.remember('lin', 'world_reflection', days))
  await after(memories.updateMemoryEntry(memories.linesOf('lin')[0]!.id, '怕黑'))
  const told = ['怕黑', ...days.slice(-30)].map((line) => `- ${line}`)
  expect(memories.promptText('lin').split('\n').slice(1).sort()).toEqual(told.sort())
  expect(memories.fittingLinesOf('lin')).toHaveLength(32)
})

test('whose "I" a line means is told with it, and not stored', async () => {
  const { memories, after, saveAs, texts } = await openMemories()
  const { id } = await after(memories.addMemoryEntry('我对花粉过敏'))
  await after(memories.updateMemoryEntry(id, '我对猫毛过敏'))
  await saveAs('lin', '我答应陪她看海')
  const told = ['- 用户写的：我对猫毛过敏', '- 我答应陪她看海']
  expect(memories.promptText('lin').split('\n').slice(1)).toEqual(told)
  expect([memories.lastLinesOf('lin', 2), memories.fittingLinesOf('lin')].map((lines) => lines.slice(1))).toEqual([
    told,
    told,
  ])
  expect(await saveAs('lin', '用户写的：我对猫毛过敏'), 'copied by a model').toMatchObject({ duplicated: true })
  expect(texts('lin')).toEqual(['我对猫毛过敏', '我答应陪她看海'])
})

test('what a role remembers stands below its day, and is stored without', async () => {
  const { rt, memories, after, saveAs, texts } = await openMemories()
  rt.records.db().memoriesByCharacter.lin = '她怕黑'
  await saveAs('lin', '周六一起去看海')
  Object.assign(rt.records.db().memoryEntries[0]!, { createdAt: new Date(2025, 11, 31).getTime() })
  await after(memories.remember('lin', 'import', ['她养了猫']))
  await saveAs('lin', '和室友冷战')
  const today = writtenOn(rt.phone.clock.now())
  expect(memories.promptText('lin').split('\n')).toEqual([
    '她怕黑',
    '- 她养了猫',
    '（写于2025年12月31日 周三）',
    '- 周六一起去看海',
    today,
    '- 和室友冷战',
  ])
  expect(memories.lastLinesOf('lin', 3)).toEqual(memories.promptText('lin').split('\n').slice(1))
  const other = ['她的诗《海》（写于2019年夏天）', `她怕黑\n${today}\n- 她怕高`]
  for (const copied of [`${today}\n- 和室友冷战`, `和室友冷战${today}`, ...other]) await saveAs('lin', copied)
  expect(texts('lin')).toEqual(['周六一起去看海', '她养了猫', '和室友冷战', ...other])
})

test('whoever is called something else now is still the one whom the memories name', async () => {
  const { rt, memories, after, saveAs } = await openMemories()
  for (const name of ['小鹿', '林老师']) await after(rt.saveSettings({ userProfile: { name } }))
  await saveAs('lin', '小鹿对青霉素过敏')
  const isToldIn = (text: string) => text.includes('林老师以前叫「小鹿」')
  expect(isToldIn(rt.prompts.buildChatPrompt('lin', '2026-10-08'))).toBe(true)
  expect([memories.lastLinesOf('lin', 1), memories.fittingLinesOf('lin')].map(String).map(isToldIn)).toEqual([
    true,
    true,
  ])
  expect(String(memories.lastLinesOf('lin', 1, { namesChild: false })), 'other people read it').not.toMatch(/以前叫/)
  expect(memories.formerNamesOf('su'), 'it has never heard of him').toBe('')
})

test('a line that could not be saved is not remembered', async () => {
  const { rt, memories, texts } = await openMemories()
  rt.records.persistDb = async () => {
    throw new Error('存储空间不足')
  }
  await expect(memories.addMemoryEntry('我怕冷')).rejects.toThrow('存储空间不足')
  expect(texts('lin')).toEqual([])
})

test('what a role writes of its own day is no line of the user', async () => {
  const { memories, after } = await openMemories()
  for (const source of ['user', 'assistant', 'world_reflection', 'import'] as const)
    await after(memories.remember('lin', source, [source]))
  expect(memories.linesOf('lin').map(isByRole)).toEqual([false, true, true, false])
})

test('what the model has no room for stays out of the prompt: retold days first, then what is oldest', async () => {
  const { rt, memories, after } = await openMemories()
  await after(memories.remember('lin', 'assistant', ['我对花生过敏', '我怕黑']))
  await after(memories.remember('lin', 'world_reflection', ['2026-10-07 的归档自述：平常的一天']))
  await after(memories.remember('lin', 'assistant', ['她养了猫']))
  const toldWith = (contextWindow: number) => {
    rt.roles.requireRole('lin').provider.contextWindow = contextWindow
    const [, ...lines] = memories.promptText('lin').split('\n')
    return [lines, memories.memoryEntriesLeftOut().length]
  }
  const all = memories.linesOf('lin').map(({ content }) => `- ${content}`)
  const [allergy, dark, , cat] = all
  expect(toldWith(200)).toEqual([all, 0])
  expect(toldWith(98)).toEqual([[allergy, dark, cat], 1])
  expect(toldWith(70)).toEqual([[dark, cat], 2])
})

test.each([
  ['记', 300, 100, { kept: 300, leftOut: 63 }],
  ['记', 2000, 100, { kept: 488, leftOut: 73 }],
  ['abc', 2000, 100, { kept: 488, leftOut: 73 }],
  ['记', 2000, 10, { kept: 795, leftOut: 0 }],
])(
  'lines give way before the free text that the user wrote, up to half of the room: %s, %i times, and %i lines',
  (word, times, count, expected) => {
    const line = (at: number) => ({
      id: `${at}`,
      characterId: 'lin',
      content: '事'.repeat(17),
      source: 'user' as const,
      createdAt: at,
    })
    const data = {
      memoriesByCharacter: { lin: word.repeat(times) },
      memoryEntries: Array.from({ length: count }, (_, at) => line(at)),
    }
    const { text, leftOut } = memoryWithin(data, 'lin', 1000)
    expect({ kept: text.split(word).length - 1, leftOut: leftOut.length }).toEqual(expected)
  },
)
