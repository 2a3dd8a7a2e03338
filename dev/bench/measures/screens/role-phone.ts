/*
 * Times the openings of a role's simulated phone, and the app's start and a chat, when the records
 * carry full lists and large wallpapers. Four of the measures share one origin, which
 * besideWithPhones seeds once from fullPhone through storePhones; openDesktop uses another origin
 * and hands the same phone to the running app. The stored texts must be there before startApp
 * loads the app. The openings on the phone go through timeToOpen, which presses a button and waits
 * for a selector.
 */
import type { Page } from 'playwright-core'
import { busyTime } from '../../main-thread'
import type { Bench, Measure } from '../../measure'
import { press } from '../../steps'

const RECORDS = ['morvik-agent-settings-v1', 'morvik-agent-db-v1']

/** Runs in the page: a phone with every list at its limit, and a wallpaper of the greatest length. */
const fullPhone = async () => {
  const bytes = new Uint8Array(await (await fetch('/phone-wallpapers/apple-purple.jpg')).arrayBuffer())
  const picture = Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')
  const entries = (count: number, fields: object) =>
    Array.from({ length: count }, (_, at) => ({ id: `${at}`, createdAt: Date.now() - at * 3_600_000, ...fields }))
  const words = (length: number) => '今天的风很轻，有句话到了嘴边又咽回去。'.repeat(50).slice(0, length)
  // The wallpaper is padded with zero bytes to 3,749,982: base64 makes 4,999,976 characters of
  // them, and the prefix of 23 brings the address to 4,999,999. The cart holds two of each of 418
  // products, numbered 1 to 118 and c0 to c299; storePhones lists products under the latter ids.
  return {
    phonePasscode: '1111',
    phoneWallpaper: `data:image/jpeg;base64,${btoa(picture.padEnd(3_749_982, '\0'))}`,
    phoneDiary: entries(200, { content: words(800) }),
    phoneWishlist: entries(200, { content: words(400) }),
    phoneMemos: entries(500, { title: words(30), content: words(3000) }),
    shopCart: Object.fromEntries(Array.from({ length: 418 }, (_, at) => [at < 118 ? at + 1 : `c${at - 118}`, 2])),
    shopHistory: Array.from({ length: 50 }, (_, at) => ({ id: `${at + 1}`, at: Date.now() })),
    browserHistory: entries(300, { title: words(60), url: 'a.example/'.repeat(12), site: '知乎' }),
  }
}

/** Runs in the page: the bench's records, with that phone for three of the roles. */
const storePhones = async (phone: object) => {
  const texts: Record<string, string> = await (await fetch('/records.json')).json()
  const settings = JSON.parse(texts['morvik-agent-settings-v1']!)
  for (const { character } of settings.profiles.slice(0, 3)) Object.assign(character, phone)
  // Object.assign has already changed the first profile in place, so this character carries the
  // phone too. The stored text thus holds the wallpaper four times, three times in the profiles
  // and once at the top.
  const character = settings.profiles[0].character
  texts['morvik-agent-settings-v1'] = JSON.stringify({ ...settings, character, aiPhoneEnabled: true })
  const aiFriendships = [1, 2, 3, 4, 5, 6, 7].map((at) => ({
    id: `friend_${at}`,
    memberIds: ['profile_0', `profile_${at}`],
  }))
  const shopProducts = Array.from({ length: 300 }, (_, at) => ({
    id: `c${at}`,
    cat: 'home',
    name: '热茶'.repeat(30),
    desc: '不限次数'.repeat(25),
    price: 1,
    emoji: '☕',
    listedBy: 'profile_1',
  }))
  texts['morvik-agent-db-v1'] = JSON.stringify({
    ...JSON.parse(texts['morvik-agent-db-v1']!),
    aiFriendships,
    shopProducts,
  })
  const opening = indexedDB.open('vemo-preferences')
  opening.onupgradeneeded = () => opening.result.createObjectStore('texts')
  await new Promise((resolve) => opening.addEventListener('success', resolve))
  const change = opening.result.transaction('texts', 'readwrite')
  for (const [key, text] of Object.entries(texts)) {
    change.objectStore('texts').put(text, key)
    // The app may rewrite what lies under its own keys; this copy keeps the full text for
    // readRecords.
    change.objectStore('texts').put(text, `whole ${key}`)
  }
  await new Promise((resolve) => change.addEventListener('complete', resolve))
  localStorage.setItem('stored', '1')
}

/** Runs in the page. */
const readRecords = async (keys: string[]) => {
  const answer = (request: IDBRequest) =>
    new Promise((resolve) => request.addEventListener('success', () => resolve(request.result)))
  const database = (await answer(indexedDB.open('vemo-preferences'))) as IDBDatabase
  for (const key of keys) {
    const text = await answer(database.transaction('texts').objectStore('texts').get(`whole ${key}`))
    // Hanging the parsed records on the window keeps them alive until the page goes elsewhere.
    Object.assign(window, { [key]: JSON.parse(text as string) })
  }
}

/** Runs in the page. */
const waitFor = async (selector: string) => {
  while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve, 20))
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve))))
}

