import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'

const picture = (name: string) => `data:image/jpeg;base64,${btoa(name)}`

test('a role keeps pictures of the user and sends them into the chat it is in', async () => {
  const { rt, use } = await startWithTools()
  const roleId = rt.roles.activeRoleId()
  const { conversations } = rt.records.db()
  for (const [id, updatedAt] of [
    ['old', 1],
    ['new', 2],
  ] as const) {
    conversations.push({ id, updatedAt, characterId: roleId } as never)
  }
  const receive = (image: string, characterId = roleId) =>
    rt.messages.append({
      id: image,
      conversationId: 'old',
      characterId,
      role: 'user',
      content: '',
      image,
      createdAt: 1,
    })

  await expect(use('save_last_user_sticker')).rejects.toThrow('最近没有收到可以收藏的图片')
  await expect(use('send_saved_sticker')).rejects.toThrow('你还没有收藏任何表情包')
  for (const name of ['猫', '狗', '狗']) {
    receive(picture(encodeURIComponent(name)))
    receive(picture('hers'), 'su')
    await use('save_last_user_sticker')
  }
  const stickers = rt.records.settings().character.savedStickers
  expect(stickers).toHaveLength(2)

  const { index } = await use('send_saved_sticker', { index: 99 })
  expect(rt.records.db().messages.at(-1)).toMatchObject({
    conversationId: 'new',
    role: 'assistant',
    image: stickers[index - 1],
  })
  expect(await use('send_saved_sticker', { index: 2 }, { conversationId: 'old' })).toMatchObject({ ok: true, index: 2 })
  expect(rt.records.db().messages.at(-1)).toMatchObject({ conversationId: 'old', image: stickers[1] })
})

test('the chat shows a new signature at once', async () => {
  const { rt, use } = await startWithTools()
  const { message } = await use('update_signature', { signature: ` ${'想'.repeat(70)}` })
  expect(message).toContain('签名已换成「想')
  expect(rt.records.getSettings().character.signature).toBe('想'.repeat(60))
  await use('update_signature', { signature: '' })
  expect(rt.records.getSettings().character.signature).toBe('')
})
