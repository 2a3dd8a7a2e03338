import { expect, onTestFinished, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { NOTION_PAGE_LINK, NOTION_TOKEN, plain, startNotion, titleOf } from '#dev/services/keeping/notion'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
import { parseNotionId } from '../backup/config-rules'
import { NOTION_CHAT_DB, NOTION_MEMORY_DB } from './block-rules'
import { createNotion } from './notion'

const said = (conversationId: string, content: string, at: number) => ({
  id: `${conversationId}${at}`,
  conversationId,
  characterId: 'role',
  role: 'user' as const,
  content,
  createdAt: at + 1,
})

const start = async (long: string[] = Array(120).fill('嗯')) => {
  const stored = {
    [SETTINGS_STORE_KEY]: { profiles: [{ id: 'role', character: { name: 'Lee, Min' } }] },
    [DB_STORE_KEY]: {
      conversations: ['long', 'short'].map((id) => ({ id, characterId: 'role', title: id })),
      messages: [...long.map((content, at) => said('long', content, at)), said('short', '在吗', 0)],
      memoryEntries: [{ id: 'm', characterId: 'role', content: '怕黑' }],
    },
  }
  const { rt, phone, use } = await startWithTools({ stored })
  await rt.backup.saveBackupConfig({ notionToken: NOTION_TOKEN, notionParentPageId: NOTION_PAGE_LINK })

  // A clock of its own, on which every wait for Notion is over at once.
  let now = 0
  const clock = {
    now: () => now,
    after: (ms: number, task: () => void) => {
      if (ms < 60_000) {
        now += ms
        queueMicrotask(task)
      }
      return () => {}
    },
  }
  const service = await startNotion(clock.now)
  onTestFinished(service.close)
  phone.answers.http = service.http
  const connect = () => createNotion({ ...rt, phone: { ...phone, clock } } as Runtime)
  const notion = connect()
  Object.assign(rt.backup, notion)
  const pages = () =>
    service
      .rows(NOTION_CHAT_DB.title)
      .map((page) => `${titleOf(page)} ${page.blocks.length}`)
      .sort()
  return { rt, phone, use, service, notion, connect, pages, clock }
}

test('writes what Notion takes, whole, and later only what has changed', async () => {
  const long = [`${'长'.repeat(1999)}😀尾`, ...Array(150).fill('字'.repeat(2000))]
  const { rt, service, notion, pages } = await start(long)
  const labels: string[] = []
  const first = await notion.backupToNotion({ onProgress: ({ label }) => labels.push(label) })
  expect(first.summary).toBe('2 段新备份 · 0 段没变化 · 1 条记忆')
  expect(labels).toContain('正在备份：long（33%）')
  const { blocks, properties } = service.rows(NOTION_CHAT_DB.title)[0]!
  expect(blocks.map(({ paragraph }) => plain(paragraph.rich_text.slice(-1))).join('')).toBe(long.join(''))
  expect(properties.角色.select.name).toBe('Lee， Min')

  rt.messages.append(said('short', '睡了', 1))
  expect((await notion.backupToNotion()).summary).toBe('1 段新备份 · 1 段没变化 · 1 条记忆')
  expect(pages()).toEqual(['long 152', 'short 2'])

  service.fail({ how: 'refuse', status: 502 })
  await expect(notion.backupToNotion()).rejects.toThrow('Notion 返回错误 502')
  expect(service.databases).toHaveLength(2)
  service.databases[0]!.in_trash = true
  expect((await notion.backupToNotion()).written).toBe(2)
})

test.each(['first', 'second'])(
  'a %s run, broken off at any request, leaves every chat and memory there once after the next',
  async (run) => {
    for (let nth = 1, reached = true; reached; nth++) {
      for (const how of ['not sent', 'answer lost', 'page closed']) {
        const { rt, phone, service, notion, connect, pages } = await start()
        if (run === 'second') await notion.backupToNotion()
        rt.messages.append(said('long', '又一句', 500))
        rt.records.db().memoryEntries[0]!.content = '不怕黑了'
        let count = 0
        const closed = new Promise((resolve) => {
          phone.answers.http = async (url, init) => {
            if (++count < nth) return service.http(url, init)
            if (count === nth && how !== 'not sent') await service.http(url, init)
            if (how === 'page closed') await new Promise(() => resolve(0))
            throw new TypeError('Failed to fetch')
          }
        })
        await Promise.race([notion.backupToNotion().catch(() => {}), closed])
        reached = count >= nth
        if (run === 'second') {
          expect(pages().join()).toMatch(/long 12[01]/)
          expect(service.rows(NOTION_MEMORY_DB.title)).not.toEqual([])
        }

        phone.answers.http = service.http
        expect((await connect().backupToNotion()).failures).toEqual([])
        expect(pages(), `${how} at request ${nth}`).toEqual(['long 121', 'short 1'])
        expect(service.rows(NOTION_MEMORY_DB.title).map(titleOf)).toEqual(['不怕黑了'])
      }
    }
  },
)

test('a memory that stands there is not written again', async () => {
  const { rt, service, notion } = await start()
  const { memoryEntries } = rt.records.db()
  const tell = (id: string, content: string) =>
    memoryEntries.push({ ...memoryEntries[0]!, id, content, createdAt: Date.UTC(2026, 2, 1, 12, 0, 59, 999) })
  tell('twice', '喜欢雨')
  tell('again', '喜欢雨')
  tell('long', '长'.repeat(2500))
  await notion.backupToNotion()
  const rows = () => service.rows(NOTION_MEMORY_DB.title).map((page) => `${page.id} ${titleOf(page)}`)
  const before = rows()
  expect(before).toHaveLength(4)

  memoryEntries.shift()
  tell('new', '怕高')
  await notion.backupToNotion()
  expect(rows()).toEqual([...before.filter((row) => !row.endsWith('怕黑')), expect.stringMatching('怕高')])
})

test('waits out a rate limit, gives up after four, and never repeats the token', async () => {
  const { rt, phone, service, notion, clock } = await start()
  const config = await rt.backup.loadBackupConfig()
  service.fail({ how: 'refuse', status: 429 })
  expect(await notion.testNotion(config)).toEqual({ ok: true, pageTitle: 'vemo 备份', visiblePages: 2 })
  expect(clock.now()).toBe(2360)
  service.fail({ how: 'refuse', status: 429, times: 4 })
  await expect(notion.testNotion(config)).rejects.toThrow('Notion 一直在限速，稍后再试一次')
  phone.answers.http = async () => Response.json({ message: `bad ${NOTION_TOKEN}` }, { status: 401 })
  await expect(notion.testNotion(config)).rejects.toThrow('Notion 拒绝了这个 Token（401）：bad ***')
})

test('a role searches, reads and writes pages', async () => {
  const { rt, use } = await start()
  const { pages } = await use('notion_search', { query: '周末' })
  expect(await use('notion_read_page', { pageId: pages[0].url })).toMatchObject({
    title: '周末想做的事',
    content: '☐ 去河边走走\n☐ 把书还了',
    truncated: false,
  })
  const made = await use('notion_create_page', { title: ' 诗 ', content: '春'.repeat(4500) })
  expect(made.message).toBe('已经在 Notion 新建「诗」')
  expect((await use('notion_search', { query: '没有' })).message).toMatch(/^没有搜到匹配的 Notion 页面。/)
  await rt.backup.saveBackupConfig({ notionToken: '' })
  await expect(rt.backup.notionSearchPages()).rejects.toThrow('Notion 还没配置好')
})

test('no role reads in the archive what the others were told', async () => {
  const { rt, use, service, notion } = await start()
  const [memory] = rt.records.db().memoryEntries
  for (let at = 0; at < 120; at++) rt.records.db().memoryEntries.push({ ...memory!, id: `m${at}` })
  await notion.backupToNotion()

  const titles = async (query: string) => (await rt.backup.notionSearchPages(query)).map(({ title }) => title)
  expect(await titles('')).toEqual(['周末想做的事', 'vemo 备份'])
  expect(await titles('long')).toEqual([])
  for (const database of [NOTION_CHAT_DB, NOTION_MEMORY_DB]) {
    const [page] = service.rows(database.title)
    await expect(use('notion_read_page', { pageId: page!.id })).rejects.toThrow('这一页是聊天记录的归档，角色不能读')
  }
})

test.each([
  ['https://www.notion.so/Archive-2026-0A1B2C3D000040008000000000000001?pvs=4', '0a1b2c3d-0000-4000-8000-000000000001'],
  [' 0a1b2c3d-0000-4000-8000-000000000001 ', '0a1b2c3d-0000-4000-8000-000000000001'],
  ['https://www.notion.so/Archive', ''],
])('the id in %s', (link, id) => expect(parseNotionId(link)).toBe(id))
