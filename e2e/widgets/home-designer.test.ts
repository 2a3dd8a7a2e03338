import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { Answer } from '#dev/services/model/answer'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type {} from '#src/widgets/screens/widget-home'
import { connect, goHome, heldBack, openFromHome, say, to } from '../chatting'
import { journey, waitForHome } from '../journey'
import { toast } from '../steps'
import { storeChats } from '../stored-chats'

const picture = (name: string) =>
  `data:image/jpeg;base64,${readFileSync(`public/phone-wallpapers/apple-${name}.jpg`).toString('base64')}`

/** On a slow computer the boot screen does not wait until the home is dressed. */
const layout = async (page: Page) => {
  await page.waitForFunction(() => window.VemoEarWidgets && window.VemoThemeBg)
  return page.evaluate(() => window.VemoEarWidgets!.config().items.map(({ type, size }) => `${type} ${size}`))
}

const banner = (page: Page, text: string) => page.locator('.ew-agent-banner', { hasText: text })

const startWithRole = async (page: Page) => {
  const model = await startModelService()
  onTestFinished(model.close)
  const messages = [{ content: '在吗' }, { content: '在。' }]
  await storeChats(page, [
    { role: { name: '沈砚' }, messages },
    { role: { name: '小满' }, messages },
  ])
  await connect(page, model)
  await page.evaluate((images) => window.MorvikAgent.addLookGalleryImages('role0', images), [picture('blue')])
  return model
}

journey('a role redesigns the home when it is asked to, and the person takes it back', 'ios', async ({ start }) => {
  const page = await start()
  await startWithRole(page)
  const before = await layout(page)
  await openFromHome(page)
  await say(page, '把首页改一改：最上面放最近对话细条，下面三个迷你放心情、日记、日历，再放一张大照片')
  await page.locator('#messages').getByText('你的首页交给我。').waitFor()
  expect(await page.locator('#messages').textContent()).not.toContain('design_home')
  await goHome(page)
  await banner(page, '沈砚帮你改了首页').waitFor()
  expect(await layout(page)).toEqual(['recent-chat bar', 'mood xs', 'diary xs', 'calendar xs', 'photo l'])
  await page.locator('.ew-photo.ew-media img').waitFor()
  // The banner lies on none of it for good.
  await page.locator('#home-ear').evaluate((home) => home.scrollTo(0, home.scrollHeight))
  const photo = (await page.locator('.ew-photo').boundingBox())!
  expect(photo.y + photo.height).toBeLessThan((await page.locator('.ew-agent-banner').boundingBox())!.y)
  await page.getByRole('button', { name: '撤销' }).click()
  await page.locator('.toast.show', { hasText: '已撤销，换回原来的样子' }).waitFor()
  expect(await layout(page)).toEqual(before)
})

/** The designing model answers so from now on. */
const plan = (model: ModelService, answer: Answer) =>
  model.script(({ system }) => (system.includes('布局设计助手') ? answer : undefined))

const roleWrites = async (page: Page, model: ModelService, text: string) => {
  model.script(to('说点什么', { text }))
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
  await say(page, '说点什么')
}

const pictureOfEar = (page: Page) => page.evaluate(async () => (await window.VemoThemeBg!.getBgBlob('ear'))?.size ?? 0)

