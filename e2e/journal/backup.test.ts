import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { NOTION_PAGE_LINK, NOTION_TOKEN, startNotion } from '#dev/services/keeping/notion'
import { startUpdateSite, UPDATE_SITE } from '#dev/services/keeping/update-site'
import { journey, waitForHome } from '../journey'
import { storeChats, textsOf } from '../stored-chats'

const CHATS = [{ role: { name: '沈砚' }, messages: [{ content: '在吗' }, { content: '我在。' }] }]

const openCell = async (page: Page, id: string) => {
  await page.locator('[data-home-page="home-settings"]').click()
  await page.locator('#home-settings-gear').click()
  await page.locator(`#${id}`).click()
}
const shows = (page: Page, selector: string, hasText: string) => page.locator(selector, { hasText }).waitFor()
const choose = (page: Page, buffer: Buffer) =>
  page.locator('#backup-import-file').setInputFiles({ name: 'backup.json', mimeType: 'application/json', buffer })

const clickTwice = (button: Locator) => button.dblclick({ delay: 100 })
const tapTwice = async (button: Locator) => {
  await button.tap({ trial: true })
  const { x, y } = (await button.boundingBox())!
  await button.page().touchscreen.tap(x + 9, y + 9)
  await button.page().waitForTimeout(100)
  await button.page().touchscreen.tap(x + 12, y + 12)
}

const importInto = async (page: Page, file: Buffer, twice: (button: Locator) => Promise<void>) => {
  await openCell(page, 'home-backup')
  await choose(page, file.subarray(0, -20))
  await shows(page, '#backup-status', '不是合法的 JSON')
  await choose(page, file)
  await shows(page, '.dialog.show', '这是你自己的备份吗？')
  // The second click must not answer the next question, which stands in the same place.
  await twice(page.getByRole('button', { name: '是我自己的' }))
  await shows(page, '.dialog.show', '包含 1 个角色、1 段对话、2 条消息')
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: '确定' }).click()])
  await waitForHome(page)
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().character.name)).toBe('沈砚')
}

journey('a downloaded backup brings the chats to another browser', 'web', async ({ start, startAnother }) => {
  const page = await start()
  await storeChats(page, CHATS)
  await openCell(page, 'home-backup')
  const [download] = await Promise.all([page.waitForEvent('download'), page.locator('#backup-export-json').click()])
  await shows(page, '#backup-status', '已保存 vemo-备份-')
  await importInto(await startAnother(), readFileSync(await download.path()), clickTwice)
})

journey('a backup is imported and archived in Notion', 'android', async ({ start, reach }) => {
  const notion = await reach(await startNotion())
  const page = await start()
  const [db, settings] = ['db', 'settings'].map((name) => JSON.parse(textsOf(CHATS)[`morvik-agent-${name}-v1`]!))
  db.messages[0].image = 'vemo-chat-images/media_1_later.jpg'
  const file = Buffer.from(JSON.stringify({ format: 'vemo-backup', db, settings }))
  await openCell(page, 'home-backup')
  await choose(page, file)
  await shows(page, '.dialog.show', '这是你自己的备份吗？')
  await page.keyboard.press('Escape')
  await shows(page, '#backup-status', '已取消，什么都没改')
  await page.locator('.dialog').waitFor({ state: 'detached' })
  await choose(page, file)
  await page.getByRole('button', { name: '别人给的' }).click()
  await shows(page, '.dialog.show', '你自己的角色和记录都还在')
  await page.getByRole('button', { name: '取消' }).click()
  await shows(page, '#backup-status', '已取消，什么都没改')
  await page.reload()
  await waitForHome(page)
  await importInto(page, file, tapTwice)

  await openCell(page, 'home-notion-connect')
  for (const link of ['', NOTION_PAGE_LINK]) {
    await page.locator('#backup-notion-page').fill(link)
    await page.locator('#backup-notion-test').click()
    await page.waitForTimeout(600)
    // That the link is a good one does not take its place.
    expect(await page.locator('#backup-status').textContent()).toBe('还没填 Notion 集成密钥')
  }
  await page.locator('#backup-notion-token').fill(NOTION_TOKEN)
  await page.locator('#backup-notion-page').fill(NOTION_PAGE_LINK)
  // Just above the foot, which would grow over it at once.
  const archive = page.locator('#backup-notion-run')
  await archive.evaluate((button) => {
    const foot = document.querySelector('#ov-backup .composer')!.getBoundingClientRect()
    document.querySelector('#ov-backup')!.scrollTop += button.getBoundingClientRect().bottom - foot.top + 1
  })
  await archive.click()
  await shows(page, '#backup-status', '备份完成。1 段新备份')
  expect(notion.rows('vemo · 聊天记录')).toMatchObject([{ blocks: { length: 2 } }])
  expect(await page.locator('#home-notion-status').textContent()).toBe('已连接')

  await page.reload()
  await waitForHome(page)
  await page.getByText('沈砚', { exact: true }).first().click()
  await page.locator('.pic.not-found').waitFor()
})

journey('a newer version is offered, and handed to the phone when asked', 'android', async ({ start, reach }) => {
  const site = await reach(await startUpdateSite())
  site.manifest.notes = '<img src=x onerror="throw 1">'
  const page = await start()
  await openCell(page, 'home-check-update')
  await shows(page, '.updater-status', '这个版本没有自己的更新网站')
  await page.locator('#vemo-android-update input').fill(UPDATE_SITE)
  await page.getByText('保存并检查').click()
  await shows(page, '.updater-notes', '<img')
  const downloads = async () =>
    (await page.evaluate(() => window.simulatedPhone!.do('calls'))).filter(({ method }) => method === 'openDownload')
  expect(await downloads()).toEqual([])
  await page.getByText('下载新版本').click()
  await expect.poll(downloads).toMatchObject([{ options: { url: `${UPDATE_SITE}/vemo-3.13.apk` } }])
})
