import { beforeEach, expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { DB_STORE_KEY } from '../../records/records'

const payload = Buffer.from('好看的照片'.repeat(20_000)).toString('base64')
const ofLength = (type: string, length: number) => `data:${type};base64,`.padEnd(length, 'AAAA')

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

test.each([
  { type: 'image/png', extension: 'png', comesBackAs: 'image/png' },
  { type: 'image/webp', extension: 'webp', comesBackAs: 'image/webp' },
  { type: 'image/gif', extension: 'jpg', comesBackAs: 'image/jpeg' },
  { type: 'audio/mpeg', extension: 'mp3' },
  { type: 'audio/mp4', extension: 'mp3' },
])('in the phone apps a message keeps $type in a file', async ({ type, extension, comesBackAs }) => {
  const { rt, phone } = createTestRuntime({ platform: 'ios' })
  const path = await rt.chatMedia.storeChatMedia(`data:${type};base64,${payload}`)
  expect(path).toMatch(new RegExp(`^vemo-chat-images/media_\\d+_[0-9a-z]{6}\\.${extension}$`))
  const shown = await phone.pageFetch(await rt.chatMedia.resolveChatImageUrl(path))
  expect(Buffer.from(await shown.arrayBuffer()).toString('base64')).toBe(payload)
  if (comesBackAs) expect(await rt.chatMedia.loadChatMedia(path)).toBe(`data:${comesBackAs};base64,${payload}`)
})

test('what cannot become a file stays inside the message', async () => {
  const picture = `data:image/png;base64,${payload}`
  const web = createTestRuntime({ platform: 'web' }).rt
  expect(await web.chatMedia.storeChatMedia(picture)).toBe(picture)

  const { rt, phone } = createTestRuntime({ platform: 'android' })
  const drawing = 'data:image/svg+xml,%3Csvg/%3E'
  expect(await rt.chatMedia.storeChatMedia(drawing)).toBe(drawing)
  phone.native.fail({ method: 'appendFile', how: 'reject' })
  expect(await rt.chatMedia.storeChatMedia(picture)).toBe(picture)
  expect(await rt.chatMedia.loadChatMedia('vemo-chat-images/gone.jpg')).toBe('')
})

test('what old versions left in the records moves out after the start', async () => {
  const messages = [
    { id: '1', image: ofLength('image/png', 10_240) },
    { id: '2', image: ofLength('image/png', 10_244) },
    { id: '3', voiceMessages: [{ audioDataUrl: ofLength('audio/wav', 400), duration: 2 }] },
  ]
  const picture = ofLength('image/webp', 20_000)
  const moments = [
    { id: 'm', image: picture, images: [picture, messages[0]!.image, picture] },
    { id: 'old', image: picture },
  ]
  const mapPlaces = [{ id: 'p', images: [picture] }]
  const records = { messages, moments, mapPlaces }
  const { rt, phone } = createTestRuntime({ platform: 'ios', stored: { [DB_STORE_KEY]: records } })
  await rt.startUp.ready()
  await phone.advance(200)
  const { messages: stored, ...posts } = JSON.parse((await phone.preferences.get(DB_STORE_KEY)) ?? '')
  const file = expect.stringMatching(/^vemo-chat-images\/.*webp$/)
  expect(posts.moments).toMatchObject([
    { image: file, images: [file, messages[0]!.image, file] },
    { image: file, images: [] },
  ])
  expect(posts.moments[0].images[0]).toBe(posts.moments[0].image)
  expect(posts.mapPlaces).toMatchObject([{ images: [file] }])
  expect(stored).toEqual([
    expect.objectContaining({ image: messages[0]?.image }),
    expect.objectContaining({ image: expect.stringMatching(/^vemo-chat-images\/.*png$/) }),
    expect.objectContaining({
      voiceMessages: [
        expect.objectContaining({ audioDataUrl: expect.stringMatching(/^vemo-chat-images\/.*wav$/), duration: 2 }),
      ],
    }),
  ])
})

test('on Android the snapshot of an import moves into a file some time after the start', async () => {
  const { rt, phone } = createTestRuntime({ platform: 'android', stored: { 'vemo-backup-rollback-1': '{"db":{}}' } })
  await rt.startUp.ready()
  await phone.advance(20_000)
  expect(await phone.preferences.get('vemo-backup-rollback-1')).toBeNull()
  expect((await rt.largeStore.getText('vemo-backup-rollback-1')).text).toBe('{"db":{}}')
})
