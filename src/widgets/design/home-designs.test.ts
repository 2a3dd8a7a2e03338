import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import type { ChatMessage } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import { DAY_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { HomeNotice } from '../types'
import { addHomeNotice, noticeAgeText, pendingHomeNotices } from './home-notice-rules'

const start = async (platform: PlatformName) => {
  const app = await startWithTools({ platform })
  const { rt, phone } = app
  const roleId = rt.roles.activeRoleId()
  rt.roles.patchCharacter(roleId, { name: '沈砚' })
  rt.records.db().conversations.push({ id: 'chat', characterId: roleId, updatedAt: 1 } as never)
  let heard = 0
  phone.events.on('vemo-home-design', () => {
    heard += 1
  })
  return {
    ...app,
    roleId,
    heard: () => heard,
    async reply(content: string, fields: Partial<ChatMessage> = {}) {
      const createdAt = phone.clock.now()
      const id = rt.newId()
      rt.messages.append({
        id,
        conversationId: 'chat',
        characterId: roleId,
        role: 'assistant',
        content,
        createdAt,
        ...fields,
      })
      await phone.finish(rt.records.persistDb())
      return rt.records.db().messages.find((message) => message.id === id)!
    },
    prompt: () => rt.prompts.buildChatPrompt(roleId, '2026-03-01', { ownChat: true }),
  }
}

test('a reply is stored without its markers, and asks once for what counts', async () => {
  const { rt, reply, heard, roleId } = await start('ios')
  const markers =
    '[[design_home:一]][[set_page_bg:耳边:G1]][[set_page_bg:触点:G2]][[set_page_bg:ear:G3]][[design_home:二]]'
  const stored = await reply(`改好了。${markers}`, { voiceFollowup: '听[[undo_home]]' })
  expect(stored).toMatchObject({ content: '改好了。', voiceFollowup: '听', homeDesignDone: true })
  await reply('再说一句。')
  expect(heard()).toBe(1)
  const by = { characterId: roleId, name: '沈砚', messageId: stored.id, at: stored.createdAt }
  expect(rt.homeDesigns.take()).toEqual([
    { kind: 'bg', page: 'touch', code: 'G2', ...by },
    { kind: 'bg', page: 'ear', code: 'G3', ...by },
    { kind: 'design', instruction: '二', ...by },
  ])
  expect(rt.homeDesigns.take()).toEqual([])

  await reply('谁[[undo_home]]', { characterId: 'gone' })
  expect(rt.homeDesigns.take()).toEqual([])
})

test('elsewhere a marker is a text like any other, and no role hears of the home', async () => {
  const { rt, phone, reply, prompt } = await start('android')
  expect((await reply('好[[undo_home]]')).content).toBe('好[[undo_home]]')
  expect(rt.homeDesigns.take()).toEqual([])
  expect(await phone.finish(rt.homeDesigns.noteChange({ text: '换了' }))).toBe(false)
  expect(prompt()).not.toContain('首页')
})

test('a role is told of a change until it has answered; a notice for one role is for that role only', async () => {
  const { rt, phone, reply, prompt, roleId } = await start('ios')
  const { homeDesigns } = rt
  await reply('早。')
  await phone.advance(MINUTE_MS)
  expect(await phone.finish(homeDesigns.setState('主题「苹果白」'))).toBe(true)
  expect(await phone.finish(homeDesigns.setState(' 主题「苹果白」\n'))).toBe(false)
  await phone.finish(homeDesigns.noteChange({ text: 'TA 换了主题', key: 'theme' }))
  await phone.finish(rt.roles.createProfile({ character: { name: '小满' } }))
  const other = rt.roles.activeRoleId()
  expect(await phone.finish(homeDesigns.noteChange({ text: '只跟小满说', profileId: other }))).toBe(true)
  expect(await phone.finish(homeDesigns.noteChange({ text: '谁也不在', profileId: 'gone' }))).toBe(false)
  expect(prompt()).toContain('耳边首页·现在】主题「苹果白」')
  expect(prompt()).toContain('- 刚刚：TA 换了主题')
  expect(prompt()).not.toContain('只跟小满说')
  // What it said before it was told does not count as an answer.
  await phone.finish(rt.records.persistDb())
  expect(prompt()).toContain('TA 换了主题')
  await phone.advance(MINUTE_MS)
  // This comes while the role is writing.
  await phone.finish(homeDesigns.noteChange({ text: 'TA 换了背景', key: 'bg-ear' }))
  await phone.advance(MINUTE_MS)
  await reply('新主题很衬你。')
  expect(prompt()).not.toContain('TA 换了主题')
  expect(prompt()).toContain('TA 换了背景')
  expect(rt.records.settings().homeNoticeSeen).toHaveProperty(roleId)
})

test('only a role that may change its own look gets pictures', async () => {
  const { rt, roleId } = await start('ios')
  rt.roles.patchCharacter(roleId, { lookGallery: [{ id: 'a', image: 'a.png', note: '海', addedAt: 1 }] })
  expect(rt.homeDesigns.images(roleId)).toEqual([{ code: 'G1', image: 'a.png', note: '海', source: 'gallery' }])
  rt.roles.patchCharacter(roleId, { selfLookAllowed: false })
  expect([rt.homeDesigns.images(roleId), rt.homeDesigns.images('gone')]).toEqual([[], []])
})

test('notices of one matter give way to the newest, and old ones go', () => {
  const at = (minutes: number, list: HomeNotice[], text = `${minutes}`, key = 'home-layout') =>
    addHomeNotice(list, { text, key }, minutes * MINUTE_MS)
  const texts = (list: HomeNotice[]) => list.map(({ text }) => text)
  expect(texts(at(5, at(0, [])))).toEqual(['5'])
  expect(texts(at(11, at(0, [])))).toEqual(['0', '11'])
  const many = Array.from({ length: 13 }, (_, minute) => minute).reduce(
    (list, minute) => at(minute, list, '', ''),
    at(0, []),
  )
  expect(texts(many)).toEqual(['0'])
  const full = Array.from({ length: 13 }).reduce<HomeNotice[]>(
    (list, _, minute) => at(minute, list, `${minute}`, ''),
    [],
  )
  expect([full.length, full[0]?.text, full.at(-1)?.seq]).toEqual([12, '1', 13])
  const now = 3 * DAY_MS + 5 * MINUTE_MS
  expect(texts(pendingHomeNotices(full, { profileId: 'a', now }))).toEqual(['8', '9', '10', '11', '12'])
  expect(texts(pendingHomeNotices(full, { profileId: 'a', now: now + 5 * MINUTE_MS }))).toEqual(['11', '12'])
})

test.each([
  [0.4, '刚刚'],
  [59, '59 分钟前'],
  [60, '1 小时前'],
  [60 * 23.6, '1 天前'],
])('%d minutes ago is %s', (minutes, text) => {
  expect(noticeAgeText(0, minutes * MINUTE_MS)).toBe(text)
})
