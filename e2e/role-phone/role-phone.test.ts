import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import type { Character } from '#src/runtime/types'
import { connect, openByNotification } from '../chatting'
import { journey, statusBarOf } from '../journey'
import { pictureFile, unreadableTexts } from '../own-pictures'
import { toast } from '../steps'
import { storeChats } from '../stored-chats'

const HOSTILE = '"><img src=x onerror="throw 1">'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()
const view = (page: Page, name: string) => page.locator(`#phone-page.show[data-ph-view="${name}"]`).waitFor()

const openRoster = async (page: Page, role: Partial<Character>) => {
  await storeChats(page, [
    { role, messages: [{ content: '在吗' }] },
    { role: { name: '苏苏' }, messages: [] },
  ])
  await page.evaluate(() => window.MorvikAgent.saveSettings({ aiPhoneEnabled: true }))
  await page.locator('[data-home-page="home-touch"]').click()
  await page.locator('#home-roster-entry').click()
}

const typeCode = async (page: Page, code: string) => {
  for (const digit of code) await page.locator('.ph-keys button', { hasText: digit }).click()
}

journey('the passcode opens a phone, whose records are shown as text', 'web', async ({ start }) => {
  const page = await start()
  await openRoster(page, {
    name: HOSTILE,
    phonePasscode: '2580',
    phoneWallpaper: 'https://elsewhere.test/seen.png',
    phoneDiary: [{ id: 'd', content: HOSTILE, createdAt: 1 }],
    browserHistory: [{ id: 'b', title: HOSTILE, url: HOSTILE, site: '知乎', createdAt: 1 }],
  })
  await button(page, 'TA 的手机').click()
  await typeCode(page, '1111')
  await page.getByText('密码不对').waitFor()
  await page.locator('.ph-dots:not(.wrong)').waitFor()
  expect(await page.locator('#ph-home > *, .has-wallpaper').count()).toBe(0)
  await typeCode(page, '2580')

  await button(page, '知乎').click()
  expect(await page.locator('.ph-visit .text').textContent()).toBe(HOSTILE + HOSTILE)
  await page.locator('.ph-view-head button').click()

  await button(page, '日记本').click()
  await button(page, '更多操作').click()
  await button(page, '删除这一篇日记').click()
  await button(page, '删除').click()
  await view(page, 'home')
  expect(await page.locator('#ph-app-diary, #ph-app-wishlist').count()).toBe(0)

  await button(page, '外观').click()
  await page.locator('#ov-ph-appearance.show').waitFor()
  await page.keyboard.press('Escape')
  await view(page, 'home')
  await page.keyboard.press('Escape')
  await page.locator('#phone-page').waitFor({ state: 'hidden' })
})

journey('the words on the lock read on a wallpaper that is half dark', 'android', async ({ start }) => {
  const page = await start()
  const { buffer } = await pictureFile(page, 'half')
  await openRoster(page, { name: '沈砚', phoneWallpaper: `data:image/png;base64,${buffer.toString('base64')}` })
  await button(page, 'TA 的手机').click()
  await typeCode(page, '1111')
  await page.getByText('密码不对').waitFor()
  await expect.poll(() => unreadableTexts(page)).toEqual([])
})

for (const platform of ['android', 'ios'] as const) {
  journey('a heavy wallpaper comes lightened, and a long list as it is read', platform, async ({ start }) => {
    const page = await start()
    const night = Buffer.concat([readFileSync('public/phone-wallpapers/apple-blue.jpg'), Buffer.alloc(1_000_000)])
    await openRoster(page, {
      phonePasscode: '2580',
      phoneWallpaper: `data:image/jpeg;base64,${night.toString('base64')}`,
      phoneWishlist: Array.from({ length: 60 }, (_, at) => ({ id: `${at}`, content: '围巾', createdAt: at })),
    })
    const barTurns = (style: string) => expect.poll(() => statusBarOf(page)).toEqual({ style })
    await button(page, 'TA 的手机').click()
    await barTurns('DARK')
    const height = await page.locator('#phone-page[style*="blob:"]').evaluate(async ({ style }) => {
      const image = Object.assign(new Image(), { src: style.getPropertyValue('--ph-wallpaper').slice(5, -2) })
      return image.decode().then(() => image.naturalHeight)
    })
    expect(height).toBe(2048)

    await typeCode(page, '2580')
    await button(page, '心愿').click()
    await barTurns('LIGHT')
    const readOn = () =>
      page.locator('.ph-app-view').evaluate((place) => {
        place.scrollTop = place.scrollHeight
        return place.querySelectorAll('.ph-wish').length
      })
    expect(await readOn()).toBeLessThan(60)
    await expect.poll(readOn).toBe(60)
  })
}

