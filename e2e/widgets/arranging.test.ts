import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type {} from '#src/looks/screens/floral/floral-switch'
import type {} from '#src/widgets/screens/widget-home'
import { words } from '../chatting'
import { journey, waitForHome } from '../journey'
import { type PictureName, pictureFile, unreadableTexts } from '../own-pictures'
import { toast } from '../steps'
import { storeChats } from '../stored-chats'

/** What the home shows, in reading order. */
const kinds = (page: Page) =>
  page.locator('#ear-widgets .ear-w').evaluateAll((all) => all.map((one) => one.dataset.type).join(' '))

const middleOf = async (page: Page, selector: string) => {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

const fingerOn = async (page: Page) => {
  const browser = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: touchPoints.map((point, id) => ({ ...point, id })) })
  return {
    send,
    press: (point: { x: number; y: number }) => send('touchStart', point),
    lift: () => send('touchEnd'),
    async move(from: { x: number; y: number }, to: { x: number; y: number }) {
      for (let step = 1; step <= 10; step++) {
        const at = (a: number, b: number) => a + ((b - a) * step) / 10
        await send('touchMove', { x: at(from.x, to.x), y: at(from.y, to.y) })
        await page.waitForTimeout(20)
      }
    },
  }
}

const edit = (page: Page, action: 'done' | 'cancel') => page.locator(`[data-edit=${action}]`).tap()

journey('a finger takes a widget elsewhere, and the others make way', 'ios', async ({ start }) => {
  const page = await start()
  const finger = await fingerOn(page)
  const mood = await middleOf(page, '.ew-mood')
  await page.locator('.ew-mood').evaluate((element) => Object.assign(window, { pressed: element }))

  await finger.press(mood)
  await page.locator('.ew-held > .ew-mood').waitFor()
  // The page has made room above, but what the finger holds has not moved.
  const held = await middleOf(page, '.ew-mood')
  expect(Math.hypot(held.x - mood.x, held.y - mood.y)).toBeLessThan(3)

  const place = await middleOf(page, '.ew-diary')
  await finger.move(mood, place)
  await expect.poll(() => middleOf(page, '.ew-diary').then(({ x }) => x < 195)).toBe(true)
  await finger.lift()
  await expect.poll(() => kinds(page)).toBe('recent-chat diary mood')
  expect(
    await page.locator('.ew-mood').evaluate((element) => element === (window as { pressed?: unknown }).pressed),
  ).toBe(true)
  expect(await page.locator('.sheet.show').count()).toBe(0)
  const makeRoom = await page.evaluateHandle(() => {
    const { setItem } = Storage.prototype
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
    return () => void Object.assign(Storage.prototype, { setItem })
  })
  await edit(page, 'done')
  await toast(page, '存储空间不足，没能保存')
  await makeRoom.evaluate((makeRoom) => makeRoom())
  await edit(page, 'done')
  await toast(page, '首页已保存')
  await page.reload()
  await waitForHome(page)
  await expect.poll(() => kinds(page)).toBe('recent-chat diary mood')

  // A finger that moves at once only scrolls.
  const diary = await middleOf(page, '.ew-diary')
  await Promise.all([finger.press(diary), finger.send('touchMove', { ...diary, y: diary.y - 60 })])
  await page.waitForTimeout(500)
  await finger.lift()
  expect(await page.locator('.ear-editing').count()).toBe(0)
})

