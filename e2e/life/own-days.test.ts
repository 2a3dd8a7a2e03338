/*
 * Drives one role's day through chat, archive and written reflection, with the page connected to a
 * local model service. The first half asks for a new bedtime and job, then lets the page write up
 * the day. The second half holds one answer back, so that the day changes while it is being
 * written, and expects the late text to be thrown away.
 */
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import type {} from '#src/life/screens/life-screens'
import { connect, heldBack, say } from '../chatting'
import { journey } from '../journey'
import { button, reads } from '../steps'
import { storeChats } from '../stored-chats'

journey('a role changes its life when it is asked to, and writes about its day', 'android', async ({ start }) => {
  const service = await startModelService()
  onTestFinished(service.close)
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '早' }] }])
  await connect(page, service)
  await page.evaluate(() =>
    window.MorvikAgent.saveWorldSettings({ enabled: true, chatSparkEnabled: true, modelReflectionEnabled: true }),
  )
  await page.locator('[data-conv-id="chat0"]').tap()
  await say(page, '你以后十一点半睡，当个花艺师吧')
  await reads(page, '#messages', '我的日子，我也想认真过')
  await reads(page, '#chat-spark-status', '今日已点亮 · 连续 1 天')

  await page.evaluate(() => window.VemoLifeLegacy!.archive())
  await button(page, '整理今天').tap()
  await reads(page, '#world-archive-moments', '和你聊了一会儿')
  await reads(page, '#world-archive-reflection', '由 TA 根据当天已归档的片段写下。')
  expect((await page.locator('#world-reflection-body').textContent())!.length).toBeGreaterThan(220)

  // They go on talking while the role writes.
  const talk = (message: string) =>
    page.evaluate(async (message) => {
      await window.MorvikAgent.chatStream({ conversationId: 'chat0', message })
      await window.MorvikAgent.runWorldSchedule({ forceToday: true, notify: false })
    }, message)
  await talk('花店几点关门')
  await page.evaluate(() => window.VemoLifeLegacy!.archive())
  const { answer, letGo } = heldBack({ text: '静'.repeat(300) })
  // Only requests that mention sharedWithUser get the held answer, so the chat turn below is not
  // stuck behind it.
  service.script(({ message }) => (message.includes('sharedWithUser') ? answer : undefined))
  await button(page, '让 TA 写下今天').tap()
  await reads(page, '#world-archive-status', 'TA 正在把今天慢慢写下来')
  // Awaited to its end before letGo: the day has already changed when the 300 characters arrive,
  // and that change must make the page drop them.
  await talk('那我来接你')
  letGo()
  await reads(page, '#world-archive-status', '这一天刚刚有了变化，这段话没有留下。可以让 TA 重新写。')
  await button(page, '让 TA 写下今天').waitFor()
})
