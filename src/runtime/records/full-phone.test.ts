import { beforeEach, expect, test, vi } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from './records'

const full = () => Promise.reject(new Error('No space left on device'))
const settingsOf = (name: string, settingsMigrationVersion = 3) => ({
  profiles: [{ id: name, character: { name } }],
  settingsMigrationVersion,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

test.each(['web', 'android', 'ios'] as const)('an updated app starts with all that it had (%s)', async (platform) => {
  const stored = {
    [SETTINGS_STORE_KEY]: settingsOf('林', 2),
    [DB_STORE_KEY]: { notes: [{ id: 'umbrella', kind: 'diary', date: '2026-03-01' }] },
  }
  const phone = simulatePhone({ platform, stored })
  phone.native.answer('Preferences', 'set', full)
  phone.native.answer('Filesystem', 'writeFile', full)
  const rt = createRuntime(phone)
  await phone.finish(rt.startUp.ready())
  expect(rt.records.settings().character.name).toBe('林')
  expect(rt.records.db().notes).toMatchObject([{ id: 'umbrella' }])
})

test('the app starts after an import that took the last room', async () => {
  const phone = simulatePhone({ platform: 'ios', stored: { [SETTINGS_STORE_KEY]: settingsOf('林') } })
  const db = { messages: [], conversations: [] }
  const file = { format: 'vemo-backup', version: 1, db, settings: settingsOf('苏') }
  await phone.finish(createRuntime(phone).backup.importSnapshot(file))

  const next = phone.restart()
  next.native.answer('Preferences', 'set', ({ key }: { key: string }) => key === SETTINGS_STORE_KEY && full())
  const rt = createRuntime(next)
  await next.finish(rt.startUp.ready())
  expect(rt.records.settings().character.name).toBe('苏')
})
