import { expect, test, vi } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { eventually } from '#dev/phone/eventually'
import { storeUserMessage } from '#src/agent/turn/user-message'
import type { ChatMessage } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import * as changes from './library-changes'
import { getSelfLook } from './self-look'

const picture = (name: string) => `data:image/png;base64,${btoa(name)}`

const start = async (platform: PlatformName) => {
  const app = await startWithTools({ platform })
  const { rt, phone } = app
  const roleId = rt.roles.activeRoleId()
  rt.records.db().conversations.push({ id: 'chat', characterId: roleId, updatedAt: 1 } as never)
  let made = 0
  const add = (fields: Partial<ChatMessage>) => {
    const message = { id: `m${++made}`, conversationId: 'chat', characterId: roleId, createdAt: made * 10 }
    rt.messages.append({ ...message, role: 'user', content: '', ...fields })
  }
  return {
    ...app,
    roleId,
    add,
    use: (name: string, input = {}, more = {}) =>
      app.use(name, input, { ownChat: true, conversationId: 'chat', ...more }),
    upload: (...names: string[]) => phone.finish(changes.addLookGalleryImages(rt, roleId, names.map(picture))),
    async reply(...contents: string[]) {
      for (const content of contents) add({ role: 'assistant', content })
      await phone.finish(rt.records.persistDb())
    },
    character: () => rt.roles.requireRole(roleId).character,
    listed: () => rt.imageLibrary.getImageLibrary(roleId).map(({ id, code }) => `${id.replace(/^g:.*/, 'g')} ${code}`),
  }
}

test('a picture shows once, answers to each of its codes, and leaves with all its messages', async () => {
  const { rt, phone, roleId, add, listed } = await start('android')
  for (const name of ['cat', 'sea', 'cat']) add({ image: picture(name) })
  add({ image: picture('hers'), characterId: 'su' })
  add({ image: picture('own'), role: 'assistant' })
  expect(listed()).toEqual(['c:m3 C1', 'c:m2 C2'])
  expect(rt.imageLibrary.findLibraryImage(roleId, 'c3').id).toBe('c:m3')

  await phone.finish(changes.setLibraryImageNote(rt, roleId, 'c:m3', `${'猫'.repeat(39)}🐱`))
  expect(listed()).toEqual(['g C1', 'c:m2 C2'])
  expect(rt.imageLibrary.findLibraryImage(roleId, 'G1')).toMatchObject({ source: 'chat', note: '猫'.repeat(39) })

  await phone.finish(changes.removeLibraryImage(rt, roleId, 'G1'))
  expect(listed()).toEqual(['c:m2 C1'])
  add({ image: picture('cat') })
  rt.messages.remove(({ id }) => id === 'm2')
  expect(listed()).toEqual(['c:m6 C1'])
})

test('uploads become files, and a batch that does not fit adds nothing', async () => {
  const { rt, phone, roleId, upload, character, use } = await start('ios')
  await upload(...Array.from({ length: 57 }, (_, at) => `p${at}`))
  await phone.finish(changes.addLookGalleryImages(rt, roleId, ['javascript:1', picture('last')]))
  await expect(upload('a', 'b', 'c')).rejects.toThrow('图库还可以上传 2 张图片')
  expect(character().lookGallery).toHaveLength(58)
  expect(await phone.finish(rt.imageLibrary.libraryImageData(roleId, 'G58'))).toBe(picture('last'))

  expect(await use('image_library', { offset: -4 })).toMatchObject({ total: 58, nextOffset: 30 })
  const { images, nextOffset } = await use('image_library', { offset: 30 })
  expect([images.length, nextOffset]).toEqual([28, null])
  expect(images[0]).not.toHaveProperty('image')
})

test('the web has no library, and only the own chat has its tools', async () => {
  const web = await start('web')
  expect(() => web.listed()).toThrow('当前设备不支持角色图库')
  expect(getSelfLook(web.rt)).toMatchObject({ allowed: true, images: [] })
  await expect(web.use('image_library')).rejects.toThrow('not offered')
  const { use, anotherRole } = await start('android')
  await expect(use('image_library', {}, { ownChat: false })).rejects.toThrow('not offered')
  await expect(use('image_library', {}, await anotherRole())).rejects.toThrow('角色已切换，请在原角色的聊天里重试')
})

