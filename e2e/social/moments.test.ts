/*
 * Reads, writes and hides posts in the feed, first with posts kept on the phone and then with
 * friends on a practice companion server. The phone's journeys start from storeMoments, which
 * writes roles and posts into the stored records before the feed is opened. The server's journeys
 * save an account first, set up refusals with server.fail, and compare what the page shows with
 * what the server holds. Much of the checking is about drafts: text, pictures and the choice of
 * readers have to outlast redraws, refusals and a restart.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startCompanionServer } from '#dev/services/companion/server'
import { startModelService } from '#dev/services/model/service'
import type { Moment } from '#src/social/types'
import { connect, openFromHome, PICTURE } from '../chatting'
import { journey, statusBarOf, waitForHome } from '../journey'
import { button, endPage, toast } from '../steps'
import { storeRecords, textsOf } from '../stored-chats'

const HOSTILE = '"><img src=x onerror="throw 1">'

const storeMoments = async (page: Page, moments: Partial<Moment>[]) => {
  const texts = textsOf([
    { role: { name: '沈砚' }, messages: [{ content: '在吗' }] },
    { role: { name: HOSTILE }, messages: [] },
  ])
  // Fills in what a test leaves out: the author role0, ids m0, m1 and so on, and a time one
  // millisecond earlier for each further post, so the array runs from newest to oldest. A field
  // given by the test wins because moment is spread last.
  const db = {
    ...JSON.parse(texts['morvik-agent-db-v1']!),
    moments: moments.map((moment, at) => ({
      id: `m${at}`,
      authorId: 'role0',
      createdAt: Date.UTC(2025, 0, 1) - at,
      ...moment,
    })),
  }
  await storeRecords(page, { ...texts, 'morvik-agent-db-v1': JSON.stringify(db) })
}

/** On the iPhone the entry lies behind the widgets. */
const open = (page: Page) => page.locator('#home-moments-entry').dispatchEvent('click')
const card = (page: Page, text: string) => page.locator('.mp-card', { hasText: text })
const listMoments = (page: Page) => page.evaluate(() => window.MorvikAgent.listMoments())

const pictureFile = async (page: Page, width: number, height: number) => {
  // The browser makes an empty canvas of the wanted size and returns it as a PNG data address; the
  // part after the comma is the file in base64.
  const address = await page.evaluate((size) => Object.assign(document.createElement('canvas'), size).toDataURL(), {
    width,
    height,
  })
  return { name: 'a.png', mimeType: 'image/png', buffer: Buffer.from(address.split(',')[1]!, 'base64') }
}

const sizeOf = (page: Page, selector: string) =>
  page.locator(selector).evaluate(async (image: HTMLImageElement) => {
    // Before decoding has finished the natural sizes may still be 0.
    await image.decode()
    return [image.naturalWidth, image.naturalHeight]
  })

