import { beforeEach, describe, expect, test, vi } from 'vitest'
import { type SimulatedPhone, simulatePhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { DATA_FOLDER, UTF8 } from '#src/platform/folders'
import { recordText, splitBase64Chunks, splitUtf16Chunks, textFingerprint, utf8ByteLength } from './text-rules'

const KEY = 'morvik-agent-db-v1'
const FILE = `vemo-store/${KEY}.json`

const storeOf = (phone: SimulatedPhone) => createRuntime(phone).largeStore
const textOf = async (phone: SimulatedPhone, path: string) => {
  const file = await phone.plugins.Filesystem.readFile({ path, directory: DATA_FOLDER, encoding: UTF8 })
  return file.data
}
const write = (phone: SimulatedPhone, path: string, data: string) =>
  phone.plugins.Filesystem.writeFile({ path, data, directory: DATA_FOLDER, encoding: UTF8, recursive: true })

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('pieces part no pair of surrogates and no group of base64', () => {
  expect(splitUtf16Chunks('ab😀cd', 3)).toEqual(['ab', '😀c', 'd'])
  expect(splitBase64Chunks('aaaabbbbcc==', 7)).toEqual(['aaaa', 'bbbb', 'cc=='])
  const letters = 'aé长😀\ud83d-\ude00'
  expect(utf8ByteLength(letters)).toBe(Buffer.byteLength(letters))
  expect(textFingerprint('abc')).toBe('3:1a47e90b:d39031e8')
})

test('the text of a record is what JSON makes of it', () => {
  const messages = Array.from({ length: 1001 }, (_, id) => ({ id, text: '"晚安"\n🌙' }))
  const record = { messages, empty: [], holes: [undefined, null], unset: undefined, nested: { list: [{}] }, '"': 1 }
  expect(recordText(record)).toBe(JSON.stringify(record))
  expect(recordText({})).toBe('{}')
})

test('half an emoji reaches the files as plain letters, also in old web views', () => {
  const record = { title: '晚安🌙\ud83c', back: '\udf19' }
  const text = JSON.stringify(record)
  const stringify = JSON.stringify
  // As they did before ES2019.
  vi.spyOn(JSON, 'stringify').mockImplementation((value) =>
    stringify(value).replace(/\\u(d[89a-f]..)/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16))),
  )
  expect(recordText(record)).toBe(text)
  vi.restoreAllMocks()
})

test('outside the Android app texts are preferences', async () => {
  const phone = simulatePhone({ platform: 'ios' })
  await storeOf(phone).setText('key', '"文"')
  expect(await phone.preferences.get('key')).toBe('"文"')
  expect(await storeOf(phone).getText('key')).toEqual({ text: '"文"', source: 'legacy' })
  expect(await storeOf(phone).getText('other')).toEqual({ text: null, source: 'none' })
})

