/*
 * Runs pages of the app against a practice companion server and a practice model, through
 * friendship, server groups, the question about syncing the model interface, and drafts. The page
 * helpers mostly act inside #android-social, and logIn is the way in: it saves address and token,
 * reloads, opens the friends screen and hands back the server's own person object. The tests then
 * work from both sides, pressing buttons on the page while changing or reading the server's world
 * directly. A failure set with server.fail has to be in place before the press that is to meet it.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { type PracticeCompanionServer, startCompanionServer } from '#dev/services/companion/server'
import { startModelService } from '#dev/services/model/service'
import { connect } from '../chatting'
import { journey, waitForHome } from '../journey'
import { endPage } from '../steps'

const HOSTILE = '<img src=x onerror="throw 1">'

const screenOf = (page: Page) => page.locator('#android-social')
/**
 * A string must match the whole name, so '申请' does not also hit '发送申请'; a RegExp ignores exact and
 * suits buttons whose name carries more than the fixed words.
 */
const press = (page: Page, name: string | RegExp) => screenOf(page).getByRole('button', { name, exact: true }).click()
const field = (page: Page, name: string) => screenOf(page).getByRole('textbox', { name })
const bubble = (page: Page, text: string) => page.locator('.social-bubble', { hasText: text })
const pressBack = (page: Page) => page.evaluate(() => window.simulatedPhone!.pressBack())

const openFriends = async (page: Page) => {
  await page.locator('[data-home-page=home-touch]').click()
  await page.locator('#home-android-social-touch').click()
}

const logIn = async (page: Page, server: PracticeCompanionServer, token: string) => {
  const serverPush = { enabled: false, baseUrl: server.address, token, showPreview: false }
  // The object stays live: what the page saves later can be read from it, as with displayName
  // below.
  const person = server.social.world.person(server.account(token).id)
  await page.evaluate(async (serverPush) => {
    await window.MorvikAgent.saveSettings({ serverPush, character: { name: '沈砚', prompt: '三十四岁，修旧书。' } })
  }, serverPush)
  // A running app looks for a new token only twice a minute; one that starts answers for its roles at once.
  await page.reload()
  await waitForHome(page)
  await openFriends(page)
  return person
}

journey(
  'two people become friends, share a group, and a role of one of them answers',
  'android',
  async ({ start, startAnother, reach }) => {
    const server = await reach(await startCompanionServer())
    const model = await startModelService()
    onTestFinished(model.close)
    const [anna, ben] = await Promise.all([start(), startAnother()])
    await connect(anna, model)
    // Set before her login, so that 宝宝 would turn up in the server's displayName if the app passed
    // it on.
    await anna.evaluate(() => {
      const { userProfile } = window.MorvikAgent.getSettings()
      return window.MorvikAgent.saveSettings({ userProfile: { ...userProfile, name: '宝宝' } })
    })
    const onServer = await logIn(anna, server, 'anna')
    await logIn(ben, server, 'ben')

    await press(ben, /我的资料/)
    // Markup as a nickname has to reach Anna's screen as plain text; the count of img[src=x]
    // further down must therefore be 0.
    await field(ben, '昵称').fill(HOSTILE)
    await field(ben, '公开 ID').fill('ben_1')
    await press(ben, '保存资料')
    await ben.getByText('资料已保存，公开 ID 已更新').waitFor()

    // Saved without a change, what the roles call her stays with them, and people go on seeing her ID.
    await anna.getByText(`好友看到的名字是 ${onServer.handle}`).waitFor()
    await press(anna, /我的资料/)
    await field(anna, '公开 ID').fill('anna_1')
    await press(anna, '保存资料')
    await anna.getByText('资料已保存，公开 ID 已更新').waitFor()
    expect([
      onServer.displayName,
      await anna.evaluate(() => window.MorvikAgent.getSettings().userProfile.name),
    ]).toEqual(['anna_1', '宝宝'])
    await press(anna, '好友')

    await field(anna, '添加好友').fill('ben_1')
    await press(anna, '发送申请')
    await press(ben, '申请')
    await press(ben, '接受')
    await screenOf(anna).getByText(HOSTILE).waitFor()

    await press(anna, '群聊')
    await field(anna, '创建群聊').fill('周六的摊子')
    await press(anna, '创建')
    await press(anna, /周六的摊子/)
    await press(anna, /成员与角色/)
    await press(anna, '邀请加入')
    await press(anna, '带入群聊')
    await anna.locator('.dialog.show').getByText('取消').click()
    await press(anna, '记忆与隐私')
    await anna.locator('#gm-enable').click()
    await anna.locator('#gm-clear').waitFor()
    await pressBack(anna)

    await press(ben, '群聊')
    await press(ben, /周六的摊子/)
    await ben.getByText('2 位用户 · 1 个角色').waitFor()
    await field(ben, '消息').fill('@沈')
    await field(ben, '消息').press('Enter')
    await field(ben, '消息').pressSequentially('招牌谁来写？')
    await press(ben, '发送')
    await bubble(anna, '@沈砚 招牌谁来写？').waitFor()
    // Ben asked and the role is Anna's, yet both phones must show the answer. The .of-role filter
    // keeps Ben's own message, which also contains 沈砚, from matching.
    for (const page of [anna, ben]) {
      await page.locator('.social-message', { has: page.locator('.of-role'), hasText: '沈砚' }).waitFor()
    }
    expect(await screenOf(anna).locator('img[src=x]').count()).toBe(0)
    expect(server.requests.filter(({ route }) => route === 'PUT /v1/model-config')).toEqual([])

    await anna.reload()
    await waitForHome(anna)
    await anna.locator('[data-home-page=home-touch]').click()
    await anna.locator('#home-roster-entry').click()
    await anna.locator('#home-role-list').getByLabel('管理角色').click()
    await anna.locator('.sheet.show').getByText('删除角色').click()
    await anna.getByRole('alertdialog').getByText('TA 在好友服务器的群里可能还会说话').waitFor()
  },
)

