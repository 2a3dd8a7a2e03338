/*
 * These tests check what the chat page shows and where it stands: opening at the newest message,
 * loading older and later ones, following a reply, switching roles, and rendering content of every
 * kind. Each seeds its chats first and then opens one from home or by an event. Tests about
 * replies also script a local model, which either writes at a set pace or is held back until
 * released. Positions are measured in pixels, so helpers wait for the page to come to rest or
 * record it frame by frame.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, goHome, heldBack, openByNotification, openFromHome, PICTURE, say, to, words } from '../chatting'
import { journey, waitForHome } from '../journey'
import { reads } from '../steps'
import { type StoredChat, storeChats } from '../stored-chats'

/** Waits until a row stands still, and tells where. */
const placeOf = async (page: Page, text: string) => {
  const top = async () => (await page.getByText(text, { exact: true }).boundingBox())!.y
  let place = await top()
  // NaN equals nothing, so the loop runs at least once. It ends when two readings 300 ms apart
  // agree: 500, 420, 420 returns 420.
  for (let before = Number.NaN; place !== before; ) {
    before = place
    await page.waitForTimeout(300)
    place = await top()
  }
  return place
}

/** Runs in the page: iPhones let the words slip when pictures above them are loaded. */
const forgetAnchors = () => {
  // The original is kept before it is replaced, so every property other than overflow-anchor still
  // gets the browser's own answer.
  const supports = CSS.supports.bind(CSS)
  CSS.supports = (property: string, value?: string) => property !== 'overflow-anchor' && supports(property, value!)
  // Denying support is not enough: the browser would still hold the words in place by itself.
  // Anchoring is therefore switched off on the element too, once it exists.
  addEventListener('DOMContentLoaded', () =>
    document.getElementById('chat')?.style.setProperty('overflow-anchor', 'none'),
  )
}

for (const platform of ['web', 'ios'] as const) {
  journey('a chat opens at its newest message; older ones load above without moving it', platform, async (journey) => {
    // An init script runs before the scripts of a page, but only in pages loaded after it is
    // added, so this has to precede the start.
    if (platform === 'ios') await journey.context.addInitScript(forgetAnchors)
    const page = await journey.start()
    // With five pictures before sixty lines, the newest sixty rows are all text. The pictures
    // arrive only with the older part, above what is being read.
    const pictures = Array.from({ length: 5 }, (_, at) => ({ content: `看 ${at}`, image: PICTURE }))
    await storeChats(page, [{ role: { name: '沈砚' }, messages: [...pictures, ...words(60)] }])
    await openFromHome(page)
    expect(await placeOf(page, '第 59 句话')).toBeGreaterThan(500)
    expect((await page.locator('#send').boundingBox())!.y, 'sliding in leaves the page its height').toBeLessThan(844)
    expect(await page.locator('#messages > .msg').count()).toBe(60)

    // Scrolling and measuring share one call, so the position is taken before older messages can
    // be put above.
    const before = await page.locator('#chat').evaluate((chat) => {
      chat.scrollTop = 0
      return [...chat.querySelectorAll('#messages > .msg')]
        .find((row) => row.textContent?.includes('第 1 句话'))!
        .getBoundingClientRect().top
    })
    await expect.poll(() => page.locator('#messages > .msg').count()).toBe(65)
    // Five rows with pictures now stand above this one, yet it may shift by less than two pixels.
    expect(Math.abs((await placeOf(page, '第 1 句话')) - before)).toBeLessThan(2)
    expect(await page.locator('#chat-load-earlier').isVisible()).toBe(false)

    await goHome(page)
    await openFromHome(page)
    expect(Math.abs((await placeOf(page, '第 1 句话')) - before), 'the place outlasts a walk home').toBeLessThan(2)
  })
}

