import { busyTime } from '../../main-thread'
import type { Measure } from '../../measure'

/** Runs in the page. The entries take the place of the stored ones, which the other measures share. */
const openLongJournal = async () => {
  const line = '下班忘了带伞。他说这种雨下不过二十分钟，结果下了整整四十分钟。'
  const entries = Array.from({ length: 1000 }, (_, at) => ({
    id: `entry_${at}`,
    date: new Date(Date.UTC(2023, 0, 1 + at)).toISOString().slice(0, 10),
    title: `第 ${at} 天`,
    content: `${at}\n${line.repeat(1 + (at % 16))}`,
    createdAt: at,
  }))
  const { request } = window.MorvikAgent
  window.MorvikAgent.request = async (path, options) =>
    path.startsWith('/notes') ? (entries as never) : request(path, options)
  await window.VemoJournal!.open('shared')
}

/** Runs in the page. Answers how long the page took to show it. */
const press = async (label: string) => {
  const start = performance.now()
  document.querySelector<HTMLElement>(`#ios-journal [aria-label="${label}"]`)!.click()
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - start
}

const coverOfLongJournal = async (bench: Parameters<Measure['run']>[0]) => {
  const page = await bench.beside()
  await bench.start(page, 'android')
  await page.evaluate(openLongJournal)
  await page.waitForTimeout(3000)
  return page
}

export const openJournal: Measure = {
  what: 'from the cover to the last page of a journal of 1,000 entries',
  unit: 'ms',
  async run(bench) {
    const page = await coverOfLongJournal(bench)
    const value = await page.evaluate(press, '翻开日记 ↗')
    await page.close()
    return { value, limit: 100 }
  },
}

export const turnJournalPage: Measure = {
  what: 'turning a page in a journal of 1,000 entries',
  unit: 'ms',
  async run(bench) {
    const page = await coverOfLongJournal(bench)
    await page.evaluate(press, '翻开日记 ↗')
    await page.locator('.jn-pagination', { hasText: '/' }).waitFor()
    const value = await busyTime(page, () => page.evaluate(press, '上一页'))
    await page.close()
    return { value, limit: 50 }
  },
}
