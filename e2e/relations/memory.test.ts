import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect } from 'vitest'
import { type ModelService, startModelService } from '#dev/services/model/service'
import { journey } from '../journey'
import { button, toast } from '../steps'

let service: ModelService
beforeAll(async () => {
  service = await startModelService()
})
afterAll(() => service.close())

const openMemory = async (page: Page) => {
  await page.evaluate(
    (baseUrl) =>
      window.MorvikAgent.saveSettings({ provider: { type: 'deepseek', baseUrl, apiKey: 'any', model: 'practice' } }),
    service.baseUrl,
  )
  await page.locator('[data-home-page=home-settings]').click()
  await page.locator('#home-settings-gear').click()
  await page.locator('#home-memory').click()
  await page.locator('#memory-new').waitFor()
}

const texts = (page: Page) => page.locator('.memory-line > p').allTextContents()

journey('memories are written, changed and deleted', 'web', async ({ start }) => {
  const page = await start()
  await openMemory(page)
  const isToldOfLimit = () => toast(page, '这里最多 500 字，后面的没有放进来')
  await page.locator('#memory-new').focus()
  await page.keyboard.insertText('冷'.repeat(501))
  await isToldOfLimit()
  await page.locator('#home-toast').evaluate((line) => line.replaceChildren())
  // The same word stands there already.
  await page.locator('#memory-new').fill(`我${'冷'.repeat(499)}`)
  const inputMethod = await page.context().newCDPSession(page)
  await inputMethod.send('Input.imeSetComposition', { text: 'wo', selectionStart: 2, selectionEnd: 2 })
  await inputMethod.send('Input.insertText', { text: '我' })
  await isToldOfLimit()
  for (const text of ['我怕冷', '<i>我养了猫</i>']) {
    await page.locator('#memory-new').fill(text)
    await page.locator('#memory-add').dblclick()
    await page.locator('.memory-line > p').getByText(text).waitFor()
  }
  expect(await texts(page)).toEqual(['<i>我养了猫</i>', '我怕冷'])

  await page.getByText('编辑').last().click()
  await page.keyboard.type('，尤其是脚')
  await page.getByText('编辑').first().click()
  await button(page, '继续编辑').click()
  await page.locator('.memory-save').click()
  await page.getByText('我怕冷，尤其是脚').waitFor()
  await page.getByText('编辑').first().click()
  await page.locator('.memory-line textarea').fill(' ')
  await page.locator('.memory-save').click()
  await expect.poll(() => texts(page)).toEqual(['我怕冷，尤其是脚'])

  // Now the model reads so little that the line does not go along.
  await page.evaluate(() => window.MorvikAgent.saveSettings({ provider: { contextWindow: 10 } }))
  await page.locator('#memory-cancel').click()
  await page.locator('#home-memory').click()
  await page.getByText('标着「没带上」的 1 条').waitFor()
  await page.evaluate(() => {
    const phoneDiary = [{ id: 'd', content: '她怕冷', createdAt: 1 }]
    return window.MorvikAgent.saveSettings({ aiPhoneEnabled: true, character: { phoneDiary } })
  })
  await page.locator('.memory-actions').getByText('删除').click()
  await page.getByText('要到那里的「日记本」另外删').waitFor()
  await page.locator('.dialog.show').getByText('删除', { exact: true }).click()
  await page.getByText('还没有记忆').waitFor()
})

// "我怕冷。" as older Chinese systems write it.
const OLD_TEXT = [0xce, 0xd2, 0xc5, 0xc2, 0xc0, 0xe4, 0xa1, 0xa3]

journey('a long file is read with patience, or not at all', 'android', async ({ start }) => {
  const page = await start()
  await openMemory(page)
  const file = (name: string, buffer: Buffer) => ({ name, mimeType: 'text/plain', buffer })
  const status = page.locator('#memory-import-status')

  // The role's first rating asks the same service meanwhile.
  for (const answer of [{ text: '["猫"]' }, { text: '["狗"]', delay: 60_000 }])
    service.script(({ message }) => (message.includes('字字字') ? answer : undefined))
  await page.locator('#memory-import-file').setInputFiles(file('日记.txt', Buffer.from('字'.repeat(40_000))))
  await status.getByText('第 2/3 段（40%）').waitFor()
  await page.locator('#memory-import-file').setInputFiles(file('信.txt', Buffer.from('信')))
  await status.getByText('已有文件正在整理').waitFor()
  await page.getByText('取消导入').click()
  await status.getByText('已取消导入，未写入记忆').waitFor()
  await page.locator('#memory-import-file').setInputFiles('e2e/files/printed.pdf')
  await status.getByText('这不是纯文本').waitFor()
  expect(await texts(page)).toEqual([])

  await page.locator('#memory-import-file').setInputFiles(file('旧笔记.txt', Buffer.from(OLD_TEXT)))
  await status.getByText('提炼出 1 条，新增 1 条').waitFor()
  expect(await texts(page)).toEqual(['我怕冷'])

  await page.evaluate(async () => {
    await Promise.all(Array.from({ length: 199 }, (_, at) => window.MorvikAgent.addMemoryEntry(`第 ${at} 件事`)))
  })
  await page.locator('#memory-cancel').click()
  await page.locator('#home-memory').click()
  await page.getByText('已经记满 200 条').waitFor()
})
