import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../journey'

/** The page takes its height a little later than the view changes. */
const heightBecomes = (page: Page, height: string) =>
  expect.poll(() => page.evaluate("document.documentElement.style.getPropertyValue('--vemo-app-height')")).toBe(height)

interface View {
  innerHeight: number
  visible: number
}

const resize = (page: Page, view: View) =>
  page.evaluate(({ innerHeight, visible }) => {
    Object.defineProperty(window, 'innerHeight', { value: innerHeight, configurable: true })
    Object.defineProperty(visualViewport, 'height', { value: visible, configurable: true })
    visualViewport!.dispatchEvent(new Event('resize'))
  }, view)

const openKeyboard = async (page: Page, view: View) => {
  await page.evaluate(() => {
    document.getElementById('home-new-chat')!.click()
    document.getElementById('input')!.focus()
  })
  await resize(page, view)
}

journey('the page ends where the keyboard begins', 'ios', async ({ start }) => {
  const page = await start()
  await heightBecomes(page, '844px')
  await openKeyboard(page, { innerHeight: 844, visible: 500 })
  await heightBecomes(page, '500px')
  expect(await page.getAttribute('body', 'class')).toContain('vemo-chat-keyboard-open')
  await page.evaluate(() => document.getElementById('input')!.blur())
  await heightBecomes(page, '844px')
  expect(await page.getAttribute('body', 'class')).not.toContain('vemo-chat-keyboard-open')
})

journey('over the keyboard a sheet shows its field and its button, which takes the tap', 'ios', async ({ start }) => {
  const page = await start()
  for (const [cell, field, button] of [
    ['home-detail-remarks', '#remark-user-to-ai', '#remarks-save'],
    ['home-agent-config', '#cfg-model', '#agent-config-save'],
  ] as const) {
    await page.locator(`#${cell}`).dispatchEvent('click')
    await page.locator(field).fill('practice')
    await resize(page, { innerHeight: 844, visible: 400 })
    const lowest = (selector: string) => page.locator(selector).evaluate((one) => one.getBoundingClientRect().bottom)
    await expect.poll(async () => Math.max(await lowest(field), await lowest(button))).toBeLessThan(400)
    await page.locator(button).tap()
    await page
      .locator('.show')
      .filter({ has: page.locator(field) })
      .waitFor({ state: 'hidden' })
    await resize(page, { innerHeight: 844, visible: 844 })
  }
})

journey('whoever writes a long page of the journal stays on its sheet', 'ios', async ({ start }) => {
  const page = await start()
  await page.locator('#home-diary').dispatchEvent('click')
  await page.getByRole('button', { name: '写一页' }).click()
  const text = page.locator('.jn-editor-text')
  await text.fill('今天下雨\n'.repeat(40))
  await resize(page, { innerHeight: 844, visible: 400 })
  await heightBecomes(page, '400px')
  await page.keyboard.type('晚安')
  await page.waitForTimeout(300)
  const sheetEnd = () => page.locator('.jn-sheet').evaluate((sheet) => sheet.getBoundingClientRect().bottom)
  await expect.poll(sheetEnd).toBe(400)
})

journey('text is as large as the iPhone’s', 'ios', async ({ start }) => {
  const page = await start()
  const sizeOfRows = () => page.evaluate(() => getComputedStyle(document.getElementById('home-agent-config')!).fontSize)
  expect(await sizeOfRows()).toBe('16px')
  for (const [system, shown] of [
    [21, '19.7647px'],
    [53, '24px'],
    [14, '16px'],
  ] as const) {
    await page.evaluate((size) => {
      const sheet = new CSSStyleSheet()
      sheet.replaceSync(`#text-size { font-size: ${size}px !important }`)
      document.adoptedStyleSheets = [sheet]
      document.dispatchEvent(new Event('visibilitychange'))
    }, system)
    expect(await sizeOfRows()).toBe(shown)
  }
})

journey('a view that shrinks for the keyboard is left to itself', 'android', async ({ start }) => {
  const page = await start()
  await openKeyboard(page, { innerHeight: 500, visible: 500 })
  await heightBecomes(page, '')
})

journey('a page laid out too high while it starts comes back to the screen', 'android', async ({ context, start }) => {
  await context.addInitScript(() => {
    Object.defineProperty(window, 'innerHeight', { value: 1688, configurable: true })
  })
  const page = await start()
  await heightBecomes(page, '846px')
  // The web view comes to its senses without a word.
  await page.evaluate(() => void Object.defineProperty(window, 'innerHeight', { value: 844 }))
  await heightBecomes(page, '844px')
})

journey('the page follows the window of a browser, also when zoomed out', 'web', async ({ start }) => {
  const page = await start()
  await page.setViewportSize({ width: 390, height: 500 })
  await heightBecomes(page, '500px')
  await openKeyboard(page, { innerHeight: 900, visible: 900 })
  await heightBecomes(page, '')
  await page.evaluate(() => document.getElementById('input')!.blur())
  await heightBecomes(page, '900px')
  await page.evaluate(() => {
    Object.defineProperty(window, 'innerHeight', { value: 1000 })
    dispatchEvent(new Event('resize'))
  })
  await heightBecomes(page, '1000px')
})
