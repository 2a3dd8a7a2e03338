/*
 * Checks where a chosen picture is stored, who wears it and what is left after a failure. Files go
 * in through the settings rows or straight through the page's own functions, and the results are
 * read back from computed styles, localStorage or the pixels of the stored blob. Failures are made
 * by replacing storage methods on their prototypes inside the page. A reload would bring the real
 * methods back, so they are replaced only after the page has loaded for the last time.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type {} from '#src/ui/pictures/theme-bg'
import { openFromHome, words } from '../chatting'
import { journey, statusBarOf, waitForHome } from '../journey'
import { chooseFile, openLookSettings, pictureFile } from '../own-pictures'
import { toast } from '../steps'
import { storeChats } from '../stored-chats'

const TWO_ROLES = ['林深', '乔'].map((name) => ({
  role: { name },
  messages: [{ content: '在吗' }, { content: '在。' }],
}))

/**
 * The first is refused for its type. The second claims to be a PNG and fails only when its bytes
 * are decoded, so the two lead to different messages.
 */
const NO_PICTURES = {
  text: { name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('words') },
  broken: { name: 'a.png', mimeType: 'image/png', buffer: Buffer.from('no picture') },
}

/** By its path: so many bytes would take long to hand over. */
const hugeFile = (): string => {
  mkdirSync('test-results', { recursive: true })
  // One megabyte more than 30: 31 * 1024 * 1024 is 32,505,856 bytes, all zero. Size has to be what
  // refuses it, as the expected message speaks of size and not of an unreadable picture.
  writeFileSync('test-results/huge.png', Buffer.alloc(31 * 1024 * 1024))
  return 'test-results/huge.png'
}

/**
 * getPropertyValue also reads custom properties such as --home-bg-image, and gives an empty string
 * when one is not set.
 */
const styleOf = (page: Page, selector: string, property: string) =>
  page.locator(selector).evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), property)

const fillStorage = (page: Page) =>
  page.evaluate(() => {
    // Put on the prototype, this makes writes to localStorage and sessionStorage alike throw,
    // while reading and removing still work. It lasts until the page is loaded anew.
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })

const switchTo = (page: Page, roleId: string) => page.evaluate((id) => window.MorvikAgent.switchProfile(id), roleId)

journey('a chat picture belongs to its role and its theme', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, TWO_ROLES)
  const isDressed = async () => (await styleOf(page, '#chat', 'background-image')).includes('data:image/jpeg')
  await openLookSettings(page)
  // The wait is set up before the click resolves; awaited one after the other, the chooser could
  // open before anyone listens for it.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.locator('[data-custom-look=bg]').getByText('选图片').click(),
  ])
  // The chooser was opened for role0, and the file arrives only once role1 is current. The picture
  // must still go to role0: role1 shows nothing, and switching back shows it both in the chat and
  // in the settings.
  await switchTo(page, 'role1')
  await chooser.setFiles(await pictureFile(page, 'red', 2000, 1500))
  await toast(page, '聊天背景已更新')
  // The settings stay open over the change of role, and show what the new one wears.
  const isShownThere = async () => (await page.locator('[data-custom-look=bg] [style*="data:"]').count()) === 1
  expect([await isDressed(), await isShownThere()]).toEqual([false, false])
  await switchTo(page, 'role0')
  expect([await isDressed(), await isShownThere()]).toEqual([true, true])
  // Decodes what was really stored. The 2000 × 1500 picture is scaled by 0.64 to 1280 × 960, so
  // its longer side ends at 1280 and its proportions stay.
  const size = await page.evaluate(async () => {
    const image = Object.assign(new Image(), {
      src: localStorage.getItem('vemo_android_theme:minimal:vemo_custom_bg_role0')!,
    })
    await image.decode()
    return [image.width, image.height]
  })
  expect(size).toEqual([1280, 960])

  // 苹果白 comes twice on purpose: the picture must be gone under the other themes and return with
  // its own. The bubble colour is polled as well, so each step also shows that the theme's colour
  // reached its input.
  for (const [theme, dressed, bubble] of [
    ['山茶粉', false, '#b84a6e'],
    ['苹果白', true, '#006fe6'],
    ['花间来信', false, '#f9e0dc'],
    ['苹果白', true, '#006fe6'],
  ] as const) {
    await page.locator('#home-appearance').getByRole('button', { name: theme }).dispatchEvent('click')
    expect(await isDressed()).toBe(dressed)
    await expect.poll(() => page.getByLabel('我的气泡颜色').inputValue()).toBe(bubble)
  }
  // Deleting the role has to take its custom entries in every theme with it, so no key with
  // "custom" followed by "role0" may remain.
  await page.evaluate(() => window.MorvikAgent.deleteProfile('role0'))
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => /custom.*role0/.test(key)))).toEqual([])
})

