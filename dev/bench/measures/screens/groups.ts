import { busyTime } from '../../main-thread'
import type { Bench, Measure } from '../../measure'
import { press, startedPage } from '../../steps'

/** Runs in the page. The screen's script comes with its first opening, and counts. */
const openGroup = async () => {
  document.querySelector<HTMLElement>('#home-group-list .home-role-open')!.click()
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector('#gc-rows .gc-row'))
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
}

/** Runs in the page. */
const announceLine = async () => {
  const message = { id: 'new', conversationId: 'group_0', role: 'assistant', senderId: 'profile_1', content: '我来了' }
  window.dispatchEvent(new CustomEvent('morvik-group-message', { detail: { groupId: 'group_0', message } }))
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
}

const atGroupList = async (bench: Bench) => {
  const page = await startedPage(bench)
  for (const control of ['#home-roster-entry', '[data-roster-view="groups"]']) await page.evaluate(press, control)
  await page.waitForTimeout(500)
  return page
}

export const openGroupPage: Measure = {
  what: 'opening a group of 10,000 messages',
  unit: 'ms',
  async run(bench) {
    const page = await atGroupList(bench)
    const value = await busyTime(page, () => page.evaluate(openGroup))
    await page.close()
    return { value, limit: 100 }
  },
}

export const newGroupLine: Measure = {
  what: 'a new line in that group, with 1,200 shown',
  unit: 'ms',
  async run(bench) {
    const page = await atGroupList(bench)
    await page.evaluate(openGroup)
    for (let shown = 40; shown < 1200; shown += 40) await page.evaluate(press, '#gc-earlier')
    await page.waitForTimeout(500)
    const value = await busyTime(page, () => page.evaluate(announceLine))
    await page.close()
    return { value, limit: 50 }
  },
}