journey('nothing that a role or a model answers takes anything from the person', 'ios', async ({ start }) => {
  const page = await start()
  const model = await startWithRole(page)
  const before = await layout(page)
  const roleIsTold = (words: string) =>
    expect
      .poll(() => page.evaluate(() => JSON.stringify(window.MorvikAgent.getSettings().homeNotices ?? [])))
      .toContain(words)

  await openFromHome(page)
  plan(model, { text: '{"items":"<img src=x onerror=alert(1)>"}' })
  await roleWrites(page, model, '一[[design_home:换一换]]')
  await roleIsTold('AI 给出的布局缺少组件列表')
  expect(await layout(page)).toEqual(before)

  // The person lays the home out while the model still thinks.
  const { answer, letGo } = heldBack({ text: JSON.stringify({ items: [{ type: 'photo', size: 'l' }] }) })
  plan(model, answer)
  const plans = () => model.requests.filter(({ body }) => JSON.stringify(body).includes('布局设计助手')).length
  const asked = plans()
  await roleWrites(page, model, '二[[design_home:只放照片]]')
  await expect.poll(plans).toBeGreaterThan(asked)
  await goHome(page)
  await page.getByRole('button', { name: '编辑首页' }).click()
  await page.getByRole('button', { name: '移除心情' }).click()
  await page.getByRole('button', { name: '完成' }).click()
  letGo()
  await roleIsTold('TA 正在手动编辑首页')
  expect(await layout(page)).toEqual(before.filter((widget) => !widget.startsWith('mood')))

  // They choose another background after the role has chosen one.
  await openFromHome(page)
  await page.evaluate(() => window.VemoFloralHome!.activate())
  await roleWrites(page, model, '三[[design_home:换一换]]')
  await roleIsTold('正在使用固定主题')
  await page.evaluate(() => window.VemoFloralHome!.deactivate())
  await roleWrites(page, model, '四[[set_page_bg:耳边:G1]]')
  await roleIsTold('换成了图片 G1')
  await goHome(page)
  await banner(page, '沈砚给你换了耳边页的背景').waitFor()
  await page.evaluate(async () => {
    const own = await new Promise<Blob | null>((resolve) => document.createElement('canvas').toBlob(resolve))
    await window.VemoThemeBg!.setBgFromBlob('ear', own!)
  })
  const chosen = await pictureOfEar(page)
  await page.getByRole('button', { name: '撤销' }).click()
  await page.locator('.toast.show', { hasText: '没能撤销，可能已经改过别的了' }).waitFor()
  expect(await pictureOfEar(page)).toBe(chosen)

  // Models also write null for what they leave as it is.
  await openFromHome(page)
  plan(model, { text: JSON.stringify({ items: [{ type: 'calendar', size: 'l' }], background: null }) })
  await roleWrites(page, model, '五[[design_home:日历放大一点]]')
  await goHome(page)
  await banner(page, '沈砚帮你改了首页').waitFor()
  expect([await layout(page), await pictureOfEar(page)]).toEqual([['calendar l'], chosen])
})

/** Runs in the page: what lies behind the first page, to the last byte. */
const backgroundBytes = async () => {
  const picture = await window.VemoThemeBg!.getBgBlob('ear', 'minimal')
  return new Uint8Array(await new Response(picture).arrayBuffer()).join()
}

journey('the way back outlives the app, another theme and the role', 'ios', async ({ start }) => {
  const page = await start()
  await startWithRole(page)
  const wear = (theme: string) =>
    page.evaluate((one) => {
      document.querySelector<HTMLElement>(`[data-home-theme=${one}]`)!.click()
    }, theme)
  await wear('minimal')
  const before = await layout(page)
  await page.evaluate(async (own) => {
    await window.VemoThemeBg!.setBgFromBlob('ear', await (await fetch(own)).blob())
  }, picture('purple'))
  const own = await page.evaluate(backgroundBytes)

  await openFromHome(page)
  await say(page, '把首页改一改：只放一张大照片，背景换成 G1')
  await page.locator('#messages').getByText('你的首页交给我。').waitFor()
  await goHome(page)
  await banner(page, '沈砚帮你改了首页和背景').waitFor()
  expect(await page.evaluate(backgroundBytes)).not.toBe(own)

  await page.evaluate(() => window.MorvikAgent.deleteProfile('role0'))
  await wear('silver')
  await banner(page, '沈砚').waitFor({ state: 'hidden' })
  await page.reload()
  await waitForHome(page)
  expect(await banner(page, '沈砚').count()).toBe(0)
  await wear('minimal')
  await page.getByRole('button', { name: '撤销' }).click()
  await page.locator('.toast.show', { hasText: '已撤销，换回原来的样子' }).waitFor()
  expect(await layout(page)).toEqual(before)
  expect(await page.evaluate(backgroundBytes)).toBe(own)
  await page.reload()
  await waitForHome(page)
  expect(await banner(page, '沈砚').count()).toBe(0)
})

