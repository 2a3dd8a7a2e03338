/*
 * Two journeys through the town map. On Android, fingers move and zoom it, its signs have to keep
 * clear of one another, and a place is visited, remembered and added. On iOS, an invitation is
 * sent while no model is connected, fails in the chat, and is asked again once there is one. The
 * small helpers find sheets, signs and status lines by their text and read the town from the app,
 * so that both what is shown and what is kept can be checked.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, to } from '../chatting'
import { journey } from '../journey'
import { button } from '../steps'
import { storeChats } from '../stored-chats'
import { touches } from '../touches'

const sheet = (page: Page, title: string) => page.locator('.ct-sheet', { hasText: title })
const sign = (page: Page, place: string) => page.locator('.ct-marker').and(page.getByLabel(place, { exact: true }))
const status = (page: Page, text: string) => page.locator('.ct-status', { hasText: text }).waitFor()
const town = (page: Page) => page.evaluate(() => window.MorvikAgent.getCityMap!())

const openTown = async (page: Page) => {
  await page.getByRole('button', { name: '触点' }).click()
  await page.locator('#home-world-map').click()
  await page.locator('.ct-map.show .ct-marker').first().waitFor()
  // It moves in.
  await page.locator('.ct-map').evaluate((map) => Promise.allSettled(map.getAnimations().map((one) => one.finished)))
}

/**
 * `toJSON` makes plain objects of the boxes, which can be passed from the page to the test.
 */
const boxesOf = (page: Page) =>
  page.locator('.ct-sign:visible').evaluateAll((signs) => signs.map((one) => one.getBoundingClientRect().toJSON()))

/** How many pairs of signs lie over one another. */
const overlaps = async (page: Page) => {
  const boxes: DOMRect[] = await boxesOf(page)
  // The comparisons are strict, so signs that merely share an edge do not count.
  const touch = (a: DOMRect, b: DOMRect) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
  // Each box meets only the later ones: three signs on one spot make 3 pairs, not 6.
  return boxes.flatMap((one, at) => boxes.slice(at + 1).filter((other) => touch(one, other))).length
}

/** The signs whose middle belongs to another place. */
const stolenSigns = (page: Page) =>
  page.locator('.ct-sign:visible').evaluateAll((signs) =>
    signs.flatMap((one) => {
      const { left, top, width, height } = one.getBoundingClientRect()
      const owner = document.elementFromPoint(left + width / 2, top + height / 2)?.closest('.ct-marker')
      // A middle that lies outside the window or on something other than a marker is not counted;
      // only another place's marker makes a sign stolen.
      return owner && !owner.contains(one) ? [one.textContent] : []
    }),
  )

