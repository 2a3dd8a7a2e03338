/*
 * Throws two errors in the started app and follows them to a single notice, a single report to the
 * phone and a switch to fewer effects that outlasts a reload.
 */
import { expect } from 'vitest'
import { journey } from '../journey'

journey(
  'an error after the start is told once; with fewer effects the app goes on',
  'android',
  async ({ start, errors }) => {
    const page = await start()
    await page.waitForFunction('window.__vemoBootDone')
    await page.evaluate(() => {
      document.body.click()
      document.body.click()
      // Thrown from timers, the errors go uncaught in the page instead of failing `evaluate`.
      for (const word of ['小满的秘密', '又一个'])
        setTimeout(() => {
          throw new TypeError(word)
        })
    })
    const notice = page.getByRole('alert')
    await notice.getByText('页面显示遇到问题，内容未被清除。').waitFor()
    expect(await notice.count()).toBe(1)
    // `splice(0)` takes the two expected errors out of the journey's list while counting them.
    expect(errors.splice(0)).toHaveLength(2)

    const calls = await page.evaluate(() => window.simulatedPhone!.do('calls'))
    const told = calls.filter(({ method }) => method === 'recordEvent').map(({ options }) => options)
    const home = expect.stringMatching(/^home/)
    // Two clicks and two errors make one entry each, and the error is told by its type, without
    // its message.
    expect(told).toEqual([
      { kind: 'ready', page: home, error: '' },
      { kind: 'interaction', page: home, error: '' },
      { kind: 'script_error', page: home, error: 'TypeError' },
    ])

    const reduced = page.locator('html.vemo-reduced-effects')
    await notice.getByRole('button', { name: '开启兼容模式' }).click()
    await reduced.waitFor()
    await page.reload()
    await reduced.waitFor()
  },
)