journey("a yes to one server gives the model's key to no other", 'android', async ({ start, reach }) => {
  const first = await reach(await startCompanionServer())
  // The spread keeps this server's own world but swaps its address before reach gets it, so the
  // app sees two different servers and must ask again for the second.
  const second = await reach({ ...(await startCompanionServer()), address: 'https://other.test' })
  const model = await startModelService()
  onTestFinished(model.close)
  const page = await start()
  await connect(page, model)
  const question = page.locator('.dialog.show')
  const openOwnGroup = async (server: PracticeCompanionServer) => {
    const me = await logIn(page, server, 'anna')
    const roleId = await page.evaluate(() => window.MorvikAgent.getSettings().activeProfileId)
    const { world } = server.social
    me.characters.set(roleId, { name: '沈砚', avatar: null, persona: '', friends: new Set() })
    world.bring(world.createGroup('周六', me), { person: me, characterId: roleId })
    await press(page, '群聊')
    await press(page, /周六/)
    await question.getByText('是否同步').waitFor()
  }
  // Refused for the whole journey, so the yes given to this server ends in the notice of a failed
  // sync.
  first.fail({ route: 'PUT /v1/model-config', how: 'refuse', times: Infinity })
  await openOwnGroup(first)
  await question.getByText('同步', { exact: true }).click()
  await screenOf(page).getByText('模型接口同步失败').waitFor()
  await page.setViewportSize({ width: 360, height: 640 })
  await openOwnGroup(second)
  await page.addStyleTag({ content: 'html { text-size-adjust: 140% }' })
  // The height of the title that is cut off: 0 means that all of it shows, even on a small screen
  // with text at 140%.
  const hidden = question.locator('.title').evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)
  expect(await hidden, 'the whole question is in sight').toBe(0)
  await question.getByText('取消').click()
  await screenOf(page).getByText('你选择不同步模型接口').waitFor()
  // The no is remembered: opening the group again shows the notice, and the question returns on
  // pressing 去同步.
  await pressBack(page)
  await press(page, /周六/)
  await screenOf(page).getByText('你选择不同步模型接口').waitFor()
  await press(page, '去同步')
  await question.getByText('取消').click()
  await screenOf(page).getByText('你选择不同步模型接口').waitFor()
  expect(second.requests.filter(({ route }) => route === 'PUT /v1/model-config')).toEqual([])
})

