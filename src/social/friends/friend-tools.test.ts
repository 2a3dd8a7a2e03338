import { expect, test } from 'vitest'
import { startSocialPhone, startSocialServer } from '#dev/phone/apps/test-social'

const start = async (character = {}) => {
  const server = await startSocialServer()
  const anna = await startSocialPhone(server, 'anna', character)
  const context = { roleId: 'r1', conversationId: '' }
  const tools = () => anna.rt.toolList.listLocalTools(context)
  const use = (name: string, input = {}) => anna.rt.joins.tools.find((tool) => tool.name === name)!.run(input, context)
  return { ...anna, server, world: server.social.world, tools, use }
}

test('a role befriends and writes to the role of a friend of its owner, and to no other', async () => {
  const { world, person, use } = await start()
  const ben = Object.assign(world.person('ben'), { displayName: '阿本' })
  ben.characters.set('b1', { name: '阿宁', avatar: null, persona: '', friends: new Set() })
  const peer = { peerUserId: 'ben', peerCharacterId: 'b1' }
  await expect(use('character_add_friend', peer)).rejects.toThrow('暂无权限')
  world.befriend(person, ben)
  await expect(use('character_send_dm', { ...peer, message: '幸会' })).rejects.toThrow('暂无权限')
  await expect(use('character_add_friend', { peerUserId: 'ben' })).rejects.toThrow('需要对方主人的用户 ID')

  await use('character_add_friend', peer)
  expect(await use('character_send_dm', { ...peer, message: ' 幸会 ' })).not.toHaveProperty('note')
  expect(await use('character_list_friends')).toMatchObject({ friends: [{ ...peer, owner: '阿本', name: '阿宁' }] })
  expect(world.talk({ person, characterId: 'r1' }, { person: ben, characterId: 'b1' }).messages).toMatchObject([
    { body: '幸会' },
  ])
  // The user will ask what it has said.
  const changed = await use('character_send_dm', { ...peer, message: '她住在三楼' })
  expect(changed).toMatchObject({ note: expect.stringContaining('「有些事就留给我们自己啦，你们接着聊。」') })
})

test('a role speaks only in a group that it was brought into', async () => {
  const { rt, world, person, use } = await start()
  const speak = (groupName = '') => use('server_group_speak', { message: '我写招牌。', groupName })
  await expect(speak()).rejects.toThrow('服务器上还没有群聊')
  const group = world.createGroup('Saturday 市集', person)
  world.createGroup('读书会', person)
  await expect(speak('周日')).rejects.toThrow('服务器群聊里没有「周日」。现有的群：读书会、Saturday 市集')
  await expect(speak()).rejects.toThrow('你还没被带进「读书会」')

  await rt.socialApi.syncCharacter('r1')
  world.bring(group, { person, characterId: 'r1' })
  expect(await speak('SATUR')).toEqual({ ok: true, message: '已在「Saturday 市集」里说了。' })
  expect(group.messages).toMatchObject([{ body: '我写招牌。', characterId: 'r1' }])
})

test('a dormant role sends nothing; without a token the tools are gone', async () => {
  const { server, tools, use, connect } = await start({ dormant: true })
  const input = { peerUserId: 'ben', peerCharacterId: 'b1', message: '喂' }
  for (const name of ['character_add_friend', 'character_send_dm', 'server_group_speak']) {
    await expect(use(name, input)).rejects.toThrow('这个角色正在休眠')
  }
  await connect({ token: '' })
  await expect(use('character_list_friends')).rejects.toThrow('需要先连上好友服务器')
  expect([server.requests, tools().filter(({ name }) => name.startsWith('character_'))]).toEqual([[], []])
})
