import { mkdirSync, writeFileSync } from 'node:fs'
import { expect, inject, onTestFinished, test } from 'vitest'
import { hasWebKit } from '#dev/browser'
import { startModelService } from '#dev/services/model/service'
import { to, words } from '../chatting'
import { textsOf } from '../stored-chats'
import { restartWith } from '../stored-texts'
import { eventually, openWebKit, type WebKit } from './driver'

/** It has no place to break at, and must stay on every screen all the same. */
const LONG_NAME = 'Wolfeschlegelsteinhausenbergerdorff'
const REPLY = '我在这里，哪里也不去。'

const CELLS = '.ear-w, #home-user-profile, .home-more-tile, .home-cell'
const tab = (page: string) => `.home-tab[data-home-page="${page}"]`

/** Where the home has cells, and the presses that lead there. */
const PLACES: Record<string, string[]> = {
  '#home-ear': [tab('home-ear')],
  '#home-touch': [tab('home-touch')],
  '#home-settings': [tab('home-settings')],
  '#home-settings-full': [tab('home-settings'), '#home-settings-gear'],
  '#home-role-detail': [
    tab('home-touch'),
    '#home-roster-entry',
    '.home-role.active .icon-button',
    '.sheet.show .row:has([href="#i-person"])',
  ],
}

/** Runs in the page. Nothing slides or fades, but for what never ends. */
const isStill = () =>
  document
    .getAnimations()
    .every(({ playState, effect }) => playState !== 'running' || effect?.getComputedTiming().endTime === Infinity)

/** Runs in the page. A finger would hit it. */
const isInReach = (selector: string) => {
  const element = document.querySelector(selector)!
  element.scrollIntoView({ block: 'center' })
  const { left, top, width, height } = element.getBoundingClientRect()
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
}

/** Runs in the page. The classes count too: on a busy computer a screen is shown long before it has moved in. */
const isAtHome = () =>
  !document.querySelector('.sheet.show, .dialog.show, .overlay.show') &&
  !!document.elementFromPoint(innerWidth / 2, innerHeight - 60)?.closest('#vemo-home')

/** Runs in the page. A screen has opened, the cell's page has gone, or a toast has answered. */
const hasAnswered = (selector: string) =>
  !!document.querySelector('.sheet.show, .dialog.show, .overlay.show') ||
  !document.querySelector<HTMLElement>(selector)!.offsetParent ||
  !document.body.classList.contains('vemo-home') ||
  document.querySelector('#home-toast')!.textContent !== ''

/** Runs in the page. The texts in which the name leaves the screen without being cut. */
const runningOff = (name: string) => {
  const found: string[] = []
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode
    if (!text.textContent?.includes(name) || getComputedStyle(text.parentElement!).visibility === 'hidden') continue
    const range = document.createRange()
    range.selectNode(text)
    let { right } = range.getBoundingClientRect()
    for (let box = text.parentElement; box; box = box.parentElement) {
      if (getComputedStyle(box).textOverflow === 'ellipsis') right = Math.min(right, box.getBoundingClientRect().right)
    }
    if (right > innerWidth + 1) found.push(`${text.parentElement!.outerHTML.slice(0, 120)} ends at ${right}`)
  }
  return found
}

const stepsIn = (page: WebKit) => {
  const textOf = (selector: string) =>
    page.evaluate((one) => document.querySelector(one)?.textContent ?? null, selector)

  const settle = () => eventually(async () => expect(await page.evaluate(isStill), 'nothing moves').toBe(true))

  const reach = async (selector: string) => {
    expect(await page.evaluate(isInReach, selector), `${selector} is in reach`).toBe(true)
    expect(await page.evaluate(isStill), 'nothing moves').toBe(true)
  }

  const press = (selector: string) => eventually(() => reach(selector).then(() => page.click(selector)))

  const goBackHome = () =>
    eventually(async () => {
      const atHome = await page.evaluate(isAtHome)
      if (!atHome) await page.pressEscape()
      expect(atHome, 'Escape leads back to the home').toBe(true)
    })

  const walk = async (place: string) => {
    await goBackHome()
    for (const selector of PLACES[place]!) {
      await eventually(() => page.evaluate((one) => document.querySelector<HTMLElement>(one)!.click(), selector))
    }
  }

  const expectSound = async (where: string) => {
    await settle()
    // A panel that has slid away stays visible for one more frame.
    await eventually(async () => expect(await page.evaluate(runningOff, LONG_NAME), where).toEqual([]))
    expect(await page.evaluate(() => window.simulatedPhone!.pageErrors), where).toEqual([])
  }

  const started = () => eventually(async () => expect(await textOf('#vemo-boot'), 'the boot screen').toBeNull())

  return { textOf, reach, press, goBackHome, walk, expectSound, started }
}

