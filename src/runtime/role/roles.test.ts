import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { createRuntime } from '#src/app/create-runtime'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '../records/records'
import type { AgentDb } from '../types'
import { canRoleAct } from './role-rules'

const openApp = async (settings: object | string, data: object = {}) => {
  const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: settings, [DB_STORE_KEY]: data } })
  await rt.startUp.ready()
  const announced: string[] = []
  phone.events.on('morvik-profile-changed', (detail) => announced.push(detail.activeProfileId))
  const told: string[] = []
  rt.controllers.registerAppLockController({
    setForegroundCharacter: async (roleId: string) => told.push(roleId),
  } as never)
  told.length = 0
  /** Lets both records be saved, one after the other. */
  const saved = async <T>(work: Promise<T>): Promise<T> => {
    await phone.advance(100)
    return work
  }
  const stored = async (key: string) => JSON.parse((await phone.preferences.get(key)) ?? '')
  return { rt, phone, announced, told, saved, stored }
}

const threeRoles = {
  settingsMigrationVersion: 3,
  activeProfileId: 'b',
  userProfile: { name: '小满' },
  profiles: [
    { id: 'a', character: { name: ' 阿澈 ', characterAffection: { b: { score: 3 }, c: { score: 4 } } } },
    { id: 'b', character: { name: '林' }, provider: { apiKey: 'k' } },
    { id: 'c', character: { name: '', dormant: true }, provider: { apiKey: 'k' } },
  ],
}

test('a new role becomes the active one, knows the user, and is announced once it is saved', async () => {
  const { rt, phone, announced, told, saved, stored } = await openApp(threeRoles)
  const grew = vi.fn()
  rt.joins.rosterGrew.push(grew)
  const createdAt = phone.clock.now()
  const work = rt.roles.createProfile({ character: { name: '新' }, provider: { apiKey: ' k ' } })
  expect(announced).toEqual([])
  const { activeProfileId, character } = await saved(work)
  expect(rt.roles.activeRole()).toMatchObject({
    id: activeProfileId,
    provider: { apiKey: 'k' },
    character: { name: '新', userName: '小满', socialHistorySinceAt: createdAt },
    createdAt,
  })
  expect(character).toEqual(rt.roles.activeRole()?.character)
  expect([announced, told]).toEqual([[activeProfileId], [activeProfileId]])
  expect((await stored(SETTINGS_STORE_KEY)).profiles).toHaveLength(4)
  expect(grew).not.toHaveBeenCalled()
  await phone.advance(1200)
  expect(grew).toHaveBeenCalledOnce()
})

test('a new role is kept although the data could not be written', async () => {
  const { rt, phone, stored } = await openApp(threeRoles)
  phone.native.fail({ method: 'set', how: 'reject', error: { message: '空间不足' } })
  await expect(phone.finish(rt.roles.createProfile({ character: { name: '新' } }))).rejects.toThrow('空间不足')
  expect((await stored(SETTINGS_STORE_KEY)).character.name).toBe('新')
})

test('a role that is deleted while the data cannot be written stays deleted; without an id nothing is', async () => {
  const { rt, phone, announced, stored } = await openApp(threeRoles, { moods: [{ emoji: '🙂' }] })
  await expect(rt.roles.deleteProfile(undefined as never)).rejects.toThrow('角色不存在')
  expect(rt.records.db().moods).toHaveLength(1)

  phone.native.fail({ method: 'set', how: 'reject', error: { message: '空间不足' } })
  await expect(phone.finish(rt.roles.deleteProfile('b'))).rejects.toThrow('空间不足')
  expect(announced).toEqual(['a'])
  expect((await stored(SETTINGS_STORE_KEY)).profiles).toHaveLength(2)
})

test('a switch of role that could not be written holds, so the screens hear of it', async () => {
  const { rt, phone, announced } = await openApp(threeRoles)
  phone.native.fail({ method: 'set', how: 'reject', error: { message: '空间不足' } })
  await expect(phone.finish(rt.roles.switchProfile('c'))).rejects.toThrow('空间不足')
  expect([rt.roles.activeRoleId(), announced]).toEqual(['c', ['c']])
})

test('whoever changes the settings it was answered changes nothing for others', async () => {
  const { rt, phone } = await openApp(threeRoles)
  const { roles } = rt
  for (const ask of [
    rt.startUp.ready,
    () => rt.saveSettings({}),
    () => roles.switchProfile('b'),
    () => roles.switchProfile('a'),
    () => roles.createProfile(),
    () => roles.deleteProfile('c'),
  ]) {
    const answer = await phone.finish(ask())
    answer.userProfile.name = '别人'
    expect([rt.records.getSettings(), rt.records.settings()].map(({ userProfile }) => userProfile.name)).toEqual([
      '小满',
      '小满',
    ])
  }
})

test('switching saves and announces, unless the role is active already', async () => {
  const { rt, announced, saved, stored } = await openApp(threeRoles)
  await rt.roles.switchProfile('b')
  expect(announced).toEqual([])
  const settings = await saved(rt.roles.switchProfile('a'))
  expect(settings.character.name).toBe(' 阿澈 ')
  expect(announced).toEqual(['a'])
  expect((await stored(SETTINGS_STORE_KEY)).activeProfileId).toBe('a')
  await expect(rt.roles.switchProfile('x')).rejects.toThrow('角色不存在')
})