journey('a message of long ago is there at once, and the way back to today is open', 'web', async ({ start }) => {
  const model = await startModelService()
  const page = await start()
  // The bold words follow one hundred lines and have two hundred below them. Showing just the top
  // or the middle of this message would not bring them into view.
  const story = '雨一直下。\n'.repeat(100)
  const long = { role: 'assistant', thinking: '蓝色的伞', content: `${story}**蓝色的伞**\n${story}${story}` } as const
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [long, ...words(2000)] }])
  await connect(page, model)
  await openFromHome(page)
  // The reply stays unfinished until letGo is called, so it is still being written through the
  // search, the scrolling and the walks home.
  const { answer, letGo } = heldBack({ text: '我一直在写。' })
  model.script(to('在吗', answer))
  await say(page, '在吗')
  const written = page.locator('.live-typing')
  await written.waitFor()
  await page.locator('#btn-menu').click()
  await page.locator('#chat-more-history').click()
  await page.locator('#chat-search-input').fill('蓝色的伞')
  await page.locator('.chat-search-item').click()
  await page.locator('.search-hit', { hasText: '蓝色的伞' }).waitFor()
  // Measures from the middle of the screen, 422 being half of its height of 844. The b element
  // picks the bold words in the message, not the same words in its thinking.
  const fromMiddle = () => page.locator('#messages b').evaluate((found) => found.getBoundingClientRect().top - 422)
  await expect.poll(async () => Math.abs(await fromMiddle())).toBeLessThan(100)
  const rows = page.locator('#messages > .msg')
  // Of more than two thousand messages only the neighbourhood of the hit may be in the page.
  expect(await rows.count()).toBeLessThan(130)
  expect(await written.count(), 'today is elsewhere').toBe(0)

  // Removes the very message the view was opened at. The list must drop it and still be able to
  // load onwards from there.
  await page.evaluate(() => window.MorvikAgent.deleteConversationMessage('chat0', 'chat0-0'))
  await page.evaluate(() => window.dispatchEvent(new Event('morvik-wallet-changed')))
  await page.locator('#messages b').waitFor({ state: 'detached' })
  const toEnd = () => page.locator('#chat').evaluate((chat) => chat.scrollTo(0, chat.scrollHeight))
  // Every poll scrolls to the end again, since each scroll brings in only the next part.
  await expect.poll(() => toEnd().then(() => page.getByText('第 400 句话').count())).toBe(1)
  // Keeping every row from 第 0 句话 to 第 400 句话 would make 401, so rows left behind above must have
  // been dropped.
  expect(await rows.count()).toBeLessThan(361)
  await goHome(page)
  await openFromHome(page)
  expect(await page.getByText('第 400 句话').count()).toBe(1)
  await page.locator('#chat-to-end').click()
  await page.getByText('第 1999 句话').waitFor()
  // Back at the newest messages, the unfinished reply has to be there again.
  await written.waitFor()
  expect(await page.locator('#chat-load-later').isVisible()).toBe(false)

  const toStart = () => page.locator('#chat').evaluate((chat) => chat.scrollTo(0, 0))
  // This message is 69 before the last stored one, so the reader is well away from the end when
  // leaving for home.
  await expect.poll(() => toStart().then(() => page.getByText('第 1930 句话').count())).toBe(1)
  await goHome(page)
  letGo()
  // The chat is off screen while the reply ends, so the composer can only be awaited as attached;
  // waiting for it to be visible would time out.
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
  await openFromHome(page)
  // There may be no box at first. The comparison then fails and is tried again until the finished
  // reply stands within the height of the screen.
  await expect
    .poll(() =>
      page
        .locator('#messages')
        .getByText('我一直在写。')
        .boundingBox()
        .then((box) => box?.y),
    )
    .toBeLessThan(844)
  await model.close()
})

