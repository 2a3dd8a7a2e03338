/*
 * Checks invitations in both directions on both phones. First a role's words in the chat bring a
 * card, and the user accepts on the sheet it opens. Then the user's invitation, made through the
 * agent's own interface, is accepted by the role after the next message. The home page at the end
 * tells of the trip accepted first.
 */
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import type { PlatformName } from '#src/platform/phone'
import { connect, openFromHome, say, words } from '../chatting'
import { journey } from '../journey'
import { button } from '../steps'
import { storeChats } from '../stored-chats'

for (const platform of ['android', 'ios'] satisfies PlatformName[]) {
  journey('in a chat a role invites the user into the town, and answers an invitation there', platform, async (app) => {
    const model = await startModelService()
    // Registered at once, so that the service is closed even when a later step fails.
    onTestFinished(() => model.close())
    const page = await app.start()
    await storeChats(page, [{ role: { name: '沈砚' }, messages: words(2) }])
    await connect(page, model)
    // The result is dropped, or `evaluate` would send the whole map back.
    await page.evaluate(() => window.MorvikAgent.refreshCityMap!().then(() => {}))
    await openFromHome(page)
    await say(page, '带我去海边')
    await page.locator('#send:not([disabled])').waitFor()
    const card = page.locator('.city-chat-card', { hasText: '小城邀约' })
    await card.getByText('海边', { exact: true }).tap()
    await button(page, '好，一起去').tap()
    await expect
      .poll(() => page.evaluate(() => window.MorvikAgent.getCityMap!().invitations[0]?.status))
      .toBe('accepted')
    // The answer is stored before the sheet tells of it.
    await button(page, '好，一起去').waitFor({ state: 'detached' })
    // The sheet first, then the map.
    await page.keyboard.press('Escape')
    // Waiting here keeps the second Escape from meeting a sheet that is still open.
    await page.locator('.ct-sheet').waitFor({ state: 'detached' })
    await page.keyboard.press('Escape')
    await page.locator('.ct-map.show').waitFor({ state: 'detached' })

    const id = await page.evaluate(async () => {
      const town = await window.MorvikAgent.cityInvite!({ actorId: 'role0', placeId: 'park', note: '走走' })
      // The role's own invitation from before is in the list too, so the sender tells them apart.
      return town.invitations.find(({ sender }) => sender === 'user')!.id
    })
    const statusOf = () =>
      page.evaluate(
        (wanted) => window.MorvikAgent.getCityMap!().invitations.find((one) => one.id === wanted)?.status,
        id,
      )
    await say(page, '晚上去公园走走吗')
    // Polled, since the status changes only once the role has answered.
    await expect.poll(statusOf).toBe('accepted')

    await page.locator('#btn-home').tap()
    await page.locator('[data-home-page="home-touch"]').tap()
    await page.locator('#home-atmos-doing', { hasText: '沈砚 此刻：在去海边的路上' }).waitFor()
  })
}
