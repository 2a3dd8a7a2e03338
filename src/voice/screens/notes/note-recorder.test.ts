import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import type { Settings } from '#src/runtime/types'
import type { HeardVoice } from '../../notes/listen-rules'
import type { RecordedVoiceNote } from '../../types'
import { createVoiceNoteRecorder, type NoteView } from './note-recorder'

const start = async (platform: 'android' | 'ios' = 'android') => {
  const { phone } = await startWithRoles({ platform })
  const page = {
    chat: 'first',
    gone: '',
    isReplying: false,
    view: null as NoteView | null,
    toasts: [] as string[],
    sent: [] as RecordedVoiceNote[],
    isQuiet: false,
    listen: async (): Promise<HeardVoice> => ({ transcript: '想你', tone: '轻' }),
  }
  const recorder = createVoiceNoteRecorder(phone, {
    openChat() {
      const { chat } = page
      return {
        isOpen: () => page.chat === chat,
        isGone: () => page.gone === chat,
        send: async (note) => void page.sent.push(note),
      }
    },
    replyInFlight: () => page.isReplying,
    isOnThePhone: () => false,
    isDictating: () => false,
    beQuiet() {
      page.isQuiet = true
      return () => Object.assign(page, { isQuiet: false })
    },
    listenVoice: () => page.listen(),
    toast: (text) => page.toasts.push(text),
    draw: (view) => Object.assign(page, { view }),
  })
  const hold = (ms: number) => {
    recorder.press(500)
    return phone.advance(ms)
  }
  const release = () => {
    recorder.release()
    return phone.advance(500)
  }
  /** The next listening lasts until the answer is called. */
  const listenSlowly = () => {
    const { listen } = page
    let answer = (_heard: HeardVoice) => {}
    page.listen = () => {
      page.listen = listen
      return new Promise((resolve) => (answer = resolve))
    }
    return (transcript: string) => {
      answer({ transcript, tone: '' })
      return phone.advance(1000)
    }
  }
  const { microphone } = phone.native.surroundings.voice
  return { phone, page, recorder, hold, release, listenSlowly, microphone }
}

test.each([
  { held: 340, rises: [], notes: 0, toasts: [], isTap: true },
  { held: 850, rises: [], notes: 0, toasts: ['太短了，按住说点什么再松手'], isTap: false },
  { held: 2000, rises: [71], notes: 0, toasts: [], isTap: false },
  { held: 2000, rises: [71, 70], notes: 1, toasts: [], isTap: false },
  { held: 70_000, rises: [], notes: 1, toasts: [], isTap: false },
])('held for $held ms and moved by $rises, it sends $notes', async ({ held, rises, notes, toasts, isTap }) => {
  const { page, recorder, hold, release, microphone } = await start()
  await hold(held)
  expect(page.isQuiet).toBe(microphone() !== 'off')
  for (const rise of rises) recorder.move(500 - rise)
  await release()
  expect([page.sent.length, page.toasts, !recorder.takesClick()]).toEqual([notes, toasts, isTap])
  expect([microphone(), page.view, page.isQuiet]).toEqual(['off', null, false])
  for (const { duration } of page.sent) expect(duration).toBeCloseTo(Math.min(60, (held - 350) / 1000), 0)
})

test.each(['android', 'ios'] as const)('on %s nothing is recorded behind the user’s back', async (platform) => {
  const { phone, page, recorder, hold, release, microphone } = await start(platform)
  const interruptions = [
    recorder.discard,
    () => phone.events.emit('morvik-profile-changed', {} as Settings),
    phone.hide,
  ]
  for (const interrupt of interruptions) {
    for (const held of [100, 350, 2000]) {
      await hold(held)
      interrupt()
      await phone.advance(2000)
      expect([microphone(), page.view]).toEqual(['off', null])
      await release()
      phone.show()
    }
  }
  expect(page.sent).toEqual([])
})

test('what goes wrong is said, the microphone is off, and the next note works', async () => {
  const { phone, page, hold, release, microphone } = await start()
  const troubles = [
    () => phone.native.fail({ method: 'startVoiceNote', how: 'reject', error: { message: '没有麦克风权限' } }),
    () => phone.native.fail({ method: 'stopVoiceNote', how: 'reject', error: { message: '没存下来' } }),
    () => Object.assign(page, { isReplying: true }),
    () => Object.assign(page, { isReplying: false, listen: () => Promise.reject(new Error('太吵')) }),
  ]
  for (const trouble of troubles) {
    trouble()
    await hold(2000)
    await release()
    expect(microphone()).toBe('off')
  }
  expect(page.toasts).toEqual([
    '没有麦克风权限',
    '没存下来',
    'TA 还在回话，等这句说完再发语音',
    '语音已发出，但没听清：太吵',
  ])
  expect(page.sent).toMatchObject([{ transcript: '', failed: '太吵' }])
})

test('a note waits for a reply that began meanwhile, and for the note before it', async () => {
  const { phone, page, hold, release, listenSlowly } = await start('ios')
  const hear = listenSlowly()
  for (const held of [2000, 1500]) await hold(held).then(release)
  page.isReplying = true
  await hear('先说的')
  expect([page.sent, page.view?.state]).toEqual([[], 'listening'])
  page.isReplying = false
  await phone.advance(1000)
  expect(page.sent.map(({ transcript }) => transcript)).toEqual(['先说的', '想你'])
})

test('a note goes into no other chat than its own, and waits until that is open again', async () => {
  const { phone, page, hold, release, listenSlowly } = await start()
  const hear = listenSlowly()
  await hold(2000).then(release)
  page.chat = 'second'
  await hear('只对你说')
  expect([page.sent, page.toasts, page.view]).toEqual([[], ['刚才那条语音，等你回到那段聊天就发'], null])
  await hold(2000).then(release)
  page.chat = 'first'
  await phone.advance(1000)
  expect(page.sent.map(({ transcript }) => transcript)).toEqual(['想你', '只对你说'])

  const hearLast = listenSlowly()
  await hold(2000).then(release)
  Object.assign(page, { chat: 'second', gone: 'first' })
  await hearLast('太晚了')
  expect([page.sent.length, page.toasts.at(-1)]).toEqual([2, '已经换了聊天，刚才那条语音没有发出'])
})
