import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { openGame, seatPlayers } from '../games'
import { journey, waitForHome } from '../journey'

const drawFirst = async (page: Page) => {
  await page.locator('#imprint-touch').click()
  return page.locator('#imprint-prompt:visible').innerText()
}

const traces = async (page: Page, count: number) => {
  // They are read anew when the page opens.
  await page.getByText(`痕迹 ${count}`).click()
  return (await page.locator('.imprint-trace > div').allInnerTexts()).map((text) => text.split(/\n+/))
}

journey('two people face cards in turns, and find them again', 'web', async ({ start }) => {
  const page = await start()
  const { answer, lastQuestion } = await seatPlayers(page)
  await openGame(page, 'home-imprint')
  await page.getByRole('button', { name: '坦白', exact: true }).click()
  const first = await drawFirst(page)
  await page.locator('#imprint-answer').fill(' <b>怕黑</b> ')
  // What was typed outlasts a slip of the finger.
  await page.locator('#imprint-next').click()
  await page.getByText('继续编辑').click()
  await page.locator('#imprint-close').click()
  await page.locator('#home-imprint').click()
  await page.getByText('留下这一枚').click()
  await page.getByText('下一枚').click()

  const second = await page.locator('#imprint-prompt').innerText()
  answer({ error: { status: 401, message: '钥匙不对' } })
  await page.getByText('让 沈砚 回应').click()
  await page.locator('#imprint-ai-answer').getByText('⚠').waitFor()
  answer({ text: '' })
  await page.getByText('让 沈砚 回应').click()
  await page.getByText('下一枚').click()
  expect(lastQuestion()).toContain(`- 阿宁面对“${first}”：<b>怕黑</b>`)

  const third = await page.locator('#imprint-prompt').innerText()
  await page.locator('#imprint-skip').click()
  await page.getByText('没有惩罚。').waitFor()

  await page.reload()
  await waitForHome(page)
  await openGame(page, 'home-imprint')
  expect([first, second, third]).not.toContain(await drawFirst(page))
  await page.getByText('轮到 沈砚').waitFor()
  expect(await traces(page, 3)).toEqual([
    ['阿宁 · 坦白 · 留白', third],
    ['沈砚 · 坦白 · 留下', second, '……'],
    ['阿宁 · 坦白 · 留下', first, '<b>怕黑</b>'],
  ])
})

journey('a slow answer stays with its card and its role, and no other role hears of it', 'ios', async ({ start }) => {
  const page = await start()
  const { answer, lastQuestion, holdBack, switchTo } = await seatPlayers(page)
  await openGame(page, 'home-imprint')
  await drawFirst(page)
  await page.locator('#imprint-answer').fill('只告诉沈砚的事')
  // The phone ends the page before the answer is left.
  await page.reload()
  await waitForHome(page)
  await openGame(page, 'home-imprint')
  await page.locator('#imprint-complete').click()
  await page.getByText('下一枚').click()
  const asked = await page.locator('#imprint-prompt').innerText()
  const letGo = holdBack()
  answer({ text: '想了很久的话' })
  await page.locator('#imprint-complete').click()
  await page.getByText('沈砚在想……').waitFor()
  await switchTo('man')
  await page.locator('#imprint-page').waitFor({ state: 'hidden' })
  letGo()
  await expect.poll(() => page.evaluate(() => localStorage.getItem('vemo_imprint_turn_v1'))).toBe('user')
  expect(lastQuestion()).toContain(asked)
  await openGame(page, 'home-imprint')
  await page.locator('#imprint-history').click()
  await page.getByText('还没有留下痕迹。').waitFor()
  await page.getByText('继续触碰').click()
  await drawFirst(page)
  await page.locator('#imprint-skip').click()
  await page.getByText('下一枚').click()
  await page.getByText('让 小满 回应').click()
  await page.getByText('这一枚已经留下。').waitFor()
  expect(lastQuestion()).not.toMatch(/只告诉沈砚的事|想了很久的话/)

  await switchTo('shen')
  await openGame(page, 'home-imprint')
  expect((await traces(page, 2))[0]!.slice(1)).toEqual([asked, '想了很久的话'])
})

journey('cards of their own are written, proposed and drawn; a minute is breathed', 'android', async ({ start }) => {
  const page = await start()
  await seatPlayers(page)
  await openGame(page, 'home-imprint')
  await page.locator('#imprint-builder-open').click()
  const library = page.locator('#imprint-library')
  await page.locator('#imprint-ai-create').click()
  await page.getByText('确认加入').first().click()
  await library.getByText('坦白 · 轻一点 · TA 提议').waitFor()
  expect(await page.getByText('确认加入').count()).toBe(2)
  await library.getByText('删除').click()
  await page.getByText('还没有自定义印记。').waitFor()

  await page.locator('#imprint-compose-kind').selectOption('action')
  for (const text of ['{{user}}给{{name}}唱一句', '{{user}} 给 {{name}} 唱一句']) {
    await page.locator('#imprint-compose-text').fill(text)
    await page.locator('#imprint-save-question').click()
    await library.getByText('行动 · 轻一点 · 你写下').waitFor()
  }
  await page.getByText('这枚印记已经在题库里了').waitFor()
  await page.getByText('知道了').click()

  const pressBack = () => page.evaluate(() => window.simulatedPhone!.pressBack())
  await pressBack()
  await page.getByRole('button', { name: '去做', exact: true }).click()
  const drawn = [await drawFirst(page)]
  while (drawn.length < 7) {
    await page.getByText('换一枚').click()
    await page.getByText(`第 ${drawn.length + 1} 枚`).waitFor()
    drawn.push(await page.locator('#imprint-prompt').innerText())
  }
  expect(drawn).toContain('阿宁给沈砚唱一句')

  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.locator('#imprint-timer-toggle').click()
  expect(await page.locator('#imprint-clock').innerText()).toBe('01:00')
  await page.clock.runFor(65_000)
  await page.getByText('时间到了，也可以慢慢回答').waitFor()
  expect(await page.locator('#imprint-clock').innerText()).toBe('00:00')
  await page.clock.resume()
  await pressBack()
  await page.locator('#imprint-page').waitFor({ state: 'hidden' })
})
