import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import type { RecordedClip } from '#src/platform/plugins/voice/vemo-voice'
import type { Settings } from '#src/runtime/types'
import type { HeardVoice } from '../../notes/listen-rules'
import type { RecordedVoiceNote, VoiceNoteChat } from '../../types'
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
    /** Recordings that would come back if the app ended now. */
    kept: new Set<RecordedClip>(),
    isQuiet: false,
    listen: async (): Promise<HeardVoice> => ({ transcript: '想你', tone: '轻' }),
  }
  const chatNamed = (chat: string): VoiceNoteChat => ({
    conversationId: chat,
    isOpen: () => page.chat === chat,
    isGone: () => page.gone === chat,
    async send(note, stored) {
      page.sent.push(note)
      stored()
    },
  })
  const recorder = createVoiceNoteRecorder(phone, {
    openChat: () => chatNamed(page.chat),
    keep(_, clip) {
      page.kept.add(clip)
      return () => void page.kept.delete(clip)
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
  return { phone, page, recorder, hold, release, listenSlowly, microphone, chatNamed }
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

test('whoever comes back from a phone call reads that the recording is lost', async () => {
  const { phone, page, recorder, hold } = await start()
  await hold(2000)
  recorder.discard()
  phone.hide()
  await phone.advance(5000)
  expect(page.toasts).toEqual([])
  phone.show()
  await phone.advance(5000)
  expect(page.toasts).toEqual(['录音被打断了，刚才那条没有发出'])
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

test('whoever speaks while the last note is listened to reads that it records nothing', async () => {
  const { page, recorder, hold, release, listenSlowly } = await start()
  const hear = listenSlowly()
  await hold(2000).then(release)
  recorder.takesClick()
  await hold(2000).then(release)
  expect([page.toasts, recorder.takesClick()]).toEqual([['上一条还没听完，等一下再说'], true])
  await hear('先说的')
  await hold(2000).then(release)
  expect(page.sent.map(({ transcript }) => transcript)).toEqual(['先说的', '想你'])
})

test.each(['android', 'ios'] as const)(
  'on %s, whoever speaks while the last recording is being closed does not begin to dictate',
  async (platform) => {
    const { phone, page, recorder, hold, release } = await start(platform)
    const clip = { base64: 'AAAA', duration: 2 }
    const closeSlowly = () => new Promise((resolve) => phone.clock.after(2000, () => resolve(clip)))
    phone.native.answer('VemoVoice', 'stopVoiceNote', closeSlowly)
    await hold(2000).then(release)
    recorder.takesClick()
    await hold(500).then(release)
    expect([page.toasts, recorder.takesClick()]).toEqual([['上一条还没听完，等一下再说'], true])
    await phone.advance(2000)
    expect(page.sent).toHaveLength(1)
  },
)

test('a microphone that could not be opened does not end the next press, which would dictate', async () => {
  const { phone, page, recorder, hold, release } = await start()
  const refuseSlowly = () =>
    new Promise((_, reject) => phone.clock.after(700, () => reject(new Error('没有麦克风权限'))))
  phone.native.answer('VemoVoice', 'startVoiceNote', refuseSlowly)
  await hold(400).then(release)
  recorder.takesClick()
  await hold(600).then(release)
  expect(recorder.takesClick()).toBe(true)
  await phone.advance(1000)
  expect(page.toasts).toEqual(['没有麦克风权限', '没有麦克风权限'])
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
  expect(page.kept.size).toBe(1)
  await hold(2000).then(release)
  page.chat = 'first'
  await phone.advance(1000)
  expect(page.sent.map(({ transcript }) => transcript)).toEqual(['想你', '只对你说'])

  const hearLast = listenSlowly()
  await hold(2000).then(release)
  Object.assign(page, { chat: 'second', gone: 'first' })
  await hearLast('太晚了')
  expect([page.sent.length, page.toasts.at(-1)]).toEqual([2, '已经换了聊天，刚才那条语音没有发出'])
  expect(page.kept.size).toBe(0)
})

test('notes that an earlier page kept are listened to in their turn, once their chat is open', async () => {
  const { phone, page, recorder, listenSlowly, chatNamed } = await start()
  const forgotten: string[] = []
  const keptIn = (chat: string, base64: string) =>
    recorder.sendKept({ base64, duration: 3 }, chatNamed(chat), () => void forgotten.push(base64))
  keptIn('second', 'AAAA')
  keptIn('second', 'BBBB')
  keptIn('third', 'CCCC')
  const hear = listenSlowly()
  page.gone = 'third'
  await phone.advance(1000)
  expect([page.view, forgotten]).toEqual([null, ['CCCC']])
  page.chat = 'second'
  await phone.advance(1000)
  expect([page.view?.state, page.sent]).toEqual(['listening', []])
  await hear('到家了')
  expect(page.sent.map(({ audio, transcript }) => audio.slice(-4) + transcript)).toEqual(['AAAA到家了', 'BBBB想你'])
  expect([forgotten, page.toasts]).toEqual([['CCCC', 'AAAA', 'BBBB'], []])
})
