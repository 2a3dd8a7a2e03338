import { beforeEach, expect, test, vi } from 'vitest'
import { type SimulatedPhone, simulatePhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { DATA_FOLDER, UTF8 } from '#src/platform/folders'
import type { PlatformName } from '#src/platform/phone'
import { DAY_MS, HOUR_MS } from '../../basics/date-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '../../records/records'
import type { Runtime } from '../../runtime'
import { noteNewPhone, removeUnnamedMedia } from './unnamed-media'

const PICTURE = `data:image/jpeg;base64,${'A'.repeat(400)}`
const FOLDER = 'vemo-chat-images'
const PHONES: PlatformName[] = ['android', 'ios']

beforeEach(() => {
  for (const level of ['warn', 'error', 'info'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

/** Starts the app anew after so long. Only what looks for files runs, and that at once. */
const startAgain = async (
  phone: SimulatedPhone,
  after = 0,
  before?: (next: SimulatedPhone, rt: Runtime) => unknown,
) => {
  await phone.advance(after)
  const next = phone.restart()
  const rt = createRuntime(next)
  await before?.(next, rt)
  const loaded = await next.finish(rt.records.load())
  await noteNewPhone(rt)
  await next.finish(removeUnnamedMedia(rt, loaded)).catch(() => {})
  return { phone: next, rt }
}

const begin = async (platform: PlatformName) => {
  const role = { id: 'lin', character: { name: '林' } }
  const records = { [SETTINGS_STORE_KEY]: { profiles: [role], settingsMigrationVersion: 3 }, [DB_STORE_KEY]: {} }
  const { phone, rt } = await startAgain(simulatePhone({ platform, stored: records }))
  await Promise.all([rt.records.persistDb(), rt.records.persistSettings(), phone.advance(100)])
  // On Android the first start has moved the records into files.
  return startAgain(phone, DAY_MS)
}

const filesOf = async ({ plugins }: SimulatedPhone) =>
  (await plugins.Filesystem.readdir({ path: FOLDER, directory: DATA_FOLDER })).files.map(
    ({ name }) => `${FOLDER}/${name}`,
  )
const write = (phone: SimulatedPhone, path: string, data: string) =>
  phone.plugins.Filesystem.writeFile({ path, data, directory: DATA_FOLDER, encoding: UTF8, recursive: true })

const message = (id: string, image: string) => ({
  id,
  image,
  conversationId: 'chat',
  characterId: 'lin',
  role: 'user' as const,
  content: '',
  createdAt: 1,
})
const save = (phone: SimulatedPhone, rt: Runtime) => phone.finish(rt.records.persistDb())

test.each(PHONES)(
  'on %s a deleted picture goes at the second start that misses it, and nothing else',
  async (platform) => {
    let { phone, rt } = await begin(platform)
    const [gone, kept, posted, placed] = [
      await rt.chatMedia.storeChatMedia(PICTURE),
      await rt.chatMedia.storeChatMedia(PICTURE),
      await rt.chatMedia.storeChatMedia(PICTURE),
      await rt.chatMedia.storeChatMedia(PICTURE),
    ]
    const brokenOff = `${gone}.part`
    for (const path of [`${FOLDER}/holiday.jpg`, brokenOff]) await write(phone, path, '')
    rt.messages.append(message('gone', gone), message('kept', kept))
    const db = rt.records.db()
    db.moments.push({ id: 'm', image: posted, images: [posted] } as (typeof db.moments)[0])
    db.mapPlaces.push({ id: 'p', images: [placed] } as (typeof db.mapPlaces)[0])
    await save(phone, rt)
    ;({ phone, rt } = await startAgain(phone, DAY_MS))
    rt.messages.remove(({ id }) => id === 'gone')
    // Twice, for Android keeps the text before.
    await save(phone, rt)
    await save(phone, rt)

    const all = [`${FOLDER}/holiday.jpg`, gone, brokenOff, kept, posted, placed].sort()
    ;({ phone } = await startAgain(phone, DAY_MS))
    ;({ phone } = await startAgain(phone, 23 * HOUR_MS))
    expect((await filesOf(phone)).sort()).toEqual(all)
    ;({ phone } = await startAgain(phone, HOUR_MS))
    expect((await filesOf(phone)).sort()).toEqual(all.filter((path) => !path.startsWith(gone)))
  },
)

test.each(PHONES)('on %s what an earlier version has made stays, for its backups only name it', async (platform) => {
  const [old, restored] = [`${FOLDER}/media_4_old.jpg`, `${FOLDER}/media_5_restored.jpg`]
  /** What is left after days in which no text named any file. */
  const leftOf = async (stored: Record<string, unknown>, files: string[]) => {
    const first = simulatePhone({ platform, stored })
    for (const path of files) await write(first, path, '')
    let { phone, rt } = await startAgain(first)
    await rt.chatMedia.storeChatMedia(PICTURE)
    await write(phone, restored, '')
    await Promise.all([rt.records.persistDb(), rt.records.persistSettings(), phone.advance(100)])
    for (let days = 0; days < 4; days++) ({ phone, rt } = await startAgain(phone, DAY_MS))
    return filesOf(phone)
  }
  const records = { [SETTINGS_STORE_KEY]: { settingsMigrationVersion: 3 }, [DB_STORE_KEY]: {} }
  expect(await leftOf(records, [old])).toContain(old)
  expect(await leftOf({}, [old]), 'records that are lost can come back from a backup').toContain(old)
  expect(await leftOf({}, []), 'the app began here').toEqual([])
})

/** A phone with a file that nothing names, as one earlier start has found. */
const withUnnamed = async (platform: PlatformName) => {
  const { phone, rt } = await begin(platform)
  const path = await rt.chatMedia.storeChatMedia(PICTURE)
  return { ...(await startAgain(phone, DAY_MS)), path }
}

test.each<[where: string, name: (phone: SimulatedPhone, path: string) => unknown]>([
  ['the snapshot of an import', ({ preferences }, path) => preferences.set('vemo-backup-rollback-1', `["${path}"]`)],
  [
    'a text kept aside',
    ({ preferences }, path) => preferences.set(`${DB_STORE_KEY}-unreadable-1`, `{"image":"${path}`),
  ],
  [
    'the note of an import',
    ({ preferences }, path) => preferences.set('vemo-import-note', JSON.stringify({ of: path })),
  ],
  ['a text whose strokes are escaped', ({ preferences }, path) => preferences.set('x', path.replace('/', '\\/'))],
  ['a long text', ({ preferences }, path) => preferences.set('x', '想'.repeat(999_980) + path)],
])('what is named by %s stays', async (_, name) => {
  for (const platform of PHONES) {
    const { phone, path } = await withUnnamed(platform)
    const again = await startAgain(phone, DAY_MS, (next) => name(next, path))
    expect(await filesOf(again.phone)).toEqual([path])
  }
})

test('what is named in the page, in a backup or in any file of the store stays', async () => {
  const unnamed = await startAgain((await withUnnamed('ios')).phone, DAY_MS)
  expect(await filesOf(unnamed.phone)).toEqual([])

  const inPage = await withUnnamed('ios')
  const page = await startAgain(inPage.phone, DAY_MS, (next) => next.screenStore.setItem('draft', inPage.path))
  expect(await filesOf(page.phone)).toEqual([inPage.path])

  for (const name of [`${DB_STORE_KEY}.json.bak`, `${SETTINGS_STORE_KEY}-unreadable-1.json`, 'anything']) {
    const { phone, path } = await withUnnamed('android')
    const { phone: after } = await startAgain(phone, DAY_MS, (next) =>
      write(next, `vemo-store/${name}`, `{"${'想'.repeat(200_000)}":"${path}"}`),
    )
    expect(await filesOf(after), name).toEqual([path])
  }
})

test('the page may draw while a long file is searched', async () => {
  const { phone } = await withUnnamed('android')
  const breathe = vi.fn(() => Promise.resolve())
  await startAgain(phone, DAY_MS, async (next) => {
    await write(next, 'vemo-store/x.json', '想'.repeat(1_000_000))
    let time = next.clock.now()
    // Each look at the clock finds it later by more than a page may be held up.
    Object.assign(next, { clock: { ...next.clock, now: () => (time += 20) }, page: { ...next.page, breathe } })
  })
  expect(breathe.mock.calls.length).toBeGreaterThan(40)
})

const refuse = (plugin: SimulatedPhone, key: string) => {
  const get = plugin.preferences.get
  plugin.preferences.get = (one) => (one === key ? Promise.reject(new Error('磁盘错误')) : get(one))
}

test.each<[reason: string, platform: PlatformName, spoil: (phone: SimulatedPhone, rt: Runtime) => unknown]>([
  [
    'a preference cannot be read',
    'ios',
    async (phone) => {
      await phone.preferences.set('x', 'y')
      refuse(phone, 'x')
    },
  ],
  [
    'a file cannot be read',
    'android',
    async (phone) => {
      await write(phone, 'vemo-store/x.json', 'y')
      const fetch = phone.pageFetch
      Object.assign(phone, {
        pageFetch: (url: string) => (url.includes('x.json') ? Promise.reject(new Error('磁盘错误')) : fetch(url)),
      })
    },
  ],
  [
    'a file ends too early',
    'android',
    async (phone) => {
      await write(phone, 'vemo-store/x.json', 'yy')
      const fetch = phone.pageFetch
      Object.assign(phone, {
        pageFetch: (url: string) => (url.includes('x.json') ? Promise.resolve(new Response('y')) : fetch(url)),
      })
    },
  ],
  [
    'the page cannot read its texts',
    'ios',
    (phone) => {
      phone.screenStore.texts = () => {
        throw new Error('SecurityError')
      }
    },
  ],
  ['the data is missing', 'ios', (phone) => phone.preferences.remove(DB_STORE_KEY)],
  ['the settings are missing', 'ios', (phone) => phone.preferences.remove(SETTINGS_STORE_KEY)],
  ['the data makes no sense', 'ios', (phone) => phone.preferences.set(DB_STORE_KEY, '{"messages":[')],
  [
    'the data had to be read from its backup',
    'android',
    (phone) => write(phone, `vemo-store/${DB_STORE_KEY}.json`, '{'),
  ],
  ['an import is under way', 'ios', (_, rt) => rt.records.suspend()],
])('nothing is deleted when %s', async (_, platform, spoil) => {
  const { phone, path } = await withUnnamed(platform)
  const again = await startAgain(phone, DAY_MS, spoil)
  expect(await filesOf(again.phone)).toEqual([path])
})
