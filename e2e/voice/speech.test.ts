/*
 * Tests the voice in both directions: replies read aloud through MiniMax or sent as voice
 * messages, a voice that the user designs, and dictation into the chat field. All journeys share
 * one model service and run against a simulated phone, whose noted calls tell what was spoken and
 * which voice was set. Dictation is steered by hand, with partial words, final words and a stop
 * that hangs.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { eventually } from '#dev/phone/eventually'
import { startModelService } from '#dev/services/model/service'
import { connect, goHome, openFromHome, say, to } from '../chatting'
import { journey, waitForHome } from '../journey'
import { storeChats } from '../stored-chats'

/**
 * Started once for the file and closed after the last journey. Scripts are added to the same
 * service, so each is tied to the words it answers.
 */
const model = await startModelService()
afterAll(() => model.close())

/**
 * Keeps the order of the calls, so `pop()` on the result gives the latest one.
 */
const callsOf = async (page: Page, method: string) => {
  const calls = await page.evaluate(() => window.simulatedPhone!.do('calls'))
  return calls.filter((call) => call.method === method).map(({ options }) => options)
}
const untilText = (page: Page, selector: string, text: string) => page.locator(selector, { hasText: text }).waitFor()
const openVoiceSettings = async (page: Page) => {
  await page.locator('#home-tts').dispatchEvent('click')
  await page.locator('#ov-tts.show').waitFor()
}
const pressDone = async (page: Page) => {
  await page.locator('#tts-done').click()
  await page.locator('#ov-tts').waitFor({ state: 'hidden' })
}
const chat = (name: string, role = {}) => ({ role: { name, ...role }, messages: [{ content: '在吗' }] })

journey('a role gets a voice, reads its replies aloud and sends one that plays', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    chat('沈砚'),
    chat('阿宁', { voice: { source: 'minimax', minimaxVoiceId: 'clear-morning' } }),
  ])
  await connect(page, model)
  await openVoiceSettings(page)
  await page.locator('#tts-enabled').check()
  await page.locator('#tts-source').selectOption('minimax')
  // Tried before a key is entered, so the page has to ask for one.
  await page.locator('#tts-test').click()
  await untilText(page, '#tts-status', '请先填写 MiniMax API Key')
  await page.locator('#tts-minimax-key').fill('secret-speech-key')
  await page.locator('#tts-minimax-pick').click()
  await page.locator('#minimax-list .text', { hasText: '夜里的声音' }).click()
  await page.locator('#minimax-use').click()
  await pressDone(page)
  // Gathers the settings, the local storage and the value of each input, including the one where
  // the key was typed. After the sheet is closed the key may be in none of them.
  const inPage = await page.evaluate(() =>
    JSON.stringify([
      window.MorvikAgent.getSettings(),
      localStorage,
      [...document.querySelectorAll('input')].map(({ value }) => value),
    ]),
  )
  expect(inPage).not.toContain('secret-speech-key')

  await page.reload()
  await waitForHome(page)
  await openFromHome(page)
  model.script(to('晚安', { text: '沈砚：睡吧。我在。' }))
  await say(page, '晚安')
  // The role's name is cut from the front and the rest is spoken sentence by sentence: '沈砚：睡吧。我在。'
  // gives '睡吧。' and '我在。'. The lengths must match as well, so an extra call fails.
  await eventually(async () =>
    expect(await callsOf(page, 'speakMinimax')).toMatchObject([{ text: '睡吧。' }, { text: '我在。' }]),
  )

  await page.locator('#btn-menu').click()
  await untilText(page, '#chat-more-voice-help', '已连接 MiniMax')
  await page.locator('#chat-more-voice-enabled').check()
  await page.keyboard.press('Escape')
  await say(page, '给我发条语音')
  await page.locator('.voice-message-bar').click()
  // A position above zero shows that the sound really runs.
  await page.waitForFunction(() => document.querySelector<HTMLAudioElement>('.voice-message audio')!.currentTime > 0)

  const speaking = () => page.evaluate(() => window.simulatedPhone!.do('speaking'))
  // Twelve characters fifty times make 600, long enough that the phone is still speaking when the
  // chat is left.
  model.script(to('讲个故事', { text: '从前有座山，山里有座庙，'.repeat(50) }))
  await say(page, '讲个故事')
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
  await expect.poll(speaking).not.toBeNull()
  await goHome(page)
  // Read once without polling: the speech has to be over by the time the home screen is reached.
  expect(await speaking()).toBeNull()

  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  // The second role has a voice of its own. Only the last call counts, since earlier ones belong
  // to the role before.
  await eventually(async () =>
    expect((await callsOf(page, 'saveMinimaxConfig')).pop()).toMatchObject({ apiKey: '', voiceId: 'clear-morning' }),
  )
})

