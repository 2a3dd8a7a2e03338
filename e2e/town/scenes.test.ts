/*
 * Drives a scene in the town on both phones, from checking in at the café to putting the scene
 * away and finding it again among past meetings. `startInTown` prepares the state: two roles with
 * a model and a stay in the café, stored before the app starts anew. The journey then works mostly
 * through the buttons, while `model`, shared by both platforms, answers for the roles and keeps
 * the requests that the later checks read.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import type { PlatformName } from '#src/platform/phone'
import type { Character } from '#src/runtime/types'
import { type Journey, journey } from '../journey'
import { button, reads } from '../steps'
import { storeRecords, textsOf } from '../stored-chats'

const model = await startModelService()
afterAll(() => model.close())

/** 沈砚 and 苏苏 sit in the café and can talk. Only he has chosen a voice. */
const startInTown = async ({ start }: Journey): Promise<Page> => {
  const page = await start()
  const voice = { source: 'minimax', minimaxVoiceId: 'calm-night' } as Character['voice']
  const texts = textsOf([
    { role: { name: '沈砚', prompt: '三十岁，话不多', voice }, messages: [] },
    { role: { name: '苏苏', prompt: '三十岁，开朗' }, messages: [] },
  ])
  // The texts are JSON, so they are parsed to add the providers and the town, and written back as
  // strings below.
  const [settings, db] = ['morvik-agent-settings-v1', 'morvik-agent-db-v1'].map((key) => JSON.parse(texts[key]!))
  for (const role of settings.profiles) {
    role.provider = { type: 'openai-compatible', baseUrl: model.baseUrl, apiKey: 'x', model: 'practice' }
  }
  const at = Date.now()
  // Both stays last an hour from now, 3,600,000 ms, so the roles do not leave during the journey.
  const stay = { placeId: 'cafe', at, until: at + 3_600_000, source: 'conversation', visibility: 'public' }
  db.iosCity = { enabled: true, positions: { role0: stay, role1: stay } }
  await storeRecords(page, {
    ...texts,
    'morvik-agent-settings-v1': JSON.stringify(settings),
    'morvik-agent-db-v1': JSON.stringify(db),
  })
  // The key for the voice goes to a native plugin, not into the stored texts, so it is saved once
  // the app runs again.
  await page.evaluate(async () => {
    const { Capacitor } = window as unknown as { Capacitor: Record<string, (...options: unknown[]) => Promise<void>> }
    await Capacitor.nativePromise!('VemoVoice', 'saveMinimaxConfig', { apiKey: 'x' })
  })
  return page
}

for (const platform of ['android', 'ios'] satisfies PlatformName[]) {
  journey(
    'the user drops in on two roles, talks with them, listens, and puts the scene away',
    platform,
    async (app) => {
      const page = await startInTown(app)
      const scenes = page.locator(`#${platform}-city-social`)
      await page.evaluate(() => window.VemoCityMap!.open({ placeId: 'cafe' }))
      await button(page, '⌖ 在这里打卡').tap()
      await button(page, '✓ 你已在这里').waitFor()
      // Read anew on each call, and undefined until there is a scene, which the poll below allows
      // for.
      const scene = () => page.evaluate(() => window.MorvikAgent.getCityMap!().scenes[0])
      await expect.poll(async () => (await scene())?.messages.length).toBeGreaterThan(0)
      // The place's sheet leads to the scene itself.
      expect(await page.locator('#city-scene-notice.show').count()).toBe(0)
      await button(page, '收起').tap()
      const detail = { sceneId: (await scene())!.id }
      // Sent by hand, so that the notice comes at a known moment, after the sheet has been closed.
      await page.evaluate((detail) => {
        window.dispatchEvent(new CustomEvent('vemo-city-scene-message', { detail }))
      }, detail)
      await reads(page, '#city-scene-notice', '开口了')
      // A ringing call hides the notice; once the call is declined, it has to come back.
      await page.evaluate(() => window.simulatedPhone!.ring(''))
      await page.locator('#city-scene-notice').waitFor({ state: 'hidden' })
      await button(page, '拒绝').tap()
      // The notice goes by itself. On a busy computer it may be gone before a finger has found its button.
      await page.locator('#city-scene-notice.show').waitFor()
      // An event sent this way needs the button only in the document, not visible or still.
      await page.locator('#city-scene-notice button', { hasText: '看看现场' }).dispatchEvent('click')
      await scenes.getByRole('heading', { name: '咖啡厅' }).waitFor()

      await scenes.getByPlaceholder('你想对在场的人说什么？').fill('你们好')
      await button(page, '说一句').tap()
      // Only lines after the user's own match, so what the roles said earlier does not pass for an
      // answer.
      await page.locator('.ct-mine ~ .ct-line').first().waitFor()

      await button(page, '轮流听现场').tap()
      await reads(page, '.ct-scene-status', '沈砚正在说话…')
      await button(page, '停止现场语音').tap()

      // The roles also rate one another meanwhile.
      const lines = () => model.requests.filter(({ body }) => JSON.stringify(body).includes('现场发言'))
      // Lines asked for earlier are among the requests too; those from this index on belong to the
      // talk that goes on.
      const asked = lines().length
      // A minute's delay keeps the next line unanswered, so that ending the scene meets a request
      // still under way.
      model.script(({ message }) => (message.includes('现场发言') ? { delay: 60_000 } : undefined))
      await button(page, '让他们继续聊').tap()
      await expect.poll(() => lines().length).toBeGreaterThan(asked)
      await button(page, '结束并收好').tap()
      await scenes.getByText('已收好').waitFor()
      const isBrokenOff = expect.objectContaining({ brokenOff: true })
      // Ending the scene has to break off a running request, not just leave its answer unused.
      await expect.poll(() => lines().slice(asked)).toContainEqual(isBrokenOff)

      await scenes.locator('.ct-met').tap()
      await scenes.getByText('你们好').waitFor()
      // Android goes back by its system button, iOS by Escape here. Each step leaves one level:
      // first the kept scene, then the list of meetings.
      const stepBack = () =>
        platform === 'android' ? page.evaluate(() => window.simulatedPhone!.pressBack()) : page.keyboard.press('Escape')
      await stepBack()
      await scenes.getByRole('heading', { name: '城里的相遇' }).waitFor()
      await stepBack()
      await scenes.waitFor({ state: 'hidden' })
    },
  )
}
