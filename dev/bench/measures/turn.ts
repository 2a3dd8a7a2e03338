/*
 * Times a chat turn against a local model service, once as a whole and once by its longest task.
 * openTurn seeds an origin of the given name, starts the app, connects it to the service and plays
 * one turn untimed; the caller then times another turn and must call close to end the page and the
 * service.
 */
import { startModelService } from '#dev/services/model/service'
import { busyTime, taskTimes } from '../main-thread'
import type { Bench, Measure } from '../measure'
import { storeOnWeb } from '../open-bench'
import { press, talkTo } from '../steps'

/** A chat in a browser that holds these records, after a first message: so the app has nothing left to prepare. */
const openTurn = async (bench: Bench, name: string, records: string) => {
  const model = await startModelService()
  model.script(({ message, tools }) =>
    tools.length && message.includes('晚安') ? { text: '晚安，做个好梦。' } : undefined,
  )
  const page = await bench.beside()
  // The name decides the storage: both measures that ask for "many" share one origin, so its
  // records are stored once per run.
  await page.goto(page.url().replace('127.0.0.1', `${name}.localhost`))
  if (!(await page.evaluate(() => localStorage.getItem('stored')))) {
    await page.evaluate(storeOnWeb, `/${records}`)
    await page.evaluate(() => localStorage.setItem('stored', '1'))
  }
  await page.goto(new URL('/', page.url()).href)
  await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  await page.waitForTimeout(500)
  await page.evaluate(talkTo, model.baseUrl)
  await page.evaluate(press, '#home-new-chat')
  const turn = async () => {
    await page.locator('#input').fill('晚安')
    await page.evaluate(press, '#send')
    await page.waitForFunction('!document.querySelector("#composer.answering")')
    // The answer is complete here, but the pause keeps saves that follow it inside the measured
    // turn.
    await page.waitForTimeout(500)
  }
  await turn()
  const close = async () => {
    await page.close()
    await model.close()
  }
  return { page, turn, close }
}

export const turnCost: Measure = {
  what: 'a chat turn, its saves included; limit: 2 × the same with 1,000 messages stored',
  unit: 'ms',
  async run(bench) {
    const cost = async (name: string, records: string) => {
      const { page, turn, close } = await openTurn(bench, name, records)
      const value = await busyTime(page, turn)
      await close()
      return value
    }
    // The large store is timed first, then the small one: 30 ms for the small one allows 60 for
    // the large.
    return { value: await cost('many', 'records.json'), limit: 2 * (await cost('few', 'few-records.json')) }
  },
}

export const turnTask: Measure = {
  what: 'the longest task of a chat turn, its saves included',
  unit: 'ms',
  async run(bench) {
    const { page, turn, close } = await openTurn(bench, 'many', 'records.json')
    const [value = 0] = await taskTimes(page, turn)
    await close()
    return { value, limit: 50 }
  },
}
