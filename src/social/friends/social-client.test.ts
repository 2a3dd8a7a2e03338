import { expect, onTestFinished, test, vi } from 'vitest'
import { startSocialPhone, startSocialServer } from '#dev/phone/apps/test-social'
import { eventually } from '#dev/phone/eventually'
import { createSocialClient } from './social-client'

const OFFLINE = '服务器暂未连接'

/** Anna's client is open; Ben is her friend and shares a group with her. No poll runs until the clock moves. */
const start = async () => {
  const server = await startSocialServer()
  const anna = await startSocialPhone(server, 'anna')
  const { world } = server.social
  const ben = Object.assign(world.person('ben'), { displayName: '阿本' })
  world.befriend(anna.person, ben)
  const group = world.createGroup('周六', anna.person, ben)

  const consent = vi.fn(async (_serverAddress: string) => true)
  const heard: string[] = []
  let record: unknown
  const client = createSocialClient(anna.rt, {
    onChange: () => {},
    onGroupMessages: (_groupId, messages) => heard.push(...messages.map(({ body }) => body)),
    modelSyncConsent: consent,
    modelSyncStore: { load: () => record, save: (next) => (record = next) },
  })
  onTestFinished(client.close)
  await client.open()
  return {
    ...anna,
    server,
    world,
    ben,
    group,
    client,
    consent,
    heard,
    openGroup: () => client.selectThread({ kind: 'group', id: group.id, name: group.name }),
    benSays: (count: number) => {
      for (let n = 0; n < count; n++) world.sayInGroup(group, { person: ben }, String(group.messages.length + 1))
    },
    bodies: () => client.state.messages.map(({ body }) => body),
    sent: (route: string) => server.requests.filter((request) => request.route === route),
  }
}

test('friends are found by public id or invite code, and requests are decided', async () => {
  const { client, world, person } = await start()
  const [cleo, dora, emil] = [world.person('cleo'), world.person('dora'), world.person('emil')]
  expect([await client.addFriend('nobody'), client.state.notice]).toEqual([false, '未找到对方或内容已不可用'])
  expect([await client.addFriend(` ${cleo.handle} `), await client.addFriend(dora.inviteCode)]).toEqual([true, true])
  await client.decide(client.state.outgoing[0]!.id, 'cancel')
  expect(client.state.outgoing.map(({ to, status }) => `${to.userId} ${status}`)).toEqual([
    'dora cancelled',
    'cleo pending',
  ])
  expect(await client.decide(client.state.outgoing[1]!.id, 'accept')).toBe(false)
  await client.decide(world.ask(emil, person).id, 'accept')
  expect(client.state.friends.map(({ userId }) => userId)).toEqual(['ben', 'emil'])
})

test('a child that tells its age in a group is one for its roles from then on', async () => {
  const { client, rt, openGroup } = await start()
  await openGroup()
  await client.send('大家好')
  expect(rt.roles.isWithMinor('r1')).toBe(false)
  await client.send('我今年15岁，在读初三')
  await eventually(() => expect(rt.roles.isWithMinor('r1')).toBe(true))
})

test('a message whose answer was lost stands once when it is sent again', async () => {
  const { client, server, openGroup, bodies, heard } = await start()
  await openGroup()
  server.fail({ how: 'drop the answer' })
  const onSent = vi.fn()
  expect(await client.send('在吗', onSent)).toBe(false)
  expect(client.state).toMatchObject({ connected: false, notice: OFFLINE, busy: false })
  expect(onSent).not.toHaveBeenCalled()

  expect([await client.send('在吗'), await client.send('长'.repeat(2001))]).toEqual([true, false])
  expect([bodies(), heard.includes('在吗')]).toEqual([['在吗'], true])
})

test('a message that shows in its thread counts as sent, and the same words later are a new message', async () => {
  const { client, server, openGroup, bodies } = await start()
  await openGroup()
  server.fail({ how: 'drop the answer' })
  await client.send('晚安')
  client.close()
  await client.open()
  await openGroup()
  await client.send('晚安')
  expect(bodies()).toEqual(['晚安', '晚安'])
})

