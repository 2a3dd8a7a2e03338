import { afterEach, expect, test, vi } from 'vitest'
import { talkChanged } from '#src/ui/talk-state'
import { createScreenLight } from './screen-light'

afterEach(() => vi.unstubAllGlobals())

const settled = () => new Promise((resolve) => setTimeout(resolve))

/** Talks hands-free, or no longer. */
const startLight = (wakeLock?: { request(): Promise<unknown> }) => {
  vi.stubGlobal('document', { hidden: false, addEventListener() {} })
  vi.stubGlobal('navigator', { wakeLock })
  const { draw } = createScreenLight()
  return (liveMode: boolean) => {
    talkChanged({ state: { liveMode } } as Parameters<typeof talkChanged>[0])
    draw()
    return settled()
  }
}

test('an old web view has no lock to give; one that is refused is asked for again', async () => {
  const talk = startLight()
  await talk(true)
  await talk(false)

  const request = vi.fn(() => Promise.reject(new Error('not after a touch')))
  const talkAgain = startLight({ request })
  await talkAgain(true)
  await talkAgain(true)
  expect(request).toHaveBeenCalledTimes(2)
})

test('a lock that is given only after the talk is let go at once', async () => {
  const release = vi.fn()
  let give = (_lock: object) => {}
  const talk = startLight({ request: () => new Promise((resolve) => (give = resolve)) })
  await talk(true)
  await talk(false)
  give({ release })
  await settled()
  expect(release).toHaveBeenCalledOnce()
})
