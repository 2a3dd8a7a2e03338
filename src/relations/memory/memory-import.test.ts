import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { PlatformName } from '#src/platform/types'
import type { MemoryImportOptions } from './memory-import'
import { parseMemoryList } from './memory-list-rules'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const facts = (count: number, name = '事') => Array.from({ length: count }, (_, at) => `${name}${at}`)
const says = (list: string[]) => ({ text: JSON.stringify(list) })

const openImport = async (platform: PlatformName, lines: string[] = []) => {
  const { rt, phone } = createTestRuntime({ platform, answers: { http: fetch } })
  await passUntil(phone, rt.startUp.ready())
  const provider = { type: 'deepseek', baseUrl: service.baseUrl, apiKey: 'any', model: 'practice' }
  await passUntil(phone, rt.saveSettings({ provider }))
  const roleId = rt.roles.activeRoleId()
  if (lines.length) await passUntil(phone, rt.memories.remember(roleId, 'user', lines))
  return {
    rt,
    phone,
    read: (text: string, options?: MemoryImportOptions) =>
      passUntil(phone, rt.memoryImport.organizeMemoryImport(text, options)),
    texts: () => rt.memories.linesOf(roleId).map(({ content }) => content),
  }
}

const materials = () => service.requests.map(({ body }) => body.messages.at(-1).content as string)

test('an answer is a list of texts, whatever stands around it', () => {
  expect(parseMemoryList('好的：\n```json\n[" 怕冷 ", "", "怕冷", "养猫"]\n```')).toEqual(['怕冷', '养猫'])
  for (const answer of ['没有', '][', '["怕冷"', '[{"fact":"怕冷"}]', '[1]']) {
    expect(() => parseMemoryList(answer)).toThrow()
  }
})

test('on Android a file is read to its end, in chunks that cut no emoji', async () => {
  const { read, texts } = await openImport('android', ['事1'])
  const progress: string[] = []
  service.script(says(facts(2)), says(facts(3)), says([]))
  const text = `${'字'.repeat(15_999)}😀${'字'.repeat(23_999)}`
  const result = await read(text, {
    onProgress: ({ chunk, total, processed, length }) =>
      progress.push(`${chunk}/${total} ${Math.floor((processed / length) * 100)}`),
  })
  expect(progress).toEqual(['1/3 0', '2/3 39', '3/3 79'])
  expect(materials().join('')).toBe(text)
  expect(result).toEqual({ ok: true, added: 2, extracted: 3, noRoom: 0, condensed: false, truncated: false })
  expect(texts()).toEqual(['事1', '事0', '事2'])
})

test('a long file never gathers more than a model can look over', async () => {
  const { read } = await openImport('android')
  service.script(
    ...['甲', '乙', '丙', '丁'].map((name) => says(facts(30, name))),
    says(facts(60)),
    says(facts(1, '戊')),
  )
  expect(await read('字'.repeat(80_000))).toMatchObject({ added: 61, extracted: 61, condensed: true })
  expect(JSON.parse(materials()[4]!)).toHaveLength(120)
})

test('facts are condensed to what the memory has room for', async () => {
  const { read, texts } = await openImport('android', facts(195, '旧'))
  service.script(says(facts(20)), says(facts(6)), says(facts(5)))
  expect(await read('一份笔记')).toMatchObject({ added: 5, condensed: true })
  expect(service.requests.at(-1)?.body.messages[0].content).toMatch(/最多 5 条.*上次格式错误/)
  expect(texts()).toHaveLength(200)
  await expect(read('一份笔记')).rejects.toThrow('长期记忆已满（200 条），请先清理后再导入')
  expect(service.requests).toHaveLength(3)
})

test('an import that fails or is cancelled on its way leaves the memory as it was', async () => {
  const { read, texts } = await openImport('android', ['怕冷'])
  const long = '字'.repeat(20_000)
  service.script(says(facts(3)), { error: { status: 401, message: '余额不足' } })
  await expect(read(long)).rejects.toThrow('余额不足')
  service.script(says(facts(31)), says(facts(31)))
  await expect(read(long)).rejects.toThrow('记忆条数不正确')

  const stop = new AbortController()
  service.script(says(facts(3)), () => {
    stop.abort()
    return says(facts(3))
  })
  await expect(read(long, { signal: stop.signal })).rejects.toThrow()
  expect(texts()).toEqual(['怕冷'])
})

test('what was read goes to the role that was active at the start', async () => {
  for (const platform of ['android', 'web'] as const) {
    const { rt, phone, read, texts } = await openImport(platform)
    service.script(() => {
      void rt.roles.createProfile({ character: { name: '苏' } })
      return says(['怕冷'])
    })
    await read('一份笔记')
    await phone.settle()
    expect(texts()).toEqual(['怕冷'])
    expect(rt.memories.listMemoryEntries()).toEqual([])
  }
})

test('elsewhere the beginning is read at once, and what finds no room is counted', async () => {
  const { read, texts } = await openImport('web', facts(198, '旧'))
  service.script({ text: '我整理好了' }, says(['旧3', ...facts(40)]))
  const result = await read(`  ${'字'.repeat(30_000)}`)
  expect(materials().map(({ length }) => length)).toEqual([20_000, 20_000])
  expect(result).toEqual({ ok: true, added: 2, extracted: 30, noRoom: 27, condensed: false, truncated: true })
  expect(texts()).toHaveLength(200)
  await expect(read('一份笔记')).rejects.toThrow('长期记忆已满')

  const empty = await openImport('ios')
  await expect(empty.read(' \n ')).rejects.toThrow('文件是空的，或者不是文本格式')
  service.script(says([]))
  await expect(empty.read('一份笔记')).rejects.toThrow('文件里没有找到值得记住的内容')
  service.script({ text: '不行' }, { text: '还是\n不行' })
  await expect(empty.read('一份笔记')).rejects.toThrow('（模型回复开头：还是 不行）')
  service.script({ text: '' }, { text: '' })
  await expect(empty.read('一份笔记')).rejects.toThrow('（模型回复开头：空）')
})

test.each(['android', 'web'] as const)('of a minor nothing sexual is to be remembered (%s)', async (platform) => {
  const { read } = await openImport(platform)
  for (const text of ['沈砚，34岁', '小雨，高二', '她喜欢猫']) {
    service.script(says(text === '小雨，高二' ? ['我今年十六岁'] : ['怕冷']))
    await read(text)
  }
  const warned = service.requests.map(({ body }) => JSON.stringify(body.messages[0]).includes('涉及未成年人'))
  expect(warned).toEqual([false, true, true])
})