test('the user sends a library picture as it is stored; an unknown one costs nothing', async () => {
  const { rt, phone, upload, character } = await start('android')
  await upload('cat')
  const sent = await phone.finish(storeUserMessage(rt, { conversationId: 'chat', libraryImageId: 'G1' }))
  expect(sent.image).toBe(character().lookGallery![0]!.image)
  const debit = vi.spyOn(rt.wallet, 'createUserTransfer')
  const refused = storeUserMessage(rt, { libraryImageId: 'G2', transfer: { amount: 1 } })
  await expect(refused).rejects.toThrow('这张图不在当前角色的图库里')
  expect(debit).not.toHaveBeenCalled()
})

test('a role sends a picture, keeps it small as a sticker, and hangs it in its phone', async () => {
  const { rt, phone, roleId, upload, use, add, character } = await start('android')
  await upload('cat', 'sea')
  add({ image: 'vemo-chat-images/gone.png' })
  phone.scaleImage = async (_, { maxSide }) => picture(`${maxSide}`)
  const send = (imageId: string, more = {}) => use('use_library_image', { imageId, action: 'send' }, more)
  await expect(send('C1')).rejects.toThrow('这张图片文件已不可用')
  await expect(send('G1', { conversationId: '' })).rejects.toThrow('找不到本轮单聊')
  await send('g1')
  expect(rt.records.db().messages.at(-1)).toMatchObject({
    role: 'assistant',
    image: character().lookGallery![0]!.image,
  })

  const keep = () => use('use_library_image', { imageId: 'G1', action: 'sticker' })
  rt.roles.patchCharacter(roleId, { savedStickers: Array.from({ length: 29 }, (_, at) => picture(`s${at}`)) })
  expect([(await keep()).count, (await keep()).count]).toEqual([30, 30])
  expect(character().savedStickers[29]).toBe(picture('480'))

  await phone.finish(rt.saveSettings({ aiPhoneEnabled: true }))
  await use('set_phone_wallpaper', { source: 'library', imageId: 'G2' })
  expect(character().phoneWallpaper).toBe(picture('1200'))
  phone.scaleImage = async (same) => same
  await expect(keep()).rejects.toThrow('表情包已满30张')
})

test("Android's background goes to the present theme, or is refused and changes nothing", async () => {
  const { rt, phone, roleId, upload, use, character } = await start('android')
  await upload('cat', 'sea')
  const wear = (imageId: string) => use('use_library_image', { imageId, action: 'background' })
  phone.screenStore.setItem('vemo_theme', 'dusk')
  await wear('G1')
  expect(phone.screenStore.getItem(`vemo_android_theme:dusk:vemo_custom_bg_${roleId}`)).toBe(picture('cat'))

  vi.spyOn(phone.screenStore, 'setItem').mockImplementationOnce(() => {
    throw new Error('quota')
  })
  await expect(wear('G2')).rejects.toThrow('存不下')
  phone.screenStore.setItem('vemo_android_fixed_home_v1', 'floral')
  await expect(wear('G2')).rejects.toThrow('花间来信使用固定纸底')
  await phone.finish(changes.setSelfLookAllowed(rt, roleId, false))
  await expect(wear('G2')).rejects.toThrow('用户已关闭你更换背景的权限')
  expect(character().selfBg).toMatchObject({ code: 'G1', source: 'upload' })
})

test('journal stickers share their photo, and keep to the limits', async () => {
  const { rt, roleId, upload, use } = await start('ios')
  await upload('cat', 'sea')
  const stick = (input: object) => use('journal_add_sticker', { target: 'cover', ...input })
  const art = async () => (await rt.journalArt.readJournalArt(roleId))!
  await expect(stick({ stickerType: 'constructor' })).rejects.toThrow('请选择图库图片或一种内置贴纸')
  await expect(stick({ book: 'phone', imageId: 'G1' })).rejects.toThrow('私人日记已停用')
  await stick({ target: 'calendar', date: '2026-05-20', imageId: 'G1' })
  for (let at = 0; at < 12; at += 1) await stick(at ? { stickerType: 'heart' } : { imageId: 'G1', size: 900 })
  await expect(stick({ imageId: 'G2' })).rejects.toThrow('这一页最多贴12张')
  const { assets, pages } = await art()
  expect(assets).toHaveLength(1)
  expect(pages['cover:shared']![0]).toMatchObject({ asset: assets[0]!.id, space: 'page', size: 70 })
  expect(pages['calendar:2026-05-20']![0]).not.toHaveProperty('space')
  expect(new Set(pages['cover:shared']!.map(({ x, y }) => `${x} ${y}`)).size).toBe(12)

  const others = Array.from({ length: 23 }, (_, at) => ({ id: `a${at}`, src: '' }))
  await rt.journalArt.updateJournalArt(roleId, (now) => ({ ...now, assets: [...assets, ...others], pages: {} }))
  await expect(stick({ imageId: 'G2' })).rejects.toThrow('手帐照片素材已满24张')
  await stick({ imageId: 'G1' })
})

