import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import type { Note } from '#src/runtime/types'
import { saveDiaryPage } from './save-diary-page'

const day = { kind: 'diary', date: '2026-03-01' }

test.each(['web', 'android'] as const)('nobody writes over the words of another (%s)', async (platform) => {
  const { rt, phone, use, anotherRole } = await startWithTools({ platform })
  const asUser = (body: object) => phone.finish(rt.request('/notes', { method: 'POST', body: { ...body } }))
  const { notes } = rt.records.db()
  const texts = () => notes.map(({ content, author = 'user' }) => `${author}: ${content}`)

  await asUser({ ...day, content: '我的一天' })
  const { note } = await use('notes_create', { ...day, content: '他的一天' })
  expect(await use('notes_create', { kind: 'diary', id: note.id, title: '补记', content: '' })).toMatchObject({
    updated: true,
  })
  await use('notes_create', { ...day, content: '她的一天' }, await anotherRole())
  await use('notes_create', { content: '买牛奶' })
  await use('notes_create', { content: '买牛奶' })
  expect(texts()).toEqual([
    'user: 我的一天',
    'character: 他的一天',
    'character: 她的一天',
    'user: 买牛奶',
    'user: 买牛奶',
  ])
  expect(notes[1]).toMatchObject({ title: '补记', characterId: rt.roles.activeRoleId() })
  await expect(use('notes_create', { kind: 'diary', date: '昨天', content: '…' })).rejects.toThrow('日期格式不正确')
})

test.each(['web', 'ios', 'android'] as const)('a role loses no page, its own or anybody’s (%s)', async (platform) => {
  const { rt, use, anotherRole } = await startWithTools({ platform })
  const pages = () => rt.records.db().notes.map(({ id, date, content }) => [id, date, content])
  const morning = { ...day, content: '3月1日 晴\n地铁上有人让座。' }
  const evening = { ...day, content: '3月1日 晴\n妈妈走了十步。' }
  const { note } = await use('notes_create', morning)
  const second = await use('notes_create', evening)
  expect(await use('notes_create', evening)).toEqual(second)

  // Few models repeat the kind, and the day is that of the page.
  expect(await use('notes_create', { id: note.id, content: '有人让座。' })).toMatchObject({ ok: true, updated: true })
  const written = [
    [note.id, day.date, '有人让座。'],
    [second.note.id, day.date, evening.content],
  ]
  expect(pages()).toEqual(written)

  const users = { ...note, id: 'users', author: undefined, content: '我的一天' }
  const others = { ...note, id: 'others', characterId: (await anotherRole()).roleId }
  const list = { id: 'list', kind: 'note' as const, title: '', content: '牛奶', date: '', createdAt: 1 }
  rt.records.db().notes.push(users, others, list)
  const before = pages()
  for (const id of ['users', 'others', 'list']) {
    await expect(use('notes_create', { ...day, id, content: '改写' }), id).rejects.toThrow('只能改你自己写的日记')
  }
  expect(pages()).toEqual(before)

  rt.records.db().notes = []
  const again = await use('notes_create', { ...day, id: note.id, content: '有人让座。' })
  expect(again).toMatchObject({ updated: false, message: expect.stringContaining('另写') })
  expect(pages()).toEqual([[again.note.id, day.date, '有人让座。']])
})

test('on the web the user has one page a day', async () => {
  const { rt, phone } = await startWithTools()
  for (const content of ['早上', '晚上']) {
    await phone.finish(rt.request('/notes', { method: 'POST', body: { ...day, content } }))
  }
  const { notes } = rt.records.db()
  expect(notes).toMatchObject([{ ...day, content: '晚上' }])

  // From the backup of a phone, where the journal with every role has a page of that day.
  notes.push({ ...notes[0]!, id: 'with su', content: '和苏苏' })
  const body = { ...day, id: 'with su', content: '和苏苏，下雨' }
  await phone.finish(rt.request('/notes', { method: 'POST', body }))
  expect(notes).toMatchObject([{ content: '晚上' }, { id: 'with su', content: '和苏苏，下雨' }])
})

test('in the phone apps a role answers pages of its own journal, and reads no other', async () => {
  const { rt, use } = await startWithTools({ platform: 'ios' })
  const roleId = rt.roles.activeRoleId()
  const page = { ...day, kind: 'diary' as const, title: '', content: '下雨', createdAt: 1 }
  rt.records.db().notes.push({ ...page, id: 'ours', characterId: roleId }, { ...page, id: 'hers', characterId: 'su' })

  await use('notes_create', { ...day, content: '记得带伞', replyTo: 'ours' })
  await use('notes_create', { ...day, content: '我的一天' })
  await expect(use('notes_create', { ...day, content: '…', replyTo: 'hers' })).rejects.toThrow('找不到这篇共同手账')
  const found = await use('notes_list', { kind: 'diary' })
  expect(found.map(({ content }: { content: string }) => content)).toEqual(['我的一天', '记得带伞', '下雨'])
  expect(await use('notes_list', { query: '带伞' })).toHaveLength(1)

  rt.records.db().conversations.push({ id: 'c', characterId: 'su' } as never)
  await expect(use('notes_list', {}, { conversationId: 'c' })).rejects.toThrow('角色已切换，请回到原角色后重试')
})