journey('what was typed outlasts news, a failed send and a time away', 'android', async ({ start, reach }) => {
  const server = await reach(await startCompanionServer())
  const { world } = server.social
  let page = await start()
  await openFriends(page)
  await press(page, '去设置服务地址 / 令牌')
  await page.locator('#cfg-server-push-url:focus').waitFor()

  const me = await logIn(page, server, 'anna')
  await field(page, '添加好友').fill('vm_inv_')
  const ben = Object.assign(world.person('ben'), { displayName: '阿本' })
  const group = world.createGroup('周六', me, ben)
  // Seventy lines are more than the page draws at first: 第 22 句 is there from the start, 第 1 句 is
  // awaited after 加载更早消息.
  for (let n = 1; n <= 70; n++) world.sayInGroup(group, { person: ben }, `第 ${n} 句`)
  world.befriend(me, ben)
  await screenOf(page).getByText('阿本').waitFor()
  // The new friend has changed the list by now; the field must have kept its text and, as
  // input:focus demands, the cursor too.
  expect(await page.locator('input:focus').inputValue()).toBe('vm_inv_')

  await press(page, /阿本/)
  // Left unsent in the private chat until the end, where it must still be in its field after all
  // that happens in the group.
  await field(page, '消息').fill('只对你说')
  await pressBack(page)
  await press(page, '群聊')
  await press(page, /周六/)
  await bubble(page, '第 70 句').waitFor()
  const placeOf = async (text: string) => Math.round((await bubble(page, text).boundingBox())!.y)
  expect(await placeOf('第 70 句')).toBeLessThan(844)
  await screenOf(page).getByText('加载更早消息').scrollIntoViewIfNeeded()
  // Measured before older lines are put in above. A shift of less than 3 pixels means that the
  // view stayed on what was being read.
  const before = await placeOf('第 22 句')
  await press(page, '加载更早消息')
  await bubble(page, '第 1 句').waitFor()
  expect(Math.abs((await placeOf('第 22 句')) - before)).toBeLessThan(3)

  const route = `POST /v1/social/groups/${group.id}/messages`
  await field(page, '消息').fill('我来收钱')
  server.fail({ route, how: 'refuse', status: 503 })
  await press(page, '发送')
  // It may connect again a moment later.
  await screenOf(page)
    .getByText(/你写的话还留着.*会自己连上/s)
    .last()
    .waitFor()
  for (const background of [true, false]) {
    await page.evaluate((background) => window.simulatedPhone!.do('setBackground', { background }), background)
    await page.waitForFunction((hidden) => document.hidden === hidden, background)
  }
  // With the answer lost the page cannot know that the words arrived, yet the field must end up
  // empty and the group must hold 我来收钱 once, not twice.
  server.fail({ route, how: 'drop the answer' })
  await press(page, '发送')
  await expect.poll(() => field(page, '消息').inputValue()).toBe('')
  expect(group.messages.filter(({ body }) => body === '我来收钱')).toHaveLength(1)

  server.fail({ route, how: 'break down' })
  await field(page, '消息').fill('晚安')
  await press(page, '发送')
  await screenOf(page).getByText('你写的话还留着').waitFor()
  // The page ends while 晚安 is unconfirmed. After recover() the new start must show it as a bubble
  // and an empty field, with no further press on 发送.
  await endPage(page)
  server.recover()
  page = await start()
  await openFriends(page)
  await press(page, '群聊')
  await press(page, /周六/)
  await bubble(page, '晚安').waitFor()
  expect(await field(page, '消息').inputValue(), 'it has arrived').toBe('')
  // The very words just sent are a new draft now, and must not be cleared as delivered when 明天见
  // brings the talk up to date.
  await field(page, '消息').fill('晚安')
  world.sayInGroup(group, { person: ben }, '明天见')
  await bubble(page, '明天见').waitFor()
  expect(await field(page, '消息').inputValue(), 'the same words again').toBe('晚安')

  await pressBack(page)
  // Reading and sending both fail, so 晚安 is sent before the page has the group's messages. When 刷新
  // brings them, the earlier 晚安 must not pass for the new one: the draft stays.
  server.fail({ route: `GET /v1/social/groups/${group.id}/messages`, how: 'refuse', status: 422 })
  server.fail({ route, how: 'refuse' })
  await press(page, /周六/)
  await press(page, '发送')
  await screenOf(page).getByText('你写的话还留着').waitFor()
  await press(page, '刷新')
  await bubble(page, '明天见').waitFor()
  expect(await field(page, '消息').inputValue(), 'sent before the talk had come').toBe('晚安')

  await pressBack(page)
  await press(page, '好友')
  await press(page, /阿本/)
  expect(await field(page, '消息').inputValue()).toBe('只对你说')
  await pressBack(page)
  await pressBack(page)
  await screenOf(page).waitFor({ state: 'hidden' })
})
