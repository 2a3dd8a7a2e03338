import type { FileChooser, Locator, Page } from 'playwright-core'

export const PICTURES = ['white', 'black', 'half', 'busy'] as const

export type PictureName = (typeof PICTURES)[number] | 'red'

/** Runs in the page. */
const paint = async ([name, width, height]: [PictureName, number, number]) => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')!
  const fill = (color: string, x: number, y: number, across: number, down: number) => {
    pen.fillStyle = color
    pen.fillRect(x, y, across, down)
  }
  fill(name === 'black' ? '#000' : name === 'red' ? '#d04030' : '#fff', 0, 0, width, height)
  // The edge runs through the beginning of every line.
  if (name === 'half') {
    pen.fillStyle = '#000'
    pen.fill(new Path2D(`M0 0H${width * 0.12}L${width * 0.88} ${height}H0z`))
  }
  if (name === 'busy') {
    pen.drawImage(await createImageBitmap(await (await fetch('pictures/harbour.jpg')).blob()), 0, 0, width, height)
    const colors = ['#000', '#fff', '#f00', '#ff0', '#00f', '#000', '#fff']
    for (let at = 0; at < 3000; at++)
      fill(colors[at % 7]!, (at * 137) % width, (at * at * 31) % height, 3 + (at % 19), 3 + (at % 11))
  }
  return canvas.toDataURL('image/png').split(',')[1]!
}

export const pictureFile = async (page: Page, name: PictureName, width = 585, height = 1266) => ({
  name: `${name}.png`,
  mimeType: 'image/png',
  buffer: Buffer.from(await page.evaluate(paint, [name, width, height] as [PictureName, number, number]), 'base64'),
})

export const chooseFile = async (row: Locator, file: Parameters<FileChooser['setFiles']>[0]): Promise<void> => {
  const [chooser] = await Promise.all([row.page().waitForEvent('filechooser'), row.getByText('选图片').click()])
  await chooser.setFiles(file)
}

export const openLookSettings = async (page: Page): Promise<void> => {
  await page.locator('[data-home-page=home-settings]').click()
  await page.locator('#home-settings-gear').click()
  if (!(await page.locator('#home-appearance[open]').count())) await page.getByText('外观', { exact: true }).click()
}

/** Runs in the page: every text in sight whose colour has too little contrast with some pixel of the picture behind it. */
export const faintTexts = async (screenshot: string) => {
  const image = new Image()
  image.src = `data:image/png;base64,${screenshot}`
  await image.decode()
  const pen = new OffscreenCanvas(image.width, image.height).getContext('2d', { willReadFrequently: true })!
  pen.drawImage(image, 0, 0)
  const linear = (part: number) => (part / 255 <= 0.04045 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4)
  const luminance = (rgb: ArrayLike<number>, at = 0) =>
    0.2126 * linear(rgb[at]!) + 0.7152 * linear(rgb[at + 1]!) + 0.0722 * linear(rgb[at + 2]!)

  const faint: string[] = []
  let measured = 0
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const holder = texts.currentNode.parentElement!
    const words = texts.currentNode.nodeValue!.trim()
    if (!/[\p{L}\d]/u.test(words) || holder.closest(':disabled, .avatar, .toast')) continue
    const { color, fontSize } = getComputedStyle(holder)
    const ink = luminance(color.match(/[\d.]+/g)!.map(Number))
    const range = document.createRange()
    range.selectNode(texts.currentNode)
    for (const line of range.getClientRects()) {
      const size = Number.parseFloat(fontSize)
      const left = Math.ceil(line.left)
      const right = Math.floor(Math.min(line.right, holder.getBoundingClientRect().right))
      const top = Math.round((line.top + line.bottom - size) / 2)
      // The pages of the home fade out where the tab bar floats.
      const fades = holder.closest('.home-page') && line.bottom > innerHeight - 116
      const isOnTop = (y: number) => holder.contains(document.elementFromPoint(left + 1, y))
      if (right <= left || fades || !isOnTop(top) || !isOnTop(top + size)) continue
      const { data } = pen.getImageData(left, top, right - left, size)
      let least = 21
      for (let at = 0; at < data.length; at += 4) {
        const ground = luminance(data, at)
        least = Math.min(least, (Math.max(ink, ground) + 0.05) / (Math.min(ink, ground) + 0.05))
      }
      measured++
      if (least < 4.5) faint.push(`${words}: ${least.toFixed(2)}`)
    }
  }
  return measured < 4 ? ['hardly a text is in sight'] : faint
}

export const WITHOUT_LETTERS = '* { -webkit-text-fill-color: transparent !important } .toast { display: none }'

/** Measures on the screen's pixels, with the letters themselves taken out. */
export const unreadableTexts = async (page: Page): Promise<string[]> => {
  const screenshot = await page.screenshot({ style: WITHOUT_LETTERS })
  return page.evaluate(faintTexts, screenshot.toString('base64'))
}