journey('the feed is read to its end, and a new comment draws only itself', 'web', async ({ start }) => {
  const page = await start()
  const comment = { id: 'c', authorId: 'role1', authorName: HOSTILE, content: `@${HOSTILE}`, createdAt: Date.now() }
  // m0 is the user's own post, m1 comes from an author who is not among the roles, and 20 more are
  // by role0. That makes the 22 cards which scrolling must reach at the end.
  await storeMoments(page, [
    { authorId: 'user', content: '柿子熟了', likes: ['role1', 'gone'], comments: [comment] },
    { authorId: 'gone', content: '再见', images: ['https://elsewhere.test/seen.gif', PICTURE] },
    ...Array.from({ length: 20 }, (_, at) => ({ content: `第 ${at} 天`, images: Array(7).fill(PICTURE) })),
  ])
  await openFromHome(page)
  await page.locator('#btn-menu').click()
  await page.locator('#chat-more-moments').click()
  await page.getByRole('heading', { name: '沈砚的朋友圈' }).waitFor()
  // Opened from the chat, the page begins with a post by 沈砚, not with the newer 柿子熟了, and offers
  // no way to write one.
  expect(await page.locator('.mp-card').first().textContent()).toContain('第 0 天')
  expect(await page.locator('#mp-compose-open').isVisible()).toBe(false)
  await page.keyboard.press('Escape')
  // What was said under the user's own posts was not to be seen there.
  await page.getByText('1 条新动态').waitFor()
  await open(page)
  await card(page, '柿子').getByText(`${HOSTILE}、某人`).waitFor()
  await card(page, '再见').getByText('离开的角色').waitFor()
  // One of the two pictures lies on another site. The single-column layout with PICTURE in it
  // shows that the other was left out.
  expect(await card(page, '再见').locator('.mp-cols-1 img').getAttribute('src')).toBe(PICTURE)
  expect(await page.locator('.mp-card').count()).toBeLessThan(10)

  await card(page, '柿子').getByRole('button', { name: '评论 1' }).click()
  const field = page.locator('.mp-reply input')
  await field.fill('留给你')
  await button(page, '回复').click()
  await field.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  // Cards still being added would count as changes in the recording below. So this waits for
  // enough room under the view: 40 pixels at the top, a full clientHeight once the page has
  // scrolled.
  await page.waitForFunction(() => {
    const { scrollHeight, scrollTop, clientHeight } = document.querySelector('.mp-scroll')!
    return scrollHeight - scrollTop - clientHeight >= (scrollTop ? clientHeight : 40)
  })
  // Notes for each changed node the text of the card around it, or 'page' outside a card. The text
  // is read after the change, so the commented card contains 常回来; an entry without it means that
  // something else was redrawn.
  const changes = await page.evaluate(async () => {
    const seen: string[] = []
    new MutationObserver((records) => {
      for (const { target } of records)
        seen.push(
          (target instanceof Element ? target : target.parentElement)?.closest('.mp-card')?.textContent ?? 'page',
        )
    }).observe(document.getElementById('moments-page')!, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    })
    await window.MorvikAgent.addMomentComment('m1', '常回来')
    return seen
  })
  expect(changes.length).toBeGreaterThan(0)
  expect(changes.filter((text) => !text.includes('常回来'))).toEqual([])
  expect(await field.inputValue()).toBe(`@${HOSTILE} 留给你`)
  await page.keyboard.press('Enter')
  await field.waitFor({ state: 'detached' })
  expect((await listMoments(page))[0]!.comments).toMatchObject([{ id: 'c' }, { replyToId: 'c', authorId: 'user' }])

  await expect
    .poll(async () => {
      // Bringing the last card into view makes the page draw more, so each poll moves on until all
      // the posts are there.
      await page
        .locator('.mp-card')
        .last()
        .evaluate((last) => last.scrollIntoView())
      return page.locator('.mp-card').count()
    })
    .toBe(22)
  await page.keyboard.press('Escape')
  await page.getByText('TA 和朋友们的最近动态').waitFor()
})