test('of each kind the last marker that names a picture is applied, once, with a line behind its reply', async () => {
  const { rt, upload, reply, character } = await start('ios')
  await upload('cat', 'sea')
  await reply('看 [[set_avatar：g 1]][[set_bg:G1]] [[set_bg:G2]][[set_bg:G9]]', '好看吗')
  await reply()
  const shown = rt.records
    .db()
    .messages.map(({ content, lookChange }) => (lookChange ? `${lookChange.kind} ${lookChange.code}` : content))
  expect(shown).toEqual(['看', 'bg G2', 'avatar G1', '好看吗'])
  await reply('[[set_bg:G2]]', '[[set_bg:G1]]')
  expect(character().selfBg?.code).toBe('G1')
})

test('a role knows what it wears by the code that the picture has now', async () => {
  const { rt, roleId, add, reply } = await start('ios')
  const worn = () => /你自己设的 .*?；/.exec(rt.prompts.buildChatPrompt(roleId, '2026-05-20', { ownChat: true }))?.[0]
  const send = (count: number) => {
    for (let at = 0; at < count; at += 1) add({ image: picture(rt.newId()) })
  }
  send(30)
  await reply('[[set_bg:C30]]')
  expect(worn()).toBe('你自己设的 C30；')
  send(1)
  expect(worn()).toBe('你自己设的 C29（换上时是 C30）；')
  send(30)
  expect(worn()).toBe('你自己设的 一张更早的图（换上时是 C30）；')
})

test('a reply that is written anew has its markers applied, however much was said elsewhere since', async () => {
  const { rt, phone, add, upload, character } = await start('ios')
  await upload('cat')
  add({ content: '换个背景' })
  add({ role: 'assistant', content: '不换' })
  for (let at = 0; at < 40; at += 1) add({ conversationId: 'group', characterId: 'group', content: '嗯' })
  rt.models.streamWithDesireTag = async () => ({ text: '好[[set_bg:G1]]', thinking: '', toolExecutions: [] }) as never
  await phone.finish(rt.turns.regenerateReply({ conversationId: 'chat', messageId: 'm2' }))
  const shown = rt.conversations
    .conversationMessages('chat')
    .map(({ content, lookChange }) => lookChange?.code ?? content)
  expect(shown).toEqual(['换个背景', '好', 'G1'])
  expect(character().selfBg?.code).toBe('G1')
})

test('the face from before a run of changes comes back, also when a change is still under way', async () => {
  const { rt, phone, roleId, upload, reply, character } = await start('ios')
  rt.roles.patchCharacter(roleId, { avatar: picture('first') })
  await upload('cat', 'sea')
  await reply('[[set_avatar:G1]]')
  await eventually(() => expect(character().avatar).toBe(picture('cat')))
  const scaled = new Promise<() => void>((asked) => {
    phone.scaleImage = (same) => new Promise((resolve) => asked(() => resolve(same)))
  })
  await reply('[[set_avatar:G2]]')
  const finishScaling = await scaled
  await phone.finish(changes.restoreSelfAvatar(rt, roleId))
  finishScaling()
  await reply()
  expect(character()).toMatchObject({ avatar: picture('first'), selfAvatar: null })
})

test.each([
  { platform: 'ios', allowed: true, told: true, kept: '嗯' },
  { platform: 'ios', allowed: false, told: false, kept: '嗯' },
  { platform: 'android', allowed: true, told: false, kept: '嗯[[set_bg:G1]]' },
] as const)('only a role that is told of markers can use them: $platform, $allowed', async (one) => {
  const { rt, phone, roleId, upload, reply, character } = await start(one.platform)
  await upload('cat')
  await phone.finish(changes.setSelfLookAllowed(rt, roleId, one.allowed))
  const prompt = (ownChat: boolean) => rt.prompts.buildChatPrompt(roleId, '2026-05-20', { ownChat })
  expect(/【换聊天背景和头像】.*\nG1：TA放进你图库/s.test(prompt(true))).toBe(one.told)
  expect(prompt(false)).not.toContain('【可用图片】')
  await reply('嗯[[set_bg:G1]]')
  expect(rt.records.db().messages[0]!.content).toBe(one.kept)
  expect(Boolean(character().selfBg)).toBe(one.told)
})