/** Under another name this server has a storage of its own, so the other measures carry no wallpapers. */
const besideWithPhones = async (bench: Bench): Promise<Page> => {
  const page = await bench.beside()
  await page.goto(page.url().replace('127.0.0.1', 'phones.localhost'))
  if (!(await page.evaluate(() => localStorage.getItem('stored')))) {
    await page.evaluate(storePhones, await page.evaluate(fullPhone))
  }
  return page
}

const startApp = async (page: Page, query = '') => {
  await page.goto(new URL(`/${query}`, page.url()).href)
  // The wait runs inside the page, in steps of 20 ms, because startWithWallpapers times this whole
  // function and polling should add little to it.
  await page.evaluate(async () => {
    while (document.getElementById('vemo-boot')) await new Promise((resolve) => setTimeout(resolve, 20))
  })
}

const timeToOpen = async (page: Page, button: string, shown: string): Promise<number> => {
  // The pause lies outside the timing, so work left over from the step before is not counted. The
  // selector must not match before the press, or the wait would end too early.
  await page.waitForTimeout(700)
  return busyTime(page, async () => {
    await page.evaluate(press, button)
    await page.evaluate(waitFor, shown)
  })
}

/** The slowest of: the lock, the home behind it, and each of these apps. */
const slowestOpening = async (page: Page, apps: string[]): Promise<number> => {
  await page.evaluate(press, '#home-roster-entry')
  const times = [await timeToOpen(page, '[aria-label="TA 的手机"]', '.ph-keys')]
  // The passcode is 1111: three digits go in untimed, and the key pressed in the next step
  // completes it, so that step times the unlocking alone.
  await page.keyboard.type('111')
  times.push(await timeToOpen(page, '.ph-keys button', '.ph-desk'))
  for (const app of apps) {
    times.push(await timeToOpen(page, app, '.ph-app-view, #ios-phone-app.show, .trace-page.show'))
    // Closing goes untimed, and has to happen before the next round, whose wait would otherwise
    // find the old view still open.
    await page.evaluate(
      press,
      '.ph-view-head button, .shop-top button, #ios-phone-app.show [data-close], .trace-page.show [data-close]',
    )
  }
  await page.close()
  return Math.max(...times)
}

export const openPhone: Measure = {
  what: "a role's phone with full lists: the slowest of its lock, its home and its apps",
  unit: 'ms',
  async run(bench) {
    const page = await besideWithPhones(bench)
    await startApp(page)
    const apps = ['diary', 'wishlist', 'browser', 'period', 'wechat', 'alipay', 'shop'].map((app) => `#ph-app-${app}`)
    return { value: await slowestOpening(page, apps), limit: 100 }
  },
}

export const openDesktop: Measure = {
  what: "a role's phone on Android: the slowest of its lock, its desktop and the desktop's own apps",
  unit: 'ms',
  async run(bench) {
    const page = await bench.beside()
    await page.goto(page.url().replace('127.0.0.1', 'desktop.localhost'))
    await page.evaluate(() => localStorage.setItem('vemo_onboarding_seen', '1'))
    await startApp(page, '?phone=android')
    // This origin was not seeded, so the phone goes in through the app's own save. The empty then
    // keeps the result of the save from being sent back to Node.
    await page.evaluate(
      (character) =>
        window.MorvikAgent.saveSettings({ aiPhoneEnabled: true, character: character as never }).then(() => {}),
      await page.evaluate(fullPhone),
    )
    const apps = ['settings', 'music', 'calendar', 'clock', 'traces'].map((app) => `[data-target="${app}"]`)
    return { value: await slowestOpening(page, [...apps, '#ph-appearance']), limit: 100 }
  },
}

export const openPhoneChat: Measure = {
  what: "a role's phone: its chat of 3,700 messages with the user",
  unit: 'ms',
  async run(bench) {
    const page = await besideWithPhones(bench)
    await startApp(page)
    await page.evaluate(press, '#home-roster-entry')
    await timeToOpen(page, '[aria-label="TA 的手机"]', '.ph-keys')
    // Unlocking is not the subject here, so all four digits are typed at once, and the times of
    // the lock and the friends are thrown away.
    await page.keyboard.type('1111')
    await timeToOpen(page, '#ph-app-wechat', '.ph-friends')
    const value = await timeToOpen(page, '.ph-friend-open', '.ph-line')
    await page.close()
    return { value, limit: 100 }
  },
}

export const startWithWallpapers: Measure = {
  what: "the home drawn, with a 5 MB wallpaper on three roles' phones; limit: 1.5 × reading and parsing",
  unit: 'ms',
  async run(bench) {
    const page = await besideWithPhones(bench)
    const readAndParse = await busyTime(page, () => page.evaluate(readRecords, RECORDS))
    await startApp(page)
    // The first start is left out of the timing. The limit comes from the same texts on the same
    // machine, so 200 ms of reading and parsing would allow 300.
    const value = await busyTime(page, () => startApp(page))
    await page.close()
    return { value, limit: 1.5 * readAndParse }
  },
}

export const chatWithWallpapers: Measure = {
  what: "opening a chat, with a 5 MB wallpaper on three roles' phones",
  unit: 'ms',
  async run(bench) {
    const page = await besideWithPhones(bench)
    await startApp(page)
    await page.waitForTimeout(500)
    const value = await busyTime(page, () => page.evaluate(press, '.home-chat-item'))
    await page.close()
    return { value, limit: 100 }
  },
}