journey('a post with pictures is hidden from a role, and the page keeps its look', 'ios', async ({ start }) => {
  let page = await start()
  await storeMoments(page, [{ content: '早' }])
  await open(page)
  await page.locator('#mp-compose-open').click()
  await page.locator('#mp-post-input').fill('给')
  // Some input methods report their Enter with keyCode 229 and without isComposing; this one must
  // not send or alter the text either.
  await page.locator('#mp-post-input').dispatchEvent('keydown', { key: 'Enter', keyCode: 229 })
  await button(page, '@ 提及').click()
  await page.locator('#ov-moment-mention').getByText('沈砚').click()
  const [wide, small] = [await pictureFile(page, 2000, 1500), await pictureFile(page, 60, 40)]
  // The middle file calls itself a PNG but holds the word 'no', so two pictures remain. Eight more
  // would make ten; with a limit of 9, the first seven are taken.
  await page.locator('#mp-img-file').setInputFiles([wide, { ...small, buffer: Buffer.from('no') }, small])
  await page.getByAltText('待发图片 2').waitFor()
  await page.locator('#mp-img-file').setInputFiles(Array(8).fill(small))
  await toast(page, '一条动态最多 9 张，已选前 7 张')
  await page.locator('#mp-post-hide').click()
  // The last box stands for role1, the id that hiddenFromIds must still hold after the restart.
  await page.locator('#mp-hide-panel input').last().check()
  await card(page, '早').getByRole('button', { name: /^评论/ }).click()
  await page.locator('.mp-reply input').fill('早呀')
  // The page ends between the save and the word of it.
  await page.evaluate(() => window.MorvikAgent.addMomentComment('m0', '早呀'))
  await endPage(page)
  page = await start()
  await open(page)
  await card(page, '早').getByRole('button', { name: /^评论/ }).click()
  // The draft says the same as the comment already saved under this post, so after the restart it
  // counts as sent and does not come back.
  expect(await page.locator('.mp-reply input').inputValue()).toBe('')
  await button(page, '取消').click()
  // What comes back is still not for that role.
  await page.locator('#mp-compose-open').click()
  await page.getByAltText('待发图片 9').waitFor()
  // A like changes the feed while the composer is open; the restored text, pictures and hidden
  // role must all survive that.
  await page.evaluate(() => window.MorvikAgent.toggleMomentLike('m0'))
  await page.locator('#mp-post-btn').click()
  await page.locator('#mp-compose-panel').waitFor({ state: 'hidden' })
  const [posted] = await listMoments(page)
  expect(posted).toMatchObject({ content: '给@沈砚', hiddenFromIds: ['role1'], images: { length: 9 } })
  await page.getByAltText('图片 1', { exact: true }).click()
  await page.locator('#img-viewer.show').waitFor()
  // 2000 by 1500 is scaled by 0.54 to 1080 by 810, so the shape is kept.
  expect(await sizeOf(page, '#img-viewer > img')).toEqual([1080, 810])
  await page.keyboard.press('Escape')

  await page.locator('#mp-cover-file').setInputFiles(await pictureFile(page, 1000, 1500))
  await toast(page, '朋友圈背景已经换好')
  await page.locator('#mp-more-btn').click()
  await page.getByRole('radio', { name: '深色' }).click()
  await page.getByRole('slider').fill('55')
  await page.reload()
  await waitForHome(page)
  await open(page)
  // The cover went from 1000 by 1500 to 480 by 720, a factor of 0.48, and comes back after the
  // reload. So do the theme and the slider's 55, as 0.55.
  expect(await sizeOf(page, '.mp-cover img')).toEqual([480, 720])
  expect(await page.locator('#moments-page').getAttribute('data-theme')).toBe('imsgblack')
  expect(await page.locator('#moments-page').getAttribute('style')).toContain('--mp-card-alpha: 0.55')
})

