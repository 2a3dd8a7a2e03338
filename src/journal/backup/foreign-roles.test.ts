import { expect, test } from 'vitest'
import { everyKindOfRecord } from '#dev/phone/apps/every-kind-of-record'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { foreignImport } from '#src/runtime/records/foreign-import-rules'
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
  const user = { mark: `${who} user` }
  const role = {
    mark: `${who} role`,
    characterId: 'lin',
    authorId: 'lin',
    listedBy: 'lin',
    serverId: 'sc_1',
    serverPlace: 'https://server.test|x',
    hiddenFromIds: ['lin'],
  }
  const inEach = (lists: object) =>
    Object.fromEntries(
      Object.entries(lists).map(([name, [first]]) => [
        name,
        [
          { ...first, id: `${name} 1 ${who}`, ...user },
          { ...first, id: `${name} 2 ${who}`, ...role },
        ],
      ]),
    )
  const { worldSystem, ...lists } = everyKindOfRecord.db
  const createdAt = who.length
  const db = {
    ...inEach(lists),
    // The phones' own calendars number them.
    calendarEvents: [
      { id: 'system_1', createdAt, ...user },
      { id: 'system_2', createdAt, ...role },
    ],
    worldSystem: {
      ...inEach(worldSystem),
      notificationDeliveries: [
        { key: 'world-timeline-ready:2026-01-02', ...user },
        { key: 'streak-broken-notify:lin:2026-01-02', mark: `${who} role` },
      ],
    },
    unreadAges: [`${who} user`, `${who} role`],
    memory: `${who} role`,
    memoriesByCharacter: { lin: `${who} role` },
    momentBlocks: { account: [`${who} user`] },
    momentBlockNames: { somebody: `${who} user` },
    momentBrowse: { account: { lin: { day: '2026-01-02', count: 1, since: `${who} user` } } },
    hiddenServerMoments: [{ baseUrl: 'https://server.test', id: `${who} user`, textHash: 1, roleIds: ['lin'] }],
    shopImageOverrides: { tea: `${who} user` },
    babySystem: { babies: [{ id: 'baby', coParentCharacterId: 'lin', name: `${who} user`, bornAt: 1 }] },
    iosCity: { version: 1, places: [{ id: 'place', name: `${who} user` }], homes: { lin: 'home:lin' } },
    iosSpaces: { version: 1, rooms: { lin: { title: `${who} role` } }, babies: { baby: { toy: `${who} user` } } },
    socialAccount: { place: 'https://server.test|x', userId: `${who} user` },
    fromTheFuture: [user],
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

const marksIn = (record: object) =>
  Object.fromEntries(
    Object.entries(record).map(([field, value]) => {
      const marks = new Set<string>()
      exchangeTexts(value, (text) => {
        if (/^(my|their) (user|role)$/.test(text)) marks.add(text)
        return text
      })
      return [field, [...marks].sort().join(', ')]
    }),
  )

const [MINE, ROLES, CHATS] = ['my role, my user', 'my user, their role', 'their role, their user']

test("somebody else's file changes only what is the roles', and nothing when it fails", async () => {
  const phone = phoneWith(livedInBy('my'))
  const { rt, ...live } = await started(phone)
  const before = deepClone(live)
  const had = marksIn(before.db)
  // A new list needs something in it above, and its line below.
  expect(Object.keys(foreignImport).filter((field) => !had[field])).toEqual([])

  const file = fileOf(livedInBy('their'))
  phone.native.fail({ method: 'set', nth: 2, how: 'reject', error: { message: '空间不足' } })
  await expect(rt.backup.importSnapshot(file, { isOwn: false })).rejects.toThrow('原来的记录都还在')
  expect({ db: rt.records.db(), settings: rt.records.settings() }).toEqual(before)

  await rt.backup.importSnapshot(file, { isOwn: false })
  const { db, settings } = await started(phone.restart())
  const expected = {
    conversations: CHATS,
    messages: CHATS,
    unreadAges: CHATS,
    groupChats: CHATS,
    aiFriendships: CHATS,
    memory: '',
    memoriesByCharacter: 'their role',
    memoryEntries: ROLES,
    starMapCards: ROLES,
    starMapToolCalls: ROLES,
    starMapDeletions: 'my user',
    // Of these every entry is a role's.
    anniversaries: CHATS,
    games: CHATS,
    relationshipImprints: CHATS,
    relationshipQuestions: CHATS,
    notes: ROLES,
    calendarEvents: 'my role, my user, their role',
    worldSystem: ROLES,
    iosSpaces: ROLES,
    moments: MINE,
    moods: MINE,
    reminders: MINE,
    mapPlaces: MINE,
    socialAccount: 'my user',
    momentBlocks: 'my user',
    momentBlockNames: 'my user',
    momentBrowse: 'my user',
    hiddenServerMoments: 'my user',
    shopProducts: 'my user',
    shopImageOverrides: 'my user',
    babySystem: 'my user',
    iosCity: 'my user',
    fromTheFuture: 'my user',
  }
  expect(marksIn(db)).toEqual(expected)
  // What was hidden from the old role is hidden from the new one.
  before.db.moments[1]!.hiddenFromIds.push(settings.activeProfileId)
  before.db.hiddenServerMoments![0]!.roleIds.push(settings.activeProfileId)
  const untouched = Object.entries(expected).flatMap(([field, marks]) => (marks === had[field] ? [field] : []))
  for (const field of untouched) expect(recordOf(db)[field]).toEqual(recordOf(before.db)[field])

  const { profiles, activeProfileId, character, relationships, ...others } = settings
  expect(before.settings).toMatchObject(others)
  expect(relationships).toMatchObject([
    { type: 'my user', right: 'my name' },
    { type: 'their role', right: 'my name' },
  ])

  // The baby, the post and the town of the old role are not the new one's.
  expect(activeProfileId).toMatch(/^profile_\w{12,}$/)
  expect(db.groupChats[1]).toMatchObject({ memberIds: [activeProfileId], memberJoinedAt: { [activeProfileId]: 1 } })
  expect(db.worldSystem.notificationDeliveries[1]!.key).toBe(`streak-broken-notify:${activeProfileId}:2026-01-02`)
  // Its star is none that this phone's server knows.
  expect(db.starMapCards[1]).not.toHaveProperty('serverId')
  const coming = Object.entries(db).filter(([field]) => marksIn(db)[field] === CHATS)
  expect(JSON.stringify([profiles, coming]).includes('"lin"')).toBe(false)
})

test('the same file once more brings nothing twice', async () => {
  let phone = phoneWith(livedInBy('my'))
  const file = fileOf(livedInBy('their'))
  const counts = []
  for (let time = 0; time < 2; time += 1) {
    const { rt } = await started(phone)
    await rt.backup.importSnapshot(file, { isOwn: false })
    phone = phone.restart()
    const { db, settings } = await started(phone)
    phone = phone.restart()
    expect(db.calendarEvents.map(({ characterId }) => characterId)).toEqual(['', '', settings.activeProfileId])
    counts.push(Object.entries(db).map(([field, list]) => [field, Array.isArray(list) && list.length]))
  }
  expect(counts[1]).toEqual(counts[0])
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
      memoryEntries: [{ content: '怕黑', characterId }],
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