journey('an edit goes on, whatever comes in between', 'ios', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: words(2) }])
  const finger = await fingerOn(page)
  await finger.press(await middleOf(page, '.ew-recent-chat'))
  await page.locator('.ew-held > .ew-recent-chat').waitFor()
  // Faster than the others make way, and then at rest.
  const below = { x: 195, y: 700 }
  await finger.send('touchMove', await middleOf(page, '.ew-mood'))
  await finger.send('touchMove', below)
  await expect.poll(() => kinds(page)).toBe('recent-chat mood diary')
  const order = () =>
    page.evaluate(() =>
      window
        .VemoEarWidgets!.draft()
        ?.items.map(({ type }) => type)
        .join(' '),
    )
  await expect.poll(order).toBe('mood diary recent-chat')
  // Who looks on from outside rearranges nothing.
  await page.evaluate(() => {
    const { config, draft } = window.VemoEarWidgets!
    for (const layout of [config(), draft()!]) layout.items.reverse()
  })
  expect(await order()).toBe('mood diary recent-chat')

  // Another finger takes nothing out of this one's hand.
  const held = await middleOf(page, '.ew-recent-chat')
  await finger.send('touchStart', below, { x: 300, y: 300 })
  await finger.send('touchMove', below, { x: 300, y: 360 })
  expect(await middleOf(page, '.ew-recent-chat')).toEqual(held)
  await finger.lift()
  await expect.poll(() => kinds(page)).toBe('mood diary recent-chat')

  // As a notification does. The way back leads out of the chat, not out of the edit behind it.
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-conv-id=chat0]')!.click())
  await page.locator('body:not(.vemo-home)').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('body.vemo-home.ear-editing').waitFor()
  expect(await kinds(page)).toBe('mood diary recent-chat')

  // 取消 brings back what was removed last, but would take along the rest; so would a swipe from the edge.
  const question = page.getByRole('alertdialog', { name: '放弃本次修改？' })
  const swipeBack = async () => {
    await finger.press({ x: 5, y: 400 })
    await finger.move({ x: 5, y: 400 }, { x: 300, y: 400 })
    await finger.lift()
  }
  await page.getByLabel('移除日记').tap()
  await edit(page, 'cancel')
  await question.waitFor()
  await swipeBack()
  await question.waitFor({ state: 'hidden' })
  expect(await kinds(page)).toBe('mood recent-chat')
  await swipeBack()
  await question.getByText('放弃', { exact: true }).tap()
  await toast(page, '已取消，首页恢复成编辑前的样子')
  expect(await kinds(page)).toBe('recent-chat mood diary')

  // Nothing else would go, and the edit ends under the finger: the widget in its hand goes home by itself.
  await page.locator('.ew-pen').tap()
  await page.getByLabel('移除日记').tap()
  const mood = await middleOf(page, '.ew-mood')
  await finger.press(mood)
  await page.locator('.ew-held > .ew-mood').waitFor()
  await finger.move(mood, below)
  await page.keyboard.press('Escape')
  await page.locator('body:not(.ear-editing)').waitFor()
  expect(await page.locator('.ear-w[style*=transform]').count()).toBe(0)
  await finger.lift()
  expect(await kinds(page)).toBe('recent-chat mood diary')
})

journey('every theme has a home of its own, and what was not saved is gone', 'ios', async ({ start }) => {
  const page = await start()
  // On a busy computer the page would slide the pen away from under the finger.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const wear = (theme: string) =>
    page.evaluate((one) => {
      document.querySelector<HTMLElement>(`[data-home-theme=${one}]`)!.click()
    }, theme)
  await page.locator('.ew-pen').tap()
  await page.getByText('添加小组件').tap()
  await page.getByRole('tab', { name: '装饰' }).tap()
  await page.locator('.ew-kind', { hasText: '照片' }).tap()
  await page.getByRole('radio', { name: '大' }).tap()
  await page.getByText('添加到首页').tap()
  await toast(page, '已添加「照片」')
  await page.getByLabel('移除日记').tap()
  await edit(page, 'done')
  await expect.poll(() => kinds(page)).toBe('recent-chat mood photo')

  await page.locator('[data-home-page=home-settings]').tap()
  await page.locator('#home-settings-gear').tap()
  await page.getByText('外观', { exact: true }).tap()
  await wear('glassnight')
  await expect.poll(() => kinds(page)).toBe('recent-chat mood diary')
  await page.locator('#home-settings-full-back').tap()
  await page.locator('[data-home-page=home-ear]').tap()
  await page.locator('.ew-pen').tap()
  await page.getByLabel('移除心情').tap()
  await expect.poll(() => kinds(page)).toBe('recent-chat diary')
  await wear('minimal')
  await toast(page, '主题已切换，刚才的首页修改没有保存')
  expect(await kinds(page)).toBe('recent-chat mood photo')
  await wear('glassnight')
  expect(await kinds(page)).toBe('recent-chat mood diary')
})

/** Runs in the page: how many pictures the widgets keep. */
const keptPictures = async () => {
  const opening = indexedDB.open('vemo-ear-widgets')
  await new Promise((resolve) => {
    opening.onsuccess = resolve
  })
  const count = opening.result.transaction('assets').objectStore('assets').count()
  await new Promise((resolve) => {
    count.onsuccess = resolve
  })
  opening.result.close()
  return count.result
}

/** Runs in the page: earlier versions kept each picture so. */
const keepBlobs = async () => {
  const opening = indexedDB.open('vemo-ear-widgets')
  await new Promise((resolve) => {
    opening.onsuccess = resolve
  })
  const change = opening.result.transaction(['assets', 'renders'], 'readwrite')
  change.objectStore('renders').clear()
  const reading = change.objectStore('assets').openCursor()
  reading.onsuccess = () => {
    const { bytes, ...rest } = reading.result!.value
    reading.result!.update({ ...rest, blob: new Blob([bytes], { type: 'image/jpeg' }) })
    reading.onsuccess = null
  }
  await new Promise((resolve) => {
    change.oncomplete = resolve
  })
  opening.result.close()
}

