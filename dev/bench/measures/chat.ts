import { startModelService } from '../../services/model/service'
import { busyTime, taskTimes } from '../main-thread'
import type { Measure } from '../measure'
import { press, startedPage, talkTo } from '../steps'

const FIRST_CHAT = '.home-chat-item'
const EARLIER = '#chat-load-earlier'

export const openChat: Measure = {
  what: 'opening a chat',
  unit: 'ms',
  async run(bench) {
    const page = await startedPage(bench)
    const value = await busyTime(page, () => page.evaluate(press, FIRST_CHAT))
    await page.close()
    return { value, limit: 100 }
  },
}

export const loadEarlier: Measure = {
  what: 'loading earlier messages, with 3,000 shown',
  unit: 'ms',
  async run(bench) {
    const page = await startedPage(bench)
    await page.evaluate(press, FIRST_CHAT)
    for (let shown = 60; shown < 3000; shown += 60) await page.evaluate(press, EARLIER)
    await page.waitForTimeout(500)
    const value = await busyTime(page, () => page.evaluate(press, EARLIER))
    await page.close()
    return { value, limit: 50 }
  },
}

export const search: Measure = {
  what: 'searching all messages for words that none holds',
  unit: 'ms',
  async run(bench) {
    const page = await startedPage(bench)
    const value = await busyTime(page, () => page.evaluate(() => window.MorvikAgent.searchMessages('从没说过的话')))
    await page.close()
    return { value, limit: 50 }
  },
}

const SENTENCES = [
  '雨下得好大，伞都翻过去了。',
  '周末要不要去河边走走？',
  '我把你上次说的那本书找出来了，',
  '慢慢说，不急。\n',
]
const TOKENS = 3000
const TOKENS_PER_SECOND = 200

export const streamedReply: Measure = {
  what: `the longest task while a reply of ${TOKENS} tokens comes, ${TOKENS_PER_SECOND} a second`,
  unit: 'ms',
  async run(bench) {
    const model = await startModelService({ tokensPerSecond: TOKENS_PER_SECOND })
    // In one paragraph: that is the hardest to draw again and again.
    const story = SENTENCES.join('').repeat(TOKENS)
    model.script({ text: Array.from({ length: TOKENS }, (_, at) => story.slice(2 * at, 2 * at + 2)) })
    const page = await bench.beside()
    // Under its other name this server has a storage of its own: a save of all the records has its own measure.
    await page.goto(page.url().replace('127.0.0.1', 'localhost').replace('beside', ''))
    await page.waitForTimeout(1500)
    await page.evaluate(talkTo, model.baseUrl)
    await page.evaluate(press, '#home-new-chat')
    await page.locator('#input').fill('讲个长故事')
    const [value = 0] = await taskTimes(page, async () => {
      await page.evaluate(press, '#send')
      await page.waitForFunction('!document.querySelector("#send").disabled', undefined, { timeout: 60_000 })
    })
    await page.close()
    await model.close()
    return { value, limit: 50 }
  },
}