journey('a designed voice is heard, activated and kept', 'ios', async ({ start }) => {
  const page = await start()
  await storeChats(page, [chat('沈砚')])
  await openVoiceSettings(page)
  await page.locator('#tts-source').selectOption('minimax')
  await page.locator('#tts-minimax-key').fill('key')
  // Escape with unsaved changes asks first, and going on must leave the sheet open.
  await page.keyboard.press('Escape')
  await page.getByText('继续编辑').click()
  await page.locator('#tts-rate').fill('1.6')
  await page.locator('#tts-minimax-pick').click()
  const design = async (id: string) => {
    await page.locator('#minimax-open-design').click()
    await page.locator('#minimax-design-prompt').fill('低沉，温柔')
    await page.locator('#minimax-design-id').fill(id)
    await page.locator('#minimax-design-submit').click()
    // The duration is NaN until the sound's metadata has loaded, and NaN > 1 is false, so this
    // also waits for the loading.
    await page.waitForFunction(() => document.querySelector<HTMLAudioElement>('#minimax-result-audio')!.duration > 1)
  }
  // Put off, this voice is only named as not yet activated. The second one is activated and
  // becomes the selected voice.
  await design('for-later')
  await page.getByText('稍后再用').click()
  await untilText(page, '#minimax-status', '新音色还没有激活：for-later')
  await design('my-night')
  await page.locator('#minimax-activate').click()
  await untilText(page, '#minimax-status', '新音色已经激活')
  await untilText(page, '#minimax-list .selected', '刚刚设计的音色')
  // Read without pressing the sheet's done button: the activation alone has to store the voice.
  const voice = await page.evaluate(() => window.MorvikAgent.getSettings().character.voice)
  expect(voice).toMatchObject({ source: 'minimax', minimaxVoiceId: 'my-night' })
})

journey('dictation writes beside what is typed, and ends with a send', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [chat('沈砚')])
  await connect(page, model)
  await openFromHome(page)
  const input = page.locator('#input')
  const untilMicrophone = (use: string) =>
    eventually(async () => expect(await page.evaluate(() => window.simulatedPhone!.do('microphone'))).toBe(use))
  // Sends the final words as the phone's plugin would, at a moment that the test chooses.
  const finish = (text: string) =>
    page.evaluate(
      (data) => window.simulatedPhone!.do('emit', { plugin: 'VemoVoice', name: 'recognitionFinal', data }),
      { text },
    )
  // The phone takes its time over the words, and a second tap does not cost them.
  await page.locator('#btn-mic').click()
  await untilMicrophone('recognition')
  // With the stop hanging, the page stays between the end of speaking and the final words until
  // `finish` sends them.
  await page.evaluate(() => window.simulatedPhone!.do('fail', { method: 'stopRecognition', how: 'hang' }))
  await page.locator('#btn-mic').click()
  await page.getByPlaceholder('识别中…').waitFor()
  await page.locator('#btn-mic').click()
  await page.getByText('刚才那句还在识别').waitFor()
  await finish('早上好')
  await expect.poll(() => input.inputValue()).toBe('早上好')

  await input.fill('')
  await page.locator('#btn-mic').click()
  await untilMicrophone('recognition')
  await input.fill('对了，')
  // Each partial result replaces the one before. Were they added up, the field would read
  // '对了，今天今天下雨了'.
  for (const text of ['今天', '今天下雨了'])
    await page.evaluate((given) => window.simulatedPhone!.do('hear', given), { text })
  expect(await input.inputValue()).toBe('对了，今天下雨了')
  // Both can be pressed, though they share one spot at other times.
  await page.locator('#btn-mic').click({ trial: true })
  await page.locator('#send').click()
  await untilMicrophone('off')
  // The final words arrive after the message has been sent and must not fill the emptied field
  // again.
  await finish('今天下雨了。')
  expect([await input.inputValue(), await page.locator('#btn-mic.rec').count()]).toEqual(['', 0])
})