test('a list of long pages gives their beginnings; a search or an id gives the whole', async () => {
  const { rt, use } = await startWithTools()
  const page = (id: string, content: string) => ({
    ...day,
    kind: 'diary' as const,
    title: '',
    id,
    content,
    createdAt: 1,
  })
  rt.records.db().notes = [
    page('old', '晴'.repeat(9000)),
    page('day', '雪'.repeat(1500)),
    page('long', '雨'.repeat(3000)),
    page('short', '雨停了'),
  ]
  const lengths = async (input: object) =>
    (await use('notes_list', input)).map(({ content, length }: { content: string; length?: number }) => [
      content.length,
      length,
    ])
  expect(await lengths({})).toEqual([
    [3, undefined],
    [201, 3000],
    [1500, undefined],
    [201, 9000],
  ])
  expect(await lengths({ query: '雨' })).toEqual([
    [3, undefined],
    [3000, undefined],
  ])
  expect(await lengths({ id: 'old' })).toEqual([[9000, undefined]])
  expect(await lengths({ id: 'old', query: '没有的词' })).toEqual([[9000, undefined]])
})

test('a search for words that stand nowhere side by side finds what comes closest', async () => {
  const { rt, use } = await startWithTools()
  const note = (title: string, content: string, createdAt: number): Note => ({
    kind: 'note',
    id: title,
    title,
    content,
    date: '',
    createdAt,
  })
  rt.records.db().notes = [
    note('物业电话', '8233 1122', 1),
    note('家里 WiFi', '密码 lin2026', 2),
    note('妈妈', '生日是五月三号', 3),
    ...['a', 'b', 'c', 'd', 'e', 'f'].map((title, at) => note(title, '给妈妈打了电话', 4 + at)),
  ]
  const search = (query: string) => use('notes_list', { query })
  expect(await search('物业电话')).toMatchObject([{ id: '物业电话' }])
  for (const [query, id] of [
    ['物业 电话', '物业电话'],
    ['电话，物业的', '物业电话'],
    ['wifi密码', '家里 WiFi'],
    ['妈妈生日', '妈妈'],
    ['门禁', 'f'],
  ] as const) {
    const { message, notes } = await search(query)
    expect([message, notes.length, notes[0].id], query).toEqual([expect.stringContaining('没有'), 5, id])
  }
  rt.records.db().notes = []
  expect(await search('门禁')).toEqual([])
})

test('a list that is not the whole says so', async () => {
  const { rt, use } = await startWithTools()
  const spent = (at: number): Note => ({
    kind: 'note',
    id: `${at}`,
    title: '',
    content: `午饭 ${at} 元`,
    date: '',
    createdAt: at,
  })
  rt.records.db().notes = Array.from({ length: 20 }, (_, at) => spent(at))
  expect(await use('notes_list')).toHaveLength(20)
  rt.records.db().notes.push(spent(20))
  for (const input of [{}, { query: '午饭' }]) {
    const { message, notes } = await use('notes_list', input)
    expect(message).toContain('一共有 21 篇，下面只是最新的 20 篇')
    expect([notes.length, notes[0].id, notes[19].id]).toEqual([20, '20', '1'])
  }
})

test('an old page whose edit could not be saved comes back as it was', async () => {
  const { rt, phone } = await startWithTools({ platform: 'ios' })
  const old = { ...day, kind: 'diary' as const, id: 'old', title: '', content: '下雨', createdAt: 1 }
  rt.records.db().notes.push({ ...old })
  rt.records.persistDb = () => Promise.reject(new Error('空间不足'))
  await expect(phone.finish(saveDiaryPage(rt, { id: 'old', content: '晴' }))).rejects.toThrow('空间不足')
  expect(rt.records.db().notes).toEqual([old])
})

test('an anniversary belongs to the role it was written down for, whoever is active by now', async () => {
  const { rt, phone } = await startWithTools()
  const characterId = rt.roles.activeRoleId()
  await phone.finish(rt.roles.createProfile({ character: { name: '苏苏' } }))
  const body = { characterId, title: '初遇', date: '2026-03-01' }
  await phone.finish(rt.request('/anniversaries', { method: 'POST', body }))
  expect(rt.records.db().anniversaries).toMatchObject([body])
})
