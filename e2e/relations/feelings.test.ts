import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect } from 'vitest'
import { COMPANION_ADDRESS, COMPANION_TOKEN, startCompanionServer } from '#dev/services/companion/server'
import type { Question } from '#dev/services/model/answer'
import { type ModelService, startModelService } from '#dev/services/model/service'
import { openFromHome } from '../chatting'
import { journey, waitForHome } from '../journey'
import { storeChats } from '../stored-chats'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const meet = async (page: Page, prompt: string) => {
  const messages = [{ content: '在吗' }, { content: '在。' }]
  await storeChats(page, [
    { role: { name: '沈砚', prompt }, messages },
    { role: { name: '小满' }, messages },
  ])
}

const connect = (page: Page) =>
  page.evaluate(async (baseUrl) => {
    const provider = { type: 'deepseek', baseUrl, apiKey: 'any', model: 'practice' } as const
    await window.MorvikAgent.saveSettings({ provider, desireAdultConfirmed: true })
  }, service.baseUrl)

const openFromInfo = async (page: Page, cell: string) => {
  await page.locator('#btn-menu').click()
  await page.locator(`#chat-more-${cell}`).click()
}

/** The role is moved by what is said, then answers. Ratings in the background are none of this. */
const say = async (page: Page, message: string, feelings: object, text: string) => {
  const toolCalls = [{ name: 'update_emotion_state', arguments: { trigger: message, ...feelings } }]
  const isChat = (question: Question) => question.tools.length > 0
  service.script(
    (question) => (isChat(question) ? { toolCalls } : undefined),
    (question) => (isChat(question) ? { text } : undefined),
  )
  await page.locator('#input').fill(message)
  await page.locator('#send').click()
  await page.locator('#ov-emotion.show').waitFor()
  await page.locator('#messages .msg:not(.live-typing)').getByText(text.slice(0, 4)).waitFor()
}

const textsOf = (page: Page, selector: string) =>
  page.locator(selector).evaluateAll((all) => all.map(({ textContent }) => textContent?.replace(/\s+/g, ' ').trim()))

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('what moves a role shows on its card, and can be taken back', platform, async ({ start }) => {
    const page = await start()
    await meet(page, '三十四岁，修旧书')
    await connect(page)
    await openFromHome(page)
    await say(page, '我淋雨了', { heartache: 60, reason: '<b>怕你着凉</b>' }, '先换袜子')
    await page.locator('#emotion-close').click()
    await say(page, '我要出差一个月', { longing: 80, heartache: 45, reason: '还没走就想了' }, '早点回来')
    expect(await textsOf(page, '.emotion-row.changed')).toEqual(['思念 80+80', '心疼 45-15'])

    for (const strongest of ['心疼 60', 'TA 还没有记录过内心状态。']) {
      await page.getByLabel('删除这条心绪变化').first().click()
      await page.locator('.dialog.show').getByText('删除', { exact: true }).click()
      await page.locator('#emotion-body').getByText(strongest, { exact: true }).first().waitFor()
      if (strongest === '心疼 60') expect(await textsOf(page, '.emotion-history .voice')).toEqual(['<b>怕你着凉</b>'])
    }
  })
}

journey('desire is between adults: once the persona tells of a minor, nothing of it shows', 'android', async (app) => {
  const page = await app.start()
  await meet(page, '三十四岁，修旧书')
  await connect(page)
  await openFromHome(page)
  await say(page, '想你了', { longing: 50, reason: '我也是' }, '我也想你<desire delta="+25" note="被想念"/>')
  await page.locator('#emotion-close').click()
  expect(await page.locator('#messages').textContent()).not.toContain('desire')
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('0→25 · 被想念').waitFor()
  await page.getByRole('button', { name: '含蓄' }).click()
  await page.getByRole('button', { name: '含蓄', pressed: true }).waitFor()
  await page.locator('#desire-close').click()

  await page.evaluate(() => window.MorvikAgent.saveSettings({ character: { prompt: '沈砚（16），就读于青藤高中' } }))
  await page.locator('#btn-menu').click()
  await page.locator('#chat-more-emotion').waitFor()
  await page.locator('#chat-more-desire').getByText('已关闭').click()
  await page.locator('#desire-body').getByText('「沈砚（16）」（TA 的人设）读起来像未成年').waitFor()
  expect(await page.locator('#desire-body').textContent()).not.toContain('被想念')
  await page.locator('#desire-close').click()
  await openFromInfo(page, 'emotion')
  await page.locator('#ov-emotion.show').waitFor()
  expect(await page.locator('#ov-emotion').textContent()).toMatch(/^(?!.*情欲).*思念 50/s)

  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await page.locator('#ov-emotion').waitFor({ state: 'hidden' })
})

