/*
 * Opens and closes the app's screens and checks what hangs on that: scripts and styles that come
 * late, failed loads that can be tried again, what keys can reach beneath a cover, and a database
 * connection closed under the running page. The bad network is played by routes that abort a
 * script by its name. Many screens are opened by a dispatched click, which does not need its
 * target to be in view. The journey with stacked covers reads focus and `inert` between its steps,
 * so their order is part of what it checks.
 */
import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, say } from '../chatting'
import { journey, waitForHome } from '../journey'

journey(
  'a late screen is not in the first page, and is styled from the moment it comes',
  'android',
  async ({ start }) => {
    const page = await start()
    // This is the HTML as served, before a script has added anything to it.
    const firstPage = await (await page.request.get(page.url())).text()
    const cells = await page.locator('.home-cell[id], .home-more-tile').evaluateAll((all) => all.map(({ id }) => id))
    await page.evaluate(() => {
      const rules = () => [...document.styleSheets].reduce((sum, sheet) => sum + sheet.cssRules.length, 0)
      new MutationObserver((changes) => {
        for (const { target } of changes) {
          // `??=` keeps the count from when the screen was first shown. With 500 rules then and
          // 540 once a late style sheet is in, the note stays '500' and the comparison below
          // fails.
          if (target instanceof HTMLElement && target.matches('.overlay.show')) target.dataset.rules ??= `${rules()}`
        }
      }).observe(document.body, { subtree: true, attributeFilter: ['class'] })
      Object.assign(window, { rules })
    })

    for (const cell of [
      'home-agent-config',
      'home-tools',
      'home-gomoku',
      'home-star-map',
      'home-guide',
      'home-memory',
    ]) {
      expect(cells).toContain(cell)
      await page.locator(`#${cell}`).dispatchEvent('click')
      const screen = page.locator('.overlay.show')
      const id = await screen.getAttribute('id')
      expect(firstPage).not.toContain(`id="${id}"`)
      expect(Number(await screen.getAttribute('data-rules'))).toBe(await page.evaluate('rules()'))
      await page.keyboard.press('Escape')
      // Once nothing matches `.overlay.show`, the locator can only find the next screen in the
      // next round.
      await screen.waitFor({ state: 'detached' })
    }
    expect(await page.evaluate('[VemoAndroidParity.ready, VemoAndroidParity.back()]')).toEqual([true, false])
  },
)

journey('a screen that could not be loaded says so, and the others still come', 'web', async ({ start }) => {
  const page = await start()
  await page.route('**/gomoku-legacy-*.js', (route) => route.abort())
  await page.locator('#home-gomoku').dispatchEvent('click')
  await page.getByText('暂时打不开').waitFor()
  // With the network back, the same click must bring the screen, so the failed load may not be
  // remembered as final.
  await page.unroute('**/gomoku-legacy-*.js')
  await page.locator('#home-gomoku').dispatchEvent('click')
  await page.locator('.overlay.show [data-close]').first().waitFor()
  await page.keyboard.press('Escape')
  // One failure on a bad network is none.
  await page.route('**/imprint-*.js', (route) => route.abort(), { times: 1 })
  await page.locator('#home-imprint').dispatchEvent('click')
  await page.locator('.overlay.show #imprint-close').waitFor()
})

journey('who starts the app on a bad network can chat as soon as that is over', 'web', async ({ context, visit }) => {
  const model = await startModelService()
  // Set on the context before the page is opened, so the whole start goes by without these
  // scripts. Home and the connection to the model must work all the same; the message is what
  // meets the failure.
  await context.route('**/late-services-*.js', (route) => route.abort())
  const page = await visit()
  await waitForHome(page)
  await connect(page, model)
  await page.locator('#home-new-chat').dispatchEvent('click')
  await say(page, '在吗')
  await page.getByText('暂时打不开').waitFor()
  await context.unroute('**/late-services-*.js')
  // Nothing is typed again: the retry has to fetch the reply to the message that is already there.
  await page.locator('#missing-reply-retry').click()
  await page.locator('#messages .ai[data-msg-id]').waitFor()
  await model.close()
})

