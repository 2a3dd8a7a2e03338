/*
 * Tests listening to songs together with a role: importing files, sharing links, marking lyrics,
 * and giving way to calls and voice messages. Most steps go through small helpers that press a
 * button by its name or wait for a text, and `sitDown` prepares two roles, a model and an open
 * chat. Whether a song sounds is read from the label of the small bar, which says '正在听' while it
 * plays and '一起听' once it has stopped.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, goHome, openFromHome, to, words } from '../chatting'
import { journey, waitForHome } from '../journey'
import { button } from '../steps'
import { storeChats } from '../stored-chats'

/**
 * Used as a title and as a lyric. Read as markup it would become an image without any text, so the
 * checks for this text pass only if the page shows the characters themselves.
 */
const HOSTILE = '<img src=x onerror=fail()>'
const SONG = { name: 'Wind.mp3', mimeType: 'audio/mpeg', buffer: readFileSync('e2e/files/song-id3v23.mp3') }
const textFile = (name: string, text: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(text) })

const press = (page: Page, name: string) => button(page, name).click()
/**
 * `first()` is needed because waiting on a locator that matches several elements throws.
 */
const shows = (page: Page, selector: string, hasText: string) => page.locator(selector, { hasText }).first().waitFor()
const replied = (page: Page, text: string) => shows(page, '.listen-reply', text)
const openHub = (page: Page) => page.locator('.home-tab[data-home-page="home-settings"]').click()
/**
 * Escape is followed by a wait for the layer to go, so the next press cannot hit one that is still
 * closing. Layers are left from the top down: the sheet first, then the player.
 */
const back = async (page: Page, from: string) => {
  await page.keyboard.press('Escape')
  await page.locator(from).waitFor({ state: 'hidden' })
}

/**
 * Has to be called inside a running test, since `onTestFinished` belongs to one. It is registered
 * right after the start, so the service is closed even when a later step fails.
 */
const sitDown = async (page: Page) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: words(2) },
    { role: { name: '小满' }, messages: [] },
  ])
  await connect(page, model)
  await openFromHome(page)
  await page.locator('#btn-attach').click()
  return model
}