journey('a picture stays while a layout names it, and goes with the last one', 'ios', async ({ start }) => {
  const page = await start()
  const choose = async (name: PictureName) =>
    page.locator('.ew-sheet input[type=file]').setInputFiles(await pictureFile(page, name, 2400, 1200))
  const inCropper = (name: string) => page.locator('.ew-cropper').getByRole('button', { name }).tap()
  const leaveSheet = () => page.locator('.ew-sheet').getByLabel('关闭').tap()

  await page.locator('.ew-pen').tap()
  await page.locator('.ew-mood').tap()
  await choose('red')
  await page.getByLabel('缩放').fill('2')
  await inCropper('完成')
  await page.locator('.ew-sheet .ew-bg-img').waitFor()
  await choose('busy')
  await inCropper('取消')
  await toast(page, '没有换图')
  expect(await page.evaluate(keptPictures)).toBe(2)
  await leaveSheet()
  await edit(page, 'done')
  await expect.poll(() => page.evaluate(keptPictures)).toBe(1)

  await page.reload()
  await waitForHome(page)
  const picture = page.locator('.ew-mood .ew-bg-img')
  const shownWidth = () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)
  await expect.poll(shownWidth).toBe(334)
  await page.evaluate(keepBlobs)
  await page.reload()
  await waitForHome(page)
  await expect.poll(shownWidth).toBe(334)

  // The layout that is replaced keeps its picture, since it may come back.
  await page.locator('.ew-pen').tap()
  await page.locator('.ew-mood').tap()
  await page.getByText('移除图片').tap()
  await leaveSheet()
  await edit(page, 'done')
  await toast(page, '首页已保存')
  await page.waitForTimeout(300)
  expect(await page.evaluate(keptPictures)).toBe(1)
  await page.evaluate(() => {
    const { keyFor, themeId } = window.VemoEarWidgets!
    localStorage.removeItem(keyFor('history', themeId()))
  })
  await page.locator('.ew-pen').tap()
  // 取消 comes to lie under the finger, and two quick taps count as one.
  await page.waitForTimeout(500)
  await edit(page, 'cancel')
  await expect.poll(() => page.evaluate(keptPictures)).toBe(0)

  // On a pale picture the words are dark, and read over its black half too.
  await page.locator('.ew-pen').tap()
  await page.locator('#ear-widgets .ew-mood').tap()
  await choose('half')
  await inCropper('完成')
  await leaveSheet()
  await edit(page, 'done')
  await page.locator('#ear-widgets [data-pale]').waitFor()
  // By then the card has taken its new colours.
  await page.locator('.toast.show').waitFor({ state: 'hidden' })
  // Today's weekday has a dot of its own ink under it.
  expect((await unreadableTexts(page)).filter((text) => !/^[一二三四五六日]:/.test(text))).toEqual([])
})

journey('widgets know what there is from the first moment, and after each change', 'ios', async ({ start }) => {
  const page = await start()
  await page.locator('.ear-w').first().waitFor()
  await page.evaluate(async () => {
    const { request } = window.MorvikAgent
    const date = new Date(Date.now() - 100 * 86_400_000).toISOString().slice(0, 10)
    await request('/anniversaries', { method: 'POST', body: { title: '<i>初遇</i>', date, repeat: true } })
    const [startAt, endAt] = [24, 25].map((hours) => new Date(Date.now() + hours * 3_600_000).toISOString())
    await request('/calendar-events', { method: 'POST', body: { title: '看海', startAt, endAt } })
    const { config, keyFor, themeId } = window.VemoEarWidgets!
    const items = ['anniversary', 'photo'].map((type) => ({ id: type, type, size: 's' }))
    localStorage.setItem(keyFor('layout', themeId()), JSON.stringify({ ...config(), source: 'user', items }))
  })
  await page.reload()
  await waitForHome(page)
  await page.locator('.ew-anniversary', { hasText: '<i>初遇</i>' }).waitFor()
  await page.locator('.ew-anniversary').tap()
  await page.getByLabel('删除「<i>初遇</i>」').tap()
  await page.locator('.dialog.show').getByRole('button', { name: '删除' }).tap()
  await page.getByText('还没有记下日子').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.ew-anniversary', { hasText: '还没有纪念日' }).waitFor()

  await page.locator('.ew-photo').tap()
  await page.locator('.ew-sheet').getByText('选择图片').waitFor()
  await page.keyboard.press('Escape')
  // Appointments are read for somebody who wants to see them.
  await page.getByText('添加小组件').tap()
  await page.locator('.ew-kind', { hasText: '日历' }).tap()
  await page.getByRole('radio', { name: '中' }).tap()
  await page.locator('.ew-sheet .ew-calendar', { hasText: '看海' }).waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await toast(page, '已取消，首页恢复成编辑前的样子')
  // The fixed paper home lies over all of it.
  await page.evaluate(() => window.VemoFloralHome!.activate())
  expect(await page.evaluate(() => window.VemoEarWidgets!.draft())).toBeNull()
  await page.evaluate(() => window.VemoEarWidgets!.editor!.open())
  expect(await page.locator('.ear-editing').count()).toBe(0)
})
