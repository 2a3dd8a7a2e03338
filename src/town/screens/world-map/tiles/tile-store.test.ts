/*
 * Checks the tile store against a simulated phone, across a restart without a network, and against
 * a hand-made file system whose writes end when the test says so.
 */
import { expect, test } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import { createTileStore } from './tile-store'

const fileOf = (tile: string) => `data:image/png;base64,${btoa(tile)}`

test('a tile seen once shows without a network after a restart, unless it could not be shown', async () => {
  // The reply's body is the requested address itself, so asking for 'tile' stores the bytes of
  // that word, which `fileOf` can predict.
  const phone = simulatePhone({ platform: 'android', answers: { http: async (url) => new Response(url) } })
  const store = createTileStore(phone)
  expect(await store.find('4/1/2.png', 'tile')).toMatch(/^blob:/)
  await store.find('4/1/3.png', 'broken')
  store.forget('4/1/3.png')
  // `find` does not wait for its file to be written, so the background work must end before the
  // restart.
  await phone.settle()

  const later = phone.restart()
  later.answers.http = async () => {
    throw new TypeError('Failed to fetch')
  }
  const offline = createTileStore(later)
  expect(await offline.find('4/1/2.png', 'tile')).toBe(fileOf('tile'))
  await expect(offline.find('4/1/3.png', 'broken')).rejects.toThrow('Failed to fetch')
})

test('four tiles are written at a time, and of a long pan no more than the next 48', async () => {
  const letGo: (() => void)[] = []
  let written = 0
  const Filesystem = {
    readFile: async () => {
      throw new Error('File does not exist')
    },
    writeFile: () => {
      written += 1
      return new Promise<void>((resolve) => letGo.push(resolve))
    },
  }
  const store = createTileStore({ fetch: async () => new Response('tile'), plugins: { Filesystem } } as never)
  // Of 60 tiles, 4 are being written, 48 wait and the last 8 are shown but not kept.
  for (let at = 0; at < 60; at++) await store.find(`9/1/${at}.png`, 'tile')
  expect(written).toBe(4)
  // Each finished write starts a waiting one, which adds its own resolver, so the loop runs until
  // the queue is empty.
  while (letGo.length) {
    letGo.pop()!()
    await new Promise((resolve) => setImmediate(resolve))
  }
  expect(written).toBe(4 + 48)
})
