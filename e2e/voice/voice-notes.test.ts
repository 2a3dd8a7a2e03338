/*
 * Follows voice notes from a finger on the microphone to the answer in the chat. A note is
 * recorded, turned into words by a listening service and then answered by the model, and the tests
 * break this path at different points: offline, in another chat, during a call, after the app has
 * ended. `openChat` prepares two chats and both services, and `fingerOn` holds a touch that lasts
 * until its `lift` is called. The number of requests at the listener shows whether a note was
 * sent.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { LISTENING_KEY, startListeningService } from '#dev/services/listening'
import { startModelService } from '#dev/services/model/service'
import { HEARD_WORDS } from '#dev/services/speech'
import { connect, openByNotification, openFromHome, to } from '../chatting'
import { type Journey, journey } from '../journey'
import { button, endPage, microphoneIs, toast } from '../steps'
import { storeChats } from '../stored-chats'

const model = await startModelService()
afterAll(() => model.close())

/**
 * The listening service is up before the page starts, and its key is saved before the chat is
 * opened, so the first note can already be heard.
 */
const openChat = async ({ start, reach }: Journey) => {
  const listener = await reach(await startListeningService())
  const page = await start()
  await storeChats(
    page,
    ['沈砚', '阿宁'].map((name) => ({ role: { name }, messages: [{ content: '在吗' }] })),
  )
  await connect(page, model)
  const voiceEar = { geminiKey: LISTENING_KEY, geminiModel: '', openrouterModel: '' }
  await page.evaluate((voiceEar) => window.MorvikAgent.saveSettings({ voiceEar }), voiceEar)
  await openFromHome(page)
  return { page, listener }
}

/** A real finger on the microphone: only that shows whether the page would scroll instead. */
const fingerOn = async (page: Page) => {
  const button = page.getByLabel('按住发语音')
  await button.hover()
  // Measured after `hover`, which has scrolled the button into view. The touch begins at its
  // centre.
  const { x, y, width, height } = (await button.boundingBox())!
  const screen = await page.context().newCDPSession(page)
  // Screen coordinates grow downwards, so a rise is subtracted: `at(90)` is 90 pixels above the
  // start.
  const at = (rise: number) => [{ x: x + width / 2, y: y + height / 2 - rise }]
  await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) })
  return {
    slideUp: () => screen.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(90) }),
    // The protocol wants an empty list of points for the end of a touch.
    lift: () => screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  }
}

/**
 * Accepts the given second and later ones up to nine: with 3 the pattern fits 0:03 to 0:09, so a
 * slow run that misses 0:03 still passes.
 */
const recordedFor = (page: Page, seconds: number) =>
  page.locator('.voice-note-overlay.rec', { hasText: new RegExp(`0:0[${seconds}-9]`) }).waitFor()

journey('a note is cancelled, one is heard and answered, and a call ends a third', 'android', async (trip) => {
  const { page, listener } = await openChat(trip)
  let finger = await fingerOn(page)
  await recordedFor(page, 0)
  await finger.slideUp()
  await page.locator('.voice-note-overlay.cancel').waitFor()
  await finger.lift()
  await microphoneIs(page, 'off')

  // Nobody types these words. They reach the model only when the listener has turned the recording
  // into text.
  model.script(to('带一点笑意', { text: '听到你笑了' }))
  finger = await fingerOn(page)
  await recordedFor(page, 1)
  await finger.lift()
  await page.locator('#messages').getByText('听到你笑了').waitFor()
  expect(await page.locator('.voice-message').textContent()).toContain(HEARD_WORDS)
  await microphoneIs(page, 'off')

  // Offline, the note has to be kept: the retry sends the same recording without a new one being
  // made.
  await page.evaluate(() => window.simulatedPhone!.setOnline(false))
  finger = await fingerOn(page)
  await recordedFor(page, 1)
  await finger.lift()
  await button(page, '重试').waitFor()
  await page.evaluate(() => window.simulatedPhone!.setOnline(true))
  model.script(to('带一点笑意', { text: '这次听到了' }))
  await button(page, '重试').click()
  await page.locator('#messages').getByText('这次听到了').waitFor()
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })

  // The listener takes its time, and the user looks at another chat meanwhile.
  listener.fail({ how: 'refuse', times: 2 })
  finger = await fingerOn(page)
  await recordedFor(page, 1)
  await finger.lift()
  await openByNotification(page, 'chat1')
  await page.locator('#agent-name-top').getByText('阿宁').waitFor()
  // The note that was heard, the one sent again and this one make three. The cancelled note sent
  // nothing.
  await expect.poll(() => listener.requests.length).toBe(3)
  await openByNotification(page, 'chat0')
  // Counted from zero, so this is the third voice message. It must stand in the chat where it was
  // spoken, not in the one looked at meanwhile.
  await page.locator('.voice-message').nth(2).waitFor()
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })

  finger = await fingerOn(page)
  await recordedFor(page, 1)
  // The call comes while the finger is still down. Recording has to stop at once, and lifting the
  // finger later must not send the rest.
  await page.evaluate(() => window.simulatedPhone!.ring(''))
  await page.locator('#call-accept').waitFor()
  await microphoneIs(page, 'off')
  await finger.lift()
  await page.locator('#call-decline').click()
  await toast(page, '录音被打断了，刚才那条没有发出')
  // Still three, so the interrupted note never went to the listener.
  expect(listener.requests).toHaveLength(3)
})