/** Runs in the page: notes for every frame how far the end of the chat is, and where that message stands. */
const watchPlaces = (id: string) => {
  const places: { toEnd: number; top: number }[] = []
  const note = () => {
    const chat = document.querySelector('#chat')!
    // The row must be in the page for as long as this runs; a missing one would throw and stop the
    // notes.
    const row = document.querySelector(`#messages > [data-msg-id="${id}"]`)!
    places.push({ toEnd: chat.scrollHeight - chat.scrollTop - chat.clientHeight, top: row.getBoundingClientRect().top })
    // The chain never stops. A second call puts a new array on window, and the earlier chain goes
    // on filling the old one, so measurements don't mix.
    requestAnimationFrame(note)
  }
  note()
  Object.assign(window, { places })
}

const talk = async (page: Page, text: string, meanwhile = async () => {}) => {
  await say(page, text)
  // Runs before the watching begins, so scrolling done by the test itself isn't counted as
  // movement.
  await meanwhile()
  await page.evaluate(watchPlaces, 'chat0-20')
  await page.locator('#composer:not(.answering)').waitFor()
  // Also catches a jump that comes just after the reply is finished.
  await page.waitForTimeout(300)
  const places = (await page.evaluate('places')) as { toEnd: number; top: number }[]
  const tops = places.map(({ top }) => top)
  // The first number is the greatest distance from the end in any frame, the second the spread of
  // the row's positions: tops of 412, 410 and 411 give 2.
  return { farthest: Math.max(...places.map(({ toEnd }) => toEnd)), moved: Math.max(...tops) - Math.min(...tops) }
}

journey('a growing reply stays in view, but never moves who reads further up', 'web', async ({ start }) => {
  // A slow pace spreads the reply over many frames; arriving in one piece, it would show nothing
  // about growth.
  const model = await startModelService({ tokensPerSecond: 60 })
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: words(30) }])
  await connect(page, model)
  await openFromHome(page)
  model.script(to('讲个故事', { text: '雨停了，叶子还在滴水。\n'.repeat(12) }))

  // Whoever is at the end stays there: no frame may be two pixels or more away from it.
  expect((await talk(page, '讲个故事')).farthest).toBeLessThan(2)
  const scrollUp = async () => {
    await page.mouse.move(200, 400)
    await page.mouse.wheel(0, -400)
    const toEnd = () => page.locator('#chat').evaluate((chat) => chat.scrollHeight - chat.scrollTop - chat.clientHeight)
    await expect.poll(toEnd).toBeGreaterThan(300)
    // A wheel scroll may still be gliding, and that would count as movement once the watching
    // starts.
    await placeOf(page, '第 20 句话')
  }
  // Twice as many lines as the first story, which leaves time to scroll up while it is being
  // written.
  model.script(to('再讲一个', { text: '灯还亮着，你慢慢走。\n'.repeat(24) }))
  expect((await talk(page, '再讲一个', scrollUp)).moved).toBeLessThan(2)
  await model.close()
})

journey('a reply that is being written waits for who leaves the chat and comes back', 'android', async ({ start }) => {
  const model = await startModelService({ tokensPerSecond: 20 })
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, title: '以前', messages: words(4) }])
  await connect(page, model)
  const { answer, letGo } = heldBack({ text: '我一直在写。' })
  model.script(to('在吗', answer))
  await openFromHome(page)
  await say(page, '在吗')
  await page.locator('.live-typing').waitFor()
  await goHome(page)
  await openFromHome(page)
  // After the return the unfinished reply must be the last row, below the question it answers.
  await page.locator('#messages > .live-typing:last-child').waitFor()
  letGo()
  await page.locator('#messages').getByText('我一直在写。').waitFor()
  await page.locator('#composer:not(.answering)').waitFor()
  // Coming back could add the question or the reply a second time, so both are counted.
  expect(await page.getByText('在吗', { exact: true }).count()).toBe(1)
  expect(await page.locator('#messages').getByText('我一直在写。').count()).toBe(1)
  await model.close()
})

