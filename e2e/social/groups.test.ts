/*
 * Follows group chats that live on the phone, through making, talking, interrupting, styling,
 * pinning and dissolving, and then through a long history and a save that fails. Both journeys
 * begin with withRoles, which stores three roles on the practice model and leaves the page at the
 * roster's list of groups; the second also hands it a ready group with messages. From there
 * openFromList enters the group, which works while the list holds a single one.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { to } from '../chatting'
import { journey, statusBarOf } from '../journey'
import { storeRecords } from '../stored-chats'

const HOSTILE = '<img src=x onerror=f()>'
const NAMES = ['沈砚', '小满', HOSTILE]

/** Three roles on the practice model, and the groups of the roster in view. */
const withRoles = async (page: Page, db: object = {}) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const provider = { type: 'deepseek', baseUrl: model.baseUrl, apiKey: 'any', model: 'practice' }
  // Ids follow the order of NAMES: role0 is 沈砚, role1 小满, and role2 the name made of markup.
  const profiles = NAMES.map((name, at) => ({ id: `role${at}`, character: { name }, provider }))
  await storeRecords(page, {
    'morvik-agent-settings-v1': JSON.stringify({ onboardingSeen: true, activeProfileId: 'role0', profiles }),
    'morvik-agent-db-v1': JSON.stringify(db),
  })
  await page.locator('[data-home-page="home-touch"]').click()
  await page.locator('#home-roster-entry').click()
  await page.locator('[data-roster-view="groups"]').click()
  return model
}

const press = (page: Page, name: string, inside = 'body') =>
  page.locator(inside).getByRole('button', { name, exact: true }).click()

const say = async (page: Page, text: string) => {
  await page.locator('#gc-input').fill(text)
  await page.locator('#gc-send').click()
}

const openFromList = (page: Page) => page.locator('#home-group-list .home-role-open').click()

/** Faster than any answer, or a save. */
const sendAndLeave = (page: Page) =>
  page.evaluate(() => {
    // Both clicks run in one go inside the page; two separate Playwright clicks would leave time
    // between them.
    for (const control of ['#gc-send', '.gc-back']) document.querySelector<HTMLElement>(control)!.click()
  })