journey('a note that waits for its chat is sent there after the app has ended', 'android', async (trip) => {
  const { page: first, listener } = await openChat(trip)
  listener.fail({ how: 'refuse', times: 2 })
  let finger = await fingerOn(first)
  await recordedFor(first, 1)
  await finger.lift()
  // The chat is changed only once the note is being listened to. Before that the recording itself
  // would be under test.
  await first.locator('.voice-note-overlay.listening').waitFor()
  await openByNotification(first, 'chat1')
  await toast(first, '刚才那条语音，等你回到那段聊天就发')
  await endPage(first)

  let page = await trip.start()
  // The count before the other chat is opened. It must not change there, because the note waits
  // for its own chat.
  const heard = listener.requests.length
  await openByNotification(page, 'chat1')
  await page.locator('#agent-name-top').getByText('阿宁').waitFor()
  expect(listener.requests).toHaveLength(heard)
  await openByNotification(page, 'chat0')
  expect(await page.locator('.voice-message').textContent()).toContain(HEARD_WORDS)
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })

  await endPage(page)
  page = await trip.start()
  await openByNotification(page, 'chat0')
  await page.locator('.voice-message').waitFor()
  // Leaves time for a second sending to show itself. A note that was not struck off after its
  // delivery would appear twice.
  await page.waitForTimeout(1000)
  expect(await page.locator('.voice-message').count()).toBe(1)

  // One whose chat is deleted goes with it.
  listener.fail({ how: 'refuse', times: 2 })
  finger = await fingerOn(page)
  await recordedFor(page, 1)
  await finger.lift()
  // The refusals keep the note unsent for a while, so its chat can be deleted under it.
  await page.locator('#btn-menu').click()
  await page.getByText('删除这段对话').click()
  await button(page, '删除').click()
  await toast(page, '已经换了聊天，刚才那条语音没有发出')
})

journey('where the phone cannot record, the page does, and lets go of the microphone', 'ios', async (trip) => {
  const { page, listener } = await openChat(trip)
  // UNIMPLEMENTED is Capacitor's code for a method that the native side lacks. The failure is set
  // before each hold, and the finger is still down when this returns.
  const holdOnOldPhone = async () => {
    const error = { message: 'Not here', code: 'UNIMPLEMENTED' }
    await page.evaluate(
      (error) => window.simulatedPhone!.do('fail', { method: 'startVoiceNote', how: 'reject', error }),
      error,
    )
    return fingerOn(page)
  }
  // Notes the tracks that the page opens, so their state can be read later through the handle. It
  // has to be in place before the first recording.
  const tracks = await page.evaluateHandle(() => {
    const opened: MediaStreamTrack[] = []
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wishes) => {
      const stream = await open(wishes)
      opened.push(...stream.getTracks())
      return stream
    }
    return opened
  })

  // With nothing granted, the page's own recording must say that the microphone is not allowed.
  await trip.context.grantPermissions([])
  let finger = await holdOnOldPhone()
  await page.getByText('没有麦克风权限').waitFor()
  await finger.lift()

  await trip.context.grantPermissions(['microphone'])
  finger = await holdOnOldPhone()
  await recordedFor(page, 3)
  await finger.lift()
  await page.locator('.voice-message').waitFor()
  // Exactly one track, and it has ended: the refused try opened none, and a track left live would
  // keep the microphone in use.
  expect(await tracks.evaluate((opened) => opened.map(({ readyState }) => readyState))).toEqual(['ended'])
  const sound = await page.evaluate(async (base64: string) => {
    // `atob` gives one character for each byte, and its code is the byte's value.
    const { buffer } = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))
    // The context serves only to decode. Its length of one frame does not shorten the result,
    // which is resampled to 16,000 Hz.
    const decoded = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(buffer)
    return { seconds: decoded.duration, peak: decoded.getChannelData(0).reduce((most, one) => Math.max(most, one), 0) }
  }, listener.requests[0]!.body.contents[0].parts[0].inline_data.data)
  // About three seconds were recorded, so one second leaves room for a slow start. The peak tells
  // a real sound from silence.
  expect(sound.seconds).toBeGreaterThan(1)
  expect(sound.peak).toBeGreaterThan(0.01)
})
