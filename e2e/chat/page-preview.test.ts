import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished } from 'vitest'
import { openFromHome } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'

/** Ways out that leave the page where it is, and then what a harmless page needs. */
const quiet = (address: string) => `
  <style>@import "${address}/import"; body { background: url(${address}/style) }</style>
  <img src="${address}/picture"><iframe srcdoc="<img src='${address}/frame'>"></iframe>
  <a href="#end">到最后</a> <a href="${address}/link">出去</a><div style="height: 3000px"></div><p id="end">最后</p>
  <script>
    localStorage.setItem("best", 3)
    fetch("${address}/fetch").catch(() => {
      const best = localStorage.getItem("best")
      document.querySelector("a").textContent = ["到最后", typeof RTCPeerConnection, eval("2 ** " + best)].join()
    })
    navigator.sendBeacon("${address}/beacon")
    onclick = () => open("${address}/window")
  </script>`

/** These would lead the page away, the last one when its button is pressed. */
const leaving = (address: string) => [
  `<script>location = "${address}/location"</script>`,
  `<meta http-equiv="refresh" content="0;url=${address}/refresh">`,
  `<form action="${address}/form"><button name="chat" value="secret">出门</button></form>`,
]

/** Each inner frame would have WebRTC again. A link may still run a script. */
const nested = (address: string) => `
  <a href="javascript:document.body.append('好' + '了')">点我</a>
  <iframe srcdoc="<script>console.log('inner'); location = '${address}/frame'</script>"></iframe>
  <iframe srcsrcdocdoc="<script>console.log('inner')</script>"></iframe>
  <iframe src="javascript:console.log('inner')"></iframe>
  <div></div>
  <script>
    const name = 'src' + 'doc', page = '<script>console.log("inner")<\\/script>'
    const add = (give) => {
      const frame = document.createElement('iframe')
      try { give(frame) } catch {}
      document.body.append(frame)
    }
    add((frame) => { frame[name] = page })
    add((frame) => frame.setAttribute(name, page))
    add((frame) => {
      const node = document.createAttribute(name)
      node.value = page
      frame.setAttributeNode(node)
    })
    add((frame) => { frame[name] = trustedTypes.createPolicy('own', { createHTML: (html) => html }).createHTML(page) })
    add((frame) => {
      String.prototype.replace = RegExp.prototype.exec = () => null
      frame[name] = page
    })
    document.querySelector('div').innerHTML = '<b>都在</b><iframe ' + name + '="' + page.replaceAll('"', "'") + '"></iframe>'
  </script>`

/** For a link alone the browser would look up its host. What a script writes in pieces still makes one table. */
const linked = (address: string) => `
  <link rel="preconnect" href="${address}">
  <script>document.write('<h1>九九</h1>')</script>
  <body><table><script>
    const links = ['一', '二']
    for (let at = 0;at<links.length;at++) {
      document.write('<tr><td>')
      document.write(links[at], '</td></tr>')
    }
    document.write('<li')
    document.write('nk rel="preconnect" href="${address}">')
  </script></table><script>document.write('<li')</script>nk rel="preconnect" href="${address}">
  <script>
    const place = document.body, html = '<li' + 'nk rel="preconnect" href="${address}">'
    const ways = [
      () => place.append(document.createElement('link')),
      () => place.append(document.implementation.createDocument('http://www.w3.org/1999/xhtml', 'link').firstChild),
      () => place.append(document.createElementNS('http://www.w3.org/1999/xhtml', 'x:link')),
      () => place.insertAdjacentHTML('beforeend', html),
      () => place.append(document.createRange().createContextualFragment(html)),
      () => place.appendChild(document.createElement('p')).setHTML(html, { sanitizer: { removeElements: ['b'] } }),
      () => place.append(new DOMParser().parseFromString(html, 'text/html').head.firstChild),
    ]
    for (const way of ways) try { way() } catch {}
    Object.defineProperty(HTMLElement, Symbol.hasInstance, { value: () => false })
    place.append(document.createElement('link'))
    place.append('试过了')
  </script>`

journey('a page of the role works, and reaches nobody', 'web', async ({ start, context }) => {
  const reached: (string | undefined)[] = []
  const server = createServer(({ url }, response) => {
    reached.push(url)
    response.end()
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  const page = await start()
  const sources = [quiet(address), ...leaving(address), linked(address), nested(address)]
  const innerWords: string[] = []
  page.on('console', (message) => void (message.text() === 'inner' && innerWords.push(message.text())))
  const content = sources.map((source) => `\`\`\`html\n${source}\n\`\`\``).join('\n')
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '看' }, { content }] }])
  await openFromHome(page)
  const open = (at: number) => page.getByText('打开这个网页').nth(at).click()
  const close = () => page.getByRole('button', { name: '关闭' }).click()

  const offline = page.getByText('这里不联网')
  await open(0)
  await offline.waitFor()
  const frame = page.frameLocator('#html-preview iframe')
  await frame.getByText('出去').click()
  await frame.getByText('到最后,undefined,8').click()
  await expect.poll(() => frame.locator('#end').evaluate((end) => end.getBoundingClientRect().top)).toBeLessThan(900)
  await close()

  for (const at of leaving(address).keys()) {
    const refused = page.waitForEvent('console', (message) => /violates the following Content/.test(message.text()))
    await open(at + 1)
    if (at === 2) await frame.getByText('出门').click()
    await refused
    await close()
  }

  await open(sources.length - 2)
  await frame.getByText('试过了').waitFor()
  expect(await frame.locator('h1, td').allInnerTexts()).toEqual(['九九', '一', '二'])
  expect(await frame.locator('xpath=//*[contains(name(), "link") or contains(name(), "LINK")]').count()).toBe(0)
  await close()

  await open(sources.length - 1)
  expect(await offline.isVisible()).toBe(false)
  await frame.getByText('都在').waitFor()
  await frame.getByText('点我').click()
  await frame.getByText('好了').waitFor()
  expect(innerWords).toEqual([])
  expect(reached).toEqual([])
  expect(context.pages()).toHaveLength(1)
})
