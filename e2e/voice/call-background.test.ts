/*
 * Two Android journeys about the picture behind a call. The first chooses it during a call, keeps
 * it for one role or for all, and shows that unusable files and a full storage leave the saved one
 * alone. The second takes it from the settings and looks for it when a call comes in. `stored`
 * reads the entries straight from localStorage, and many steps are compared with what an earlier
 * one saved, so their order matters.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, openFromHome } from '../chatting'
import { journey } from '../journey'
import { pictureFile, unreadableTexts } from '../own-pictures'
import { storeChats } from '../stored-chats'

const model = await startModelService()
afterAll(() => model.close())

const ROLES = ['沈砚', '阿宁'].map((name) => ({ role: { name }, messages: [{ content: '在吗' }] }))
/**
 * Named and typed as a PNG, but its bytes are plain words, so it cannot be decoded.
 */
const BROKEN = { name: 'broken.png', mimeType: 'image/png', buffer: Buffer.from('no picture') }
/**
 * A tiny file that asks for 20,000 by 20,000 pixels: the size of the picture is too much, not that
 * of the file.
 */
const HUGE = {
  name: 'huge.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="20000" height="20000"/>'),
}

const stored = (page: Page) =>
  page.evaluate(() => Object.fromEntries(Object.entries(localStorage).filter(([key]) => key.includes('call_bg'))))
const reads = (page: Page) => expect.poll(() => unreadableTexts(page)).toEqual([])
const told = (page: Page, text: string) => page.locator('.toast', { hasText: text }).waitFor()

journey('a picture is chosen during a call; what fails leaves the old one', 'android', async ({ start }) => {
  const page = await start()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await storeChats(page, ROLES)
  await connect(page, model)
  await openFromHome(page)
  await page.locator('#btn-walkie').click()
  await page.locator('#call-subtitle').waitFor()
  const openEditor = async () => {
    await page.locator('#call-more').click()
    await page.locator('#call-menu-bg').click()
  }
  // A file just chosen is shown through a blob address, a saved picture from its stored text, so
  // this waits for the new one.
  const choose = async (file: typeof BROKEN) => {
    await page.locator('#call-bg-pick-file').setInputFiles(file)
    await page.locator('#call-bg-preview-layer[style*="blob:"]').waitFor()
  }

  await openEditor()
  await choose(await pictureFile(page, 'white', 2000, 1000))
  // The 50 set here has to come out as a blur of 15 pixels on the call below.
  await page.locator('#call-bg-blur').fill('50')
  await page.locator('#call-bg-dimming').fill('0')
  // The drag moves the picture in its frame; the stored style is checked for it further down.
  await page.locator('#call-bg-preview').dragTo(page.locator('#call-bg-presets'))
  await page.locator('#call-bg-save').click()
  await page.locator('#call-bg[style*="blur(15px)"][style*="image/jpeg"]').waitFor({ state: 'attached' })
  await page.locator('#ov-call-bg').waitFor({ state: 'hidden' })
  await reads(page)

  // The storage is read only after the editor has closed, which it does once the save has
  // succeeded.
  const save = async () => {
    await page.locator('#call-bg-save').click()
    await page.locator('#ov-call-bg').waitFor({ state: 'hidden' })
    return stored(page)
  }
  const white = await stored(page)
  expect(JSON.parse(white.vemo_call_bg_style_role0!).px).toBeLessThan(0.3)

  await openEditor()
  await page.locator('#call-bg-own').uncheck()
  const forAll = await save()
  // Saved for all, the picture leaves no entries under the role: both keys are now the global
  // ones.
  expect(Object.keys(forAll).sort()).toEqual(['vemo_call_bg_android_global', 'vemo_call_bg_style_global'])
  // The very same text moves over, so the picture loses nothing by being encoded again.
  expect(forAll.vemo_call_bg_android_global).toBe(white.vemo_call_bg_role0)

  await openEditor()
  await page.locator('#call-bg-own').check()
  await choose(await pictureFile(page, 'busy'))
  const saved = await save()
  // The role's new picture is added beside the one for all, which stays as it was.
  expect(saved).toMatchObject(forAll)
  expect(saved.vemo_call_bg_role0).not.toBe(white.vemo_call_bg_role0)

  // The picture for all is there again before anything is saved.
  const shown = () => page.locator('#call-bg-preview-layer').evaluate(({ style }) => style.backgroundImage)
  await openEditor()
  expect(await shown()).toContain(saved.vemo_call_bg_role0)
  await page.locator('#call-bg-own').uncheck()
  expect(await shown()).toContain(forAll.vemo_call_bg_android_global)
  await page.locator('#call-bg-pick-file').setInputFiles(BROKEN)
  await told(page, '图片读取失败')
  await page.locator('#call-bg-pick-file').setInputFiles(HUGE)
  await told(page, '图片太大了')
  await choose(await pictureFile(page, 'busy'))
  await page.evaluate(() => {
    // Fills the storage. Pieces begin at 4,194,304 characters and are halved whenever one is
    // refused; the last size tried is 1,024, as 512 ends the loop. The counter moves on after a
    // refusal too, so no key is written twice.
    for (let size = 2 ** 22, at = 0; size > 1000; at++) {
      try {
        localStorage.setItem(`ballast${at}`, 'x'.repeat(size))
      } catch {
        size /= 2
      }
    }
  })
  await page.locator('#call-bg-save').click()
  await told(page, '存储空间可能不足')
  // The failed save has changed neither the pictures nor their styles.
  expect(await stored(page)).toEqual(saved)

  await page.evaluate(() => window.MorvikAgent.deleteProfile('role0'))
  // Deleting the role takes its picture and style along; the filter leaves out the entries for
  // all.
  await expect.poll(async () => Object.keys(await stored(page)).filter((key) => key.includes('role0'))).toEqual([])
})

journey('the morning call rings on the picture from its settings, for one role', 'android', async ({ start }) => {
  const page = await start()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await storeChats(page, ROLES)
  await page.evaluate(() => window.MorvikAgent.saveSettings({ morningCall: { enabled: true, time: '07:30' } }))
  await page.locator('#home-possess-settings').dispatchEvent('click')
  await page.locator('#call-bg-file').setInputFiles(await pictureFile(page, 'white', 2000, 1500))
  await told(page, '来电壁纸已保存')
  // The stored text is a data URL, which `fetch` can read, so the size comes from the decoded
  // picture itself.
  const size = await page.evaluate(async () => {
    const { width, height } = await createImageBitmap(await (await fetch(localStorage.vemo_call_bg_role0)).blob())
    return [width, height]
  })
  // The 2000 by 1500 picture is kept as a square of 1280.
  expect(size).toEqual([1280, 1280])

  // Another role is active when the call comes, so the picture has to follow the caller named in
  // the event.
  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await page.evaluate(() =>
    dispatchEvent(new CustomEvent('morvik-call-incoming', { detail: { characterId: 'role0' } })),
  )
  await page.locator('#call-bg[style*="image/jpeg"]').waitFor()
  // Hovering waits until the button is visible and has stopped moving, before the texts are
  // checked.
  await page.locator('#call-accept').hover()
  await reads(page)
})