journey('who comes back soon is in the same chat', 'ios', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: words(4) }])
  await openFromHome(page)
  await page.locator('#messages').getByText('第 3 句话').waitFor()
  // The test goes straight on without waiting for home, because the chat itself has to come back.
  await page.reload()
  await page.locator('#messages').getByText('第 3 句话').waitFor()
  expect(await page.locator('#vemo-home').isVisible()).toBe(false)
})

journey(
  'a chat of another role makes that role the active one; the last one asked for stays',
  'android',
  async ({ start }) => {
    const page = await start()
    await storeChats(page, [
      { role: { name: '沈砚' }, messages: [{ content: '砚台在哪' }] },
      { role: { name: '小满' }, messages: [{ content: '小满在吗' }] },
    ])
    await openByNotification(page, 'chat1')
    await page.getByText('小满在吗').waitFor()
    expect(await page.locator('#agent-name-top').textContent()).toBe('小满')

    // The second request follows without waiting for the first chat to appear, so the two can
    // overlap. The half second below leaves room for a late chat0 to push chat1 aside.
    await openByNotification(page, 'chat0')
    await openByNotification(page, 'chat1')
    await page.waitForTimeout(500)
    await page.locator('#messages').getByText('小满在吗').waitFor()
    await page.locator('#agent-name-top').getByText('小满').waitFor()
  },
)

journey('a change of role is not undone by the chat that is still open', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: words(59) },
    { role: { name: '小满' }, messages: words(2) },
  ])
  await openFromHome(page)
  await page.getByText('第 58 句话').waitFor()
  const toStart = () => page.locator('#chat').evaluate((chat) => chat.scrollTo(0, 0))
  // Scrolled up, the page offers the way back to the end. That button must not linger once the
  // other role is shown.
  await expect.poll(() => toStart().then(() => page.locator('#chat-to-end.show').count())).toBe(1)
  const active = await page.evaluate(async () => {
    // The switch is started but not awaited, so the event reaches the open chat while the change
    // is still under way. Awaiting first would remove the overlap this test is about.
    const switched = window.MorvikAgent.switchProfile('role1')
    window.dispatchEvent(new Event('morvik-wallet-changed'))
    await switched
    return window.MorvikAgent.getSettings().activeProfileId
  })
  expect(active).toBe('role1')
  await page.getByText('小满 在这里', { exact: true }).waitFor()
  await page.locator('#chat-to-end:not(.show)').waitFor({ state: 'attached' })
})

/** Anything that gets out of this as an element stands in the page. */
const TRAP = `"'><img class="trap" src="x" onerror="trap()">&lt;b&gt;`
/**
 * Shared by the two hostile cards and by the later test that takes a transfer. Each adds its own
 * direction, status and names.
 */
const transfer = { id: `t${TRAP}`, kind: 'wechat', amount: 1, characterId: 'role0', createdAt: 1 } as const
const song = {
  trackId: TRAP,
  title: TRAP,
  artist: TRAP,
  link: `javascript:trap()`,
  cover: TRAP,
  lyrics: TRAP,
  seconds: null,
  line: '',
  surrounding: '',
  kind: 'share',
  playing: false,
} as const

/**
 * The same text sits in names, ids, addresses, code, bold and captions, as each of these may be
 * put into the page by a different route. The last message mixes writing directions and joined
 * emoji at great length to try the width of the page.
 */
