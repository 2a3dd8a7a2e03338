import { expect, test, vi } from 'vitest'
import { defaultToolPermissions } from '#src/agent/tools/tool-table-rules'
import { newCharacter } from '../role/role-rules'
import { defaultSettings, normalizeSettings } from './settings-rules'

const facts = { platform: 'web', now: 1_700_000_000_000, timeZone: 'Asia/Shanghai' } as const
const normalize = (stored: unknown) => normalizeSettings(stored, facts)

test('nothing stored gives one role, active and mirrored', () => {
  for (const nothing of [undefined, null, {}, [], 'text']) {
    const settings = normalize(nothing)
    expect(settings.profiles.map(({ id }) => id)).toEqual(['profile_default'])
    expect(settings.activeProfileId).toBe('profile_default')
    expect(settings.character).toEqual(newCharacter(facts.now))
    expect(settings.provider).toEqual(defaultSettings(facts).provider)
    expect(settings.worldSystem.timezone).toBe('Asia/Shanghai')
  }
  const settings = normalize({})
  settings.character.phoneDiary.push({ id: 'd', content: '', createdAt: 0 })
  expect(settings.profiles[0]?.character.phoneDiary).toEqual([])
})

test('normalising again changes nothing', () => {
  const once = normalize({ profiles: [{ id: 'a', character: { name: '阿澈' } }, { id: 'b' }], homeState: { kept: 1 } })
  expect(normalize(once)).toEqual(once)
  expect(once).toMatchObject({ homeState: { kept: 1 } })
})

test('settings from before the roster become its first role', () => {
  const { profiles } = normalize({
    profiles: [],
    activeProfileId: 'abc',
    character: { name: '阿澈', userName: '小满' },
    provider: { type: 'anthropic', apiKey: 'key' },
    userProfile: { name: '', extra: 1 },
  })
  expect(profiles).toHaveLength(1)
  expect(profiles[0]).toMatchObject({
    id: 'abc',
    character: { name: '阿澈', userName: '小满' },
    provider: { type: 'anthropic', apiKey: 'key' },
  })
})

test('of several roles with one id the first keeps it, and nobody loses an id of its own', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const ids = (...stored: string[]) =>
    normalize({ profiles: stored.map((id) => ({ id })) }).profiles.map(({ id }) => id)
  expect(ids('a', 'a', 'a')).toEqual(['a', 'a__2', 'a__3'])
  expect(warn.mock.calls).toEqual([
    ['[profile-integrity] 修复重复角色 ID', 'a', 'a__2'],
    ['[profile-integrity] 修复重复角色 ID', 'a', 'a__3'],
  ])
  expect(ids('a', 'a', 'a__2')).toEqual(['a', 'a__3', 'a__2'])
  expect(ids('', '')).toEqual(['profile_1', 'profile_2'])
  warn.mockRestore()
})

test('the user has one name and picture in every role', () => {
  const settings = normalize({
    activeProfileId: 'gone',
    profiles: [{ id: 'a', character: { userName: '旧名', userAvatar: 'old' } }, { id: 'b' }],
    userProfile: { name: '小满', avatar: 'new', secret: 'dropped' },
  })
  expect(settings.activeProfileId).toBe('a')
  expect(settings.userProfile).toEqual({ name: '小满', avatar: 'new', personality: '', background: '' })
  for (const { character } of settings.profiles)
    expect(character).toMatchObject({ userName: '小满', userAvatar: 'new' })
})

test('sub-records are completed field by field', () => {
  const settings = normalize({
    settingsMigrationVersion: 3,
    checkIn: { enabled: true },
    webSearchQuota: { count: 3 },
    tools: { memory_save: 'deny' },
    periodTracker: { logs: 'none', cycleLengthDays: 30 },
    relationships: {},
  })
  expect(settings.checkIn).toMatchObject({ enabled: true, idleMinutes: 120 })
  expect(settings.webSearchQuota).toEqual({ date: '', count: 3 })
  expect(settings.tools).toEqual({ ...defaultToolPermissions('web'), memory_save: 'deny' })
  expect(settings.periodTracker).toMatchObject({ logs: [], cycleLengthDays: 30, periodLengthDays: 5 })
  expect(settings.relationships).toEqual([])
})

test.each([
  [undefined, { get_local_time: 'allow', shop_view_cart: 'allow', add_browser_history: 'deny' }, true],
  [1, { get_local_time: 'allow', shop_view_cart: 'allow', add_browser_history: 'ask' }, false],
  [2, { get_local_time: 'deny', shop_view_cart: 'allow', add_browser_history: 'ask' }, false],
  [3, { get_local_time: 'deny', shop_view_cart: 'deny', add_browser_history: 'ask' }, false],
])('settings of version %s are migrated once', (settingsMigrationVersion, tools, tokenSaverMode) => {
  const stored = {
    settingsMigrationVersion,
    tokenSaverMode: false,
    tools: { get_local_time: 'deny', shop_view_cart: 'deny', add_browser_history: 'ask' },
  }
  expect(normalize(stored)).toMatchObject({ tools, tokenSaverMode, settingsMigrationVersion: 3 })
})

test('a role described as a minor has a body without desire', () => {
  const character = (prompt: string) => ({
    prompt,
    embodiedState: { drives: { libido: 0.8 }, arousal: { value: 0.9 } },
  })
  const bodies = normalize({
    profiles: [{ character: character('十六岁') }, { character: character('二十六岁') }],
  }).profiles.map(({ character: { embodiedState } }) => [embodiedState.drives.libido, embodiedState.arousal.value])
  expect(bodies).toEqual([
    [0, 0],
    [0.8, 0.9],
  ])
})
