import type { BrowserContext } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../journey'

const RETRY = '。点这里重试；反复出现请截图这行字发给开发者。'

/** The page with another main script. */
const mainScript = (body: string) => (context: BrowserContext) =>
  context.route(/index-legacy/, (route) => route.fulfill({ contentType: 'text/javascript', body }))

const problems: [what: string, cause: (context: BrowserContext) => Promise<unknown>, sentence: string][] = [
  [
    'a missing script',
    (context) => context.route(/index-legacy/, (route) => route.abort()),
    `启动出错：资源加载失败，请检查网络后重试${RETRY}`,
  ],
  [
    'storage that cannot be opened',
    (context) =>
      context.addInitScript(() => {
        IDBFactory.prototype.open = () => {
          throw new Error('磁盘坏了')
        }
      }),
    `：磁盘坏了${RETRY}`,
  ],
  [
    'a screen that cannot start',
    (context) =>
      context.addInitScript(() => {
        // A browser that is slow to hand out the lock must not cover the error with talk of another page.
        LockManager.prototype.request = () => new Promise<never>(() => {})
        Object.defineProperty(window, 'visualViewport', {
          get: () => {
            throw new Error('屏幕坏了')
          },
        })
      }),
    `启动出错：屏幕坏了${RETRY}`,
  ],
  ['a long error', mainScript(`throw new Error('长'.repeat(300))`), `启动出错：${'长'.repeat(120)}${RETRY}`],
  [
    'a start that takes too long',
    async (context) => {
      await mainScript('System.register([], () => ({ execute() {} }))')(context)
      await context.addInitScript(() => {
        const later = window.setTimeout
        window.setTimeout = ((task: () => void, ms: number) => later(task, ms === 12_000 ? 0 : ms)) as typeof later
      })
    },
    '启动时间异常地长。如果一直停在这里：点这里重试；仍不行请在系统设置里更新「Android System WebView」（当前：Chrome ',
  ],
]

for (const [what, cause, sentence] of problems) {
  journey(`${what} is told on the boot screen, and a tap tries again`, 'web', async ({ context, visit, errors }) => {
    await cause(context)
    const page = await visit()
    const status = page.locator('#boot-status.boot-problem')
    await status.waitFor()
    await page.waitForTimeout(700)
    expect(await status.textContent()).toContain(sentence)
    await Promise.all([page.waitForEvent('framenavigated'), status.click()])
    errors.length = 0
  })
}
