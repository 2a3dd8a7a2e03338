/*
 * Two journeys through the map of the real world in the web app. The first has its services at
 * hand: a long press opens the form, a search fills it, and further saves update the same place.
 * The second starts without map tiles, works with a kept place all the same, and gets its tiles
 * once the network is back. Both compare the screen with `listMapPlaces`; the first also looks at
 * what the services were asked.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { startNearbyPlaces, startPlaceSearch, startTileService } from '#dev/services/maps/services'
import { journey } from '../journey'
import { button } from '../steps'
import { touches } from '../touches'

const openMap = async (page: Page) => {
  await page.getByRole('button', { name: '触点' }).click()
  await page.locator('#home-world-map').click()
  await page.locator('#world-map-page.show').waitFor()
}

const status = (page: Page, text: string) => page.locator('#place-status', { hasText: text }).waitFor()
const places = (page: Page) => page.evaluate(() => window.MorvikAgent.listMapPlaces())

journey('a long press keeps a place of the real world; what is typed is not searched for', 'web', async (app) => {
  // All three are within reach before the app starts, so its first requests already find them.
  const [tiles, search, nearby] = [
    await app.reach(await startTileService()),
    await app.reach(await startPlaceSearch()),
    await app.reach(await startNearbyPlaces()),
  ]
  const page = await app.start()
  await openMap(page)
  await page.locator('#world-map-canvas .leaflet-tile-loaded').first().waitFor()
  const fingers = await touches(page)
  await fingers.drag([200, 500], [-100, -80])
  await fingers.pinch([200, 500], 30, 120)
  await expect.poll(() => tiles.requests.some(({ ids }) => Number(ids[0]) > 4)).toBe(true)
  // Held for 900 ms without moving, the finger makes a long press, which opens the form for a
  // place.
  await fingers.press([200, 500], 900)
  await page.locator('#ov-map-places.show').waitFor()

  await page.locator('#place-search-text').pressSequentially('三里屯')
  // Typing key by key would have set off a search bound to input; only Enter may ask the service.
  expect(search.requests).toEqual([])
  await page.keyboard.press('Enter')
  await status(page, '找到 2 个结果')
  expect(await page.locator('#place-name').inputValue()).toBe('三里屯')
  await button(page, '🍸 Blue').click()
  // Two quick clicks must not keep the place twice: the list below has to hold exactly one.
  await page.locator('#place-save').dblclick()
  await status(page, '已')
  await page.locator('#place-note').fill('下雨那天')
  // While one save is under way, the button waits for it.
  const save = async () => {
    await page.locator('#place-save').click()
    return places(page)
  }
  // Each try of the poll clicks save again. That does no harm, because saving updates the place
  // already kept.
  await expect.poll(save).toMatchObject([{ name: 'Blue', category: 'bar', note: '下雨那天' }])
  await status(page, '已更新')
  await expect.poll(() => nearby.requests.length).toBe(3)

  await page.locator('#place-name').fill('另一家店')
  // Choosing a new point under a new name adds a second place with an empty note, and Blue keeps
  // its own.
  await page.locator('#place-mini-map').tap()
  await expect.poll(save).toMatchObject([
    { name: 'Blue', note: '下雨那天' },
    { name: '另一家店', note: '' },
  ])
})

journey('without a network the map says so, and a place keeps what its role wrote of it', 'web', async (app) => {
  const page = await app.start()
  // Only a text tells where it is, so the place has no coordinates until the small map is tapped
  // below.
  await page.evaluate(() => window.MorvikAgent.addMapPlace({ name: '巷口面官', locationText: '三里屯南街' }))
  await openMap(page)
  await page.getByText('现在取不到地图，连上网络后会自己补上。收藏的地点都还在。').waitFor()
  await page.locator('#world-map-places').click()
  const card = page.locator('.wm-place', { hasText: '巷口面官' })
  await card.getByText('三里屯南街').waitFor()
  await card.getByRole('button', { name: '我来过' }).click()
  await card.getByText('你来过').waitFor()
  await card.getByRole('button', { name: '编辑' }).click()
  await page.locator('#place-name').fill('巷口面馆')
  await page.locator('#place-save').click()
  await status(page, '已更新')
  expect(await places(page)).toMatchObject([{ name: '巷口面馆', locationText: '三里屯南街', lat: null, lng: null }])

  await page.locator('#place-mini-map').scrollIntoViewIfNeeded()
  await page.locator('#place-mini-map').tap()
  await page.locator('#place-save').click()
  // With 0 digits, `toBeCloseTo` accepts less than half a degree of difference: between 34.5 and
  // 35.5.
  await expect.poll(async () => (await places(page))[0]?.lat).toBeCloseTo(35, 0)

  // Until here no tiles could be had; from now on the service can answer.
  const tiles = await app.reach(await startTileService())
  await page.locator('#place-name').fill('巷口的老面馆')
  await page.keyboard.press('Escape')
  // The changed name is not saved, so Escape asks before leaving.
  await button(page, '离开').click()
  // Sent by hand, to tell the page that the network is back.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await page.locator('#world-map-notice').waitFor({ state: 'hidden' })
  expect(tiles.requests.length).toBeGreaterThan(0)
})
