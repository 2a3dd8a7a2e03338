import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey, waitForHome } from '../journey'

const roleName = (page: Page) => page.evaluate(() => window.MorvikAgent.getSettings().character.name)

/** Runs in a page beside the app. */
const isStored = async (name: string) => {
  const opening = indexedDB.open('vemo-preferences')
  await new Promise((resolve) => {
    opening.onsuccess = resolve
  })
  const reading = opening.result.transaction('texts').objectStore('texts').get('morvik-agent-settings-v1')
  await new Promise((resolve) => {
    reading.onsuccess = resolve
  })
  opening.result.close()
  return `${reading.result}`.includes(name)
}

journey('a change outlives its page, however soon that goes', 'web', async ({ start, visit }) => {
  const page = await start()
  // Much to write each time, so that no write is done before the page has gone.
  await page.evaluate(async (length) => {
    await window.MorvikAgent.saveSettings({ sharedMemory: { enabled: true, content: '久'.repeat(length) } })
  }, 10_000_000)
  await Promise.all([
    page.waitForEvent('domcontentloaded'),
    page.evaluate(async () => {
      // A write waits for the one before it, and this page will not: the start may still be saving something.
      await window.MorvikAgent.finishSaving()
      void window.MorvikAgent.saveSettings({ character: { name: '林深' } })
      location.reload()
    }),
  ])
  await waitForHome(page)
  expect(await roleName(page)).toBe('林深')

  const next = await visit()
  // Nobody answers the question whether to leave at once; a browser's process that ends that soon takes a long text along.
  page.on('dialog', async (question) => {
    await expect.poll(() => next.evaluate(isStored, '乔木')).toBe(true)
    await question.accept()
  })
  await page.evaluate(async () => {
    await window.MorvikAgent.finishSaving()
    // The page stands still while it is asked, perhaps in the middle of a read.
    const read = (): Promise<void> => window.MorvikAgent.backup.loadBackupConfig().then(read)
    void read()
    void window.MorvikAgent.saveSettings({ character: { name: '乔木' } })
  })
  await page.close({ runBeforeUnload: true })
  await waitForHome(next)
  expect(await roleName(next)).toBe('乔木')
})