journey('the keys stay in what lies on top', 'web', async ({ start }) => {
  const page = await start()
  const focused = () => page.evaluate(() => document.activeElement?.textContent?.trim())
  await page.locator('#home-user-profile').dispatchEvent('click')
  const name = page.locator('.overlay.show input:visible').first()
  await name.fill('小崔')
  // An input method's Escape drops its candidates and nothing else.
  await name.dispatchEvent('keydown', { key: 'Escape', isComposing: true, bubbles: true })
  expect(await page.getByRole('alertdialog').count()).toBe(0)

  // This Escape is a real one, and as the name has been changed but not saved, it brings up a
  // question.
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').waitFor()
  // The focus goes round between two buttons: Tab on the last leads to the first, and Shift+Tab on
  // the first leads to the last. If it slipped into the screen beneath, another text would be read
  // here.
  for (const [key, button] of [
    ['Tab', '继续编辑'],
    ['Tab', '离开'],
    ['Tab', '继续编辑'],
    ['Shift+Tab', '离开'],
  ] as const) {
    await page.keyboard.press(key)
    expect(await focused()).toBe(button)
  }
  await page.keyboard.press('Escape')
  // Typing without a click shows that the focus is back in the name field, behind what was there.
  await page.keyboard.type('!')
  expect(await name.inputValue()).toBe('小崔!')
})

journey('what lies under something else is out of reach, in whatever order the covers go', 'android', async (trip) => {
  const model = await startModelService()
  const page = await trip.start()
  await connect(page, model)
  /** Which of these neither keys nor screen readers can reach. */
  const covered = () =>
    page.evaluate(() =>
      ['home-settings-gear', 'home-agent-config', 'cfg-agent-name', 'call-decline', 'pip-end', 'home-toast'].filter(
        (id) => document.getElementById(id)?.closest('[inert]'),
      ),
    )
  const focused = () => page.evaluate(() => document.activeElement?.id)

  await page.getByRole('button', { name: '我的' }).click()
  await page.locator('#home-settings-gear').press('Enter')
  // `covered` leaves out ids that are not in the document as well as those in reach, so the list
  // grows only with what is really there and blocked.
  expect([await focused(), await covered()]).toEqual(['home-settings-full', ['home-settings-gear']])
  await page.locator('#home-agent-config').press('Enter')
  await page.locator('#ov-agent-config.show').waitFor()
  expect(await covered()).toEqual(['home-settings-gear', 'home-agent-config'])

  await page.evaluate(() => window.simulatedPhone!.ring(''))
  await page.locator('#call-decline').waitFor()
  expect(await covered()).toEqual(['home-settings-gear', 'home-agent-config', 'cfg-agent-name'])
  // Clicked by script, because a real click would land on the call above. What lies below the
  // closed screen stays out of reach, as the call still covers it.
  await page.evaluate(() => document.querySelector<HTMLElement>('#ov-agent-config [data-close]')!.click())
  expect(await covered()).toEqual(['home-settings-gear', 'home-agent-config'])
  await page.locator('#call-accept').click()
  // Going back shrinks the call to a small form that covers nothing. The settings are in reach
  // again, and the focus is on the button that had opened the closed screen.
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await page.locator('#pip-end').waitFor()
  expect([await focused(), await covered()]).toEqual(['home-agent-config', ['home-settings-gear']])

  await page.keyboard.press('Escape')
  expect([await focused(), await covered()]).toEqual(['home-settings-gear', []])
  // Looks at the whole page, since a mark could also be left on something outside the list of ids.
  expect(await page.locator('[inert], #chat[aria-hidden]').count()).toBe(0)
  await page.locator('#pip-end').click()
  await model.close()
})

journey('a database that the web view has closed is opened anew', 'web', async ({ context, start }) => {
  await context.addInitScript(() => {
    const { transaction } = IDBDatabase.prototype
    // A plain function, because `this` is the database the app is using; it is kept so that the
    // test can close that very connection.
    IDBDatabase.prototype.transaction = function (...given) {
      Object.assign(window, { lastDatabase: this })
      return transaction.apply(this, given)
    }
  })
  const page = await start()
  // A `close()` called by script fires no `close` event, so the app learns of it only when its
  // next `transaction` throws.
  await page.evaluate('lastDatabase.close()')
  await page.evaluate(() => window.MorvikAgent.saveSettings({ character: { name: '沈砚' } }))
  await page.reload()
  await waitForHome(page)
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().character.name)).toBe('沈砚')
})
