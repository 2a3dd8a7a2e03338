import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { openGame, seatPlayers } from '../games'
import { journey, waitForHome } from '../journey'

const cell = (page: Page, row: number, col: number) => page.getByRole('button', { name: `第 ${row} 行，第 ${col} 列` })
const stones = (page: Page) => page.locator('#gomoku-board').getByRole('button', { name: /[黑白]棋/ })

journey('the user wins, whether the role takes a taken place or has no answer', 'web', async ({ start }) => {
  const page = await start()
  const { answer, switchTo } = await seatPlayers(page)
  await openGame(page, 'home-gomoku')
  await page.getByText('阿宁执黑棋。').waitFor()
  answer({ text: '{"row":1,"col":1,"comment":"抢你的位置"}' })
  await cell(page, 1, 1).click()
  await page.getByText('抢你的位置').waitFor()
  answer({ text: '我想想' })
  await cell(page, 1, 2).click()
  await page.getByText('这一手先落在这里。').waitFor()
  for (const col of [3, 4]) {
    answer({ text: JSON.stringify({ row: 15, col: col * 2, comment: `<i>第 ${col} 手` }) })
    await cell(page, 1, col).click()
    await page.getByText(`<i>第 ${col} 手`).waitFor()
  }
  await cell(page, 1, 5).click()
  await page.getByText('阿宁赢了这一局。').waitFor()
  expect(await page.locator('#gomoku-board button:enabled').count()).toBe(0)
  await page.locator('#gomoku-new').click()
  await page.getByText('阿宁执黑棋。').waitFor()
  expect(await stones(page).count()).toBe(0)

  // No role goes on with another one's game, or takes over its words.
  answer({ text: '{"row":9,"col":9,"comment":"只说给你听"}' })
  await cell(page, 8, 8).click()
  await page.getByText('只说给你听').waitFor()
  await switchTo('man')
  await openGame(page, 'home-gomoku')
  await page.getByText('阿宁执黑棋。').waitFor()
  expect(await stones(page).count()).toBe(0)
  await switchTo('shen')
  await openGame(page, 'home-gomoku')
  await page.getByText('只说给你听').waitFor()
  expect(await stones(page).count()).toBe(2)
})

journey('a role that was left while it chose moves once, after coming back', 'ios', async ({ start }) => {
  const page = await start()
  const { holdBack } = await seatPlayers(page)
  await openGame(page, 'home-gomoku')
  let letGo = holdBack()
  await cell(page, 8, 8).click()
  await page.getByText('沈砚在看棋盘').waitFor()
  await page.locator('#gomoku-close').click()
  await page.locator('#home-gomoku').dispatchEvent('click')
  expect(await cell(page, 1, 1).isDisabled()).toBe(true)
  letGo()
  await page.getByText('轮到你').waitFor()

  letGo = holdBack()
  await cell(page, 1, 1).click()
  await page.reload()
  letGo()
  await waitForHome(page)
  await openGame(page, 'home-gomoku')
  await page.getByText('轮到你').waitFor()
  expect(await stones(page).count()).toBe(4)
})

journey('every role keeps its own board, and remembers a game that was left', 'android', async ({ start }) => {
  const page = await start()
  const { lastQuestion, switchTo } = await seatPlayers(page)
  const play = async (row: number, col: number) => {
    await openGame(page, 'home-gomoku')
    await cell(page, row, col).click()
    await page.getByRole('button', { name: '白棋' }).waitFor()
  }
  await switchTo('man')
  await page.evaluate(async () => void (await window.MorvikAgent.saveSettings({ character: { userName: '' } })))
  await play(3, 3)
  expect(lastQuestion()).toContain('你执白棋 O，用户 执黑棋 X')
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await switchTo('shen')
  await play(8, 8)

  // The answer to a question about one board does not clear another.
  await page.locator('#gomoku-new').click()
  await switchTo('man')
  await page.getByText('重新开局').click()
  await page.locator('#gomoku-page').waitFor({ state: 'hidden' })
  await openGame(page, 'home-gomoku')
  await page.getByRole('button', { name: '第 3 行，第 3 列，黑棋' }).waitFor()
  expect(await stones(page).count()).toBe(2)

  await page.locator('#gomoku-new').click()
  await page.locator('.dialog.show').getByText('重新开局').click()
  await page.getByText('你执黑棋。').waitFor()
  await page.evaluate(() =>
    window.MorvikAgent.relationshipGameReply({ prompt: '那盘棋呢？', kind: 'truth', history: [] }),
  )
  expect(lastQuestion()!.match(/：[^：]*，共 \d+ 手/g)).toEqual(['：未分胜负时重新开了新局，旧局已结束，共 2 手'])
})