test('a deleted role goes with all that is its own, and nothing else goes', async () => {
  const { rt, announced, told, saved, stored } = await openApp(threeRoles, {
    conversations: [
      { id: 'cb', characterId: 'b' },
      { id: 'ca', characterId: 'a' },
    ],
    messages: [
      { id: '1', conversationId: 'cb', characterId: 'b' },
      { id: '2', conversationId: 'ca', characterId: 'a' },
      { id: '3', conversationId: 'g', characterId: 'group', senderId: 'b' },
      { id: '4', conversationId: 'ab', characterId: 'ai-friend-chat' },
      { id: '5', conversationId: 'ac', characterId: 'ai-friend-chat' },
    ],
    memoriesByCharacter: { b: '', a: '' },
    memoryEntries: [{ id: 'm', characterId: 'b' }],
    calendarEvents: [{ id: 'e', characterId: 'b' }],
    aiFriendships: [
      { id: 'ab', memberIds: ['a', 'b'] },
      { id: 'ac', memberIds: ['a', 'c'] },
    ],
    groupChats: [{ id: 'g', memberIds: ['a', 'b', 'c'], memberJoinedAt: { a: 1, b: 2 } }],
  })
  await saved(rt.roles.deleteProfile('b'))

  const data: AgentDb = await stored(DB_STORE_KEY)
  expect((await stored(SETTINGS_STORE_KEY)).activeProfileId).toBe('a')
  expect([announced, told]).toEqual([['a'], ['a']])
  expect(data.conversations.map(({ id }) => id)).toEqual(['ca'])
  expect(data.messages.map(({ id }) => id)).toEqual(['2', '3', '5'])
  expect(data.memoryEntries).toEqual([])
  expect(data.memoriesByCharacter).toEqual({ a: '' })
  expect(data.calendarEvents).toMatchObject([{ id: 'e', characterId: '' }])
  expect(data.aiFriendships.map(({ id }) => id)).toEqual(['ac'])
  expect(data.groupChats).toEqual([
    expect.objectContaining({ id: 'g', memberIds: ['a', 'c'], memberJoinedAt: { a: 1 } }),
  ])
  expect(Object.keys(rt.roles.requireRole('a').character.characterAffection)).toEqual(['c'])

  await saved(rt.roles.deleteProfile('c'))
  expect(told).toEqual(['a'])
  await expect(rt.roles.deleteProfile('a')).rejects.toThrow('至少要保留一个角色')
})

test.each([
  { settings: threeRoles, kept: 0 },
  { settings: '{"profiles":[{"id":"gone', kept: 1 },
  { settings: { ...threeRoles, profiles: [] }, kept: 1 },
])('chats of missing roles go at the start only if the roster is known: $kept kept', async ({ settings, kept }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { phone, stored } = await openApp(settings, {
    aiFriendships: [{ id: 'ab', memberIds: ['a', 'gone'] }],
    messages: [{ id: '1', conversationId: 'ab', characterId: 'ai-friend-chat' }],
  })
  await phone.advance(300)
  expect((await stored(DB_STORE_KEY)).messages).toHaveLength(kept)
})

test('roles that went with a damaged roster keep their friends and groups, also once another roster is stored', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { rt, phone, saved } = await openApp('{"profiles":[{"id":"a', {
    conversations: [{ id: 'ca', characterId: 'a' }],
    memoriesByCharacter: { b: '' },
    aiFriendships: [{ id: 'ab', memberIds: ['a', 'b'] }],
    groupChats: [{ id: 'g', memberIds: ['a', 'b', 'deleted'] }],
    messages: [{ id: '1', conversationId: 'ab', characterId: 'ai-friend-chat' }],
  })
  await saved(rt.saveSettings({ onboardingSeen: true }))

  const later = phone.restart()
  const next = createRuntime(later)
  await next.startUp.ready()
  await later.advance(300)
  expect(next.records.db()).toMatchObject({ messages: [{ id: '1' }], groupChats: [{ memberIds: ['a', 'b'] }] })
})

test('a change of a role reaches its mirror only while the role is active', async () => {
  const { rt, phone } = await openApp(threeRoles)
  rt.roles.patchCharacter('b', { walletBalance: 5 })
  rt.roles.patchCharacter('a', { walletBalance: 7 })
  expect(rt.records.settings().character.walletBalance).toBe(5)
  expect(rt.roles.requireRole('a')).toMatchObject({ character: { walletBalance: 7 }, updatedAt: phone.clock.now() })
})

test('only roles that are awake and have a key act by themselves', async () => {
  const { rt } = await openApp(threeRoles)
  expect(
    rt.records
      .settings()
      .profiles.filter(canRoleAct)
      .map(({ id }) => id),
  ).toEqual(['b'])
  expect(rt.roles.isRoleDormant('c')).toBe(true)
  expect(['a', 'c', 'x'].map(rt.roles.profileName)).toEqual(['阿澈', '未命名', '未命名'])
})