journey('what cannot be taken is told, and the old picture stays', 'web', async ({ start }) => {
  const page = await start()
  const old = `data:image/png;base64,${(await pictureFile(page, 'red', 8, 8)).buffer.toString('base64')}`
  // Written before the reload, so that the page starts with this picture already in place.
  await page.evaluate((old) => localStorage.setItem('vemo_home_bg', old), old)
  await page.reload()
  await waitForHome(page)
  await openLookSettings(page)
  // Comes after the reload, which would undo it. The first three files below are refused for what
  // they are; the white picture is a good one and fails only because nothing can be written.
  await fillStorage(page)
  const row = page.locator('[data-home-bg-row=home-touch]')
  const shown = () => styleOf(page, '[data-home-bg=home-touch]', '--home-bg-image')
  for (const [file, sentence] of [
    [NO_PICTURES.text, '请选择图片文件'],
    [NO_PICTURES.broken, '图片读取失败'],
    [hugeFile(), '图片太大了'],
    [await pictureFile(page, 'white'), '存储空间不足，没能保存。还原别的图片可以腾出空间'],
  ] as const) {
    await chooseFile(row, file)
    await toast(page, sentence)
    // Checked after every refusal, so a picture that was shown first and failed to be stored
    // afterwards would be noticed.
    expect(await shown()).toContain(old)
  }
  await row.getByText('还原').click()
  expect(await shown()).toBe('')
})

/** Runs in the page: the red of the stored picture's first pixel. */
const storedRed = async (theme?: string) => {
  const blob = await window.VemoThemeBg!.getBgBlob('mine', theme)
  // Null stands for "no picture" and must stay apart from 0, which is the red of a black one.
  if (!blob) return null
  // The canvas is a single pixel and the picture is drawn unscaled at 0, 0, so all but its top
  // left pixel falls outside.
  const pen = new OffscreenCanvas(1, 1).getContext('2d')!
  pen.drawImage(await createImageBitmap(blob), 0, 0)
  return pen.getImageData(0, 0, 1, 1).data[0]
}

journey('a background is set and undone as a whole, or not at all', 'ios', async ({ start }) => {
  const page = await start()
  await expect.poll(() => statusBarOf(page)).toEqual({ style: 'LIGHT' })
  await openLookSettings(page)
  const row = page.locator('#look-backgrounds [data-bg-kind=mine]')
  await chooseFile(row, await pictureFile(page, 'black'))
  // Black has a red of 0 and white one of 255, so this number tells which of the two is stored for
  // the rest of the test.
  await expect.poll(() => page.evaluate(storedRed, undefined)).toBe(0)
  await page.locator('#home-settings-full-back').click()
  await expect.poll(() => statusBarOf(page)).toEqual({ style: 'DARK' })

  const white = await pictureFile(page, 'white')
  // The bytes cross into the page as a plain array of numbers and become a Blob there. What
  // setBgFromBlob resolves to stays in the page behind a handle, to be given back to undoBg
  // unchanged.
  const setWhite = () =>
    page.evaluateHandle(
      (bytes) => window.VemoThemeBg!.setBgFromBlob('mine', new Blob([new Uint8Array(bytes)], { type: 'image/png' })),
      [...white.buffer],
    )
  // The white picture is set under one theme and undone while another is worn. The undo must put
  // black back where the white one was set, in minimal, and leave nothing in camellia: 0 and null.
  const undo = await setWhite()
  await openLookSettings(page)
  await page.getByRole('button', { name: '山茶粉' }).click()
  expect(await page.evaluate((undo) => window.VemoThemeBg!.undoBg(undo), undo)).toBe(true)
  expect([await page.evaluate(storedRed, 'minimal'), await page.evaluate(storedRed, 'camellia')]).toEqual([0, null])
  await page.getByRole('button', { name: '苹果白' }).click()

  // An old picture that cannot be read for a moment is not written over.
  const mend = await page.evaluateHandle(() => {
    const { get } = IDBObjectStore.prototype
    // Only reads from the store called images fail; other stores go on through the kept original,
    // with this passed along.
    IDBObjectStore.prototype.get = function (key) {
      if (this.name === 'images') throw new Error('unreadable')
      return get.call(this, key)
    }
    // The handle holds this function, which puts the real get back. Ending in null keeps the
    // prototype from being sent out of the page as a result.
    return () => Object.assign(IDBObjectStore.prototype, { get }) && null
  })
  await expect(setWhite()).rejects.toThrow('unreadable')
  await mend.evaluate((mend) => mend())

  await chooseFile(row, NO_PICTURES.text)
  await toast(page, '请选择图片文件')
  await chooseFile(row, NO_PICTURES.broken)
  await toast(page, '图片没能保存')
  await fillStorage(page)
  // Setting the picture with storage full must reject as a whole: the black one is still there
  // after it, as after the failed read and the two bad files.
  await expect(setWhite()).rejects.toThrow('存储空间不足')
  expect(await page.evaluate(storedRed, undefined)).toBe(0)

  // Storage is still full here, so applying to all themes can only be a preview, and the toast
  // must not claim that it was synchronised.
  await page.getByText('应用到所有主题').click()
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByText('当前为临时预览').waitFor()
  expect(await page.locator('#home-toast').textContent()).not.toContain('已同步')
})

