/*
 * Checks how the page gets on in a phone: it uses the platform and the files it finds, keeps its
 * size in a wide window, and guards its store when an older tab, a lost directory or a reload in
 * mid-save gets in the way. The store journeys share one path: change settings through
 * `MorvikAgent`, disturb the page, load it again and look at what the new page holds or says. The
 * last of them runs as 'web', where the browser itself asks before leaving.
 */
import type { CapacitorGlobal } from '@capacitor/core'
import { expect, inject } from 'vitest'
import type { PhonePlugins } from '#src/platform/plugins/index'
import { journey, waitForHome } from '../journey'

type NativeWindow = Window & { Capacitor: CapacitorGlobal & { Plugins: PhonePlugins } }

const picture = 'R0lGODlhAQABAIAAAP///wAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='
/**
 * The space and the Chinese character in the name have to survive the way from a path to an
 * address that an image can load.
 */
const file = { path: 'pictures/夜 1.png', directory: 'DATA' as never }

for (const platform of ['android', 'ios'] as const) {
  journey('the page runs in the phone it finds, whose files outlive a reload', platform, async ({ start }) => {
    const page = await start()
    await page.evaluate((given) => (window as unknown as NativeWindow).Capacitor.Plugins.Filesystem.writeFile(given), {
      ...file,
      data: picture,
      recursive: true,
    })
    await page.reload()
    await waitForHome(page)
    const seen = await page.evaluate(async (place) => {
      const { Capacitor } = window as unknown as NativeWindow
      const image = new Image()
      // A page cannot load the native address as it is, so it is converted first. `decode` rejects
      // when the image does not load, which fails the journey without an assertion.
      image.src = Capacitor.convertFileSrc((await Capacitor.Plugins.Filesystem.getUri(place)).uri)
      await image.decode()
      return Capacitor.getPlatform()
    }, file)
    expect(seen).toBe(platform)
  })
}

journey('on a wide window the phone keeps its size, and the keys are its own', 'android', async ({ context }) => {
  const page = await context.newPage()
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto(`${inject('pageUrl')}android`)
  const phone = page.frameLocator('iframe')
  await phone.locator('#vemo-boot').waitFor({ state: 'detached' })
  // Of the window's 1280 by 800, the frame takes the full height but only 390 of the width.
  expect(await phone.locator('body').evaluate(() => [innerWidth, innerHeight])).toEqual([390, 800])
  await phone.locator('#home-mood').click()
  await phone.locator('#ov-mood.show').waitFor()
  // The click is aimed at the left edge of the wide window, not at something in the frame. Escape,
  // pressed after it, must still close the overlay in there.
  await page.mouse.click(20, 400)
  await page.keyboard.press('Escape')
  await phone.locator('#ov-mood').waitFor({ state: 'hidden' })
})

journey('a phone has one page: an older tab overwrites nothing', 'ios', async ({ start }) => {
  const older = await start()
  const page = await start()
  await page.evaluate(() => window.MorvikAgent.saveSettings({ userProfile: { name: '小雨' } }))
  await older.evaluate(async () => {
    // Nothing here depends on this save settling, so it is not awaited; the 300 ms give it time to
    // do its harm if it could.
    void window.MorvikAgent.saveSettings({ onboardingSeen: true })
    await new Promise((resolve) => setTimeout(resolve, 300))
  })
  await page.reload()
  await waitForHome(page)
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().userProfile.name)).toBe('小雨')
})

journey('a store file that has gone stops the start', 'android', async ({ start }) => {
  const page = await start()
  await page.evaluate(async () => {
    // Awaited, so that the store has been written before its directory goes. The next start must
    // then tell a lost store from a first start.
    await window.MorvikAgent.saveSettings({ onboardingSeen: true })
    const { Filesystem } = (window as unknown as NativeWindow).Capacitor.Plugins
    await Filesystem.rmdir({ path: 'vemo-store', directory: 'DATA' as never, recursive: true })
  })
  await page.reload()
  await page.getByText('启动出错：本地存储文件丢失（morvik-agent-settings-v1），为避免空数据覆盖已停止。').waitFor()
})

journey('leaving in the middle of a save asks to stay, and loses nothing', 'web', async ({ start }) => {
  const page = await start()
  // Both this wait and the one for `load` begin before the reload is set off, or the events could
  // pass unheard.
  const asked = page.waitForEvent('dialog')
  // Browsers only ask those who have touched the page.
  await page.mouse.click(200, 200)
  const reloaded = page.waitForEvent('load')
  await page.evaluate(() => {
    void window.MorvikAgent.saveSettings({ userProfile: { name: '小雨' } })
    // From within the page: a command from outside may come after the save.
    setTimeout(() => location.reload())
  })
  // To accept this question is to leave, so the reload goes on and the new page has to find the
  // name.
  await (await asked).accept()
  await reloaded
  await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().userProfile.name)).toBe('小雨')
})
