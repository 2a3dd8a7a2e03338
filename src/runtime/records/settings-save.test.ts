import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { Character, SettingsPatch } from '../types'
import { SETTINGS_STORE_KEY } from './records'

const worn = (image: string) => ({ code: 'G1', source: 'gallery' as const, image, originalAvatar: '', setAt: 1 })

const role = (id: string, character: Partial<Character>) => ({ id, character, updatedAt: 1 })

const start = async () => {
  const profiles = [role('lin', { name: '林', avatar: 'old', selfAvatar: worn('own') }), role('qiao', { name: '乔' })]
  const checkIn = { enabled: true, idleMinutes: 30 }
  const stored = { profiles, checkIn, activeProfileId: 'lin', settingsMigrationVersion: 3 }
  const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: stored } })
  await rt.startUp.ready()
  const save = async (patch: SettingsPatch) => {
    const saved = rt.saveSettings(patch)
    await phone.advance(50)
    return saved
  }
  return { rt, phone, save }
}

test('what is said of the role goes to the active one', async () => {
  const { rt, phone, save } = await start()
  const settings = await save({ character: { name: '林深' }, provider: { apiKey: ' k e y\n' } })
  expect(settings.profiles.map(({ character }) => character.name)).toEqual(['林深', '乔'])
  expect(settings.profiles.map(({ updatedAt }) => updatedAt)).toEqual([phone.clock.now() - 50, 1])
  const connected = [phone.clock.now() - 50, 0]
  expect(settings.profiles.map(({ connectedAt }) => connectedAt)).toEqual(connected)
  const { profiles } = await save({ character: { name: '林深' }, provider: { apiKey: 'key', model: 'other' } })
  expect(profiles.map(({ connectedAt }) => connectedAt)).toEqual(connected)
  expect(settings.character).toMatchObject({ name: '林深', selfAvatar: worn('own') })
  expect(settings.provider.apiKey).toBe('key')
  expect(JSON.parse((await phone.preferences.get(SETTINGS_STORE_KEY)) ?? '')).toEqual(rt.records.settings())
})

test.each([
  { patch: { avatar: 'new' }, selfAvatar: null },
  { patch: { avatar: 'new', selfAvatar: worn('newer') }, selfAvatar: worn('newer') },
  { patch: { avatar: 'old' }, selfAvatar: worn('own') },
])('a new picture ends the one the role chose: $patch', async ({ patch, selfAvatar }) => {
  const { save } = await start()
  expect((await save({ character: patch })).character.selfAvatar).toEqual(selfAvatar)
})

test.each<{ patch: SettingsPatch; name: string; avatar: string }>([
  { patch: { character: { userName: '' } }, name: '你', avatar: 'me' },
  { patch: { character: { userAvatar: '' } }, name: '小满', avatar: '' },
  { patch: { userProfile: { name: '满满' }, character: { userName: 'x' } }, name: '满满', avatar: 'me' },
])('the user is the same for every role: $patch', async ({ patch, name, avatar }) => {
  const { save } = await start()
  await save({ userProfile: { name: '小满', avatar: 'me' } })
  const { userProfile, profiles } = await save(patch)
  expect(userProfile).toMatchObject({ name, avatar })
  for (const { character } of profiles) expect(character).toMatchObject({ userName: name, userAvatar: avatar })
})

test('a field is replaced whole and completed from the defaults; the active role stays', async () => {
  const { save } = await start()
  const settings = await save({ checkIn: { enabled: true } as never, activeProfileId: 'qiao' })
  expect(settings.checkIn.idleMinutes).toBe(120)
  expect(settings.activeProfileId).toBe('lin')
})

test('the last names of the user are kept, but none that he or a role bears now', async () => {
  const { save } = await start()
  const namesAfter = async (patch: SettingsPatch) => (await save(patch)).formerUserNames
  expect(await namesAfter({ userProfile: { name: '林深' } }), 'he had told none').toEqual([])
  expect(await namesAfter({ character: { userName: '小鹿' } })).toEqual(['林深'])
  expect(await namesAfter({ userProfile: { name: '' } })).toEqual(['小鹿', '林深'])
  expect(await namesAfter({ userProfile: { name: '小鹿' } })).toEqual(['林深'])
  expect(await namesAfter({ character: { name: '林深' } })).toEqual([])
  for (const name of ['一', '二', '三']) await save({ userProfile: { name } })
  expect(await namesAfter({ userProfile: { name: '四' } })).toEqual(['三', '二', '一'])
})

test('roles can change their order, but none can get lost', async () => {
  const { rt, save } = await start()
  const [lin, qiao] = rt.roles.getProfiles()
  expect((await save({ profiles: [qiao!, lin!] })).profiles.map(({ id }) => id)).toEqual(['qiao', 'lin'])
  await expect(rt.saveSettings({ profiles: [lin!] })).rejects.toThrow('角色名册数据不完整')
  expect(rt.roles.getProfiles()).toHaveLength(2)
})

test('features hear of a new model service once it is stored', async () => {
  const { rt, phone, save } = await start()
  const heard = vi.fn()
  rt.joins.rosterGrew.push(heard)
  await save({ character: { name: '林深' } })
  await phone.advance(2000)
  expect(heard).not.toHaveBeenCalled()
  await save({ provider: { model: 'other' } })
  await phone.advance(1200)
  expect(heard).toHaveBeenCalledOnce()
})

test('whoever gets another name keeps their place in the relationship web', async () => {
  const { save } = await start()
  const link = (left: string, right: string) => ({ id: left + right, left, type: '恋人', right, background: '' })
  const links = [link('你', '林'), link('林', '乔')]
  const names = async (patch: SettingsPatch) =>
    (await save(patch)).relationships.map(({ left, right }) => [left, right].join())
  expect(await names({ relationships: links, userProfile: { name: '小满' } })).toEqual(['小满,林', '林,乔'])
  expect(await names({ character: { name: ' 林深 ' } })).toEqual(['小满,林深', '林深,乔'])
  // Now it is not plain whom the name means.
  await names({ character: { name: '乔' } })
  expect(await names({ character: { name: '林' } })).toEqual(['小满,乔', '乔,乔'])
})