test('an earlier message of the same words does not double one whose answer was lost', async () => {
  const { client, phone, server, openGroup, bodies } = await start()
  await openGroup()
  await client.send('晚安')
  phone.answers.http = async (url, init) => {
    phone.answers.http = server.http
    await client.refresh()
    await server.http(url, init)
    throw new TypeError('Failed to fetch')
  }
  expect([await client.send('晚安'), await client.send('晚安')]).toEqual([false, true])
  expect(bodies()).toEqual(['晚安', '晚安'])
})

test('a first page that comes after a newer one leaves no gap', async () => {
  const { client, phone, server, group, openGroup, benSays, bodies } = await start()
  benSays(3)
  phone.answers.http = async (url, init) => {
    const answer = await server.http(url, init)
    if (!url.includes('/messages')) return answer
    phone.answers.http = server.http
    benSays(70)
    await client.refresh()
    return answer
  }
  await openGroup()
  await client.loadOlder()
  expect(bodies()).toEqual(group.messages.map(({ body }) => body))
})

test('the first message of a thread does not hide what was said while the server was away', async () => {
  const { client, phone, server, group, openGroup, benSays, bodies } = await start()
  await openGroup()
  await client.send('有人吗', () => {
    phone.answers.http = () => Promise.reject(new TypeError('Failed to fetch'))
  })
  benSays(70)
  phone.answers.http = server.http
  await client.refresh()
  expect(bodies()).toEqual(group.messages.map(({ body }) => body))
})

test('no message is missed, also when the user writes into a long gap, and older ones come page by page', async () => {
  const { client, group, openGroup, benSays, bodies } = await start()
  benSays(60)
  await openGroup()
  benSays(130)
  await client.send('我来了')
  expect([bodies().length, client.state.hasMore]).toEqual([181, true])
  await client.loadOlder()
  expect([bodies(), client.state.hasMore]).toEqual([group.messages.map(({ body }) => body), false])
})

test('a server that answers every page alike keeps nobody paging', async () => {
  const { client, phone, server, openGroup, benSays } = await start()
  benSays(1)
  await openGroup()
  benSays(120)
  phone.answers.http = (url, init) => server.http(url.replace(/&before=\d+/, ''), init)
  expect([await client.refresh(), client.state.messages.length]).toEqual([false, 1])
})

test('what comes late for a thread that was left is dropped; a lost group closes itself', async () => {
  const { client, group, person, openGroup, benSays, bodies } = await start()
  benSays(3)
  const late = openGroup()
  await client.selectThread({ kind: 'dm', id: 'ben', name: '' })
  expect([await late, client.state.thread?.name, client.state.group, bodies()]).toEqual([false, '阿本', null, []])

  await openGroup()
  group.members.delete(person)
  await client.refresh()
  expect(client.state).toMatchObject({ thread: null, messages: [], connected: true, notice: '暂时无法进行此操作' })
})

test('the long poll brings what others say', async () => {
  const { phone, openGroup, benSays, bodies } = await start()
  await openGroup()
  for (const expected of [['1'], ['1', '2']]) {
    benSays(1)
    await eventually(async () => {
      await phone.advance(200)
      expect(bodies()).toEqual(expected)
    })
  }
})

test('months of old events are gone through without asking for everything each time', async () => {
  const { person, phone, sent } = await start()
  person.events.push(...Array.from({ length: 1950 }, () => ({ type: 'message' })))
  await eventually(async () => {
    await phone.advance(200)
    expect(sent('GET /v1/events').pop()?.query.get('cursor')).toBe(String(person.events.length))
  })
  expect(sent('GET /v1/social/me').length).toBeLessThan(6)
})

test('without a server it asks less and less often, and not at all once it is closed', async () => {
  const { client, phone } = await start()
  const began = phone.clock.now()
  const tries = new Set<number>()
  phone.answers.http = async () => {
    tries.add((phone.clock.now() - began) / 1000)
    throw new TypeError('Failed to fetch')
  }
  await phone.advance(200_000)
  client.close()
  await phone.advance(200_000)
  expect([...tries]).toEqual([0, 15, 45, 105, 165])
})

