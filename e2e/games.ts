import type { Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import type { Answer } from '../dev/services/model/answer'
import { startModelService } from '../dev/services/model/service'

/** 沈砚, who is active, and 小满; both answer through the practice model, as slowly as the journey wants. */
export const seatPlayers = async (page: Page) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const roles = await page.evaluate(async (baseUrl) => {
    const provider = { type: 'deepseek', baseUrl, apiKey: 'any', model: 'practice' } as const
    const shen = await window.MorvikAgent.saveSettings({ provider, character: { name: '沈砚', userName: '阿宁' } })
    const man = await window.MorvikAgent.createProfile({ provider, character: { name: '小满' } })
    await window.MorvikAgent.switchProfile(shen.activeProfileId)
    return { shen: shen.activeProfileId, man: man.activeProfileId }
  }, model.baseUrl)

  // Ratings ask the same model meanwhile; games are told apart by their words.
  const isGame = (text: string) => /「关系印记」|当前棋盘/.test(text)
  let gate = Promise.resolve()
  await page.context().route(
    () => true,
    async (route) => {
      if (isGame(route.request().postData() ?? '')) await gate
      await route.fallback()
    },
  )

  return {
    /** The next question of a game gets this answer. */
    answer: (answer: Answer) => model.script(({ system, message }) => (isGame(system + message) ? answer : undefined)),
    lastQuestion: () =>
      model.requests
        .map(({ body }) => JSON.stringify(body.messages))
        .filter(isGame)
        .at(-1),
    /** No question of a game reaches the model until the function that this returns is called. */
    holdBack() {
      let letGo = () => {}
      gate = new Promise((resolve) => {
        letGo = resolve
      })
      return letGo
    },
    switchTo: (role: keyof typeof roles) =>
      page.evaluate(async (id) => void (await window.MorvikAgent.switchProfile(id)), roles[role]),
  }
}

export const openGame = async (page: Page, cell: 'home-gomoku' | 'home-imprint') => {
  await page.locator('[data-home-page=home-touch]').click()
  // The iPhone hides both tiles; its cards that lead there change with the hour.
  await page.locator(`#${cell}`).dispatchEvent('click')
}
