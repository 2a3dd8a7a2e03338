/*
 * Checks how the chat and the home behave under the hand: falling snow, a kept photo, the growing
 * composer, the sheet that is dragged away, message grouping and the paper of notes. The tests use
 * the page's own controls and read back canvas pixels, element sizes and localStorage. Where a
 * plain click would not show the difference, they send touch or pointer events step by step, so
 * that something can happen between press and release.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { goHome, openFromHome, words } from '../chatting'
import { journey, waitForHome } from '../journey'
import { openLookSettings, pictureFile } from '../own-pictures'
import { storeChats } from '../stored-chats'

const store = (page: Page, key: string, value: string) =>
  page.evaluate((entry) => localStorage.setItem(...entry), [key, value] as [string, string])

const stored = (page: Page, key: string) => page.evaluate((key) => localStorage.getItem(key), key)

/** A real finger: only that shows what the browser makes of a press. */
const fingerAt = async (page: Page, x: number, y: number) => {
  // Speaks to the browser by its DevTools protocol, which only Chromium offers. The touch stays
  // down until lift is called, so the test can look at the page in between.
  const screen = await page.context().newCDPSession(page)
  await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
  return { lift: () => screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }) }
}

const canvasIsBlank = (page: Page) =>
  page.locator('#fx').evaluate(async (canvas: HTMLCanvasElement) => {
    // Two frames, one inside the other: what was asked for in the current frame has been drawn by
    // the time the second callback runs.
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
    // An untouched canvas is transparent black, zero in every byte, so a single byte other than
    // zero means that something is drawn.
    return !canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean)
  })

journey('snow falls only while it is wanted and can be seen', 'android', async ({ start }) => {
  const page = await start()
  expect(await page.locator('#fx').count()).toBe(0)
  await openLookSettings(page)
  await page.getByRole('button', { name: '雪境白' }).click()
  const pageHidden = (value: boolean) =>
    page.evaluate((value) => {
      // Shadows the browser's own value on the document. It must stay configurable, or the second
      // call, which sets it back, would throw.
      Object.defineProperty(document, 'hidden', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, value)
  const reduced = (on: boolean) =>
    page.evaluate((on) => {
      Object.assign(window, { __vemoReducedEffects: on })
      window.dispatchEvent(new Event('vemo-android-effects-changed'))
    }, on)
  // The chip's text tells the present state, so stopping means pressing the one that says 开, and
  // starting again the one that says 关.
  const chip = (stops: boolean) => page.getByText(stops ? '动效:开' : '动效:关').click()
  const floral = (on: boolean) => page.getByRole('button', { name: on ? '花间来信 · 固定主题' : '暮星夜' }).click()

  await expect.poll(() => canvasIsBlank(page)).toBe(false)
  // Each of the four takes true to stop the snow and false to let it fall again. Both directions
  // are checked, so one cause that stays stuck would spoil the next. The function's name says in a
  // failure which one it was.
  for (const stop of [pageHidden, reduced, chip, floral]) {
    await stop(true)
    expect(await canvasIsBlank(page), stop.name).toBe(true)
    await stop(false)
    expect(await canvasIsBlank(page), stop.name).toBe(false)
  }

  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.reload()
  await waitForHome(page)
  await openLookSettings(page)
  await page.getByText('动效:关').waitFor()
  // The system's wish for less motion wins over the setting without overwriting it: nothing falls
  // and the chip says off, yet the stored choice is still on.
  expect([await canvasIsBlank(page), await stored(page, 'tarsk_fx')]).toEqual([true, 'on'])
})

journey('a photo on the home outlasts bad files and a full storage, and goes when held', 'web', async ({ start }) => {
  const page = await start()
  const card = page.locator('[data-photo-space=home]')
  const choose = (file: { name: string; mimeType: string; buffer: Buffer }) => card.locator('input').setInputFiles(file)
  await choose(await pictureFile(page, 'red', 2400, 1200))
  const photo = card.getByAltText('你选择的照片')
  // Remembered to show that none of the three failures below replaces the photo.
  const source = await photo.getAttribute('src')

  await choose({ name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('hello') })
  await card.getByText('请选择 20 MB 以内的图片。').waitFor()
  await choose({ name: 'a.png', mimeType: 'image/png', buffer: Buffer.from('broken') })
  await card.getByText('未能保存照片，请试试 JPG 或 PNG 图片。').waitFor()
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    // Only writes to the photos store fail; others reach the real put with the same arguments.
    IDBObjectStore.prototype.put = function (...given) {
      if (this.name === 'photos') throw new DOMException('full', 'QuotaExceededError')
      return put.apply(this, given)
    }
  })
  await choose(await pictureFile(page, 'black'))
  await card.getByText('存储空间不足').waitFor()
  expect(await photo.getAttribute('src')).toBe(source)

  await page.reload()
  await waitForHome(page)
  // Read after a reload, so it comes from storage: the photo of 2400 × 1200 is kept at a width of
  // 1200.
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1200)
  const pick = card.getByRole('button', { name: '选择照片' })
  // On a screen as low as this, the question opens under the finger.
  await page.setViewportSize({ width: 360, height: 600 })
  const { y, height } = (await pick.boundingBox())!
  // Ten pixels above the button's lower edge, but no lower than 330: a button from 200 to 300 is
  // pressed at 290, one that ends at 400 at 330.
  const finger = await fingerAt(page, 250, Math.min(330, y + height - 10))
  const agree = page.getByRole('alertdialog').getByText('移除', { exact: true })
  await agree.waitFor()
  // The dialog opened while the finger was still down. Letting go over it must not answer it, so
  // the agreeing button is still there to be clicked.
  await finger.lift()
  await agree.click()
  await photo.waitFor({ state: 'detached' })
  // The dialog took the release of that press: the next tap is a tap all the same.
  await Promise.all([page.waitForEvent('filechooser'), pick.tap()])
})

