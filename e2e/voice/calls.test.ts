/*
 * Plays whole voice calls through a page that runs on a simulated phone, with a local model
 * service giving the answers. One journey dials out and carries a single call through a game,
 * typed words, the bubble and a turned screen. Another takes a call that the push backend's phone
 * side begins, and the last ends the page in the middle of a call. What the user says goes in
 * through `speak`, and the results are read from the subtitle, the microphone state, the chat and
 * the calls that the simulated phone has noted.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { BACKEND_ADDRESS, startPushBackend } from '#dev/services/ios/backend'
import { startModelService } from '#dev/services/model/service'
import { connect, say } from '../chatting'
import { journey } from '../journey'
import { meet, standsInChatWith } from '../notified'
import { button, endPage, microphoneIs, reads } from '../steps'

/**
 * Waits for recognition first, because after an answer the page needs a moment before it listens
 * again, and words said earlier could be lost.
 */
const speak = async (page: Page, text: string) => {
  await microphoneIs(page, 'recognition')
  await page.evaluate((said) => window.simulatedPhone!.do('say', said), { text })
}

/** The locks that the page takes so that the screen stays on. */
const screenLocks = (page: Page) =>
  page.evaluateHandle(() => {
    // The array lives in the page and is reached through the handle, so later reads see the
    // present `released` of each sentinel. Only locks requested after this replacement are noted,
    // so it has to run before the call begins.
    const taken: WakeLockSentinel[] = []
    // Without `bind` the browser's method would lose its WakeLock object and throw when called.
    const request = navigator.wakeLock.request.bind(navigator.wakeLock)
    navigator.wakeLock.request = async (type) => {
      taken.push(await request(type))
      return taken[taken.length - 1]!
    }
    return taken
  })

journey('a call: dialling, talking, a game, the bubble, and the chat afterwards', 'android', async (trip) => {
  const model = await startModelService()
  const page = await trip.start()
  await connect(page, model)
  await page.evaluate(() => window.MorvikAgent.saveSettings({ character: { name: '沈砚' } }))
  const locks = await screenLocks(page)
  const released = () => locks.evaluate((taken) => taken.map((lock) => lock.released))
  // `dispatchEvent` fires the click without the visibility checks that `click()` makes.
  await page.locator('#home-new-chat').dispatchEvent('click')
  await page.locator('#btn-walkie').click()
  await reads(page, '#call-subtitle', '喂')
  await speak(page, '我有点睡不着')
  await reads(page, '#call-subtitle', '那就不挂')
  expect(await released()).toEqual([false])
  // Going to the background and back must end the first lock and bring a second. A released
  // sentinel cannot be used again, so the list grows from [false] to [true, false].
  for (const background of [true, false])
    await page.evaluate((options) => window.simulatedPhone!.do('setBackground', options), { background })
  await expect.poll(released).toEqual([true, false])

  await page.locator('#call-more').click()
  await page.locator('#call-menu-gomoku').click()
  await reads(page, '#gomoku-call', '● 通话中')
  await microphoneIs(page, 'recognition')
  // While the typed chat of the game is open the microphone is off, and closing it must bring
  // recognition back without another tap.
  await page.locator('#gomoku-chat').click()
  await microphoneIs(page, 'off')
  await page.locator('#call-game-chat-input').fill('这盘我要赢')
  await page.keyboard.press('Enter')
  await reads(page, '#call-game-chat-log', '让我分心')
  await page.locator('#call-game-chat-close').click()
  await microphoneIs(page, 'recognition')
  await page.locator('#gomoku-call').click()

  await page.locator('#call-more').click()
  await page.locator('#call-menu-imprint').click()
  await page.locator('#imprint-touch').click()
  // Half of the answer is typed and the rest spoken. The spoken part is added after a space: '其实'
  // and '我很怕黑' become '其实 我很怕黑'.
  await page.locator('#imprint-answer').fill('其实')
  await speak(page, '我很怕黑')
  await expect.poll(() => page.locator('#imprint-answer').inputValue()).toBe('其实 我很怕黑')
  await page.locator('#imprint-close').click()

  // Muted on the full call screen and unmuted from the bubble: both buttons have to act on the
  // same microphone.
  await page.locator('#call-mic').click()
  await microphoneIs(page, 'off')
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await page.locator('#pip-mic').click()
  await microphoneIs(page, 'recognition')
  const typed = '有人在旁边，我打字'
  // Answers only when the system prompt carries the mark of a live call, so words that went out as
  // ordinary chat would not get this reply.
  model.script(({ message, system }) =>
    message.includes(typed) && system.includes('【实时语音通话】') ? { text: '那你听我说' } : undefined,
  )
  await say(page, typed)
  const calls = () => page.evaluate(() => window.simulatedPhone!.do('calls'))
  // Looks among the calls made to the phone, which shows that the answer was handed over to it and
  // not merely displayed.
  await expect.poll(async () => (await calls()).map(({ options }) => options?.text)).toContain('那你听我说')
  await microphoneIs(page, 'recognition')
  const childHint = { day: '2026-01-01', words: '我妈不让我玩手机' }
  // The empty `then` drops the result, so `evaluate` has nothing to carry out of the page.
  await page.evaluate((hint) => window.MorvikAgent.saveSettings({ childHint: hint }).then(() => {}), childHint)
  await button(page, '满了').click()
  await page.locator('#pip-name').click()
  await page.setViewportSize({ width: 740, height: 360 })
  // Lower edge of an element in the viewport. With a height of 360, a button at y 300 that is 50
  // high ends at 350 and passes. An invisible element has no box and makes this throw.
  const endOf = async (selector: string) => {
    const { y, height } = (await page.locator(selector).boundingBox())!
    return y + height
  }
  await expect.poll(() => endOf('#call-end')).toBeLessThan(360)
  await microphoneIs(page, 'recognition')
  // Recognition fails shortly before the hang-up, and ending the call must still leave the
  // microphone off.
  await page.evaluate(() => window.simulatedPhone!.do('failRecognition', {}))
  await page.locator('#call-hold').hover()
  await page.locator('#call-end').click()
  await page.locator('#ov-call[data-state="off"]').waitFor({ state: 'attached' })
  await microphoneIs(page, 'off')
  // Two entries, both released: the end of the call gave back the second lock, and no third was
  // taken.
  expect(await released()).toEqual([true, true])
  await standsInChatWith(page, '让我分心')

  await page.evaluate(() => window.simulatedPhone!.ring(''))
  await page.locator('#call-decline').click()
  await standsInChatWith(page, '明天我还打')
  await model.close()
})

