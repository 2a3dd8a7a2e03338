import { expect, test } from 'vitest'
import { everyKindOfRecord } from '#dev/phone/apps/every-kind-of-record'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import type { PlatformName } from '#src/platform/phone'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
// Loaded here, so that no test waits for them while its clock runs.
import './export'
import './import'
import './import-further'
import { readBackupFile } from './read-backup-file'

const PLATFORMS: PlatformName[] = ['android', 'ios', 'web']
const picture = (year: number) => `data:image/png;base64,${Buffer.alloc(9000, `${year}`).toString('base64')}`
const VOICE = `data:audio/mpeg;base64,${Buffer.alloc(9000, 'v').toString('base64')}`
const YEARS = [2018, 2019, 2020, 2021, 2022, 2023, 2024, 2025, 2026]

const started = async (phone: SimulatedPhone) => {
  const rt = createRuntime(phone)
  await phone.finish(rt.startUp.ready())
  return rt
}

/** A phone on which every kind of record is, and a picture from each year. */
const livedIn = async (platform: PlatformName) => {
  const { settings, db } = everyKindOfRecord
  const accounts = {
    continuousRuntime: { enabled: true, url: 'https://runtime.test', token: 'r', runtimeId: 'r' },
    serverPush: { enabled: true, baseUrl: 'https://server.test', token: 'my-only-token', showPreview: true },
    offlinePush: { endpoint: 'https://b.test', accessKey: 'k', installId: 'i', calls: true, voipToken: 'this phone' },
    pushToken: 'this phone',
    tools: { get_current_location: 'allow' },
    desireAdultConfirmed: true,
  }
  const provider = { type: 'custom', baseUrl: 'https://model.test/v1', apiKey: 'key', model: 'm' }
  const profiles = settings.profiles.map((role) => ({ ...role, provider }))
  const { rt, phone } = createTestRuntime({
    platform,
    stored: { [SETTINGS_STORE_KEY]: { ...settings, profiles, ...accounts }, [DB_STORE_KEY]: db },
  })
  await phone.finish(rt.startUp.ready())
  const said = { conversationId: 'x', characterId: 'lin', role: 'user' as const, createdAt: 1 }
  for (const year of YEARS) {
    const image = await rt.chatMedia.storeChatMedia(picture(year))
    rt.messages.append({ ...said, id: `${year}`, content: '', image })
    await phone.advance(1000)
  }
  const audioDataUrl = await rt.chatMedia.storeChatMedia(VOICE)
  rt.messages.append({ ...said, id: 'voice', content: '', voiceNote: { audioDataUrl, duration: 1, tone: '' } })
  const image = rt.records.db().messages.find(({ id }) => id === '2018')!.image!
  rt.roles.patchCharacter('lin', { lookGallery: [{ id: 'g', image, note: '', addedAt: 1 }] })
  await phone.finish(Promise.all([rt.records.persistDb(), rt.records.persistSettings()]))
  return { rt, phone }
}

/** The texts of all files of a backup. */
const exported = async (rt: Runtime, phone: SimulatedPhone, maxBytes?: number) => {
  const result = await rt.backup.exportSnapshot({ maxBytes })
  const { path, filename, followedBy } = result
  const read = async (name: string) =>
    phone.downloads.get(name) ??
    (await phone.pageFetch(phone.fileUrl(path.replace(encodeURI(filename), encodeURI(name))))).text()
  return { ...result, texts: await Promise.all([filename, ...followedBy].map(read)) }
}

const read = (text: string) => readBackupFile(new Blob([text]))

/** Both records, with the pictures themselves in the places of their paths. */
const contentsOf = async ({ records, chatMedia }: Runtime) => {
  const parts = JSON.stringify({ db: records.db(), settings: records.settings() }).split(/"(vemo-chat-images\/[\w.]+)"/)
  const texts = parts.map(async (part, at) => (at % 2 ? JSON.stringify(await chatMedia.loadChatMedia(part)) : part))
  return JSON.parse((await Promise.all(texts)).join(''))
}

/** Room for the records and two or three pictures. */
const TIGHT = 60_000

