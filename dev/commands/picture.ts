import { chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { findBrowser } from '#dev/browser'
import { portrait } from '#dev/portraits/portrait'
import { startModelService } from '#dev/services/model/service'
import type {} from '#src/app/morvik-agent'
import { buildPage } from './run'

// `node dev/run.js picture` takes the README's pictures anew: the home and a chat; and where roles and people live.

const CHATS = [
  [['你小时候最怕什么', '怕打雷。\n后来发现雷声响的时候，收音机里的人还在慢慢说话，就不怕了。']],
  [['怎么跟妈妈说我换工作了', '先说你睡得好了。\n她想听的多半是这一句。']],
  [
    ['下雨天适合修什么书', '旧地图册。\n纸潮一点，折痕肯听话。'],
    ['我今天淋着雨走了两站路', '袜子换了没有？\n先换袜子，再跟我讲那两站路上看见了什么。'],
    ['看见一家还亮着灯的旧书店，差点进去', '下次进去。\n替我摸一摸最靠里的那一排，看有没有人夹过车票。'],
  ],
] as const

if (!buildPage()) process.exit(1)
const model = await startModelService()
process.env.PRACTICE_MODEL = model.baseUrl
const server = await preview({ preview: { host: '127.0.0.1', port: 0 } })
const browser = await chromium.launch({ executablePath: findBrowser() })

/** Somebody called 阿宁 opens the app in the evening. */
const open = async (query = '') => {
  const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true }
  const context = await browser.newContext({ ...phone, locale: 'zh-CN', timezoneId: 'Asia/Shanghai' })
  const page = await context.newPage()
  await page.clock.install({ time: new Date('2026-10-10T21:36:00+08:00') })
  const start = async () => {
    await page.goto((server.resolvedUrls?.local[0] ?? '') + query)
    await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  }
  await start()
  const character = { userName: '阿宁', userAvatar: portrait('aning') }
  await page.evaluate(`MorvikAgent.saveSettings(${JSON.stringify({ character })}).then(() => {})`)
  await start()
  return page
}

const take = async (page: Page) => {
  await page.clock.runFor(3000)
  return page.screenshot({ animations: 'disabled' })
}

const frame = async (name: string, screens: Buffer[]) => {
  const page = await browser.newPage({ viewport: { width: 480 * screens.length, height: 960 } })
  const pictures = screens.map((screen) => `<img src="data:image/png;base64,${screen.toString('base64')}">`)
  await page.setContent(`<style>
    body { display: flex; gap: 56px; justify-content: center; align-items: center; height: 100vh; margin: 0; background: #dfe6ee }
    img { width: 390px; border-radius: 36px; box-shadow: 0 24px 60px -20px #24384f66 }
  </style>${pictures.join('')}`)
  await page.screenshot({ path: `docs/${name}`, type: 'jpeg', quality: 80 })
}

const talk = async () => {
  const page = await open()
  for (const chat of CHATS) {
    await page.locator('#home-new-chat').click()
    for (const [message, text] of chat) {
      model.script((question) => (question.message.includes(message) ? { text } : undefined))
      await page.locator('textarea:visible').fill(message)
      await page.locator('#send').click()
      await page.locator('#messages').getByText(text.slice(-8)).waitFor()
      await page.clock.runFor(70_000)
    }
    if (chat !== CHATS.at(-1)) await page.locator('#btn-home').click()
  }
  const chat = await take(page)
  await page.locator('#btn-home').click()
  return [await take(page), chat]
}

const live = async () => {
  const page = await open('?phone=android')
  await page.evaluate(async () => {
    await window.MorvikAgent.saveWorldSettings({ enabled: true })
    await window.MorvikAgent.generateWorldTimelineNow()
    const coParentCharacterId = window.MorvikAgent.getSettings().activeProfileId
    await window.MorvikAgent.createBabyProfile({ name: '糯糯', coParentCharacterId, origin: 'family' })
  })
  const screens: Buffer[] = []
  for (const cell of ['#home-world', '#home-world-map', '#home-baby']) {
    await page.locator('[data-home-page="home-touch"]').click()
    await page.locator(cell).click()
    await page.waitForTimeout(2000)
    screens.push(await take(page))
    await page.keyboard.press('Escape')
    await page.clock.runFor(1000)
  }
  const iPhone = await open('?phone=ios')
  await iPhone.waitForTimeout(1000)
  return [await take(iPhone), ...screens]
}

await frame('vemo.jpg', await talk())
await frame('life.jpg', await live())
process.exit()