journey('a song is imported, played, marked and found again from its card', 'ios', async ({ start }) => {
  const page = await start()
  const model = await sitDown(page)
  await page.locator('#plus-listen').click()
  await page.getByText('第一首歌，想和 TA 听什么？').waitFor()
  const picker = page.locator('#listen-import')
  // The same song twice and lyrics whose name fits no song: one song is added, no lyrics are
  // matched, and the odd file is named in the reply.
  await picker.setInputFiles([SONG, SONG, textFile('other.lrc', '别的歌')])
  await replied(page, '加入 1 首歌，配好 0 份歌词。other.lrc：未找到唯一同名歌曲')
  await back(page, '#listen-sheet')

  // Of a red, blue and red picture the middle is left.
  const cover = await page.getByAltText('歌曲封面').evaluate(async (image: HTMLImageElement) => {
    // Drawn down to 10 by 10, the pixel at (1, 5) lies near the left edge at middle height.
    // Uncropped it would be red. A blue value above 200 means that the red sides were cut away.
    await image.decode()
    const context = document.createElement('canvas').getContext('2d')!
    context.drawImage(image, 0, 0, 10, 10)
    return [image.naturalWidth, image.naturalHeight, context.getImageData(1, 5, 1, 1).data[2]! > 200]
  })
  expect(cover).toEqual([360, 360, true])

  // Eleven seconds in. The mark made below keeps this place, and its card is found later by '标记
  // 0:11'.
  await page.getByLabel('播放进度').fill('11')
  await shows(page, '.listen-lyric', '你慢慢走')
  model.script(to('你慢慢走', { text: '那就换成海。[[set_bg:G1]]' }))
  await press(page, '标记这一句')
  await shows(page, '.listen-float.mine', '你：「你慢慢走，我把灯留到很晚」')
  await shows(page, '.listen-float:not(.mine)', '沈砚：那就换成海。')
  // An exact comparison, unlike the ones above: the `[[set_bg:G1]]` of the scripted answer must
  // not be left in the text.
  expect(await page.locator('.listen-reply').textContent()).toBe('那就换成海。')

  // Lyrics that come alone go to the song on the record, which stays where it is.
  await picker.setInputFiles(textFile('any.lrc', `[00:10]${HOSTILE}`))
  // The only line begins at 0:10 and the song stands at 0:11, so it is the current one.
  await shows(page, '.listen-lyric', HOSTILE)
  await back(page, '#listen-sheet')

  // Ended in the middle of a share: the next one works.
  model.script(to('等一等', { breaks: 'silence' }))
  await page.getByLabel('一起听聊天输入框').fill('等一等')
  // The keyboard comes, and the field stays above it.
  await page.setViewportSize({ width: 390, height: 480 })
  // The focused field has to end within the lowered viewport, whose height is 480.
  await page.waitForFunction(() => document.activeElement!.getBoundingClientRect().bottom <= 480)
  await page.setViewportSize({ width: 390, height: 844 })
  await page.keyboard.press('Enter')
  await shows(page, '.listen-float.mine', '等一等')
  await press(page, '结束')
  // Waits for `attached` because only the missing class matters, whether or not the composer can
  // be seen.
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
  await page.locator('.listen-card', { hasText: '标记 0:11' }).click()
  await press(page, '分享歌曲给 TA')
  await replied(page, '南窗乐队的《晚风经过苹果树》')
  // An empty answer is asked for once more.
  model.script(to('不用回', { text: '' }), to('不用回', { text: '' }))
  // Two empty answers are scripted, one for the first request and one for the repeat. After both,
  // the page falls back on its own words.
  await page.getByLabel('一起听聊天输入框').fill('不用回')
  await page.locator('.listen-compose .send').click()
  await replied(page, 'TA 已收到歌曲。')

  // It plays on when put away, and stops for a call.
  await press(page, '播放')
  await back(page, '#vemo-listen')
  await shows(page, '#vemo-listen-mini', '正在听 · 晚风经过苹果树')
  // The list must begin below the bar: one at y 60 with a height of 40 needs a list that starts at
  // 100 or lower.
  const bar = (await page.locator('#vemo-listen-mini').boundingBox())!
  const firstMessageTop = await page.locator('#messages').evaluate((list: HTMLElement) => list.offsetTop)
  expect(firstMessageTop).toBeGreaterThanOrEqual(bar.y + bar.height)
  await page.locator('#btn-walkie').click()
  await shows(page, '#vemo-listen-mini', '一起听 · 晚风经过苹果树')

  // Nothing is imported after the reload, so playing again shows that the song was kept.
  await page.reload()
  await waitForHome(page)
  await goHome(page)
  await openHub(page)
  await page.locator('#home-listen').click()
  await press(page, '播放')
  await button(page, '暂停').waitFor()
  // Changing the role stops the sound but keeps the song, which is then shared with the other
  // role.
  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await shows(page, '#vemo-listen-mini', '一起听 · 晚风经过苹果树')
  await press(page, '回到一起听')
  await replied(page, '已切换角色')
  await page.getByText('和 小满，分享同一首歌').waitFor()
})

journey('a song and a voice message never sound together', 'ios', async ({ start }) => {
  const page = await start()
  const audioDataUrl = `data:audio/mpeg;base64,${SONG.buffer.toString('base64')}`
  const voiceMessage = { audioDataUrl, duration: 20, transcript: '', chineseTranslation: '' }
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ role: 'assistant', content: '', voiceMessage }] }])
  await openFromHome(page)
  await page.locator('#btn-attach').click()
  await page.locator('#plus-listen').click()
  await page.locator('#listen-sheet').waitFor()
  await page.locator('#listen-import').setInputFiles(SONG)
  await replied(page, '加入 1 首歌')
  await back(page, '#listen-sheet')
  await press(page, '播放')
  await back(page, '#vemo-listen')
  await shows(page, '#vemo-listen-mini', '正在听')
  // A looping message cannot end by itself, so when it stops below, the song must have stopped it.
  await page.locator('.voice-message audio').evaluate((audio: HTMLAudioElement) => (audio.loop = true))
  await press(page, '播放或暂停语音')
  await shows(page, '#vemo-listen-mini', '一起听 ·')
  await page.locator('.voice-message.playing').waitFor()
  await press(page, '回到一起听')
  await press(page, '播放')
  await page.locator('.voice-message:not(.playing)').waitFor({ state: 'attached' })
})