journey('old pictures and the role’s own are there when the boot screen goes', 'ios', async ({ start }) => {
  const page = await start()
  const image = `data:image/png;base64,${(await pictureFile(page, 'red', 8, 8)).buffer.toString('base64')}`
  await page.evaluate((image) => {
    // Makes the storage look as it did before the migration: no flag, and the home picture under
    // its old key.
    localStorage.removeItem('vemo_ios_theme_bg_migrated_v2')
    localStorage.setItem('vemo_home_bg', image)
  }, image)
  await storeChats(page, [
    { role: { name: '林深', selfBg: { code: 'G1', source: 'gallery', image, setAt: 1 } }, messages: [] },
  ])
  // Attached is enough: the class tells that the picture is there, whether or not its element can
  // be seen at the moment.
  await page.locator('#ios-theme-home-bg-touch.has-picture').waitFor({ state: 'attached' })
  await page.locator('body.ios-chat-has-bg').waitFor()
  await page.locator('[data-home-page=home-touch]').click()
  await page.locator('#home-roster-entry').click()
  await page.locator('#home-roster.active').waitFor()
  // getAttribute fails when several elements match, so this also shows that exactly one background
  // is active behind the roster.
  expect(await page.locator('.ios-bg-active').getAttribute('data-bg-kind')).toBe('touch')
  await page.locator('#home-roster-back').click()

  await openLookSettings(page)
  await page.locator('#ios-bg-tint-toggle').check()
  // The accent must be taken from the red picture: red in the two hundreds, green and blue with
  // two digits each. A colour such as rgb(214, 48, 41) fits.
  expect(await styleOf(page, '#composer', '--t-accent-fill')).toMatch(/^rgb\(2\d\d, \d\d, \d\d\)$/)
  await page.locator('#ios-self-bg-hint', { hasText: '林深 自己设置了背景' }).getByRole('button').click()
  await page.locator('body:not(.ios-chat-has-bg)').waitFor()
  await page.locator('#ios-self-bg-hint').waitFor({ state: 'detached' })
})

journey('a role’s new background hides no end, and moves nobody who reads further up', 'ios', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '林深' }, messages: words(60) }])
  await openFromHome(page)
  const row = page.locator('[data-msg-id=chat0-30]')
  await page.waitForFunction('document.querySelector("#chat").scrollTop > 0')
  // While the page slides in, the browser keeps nobody's place.
  await page.locator('body:not(.vemo-nav-anim)').waitFor()
  // A finger on the list ends its way to the newest message.
  await page.locator('#chat').dispatchEvent('touchstart')
  const image = `data:image/png;base64,${(await pictureFile(page, 'red', 8, 8)).buffer.toString('base64')}`
  const wear = async (image: string) => {
    await page.evaluate((image) => {
      // As when the reply is drawn with it, the page is laid out before the next frame.
      new MutationObserver(() => document.body.scrollHeight).observe(document.body, { attributeFilter: ['class'] })
      // An empty string takes the background off, any other puts it on as the role's own.
      const selfBg = image ? ({ code: 'G1', source: 'gallery', image, setAt: 1 } as const) : null
      return window.MorvikAgent.saveSettings({ character: { selfBg } }).then(() => {})
    }, image)
    await page.locator(image ? 'body.chat-on-picture' : 'body:not(.chat-on-picture)').waitFor()
    await page.waitForTimeout(500)
  }
  await wear(image)
  // What is left to scroll below the visible part: a height of 3000, scrolled to 2400 in a window
  // of 600, leaves 0. Under 2 allows for fractions of a pixel.
  const toEnd = await page.locator('#chat').evaluate((chat) => chat.scrollHeight - chat.scrollTop - chat.clientHeight)
  expect(toEnd).toBeLessThan(2)

  // Starts again without the picture, with a message from the middle in view. Putting the picture
  // on may then move that message by less than 40 pixels, which a jump to the end would far
  // exceed.
  await wear('')
  await row.evaluate((element) => element.scrollIntoView())
  const place = async () => (await row.boundingBox())!.y
  const before = await place()
  await wear(image)
  expect(Math.abs((await place()) - before)).toBeLessThan(40)
})
