import { beforeEach, describe, expect, test, vi } from 'vitest'
import { type SimulatedPhone, type SimulatedPhoneOptions, simulatePhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { DATA_FOLDER, UTF8 } from '#src/platform/folders'
import type { Note } from '../types'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from './records'

const settings = { profiles: [{ id: 'lin', character: { name: '林' } }], settingsMigrationVersion: 3 }
const db = { notes: [{ id: 'umbrella', kind: 'note' }] }

const open = (options: SimulatedPhoneOptions = {}) => {
  const phone = simulatePhone({ stored: { [SETTINGS_STORE_KEY]: settings, [DB_STORE_KEY]: db }, ...options })
  return { phone, rt: createRuntime(phone) }
}
const writtenKeys = (phone: SimulatedPhone) =>
  phone.native.calls.filter(({ method }) => method === 'set').map(({ options }) => options.key)
const storedNotes = async (phone: SimulatedPhone) =>
  JSON.parse((await phone.preferences.get(DB_STORE_KEY)) ?? '{}').notes.map(({ id }: Note) => id)
const note = (id: string) => ({ id }) as Note

const errors = vi.fn()
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(errors.mockReset())
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

describe('the start', () => {
  test('holds back saves until both records are read', async () => {
    const { phone, rt } = open()
    const ready = rt.startUp.ready()
    const saved = rt.records.persistDb()
    phone.hide()
    await Promise.all([ready, saved])
    expect(await storedNotes(phone)).toEqual(['umbrella'])
  })

  test.each([
    {
      fault: { nth: 1, how: 'reject', error: { message: '磁盘错误' } },
      says: `读取本地存储失败（${SETTINGS_STORE_KEY}）：磁盘错误`,
    },
    { fault: { nth: 2, how: 'hang' }, says: `读取本地存储超时（${DB_STORE_KEY}）` },
  ] as const)('that fails writes nothing, then or later: $says', async ({ fault, says }) => {
    const { phone, rt } = open({ platform: 'ios' })
    phone.native.fail({ method: 'get', ...fault })
    const attempts = [rt.startUp.ready(), rt.records.persistDb()]
    const failures = attempts.map((attempt) => expect(attempt).rejects.toThrow(says))
    await phone.advance(8000)
    await Promise.all(failures)

    const late = expect(rt.records.persistSettings()).rejects.toThrow(says)
    phone.hide()
    await late
    expect(writtenKeys(phone)).toEqual([])
  })

  test.each([
    { platform: 'web', text: '{"notes":[{"id":"umbr' },
    { platform: 'ios', text: 'null' },
    { platform: 'android', text: '{"notes":[{"id":"umbr' },
  ] as const)('keeps a text that makes no sense before anything takes its place ($platform)', async (given) => {
    const { phone, rt } = open({
      platform: given.platform,
      stored: { [SETTINGS_STORE_KEY]: settings, [DB_STORE_KEY]: given.text },
    })
    await rt.startUp.ready()
    expect(rt.records.settings().character.name).toBe('林')
    expect(rt.records.db().notes).toEqual([])
    expect(errors).toHaveBeenCalledOnce()

    const write = given.platform === 'android' ? 'writeFile' : 'set'
    phone.native.fail({ method: write, how: 'reject', error: { message: '空间不足' } })
    const refused = expect(rt.records.persistDb()).rejects.toThrow('空间不足')
    await phone.advance(50)
    await refused
    expect(await phone.preferences.get(DB_STORE_KEY)).toBe(given.text)

    const saved = rt.records.persistDb()
    await phone.advance(50)
    await saved
    const aside = `${DB_STORE_KEY}-unreadable-${phone.clock.now()}`
    const file = { path: rt.largeStore.pathOf(aside), directory: DATA_FOLDER, encoding: UTF8 }
    const kept =
      given.platform === 'android'
        ? (await phone.plugins.Filesystem.readFile(file)).data
        : await phone.preferences.get(aside)
    expect(kept).toBe(given.text)
  })

  test.each([
    { what: 'nothing', stored: {}, writes: [] },
    { what: 'empty texts', stored: { [SETTINGS_STORE_KEY]: '', [DB_STORE_KEY]: '' }, writes: [] },
    { what: 'settings of today', stored: { [SETTINGS_STORE_KEY]: settings }, writes: [] },
    {
      what: 'older settings',
      stored: { [SETTINGS_STORE_KEY]: { onboardingSeen: true } },
      writes: [SETTINGS_STORE_KEY],
    },
    {
      what: 'a diary page without owner',
      stored: { [DB_STORE_KEY]: { notes: [{ id: '1', kind: 'diary' }] } },
      writes: [DB_STORE_KEY],
    },
  ])('with $what stored writes $writes', async ({ stored, writes }) => {
    const { phone, rt } = open({ platform: 'ios', stored })
    const changed = vi.fn()
    phone.events.on('morvik-settings-changed', changed)
    await rt.startUp.ready()
    expect(writtenKeys(phone)).toEqual(writes)
    expect(changed).not.toHaveBeenCalled()
    expect(errors).not.toHaveBeenCalled()
  })
})

describe('saving', () => {
  const start = async () => {
    const { phone, rt } = open()
    await rt.startUp.ready()
    const add = (id: string) => {
      rt.records.db().notes.push(note(id))
      return rt.records.persistDb()
    }
    return { phone, rt, add }
  }

  test('changes that come close together share one write', async () => {
    const { phone, add } = await start()
    const saved = Promise.all([add('a'), add('b')])
    await phone.advance(40)
    const late = add('c')
    await phone.advance(10)
    await Promise.all([saved, late])
    expect(writtenKeys(phone)).toEqual([DB_STORE_KEY])
    expect(await storedNotes(phone)).toEqual(['umbrella', 'a', 'b', 'c'])
  })

  test('a refused write fails its callers only, and is made up for when the app goes to the back', async () => {
    const { phone, add } = await start()
    phone.native.fail({ method: 'set', how: 'reject', error: { message: '空间不足' } })
    const refused = expect(add('a')).rejects.toThrow('空间不足')
    await phone.advance(50)
    await refused
    phone.hide()
    await phone.settle()
    expect(await storedNotes(phone)).toEqual(['umbrella', 'a'])
  })

  test('waits while an import replaces the stored texts', async () => {
    const { phone, rt, add } = await start()
    const resume = rt.records.suspend()
    const saved = add('a')
    phone.hide()
    await phone.advance(50)
    expect(await storedNotes(phone)).toEqual(['umbrella'])
    expect(rt.records.unsaved()).toBe(false)
    resume()
    await saved
    expect(await storedNotes(phone)).toEqual(['umbrella', 'a'])
  })

  test('screens share one copy of the settings until the next save', async () => {
    const { phone, rt } = await start()
    const heard = vi.fn()
    phone.events.on('morvik-settings-changed', heard)
    const before = rt.records.getSettings()
    expect(rt.records.getSettings()).toBe(before)
    rt.records.settings().onboardingSeen = true
    void rt.records.persistSettings()
    expect(heard).toHaveBeenCalledWith(rt.records.getSettings())
    expect([before.onboardingSeen, rt.records.getSettings().onboardingSeen]).toEqual([false, true])
  })
})