journey('a group is made, talks, is interrupted, pinned and dissolved', 'android', async ({ start }) => {
  const page = await start()
  const model = await withRoles(page)
  await page.locator('#home-roster-add').click()
  for (const name of NAMES) await page.getByRole('checkbox', { name }).check()
  await press(page, '建群')

  const input = page.locator('#gc-input')
  await input.pressSequentially('@小')
  await input.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  expect(await input.inputValue()).toBe('@小')
  await input.press('Enter')
  await input.pressSequentially('晚上吃什么')
  await input.press('Enter')
  await page.locator('#gc-typing').waitFor({ state: 'hidden' })
  const names = await page.locator('#gc-rows .gc-name').allTextContents()
  // The role that was mentioned answers first; the others may follow in either order, hence the
  // sorted comparison. Each of the three speaks once.
  expect([names[0], [...names].sort()]).toEqual(['小满', [...NAMES].sort()])
  expect(await page.locator('#gc-rows .gc-own').innerText()).toContain('@小满 晚上吃什么')

  // Both replies break off into silence, so a turn is still open when the next words are sent or
  // 打断 is pressed.
  model.script(to('等等', { breaks: 'silence' }), to('再等等', { breaks: 'silence' }))
  // Waits until the words have reached the model. Without this, 再等等 could go out before there was
  // a turn to interrupt.
  const asked = (text: string) =>
    expect.poll(() => JSON.stringify(model.requests.filter(({ body }) => body.tools))).toContain(text)
  await say(page, '等等')
  await asked('等等')
  await say(page, '再等等')
  await asked('再等等')
  const interruptions = page.getByText('（你打断了他们）')
  // Two messages make one interruption: 再等等 cut off the answer to 等等, while its own answer is
  // still being typed. The note stands above the words that caused it.
  expect([await interruptions.count(), await page.locator('#gc-typing').isVisible()]).toEqual([1, true])
  expect(await page.locator('#gc-rows').innerText()).toMatch(/（你打断了他们）\s*再等等\s*$/)
  // Who comes back meets them as they talk on.
  await page.locator('.gc-back').click()
  await openFromList(page)
  expect(await interruptions.count()).toBe(0)
  await press(page, '打断')
  await interruptions.waitFor()

  await press(page, '设置', '#group-page')
  await page.locator('#gs-bg-file').setInputFiles('dev/portraits/shenyan.jpg')
  await page.locator('#group-page.gc-has-bg').waitFor()
  await page.locator('#gs-avatar-file').setInputFiles('dev/portraits/aning.jpg')
  await press(page, '就这个')
  // naturalWidth is 0 until a picture has loaded, so this waits for the new avatar itself and not
  // just for its element.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('#gc-head img')?.naturalWidth === 320)
  await press(page, '深色')
  await page.locator('#gs-title').fill('夜宵局')
  await page.locator('#gs-save').click()
  await page.locator('#ov-group-settings').waitFor({ state: 'hidden' })
  const statusBar = () => statusBarOf(page)
  await expect.poll(statusBar).toEqual({ style: 'DARK' })
  await page.keyboard.press('Escape')
  // The dark look belongs to the group's page; once that is left, the status bar must change back.
  await expect.poll(statusBar).toEqual({ style: 'LIGHT' })

  await press(page, '管理群聊')
  await press(page, '置顶到耳边')
  const pinned = page.locator('#home-chat-list [data-group-id]')
  await expect.poll(() => pinned.textContent()).toMatch(/夜宵局.*再等等/s)
  expect(await page.locator('[data-unread-badge^="group:"]:not([hidden])').count()).toBe(0)
  await openFromList(page)
  await input.fill('大家好')
  // Nobody is looking when the three roles answer, so their messages must add up to a badge of 3;
  // just before, no group badge was visible.
  await sendAndLeave(page)
  await page.locator('#home-group-list .badge', { hasText: '3' }).waitFor()

  await press(page, '管理群聊')
  await press(page, '解散群聊')
  await press(page, '解散')
  await page.getByText('还没有群，拉一个试试').waitFor()
  await pinned.waitFor({ state: 'detached' })
  // The background chosen above must go with the group and leave no key in localStorage.
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('group_bg')))).toEqual([])
})

journey('a long group opens at its end, and words that could not be saved come back', 'web', async ({ start }) => {
  const page = await start()
  const line = { conversationId: 'g', characterId: 'group', role: 'assistant', senderId: 'role1', senderName: '小满' }
  await withRoles(page, {
    groupChats: [{ id: 'g', title: HOSTILE, memberIds: ['role0', 'role1'] }],
    messages: Array.from({ length: 100 }, (_, at) => ({
      ...line,
      id: `m${at}`,
      content: `第 ${at} 句`,
      createdAt: at,
    })),
  })
  await openFromList(page)
  const place = async (text: string) => (await page.getByText(text, { exact: true }).boundingBox())?.y
  expect(await place('第 99 句')).toBeLessThan(844)
  await page.locator('#gc-earlier').scrollIntoViewIfNeeded()
  const before = await place('第 60 句')
  await page.locator('#gc-earlier').click()
  // After one press 80 of the 100 messages are drawn, and 第 60 句 must stand exactly where it was,
  // with no tolerance.
  expect([await place('第 60 句'), await page.locator('#gc-rows .gc-row').count()]).toEqual([before, 80])

  await page.evaluate(() => {
    // Replaced on the prototype, put now throws for each object store of this page until the page
    // is loaded anew.
    IDBObjectStore.prototype.put = () => {
      throw new Error('空间不足')
    }
  })
  await say(page, '别弄丢')
  await page.locator('.gc-event', { hasText: '空间不足' }).waitFor()
  // Words that were not saved go back into the field, and no row may claim that they were sent.
  expect([await page.locator('#gc-input').inputValue(), await page.locator('#gc-rows .gc-own').count()]).toEqual([
    '别弄丢',
    0,
  ])

  // The save fails when the page is left already.
  await sendAndLeave(page)
  await page.getByText('刚才那句没发到群里：没能保存，可能是存储空间不足').waitFor()
  await openFromList(page)
  await expect.poll(() => page.locator('#gc-input').inputValue()).toBe('别弄丢')
})