journey('a role rings on the iPhone’s own call screen, and it is that role who talks', 'ios', async (trip) => {
  const backend = await trip.reach(await startPushBackend())
  const model = await startModelService()
  const page = await trip.start()
  await connect(page, model)
  const roleId = await meet(page)
  await page.evaluate(async (address) => {
    const app = window.MorvikAgent
    await app.activateOfflinePush(address, 'practice-1')
    // Saved after the activation, and spread over the settings as they are then, so that the other
    // push fields are kept.
    await app.saveSettings({
      offlinePush: { ...app.getSettings().offlinePush, enabled: true, calls: true },
      aiPhoneEnabled: true,
    })
    await app.syncProactivePushState()
  }, BACKEND_ADDRESS)
  await page.locator('#home-detail-remarks').dispatchEvent('click')
  // Typed but not saved. The call comes over the open form, which is saved only after the call has
  // ended.
  await page.locator('#remark-user-to-ai').fill('宁宁')
  await page.getByLabel('TA 的手机').last().dispatchEvent('click')
  await page.locator('#phone-page.show').waitFor()

  await page.evaluate((call) => window.simulatedPhone!.do('letServerCall', call), { roleId })
  await reads(page, '#call-invite', '邀请你语音通话')
  await page.locator('#call-accept').click()
  await reads(page, '#call-subtitle', '沈砚')
  await speak(page, '外面在下雨')
  await reads(page, '#call-subtitle', '是同一场')
  await microphoneIs(page, 'recognition')
  // The phone ends the call here, not the page's own button, so the page has to follow.
  await page.evaluate(() => window.simulatedPhone!.do('hangUpCall'))
  await page.locator('#ov-call[data-state="off"]').waitFor({ state: 'attached' })
  await microphoneIs(page, 'off')
  // Requests without an action are left out. The comparison is exact, so a repeated or misplaced
  // step fails it too.
  const actions = () => backend.requests.map(({ body }) => body.action).filter(Boolean)
  await expect.poll(actions).toEqual(['answered', 'connected', 'ended'])

  // What was being written waits under the call, and is for whom it was meant.
  await page.locator('#remarks-save').click()
  await page.locator('#ov-remarks').waitFor({ state: 'hidden' })
  const remarks = await page.evaluate(() =>
    window.MorvikAgent.getProfiles().map(({ character }) => character.name + character.userRemark),
  )
  // Name and remark are joined: the first role has no remark, and '阿宁' with '宁宁' gives '阿宁宁宁'.
  expect(remarks).toEqual(['沈砚', '阿宁宁宁'])

  // What was heard is no news.
  const { conversations: unread } = await page.evaluate(() =>
    window.MorvikAgent.getUnreadSummary(JSON.parse(localStorage.vemo_unread_reads ?? '{}')),
  )
  expect(unread).toEqual({})

  await page.evaluate(() => window.MorvikAgent.drainProactivePushMessages())
  await page.locator('.ew-recent-chat', { hasText: '沈砚' }).click()
  await standsInChatWith(page, '是同一场')
  await standsInChatWith(page, '📞 通话已结束')

  // Nobody else gets the words that were begun for him.
  const switchTo = (id: string) => page.evaluate((id) => window.MorvikAgent.switchProfile(id).then(() => {}), id)
  const ningId = await page.evaluate(() => window.MorvikAgent.getProfiles()[1]!.id)
  await page.locator('#input').fill('晚安')
  await switchTo(ningId)
  expect(await page.locator('#input').inputValue()).toBe('')
  await switchTo(roleId)
  expect(await page.locator('#input').inputValue()).toBe('晚安')
  await model.close()
})

for (const platform of ['android', 'ios'] as const) {
  journey('a call whose page has died leaves no open microphone', platform, async ({ start }) => {
    const model = await startModelService()
    const page = await start()
    await connect(page, model)
    await page.locator('#home-new-chat').dispatchEvent('click')
    await page.locator('#btn-walkie').click()
    await microphoneIs(page, 'recognition')
    await endPage(page)
    // The dead page can no longer hang up, so the state is read through the page that starts after
    // it.
    await microphoneIs(await start(), 'off')
    await model.close()
  })
}