test('after a change of token nothing is done in the old name', async () => {
  const { client, server, connect, openGroup, group } = await start()
  await openGroup()
  await connect({ token: server.account('other').token })
  expect([await client.send('秘密'), group.messages]).toEqual([false, []])
  expect(client.state).toMatchObject({ me: { userId: server.account('other').id }, thread: null, groups: [] })
})

test("the model's key goes to the server only with consent, once for each account", async () => {
  const { client, phone, server, world, person, group, consent, connect, sent } = await start()
  consent.mockResolvedValueOnce(false)
  expect([await client.bringCharacter(group.id, 'r1'), client.state.modelSync?.status]).toEqual([true, 'declined'])
  expect(JSON.stringify(server.requests.map(({ body }) => body))).not.toContain('sk-secret')

  person.model = { revision: 4, config: {} }
  expect([await client.syncModelConfig(), await client.syncModelConfig()]).toEqual([true, true])
  expect(sent('PUT /v1/model-config').map(({ body }) => body.expectedRevision)).toEqual([0, 4])

  await connect({ token: server.account('other').token })
  await client.refresh()
  await client.syncModelConfig()
  expect(world.person(server.account('other').id).model?.config).toEqual({
    provider: 'openai_compatible',
    baseUrl: 'https://model.test/v1',
    model: 'm',
    apiKey: 'sk-secret',
  })
  expect(consent).toHaveBeenLastCalledWith(server.address)

  phone.answers.http = (url, init) => server.http(url.replace('https://other.test', server.address), init)
  await connect({ baseUrl: 'https://other.test' })
  await client.refresh()
  await client.syncModelConfig()
  expect(consent).toHaveBeenLastCalledWith('https://other.test')
})

test('a new nickname keeps the picture; a public id must be well formed and free', async () => {
  const { client, phone, person, ben } = await start()
  phone.scaleImage = async () => 'data:image/jpeg;base64,small'
  await client.saveServerProfile({ displayName: ' 安娜 ', avatar: `data:image/jpeg;base64,${'A'.repeat(50_000)}` })
  for (const one of [person, client.state.me]) {
    expect(one).toMatchObject({ displayName: '安娜', avatar: 'data:image/jpeg;base64,small' })
  }
  expect([await client.setHandle('安娜'), client.state.notice]).toEqual([false, expect.stringContaining('3-24 位')])
  expect([await client.setHandle(ben.handle), client.state.notice]).toEqual([false, '这个 ID 已被占用，换一个试试'])
  expect([await client.setHandle('anna_1'), client.state.me?.handle]).toEqual([true, 'anna_1'])
})

test("another's name cannot turn round the words beside it", async () => {
  const { client, world, ben, group, openGroup } = await start()
  ben.displayName = '\u202e阿本'
  ben.characters.set('b1', { name: '\u2067阿宁', avatar: null, persona: '', friends: new Set() })
  world.bring(group, { person: ben, characterId: 'b1' })
  world.sayInGroup(group, { person: ben, characterId: 'b1' }, '你好')
  await openGroup()
  await client.refresh()
  expect(client.state.messages).toMatchObject([{ characterName: '阿宁', from: { displayName: '阿本' } }])
  expect(JSON.stringify(client.state)).not.toMatch(/[\u202e\u2067]/)
})

test('owners watch their characters talk, and cannot write there', async () => {
  const { client, rt, ben, bodies } = await start()
  ben.characters.set('b1', { name: '阿宁', avatar: null, persona: '', friends: new Set() })
  await client.selectCharacter('r1')
  await client.addCharacterFriend('ben', 'b1')
  expect(client.state.characterFriends).toMatchObject([{ name: '阿宁', displayName: '阿本' }])
  await rt.socialCharacters.sendDm('r1', 'ben', 'b1', '幸会')
  await client.watchCharacter('ben', 'b1', '阿宁')
  expect([await client.send('插一句'), bodies()]).toEqual([false, ['幸会']])
})
