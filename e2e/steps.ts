import type { Page } from 'playwright-core'
import { expect } from 'vitest'

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** It may have gone again before anybody looks; its words stay until the next one. */
export const toast = (page: Page, text: string) => page.locator('.toast', { hasText: text }).waitFor()

export const reads = (page: Page, selector: string, text: string) => page.locator(selector).getByText(text).waitFor()

/** The system ends the page as phones do in the background: nothing of its own runs any more. */
export const endPage = async (page: Page) => {
  const system = await page.context().newCDPSession(page)
  const ended = page.waitForEvent('crash')
  system.send('Page.crash').catch(() => {})
  await ended
}

export const microphoneIs = (page: Page, use: string) =>
  expect.poll(() => page.evaluate(() => window.simulatedPhone!.do('microphone'))).toBe(use)
