/*
 * Checks that `storeChats` wins over settings which the running page keeps saving.
 */
import { expect } from 'vitest'
import { journey } from './journey'
import { storeChats } from './stored-chats'

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('a journey gets its chats, whatever the app has saved and is saving', platform, async ({ start }) => {
    const page = await start()
    await page.evaluate(async () => {
      const save = () => window.MorvikAgent.saveSettings({ character: { name: `旧${Date.now()}` } })
      await save()
      // With a save every 5 ms, one is likely to be under way just when the page is left.
      setInterval(save, 5)
    })
    await storeChats(page, [{ role: { name: '林深' }, messages: [] }])
    expect(await page.evaluate(() => window.MorvikAgent.getSettings().character.name)).toBe('林深')
  })
}
