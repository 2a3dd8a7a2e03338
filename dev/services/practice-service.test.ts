import { expect, onTestFinished, test, vi } from 'vitest'
import { LISTENING_KEY, startListeningService } from './listening'

test('a real key is passed on to the real service, whose answer streams; the practice key stays here', async () => {
  const service = await startListeningService()
  onTestFinished(service.close)
  const start = (body: ReadableStreamDefaultController) => body.enqueue(new TextEncoder().encode('data: 1'))
  const real = vi.fn<typeof fetch>(async () => new Response(new ReadableStream({ start }), { status: 202 }))
  service.passStrangersOn(real)
  const url = `${service.address}/v1beta/models/any:generateContent?alt=sse`
  const post = (key: string) =>
    service.http(url, { method: 'POST', headers: { 'x-goog-api-key': key, cookie: 'phone=1' }, body: '{}' })

  expect((await post(LISTENING_KEY)).status).toBe(422)
  const answer = await post('real')
  const first = await answer.body!.getReader().read()
  expect([answer.status, new TextDecoder().decode(first.value), real.mock.calls.length]).toEqual([202, 'data: 1', 1])
  const [asked, init] = real.mock.calls[0]!
  const headers = new Headers(init?.headers)
  expect([asked, `${init?.body}`, headers.get('x-goog-api-key'), headers.has('cookie')]).toEqual([
    url,
    '{}',
    'real',
    false,
  ])
})