journey('words outlast a server that refuses, and reach only those chosen', 'android', async ({ start, reach }) => {
  const server = await reach(await startCompanionServer())
  const { world, moments } = server.social
  const [anna, ben, cleo] = ['anna', 'ben', 'cleo'].map((token) => world.person(server.account(token).id))
  world.befriend(anna!, ben!)
  world.befriend(anna!, cleo!)
  const { id } = moments.post({ person: ben! }, '周六出摊')
  const page = await start()
  const serverPush = { enabled: false, baseUrl: server.address, token: 'anna', showPreview: false }
  await page.evaluate((serverPush) => window.MorvikAgent.saveSettings({ serverPush }), serverPush)
  await open(page)

  await card(page, '周六出摊').getByRole('button', { name: '评论' }).click()
  await page.locator('.mp-reply input').fill('我来帮忙')
  // Nothing moves the field while roles answer; their turns save both records.
  await page.evaluate(async () => {
    await window.MorvikAgent.postUserMoment('柿子熟了')
    await window.MorvikAgent.saveSettings({})
  })
  // The user's new post exists by now, yet the page still holds one card, so the open reply field
  // has not been moved.
  expect(await page.locator('.mp-card').count()).toBe(1)
  // Refused once: the first press must bring a toast and keep the words, so that the second can
  // send them without typing.
  server.fail({ route: `POST /v1/social/moments/${id}/comments`, how: 'refuse', status: 503, times: 1 })
  await button(page, '发送').click()
  await page.locator('.toast.show').waitFor()
  await button(page, '发送').click()
  await page.locator('.mp-comment', { hasText: '我来帮忙' }).waitFor()

  await page.locator('#mp-compose-open').click()
  await page.locator('#mp-post-input').fill('只告诉你')
  await page.locator('#mp-vis-trigger').click()
  await page.getByRole('radio', { name: '指定人' }).click()
  await page.getByRole('checkbox', { name: cleo!.handle }).click()
  await button(page, '完成').click()
  await page.getByText('可见范围：指定人（已选 1 人）').waitFor()
  server.fail({ route: 'POST /v1/social/moments', how: 'refuse', status: 503, times: 1 })
  await page.locator('#mp-post-btn').click()
  await page.locator('#mp-post-btn').click()
  await card(page, '只告诉你').waitFor()
  // Relies on posts being listed in the order of adding: Ben's first, then the one for Cleo. An
  // empty rest shows that the refused press left no second copy.
  const [, secret, ...more] = moments.posts.values()
  expect([moments.maySee(ben!, secret!), moments.maySee(cleo!, secret!), more]).toEqual([false, true, []])

  // A refused deletion must say why and leave the card in place; it is waited for again after
  // Ben's posts are hidden.
  server.fail({ route: `DELETE /v1/social/moments/${secret!.id}`, how: 'refuse', status: 422, times: 1 })
  await card(page, '只告诉你').getByLabel('这条动态的更多操作').click()
  await button(page, '删除这条动态').click()
  await button(page, '删除').click()
  await toast(page, '请检查内容和可见范围')

  await card(page, '周六出摊').getByLabel('这条动态的更多操作').click()
  await button(page, '不看 TA 的朋友圈').click()
  await button(page, '不看').click()
  // Ben's card goes while the user's own stays, and 恢复 brings his back further down.
  await card(page, '周六出摊').waitFor({ state: 'detached' })
  await card(page, '只告诉你').waitFor()
  await page.locator('#mp-more-btn').click()
  await page.getByRole('radio', { name: '深色' }).click()
  await expect.poll(() => statusBarOf(page)).toEqual({ style: 'DARK' })
  await button(page, '不看的人').click()
  await page.getByRole('button', { name: `${ben!.handle} 恢复 TA 的朋友圈` }).click()
  await card(page, '周六出摊').waitFor()

  await page.locator('#mp-compose-open').click()
  await page.locator('#mp-post-input').fill('自言自语')
  await page.locator('#mp-vis-trigger').click()
  // There is no group to choose, so the toast says so and the post that follows stays on the
  // phone.
  await page.getByRole('radio', { name: '某个群' }).click()
  await toast(page, '还没有可用的群聊')
  await page.locator('#mp-post-btn').click()
  await toast(page, '这条只留在这台手机上')
  // The two are Ben's post and the one for Cleo, whose deletion was refused; 自言自语 never reached
  // the server.
  expect(moments.posts.size).toBe(2)

  await page.locator('#mp-compose-open').click()
  await page.locator('#mp-post-input').fill('大家好')
  await page.locator('#mp-vis-trigger').click()
  await page.getByRole('radio', { name: '公开广场' }).click()
  await page.locator('#mp-post-btn').click()
  await card(page, '大家好').waitFor()
  await page.locator('#mp-compose-open').click()
  // 公开广场 held for that one post: the composer opens again at 仅好友, and adding a picture changes the
  // range to this phone.
  await page.getByText('可见范围：仅好友').waitFor()
  await page.locator('#mp-img-file').setInputFiles(await pictureFile(page, 60, 40))
  await page.getByText('可见范围：只留在这台手机上').waitFor()
  await page.locator('.mp-panel').getByRole('button', { name: '收起' }).click()
  await button(page, '我的资料').click()
  await page.getByRole('textbox', { name: '昵称' }).waitFor()
})

journey('what a role may not tell friends stays on the phone, and says so', 'android', async ({ start, reach }) => {
  const server = await reach(await startCompanionServer())
  const model = await startModelService()
  onTestFinished(model.close)
  // Answers just the message that ends with this request; for others it returns undefined and so
  // scripts nothing.
  model.script(({ message }) => (message.endsWith('现在发一条朋友圈。') ? { text: '唉，欠着表哥三万呢。' } : undefined))
  const page = await start()
  await connect(page, model)
  await page.evaluate(
    async (serverPush) => {
      const { userProfile } = window.MorvikAgent.getSettings()
      // Puts into the user's background the very fact that the scripted post gives away, which the
      // check before publishing has to notice. The spread keeps the other fields of the profile.
      await window.MorvikAgent.saveSettings({ serverPush, userProfile: { ...userProfile, background: '欠着表哥三万' } })
    },
    { enabled: false, baseUrl: server.address, token: 'anna', showPreview: false },
  )
  await open(page)
  await page.locator('#mp-more-btn').click()
  await button(page, '催一条').click()
  await toast(page, '没有通过发布前检查')
  await card(page, '欠着表哥三万').waitFor()
  // The card is on the page while the server holds no post: the words were kept from friends, not
  // lost.
  expect(server.social.moments.posts.size).toBe(0)
})