/** Caught, the role takes its phone back; but it notices only at the event "noticed". */
const openCaughtLate = async (page: Page) => {
  const model = await startModelService()
  onTestFinished(model.close)
  model.script(({ message }) => (message.includes('被偷看了') ? { text: '不许看了！' } : undefined))
  await openRoster(page, { name: '沈砚' })
  await connect(page, model)
  await page.evaluate(() => {
    const react = window.MorvikAgent.getPhonePeekReaction
    const noticed = new Promise((resolve) => window.addEventListener('noticed', resolve))
    window.MorvikAgent.getPhonePeekReaction = (roleId) => noticed.then(() => react(roleId))
  })
}

journey('nobody who has put a phone away is thrown out of where they are by then', 'web', async ({ start }) => {
  const page = await start()
  await openCaughtLate(page)
  await button(page, '偷看 TA 的手机').click()
  await page.locator('#ph-close').click()
  await openByNotification(page, 'chat0')
  await page.locator('#input').fill('我不是故意的')
  await page.evaluate(() => window.dispatchEvent(new Event('noticed')))
  await page.locator('#peek-toast.show', { hasText: '不许看了' }).waitFor()
  await page.locator('#peek-toast:not(.show)').waitFor({ state: 'attached' })
  expect(await page.locator('#chat').isVisible()).toBe(true)
  expect(await page.locator('.toast.show', { hasText: '抢回去' }).count()).toBe(0)
})

journey('a role that snatches its phone back takes every app with it', 'android', async ({ start }) => {
  const page = await start()
  await openCaughtLate(page)
  await button(page, '偷看 TA 的手机').click()
  await toast(page, '偷看成功，今天还能偷看 4 次')

  // What the role may not write down does not come by itself.
  await button(page, '心愿').click()
  await button(page, '去允许').click()
  await page.locator('[name=add_phone_wishlist_item]').selectOption('allow')
  await page.keyboard.press('Escape')
  await page.locator('#ov-tool-config').waitFor({ state: 'hidden' })
  await page.getByText('会自己记下来').waitFor()
  await page.keyboard.press('Escape')

  await button(page, '外观').click()
  await page.getByRole('button', { name: '苹果 · Sonoma' }).click()
  await button(page, '返回小手机').click()
  await page.locator('.has-wallpaper .ph-clock[data-phone-ink="dark"]').waitFor()

  await button(page, '音乐').click()
  await page
    .locator('#ios-phone-app [accept^="audio"]')
    .setInputFiles({ name: '夜曲.live.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('x') })
  await page.getByText('夜曲.live').waitFor()
  await page.evaluate(() => window.dispatchEvent(new Event('noticed')))
  await page.locator('#peek-toast.show', { hasText: '不许看了' }).waitFor()
  // Whoever is startled finds the way out free.
  await button(page, '返回小手机').click({ trial: true })
  await toast(page, 'TA 把手机抢回去了')
  expect(await page.locator('.overlay.show').count()).toBe(0)

  await page.evaluate(async () => {
    localStorage.setItem('vemo_phone_display_role0', 'data:image/')
    await window.MorvikAgent.deleteProfile('role0')
  })
  expect(await page.evaluate(() => localStorage.getItem('vemo_phone_display_role0'))).toBeNull()
  const countTracks = () =>
    new Promise((resolve) => {
      const opening = indexedDB.open('vemo-phone-music')
      opening.onsuccess = () => {
        const counting = opening.result.transaction('tracks').objectStore('tracks').count()
        counting.onsuccess = () => resolve(counting.result)
      }
    })
  await expect.poll(() => page.evaluate(countTracks)).toBe(0)
})
