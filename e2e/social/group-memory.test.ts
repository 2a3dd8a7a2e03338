/*
 * Takes one role through the whole life of its memory of a server group: switched on in the
 * settings, filled from the talk, shown, trimmed and cleared. The account is saved and the page
 * reloaded before the group is made directly in the server's world. Values typed into the settings
 * early on are read back later in the group's own panel. The model service is closed in finally,
 * whichever step fails.
 */
import { expect } from 'vitest'
import { COMPANION_TOKEN, startCompanionServer } from '#dev/services/companion/server'
import { startModelService } from '#dev/services/model/service'
import { connect } from '../chatting'
import { journey, waitForHome } from '../journey'

journey(
  'a role is given a memory of a server group, answers there, and forgets on demand',
  'android',
  async ({ start, reach }) => {
    const server = await reach(await startCompanionServer())
    const model = await startModelService()
    try {
      const page = await start()
      await connect(page, model)
      const roleId = await page.evaluate(
        async (serverPush) => {
          await window.MorvikAgent.saveSettings({ serverPush, character: { name: '沈砚' } })
          const id = window.MorvikAgent.getSettings().activeProfileId
          // Left by an earlier account; it must not stand in the way.
          const earlier = { serverScope: serverPush.baseUrl, ownerUserId: 'earlier' }
          await window.MorvikAgent.bindGroupMemoryCharacter!({ ...earlier, localProfileId: id, serverCharacterId: id })
          return id
        },
        { enabled: false, showPreview: false, baseUrl: server.address, token: COMPANION_TOKEN },
      )

      // The worker would notice the account within half a minute; a start does so at once.
      await page.reload()
      await waitForHome(page)

      const { world } = server.social
      const me = world.person(server.account(COMPANION_TOKEN).id)
      const friend = Object.assign(world.person('friend'), { displayName: '<b>小满</b>' })
      const group = world.createGroup('<img src=x onerror=alert(1)>周末去哪', me, friend)
      me.characters.set(roleId, { name: '沈砚', avatar: null, persona: '', friends: new Set() })
      world.bring(group, { person: me, characterId: roleId })

      await page.locator('[data-home-page="home-settings"]').click()
      await page.locator('#home-settings-gear').click()
      await page.locator('#home-talk summary').click()
      await page.locator('#home-group-memory').click()
      await page.locator('#gm-enable').click()
      await page.locator('#gm-private').uncheck()
      // Typed as 5 but read back as 20 in the group's panel, so too small an interval is raised;
      // the 12 below comes back as typed.
      await page.locator('#gm-turn-minIntervalSec').fill('5')
      await page.locator('#gm-turn-maxPerHour').fill('12')
      await page.keyboard.press('Enter')
      await page.getByRole('button', { name: '关闭' }).click()

      const plans = ['周六一起去看海，早上八点在车站见，谁迟到谁请大家喝奶茶', '我下个月三号生日']
      // plans[at - 10] exists for 10 and 11 alone, so the two facts lie among 58 lines of small
      // talk: 闲话0 to 闲话9, both plans, then 闲话12 to 闲话59. The panel must later count 2 memories.
      for (let at = 0; at < 60; at++) world.sayInGroup(group, { person: friend }, plans[at - 10] ?? `闲话${at}`)
      world.sayInGroup(group, { person: friend }, '@沈砚 周六来吗')
      // The role's answer has to be the last message before the memory is looked at.
      await expect.poll(() => group.messages.at(-1)?.characterId, { timeout: 60_000 }).toBe(roleId)

      await page.evaluate((detail) => window.dispatchEvent(new CustomEvent('vemo-open-group-memory', { detail })), {
        localProfileId: roleId,
        groupId: group.id,
        groupName: group.name,
      })
      await page.getByText('本群记忆（2 条）').waitFor()
      expect(await page.locator('#gm-private').isChecked()).toBe(false)
      expect(await page.locator('#gm-turn-minIntervalSec').inputValue()).toBe('20')
      expect(await page.locator('#gm-turn-maxPerHour').inputValue()).toBe('12')
      // The names of friend and group contain tags, which must be drawn as text and create no b or
      // img element.
      expect(await page.locator('#gm-panel b, #gm-group img').count()).toBe(0)
      await page.getByRole('button', { name: '置顶' }).first().click()
      await page.getByRole('button', { name: '取消置顶' }).waitFor()
      await page.getByRole('button', { name: '删除' }).last().click()
      await page.getByText('本群记忆（1 条）').waitFor()
      // One of the two memories went by itself; the other goes with the rest, after a second press
      // on the exact 清除.
      await page.locator('#gm-clear').click()
      await page.getByRole('button', { name: '清除', exact: true }).click()
      await page.getByText('还没有本群记忆').waitFor()
    } finally {
      await model.close()
    }
  },
)
