import type { Page } from 'playwright-core'
import { startModelService } from '#dev/services/model/service'
import { taskTimes } from './main-thread'
import type { Bench } from './measure'
import { press, talkTo } from './steps'

const SENTENCES = [
  '雨下得好大，伞都翻过去了。',
  '周末要不要去河边走走？',
  '我把你上次说的那本书找出来了，',
  '慢慢说，不急。\n',
]
const ASKED = '讲个长故事'
const TOKENS = 3000
const TOKENS_PER_SECOND = 200

export const LONG_REPLY = `the longest task while a reply of ${TOKENS} tokens comes, ${TOKENS_PER_SECOND} a second`

/** `prepare` fills the storage before the app starts. */
export const longestTaskOfReply = async (bench: Bench, query = '', prepare?: (page: Page) => Promise<void>) => {
  const model = await startModelService({ tokensPerSecond: TOKENS_PER_SECOND })
  // In one paragraph: that is the hardest to draw again and again.
  // Numbered, or the app would drop what repeats itself.
  const story = Array.from({ length: TOKENS }, (_, at) => at + SENTENCES[at % SENTENCES.length]!).join('')
  const text = Array.from({ length: TOKENS }, (_, at) => story.slice(2 * at, 2 * at + 2))
  // A phone also asks the model by itself.
  model.script(({ message, tools }) => (tools.length && message.includes(ASKED) ? { text } : undefined))
  const page = await bench.beside()
  // Under its other name this server has a storage of its own: a save of all the records has its own measure.
  await page.goto(page.url().replace('127.0.0.1', 'localhost'))
  // The first words of the app would cover the chat.
  await page.evaluate(() => localStorage.setItem('vemo_onboarding_seen', '1'))
  await prepare?.(page)
  await page.goto(page.url().replace('beside', query))
  await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  await page.waitForTimeout(500)
  await page.evaluate(talkTo, model.baseUrl)
  await page.evaluate(press, '#home-new-chat')
  await page.locator('#input').fill(ASKED)
  const [longest = 0] = await taskTimes(page, async () => {
    await page.evaluate(press, '#send')
    await page.waitForFunction('!document.querySelector("#composer.answering")', undefined, { timeout: 60_000 })
  })
  const written = await page.locator('#messages').textContent()
  if (written!.length < TOKENS) throw new Error(`The reply did not come: ${written}`)
  await page.close()
  await model.close()
  return longest
}
