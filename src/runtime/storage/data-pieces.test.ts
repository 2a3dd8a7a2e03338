import { expect, test, vi } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import type { ChatMessage } from '#src/agent/types'
import { createRuntime } from '#src/app/create-runtime'
import type { Runtime } from '../runtime'
import { DB_STORE_KEY } from './data-pieces'

/** A browser whose texts lie in a map; `refuse` sees every change before it is made. */
const openBrowser = () => {
  const texts = new Map<string, string>()
  const browser = { texts, changes: 0, refuse: () => false, unreadable: false }
  const change = async (changed: ReadonlyMap<string, string | null>) => {
    browser.changes += 1
    if (browser.refuse()) throw new Error('没有空间')
    for (const [key, text] of changed) if (text === null) texts.delete(key)
    for (const [key, text] of changed) if (text !== null) texts.set(key, text)
  }
  const preferences = {
    get: async (key: string) => texts.get(key) ?? null,
    set: (key: string, text: string) => change(new Map([[key, text]])),
    remove: async (key: string) => void texts.delete(key),
    keys: async () => [...texts.keys()],
    many: {
      read: async (start: string) => {
        if (browser.unreadable) throw new DOMException('连接断了', 'UnknownError')
        return new Map([...texts].filter(([key]) => key.startsWith(start)))
      },
      change,
    },
  }
  /** Closes the page and opens it anew. */
  const start = async () => {
    const phone = { ...simulatePhone(), preferences }
    const rt = createRuntime(phone)
    await rt.records.load()
    const save = () => phone.finish(rt.records.persistDb())
    return { rt, save }
  }
  return { browser, start }
}

const say = (id: string, length = 600): ChatMessage => ({
  id,
  conversationId: 'chat',
  characterId: 'profile_default',
  role: 'user',
  content: id.padEnd(length, '想'),
  createdAt: 1,
})
const sayMany = (start: string, count: number) => Array.from({ length: count }, (_, at) => say(`${start}${at}`))
const messagesOf = (rt: Runtime) => rt.records.db().messages

test('a save writes what changed, and the next start finds the record as it was', async () => {
  const { browser, start } = openBrowser()
  browser.texts.set(DB_STORE_KEY, JSON.stringify({ messages: sayMany('old', 2600) }))
  const first = await start()
  await first.save()
  expect(browser.texts.has(DB_STORE_KEY)).toBe(false)

  const changes: [what: string, change: (rt: Runtime) => unknown][] = [
    ['append', (rt) => rt.messages.append(say('new'))],
    ['append again', (rt) => rt.messages.append(...sayMany('more', 3))],
    ['a picture', (rt) => rt.messages.append(say('picture', 300_000))],
    ['after a picture', (rt) => rt.messages.append(say('after'))],
    [
      'update',
      (rt) =>
        rt.messages.update(
          ({ id }) => id === 'old700',
          () => ({ content: '改过了' }),
        ),
    ],
    ['insert', (rt) => rt.messages.insertAfterMessage('chat', 'old1200', say('between'))],
    ['remove first', (rt) => rt.messages.remove(({ id }) => id === 'old0')],
    ['other fields', (rt) => Object.assign(rt.records.db(), { shopImageOverrides: { tea: '"messages":[]' } })],
  ]
  let { rt, save } = first
  for (const [what, change] of changes) {
    const before = new Map(browser.texts)
    change(rt)
    await save()
    const written = [...browser.texts].filter(([key, text]) => before.get(key) !== text)
    expect(
      written.reduce((sum, [, text]) => sum + text.length, 0),
      what,
    ).toBeLessThan(700_000)
    const expected = JSON.stringify(rt.records.db())
    ;({ rt, save } = await start())
    expect(JSON.stringify(rt.records.db()) === expected, what).toBe(true)
  }

  rt.messages.remove(({ id }) => id !== 'new')
  await save()
  expect(browser.texts.size).toBe(3)
})

test('a picture is written once, goes with the last post that has it, and no words turn into one', async () => {
  const { browser, start } = openBrowser()
  const pictures = [0, 1, 2].map((at) => `data:image/jpeg;base64,${String(at).repeat(300_000)}`)
  const post = (id: string, images: string[]) => ({ id, content: `${DB_STORE_KEY}/3`, image: images[0], images })
  const moments = [post('a', pictures), post('b', pictures.slice(1))]
  browser.texts.set(DB_STORE_KEY, JSON.stringify({ moments }))
  const sizeOf = (texts: Iterable<string>) => Array.from(texts).join('').length
  const first = await start()
  await first.save()
  expect(sizeOf(browser.texts.values())).toBeLessThan(910_000)

  let { rt, save } = await start()
  expect(rt.records.db().moments).toMatchObject(moments)
  const before = new Map(browser.texts)
  rt.messages.append(say('new'))
  await save()
  const written = [...browser.texts].filter(([key, text]) => before.get(key) !== text)
  expect(sizeOf(written.map(([, text]) => text))).toBeLessThan(5000)

  rt.records.db().moments.shift()
  await save()
  expect(sizeOf(browser.texts.values())).toBeLessThan(610_000)
  ;({ rt, save } = await start())
  expect(rt.records.db().moments).toMatchObject(moments.slice(1))
  rt.records.db().moments = []
  await save()
  expect(browser.texts.size).toBe(3)
})

test('wherever a long save breaks off, the old record is still there, and nothing stays behind', async () => {
  const { browser, start } = openBrowser()
  const { rt, save } = await start()
  rt.messages.append(say('old'))
  await save()
  browser.changes = 0
  rt.messages.exchange(() => true, sayMany('new', 9000))
  for (let broken = 1; ; broken += 1) {
    browser.changes = 0
    browser.refuse = () => browser.changes === broken
    const failed = await save().then(
      () => false,
      () => true,
    )
    if (!failed) break
    expect(messagesOf((await start()).rt).map(({ id }) => id)).toEqual(['old'])
  }
  expect(browser.changes).toBeGreaterThan(2)
  expect(messagesOf((await start()).rt)).toHaveLength(9000)
  expect(browser.texts.size).toBe(2 + 9000 / 500)
})

test('a start that cannot read the pieces fails, and writes nothing over them', async () => {
  const { browser, start } = openBrowser()
  const { rt, save } = await start()
  rt.messages.append(say('old'))
  await save()
  const before = new Map(browser.texts)
  browser.unreadable = true
  await expect(start()).rejects.toThrow(`读取本地存储失败（${DB_STORE_KEY}）：连接断了`)
  expect(browser.texts).toEqual(before)
})

test('an import counts more than the pieces, and pieces that make no sense are kept aside', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { browser, start } = openBrowser()
  const first = await start()
  first.rt.messages.append(say('old'))
  await first.save()
  browser.texts.set(DB_STORE_KEY, JSON.stringify({ messages: [say('imported')] }))
  const second = await start()
  expect(messagesOf(second.rt)).toEqual([say('imported')])
  await second.save()
  expect(browser.texts.size).toBe(3)

  browser.texts.delete(`${DB_STORE_KEY}/runs`)
  const third = await start()
  expect(messagesOf(third.rt)).toEqual([])
  expect(error).toHaveBeenCalled()
  await third.save()
  const aside = [...browser.texts].find(([key]) => key.includes('unreadable'))
  expect(aside?.[1]).toContain('imported')
})