test.each(PLATFORMS)(
  'several files from %s bring everything to a new phone of each kind, in any order',
  async (from) => {
    const source = await livedIn(from)
    const before = await contentsOf(source.rt)
    expect(Object.entries(before.db).filter(([, list]) => Array.isArray(list) && !list.length)).toEqual([])
    const { texts, missingMedia, followedBy } = await exported(source.rt, source.phone, TIGHT)
    expect({ missingMedia, followedBy }).toEqual({
      missingMedia: 0,
      followedBy: [expect.stringMatching(/^vemo-备份-\d{8}-\d{4}-2\.json$/), expect.stringMatching(/-3\.json$/)],
    })
    for (const text of texts) expect(Buffer.byteLength(text)).toBeLessThan(TIGHT)
    const [first = '', second = '', third = ''] = texts
    // What an older version of the app says to such a file.
    expect(() => source.rt.backup.validateSnapshot(second)).toThrow('这不是 vemo 的备份文件')
    expect([first.includes(picture(2026)), first.includes(picture(2018))]).toEqual([true, false])

    for (const to of PLATFORMS) {
      const { rt, phone } = createTestRuntime({ platform: to, seed: 2 })
      await phone.finish(rt.startUp.ready())
      await expect(rt.backup.importFurther(await read(third))).rejects.toThrow(
        /请先导入「vemo-备份-\d{8}-\d{4}\.json」/,
      )
      await rt.backup.importSnapshot(await read(first))

      const again = phone.restart()
      const { backup } = await started(again)
      expect(await again.finish(backup.importFurther(await read(third)))).toMatchObject({
        awaitedFiles: [followedBy[0]],
      })
      expect(await again.finish(backup.importFurther(await read(second)))).toMatchObject({ awaitedFiles: [] })
      const after = await contentsOf(await started(again.restart()))
      expect(after.db).toEqual(before.db)
      const { offlinePush, serverPush, pushToken: _, ...settings } = before.settings
      const { voipToken: __, ...pairing } = offlinePush
      expect(after.settings.pushToken).toBeUndefined()
      expect(after.settings).toMatchObject({
        ...settings,
        continuousRuntime: { enabled: false, url: '', token: '', runtimeId: 'default' },
        serverPush: { ...serverPush, enabled: false },
        offlinePush: { ...pairing, enabled: false },
      })
    }
  },
)

test('a file is read in slices, whatever stands where they meet', async () => {
  const long = 'A'.repeat(1_234_567)
  const image = `data:image/png;base64,${long}`
  const words = ['雨'.repeat(2_000_000), `他说 "${image}`, `"${image}"`, '']
  const text = JSON.stringify(words.map((content) => ({ content, image, images: [image, 'data:'] })))
  expect(JSON.stringify(await read(text)) === text).toBe(true)
  await expect(read(text.slice(0, -1))).rejects.toThrow('不是合法的 JSON')
})

/** A phone that holds the records of the first file. */
const withFirst = (text = '') => {
  const { db, settings } = JSON.parse(text)
  return { seed: 2, stored: { [DB_STORE_KEY]: db, [SETTINGS_STORE_KEY]: settings } }
}

test('a further file that was broken off is imported again, and what stands for a picture is always a whole one', async () => {
  const source = await livedIn('ios')
  const [first, second = ''] = (await exported(source.rt, source.phone, TIGHT)).texts
  const years = YEARS.filter((year) => second.includes(picture(year)))
  const shownBy = ({ records, chatMedia }: Runtime) => {
    const images = years.map((year) => records.db().messages.find(({ id }) => id === `${year}`)?.image ?? '')
    return Promise.all(images.map(chatMedia.loadChatMedia))
  }
  let running: Runtime
  await atEveryPowerCut({
    ...withFirst(first),
    platform: 'android',
    before: async (phone) => {
      running = await started(phone)
    },
    story: async () => running.backup.importFurther(await read(second)),
    after: async (phone) => {
      const rt = await started(phone)
      for (const [at, found] of (await shownBy(rt)).entries()) expect(['', picture(years[at]!)]).toContain(found)
      await rt.backup.importFurther(await read(second))
      expect(await shownBy(rt)).toEqual(years.map(picture))
    },
  })
  expect(years).toHaveLength(4)
  expect(await source.rt.backup.importFurther(await read(second))).toMatchObject({ added: 0 })
})

test('a browser without room for the pictures goes on saving words', async () => {
  const source = await livedIn('ios')
  const [first, second = ''] = (await exported(source.rt, source.phone, TIGHT)).texts
  const { rt, phone } = createTestRuntime(withFirst(first))
  await phone.finish(rt.startUp.ready())
  const before = JSON.stringify(rt.records.db())
  phone.native.fail({ method: 'set', how: 'reject', error: { message: 'QuotaExceededError' } })
  await expect(phone.finish(rt.backup.importFurther(await read(second)))).rejects.toThrow('腾出空间')
  expect(JSON.stringify(rt.records.db())).toBe(before)
})

test('a further file whose last step was lost is not awaited for ever', async () => {
  const source = await livedIn('ios')
  const { texts, followedBy } = await exported(source.rt, source.phone, TIGHT)
  const { rt, phone } = createTestRuntime(withFirst(texts[0]))
  await phone.finish(rt.startUp.ready())
  await rt.backup.saveBackupConfig({ awaitedFiles: followedBy })
  const second = await read(texts[1]!)
  await phone.finish(rt.backup.importFurther(second))
  await rt.backup.saveBackupConfig({ awaitedFiles: followedBy })
  expect(await phone.finish(rt.backup.importFurther(second))).toEqual({ added: 0, awaitedFiles: followedBy.slice(1) })
})

test('a phone that is full gives what it could write, and says how much it could not', async () => {
  const { rt, phone } = await livedIn('android')
  const { bytes } = await exported(rt, phone, TIGHT)
  expect(bytes).toBeGreaterThan(TIGHT)
  const writeLargeFile = rt.largeStore.writeLargeFile
  rt.largeStore.writeLargeFile = async (file) => {
    if (file.path.endsWith('-3.json')) throw new Error('ENOSPC')
    return writeLargeFile(file)
  }
  expect(await exported(rt, phone, TIGHT)).toMatchObject({ shared: true, missingMedia: 3, texts: { length: 2 } })
})