journey('an adult who is shut out reads why, mends the words, and gets in', 'android', async ({ start }) => {
  const page = await start()
  await meet(page, '三十四岁，修旧书')
  await connect(page)
  const describe = (background: string) =>
    page.evaluate((about) => window.MorvikAgent.saveSettings({ userProfile: { background: about } }), background)
  await describe('养了一只2岁的金毛')
  await openFromHome(page)
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('「养了一只2岁的金毛」（你的资料）').waitFor()
  await page.locator('#desire-body').getByText('去看看').click()
  await page.locator('#user-profile-background').fill('养了一只2岁的狗')
  await page.locator('#user-profile-save').click()
  await page.locator('#desire-body').getByText('TA 此刻心里很平静').waitFor()
  await page.locator('#desire-close').click()

  // What only sounds like a child is asked above the chat, and a closed door leads there.
  const childHint = { day: '2026-03-02', words: '我爸来查房了' }
  await page.evaluate((hint) => window.MorvikAgent.saveSettings({ childHint: hint }), childHint)
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('在聊天里回答一下就会打开').waitFor()
  await page.locator('#desire-body').getByText('去看看').click()
  const strip = page.locator('#age-banner')
  await strip.getByText('你说过「我爸来查房了」。你满 18 岁了吗？').waitFor()
  await strip.getByText('满了').click()
  await strip.waitFor({ state: 'hidden' })
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('TA 此刻心里很平静').waitFor()
  await page.locator('#desire-close').click()

  await say(page, '我今年15岁，骗你的', { longing: 50, reason: '等你' }, '好')
  await page.locator('#emotion-close').click()
  await strip.getByText('你说过「我今年15岁」，所以 TA 把你当作未成年。').waitFor()
  await strip.getByText('去看看').click()
  await page.locator('#shared-memory-content').fill('')
  await page.locator('#shared-memory-save').click()
  await strip.waitFor({ state: 'hidden' })

  // An age that a role has noted stands against the answer; who presses 还没有 by mistake reads what that did.
  const askOverNote = async () => {
    const noted = { day: '2026-03-02', words: '今年15岁', isNoted: true }
    await page.evaluate((hint) => window.MorvikAgent.saveSettings({ childHint: hint }), noted)
    await strip.getByText('有角色记着「今年15岁」。你满 18 岁了吗？').waitFor()
  }
  await page.evaluate(() => window.MorvikAgent.addMemoryEntry('用户今年15岁'))
  await askOverNote()
  await strip.getByText('满了').click()
  await page.getByRole('alertdialog', { name: '还有一处要改' }).getByText('去看看').click()
  await page.locator('#ov-memory').getByText('用户今年15岁').waitFor()
  await page.locator('#memory-cancel').click()
  await askOverNote()
  await strip.getByText('还没有').click()
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('你说过「我还没满18岁」').waitFor()
})

