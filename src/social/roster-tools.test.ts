import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'

test('a role pages through the user’s chat with another one, once the user lets it', async () => {
  const { rt, phone, use } = await startWithTools()
  await phone.finish(rt.saveSettings({ character: { name: '林' }, userProfile: { name: '小满' } }))
  const roleId = rt.roles.activeRoleId()
  await expect(use('list_characters')).rejects.toThrow('not offered')
  await phone.finish(
    rt.roles.createProfile({ character: { name: '苏苏', prompt: '爱  笑' }, provider: { apiKey: 'k' } }),
  )
  const su = rt.roles.activeRoleId()
  const asLin = { roleId }
  expect(await use('list_characters', {}, asLin)).toMatchObject({
    characters: [
      { name: '林', isMe: true, ready: false },
      { name: '苏苏', isMe: false, persona: '爱 笑', ready: true },
    ],
  })

  await expect(use('read_user_chat_with', { characterName: '苏' }, asLin)).rejects.toThrow('not offered')
  rt.records.settings().crossCharacterChatVisible = true
  const talk = [{ role: 'user' as const, content: '苏苏说我该换工作' }]
  expect(await rt.toolList.toolNamesForTurn(talk, { ...asLin, conversationId: '' })).toContain('read_user_chat_with')
  const read = (input: object) => use('read_user_chat_with', input, asLin)
  await expect(read({ characterName: '林' })).rejects.toThrow('这是你自己，用不着查')
  await expect(read({ characterName: '王' })).rejects.toThrow('名册里没找到叫「王」的角色')
  expect(await read({ characterName: '苏' })).toMatchObject({ message: '用户还没和「苏苏」聊过天' })

  rt.records.db().conversations.push({ id: 'c', characterId: su } as never)
  for (let at = 0; at < 30; at += 1) {
    const role = at % 2 ? 'assistant' : 'user'
    const message = { id: `m${at}`, conversationId: 'c', characterId: su, role, content: `${at}` } as const
    rt.messages.append({ ...message, createdAt: phone.clock.now() })
  }
  const latest = await read({ characterName: '苏' })
  expect(latest).toMatchObject({ hasMore: true, message: '还有更早的记录，想接着看就把 before 设成 "m10"' })
  expect(latest.messages).toHaveLength(20)
  expect(latest.messages[0]).toMatchObject({ from: '小满', at: expect.stringMatching(/^2026\/3\/2 10:/) })
  const earlier = await read({ characterName: '苏', before: 'm10' })
  expect(earlier.messages.map(({ text }: { text: string }) => text)).toEqual([...'0123456789'])
  expect(earlier.hasMore).toBe(false)

  const told = {
    conversationId: 'c',
    characterId: su,
    role: 'user',
    event: true,
    content: '请你主动开口',
    createdAt: 1,
  } as const
  rt.messages.append({ ...told, id: 'e1', eventLabel: '⚡ 外面下雨了' })
  rt.messages.append({ ...told, id: 'e2' })
  const [newest] = (await read({ characterName: '苏', limit: 1 })).messages
  expect(newest).toEqual({ id: 'e1', event: '外面下雨了', at: expect.any(String) })

  rt.roles.patchCharacter(su, { prompt: '十四岁的初中生' })
  expect((await read({ characterName: '苏' })).note).toContain('苏苏还没有成年')
  rt.roles.patchCharacter(roleId, { prompt: '十四岁的初中生' })
  await expect(read({ characterName: '苏' })).rejects.toThrow('not offered')
})