describe('in the Android app', () => {
  const long = (what: string) => JSON.stringify([what, '长'.repeat(262_100), '😀'.repeat(300_000)])
  const startPhone = async (files: Record<string, string> = {}, stored: Record<string, string> = {}) => {
    const phone = simulatePhone({ platform: 'android', stored })
    for (const [path, text] of Object.entries(files)) await write(phone, path, text)
    return phone
  }

  test('a long text comes back whole, also where the page may not fetch files', async () => {
    const phone = await startPhone()
    await storeOf(phone).setText(KEY, long('first'))
    await storeOf(phone).setText(KEY, long('second'))
    const noFetch = { ...phone, pageFetch: () => Promise.reject(new TypeError('Failed to fetch')) }
    for (const store of [storeOf(phone), createRuntime(noFetch).largeStore]) {
      expect(await store.getText(KEY)).toMatchObject({ text: long('second'), source: 'file' })
    }
    expect(await textOf(phone, `${FILE}.bak`)).toBe(long('first'))
  })

  test('a write that did not arrive whole leaves the old text', async () => {
    const phone = await startPhone({ [FILE]: '"old"' })
    phone.native.answer('Filesystem', 'appendFile', () => undefined)
    await expect(storeOf(phone).setText(KEY, long('new'))).rejects.toThrow('本地存储写入校验失败')
    expect(await storeOf(phone).getText(KEY)).toMatchObject({ text: '"old"', source: 'file' })
  })

  test('where sizes are not to be trusted, writes are read back', async () => {
    const phone = await startPhone({ [FILE]: '"old"' })
    phone.native.answer('Filesystem', 'stat', () => ({ size: 7 }))
    const store = storeOf(phone)
    await store.setText(KEY, '"one"')
    await store.setText(KEY, '"two"')
    expect(await textOf(phone, FILE)).toBe('"two"')
    expect(await textOf(phone, `${FILE}.bak`)).toBe('"one"')
  })

  test('a damaged file is answered by its backup, and neither is lost to the next write', async () => {
    const phone = await startPhone({ [FILE]: '{"newest', [`${FILE}.bak`]: '"good"' })
    const store = storeOf(phone)
    expect(await store.getText(KEY)).toMatchObject({ text: '"good"', source: 'bak' })
    await store.setText(KEY, '"next"')
    expect(await textOf(phone, FILE)).toBe('"next"')
    expect(await textOf(phone, `${FILE}.bak`)).toBe('"good"')
    expect(await textOf(phone, `vemo-store/${KEY}-unreadable-${phone.clock.now()}.json`)).toBe('{"newest')
  })

  test('files that nobody can read stop the start', async () => {
    const phone = await startPhone({ [FILE]: '', [`${FILE}.bak`]: '"good"' })
    phone.native.fail({ method: 'stat', nth: 2, how: 'hang' })
    const read = storeOf(phone).getText(KEY)
    const failure = expect(read).rejects.toMatchObject({ code: 'STORAGE_FILE_UNREADABLE' })
    await phone.advance(30_000)
    await failure
  })

  test('a preference moves into a file and goes once the file was read', async () => {
    const phone = await startPhone({}, { [KEY]: long('kept') })
    expect(await storeOf(phone).getText(KEY)).toMatchObject({ text: long('kept'), source: 'legacy' })
    expect(await phone.preferences.get(KEY)).toBe(long('kept'))

    const next = phone.restart()
    expect(await storeOf(next).getText(KEY)).toMatchObject({ text: long('kept'), source: 'file' })
    await next.settle()
    expect(await next.preferences.get(KEY)).toBeNull()

    await next.plugins.Filesystem.deleteFile({ path: FILE, directory: DATA_FOLDER })
    await expect(storeOf(next.restart()).getText(KEY)).rejects.toMatchObject({ code: 'STORAGE_FILE_MISSING' })
  })

  test.each([
    { copy: '', answer: { text: null, source: 'none' } },
    { copy: '{"cut of', answer: { text: '{"cut of', source: 'legacy-unmigrated' } },
    { copy: '"good"', full: true, answer: { text: '"good"', source: 'legacy-unmigrated' } },
  ])('a preference that cannot move stays where it is: $copy', async ({ copy, full, answer }) => {
    const phone = await startPhone({}, { [KEY]: copy })
    if (full) phone.native.fail({ method: 'writeFile', how: 'reject', error: { message: 'ENOSPC' } })
    expect(await storeOf(phone).getText(KEY)).toMatchObject(answer)
    expect(await phone.preferences.get(KEY)).toBe(copy)
    expect(await storeOf(phone.restart()).getText(KEY)).toMatchObject({ text: answer.text })
  })

  test('any other preference can be moved into a file', async () => {
    const phone = await startPhone({}, { 'vemo-backup-rollback-1': '"snapshot"' })
    expect(await storeOf(phone).moveLegacyKeyToFile('vemo-backup-rollback-1')).toBe(true)
    expect(await storeOf(phone).moveLegacyKeyToFile('vemo-backup-rollback-1')).toBe(false)
    expect(await textOf(phone, 'vemo-store/vemo-backup-rollback-1.json')).toBe('"snapshot"')
  })
})