journey("a phone's composer grows to five lines, and its sheet is dragged away", 'android', async (steps) => {
  const page = await steps.start()
  await storeChats(page, [{ role: { name: '林深' }, messages: words(2) }])
  await openFromHome(page)
  const input = page.locator('#input')
  const heightWith = async (text: string) => {
    await input.fill(text)
    return (await input.boundingBox())!.height
  }
  const touchable = () =>
    page
      .locator('#btn-mic, #send')
      .evaluateAll((all) => all.filter((one) => getComputedStyle(one).pointerEvents !== 'none').map(({ id }) => id))
  // Spaces alone are nothing to send, so the microphone and not the send button can be touched.
  // This height is the measure of one line for the rest of the test.
  const line = await heightWith('  ')
  await expect.poll(touchable).toEqual(['btn-mic'])
  // Ten line breaks make eleven lines, yet the field stops at about five: a precision of 0 lets
  // the ratio differ by less than a half.
  expect((await heightWith('字\n'.repeat(10))) / line).toBeCloseTo(5, 0)
  expect(await touchable()).toEqual(['send'])
  expect(await heightWith('字')).toBe(line)

  // As a long document does that is read while one is elsewhere.
  await goHome(page)
  await input.evaluate((field: HTMLTextAreaElement) => {
    // Setting the value from a script fires no event, so input is dispatched by hand. The chat is
    // not on screen now, and its height must be right once it is opened again.
    field.value = '一\n二\n三'
    field.dispatchEvent(new Event('input'))
  })
  await openFromHome(page)
  await expect.poll(async () => (await input.boundingBox())!.height / line).toBeCloseTo(3, 0)
  // The tap goes below three lines' worth of height, into the box around the text, and must still
  // put the cursor into the field.
  await page.locator('#composer > .line').tap({ position: { x: 200, y: 3 * line + 40 } })
  await page.locator('#input:focus').waitFor()

  await page.locator('#btn-attach').tap()
  const sheet = page.getByRole('dialog', { name: '更多' })
  expect((await sheet.getByRole('button').allTextContents()).slice(0, 3)).toEqual(['照片', '文件', '表情包'])
  const drag = async (down: number) => {
    const action = page.locator('#plus-emoji')
    for (const [type, clientY] of Object.entries({ pointerdown: 600, pointermove: 600 + down, pointerup: 600 + down }))
      await action.dispatchEvent(type, { pointerId: 7, pointerType: 'touch', clientY })
    // A browser may send a click after the release. Sending it here shows whether the drag
    // swallows it or the button under the finger acts on it.
    await action.dispatchEvent('click')
    return Promise.all(
      [sheet, page.locator('.plus-backdrop'), page.locator('#emoji-panel')].map((one) => one.isVisible()),
    )
  }
  // After 50 pixels the sheet springs back, after 90 it closes, and neither opens the emoji panel.
  // A slip of 5 pixels still counts as a tap, so the panel opens and the sheet goes.
  expect(await drag(50)).toEqual([true, true, false])
  expect(await drag(90)).toEqual([false, false, false])
  await page.locator('#btn-attach').tap()
  expect(await drag(5)).toEqual([false, false, true])
})

