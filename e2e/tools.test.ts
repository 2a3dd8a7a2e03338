/*
 * Checks on three platforms that a role's tool call waits for the user's answer in a dialog, and
 * that only the allowed one leaves a note.
 */
import { expect } from 'vitest'
import { startModelService } from '../dev/services/model/service'
import { journey } from './journey'

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('a role does what the user allows, and says so when it may not', platform, async ({ start }) => {
    const model = await startModelService()
    const page = await start()
    await page.evaluate(
      (baseUrl) =>
        window.MorvikAgent.saveSettings({ provider: { type: 'deepseek', baseUrl, apiKey: 'any', model: 'practice' } }),
      model.baseUrl,
    )
    const say = async (message: string, answer: string) => {
      // Not awaited yet: the reply comes only after the dialog is answered, so waiting here would
      // never reach the click.
      const reply = page.evaluate(
        async (text) => (await window.MorvikAgent.chatStream({ message: text })).reply,
        message,
      )
      await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
      return reply
    }
    expect(await say('给我记一笔：notes_create', '确定')).toContain('办好了')
    expect(await say('再记一笔：notes_create', '取消')).toContain('用户拒绝了本次工具调用')
    // `toMatchObject` compares the length of arrays too, so the refused call has left no note.
    expect(await page.evaluate(() => window.MorvikAgent.request('/notes'))).toMatchObject([
      { content: '给我记一笔：notes_create' },
    ])
    await model.close()
  })
}
