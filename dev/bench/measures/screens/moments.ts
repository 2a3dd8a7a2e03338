/*
 * Times two things against a store that holds 100 posts of nine inline pictures: opening the
 * moments, and one save. Both go through startWithPosts, which moves a page to a host name of its
 * own, seeds IndexedDB there, then loads the app on the same origin and waits for it to settle. A
 * flag in localStorage outlives the page, so the second measure of a run finds the posts already
 * stored.
 */
import type { Page } from 'playwright-core'
import { busyTime, textCost } from '../../main-thread'
import type { Bench, Measure } from '../../measure'
import { saveData } from '../../steps'

/** Runs in the page: the bench's records, and 100 posts of nine photographs that differ in their address. */
const storePosts = async () => {
  if (localStorage.getItem('stored')) return
  const texts: Record<string, string> = await (await fetch('/records.json')).json()
  const bytes = new Uint8Array(await (await fetch('/pictures/harbour.jpg')).arrayBuffer())
  // btoa takes one character per byte, so the bytes are turned into characters one by one; a
  // single String.fromCharCode call with the whole picture spread out could exceed the limit on
  // arguments.
  const photograph = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
  const moments = Array.from({ length: 100 }, (_, at) => ({
    id: `moment_${at}`,
    authorId: `profile_${at % 8}`,
    content: '把十月捡到的好东西放在一起。',
    images: Array.from({ length: 9 }, (_, place) => `data:image/jpeg;n=${at}-${place};base64,${photograph}`),
    createdAt: at + 1,
    likes: ['user', 'profile_1'],
    comments: [1, 2, 3].map((role) => ({ id: `${at}-${role}`, authorId: `profile_${role}`, content: '留一片给我。' })),
  }))
  texts['morvik-agent-db-v1'] = JSON.stringify({ ...JSON.parse(texts['morvik-agent-db-v1']!), moments })
  const opening = indexedDB.open('vemo-preferences')
  opening.onupgradeneeded = () => opening.result.createObjectStore('texts')
  await new Promise((resolve) => opening.addEventListener('success', resolve))
  const change = opening.result.transaction('texts', 'readwrite')
  for (const [key, text] of Object.entries(texts)) change.objectStore('texts').put(text, key)
  await new Promise((resolve) => change.addEventListener('complete', resolve))
  // Set after the transaction has completed, so a seeding that broke off is done again at the next
  // call.
  localStorage.setItem('stored', '1')
}

/** Runs in the page. */
const openMoments = async () => {
  document.getElementById('home-moments-entry')!.click()
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector('.mp-card'))
  // The second frame begins after the first has been drawn, and the timeout then lets that frame
  // finish, so layout and painting of the cards count too.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve))))
}

/** Under another name this server has a storage of its own, so the other measures carry no pictures. */
const startWithPosts = async (bench: Bench): Promise<Page> => {
  const page = await bench.beside()
  await page.goto(page.url().replace('127.0.0.1', 'moments.localhost'))
  await page.evaluate(storePosts)
  await page.goto(page.url().replace('beside', ''))
  await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  await page.waitForTimeout(2000)
  return page
}

export const openMomentsPage: Measure = {
  what: 'opening the moments, with 100 posts of nine pictures',
  unit: 'ms',
  async run(bench) {
    const page = await startWithPosts(bench)
    const value = await busyTime(page, () => page.evaluate(openMoments))
    await page.close()
    return { value, limit: 100 }
  },
}

export const saveWithPosts: Measure = {
  what: 'one save with 100 posts of nine pictures; limit: as without them',
  unit: 'ms',
  async run(bench) {
    const { make } = await textCost(bench)
    const page = await startWithPosts(bench)
    // The first one takes the seeded text apart.
    await page.evaluate(saveData)
    const value = await busyTime(page, () => page.evaluate(saveData))
    await page.close()
    return { value, limit: 2 * make }
  },
}
