/*
 * Loads the app on each platform and checks how a start deals with what it finds: another tab that
 * already has the app open, a chat left a moment ago, or chats stored by an earlier page. The
 * journeys first put that state in place, through a second page or straight in `localStorage`,
 * then load the page and look at where it ends up. `replacedSettings` reads IndexedDB directly,
 * because `getSettings` is not where the replaced text is looked for.
 */
import { expect } from 'vitest'
import { journey, waitForHome } from '../journey'
import { storeChats, textsOf } from '../stored-chats'

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('the app starts', platform, async ({ start }) => {
    await start()
  })
}

journey('a second tab waits, and goes on when the first one closes', 'web', async ({ start, visit }) => {
  const first = await start()
  const second = await visit()
  await second.locator('#boot-status', { hasText: 'Vemo 已经在另一个页面里打开了。' }).waitFor()
  // `BODY` is the active element when nothing has the focus, so five Tabs must not have found
  // anything to stop at.
  for (let tabs = 0; tabs < 5; tabs++) await second.keyboard.press('Tab')
  expect(await second.evaluate(() => document.activeElement?.tagName), 'nothing below is in reach').toBe('BODY')
  // The second tab is not reloaded; the first one's closing has to be enough to let it go on.
  await first.close()
  await waitForHome(second)
  await second.locator('#home-new-chat').click()
})

for (const [platform, resumes] of [
  ['web', true],
  ['ios', true],
  ['android', false],
] as const) {
  journey(`whoever comes back soon ${resumes ? 'is in the last chat' : 'is at home'}`, platform, async ({ start }) => {
    const page = await start()
    await storeChats(page, [{ role: { name: '林' }, messages: [{ content: '晚安' }] }])
    await page.locator('.home-chat-item').dispatchEvent('click')
    await page.locator('body:not(.vemo-home) #messages', { hasText: '晚安' }).waitFor()
    await page.reload()
    await waitForHome(page)
    // `isVisible` answers at once without waiting, so a `false` only counts after `waitForHome`.
    // On Android, the chat must not be showing then.
    expect(await page.locator('body:not(.vemo-home) #messages', { hasText: '晚安' }).isVisible()).toBe(resumes)
  })
}

journey('a tab that only waited leaves the last chat alone', 'web', async ({ start, visit }) => {
  const first = await start()
  // Kept as text and compared as text, so even the same chat written again with a new `at` would
  // be noticed.
  const last = JSON.stringify({ conv: 'chat0', inChat: true, at: Date.now() })
  await first.evaluate((text) => localStorage.setItem('vemo_last_session', text), last)
  const second = await visit()
  await second.getByText('关掉那一页').waitFor()
  // Reloading makes the waiting tab leave its page, which it must do without noting a last session
  // of its own.
  await second.reload()
  expect(await second.evaluate(() => localStorage.getItem('vemo_last_session'))).toBe(last)
})

/** Runs in the page. */
const replacedSettings = async () => {
  const opening = indexedDB.open('vemo-preferences')
  await new Promise((resolve) => {
    opening.onsuccess = resolve
  })
  const reading = opening.result.transaction('texts').objectStore('texts').get('morvik-agent-settings-v1-replaced')
  await new Promise((resolve) => {
    reading.onsuccess = resolve
  })
  // An open connection can hold up a later upgrade of the database.
  opening.result.close()
  return reading.result
}

journey('what an earlier page has stored moves in, unless somebody lives here', 'web', async ({ start }) => {
  const page = await start()
  const saveName = (name: string) =>
    page.evaluate((name) => window.MorvikAgent.saveSettings({ character: { name } }), name)
  /** The earlier page leaves a role of that name; answers whose chats are there then, and what it has still stored. */
  const comeFromEarlierPage = async (name: string) => {
    const home = page.url()
    // 'beside' is another path on the same origin, so what is put into `localStorage` there is
    // what the app will find.
    await page.goto(new URL('beside', home).href)
    await page.evaluate(
      (texts) => {
        for (const [key, text] of Object.entries(texts)) localStorage.setItem(`CapacitorStorage.${key}`, text)
      },
      textsOf([{ role: { name }, messages: [{ content: `我是${name}` }] }]),
    )
    await page.goto(home)
    await waitForHome(page)
    // Texts that have moved in are gone from these keys: 0 left means taken over, 3 means left
    // alone.
    const stored = await page.evaluate(() => Object.keys(localStorage).filter((key) => /^CapacitorStorage/.test(key)))
    return [await page.locator('.home-chat-item').allInnerTexts(), stored.length]
  }
  // A first start that found nothing has left settings all the same.
  await saveName('空')
  // So far there are settings but no chats, which does not count as living here, and the earlier
  // role moves in.
  expect(await comeFromEarlierPage('林深')).toEqual([[expect.stringContaining('林深')], 0])
  expect(await page.evaluate(replacedSettings), 'what was said to the empty page is kept').toContain('"空"')
  await saveName('林深深')
  // Now there is a chat, so the next earlier page is not let in: the list still shows the renamed
  // role, and the three texts stay where they were.
  expect(await comeFromEarlierPage('乔木')).toEqual([[expect.stringContaining('林深深')], 3])
})
