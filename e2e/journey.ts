import { mkdirSync } from 'node:fs'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { afterAll, expect, inject, test } from 'vitest'
import type {} from '#src/app/morvik-agent'
import type { PlatformName } from '#src/platform/phone'
import { findBrowser } from '../dev/browser'
// What steps find on the page's window.
import type {} from '../dev/phone/browser/messages'
import { addressCookie } from '../dev/services/addresses'
import type { PracticeService } from '../dev/services/practice-service'
import { noMomentDue, storeTexts } from './stored-texts'

const QUERIES: Record<PlatformName, string> = { web: '', android: '?phone=android', ios: '?phone=ios' }

/** The first words of the app stay away from journeys that begin later. */
const WELCOMED = [{ name: 'vemo_onboarding_seen', value: '1' }]

/** So does the question that the first chat on Android asks. Runs in the page. */
const putOffAdultQuestion = () => {
  if (location.protocol === 'http:') sessionStorage.setItem('vemo_adult_asked', '1')
}

export interface Journey {
  /** One person's browser; its pages share what they store. */
  context: BrowserContext
  /** Opens the app in a new tab and waits until the boot screen is gone. */
  start(): Promise<Page>
  /** Opens the app for another person, on a phone of their own; it finds the services reached so far. */
  startAnother(): Promise<Page>
  /** Opens the app in a new tab, whatever comes of it. */
  visit(): Promise<Page>
  /** From now on page and phone find the service under its https address. It ends with the journey. */
  reach<Service extends PracticeService>(service: Service): Promise<Service>
  /** Uncaught errors of the pages. What is left here at the end fails the journey. */
  errors: string[]
}

const browser = chromium.launch({
  executablePath: findBrowser(),
  // On a busy computer, a frame in a process of its own may be announced twice, and Playwright breaks.
  args: ['--use-fake-device-for-media-stream', '--disable-site-isolation-trials'],
})
afterAll(async () => (await browser).close())

const takePictures = async (context: BrowserContext, name: string) => {
  mkdirSync('test-results', { recursive: true })
  const files = context.pages().map((page, at) => ({ page, path: `test-results/${name}${at ? ` ${at + 1}` : ''}.png` }))
  await Promise.all(files.map(({ page, path }) => page.screenshot({ path }).catch(() => {})))
  return files.map(({ path }) => path).join(', ')
}

/** Waits for the page itself; its `load` comes only after scripts that no journey needs yet. */
const openAtOnce = (page: Page): Page => {
  const goTo = page.goto.bind(page)
  const reload = page.reload.bind(page)
  return Object.assign(page, {
    goto: (url: string) => goTo(url, { waitUntil: 'domcontentloaded' }),
    reload: () => reload({ waitUntil: 'domcontentloaded' }),
  })
}

/** The boot screen goes when the app has started. */
export const waitForHome = (page: Page) => page.locator('#vemo-boot').waitFor({ state: 'detached' })

/** What the simulated Android's status bar was last told. */
export const statusBarOf = async (page: Page) => {
  const calls = await page.evaluate(() => window.simulatedPhone!.do('calls'))
  return calls.filter(({ method }) => method === 'setStyle').pop()?.options
}

/** A test that uses the app as a person does, on one platform. */
export const journey = (name: string, platform: PlatformName, steps: (journey: Journey) => Promise<void>) => {
  test(`${name} (${platform})`, async () => {
    const errors: string[] = []
    const newPerson = async () => {
      const context = await (await browser).newContext({
        viewport: { width: 390, height: 844 },
        isMobile: true,
        hasTouch: true,
        locale: 'zh-CN',
        timezoneId: 'Asia/Shanghai',
        storageState: { cookies: [], origins: [{ origin: new URL(inject('pageUrl')).origin, localStorage: WELCOMED }] },
      })
      context.setDefaultTimeout(30_000)
      await context.addInitScript(putOffAdultQuestion)
      context.on('weberror', (event) => {
        const { stack, message } = event.error()
        // Vitest would look for the page among the files here, and end the whole run.
        errors.push((stack ?? message).replace(/^ +at /gm, '  in '))
      })
      return context
    }
    const context = await newPerson()

    const visit = async (of = context) => {
      const page = openAtOnce(await of.newPage())
      await page.goto(inject('pageUrl') + QUERIES[platform])
      return page
    }
    const start = async (of = context) => {
      const page = await visit(of)
      await waitForHome(page)
      await page.evaluate(storeTexts, noMomentDue())
      return page
    }

    const services: PracticeService[] = []
    const reach: Journey['reach'] = async (service) => {
      services.push(service)
      await context.addCookies([{ ...addressCookie(service), url: inject('pageUrl') }])
      return service
    }

    const others: BrowserContext[] = []
    const startAnother = async () => {
      const other = await newPerson()
      others.push(other)
      await other.addCookies(services.map((service) => ({ ...addressCookie(service), url: inject('pageUrl') })))
      return start(other)
    }

    try {
      await steps({ context, start, startAnother, visit, reach, errors })
      expect(errors).toEqual([])
    } catch (error) {
      const pictures = await takePictures(context, `${name} (${platform})`)
      if (error instanceof Error)
        error.message += `\nPictures: ${pictures}\nErrors of the page: ${errors.join('\n') || 'none'}`
      throw error
    } finally {
      await Promise.all([context, ...others].map((one) => one.close()))
      await Promise.all(services.map((service) => service.close()))
    }
  })
}
