import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '../../../dev/phone/test-runtime'
import { phoneFacts } from '../../platform/phone'
import { normalizeData } from '../data-rules'
import type { Records } from '../records'
import { normalizeSettings } from '../settings-rules'
import type { Settings } from '../types'

const openApp = (stored: { settings?: object; data?: object } = {}) => {
  let settings: Settings
  const saves: string[] = []
  const records: Partial<Records> = {
    settings: () => settings,
    getSettings: () => structuredClone(settings),
    db: () => data,
    replaceSettings: (next) => {
      settings = next
    },
    persistSettings: async () => void saves.push('settings'),
    persistDb: async () => void saves.push('data'),
  }
  const { rt, phone } = createTestRuntime({ services: { records: records as Records } })
  const facts = phoneFacts(phone)
  settings = normalizeSettings(stored.settings ?? {}, facts)
  const data = normalizeData(stored.data ?? {}, settings, facts, rt.newId)
  const announced: string[] = []
  phone.events.on('morvik-profile-changed', (detail) => announced.push((detail as Settings).activeProfileId))
  const told: string[] = []
  rt.controllers.registerAppLockController({
    setForegroundCharacter: async (roleId: string) => void told.push(roleId),
  } as never)
  told.length = 0
  return { rt, phone, data, saves, announced, told }
}

const threeRoles = {
  activeProfileId: 'b',
  userProfile: { name: '小满' },
  profiles: [
    { id: 'a', character: { name: ' 阿澈 ', characterAffection: { b: { score: 3 }, c: { score: 4 } } } },
    { id: 'b', character: { name: '林' }, provider: { apiKey: 'k' } },
    { id: 'c', character: { name: '', dormant: true }, provider: { apiKey: 'k' } },
  ],
}

test('a new role becomes the active one, knows the user, and is announced once it is saved', async () => {
  const { rt, phone, saves, announced, told } = openApp({ settings: threeRoles })
  const grew = vi.fn()
  rt.joins.rosterGrew.push(grew)
  const { activeProfileId, character } = await rt.roles.createProfile({
    character: { name: '新' },
    provider: { apiKey: ' k ' },
  })
  expect(rt.roles.activeRole()).toMatchObject({
    id: activeProfileId,
    provider: { apiKey: 'k' },
    character: { name: '新', userName: '小满', socialHistorySinceAt: phone.clock.now() },
  })
  expect(character).toEqual(rt.roles.activeRole()?.character)
  expect([saves, announced, told]).toEqual([['data', 'settings'], [activeProfileId], [activeProfileId]])
  await phone.advance(1199)
  expect(grew).not.toHaveBeenCalled()
  await phone.advance(1)
  expect(grew).toHaveBeenCalledOnce()
})

test('switching saves and announces, unless the role is active already', async () => {
  const { rt, saves, announced } = openApp({ settings: threeRoles })
  await rt.roles.switchProfile('b')
  expect(saves).toEqual([])
  const settings = await rt.roles.switchProfile('a')
  expect(settings.character.name).toBe(' 阿澈 ')
  expect([saves, announced]).toEqual([['settings'], ['a']])
  await expect(rt.roles.switchProfile('x')).rejects.toThrow('角色不存在')
})

test('a deleted role goes with all that is its own, and nothing else goes', async () => {
  const { rt, data, announced, told } = openApp({
    settings: threeRoles,
    data: {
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
    },
  })
  await rt.roles.deleteProfile('b')

  expect(rt.roles.activeRoleId()).toBe('a')
  expect([announced, told]).toEqual([['a'], ['a']])
  expect(data.conversations.map(({ id }) => id)).toEqual(['ca'])
  expect(data.messages.map(({ id }) => id)).toEqual(['2', '3', '5'])
  expect(data.memoryEntries).toEqual([])
  expect(data.memoriesByCharacter).toEqual({ a: '' })
  expect(data.calendarEvents).toEqual([{ id: 'e', characterId: '' }])
  expect(data.aiFriendships.map(({ id }) => id)).toEqual(['ac'])
  expect(data.groupChats).toEqual([{ id: 'g', memberIds: ['a', 'c'], memberJoinedAt: { a: 1 } }])
  expect(Object.keys(rt.roles.requireRole('a').character.characterAffection)).toEqual(['c'])

  await rt.roles.deleteProfile('c')
  expect(told).toEqual(['a'])
  await expect(rt.roles.deleteProfile('a')).rejects.toThrow('至少要保留一个角色')
})

test('start-up clears what deleted roles left, but not after the roster itself was lost', async () => {
  const data = {
    aiFriendships: [{ id: 'ab', memberIds: ['a', 'gone'] }],
    messages: [{ id: '1', conversationId: 'ab', characterId: 'ai-friend-chat' }],
  }
  for (const rosterWasStored of [false, true]) {
    const { rt, data: live, saves } = openApp({ settings: threeRoles, data })
    const cleanUp = rt.joins.delayedJobs.find(({ tag }) => tag === '[orphan-character-refs]')
    await cleanUp?.run({ rosterWasStored })
    expect(live.messages).toHaveLength(rosterWasStored ? 0 : 1)
    expect(saves).toEqual(rosterWasStored ? ['data'] : [])
  }
})

test('a change of a role reaches its mirror only while the role is active', () => {
  const { rt, phone } = openApp({ settings: threeRoles })
  rt.roles.patchCharacter('b', { walletBalance: 5 })
  rt.roles.patchCharacter('a', { walletBalance: 7 })
  expect(rt.records.settings().character.walletBalance).toBe(5)
  expect(rt.roles.requireRole('a')).toMatchObject({ character: { walletBalance: 7 }, updatedAt: phone.clock.now() })
})

test('only roles that are awake and have a key act by themselves', () => {
  const { rt } = openApp({ settings: threeRoles })
  expect(rt.roles.usableProfiles().map(({ id }) => id)).toEqual(['b'])
  expect(rt.roles.isRoleDormant('c')).toBe(true)
  expect(['a', 'c', 'x'].map(rt.roles.profileName)).toEqual(['阿澈', '未命名', '未命名'])
})
