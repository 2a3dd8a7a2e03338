import { startModelService } from '#dev/services/model/service'
import type { Measure } from '../measure'
import { press, talkTo } from '../steps'

/** Runs in the page before the app: notes when a first full stop has come from the network, and when the voice got it. */
const listenIn = () => {
  const times = { arrived: 0, handed: 0 }
  localStorage.setItem('tarsk_tts', '1')
  localStorage.setItem('vemo_onboarding_seen', '1')
  const { read } = ReadableStreamDefaultReader.prototype
  ReadableStreamDefaultReader.prototype.read = async function () {
    const piece = await read.call(this)
    if (piece.value && new TextDecoder().decode(piece.value).includes('。')) times.arrived ||= performance.now()
    return piece
  }
  speechSynthesis.speak = () => {
    times.handed ||= performance.now()
  }
  Object.assign(window, { times })
}

export const firstSentence: Measure = {
  what: 'from the end of the first sentence of a streamed reply until the voice has it',
  unit: 'ms',
  async run(bench) {
    const model = await startModelService({ tokensPerSecond: 50 })
    model.script({ text: [...'今天辛苦了。先把肩膀放松，喝口热水。'.repeat(20)] })
    const page = await bench.beside()
    await page.addInitScript(listenIn)
    // Under its other name this server has a storage of its own: a save of all the records has its own measure.
    await page.goto(page.url().replace('127.0.0.1', 'localhost').replace('beside', ''))
    await page.locator('#vemo-boot').waitFor({ state: 'detached' })
    await page.evaluate(talkTo, model.baseUrl)
    await page.evaluate(press, '#home-new-chat')
    await page.locator('#input').fill('好累')
    await page.evaluate(press, '#send')
    await page.waitForFunction('times.handed')
    const value: number = await page.evaluate('times.handed - times.arrived')
    await page.evaluate("localStorage.removeItem('tarsk_tts')")
    await page.close()
    await model.close()
    return { value, limit: 50 }
  },
}
