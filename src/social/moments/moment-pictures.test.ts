import { expect, test, vi } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { createRuntime } from '#src/app/create-runtime'
import type { PlatformName } from '#src/platform/phone'

const [CAT, DOG] = ['a', 'b'].map((fill) => `data:image/png;base64,${Buffer.alloc(90_000, fill).toString('base64')}`)
const MOMENT_FILE = expect.stringMatching(/^vemo-chat-images\/media_.*png$/)

/** A phone of that kind with this backup in it. */
const movedTo = async (platform: PlatformName, backup: string) => {
  const { rt, phone } = createTestRuntime({ platform })
  await phone.finish(rt.startUp.ready())
  await phone.finish(rt.backup.importSnapshot(backup))
  const next = createRuntime(phone.restart())
  await next.records.load()
  return next
}

test.each<PlatformName>(['android', 'ios'])(
  'on %s a post keeps its pictures in files, which models see and a backup carries',
  async (platform) => {
    vi.spyOn(console, 'info').mockImplementation(() => {})
    const { rt, phone, agent, model, settled } = await startWithMoments({ platform })
    const requests = vi.spyOn(phone.answers, 'http')
    const moment = await agent.postUserMoment('', [CAT!, DOG!])
    expect(moment).toMatchObject({ image: moment.images[0], images: [MOMENT_FILE, MOMENT_FILE] })
    await settled(moment)
    expect(model.asked.length).toBeGreaterThan(0)
    expect(String(requests.mock.calls[0]![1]!.body)).toContain(CAT)

    await phone.finish(rt.records.persistDb())
    expect((await rt.largeStore.getData()).text!.length).toBeLessThan(CAT!.length)

    const { path } = await phone.finish(rt.backup.exportSnapshot())
    const backup = await (await phone.pageFetch(phone.fileUrl(path))).text()
    const web = await movedTo('web', backup)
    expect(web.records.db().moments).toMatchObject([{ image: CAT, images: [CAT, DOG] }])
    const ios = await movedTo('ios', backup)
    const [{ image, images }] = ios.records.db().moments as [typeof moment]
    expect([image, ...images]).toEqual([MOMENT_FILE, image, MOMENT_FILE])
    expect(await Promise.all(images.map(ios.chatMedia.loadChatMedia))).toEqual([CAT, DOG])
  },
)
