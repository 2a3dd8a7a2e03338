/*
 * Starts the app with newer browser features deleted and then uses it, so that a start or the
 * reading of a document fails here if it leans on one of them without a replacement. An init
 * script runs on each load before the page's own scripts, which is why it is registered on the
 * context before `start`. The last journey deletes nothing: it gets at the script loader in the
 * same early way and keeps a list, read at the end, of how each script was registered.
 */
import { expect } from 'vitest'
import { journey } from '../journey'

/** What came after the oldest web view that the app runs in. */
const LATER = {
  'Array.prototype': 'at flat flatMap findLast findLastIndex toReversed toSorted toSpliced with group groupToMap',
  'Blob.prototype': 'arrayBuffer bytes stream text',
  'Element.prototype': 'replaceChildren toggleAttribute getAnimations checkVisibility setHTML',
  'HTMLImageElement.prototype': 'decode',
  'Promise.prototype': 'finally',
  'String.prototype': 'at matchAll replaceAll trimStart trimEnd isWellFormed toWellFormed',
  AbortSignal: 'any timeout',
  'Crypto.prototype': 'randomUUID',
  JSON: 'rawJSON isRawJSON',
  Map: 'groupBy',
  Object: 'fromEntries hasOwn groupBy',
  Promise: 'allSettled any try withResolvers',
  window:
    'AbortController AggregateError BigInt ResizeObserver WeakRef globalThis queueMicrotask requestIdleCallback structuredClone visualViewport',
}

type Values = Record<string, unknown>

/** Runs in the page. */
const forget = (later: typeof LATER) => {
  for (const [owner, names] of Object.entries(later)) {
    // 'Array.prototype' is walked from the window to `Array` and on to its prototype, where `at`,
    // `flat` and the others are then deleted. The key 'window' works too, since `window.window` is
    // the window itself.
    const target = owner.split('.').reduce((at, part) => at[part] as Values, window as unknown as Values)
    for (const name of names.split(' ')) delete target[name]
  }
}

journey('the app starts in an old web view', 'android', async ({ context, start }) => {
  await context.addInitScript(forget, LATER)
  const page = await start()
  // `AbortController` is among the deleted names, so the one made here is what the page has put in
  // its place. It has to hand on the reason, not just the aborted state.
  const heard = await page.evaluate(() => {
    const control = new AbortController()
    let reason: unknown
    control.signal.addEventListener('abort', () => {
      reason = control.signal.reason
    })
    control.abort('停')
    return [reason, control.signal.aborted]
  })
  expect(heard).toEqual(['停', true])
})

journey('documents are read in an old web view', 'android', async ({ context, start }) => {
  await context.addInitScript(forget, LATER)
  const page = await start()
  await page.locator('#home-new-chat').click()
  for (const [name, text] of Object.entries({ 'plan.docx': /先去海边。/, 'font-left-out.pdf': /押金 *3000/ })) {
    await page.locator('#file-input').setInputFiles(`e2e/files/${name}`)
    // The input is read once, without another try, so the notice has to be waited for first.
    await page.getByText(`已读取「${name}」正文`).waitFor()
    expect(await page.locator('#input').inputValue()).toMatch(text)
  }
})

/** Runs in the page: notes of each script whether it is strict. Only then does asking for a caller throw. */
const watchModes = () => {
  const strict: boolean[] = []
  let loader: { register(needs: string[], declare: () => unknown): unknown }
  // An accessor catches the loader in the moment it is assigned to `window.System`, before a
  // script can register with it.
  Object.defineProperty(window, 'System', {
    get: () => loader,
    set(made: typeof loader) {
      loader = made
      made.register = (needs, declare) => {
        try {
          void declare.caller
          strict.push(false)
        } catch {
          strict.push(true)
        }
        // The new `register` hides the loader's own, which is therefore taken from the prototype
        // and called on the loader.
        return Object.getPrototypeOf(made).register.call(made, needs, declare)
      }
    },
  })
  Object.assign(window, { strict })
}

journey(
  'the first script and late ones are strict, so a write to a stored message fails aloud',
  'android',
  async ({ context, start }) => {
    await context.addInitScript(watchModes)
    const page = await start()
    await page.locator('#home-new-chat').click()
    await page
      .locator('#file-input')
      .setInputFiles({ name: '信.txt', mimeType: 'text/plain', buffer: Buffer.from('早') })
    await page.getByText('已读取「信.txt」正文').waitFor()
    const strict = await page.evaluate<boolean[]>('strict')
    // An empty list would pass the next check as well, so this one first shows that several
    // scripts were seen.
    expect(strict.length).toBeGreaterThan(1)
    expect(strict).not.toContain(false)
  },
)
