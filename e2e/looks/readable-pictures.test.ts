/*
 * Lays each test picture behind every page in turn and expects no text on it to be unreadable.
 * Each case sets up a platform and a theme, then walks through the home's tabs and the chat, with
 * more pages on iOS, and returns to the settings for the next picture. The last test puts pale
 * text over one bright spot of a theme's own scenery.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { PlatformName } from '#src/platform/phone'
import { openFromHome } from '../chatting'
import { journey } from '../journey'
import { chooseFile, openLookSettings, PICTURES, pictureFile, unreadableTexts } from '../own-pictures'
import { type StoredChat, storeChats } from '../stored-chats'

/**
 * Mixes the kinds of lines a chat can show, thinking and an event among them, as each may have a
 * text colour of its own.
 */
const TALK: StoredChat['messages'] = [
  { content: '今天下班路过河边，风很大。' },
  { content: '那你有没有把围巾戴好？我记得你总是忘。', thinking: '她怕冷。' },
  { content: '戴了，是你挑的那条。' },
  { event: true, eventLabel: '你拍了拍 林深' },
  { role: 'assistant', content: '那就好。回来的路上慢一点，我把灯给你留着，汤也还温着。' },
]

const reads = async (page: Page, where: string) => {
  // Polled, as colours may still be settling after a change of page. The list itself is compared,
  // so a failure names the texts along with the place.
  await expect.poll(() => unreadableTexts(page), { message: where }).toEqual([])
  if (process.env.SHOTS) await page.screenshot({ path: `test-results/shots/${where.replaceAll(' ', '-')}.png` })
}

const toTab = (page: Page, tab: string) => page.locator(`[data-home-page=${tab}]`).click()

/**
 * Goes to a fixed position and not by a distance, so 0 is the top wherever the element stood
 * before.
 */
const scrollBy = (page: Page, selector: string, top: number) =>
  page.locator(selector).evaluate((element, top) => element.scrollTo({ top }), top)

const putEverywhere = async (page: Page, file: Awaited<ReturnType<typeof pictureFile>>) => {
  const rows = page.locator('#look-backgrounds .look-row', { hasText: '选图片' })
  // A snapshot of the background entries in localStorage, without the palette ones, which could
  // change apart from the picture itself.
  const stored = () =>
    page.evaluate(() => JSON.stringify(Object.entries(localStorage).filter(([key]) => /_bg_(?!palette)/.test(key))))
  // The rows must all be there before they are listed, since all() does not wait.
  await expect.poll(() => rows.count()).toBe(4)
  for (const row of await rows.all()) {
    // Taken anew for each row: the next file is chosen only after the last one has changed the
    // storage, so two of them never overlap.
    const before = await stored()
    await chooseFile(row, file)
    await expect.poll(async () => (await stored()) !== before).toBe(true)
  }
}

const CASES: [PlatformName, theme: string][] = [
  ['web', 'minimal'],
  ['android', 'dusk'],
  ['ios', 'minimal'],
  ['ios', 'glassnight'],
]

for (const [platform, theme] of CASES) {
  journey(`in ${theme}, words read on any picture`, platform, async ({ start }) => {
    const page = await start()
    await page.emulateMedia({ reducedMotion: 'reduce' })
    await storeChats(page, [{ role: { name: '林深' }, title: '河边的风', messages: TALK }])
    await openLookSettings(page)
    // Comes before the slider, which is set under the chosen theme. The scales run opposite ways:
    // 100 on iOS is full transparency, while 20 elsewhere is a low opacity.
    await page.locator(`[data-home-theme=${theme}]`).click()
    // The thinnest cards there are.
    if (theme !== 'minimal')
      await page.getByLabel(platform === 'ios' ? '透明程度' : '卡片透明度').fill(platform === 'ios' ? '100' : '20')
    if (theme === 'glassnight') await page.locator('#ios-bg-tint-toggle').check()

    for (const picture of PICTURES) {
      const on = `${platform} ${theme} ${picture}`
      await putEverywhere(page, await pictureFile(page, picture))
      // Choosing files has scrolled the settings down, so they go back to the top before the text
      // there is judged.
      await scrollBy(page, '#home-settings-full', 0)
      if (platform === 'ios') await reads(page, `${on} settings`)
      await page.locator('#home-settings-full-back').click()
      await reads(page, `${on} mine`)
      await toTab(page, 'home-touch')
      await scrollBy(page, '#home-touch', 400)
      await reads(page, `${on} touch`)
      if (platform === 'ios') {
        await page.locator('#home-roster-entry').click()
        await reads(page, `${on} roster`)
        await page.locator('.home-role .icon-button').click()
        await page.getByText('资料设置').click()
        await reads(page, `${on} role`)
        await page.locator('#home-detail-back').click()
        await page.locator('#home-roster-back').click()
      }
      await toTab(page, 'home-ear')
      await reads(page, `${on} ear`)
      const inks = await page.locator('.ear-w').evaluateAll((cards) => cards.map((card) => card.dataset.iosInk))
      // The cards lie on the same picture and must agree on one ink; an empty page of cards passes
      // as well, with a set of size 0.
      expect(new Set(inks).size, `inks of the cards on ${on}`).toBeLessThan(2)
      if (platform === 'ios') {
        await page.locator('.ear-w [data-act=all]').click()
        await reads(page, `${on} recent`)
        await page.locator('#ios-recent-back').click()
      }
      await openFromHome(page)
      await page.getByText('汤也还温着').last().waitFor()
      await reads(page, `${on} chat`)
      await page.locator('#btn-home').click()
      // Leaves the page where the loop began, with the settings open for the next picture.
      await openLookSettings(page)
    }
  })
}

journey('words read where they scroll over the lamp of the lighthouse', 'web', async ({ start }) => {
  const page = await start()
  await openLookSettings(page)
  await page.getByRole('button', { name: '深海雾夜' }).click()
  await page.locator('#home-settings-full-back').click()
  await toTab(page, 'home-ear')
  // The palest text of the home, laid right across the lamp.
  await page.evaluate(() => {
    const line = Object.assign(document.createElement('p'), { className: 'small', textContent: '灯'.repeat(32) })
    // Fixed to the window, so the text stays at the lamp's height however the page is scrolled,
    // and nowrap keeps its 32 characters in one row across it.
    line.style.cssText = 'position: fixed; top: 122px; left: 0; white-space: nowrap'
    document.querySelector('#home-ear')!.append(line)
  })
  await reads(page, 'over the lamp')
})