journey('fingers move the town, a tap opens a place, and checking in stays private', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [] }])
  await openTown(page)
  const fingers = await touches(page)
  const office = sign(page, '公司')
  const before = (await office.boundingBox())!
  await fingers.drag([200, 500], [60, 0])
  const dragged = (await office.boundingBox())!
  // Rounded, as boxes can have fractions of a pixel. The sign has to follow the finger exactly: 60
  // to the right, nothing down.
  expect([dragged.x - before.x, dragged.y - before.y].map(Math.round)).toEqual([60, 0])
  // The fingers go from 40 to 100 pixels from the middle, 2.5 times as far, which has to bring out
  // the shop's sign.
  await fingers.pinch([200, 500], 40, 100)
  await sign(page, '便利店').waitFor()

  await button(page, '全城总览').click()
  // Eight checks: the first on the overview itself, the last after seven presses on the button.
  for (let zoom = 0; zoom < 8; zoom++) {
    expect(await overlaps(page)).toBe(0)
    expect(await stolenSigns(page)).toEqual([])
    await button(page, '放大').click()
  }
  // Each pinch brings the fingers five times closer, so the three together ask for 125 times
  // smaller. Wherever the map stops, the signs have to stay apart.
  for (let pinch = 0; pinch < 3; pinch++) await fingers.pinch([200, 450], 150, 30)
  expect(await overlaps(page)).toBe(0)
  await button(page, '全城总览').click()
  // Measured only after the overview is back, because the touch goes to coordinates and opens
  // whatever lies there.
  const { x, y, width, height } = (await sign(page, '灯塔').boundingBox())!
  await fingers.press([x + width / 2, y + height / 2])
  await sheet(page, '灯塔').waitFor()

  await page.getByLabel('公开这次打卡给角色').check()
  // The town tells of a change while the user is still choosing.
  await page.evaluate(() => window.MorvikAgent.cityAddPlace!({ name: '秘密基地' }))
  // The news of the added place must not undo the tick that the user has set but not yet used.
  expect(await page.getByLabel('公开这次打卡给角色').isChecked()).toBe(true)
  await page.getByLabel('公开这次打卡给角色').uncheck()
  await button(page, '⌖ 在这里打卡').click()
  await button(page, '✓ 你已在这里').waitFor()
  // The tick was taken away before checking in, so the visit is private.
  expect((await town(page)).visits).toMatchObject([{ actor: 'user', placeId: 'lighthouse', visibility: 'private' }])

  await button(page, '♡ 留下回忆').click()
  await page.getByLabel('回忆的名字').fill('雾')
  await page.getByLabel('回忆的内容').fill('什么也看不见，但是听得见海。')
  // With words typed but not saved, going back asks first, and the form is still there after
  // choosing to go on.
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await button(page, '继续编辑').click()
  await page.getByLabel('属于谁的回忆').selectOption({ label: '我和沈砚的共同回忆' })
  await button(page, '保存回忆').click()
  await status(page, '一起发现了：沈砚 · 私人影院、沈砚 · 露营地')

  await button(page, '地图设置与收藏').click()
  await page.getByText('添加自己的地点').click()
  await page.getByLabel('地点名称').fill('秘密基地')
  await button(page, '保存地点').click()
  // This name was taken by `cityAddPlace` above, so the form refuses it and stays open for
  // another.
  await page.locator('.ct-form-status', { hasText: '小城里已经有这个名字的地方了' }).waitFor()
  await page.getByLabel('地点名称').fill('秘密阳台')
  await button(page, '保存地点').click()
  await sheet(page, '城里的地方').waitFor()

  // The first step back closes the sheet, the second the map.
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await page.locator('.ct-sheet').waitFor({ state: 'detached' })
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await page.locator('.ct-map.show').waitFor({ state: 'detached' })
})

journey('an invitation is asked in the chat, and stays when the chat fails', 'ios', async ({ start }) => {
  const model = await startModelService()
  model.script(to('我想邀请你去海边', { text: '好，周六见。' }))
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [] }])
  // Being in the document is enough, as the page of home that leads to the town is opened only
  // afterwards.
  await page.getByText('走进我们的小城').waitFor({ state: 'attached' })
  await openTown(page)
  await page.locator('.ct-district').click()
  await page.locator('.ct-sheet').getByText('日常街区').click()
  await page.locator('.ct-district', { hasText: '日常街区' }).waitFor()
  await page.locator('.ct-presence').click()
  // The check-in comes from outside while the sheet is open, so the sheet has to renew itself.
  await page.evaluate(() => window.MorvikAgent.cityCheckin!('cafe').then(() => {}))
  await sheet(page, '此刻，在小城里').getByText('咖啡厅').waitFor()
  const said = page.locator('#messages > .me')
  // Both rounds fail in the chat, as no model is connected yet. The first invitation is cancelled,
  // so the second round makes a new one and the user's messages grow from one to two.
  for (const times of [1, 2]) {
    await page.evaluate(() => window.VemoCityMap!.open({ placeId: 'beach' }))
    // Opening a place directly drops the district chosen above.
    await page.locator('.ct-district', { hasText: '全部地点' }).waitFor()
    await button(page, '✉ 邀请沈砚').click()
    await page.getByLabel('想说的话').fill('吹吹风')
    await button(page, '发出邀请，听听他的想法').click()
    await status(page, '邀请已保存，聊天未完成：')
    // One made anew is said anew.
    await expect.poll(() => said.count()).toBe(times)
    if (times === 1) await button(page, '取消这次邀约').click()
  }

  await connect(page, model)
  await button(page, '在聊天里问问沈砚').click()
  // Both the place and the note have to reach the model, joined in one text.
  const isAsked = () => model.requests.some(({ body }) => JSON.stringify(body).includes('我想邀请你去海边。吹吹风'))
  await expect.poll(isAsked).toBe(true)
  expect(await said.count(), 'the same one is not').toBe(2)
  const invited = { placeId: 'beach', sender: 'user', note: '吹吹风' }
  // The cancelled invitation stays in the list beside the one asked again.
  expect((await town(page)).invitations).toMatchObject([invited, invited])
  await model.close()
})
