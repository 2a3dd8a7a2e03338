import { LONG_REPLY, longestTaskOfReply } from '../long-reply'
import { busyTime } from '../main-thread'
import type { Measure } from '../measure'
import { press, startedPage } from '../steps'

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
  what: 'loading earlier messages',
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

export const streamedReply: Measure = {
  what: LONG_REPLY,
  unit: 'ms',
  run: async (bench) => ({ value: await longestTaskOfReply(bench), limit: 50 }),
}
