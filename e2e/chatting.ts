import type { Page } from 'playwright-core'
import type { Answer } from '../dev/services/model/answer'
import type { ModelService, ScriptedAnswer } from '../dev/services/model/service'

export const words = (count: number) => Array.from({ length: count }, (_, at) => ({ content: `第 ${at} 句话` }))

export const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

/** On the iPhone a widget opens it. */
export const openFromHome = (page: Page) => page.locator('.ew-recent-chat, [data-conv-id="chat0"]').first().click()

export const openByNotification = (page: Page, conversationId: string) =>
  page.evaluate((detail) => window.dispatchEvent(new CustomEvent('morvik-open-conversation', { detail })), {
    conversationId,
  })

export const connect = (page: Page, { baseUrl }: ModelService) =>
  page.evaluate(async (address) => {
    const provider = { type: 'openai-compatible', baseUrl: address, apiKey: 'x', model: 'practice' }
    await window.MorvikAgent.saveSettings({ provider })
  }, baseUrl)

/** Roles also ask the service by themselves; this answers only what was said in the chat. */
export const to =
  (words: string, answer: Answer): ScriptedAnswer =>
  ({ message, tools }) =>
    tools.length && message.includes(words) ? answer : undefined

/** The answer begins only when the journey lets it go, however long that takes on a busy computer. */
export const heldBack = (answer: Answer) => {
  let letGo = () => {}
  const delay = new Promise<void>((resolve) => {
    letGo = resolve
  })
  return { answer: { ...answer, delay }, letGo }
}

export const say = async (page: Page, text: string) => {
  await page.locator('#input').fill(text)
  await page.locator('#send').click()
}

export const goHome = async (page: Page) => {
  await page.locator('#btn-home').click()
  await page.locator('#chat').waitFor({ state: 'hidden' })
}
