import { expect, onTestFinished } from 'vitest'
import { startModelService } from '../../dev/services/model/service'
import type { PlatformName } from '../../src/platform/phone'
import { connect, say } from '../chatting'
import { journey } from '../journey'

for (const platform of ['android', 'ios'] satisfies PlatformName[]) {
  journey('a role invites the user, and answers an invitation', platform, async ({ start }) => {
    const model = await startModelService()
    onTestFinished(() => model.close())
    const page = await start()
    await page.evaluate(() => window.MorvikAgent.refreshCityMap!())
    await connect(page, model)
    await page.locator('#home-first-chat').click()
    await say(page, '带我去海边')
    const card = page.locator('.city-chat-card')
    await card.getByText('小城邀约').waitFor()
    await page.waitForTimeout(2500)
    await page.screenshot({ path: `test-results/town-${platform}.png` })
    const invitation = await page.evaluate(async () => {
      const { people } = window.MorvikAgent.getCityMap!()
      const town = await window.MorvikAgent.cityInvite!({ actorId: people[1]!.id, placeId: 'park', note: '走走' })
      return town.invitations[1]!
    })
    await say(page, '晚上去公园走走吗')
    const statusOf = () =>
      page.evaluate((id) => window.MorvikAgent.getCityMap!().invitations.find((one) => one.id === id)?.status, invitation.id)
    await expect.poll(statusOf).toBe('accepted')
    await page.waitForTimeout(2500)
    await page.screenshot({ path: `test-results/town-${platform}-2.png` })
  })
}
