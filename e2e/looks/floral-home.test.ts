/*
 * Follows the floral home as it is put on over another theme, dresses the chat, outlasts a reload
 * and comes off, and follows the photos chosen on it. Photos are read back from their own
 * IndexedDB database, which shows whom they belong to and when they are gone. The roles differ on
 * purpose: one has a conversation and a picture that cannot be loaded, the other has no messages.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey, statusBarOf, waitForHome } from '../journey'
import { storeChats } from '../stored-chats'

const TALK = [{ content: '在吗' }, { content: '在。一直都在。' }]
const ROLES = [
  { role: { name: '沈砚', avatar: '/no-such-picture.png' }, title: '旧地图册', messages: TALK },
  { role: { name: '小满' }, messages: [] },
]

const floralTab = (page: Page, name: string) => page.locator('#fl-navigation').getByRole('button', { name }).click()

const wearFloral = async (page: Page) => {
  // Given as a string, which is evaluated in the page as an expression, so the global needs no
  // type here.
  await page.evaluate('VemoFloralHome.activate()')
  await page.locator('#fl-home-ear').waitFor()
}

journey('the floral home is worn over a theme, dresses the chat, and comes off', 'android', async ({ start }) => {
  const page = await start()
  await page.evaluate(() => localStorage.setItem('vemo_theme', 'dusk'))
  await storeChats(page, ROLES)
  expect(await page.locator('.fl-home').count()).toBe(0)
  await page.locator('.home-chat-item').click()
  await page.locator('#messages').getByText('在吗').waitFor()
  await page.evaluate('VemoFloralHome.activate()')
  // nth(1) is the second match, so this waits until at least two messages carry the floral line.
  await page.locator('#messages .fl-chat-meta').nth(1).waitFor()
  await expect.poll(() => statusBarOf(page)).toEqual({ style: 'LIGHT' })

  await page.locator('#fl-chat-nav').getByRole('button', { name: '触点' }).click()
  await page.locator('#fl-home-touch').getByText('名册').click()
  await page.locator('#home-roster-back').click()
  await floralTab(page, '耳边')

  await page.reload()
  await waitForHome(page)
  // Nothing was activated since the reload, so the floral home has to come back by itself from
  // what was stored.
  await page.locator('#fl-home-ear').waitFor()
  await page.locator('#fl-home-ear .fl-chat').getByText('在。一直都在。').waitFor()
  // The role's picture leads nowhere, so the portrait must fall back to the first letter of the
  // name.
  await page.locator('.fl-portrait .fl-letter[data-letter="沈"]').waitFor()
  await page.locator('[data-action=recent]').click()
  await page.locator('#android-floral-recents').getByText('旧地图册').waitFor()
  // True tells that back was handled within the page, here by closing the list of recent chats.
  expect(await page.evaluate('VemoAndroidParity.back()')).toBe(true)
  await page.locator('#android-floral-recents').waitFor({ state: 'detached' })

  await floralTab(page, '我的')
  await page.getByRole('button', { name: '更多设置' }).click()
  await page.getByRole('button', { name: 'App 锁定' }).click()
  await page.locator('.overlay.show').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('#home-settings-full-back').click()
  await page.getByRole('button', { name: '外观主题' }).click()
  expect(await page.locator('#fl-theme-choice').getAttribute('aria-pressed')).toBe('true')
  await page.getByRole('button', { name: '深海雾夜' }).click()
  // Choosing an ordinary theme has to remove everything floral, the bar over the chat and the
  // marks of the fixed home included.
  expect(await page.locator('.fl-home, #fl-chat-nav, [data-fixed-home]').count()).toBe(0)
  await expect.poll(() => statusBarOf(page)).toEqual({ style: 'DARK' })
})

/** Runs in the page. */
const storedPhotoKeys = () =>
  new Promise((resolve) => {
    // Opened without a version, the database keeps the one it has.
    const opening = indexedDB.open('vemo-ios-floral-photos-v1')
    opening.onsuccess = () => {
      const reading = opening.result.transaction('photos').objectStore('photos').getAllKeys()
      reading.onsuccess = () => resolve(reading.result)
    }
  })

journey(
  'a page photo belongs to one role, outlasts what cannot be stored, and goes with the role',
  'ios',
  async ({ start }) => {
    const page = await start()
    await storeChats(page, ROLES)
    await wearFloral(page)
    // The file is made in the page: thirty megabytes would take long to get there.
    const choose = (type: string, content: string | number) =>
      page.locator('#fl-photo-picker input').evaluate(
        (field: HTMLInputElement, file) => {
          // A script cannot make a FileList directly; adding the file to a DataTransfer yields one
          // that the field accepts. The change event has to be sent by hand.
          const chosen = new DataTransfer()
          // A number means that many zero bytes, a string is the file's text itself.
          const bytes = typeof file.content === 'number' ? new Uint8Array(file.content) : file.content
          chosen.items.add(new File([bytes], 'photo', { type: file.type }))
          field.files = chosen.files
          field.dispatchEvent(new Event('change'))
        },
        { type, content },
      )
    // A few bytes that claim 4000 × 3000 pixels, enough to show that the photo is reduced to a
    // width of 1200.
    const wide = '<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="3000"/>'
    const photo = page.locator('.fl-portrait img[src^="blob:"]')

    await page.getByRole('button', { name: '自定义耳边照片' }).click()
    await choose('image/svg+xml', wide)
    await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1200)
    const address = await photo.getAttribute('src')

    await page.getByRole('button', { name: '自定义耳边照片' }).click()
    await page.evaluate(() => {
      // Storing fails for photos alone; every other put is passed on to the real one with its own
      // store and arguments.
      IDBObjectStore.prototype.put = new Proxy(IDBObjectStore.prototype.put, {
        apply(put, store, given) {
          if (store.name === 'photos') throw new DOMException('full', 'QuotaExceededError')
          return Reflect.apply(put, store, given)
        },
      })
    })
    // The picker was opened once for all four, so it must stay usable after each refusal. The
    // third file is a single byte over 30 MB, 31,457,281 bytes; the fourth was accepted before and
    // fails only in storing.
    for (const [type, content, sentence] of [
      ['text/plain', '信', '请选择一张图片'],
      ['image/png', 'broken', '这张图片无法读取，请换一张试试'],
      ['image/png', 30 * 1024 * 1024 + 1, '图片太大了，请选择 30 MB 以内的图片'],
      ['image/svg+xml', wide, '存储空间不足，照片没能保存'],
    ] as const) {
      await choose(type, content)
      await page.locator('#fl-photo-picker').getByText(sentence).waitFor()
    }
    expect(await photo.getAttribute('src')).toBe(address)

    // Switching while the picker is open must close it, or the next photo could go to the wrong
    // role. The key that remains names the role and the place, so role1 shows its letter instead.
    await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
    await page.locator('.fl-portrait [data-letter="小"]').waitFor()
    expect(await page.locator('#fl-photo-picker').count()).toBe(0)
    expect(await photo.count()).toBe(0)
    expect(await page.evaluate(storedPhotoKeys)).toEqual(['["role0","ear"]'])

    // Taken off first, so the photos must go with their role even while the floral home is not
    // worn.
    await page.evaluate('VemoFloralHome.deactivate()')
    await page.evaluate(() => window.MorvikAgent.deleteProfile('role0'))
    await expect.poll(() => page.evaluate(storedPhotoKeys)).toEqual([])
  },
)
