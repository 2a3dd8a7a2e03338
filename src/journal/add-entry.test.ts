import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { addLookGalleryImages } from './library/library-changes'

const NO_ROOM = '没能保存，可能是存储空间不足'
const evening = { title: '看海', startAt: '2026-03-05T19:00:00+08:00' }

test('what was told as not saved is there once when it is written again', async () => {
  const { rt, phone, use } = await startWithTools({ platform: 'ios' })
  const post = (path: string, body: object) => phone.finish(rt.request(path, { method: 'POST', body: { ...body } }))
  const ways = {
    anniversaries: () => post('/anniversaries', { title: '初遇', date: '2026-03-01' }),
    notes: () => use('notes_create', { content: '买牛奶' }),
    reminders: () => use('reminder_create', { title: '喝水', at: evening.startAt }),
  }
  for (const [list, write] of Object.entries(ways)) {
    phone.native.fail({ method: 'set', how: 'reject' })
    await expect(write()).rejects.toThrow(NO_ROOM)
    await write()
    expect(rt.records.db()[list as keyof typeof ways]).toHaveLength(1)
  }
  const upload = () => phone.finish(addLookGalleryImages(rt, undefined, ['data:image/png;base64,AAAA']))
  phone.native.fail({ method: 'set', how: 'reject' })
  await expect(upload()).rejects.toThrow(NO_ROOM)
  await upload()
  expect(rt.imageLibrary.getImageLibrary()).toHaveLength(1)
})

test('an appointment is written once into the phone’s calendar, also when the app has no room for its copy', async () => {
  const { phone, use } = await startWithTools({ platform: 'ios' })
  phone.native.fail({ method: 'set', how: 'reject' })
  expect(await use('calendar_event_create', evening)).toMatchObject({ ok: true })
  expect((await use('calendar_events_list')).events).toHaveLength(1)
})
