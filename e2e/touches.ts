import type { Page } from 'playwright-core'

type Point = [x: number, y: number]

/** Fingers on the screen: Playwright itself only taps. */
export const touches = async (page: Page) => {
  const session = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: Point[] = []) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y], id) => ({ x, y, id })) })
  /** `fingersAt` tells where they are after so much of the way. */
  const move = async (fingersAt: (way: number) => Point[]) => {
    await send('touchStart', fingersAt(0))
    for (let step = 1; step <= 12; step++) await send('touchMove', fingersAt(step / 12))
    // Held still at the end, or the map would go on by itself.
    await page.waitForTimeout(150)
    await send('touchEnd')
  }
  return {
    drag: ([x, y]: Point, [right, down]: Point) => move((way) => [[x + right * way, y + down * way]]),
    /** Two fingers, each that far from the middle before and after. */
    pinch: ([x, y]: Point, from: number, to: number) =>
      move((way) => {
        const far = from + (to - from) * way
        return [
          [x - far, y],
          [x + far, y],
        ]
      }),
    async press([x, y]: Point, ms = 0) {
      await send('touchStart', [[x, y]])
      if (ms) await page.waitForTimeout(ms)
      await send('touchEnd')
    },
  }
}