journey('a link is shared, given its audio, and deleted', 'ios', async ({ start }) => {
  const page = await start()
  await sitDown(page)
  await page.locator('#plus-share-song').click()
  const link = page.getByLabel('歌曲链接')
  await link.fill('javascript:alert(1)')
  await press(page, '保存并分享给 TA')
  await page.getByText('请粘贴 http 或 https 歌曲分享链接').waitFor()
  // The title is taken from between the brackets and the address ends at the space, so the words
  // after it stay out of the link.
  await link.fill(`分享单曲《${HOSTILE}》https://music.example/song?id=1 (来自某处)`)
  await link.blur()
  // Escape with unsaved input asks first, and going on with the edit must keep the text that is
  // saved next.
  await page.keyboard.press('Escape')
  await press(page, '继续编辑')
  await press(page, '保存并分享给 TA')
  await replied(page, `《${HOSTILE}》，我记下了`)
  expect(await button(page, '下一首').isDisabled()).toBe(true)
  expect(await page.locator('.listen-message a').getAttribute('href')).toBe('https://music.example/song?id=1')

  // The wait begins before the press, or the file chooser could open unnoticed.
  const choosing = page.waitForEvent('filechooser')
  await press(page, '添加音频后播放')
  await (await choosing).setFiles(SONG)
  await replied(page, '音频已添加')
  // The title from the link stays although the audio has its own, while the artist comes in with
  // the file.
  await shows(page, '.listen-song', HOSTILE)
  await shows(page, '.listen-song', '南窗乐队')

  await press(page, '歌库')
  await press(page, `编辑 ${HOSTILE}`)
  await press(page, '从歌库删除')
  await press(page, '删除')
  await page.getByText('第一首歌，想和 TA 听什么？').waitFor()
  await shows(page, '.listen-song', '选一首歌，继续一起听')
  await back(page, '#listen-sheet')
  await back(page, '#vemo-listen')
  // The card outlives the deleted song and has to say that its audio is gone.
  await page.locator('.listen-card').click()
  await replied(page, '这张卡片的音频不在本机歌库中')
})

for (const platform of ['ios', 'web'] as const) {
  journey('a favourite song is added and deleted', platform, async ({ start }) => {
    const page = await start()
    await openHub(page)
    expect(await page.locator('#home-listen, #plus-listen').count()).toBe(platform === 'ios' ? 2 : 0)
    await page.locator('#settings-hub-song-add').click()
    await page.getByPlaceholder('歌名').fill(HOSTILE)
    await press(page, '添加')
    const song = page.locator('.settings-hub-song-item', { hasText: HOSTILE })
    if (platform === 'ios') {
      // Returns where the row rests after a drag. `hover` comes first because it scrolls the row
      // into view before its box is measured.
      const swipe = async (across: number, down = 0) => {
        await song.hover()
        const { y, height } = (await song.boundingBox())!
        await page.mouse.move(200, y + height / 2)
        await page.mouse.down()
        await page.mouse.move(200 + across, y + height / 2 + down, { steps: 3 })
        await page.mouse.up()
        return song.evaluate(({ style }) => style.transform)
      }
      // Thirty pixels are too few, and 40 across with 60 up counts as scrolling. Only 40 straight
      // to the left opens the row, by 72 pixels. The drags run in this order, and the last leaves
      // the row open for the deletion.
      expect([await swipe(-30), await swipe(-40, -60), await swipe(-40)]).toEqual(['', '', 'translateX(-72px)'])
    }
    await press(page, '删除')
    await page.getByText('还没有添加喜欢的歌').waitFor()
  })
}
