import type { Page } from 'playwright-core'
import type { Bench } from './measure'

/** Runs in the page: presses something, and waits until its effect is on the screen. */
export const press = (selector: string) =>
  new Promise<void>((resolve) => {
    document.querySelector<HTMLElement>(selector)!.click()
    requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve)))
  })

export const startedPage = async (bench: Bench): Promise<Page> => {
  const page = await bench.beside()
  await bench.start(page)
  await page.waitForTimeout(500)
  return page
}

/** Runs in the page. */
export const talkTo = async (baseUrl: string) => {
  const provider = { type: 'openai-compatible', baseUrl, apiKey: 'practice', model: 'practice' }
  await window.MorvikAgent.saveSettings({ provider })
}

/** Runs in the page: stores a mood; hardly anything else happens. */
export const saveData = () => window.MorvikAgent.request('/moods', { method: 'POST', body: { emoji: '🙂' } })