const hostileChat: StoredChat = {
  role: { name: TRAP, userName: TRAP, signature: TRAP, avatar: TRAP, userRemark: TRAP },
  title: TRAP,
  messages: [
    { content: TRAP, id: `m${TRAP}` },
    { content: `${TRAP}\n\`${TRAP}\` **${TRAP}**\n\`\`\`html\n${TRAP}\n\`\`\``, thinking: TRAP },
    { content: TRAP, image: TRAP },
    { content: `Good night.\n中文：晚安${TRAP}` },
    {
      content: TRAP,
      transfer: {
        ...transfer,
        direction: 'toCharacter',
        status: 'received',
        note: TRAP,
        senderName: TRAP,
        receiverName: TRAP,
      },
    },
    {
      content: TRAP,
      transfer: {
        ...transfer,
        direction: 'toUser',
        status: 'pending',
        note: TRAP,
        senderName: TRAP,
        receiverName: TRAP,
      },
    },
    { content: TRAP, voiceNote: { audioDataUrl: TRAP, duration: 1, tone: TRAP } },
    {
      content: TRAP,
      voiceMessages: [{ audioDataUrl: TRAP, transcript: TRAP, chineseTranslation: TRAP, duration: 1 }],
      voiceFollowup: TRAP,
    },
    { content: TRAP, music: song },
    { content: TRAP, event: true, eventLabel: TRAP },
    { content: TRAP, cityCard: { placeId: TRAP, invitationId: TRAP } },
    { content: '‮反过来 שלום مرحبا 👩‍👩‍👧‍👦🏳️‍🌈'.repeat(3000) },
  ],
}

for (const [platform, theme] of [
  ['web', 'minimal'],
  ['ios', 'imsgblack'],
  ['android', 'wxios'],
] as const) {
  journey(`whatever a chat holds is shown as text in ${theme}`, platform, async ({ start }) => {
    const page = await start()
    await storeChats(page, [hostileChat])
    // The look is set directly on the body, and avatars are switched on so that the hostile avatar
    // address is drawn as well.
    await page.evaluate((name) => {
      document.body.dataset.theme = document.body.dataset.chatTheme = name
      document.body.classList.add('chat-avatars-on')
    }, theme)
    await openFromHome(page)
    await page.getByText('Good night.').waitFor()
    // An image with the class trap exists only if the text was parsed as markup. A b inside a b
    // would mean that the escaped tag in the bold message was decoded and parsed again.
    expect(await page.locator('.trap, #messages b b').count()).toBe(0)
    // An id full of quotes must neither break the attribute nor cost a row.
    expect(await page.locator('#messages > [data-msg-id]').count()).toBe(hostileChat.messages.length)
    // Nothing pushes the page wider than the screen.
    expect(await page.locator('#chat').evaluate((chat) => chat.scrollWidth - chat.clientWidth)).toBe(0)
  })
}

journey('a new face stands beside the old words at once', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '在吗' }, { content: '在。' }] }])
  await page.locator('#home-chat-avatars-toggle').dispatchEvent('click')
  await openFromHome(page)
  const face = page.getByRole('group', { name: '沈砚' }).locator('.who img')
  // Counting doesn't wait, so the places for faces have to be there before the absence of a
  // picture means anything.
  await page.locator('.who').first().waitFor()
  expect(await face.count()).toBe(0)
  // The empty then drops the result, so nothing has to be carried from the page back to the test.
  const change = (avatar: string) =>
    page.evaluate((avatar) => window.MorvikAgent.saveSettings({ character: { avatar } }).then(() => {}), avatar)
  await change(PICTURE)
  await face.waitFor()
  await change('')
  await face.waitFor({ state: 'detached' })
})

journey('large text fits into the empty box', 'android', async ({ start }) => {
  const page = await start()
  await page.addStyleTag({ content: 'html { text-size-adjust: 140% }' })
  await page.locator('#home-new-chat').click()
  const input = page.locator('#input')
  // Hovering waits until the box is visible and has stopped moving, so the measurement isn't taken
  // halfway through opening.
  await input.hover()
  // Zero means that the larger text leaves nothing cut off or scrollable in the empty box.
  expect(await input.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0)
})

journey('a transfer that was taken says so at once', 'web', async ({ start }) => {
  const page = await start()
  const card = {
    ...transfer,
    direction: 'toUser',
    status: 'pending',
    note: '奶茶',
    senderName: '',
    receiverName: '',
  } as const
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '谢谢' }, { content: '', transfer: card }] }])
  await openFromHome(page)
  await page.getByRole('button', { name: '领取' }).click()
  await page.getByText('微信转账 · 已到账').waitFor()
  // The card must also lose its button, or the same transfer could be taken twice.
  expect(await page.getByRole('button', { name: '领取' }).count()).toBe(0)
})