journey('a role that only sounds young opens once the user has answered', 'android', async ({ start }) => {
  const page = await start()
  await meet(page, '画家，住在海边')
  await connect(page)
  await openFromHome(page)
  const strip = page.locator('#age-banner')
  await strip.getByText('照人设，TA 满 18 岁了吗？').waitFor()
  const want = (isWanted: boolean) =>
    page.evaluate((is) => window.MorvikAgent.saveSettings({ desireEnabled: is, desireAdultConfirmed: is }), isWanted)
  await want(false)
  await strip.waitFor({ state: 'hidden' })
  await want(true)
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('所以这里关着').waitFor()
  await page.locator('#desire-close').click()
  await strip.getByText('满了').click()
  await strip.waitFor({ state: 'hidden' })
  await openFromInfo(page, 'desire')
  await page.locator('#desire-body').getByText('TA 此刻心里很平静').waitFor()

  await page.evaluate(() => window.MorvikAgent.saveSettings({ character: { prompt: '画家，住在海边' } }))
  await strip.waitFor()
  const left = await page.evaluate(async () => {
    const deleted = window.MorvikAgent.deleteProfile('role0')
    document.querySelector<HTMLElement>('#age-banner-plain')!.click()
    return (await deleted).character.prompt
  })
  expect(left, 'the card of the next role').not.toContain('画家')
})

journey('the card shows both layers while there is a server, and no longer', 'android', async ({ start, reach }) => {
  const server = await reach(await startCompanionServer())
  const page = await start()
  const push = (enabled: boolean) =>
    page.evaluate((serverPush) => window.MorvikAgent.saveSettings({ serverPush }), {
      enabled,
      baseUrl: COMPANION_ADDRESS,
      token: COMPANION_TOKEN,
      showPreview: false,
    })
  await meet(page, '三十四岁，修旧书')
  await connect(page)
  await push(true)
  await openFromHome(page)
  await say(page, '我要出差一个月', { longing: 80, reason: '还没走就想了' }, '早点回来')
  await page.locator('#emotion-close').click()
  await expect.poll(() => server.requests.map(({ route }) => route)).toContain('POST /v1/turn')
  await openFromInfo(page, 'emotion')
  await expect.poll(() => textsOf(page, '.emotion-row')).toEqual(['想念 8'])
  await page.locator('#emotion-close').click()

  await push(false)
  await openFromInfo(page, 'emotion')
  await page.locator('#emotion-body').getByText('思念 80', { exact: true }).first().waitFor()
})

journey('a first rating that is missing is made up for', 'ios', async ({ start }) => {
  const page = await start()
  await meet(page, '三十四岁，修旧书')
  await openFromHome(page)
  await openFromInfo(page, 'ai-affection')
  await page.getByText('TA 对你的首次评分尚未完成，后台会自动重试').waitFor()
  await page.locator('#ai-character-affection-retry').click()
  await page.getByText('已补 0 条；2 个角色仍失败，可稍后重试').waitFor()

  service.script({ text: '{"score":130,"reason":"像认识了很久"}' })
  await connect(page)
  await page.locator('#ai-affection-score').getByText('（超出 100）').waitFor()
  expect(await page.locator('#ai-character-affection-status').count()).toBe(0)
  await page.locator('#ai-user-affection-log').click()
  await page.locator('#affection-log-history').getByText('像认识了很久').waitFor()
  expect(await page.locator('#affection-log-score').textContent()).toBe('130')
})

journey('saving the score of one role leaves what is typed for another', 'web', async ({ start }) => {
  const page = await start()
  await meet(page, '')
  const open = async () => {
    await page.locator('[data-home-page=home-settings]').click()
    await page.locator('#home-user-affection').click()
  }
  await open()
  const card = (name: string) => page.locator('#user-affection-list form', { hasText: name })
  await card('小满').getByLabel('原因').fill('还没写完')
  await card('沈砚').getByLabel('分数').fill('130')
  await card('沈砚').getByLabel('原因').fill('记得我怕冷')
  await card('沈砚').getByText('保存').click()
  await page.getByText('我的好感度已保存').waitFor()
  expect(await card('沈砚').getByLabel('分数').inputValue()).toBe('100')
  expect(await card('小满').getByLabel('原因').inputValue()).toBe('还没写完')

  await page.reload()
  await waitForHome(page)
  await open()
  await card('沈砚').getByText('上次：+50 · 记得我怕冷').waitFor()
})