journey("the iPhone's chat follows its theme", 'ios', async ({ start }) => {
  const page = await start()
  await store(page, 'vemo_theme', 'glassnight')
  const reply = { role: 'assistant', content: '嗯', usage: { tin: 12, tout: 3, cacheRead: 0, cacheWrite: 0 } } as const
  await storeChats(page, [{ role: { name: '林深' }, messages: [reply, reply, reply, { role: 'user', content: '好' }] }])
  await openFromHome(page)
  const grouped = () =>
    page.locator('#messages > .msg').evaluateAll((rows) => rows.map((row) => row.matches('.ios-grouped')))
  // Three replies follow each other, then comes a message of the user. The first two are followed
  // by one from the same side and are grouped; the last of the run and the single one are not.
  await expect.poll(grouped).toEqual([true, true, false, false])
  expect(await page.locator('.rstat:visible').count()).toBe(0)
  await page.locator('#ios-show-tokens-toggle').dispatchEvent('click')
  // One for each of the three replies, which carry usage; the user's message has none.
  expect(await page.locator('.rstat:visible').count()).toBe(3)

  await page.locator('[data-home-theme=imsgblack]').dispatchEvent('click')
  expect(await page.locator('#input').getAttribute('placeholder')).toBe('iMessage信息')
  await page.getByRole('button', { name: '林深，查看详情' }).waitFor()
  await page.locator('[data-home-theme=wxdark]').dispatchEvent('click')
  expect(await page.locator('#input').getAttribute('placeholder')).toBe('说点什么…')
  await page.getByRole('button', { name: '表情', exact: true }).tap()
  await page.locator('#emoji-panel').waitFor()
})

journey('the way back counts what waits, and notes lie on the chosen paper', 'ios', async ({ start }) => {
  const page = await start()
  await store(page, 'vemo_theme', 'imsgblack')
  await store(page, 'vemo_ios_pinned_style_v1', 'dots')
  await storeChats(page, [{ role: { name: '林深' }, messages: words(6) }])
  await page.locator('#home-new-chat').click()
  await page.getByRole('button', { name: '返回，3 条未读' }).click()

  await page.locator('#home-pinned-notes').dispatchEvent('click')
  // The stored value is dots, and the choice shown as pressed for it is 默认.
  await page.getByRole('button', { name: '默认', pressed: true }).waitFor()
  await page.getByRole('button', { name: '猫猫' }).click()
  // One selector asks for both at once: the paper around is cats, and the cats choice within it is
  // pressed. It must hold in two places, not just where the choice was made.
  expect(
    await page.locator('[data-pinned-style=cats] [data-pinned-style-choice=cats][aria-pressed=true]').count(),
  ).toBe(2)
  expect(await stored(page, 'vemo_ios_pinned_style_v1')).toBe('cats')
})
