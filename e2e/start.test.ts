/*
 * Checks that the app starts on three platforms, and that a second web tab shows a waiting text
 * until the first one closes.
 */
import { journey, waitForHome } from './journey'

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('the app starts', platform, async ({ start }) => {
    await start()
  })
}

journey('a second tab waits, and goes on when the first one closes', 'web', async ({ start, visit }) => {
  const first = await start()
  const second = await visit()
  await second.locator('#boot-status', { hasText: 'Vemo 已经在另一个页面里打开了。' }).waitFor()
  await first.close()
  await waitForHome(second)
})
