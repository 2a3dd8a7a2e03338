import { startTalk, type TalkOptions } from '#dev/phone/apps/test-talk'
import { startModelService } from '#dev/services/model/service'
import type { Measure } from '../measure'
import { press } from '../steps'

/** Runs in the page: a user who says one thing, and the time from the first full stop on the wire to the voice. */
const timeFirstSentence = () => {
  let arrivedAt = Number.NaN
  const { read } = ReadableStreamDefaultReader.prototype
  ReadableStreamDefaultReader.prototype.read = async function (this: ReadableStreamDefaultReader) {
    const piece = await read.call(this)
    if (!arrivedAt && new TextDecoder().decode(piece.value).includes('。')) arrivedAt = performance.now()
    return piece
  }
  const firstSentence = new Promise((resolve) => {
    speechSynthesis.speak = () => resolve(performance.now() - arrivedAt)
  })
  function SpeechRecognition(this: { onresult(event: object): void; onend(): void }) {
    const start = () =>
      setTimeout(() => {
        this.onresult({ results: [Object.assign([{ transcript: '讲个故事' }], { isFinal: true })] })
        this.onend()
      })
    Object.assign(this, { start, abort() {} })
  }
  Object.assign(window, { firstSentence, SpeechRecognition })
}

export const firstSentence: Measure = {
  what: 'a call: from the last character of the first sentence to the voice, while the rest streams',
  unit: 'ms',
  async run(bench) {
    // So slow that waiting for one more piece would show.
    const model = await startModelService({ tokensPerSecond: 10 })
    model.script({ text: [...'从前有座山。山里有一座很老很老的庙，庙里亮着一盏灯。'] })
    const page = await bench.beside()
    await page.addInitScript(timeFirstSentence)
    // Under its other name this server has a storage of its own: a save of all the records has its own measure.
    await page.goto(page.url().replace('127.0.0.1', 'localhost').replace('beside', ''))
    await page.evaluate(async (baseUrl) => {
      await window.MorvikAgent.ready
      await window.MorvikAgent.saveSettings({
        provider: { type: 'openai-compatible', baseUrl, apiKey: 'x', model: 'practice' },
      })
    }, model.baseUrl)
    await page.evaluate(press, '#btn-walkie')
    await page.locator('#w-live').dispatchEvent('click')
    const value = await page.evaluate<number>('firstSentence')
    await page.close()
    await model.close()
    return { value, limit: 50 }
  },
}

/** Timers that are still set and listeners that still listen, when a call of so many turns is over. */
const leftAfter = async (turns: number, options: TalkOptions): Promise<number> => {
  const app = await startTalk(options)
  const { phone, talk } = app
  const left = new Set<object>()
  const { after } = phone.clock
  phone.clock.after = (ms, task) => {
    const timer = {}
    left.add(timer)
    const cancel = after(ms, () => {
      left.delete(timer)
      task()
    })
    return () => {
      left.delete(timer)
      cancel()
    }
  }

  await app.dial()
  for (let turn = 0; turn < turns; turn++) {
    await app.say(`第 ${turn} 句`)
    await app.listening()
  }
  talk.hangUpCall()
  await phone.advance(60_000)
  return left.size + phone.listenerCount()
}

const WAYS_TO_LISTEN: TalkOptions[] = [{ platform: 'android' }, { platform: 'ios' }, { source: 'elevenlabs' }]

export const longCall: Measure = {
  what: 'a call of 200 turns: timers and listeners left, against one of two',
  unit: 'left',
  async run() {
    const { info } = console
    console.info = () => {}
    let [limit, value] = [0, 0]
    for (const options of WAYS_TO_LISTEN) {
      limit += await leftAfter(2, options)
      value += await leftAfter(200, options)
    }
    console.info = info
    return { value, limit }
  },
}
