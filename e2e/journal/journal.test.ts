import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { seatPlayers } from '../games'
import { journey, waitForHome } from '../journey'
import { reads } from '../steps'

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const told = (page: Page, words: string) =>
  page.locator('#ios-journal [role=status]', { hasText: words }).last().waitFor()
const back = (page: Page) => page.keyboard.press('Escape')
const textField = (page: Page) => page.locator('[name=content]:visible')
const contents = async (page: Page) =>
  (await page.evaluate(() => window.MorvikAgent.request('/notes?kind=diary'))).map(({ content }) => content)
const drafts = (page: Page) =>
  page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('journal.draft')))
const writePages = (page: Page, texts: string[]) =>
  page.evaluate(async (texts) => {
    const write = (content: string) =>
      window.MorvikAgent.request('/notes', { method: 'POST', body: JSON.stringify({ kind: 'diary', content }) })
    return (await Promise.all(texts.map(write))).map(({ id }) => id)
  }, texts)
const storedArt = (page: Page) =>
  page.evaluate(() => window.MorvikAgent.readJournalArt(window.MorvikAgent.getSettings().activeProfileId))

const centreOf = async (element: Locator) => {
  await element.hover()
  const { x, y, width, height } = (await element.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** A real finger, from the middle of the element. */
const drag = async (page: Page, element: Locator, across: number, down: number, halfway?: () => Promise<unknown>) => {
  const { x, y } = await centreOf(element)
  const finger = await page.context().newCDPSession(page)
  for (let step = 0; step <= 4; step++) {
    const touchPoints = [{ x: x + (across * step) / 4, y: y + (down * step) / 4 }]
    await finger.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints })
    if (step === 2) await halfway?.()
  }
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

journey('a page is written, read to its end, answered, and never lost on the way', 'android', async ({ start }) => {
  const page = await start()
  const { switchTo } = await seatPlayers(page)
  const long = `<b>雨</b>${'下班忘了带伞，一路走回家。😊'.repeat(20)}`
  await page.locator('#home-diary').click()
  await press(page, '＋ 写一页')
  // A letter typed and taken back leaves nothing to save.
  await textField(page).fill('雨')
  await textField(page).fill('')
  await back(page)
  await press(page, '＋ 写一页')
  await textField(page).fill(long)

  // Another role's journal knows nothing of it; its own has it again, also after a restart.
  await switchTo('man')
  await page.locator('#home-diary').click()
  await page.getByText('0 篇记忆').waitFor()
  expect([await textField(page).count(), await contents(page)]).toEqual([0, []])
  await switchTo('shen')
  await page.reload()
  await waitForHome(page)
  await page.locator('#home-diary').click()
  await told(page, '已恢复未保存的草稿')
  await back(page)
  await page.locator('.jn-modal').waitFor({ state: 'detached' })
  expect(await contents(page)).toEqual([long])

  await press(page, '翻开日记 ↗')
  const prose = page.locator('.jn-prose')
  await page.locator('.jn-folio', { hasText: '2 / 2' }).waitFor()
  const end = await prose.textContent()
  await drag(page, prose, 120, 20)
  await page.locator('.jn-folio', { hasText: '1 / 2' }).waitFor()
  expect(`${await prose.textContent()}${end}`).toBe(long)
  expect(await prose.evaluate((box) => box.scrollHeight - box.clientHeight)).toBeLessThanOrEqual(1)

  await press(page, '日记操作')
  await press(page, '请他留张便签')
  await press(page, '确定')
  await told(page, '已收到回复')
  await press(page, '下一页')
  await press(page, '下一页')
  expect(await page.locator('.jn-reply').innerText()).toMatch(/留给你的便签\s+沈砚\s+读到/)
  await back(page)
  await page.locator('#home-diary-copy', { hasText: '的日记' }).waitFor()
})

journey('stickers follow the finger, and come back from their backup', 'ios', async ({ start }) => {
  const page = await start()
  await page.locator('.ew-diary').click()
  await press(page, '编辑贴纸')
  await press(page, '＋ 贴一张')
  await page.getByLabel('＋ 从相册选').setInputFiles('public/pictures/harbour.jpg')
  await page.locator('.jn-modal').waitFor({ state: 'detached' })
  const photo = page.locator('button.jn-sticker[data-frame=photo]')
  const cover = (await page.locator('.jn-cover').boundingBox())!
  const stickers = async () => (await storedArt(page))!.pages['cover:shared']!

  const roleAddsOne = async () => {
    await page.evaluate(async () => {
      const owner = window.MorvikAgent.getSettings().activeProfileId
      const key = 'cover:shared'
      const heart = { id: 'theirs', type: 'heart', x: 80, y: 80, size: 20, rotation: 0, frame: 'cut' } as const
      await window.MorvikAgent.updateJournalArt(owner, (art) => ({
        ...art,
        pages: { [key]: [...art.pages[key]!, heart] },
      }))
      window.dispatchEvent(new CustomEvent('vemo-journal-art-changed', { detail: { owner, key } }))
    })
    await page.getByAltText('心动').waitFor()
  }
  await drag(page, photo, -cover.width / 10, -cover.height / 5, roleAddsOne)
  const near = (value: number) => expect.closeTo(value, 0)
  await expect.poll(stickers).toMatchObject([{ x: near(40), y: near(35), size: 32 }, { id: 'theirs' }])
  await drag(page, photo.locator('.jn-handle'), 140, 140)
  await expect.poll(stickers).toMatchObject([{ x: near(40), size: 70 }, { id: 'theirs' }])

  // One from the middle of the cover is set free where it lies.
  await press(page, '完成')
  const before = await page.getByAltText('心动').boundingBox()
  await press(page, '编辑贴纸')
  await press(page, '调整')
  const after = await page.getByAltText('心动').boundingBox()
  expect(after).toMatchObject({ x: near(before!.x), y: near(before!.y), width: near(before!.width) })
  // With the sticker its panel goes, and does not take the next one.
  await press(page, '移除这张贴纸')
  await page.locator('.jn-modal').waitFor({ state: 'detached' })
  expect(await stickers()).toMatchObject([{ size: 70 }])
  await back(page)
  await told(page, '贴纸布局已保存')

  await press(page, '手账样式')
  await press(page, '导出装饰备份')
  await told(page, '请在分享面板中存储备份')
  const calls = await page.evaluate(() => window.simulatedPhone!.do('calls'))
  expect(JSON.stringify(calls.find(({ method }) => method === 'share'))).toContain('手账装饰备份')
  const src = `data:image/jpeg;base64,${readFileSync('public/pictures/harbour.jpg', 'base64')}`
  const art = { style: 'decorated', assets: [{ id: '"><b>', src }], pages: { 'cover:shared': [{ asset: '"><b>' }] } }
  const buffer = Buffer.from(JSON.stringify({ format: 'vemo-journal-art-1', art }))
  await page.getByLabel('恢复装饰备份').setInputFiles({ name: 'art.json', mimeType: 'application/json', buffer })
  await press(page, '替换')
  await told(page, '装饰已恢复')
  expect(await stickers()).toMatchObject([{ asset: '"><b>' }])
  await back(page)
  await page.locator('#ios-journal').waitFor({ state: 'hidden' })
})

journey('a day gets an appointment, a sticker and its page', 'ios', async ({ start }) => {
  const page = await start()
  await page.locator('#home-calendar').dispatchEvent('click')
  await press(page, '下个月')
  await page.locator('.jn-day[aria-current]:not(.jn-outside)').waitFor({ state: 'detached' })
  const day = page.locator('.jn-day:not(.jn-outside)').nth(9)
  await day.click()
  await press(page, '＋ 约定')
  await page.getByPlaceholder('约定的名字').fill('<i>看海</i>')
  await page.keyboard.press('Enter')
  await press(page, '保存约定')
  await page.locator('.jn-event', { hasText: '12:00<i>看海</i>' }).waitFor()

  await press(page, '贴一张')
  await press(page, '小花')
  await drag(page, page.locator('.jn-stage .jn-sticker'), 90, 0)
  await expect.poll(async () => Object.values((await storedArt(page))!.pages)).toMatchObject([[{ x: 92 }]])
  await press(page, '关闭')
  const date = await day.getAttribute('data-date')
  await press(page, '当天手账')
  await textField(page).fill('海很蓝')
  await back(page)
  await press(page, '继续编辑')
  await press(page, '保存这一页')
  await page.locator('.jn-paper', { hasText: `${date} 的日记` }).waitFor()
  await page.locator('#home-calendar-copy', { hasText: '12:00 · <i>看海</i>' }).waitFor({ state: 'attached' })
})

/** In the phone's own calendar, by another app. */
const noteElsewhere = (page: Page, title: string, hoursAhead: number) =>
  page.evaluate(
    ([title, hoursAhead]) => {
      const { Capacitor } = window as unknown as { Capacitor: Record<string, (...call: unknown[]) => Promise<unknown>> }
      const startAt = Date.now() + hoursAhead * 3_600_000
      return Capacitor.nativePromise!('VemoCalendar', 'createEvent', { title, startAt, endAt: startAt + 1 })
    },
    [title, hoursAhead] as const,
  )

journey(
  'the home asks for the calendar only after its owner has, and then knows it at every start',
  'android',
  async (app) => {
    const page = await app.start()
    await noteElsewhere(page, '看牙', 24)
    const copy = page.locator('#home-calendar-copy')
    const restart = async () => {
      await page.reload()
      await waitForHome(page)
    }
    await restart()
    await page.waitForTimeout(1000)
    expect(await copy.textContent()).toBe('暂无约定')
    await page.locator('#home-calendar').click()
    await copy.filter({ hasText: '看牙' }).waitFor({ state: 'attached' })
    await restart()
    await copy.filter({ hasText: '看牙' }).waitFor({ state: 'attached' })

    // Whoever withdraws the permission is not asked for it at every start.
    await page.evaluate(() => window.simulatedPhone!.do('fail', { method: 'listEvents', how: 'reject' }))
    for (let start = 0; start < 2; start++) {
      await restart()
      await page.waitForTimeout(1000)
      expect(await copy.textContent()).toBe('暂无约定')
    }

    // Whoever lets a role write into it need not open it.
    await page.evaluate(() => {
      const startAt = new Date(Date.now() + 12 * 3_600_000).toISOString()
      return window.MorvikAgent.request('/calendar-events', { method: 'POST', body: { title: '夜班', startAt } })
    })
    await copy.filter({ hasText: '夜班' }).waitFor({ state: 'attached' })

    // The phone's calendar is refused: the days to remember are the app's own.
    await page.evaluate(async () => {
      const date = new Date().toLocaleDateString('sv')
      await window.MorvikAgent.request('/anniversaries', {
        method: 'POST',
        body: JSON.stringify({ title: '第一次见面', date }),
      })
      await window.simulatedPhone!.do('fail', {
        method: 'listEvents',
        how: 'reject',
        error: { message: '没有日历权限' },
      })
    })
    await page.locator('#home-calendar').click()
    await told(page, '没有日历权限')
    await page.locator('.jn-anniversary', { hasText: '第一次见面' }).waitFor()
  },
)

journey('words are given up only by their writer', 'ios', async ({ start }) => {
  const page = await start()
  const { switchTo } = await seatPlayers(page)
  const reopened = async () => {
    await page.locator('.ew-diary').click()
    await told(page, '已恢复未保存的草稿')
    return textField(page).inputValue()
  }
  await page.locator('.ew-diary').click()
  await press(page, '＋ 写一页')
  await textField(page).fill('写到一半')
  await switchTo('man')
  await switchTo('shen')
  expect(await reopened()).toBe('写到一半')

  await textField(page).fill('又写了一点')
  await page.reload()
  await waitForHome(page)
  expect(await reopened()).toBe('又写了一点')
  await back(page)
  await press(page, '放弃')

  // The phone lay there overnight.
  await page.clock.setFixedTime(Date.now() + 24 * 3_600_000)
  await press(page, '＋ 写一页')
  expect(await page.getByLabel('日期').inputValue()).toBe(
    await page.evaluate(() => new Date().toLocaleDateString('sv')),
  )
  await back(page)
  await press(page, '返回')
  expect([await drafts(page), await contents(page)]).toEqual([[], []])
})

journey('two unsaved pages outlive each other, their own pages and a failed save', 'android', async ({ start }) => {
  const page = await start()
  const { switchTo } = await seatPlayers(page)
  const [first, second] = await writePages(page, ['甲', '乙'])
  const leaveHalfEdited = async (entryId: string | undefined, words: string) => {
    await page.evaluate((entryId) => window.VemoJournal!.openTarget({ target: 'shared', entryId }), entryId)
    await press(page, '完成')
    await press(page, '日记操作')
    await press(page, '编辑我的正文')
    await textField(page).fill(words)
    await switchTo('man')
    await switchTo('shen')
  }
  await leaveHalfEdited(first, '甲，改了')
  await leaveHalfEdited(second, '乙，改了')
  await page.evaluate((entryId) => window.VemoJournal!.openTarget({ target: 'shared', entryId }), second)
  await press(page, '完成')
  for (const left of ['甲', '今天，可以是第一页。']) {
    await press(page, '日记操作')
    await press(page, '删除这一篇')
    await press(page, '删除')
    await page.locator('.jn-paper', { hasText: left }).waitFor()
  }
  await press(page, '返回')

  await page.locator('#home-diary').click()
  await told(page, '已恢复未保存的草稿')
  await page.evaluate(() => {
    const { request } = window.MorvikAgent
    window.MorvikAgent.request = () => {
      window.MorvikAgent.request = request
      return Promise.reject(new Error('空间不足'))
    }
  })
  await back(page)
  await told(page, '保存失败：空间不足，正文已保留，请重试')
  await back(page)
  await press(page, '返回')
  await page.locator('#home-diary').click()
  await told(page, '已恢复未保存的草稿')
  const typed = await page.evaluate(() => ({ ...localStorage }))
  await press(page, '保存')
  await page.locator('.jn-modal').waitFor({ state: 'detached' })
  expect([await drafts(page), await contents(page)]).toEqual([[], ['甲，改了', '乙，改了']])

  // The app ends before the phone has written down that they are saved.
  await page.evaluate((texts) => Object.assign(localStorage, texts), typed)
  await page.reload()
  await waitForHome(page)
  await page.locator('#home-diary').click()
  await expect.poll(() => drafts(page)).toEqual([])
})

journey('a long journal is read before all its pages are counted', 'android', async ({ start }) => {
  const page = await start()
  const seen = await page.evaluate(async () => {
    const entries = Array.from({ length: 300 }, (_, at) => ({
      id: `e${at}`,
      content: `${at}${'雨'.repeat(300)}`,
      createdAt: at,
    }))
    window.MorvikAgent.request = async () => entries as never
    const shown = () => ['.jn-folio', '.jn-pagination'].map((name) => document.querySelector(name)!.textContent!.trim())
    await window.VemoJournal!.openTarget({ target: 'shared', entryId: 'e5', page: 1 })
    return shown()
  })
  expect(seen).toEqual(['2 / 2', '· · ·'])
  await page.locator('.jn-pagination', { hasText: '12 / 600' }).waitFor()
})

journey('the plain diary stands in for a book that cannot be loaded', 'android', async ({ start }) => {
  const page = await start()
  await writePages(page, ['早上'])
  await page.route('**/assets/journal-*.js', (route) => route.abort())
  await page.locator('#home-diary').click()
  expect(await textField(page).inputValue()).toBe('早上')
  await textField(page).fill('早上，晚上')
  // A call of another role was taken meanwhile.
  await page.evaluate(() => window.MorvikAgent.createProfile({ character: { name: '苏苏' } }))
  await press(page, '保存这一页')
  await page.locator('.diary-note', { hasText: '晚上' }).waitFor()
  expect(await contents(page)).toEqual(['早上，晚上'])
})

journey('mood, anniversary, diary and calendar reach the home and the chat', 'web', async ({ start }) => {
  const page = await start()
  await page.locator('#home-mood').click()
  await press(page, '😌')
  await page.locator('#mood-note').fill('晚风很好')
  await press(page, '保存')
  await page.locator('#home-atmos-tags', { hasText: '😌 晚风很好' }).waitFor({ state: 'attached' })

  await page.locator('#home-diary').click()
  await textField(page).fill('早上')
  const today = await page.getByLabel('日记日期').inputValue()
  await press(page, '保存这一页')
  await page.locator('.diary-note').waitFor()
  await press(page, '新的一页')
  await textField(page).fill('晚上')
  await page.locator('#diary-save').click()
  await press(page, '取消')
  expect(await contents(page)).toEqual(['早上'])
  await page.locator('#diary-save').click()
  await page.locator('.dialog.show').getByRole('button', { name: '替换' }).click()
  await page.locator('.diary-note', { hasText: '晚上' }).waitFor()
  await page.locator('#diary-form [name=title]').fill('只改了标题')
  await press(page, '关闭日记')
  await page.locator('.dialog.show').waitFor()
  await back(page)
  await page.locator('#diary-save').click()
  await page.locator('.diary-note', { hasText: '只改了标题' }).waitFor()
  await press(page, '关闭日记')

  await page.locator('#home-calendar').click()
  await page.getByLabel('约定的名字').fill('看电影')
  await page.keyboard.press('Enter')
  const inTwoYears = `${Number(today.slice(0, 4)) + 2}-07-15`
  await page.locator('#calendar-form [name=date]:focus').fill(inTwoYears)
  expect(await page.getByLabel('提前提醒').isVisible(), 'nothing would remind').toBe(false)
  await press(page, '写进共同日历')
  await page.locator('#home-calendar-copy', { hasText: /^7\/15 .* · 看电影$/ }).waitFor()
  await reads(page, '#calendar-list', `${inTwoYears.slice(0, 4)}年`)
  await press(page, '删除约定')
  await page.locator('.dialog.show').getByRole('button', { name: '删除' }).click()
  await page.locator('#home-calendar-copy', { hasText: '还没有约定' }).waitFor()
  await press(page, '关闭共同日历')

  await page.locator('[data-home-page=home-settings]').click()
  const tile = page.locator('[data-presses=home-anniv]')
  await tile.click()
  await page.getByLabel('日子的名字').fill('认识的第一天')
  await page.locator('#ov-anniv [name=date]').fill(today)
  await press(page, '添加')
  await tile.getByText('就是今天').waitFor()
  expect(await page.locator('#anniv-banner:not([hidden])').textContent()).toBe('✦ 今天是 认识的第一天')
  await page.getByLabel('日子的名字').fill('第一次一起去看海的那天晚上')
  await page.keyboard.press('Enter')
  await page.locator('#ov-anniv [name=date]:focus').fill(today)
  await press(page, '添加')
  const remove = async (name: string) => {
    await press(page, `删除「${name}」`)
    await page.locator('.dialog.show').getByRole('button', { name: '删除' }).click()
  }
  await remove('认识的第一天')
  const label = tile.getByText('第一次一起去看海的那天晚上')
  await label.waitFor()
  const [words, room] = [await label.boundingBox(), await tile.boundingBox()]
  expect(words!.x + words!.width, 'a long name stays in its tile').toBeLessThan(room!.x + room!.width)
  await remove('第一次一起去看海的那天晚上')
  await tile.getByText('未设置').waitFor()
})
