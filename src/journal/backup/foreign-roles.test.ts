import { expect, test } from 'vitest'
import { everyKindOfRecord } from '#dev/phone/apps/every-kind-of-record'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { exchangeIds } from './id-exchange-rules'
// Loaded here, so that no test waits for it while its clock runs.
import './import'

const started = async (phone: SimulatedPhone) => {
  const rt = createRuntime(phone)
  await phone.finish(rt.startUp.ready())
  return { db: rt.records.db(), settings: rt.records.settings(), rt }
}

const phoneWith = ({ db, settings }: { db: object; settings: object }) =>
  createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: settings, [DB_STORE_KEY]: db } }).phone

const fileOf = (records: object) => JSON.stringify({ format: 'vemo-backup', version: 1, ...records })

/** In every list stands something of the user's and something of the role's. Both phones call that role the same. */
const livedInBy = (who: string) => {
  const inEach = (lists: object) =>
    Object.fromEntries(
      Object.entries(lists).map(([name, [first]]) => [
        name,
        [
          { ...first, id: `${name} 1 ${who}`, mark: `${who} user` },
          { ...first, id: `${name} 2 ${who}`, mark: `${who} role`, characterId: 'lin', serverId: 'sc_1' },
        ],
      ]),
    )
  const { worldSystem, ...lists } = everyKindOfRecord.db
  const db = {
    ...inEach(lists),
    messages: [
      { id: `said ${who}`, conversationId: `conversations 2 ${who}`, characterId: 'lin', mark: `${who} role` },
    ],
    worldSystem: inEach(worldSystem),
    babySystem: { babies: [{ id: 'baby', coParentCharacterId: 'lin', name: `${who} user`, bornAt: 1 }] },
    fromTheFuture: [{ mark: `${who} user` }],
  }
  const link = { id: 'x', type: `${who} user`, right: `${who} name`, background: '' }
  const settings = {
    ...everyKindOfRecord.settings,
    userProfile: { name: `${who} name` },
    mcpServers: [{ id: 'x', name: `${who} user` }],
    relationships: [
      { ...link, left: '妈妈' },
      { ...link, left: '林', type: `${who} role` },
    ],
  }
  return { db, settings }
}

test("out of somebody else's file come its roles; all that was here stays, and all of it when that fails", async () => {
  const phone = phoneWith(livedInBy('my'))
  const { rt, ...live } = await started(phone)
  const before = deepClone(live)

  const file = fileOf(livedInBy('their'))
  phone.native.fail({ method: 'set', nth: 2, how: 'reject', error: { message: '空间不足' } })
  await expect(rt.backup.importSnapshot(file, { isOwn: false })).rejects.toThrow('原来的记录都还在')
  expect({ db: rt.records.db(), settings: rt.records.settings() }).toEqual(before)

  await rt.backup.importSnapshot(file, { isOwn: false })
  const after = await started(phone.restart())
  const { db, settings } = after
  const { activeProfileId } = settings
  expect(activeProfileId).toMatch(/^profile_\w{12,}$/)
  const news: Record<string, object[]> = {}
  for (const [field, list] of Object.entries(before.db)) {
    const now = recordOf(db)[field]
    const isNew = (entry: object) => recordOf(entry).characterId === activeProfileId
    if (Array.isArray(now) && now.some(isNew)) news[field] = now.filter(isNew)
    expect(Array.isArray(now) ? now.filter((entry) => !isNew(entry)) : now, field).toEqual(list)
  }
  expect(Object.keys(news).sort().join(' ')).toBe(
    'anniversaries conversations games memoryEntries messages notes relationshipImprints relationshipQuestions starMapCards',
  )
  expect(JSON.stringify(news)).not.toContain('"lin"')
  // Its star is none that this phone's server knows.
  expect(news.starMapCards).toMatchObject([{ mark: 'their role' }])
  expect(news.starMapCards![0]).not.toHaveProperty('serverId')

  const { profiles, character: _, ...others } = settings
  expect({ ...before.settings, activeProfileId }, 'links tell people by their names').toMatchObject(others)
  expect(profiles.map(({ id }) => id)).toEqual(['lin', activeProfileId])
})

test('the next file of the same maker brings only the roles that did not come before', async () => {
  const phone = phoneWith(livedInBy('my'))
  const { rt } = await started(phone)
  const { db, settings } = livedInBy('their')
  await rt.backup.importSnapshot(fileOf({ db, settings }), { isOwn: false })
  const first = await started(phone.restart())
  await expect(first.rt.backup.importSnapshot(fileOf({ db, settings }), { isOwn: false })).rejects.toThrow('已经在这台')

  const su = { id: 'su', character: { name: '苏', characterAffection: { lin: { score: 60 } } } }
  const link = { id: 'y', left: '苏', type: '母女', right: 'their name', background: '' }
  const next = {
    ...settings,
    profiles: [...settings.profiles, su],
    relationships: [...settings.relationships, link, { ...link, right: '林' }],
  }
  await first.rt.backup.importSnapshot(fileOf({ db, settings: next }), { isOwn: false })
  const { settings: last, db: data } = await started(phone.restart())
  expect(last.profiles.map(({ character }) => character.name)).toEqual(['林', '林', '苏'])
  expect(last.profiles[2]!.character.characterAffection).toHaveProperty(last.profiles[1]!.id)
  expect(last.relationships).toMatchObject([...first.settings.relationships, { left: '苏', right: 'my name' }])
  expect(data.messages).toEqual(first.db.messages)
})

test('old files and scant ones bring their role, its chat and its memory', async () => {
  const chat = { conversations: [{ id: 'chat' }], messages: [{ id: 'said', conversationId: 'chat', content: '早' }] }
  for (const settings of [
    {},
    { character: { name: '沈砚' } },
    { profiles: [{}, {}] },
    { profiles: [{ id: 'said' }] },
  ]) {
    const phone = phoneWith({
      settings: {},
      db: { memory: '我的', babySystem: { babies: [{ coParentCharacterId: 'profile_1' }] } },
    })
    const { rt } = await started(phone)
    await rt.backup.importSnapshot(fileOf({ settings, db: { ...chat, memory: '怕黑' } }), { isOwn: false })
    const { db, settings: after } = await started(phone.restart())
    const characterId = after.activeProfileId
    expect(characterId).not.toBe('profile_1')
    expect(db).toMatchObject({
      conversations: [{ id: 'chat', characterId }],
      messages: [{ content: '早', characterId }],
      memoryEntries: [{ content: '怕黑', characterId }, { content: '我的' }],
      babySystem: { babies: [{ coParentCharacterId: 'profile_1' }] },
    })
  }
})

test('an id is exchanged wherever it stands by itself, and people keep their words', () => {
  const ids = new Map([
    ['profile_1', 'A'],
    ['profile_1__2', 'B'],
    ['role', 'C'],
  ])
  const before = {
    list: ['profile_1', 'home:profile_1', 'day_profile_1_2026-01-02', 'profile_10', 'myprofile_1', 'profile_1__2:x'],
    scores: { profile_1: { role: 1 } },
    messages: [{ role: 'role', content: 'role', title: 'my role' }],
  }
  expect(exchangeIds(before, ids)).toEqual({
    list: ['A', 'home:A', 'day_A_2026-01-02', 'profile_10', 'myprofile_1', 'B:x'],
    scores: { A: { C: 1 } },
    messages: [{ role: 'role', content: 'role', title: 'my role' }],
  })
})
