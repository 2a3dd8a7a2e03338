import type { Page } from 'playwright-core'
import { expect } from 'vitest'

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

export const toast = (page: Page, text: string) => page.locator('.toast.show', { hasText: text }).waitFor()

export const reads = (page: Page, selector: string, text: string) => page.locator(selector).getByText(text).waitFor()

export const microphoneIs = (page: Page, use: string) =>
  expect.poll(() => page.evaluate(() => window.simulatedPhone!.do('microphone'))).toBe(use)
