/*
 * Drives one journey on the simulated Android phone: a role posts once its time has come, then the
 * same role is blocked from its chat and turns up elsewhere. Three roles are stored before the
 * model service is connected, since one is blocked and the other two form a group.
 */
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, openFromHome, words } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'
import { storeTexts } from '../stored-texts'

journey('a role posts by itself, and comes looking when it is blocked', 'android', async ({ start }) => {
  const service = await startModelService()
  onTestFinished(service.close)
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: words(2) },
    { role: { name: '阿宁' }, messages: [] },
    { role: { name: '小秋' }, messages: [] },
  ])
  await connect(page, service)
  const authors = () => page.evaluate(() => window.MorvikAgent.listMoments().map(({ authorId }) => authorId))
  // Each poll sets the stored text back to '0' and fires visibilitychange again, because a single
  // nudge might come too early.
  const postsWhenDue = async () => {
    await page.evaluate(storeTexts, { 'vemo-last-auto-moment': '0' })
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    return authors()
  }
  await expect.poll(postsWhenDue, { interval: 500 }).toContain('role0')

  // The group must exist before the block: the awaited notice counts 群聊 1 条, though role0 is no
  // member.
  await page.evaluate(() => window.MorvikAgent.createGroupChat({ memberIds: ['role1', 'role2'] }))
  await openFromHome(page)
  await page.locator('#btn-menu').click()
  const cell = page.locator('#chat-more-block')
  await cell.click()
  const question = page.getByRole('alertdialog', { name: '确定拉黑 沈砚 吗？' })
  await question.getByRole('button', { name: '拉黑' }).click()
  await page.getByText('TA 来找你了 · 朋友圈 1 条 · 群聊 1 条').waitFor()
  await cell.getByText('取消拉黑').click()
  await page.getByText('已取消拉黑').waitFor()
})