const talk = async (page: WebKit) => {
  const { textOf, press, expectSound, started } = stepsIn(page)
  const model = await startModelService()
  onTestFinished(() => model.close())
  const address = `${inject('pageUrl')}?phone=ios`
  await page.visit(address)
  await started()
  expect(await page.evaluate(() => innerWidth)).toBe(390)
  await expectSound('the first start')
  await page.evaluate(() => localStorage.setItem('vemo_onboarding_seen', '1'))
  await restartWith(page, address, textsOf([{ role: { name: LONG_NAME, userName: LONG_NAME }, messages: words(2) }]))
  await started()
  await page.evaluate(async (baseUrl) => {
    const provider = { type: 'openai-compatible', baseUrl, apiKey: 'x', model: 'practice' }
    await window.MorvikAgent.saveSettings({ provider })
  }, model.baseUrl)

  model.script(to('hello', { text: REPLY, tokensPerSecond: 30 }))
  await press('.ew-recent-chat')
  await press('#input')
  await page.type('#input', 'hello')
  await press('#send')
  const expectReply = () =>
    eventually(async () => expect(await textOf('#messages > [data-msg-id]:last-child')).toContain(REPLY))
  await expectReply()
  expect(model.requests.some(({ body }) => body.stream)).toBe(true)
  await expectSound('the chat')

  await page.reload()
  await started()
  await eventually(() => page.evaluate(() => document.querySelector<HTMLElement>('[data-conv-id="chat0"]')!.click()))
  await expectReply()
  await press('#btn-home')
  await press('#home-new-chat')
  await expectSound('a new chat')
  await press('#btn-home')
}

const openEveryCell = async (page: WebKit) => {
  const { textOf, reach, press, goBackHome, walk, expectSound } = stepsIn(page)
  for (const place of Object.keys(PLACES)) {
    await walk(place)
    await eventually(() => reach(`${place} header`))
    const cells = await page.evaluate(
      (where, cells) =>
        [...document.querySelector(where)!.querySelectorAll<HTMLElement>(cells)]
          .filter((cell) => (cell.id || cell.dataset.wid) && cell.offsetParent)
          .map(({ id, dataset }) => (id ? `#${id}` : `.ear-w[data-wid="${dataset.wid}"]`)),
      place,
      CELLS,
    )
    for (const cell of cells) {
      await walk(place)
      await page.evaluate(() => document.querySelector('#home-toast')!.replaceChildren())
      await press(cell)
      await eventually(async () => expect(await page.evaluate(hasAnswered, cell), `${cell} opens`).toBe(true))
      expect(await textOf('#home-toast'), cell).not.toMatch(/打不开|失败/)
      await expectSound(`${cell}, opened`)
      await goBackHome()
    }
  }
  await expectSound('the home')
}

// Each step has a limit of its own; the whole takes longer with every cell.
test.skipIf(!hasWebKit())(
  'in WebKit the iPhone starts, talks, remembers, and opens every cell',
  { timeout: 900_000 },
  async () => {
    const page = await openWebKit()
    try {
      await talk(page)
      await openEveryCell(page)
    } catch (error) {
      mkdirSync('test-results', { recursive: true })
      writeFileSync('test-results/webkit.png', await page.picture().catch(() => ''))
      if (error instanceof Error) error.message += '\nPicture: test-results/webkit.png'
      throw error
    }
  },
)