journey('pictures open large, and a page of the role runs by itself', 'web', async ({ start }) => {
  const page = await start()
  // Line breaks, backquotes and double asterisks all matter to it.
  const source = '<p id="sum"></p>\n<script>\n// 注释\nsum.textContent = `${' + '2 ** 3}` + self.origin\n</script>'
  await storeChats(page, [
    {
      role: { name: '沈砚' },
      messages: [{ content: '看', image: PICTURE }, { content: `\`\`\`html\n${source}\n\`\`\`` }],
    },
  ])
  await openFromHome(page)
  await page.getByText('打开这个网页').click()
  // The 8 is 2 ** 3, which shows that the script ran with its asterisks and backquotes intact. The
  // null is the origin of a frame cut off from the page around it.
  await page.frameLocator('#html-preview iframe').getByText('8null').waitFor()
  await page.getByRole('button', { name: '关闭' }).click()

  // The second click does not put it away.
  await page.locator('img.pic').dblclick({ delay: 100 })
  const viewer = page.locator('#img-viewer')
  await page.waitForTimeout(800)
  await viewer.tap()
  // Only the class has to go; the element itself may stay in the page.
  await viewer.and(page.locator('.show')).waitFor({ state: 'detached' })
})

for (const platform of ['android', 'ios'] as const) {
  journey('a page of the role runs no scripts where the phone would obey them', platform, async ({ start }) => {
    const openPage = async (page: Page) => {
      await openByNotification(page, 'chat0')
      await page.getByText('打开这个网页').click()
      return page.frameLocator('#html-preview iframe')
    }
    const page = await start()
    // The script adds words of its own, so the visible text tells whether it ran: 晚安，好梦 with it,
    // 晚安 without.
    const content = '```html\n<p>晚安</p><script>document.body.append("，好梦")</script>\n```'
    await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '看' }, { content }] }])
    await (await openPage(page)).getByText('晚安，好梦').waitFor()
    expect(await page.getByText('只看得到网页的样子').isVisible()).toBe(false)

    await page.reload()
    await waitForHome(page)
    // Has to come after the reload, which would undo it, and before the page of the role is opened
    // again. With a strange user agent and an empty bridge, nothing tells that frames are kept
    // apart.
    await page.evaluate(() => {
      Object.defineProperty(navigator, 'userAgent', { value: 'a shell that tells no frames apart' })
      // Where there is no bridge the second argument is false, and Object.assign then adds
      // nothing, so iOS doesn't gain one.
      Object.assign(window, 'androidBridge' in window && { androidBridge: {} })
    })
    const frame = await openPage(page)
    await page.getByText('只看得到网页的样子').waitFor()
    await frame.getByText('晚安').waitFor()
    // The whole text is compared, since looking for 晚安 alone would also succeed if the script had
    // added its words.
    expect(await frame.locator('body').innerText()).toBe('晚安')
  })
}

journey('two quick taps on a role lead into its chat, and it stays there', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: [{ content: '我去忙了' }] },
    { role: { name: '阿宁' }, messages: [{ content: '花开了' }] },
  ])
  await page.evaluate(async () => {
    // Listening starts before the clicks, so the change can't slip by unheard.
    const told = new Promise((resolve) => window.addEventListener('morvik-profile-changed', resolve, { once: true }))
    const [, second] = document.querySelectorAll<HTMLElement>('.home-role-open')
    // Both clicks happen in one go inside the page, with no time between them for the first to
    // finish its work.
    second!.click()
    second!.click()
    await told
  })
  await reads(page, '#messages', '花开了')
  // The chat is looked at again after half a second, in case the second tap leads away from it
  // late.
  await page.waitForTimeout(500)
  expect(await page.locator('#messages').textContent()).toContain('花开了')
})