journey('the own home comes back, whatever has come in between', 'ios', async ({ start }) => {
  const page = await start()
  const model = await startWithRole(page)
  const pictureOfTouch = () => page.evaluate(() => window.VemoThemeBg!.hasImage('touch'))
  const undo = () => page.getByRole('button', { name: '撤销' }).click()
  const openChat = () => page.evaluate(() => document.querySelector<HTMLElement>('[data-conv-id=chat0]')!.click())
  await page.evaluate(() => {
    const { config, keyFor, themeId } = window.VemoEarWidgets!
    const items = ['gomoku', 'anniversary', 'diary'].map((type) => ({ id: type, type, size: 's' }))
    localStorage.setItem(keyFor('layout', themeId()), JSON.stringify({ ...config(), source: 'user', items }))
  })
  await page.reload()
  await waitForHome(page)
  const own = await layout(page)

  // A look at the empty frame, with nothing put into it, is no change.
  plan(model, { text: JSON.stringify({ items: [{ type: 'photo', size: 'l' }] }) })
  await openChat()
  await roleWrites(page, model, '一[[design_home:一张大照片]]')
  await goHome(page)
  await banner(page, '沈砚帮你改了首页').waitFor()
  await page.locator('.ew-photo').click()
  await page.locator('.ew-sheet').getByText('选择图片').waitFor()
  await page.locator('.ew-sheet').getByLabel('关闭').click()
  await page.getByRole('button', { name: '完成' }).click()
  await undo()
  await toast(page, '已撤销，换回原来的样子')
  expect(await layout(page)).toEqual(own)

  // What one reply changes is taken back as one, and not before what the person has changed since.
  await openChat()
  plan(model, { text: JSON.stringify({ items: ['mood', 'diary', 'calendar'].map((type) => ({ type, size: 'xs' })) }) })
  await roleWrites(page, model, '二[[design_home:三个迷你]][[set_page_bg:触点:G1]]')
  await goHome(page)
  await banner(page, '沈砚帮你改了首页和背景').waitFor()
  const designed = await layout(page)
  await page.getByRole('button', { name: '编辑首页' }).click()
  await page.getByRole('button', { name: '移除心情' }).click()
  await page.getByRole('button', { name: '完成' }).click()
  const edited = await layout(page)
  await page.reload()
  await waitForHome(page)
  await undo()
  await toast(page, '已回到沈砚改完的样子')
  expect(await layout(page)).toEqual(designed)
  expect(await pictureOfTouch()).toBe(true)
  await undo()
  await toast(page, '已撤销，换回原来的样子')
  expect(await layout(page)).toEqual(own)
  expect(await pictureOfTouch()).toBe(false)
  await banner(page, '沈砚').waitFor({ state: 'hidden' })

  // A role goes back by itself, and the person does not want that.
  await openChat()
  await roleWrites(page, model, '三[[undo_home]]')
  await goHome(page)
  await banner(page, '沈砚把首页换回了上一版').waitFor()
  expect(await layout(page)).toEqual(designed)
  await undo()
  await expect.poll(() => layout(page)).toEqual(own)

  // When it is asked to, it finds all of them again, one after the other.
  await openChat()
  for (const expected of [designed, edited, ['photo l'], own]) {
    await roleWrites(page, model, '好[[undo_home]]')
    await expect.poll(() => layout(page)).toEqual(expected)
  }

  // It may take along what the person has arranged since.
  plan(model, { text: JSON.stringify({ items: ['mood', 'diary', 'calendar'].map((type) => ({ type, size: 'xs' })) }) })
  await roleWrites(page, model, '四[[design_home:三个迷你]][[set_page_bg:触点:G1]]')
  await goHome(page)
  await page.getByRole('button', { name: '关闭' }).click()
  await page.getByRole('button', { name: '编辑首页' }).click()
  await page.getByRole('button', { name: '移除日历' }).click()
  await page.getByRole('button', { name: '完成' }).click()
  const latest = await layout(page)
  await openChat()
  await roleWrites(page, model, '五[[undo_home]]')
  await goHome(page)
  expect(await layout(page)).toEqual(designed)
  await undo()
  await expect.poll(() => layout(page)).toEqual(latest)

  // The background that came with its design can still go back, too.
  await openChat()
  for (const expected of [designed, own]) {
    await roleWrites(page, model, '六[[undo_home]]')
    await expect.poll(() => layout(page)).toEqual(expected)
  }
  await expect.poll(pictureOfTouch).toBe(false)
})
