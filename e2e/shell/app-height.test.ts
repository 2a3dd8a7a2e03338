import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../journey'

/** The page takes its height a little later than the view changes. */
const heightBecomes = (page: Page, height: string) =>
  expect.poll(() => page.evaluate("document.documentElement.style.getPropertyValue('--vemo-app-height')")).toBe(height)

const openKeyboard = (page: Page, view: { innerHeight: number; visible: number }) =>
  page.evaluate(({ innerHeight, visible }) => {
    document.getElementById('home-new-chat')!.click()
    document.getElementById('input')!.focus()
    Object.defineProperty(window, 'innerHeight', { value: innerHeight, configurable: true })
    Object.defineProperty(visualViewport, 'height', { value: visible, configurable: true })
    visualViewport!.dispatchEvent(new Event('resize'))
  }, view)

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
  await page.evaluate(() => {
    Object.defineProperty(window, 'innerHeight', { value: 1000 })
    dispatchEvent(new Event('resize'))
  })
  await heightBecomes(page, '1000px')
})
