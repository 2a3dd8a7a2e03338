import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { reachSpeechService } from '#dev/phone/apps/test-speech'
import { eventually } from '#dev/phone/eventually'
import { simulatePhone } from '#dev/phone/simulate-phone'
import type { PlatformName } from '#src/platform/phone'
import type { SpeechQueueOptions, SpeechSource } from '../../types'
import { createSpeechOutput } from './speech-output'

beforeEach(() => void vi.spyOn(console, 'info').mockImplementation(() => {}))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Starts speech output with reading aloud switched off, so single texts need `force`. Where the
 * plugin exists, both services get a key and a voice first. `told` gathers idle and error messages
 * in one list, which lets a test check their order too.
 */
const startVoice = async (ttsSource: SpeechSource = 'system', platform: PlatformName = 'ios') => {
  const phone = simulatePhone({ platform })
  if (platform !== 'web') {
    const config = { apiKey: 'key', voiceId: 'a voice', modelId: '', region: 'cn' as const }
    await phone.finish(phone.plugins.VemoVoice.saveElevenLabsConfig(config))
    await phone.finish(phone.plugins.VemoVoice.saveMinimaxConfig(config))
  }
  const output = createSpeechOutput(phone, {
    settings: { ttsEnabled: false, ttsSource, ttsRate: 1, ttsVoiceName: '' },
    dialogueLanguage: () => 'auto',
    roleVoice: () => ({ source: '', elevenVoiceId: '', minimaxVoiceId: '' }),
    pushVoiceIds: async () => {},
  })
  const told: string[] = []
  const open = (options?: SpeechQueueOptions) =>
    output.createSpeechQueue(
      true,
      () => told.push('idle'),
      ({ message }) => told.push(message),
      options,
    )
  // Counts the plugin's speak calls, so a sentence that failed or hung is in the list as well.
  const spoken = () =>
    phone.native.calls.filter(({ method }) => /^speak/.test(method)).map(({ options }) => options.text)
  return { phone, output, told, open, spoken }
}

describe('the queue of sentences', () => {
  // The rows cover decimals and list numbers that must not end a sentence, links and code,
  // translations, and brackets that are nested, mixed or never closed. Without a language the talk
  // is 'auto' and what follows 中文： stays silent; with 'zh' it is read.
  it.each<[string, SpeechQueueOptions, string[]]>([
    ['你好。在吗？还在写', {}, ['你好。', '在吗？', '还在写']],
    ['跑了3.5公里，花了28.90。排第3.好累', {}, ['跑了3.5公里，花了28.90。', '排第3.', '好累']],
    ['看 https://a.b/c.html 吧。```\nx.y()\n```\n好。', {}, ['看 一个链接 吧。', '，代码部分略过，', '好。']],
    ['Hi. Sleep well.\n中文：你好。晚安。', {}, ['Hi.', 'Sleep well.']],
    ['Hi 中文：你好。晚安。', {}, ['Hi']],
    ['Hi.\n中文：你好。晚安。', { language: 'zh' }, ['Hi.', '你好。', '晚安。']],
    ['Sleep well\nChinese translation: 晚安。', { language: 'en', englishOnly: true }, ['Sleep well']],
    ['Sleep well 晚安 OK', { language: 'en', englishOnly: true }, ['Sleep well']],
    ['Good night.\n中文：晚安。Victoria，早点睡。', { language: 'en', englishOnly: true }, ['Good night.']],
    [
      "I'll save it.\n中文：我会“记住”的。I've saved it.\n中文：记住了。",
      { language: 'en', englishOnly: true },
      ["I'll save it.", "I've saved it."],
    ],
    ['（笑(轻。)）来了。(嗯）还在)好', { dialogueOnly: true }, ['来了。', '好']],
    ['（叹气）好难过:( 你别走', { dialogueOnly: true }, ['好难过:( 你别走']],
  ])('speaks %j, which comes sign by sign, with %j', async (reply, options, sentences) => {
    const { phone, open, spoken, told } = await startVoice()
    const queue = open(options)
    // Sign by sign is the hardest way to cut: no marker, bracket or number ever arrives whole.
    for (const sign of reply) queue.push(sign)
    queue.finish()
    await phone.advance(60_000)
    expect([spoken(), told]).toEqual([sentences, ['idle']])
    // The log may tell lengths and counts, but not the words of the reply.
    expect(JSON.stringify(phone.native.calls.filter(({ method }) => method === 'debugLog'))).not.toContain(sentences[0])
  })

  it('speaks while the reply streams, gives way to a newer one, and never says the empty reply', async () => {
    const { phone, open, spoken, told } = await startVoice()
    const older = open()
    older.push('一。二。')
    // Lets the first sentence start, so that the newer queue has something to interrupt.
    await phone.settle()
    // Opening the newer queue cancels the older one, and that is where the single 'idle' comes
    // from.
    const newer = open()
    newer.push('(空回复)')
    newer.push('三。')
    // The older queue is idle by now, so these three calls do nothing; above all, its cancel must
    // not silence the newer queue.
    older.push('四。')
    older.finish()
    older.cancel()
    await phone.settle()
    expect([phone.native.surroundings.voice.speaking()?.text, told]).toEqual(['三。', ['idle']])
    await phone.advance(60_000)
    // The newer queue was never finished, so it has not told that it is idle, even after a minute.
    expect([spoken(), told]).toEqual([['一。', '三。'], ['idle']])
  })

  it('goes on after a sentence that fails, and on the iPhone after one whose end is never told', async () => {
    const { phone, open, spoken, told } = await startVoice('minimax')
    let speaking = true
    phone.native.answer('VemoVoice', 'isVoiceSpeaking', () => ({ speaking, synthesizing: false }))
    // The first sentence is rejected and the second never settles, so only the watchdog can bring
    // the third.
    phone.native.fail({ method: 'speakMinimax', how: 'reject', error: { message: '余额不足' } })
    phone.native.fail({ method: 'speakMinimax', how: 'hang', nth: 2 })
    const queue = open()
    queue.push('一。二。三。')
    queue.finish()
    // The watchdog of a sentence of 2 characters first asks after 16 s, hears that the plugin is
    // still speaking and asks again 5 s later. At 20 s the third sentence is therefore still
    // waiting.
    await phone.advance(20_000)
    expect(spoken()).toEqual(['一。', '二。'])
    // The question at 21 s now finds silence and lets the queue go on.
    speaking = false
    await phone.advance(2000)
    expect([spoken(), told]).toEqual([
      ['一。', '二。', '三。'],
      ['余额不足', 'idle'],
    ])
  })

  it('does not wait for ever for a web view that loses the end, or never starts', async () => {
    // `speaking` is switched by hand and no events are sent, which leaves the queue with polling
    // and the time limit.
    const engine = { speaking: false, getVoices: () => [], cancel() {}, speak: vi.fn() }
    vi.stubGlobal('speechSynthesis', engine)
    vi.stubGlobal('SpeechSynthesisUtterance', class {})
    const { phone, open, told } = await startVoice('system', 'web')
    const queue = open()
    queue.push('一。二。')
    queue.finish()
    // Busy at 250 ms and quiet at 500 ms ends the first sentence, and the second is handed to the
    // engine.
    for (const speaking of [true, false]) {
      engine.speaking = speaking
      await phone.advance(250)
    }
    expect([engine.speak.mock.calls.length, told]).toEqual([2, []])
    // The second sentence never gets busy, so polling cannot end it. Its 2 characters give 4.6 s,
    // and the least limit of 8 s applies.
    await phone.advance(8000)
    expect(told).toEqual(['idle'])
  })

  it('leaves a single text unspoken when speech is stopped before it began', async () => {
    const { phone, output, spoken } = await startVoice('minimax')
    const speaking = output.speakText('晚安', true)
    // Comes while `speakText` still waits for the engine to stop. It raises the turn, so the text
    // finds that the voice is no longer its own.
    output.stopSpeaking()
    await phone.finish(speaking)
    expect(spoken()).toEqual([])
  })
})

describe('streamed speech', () => {
  const startStreaming = async () => {
    const service = await reachSpeechService()
    const chunks: { at: number; duration: number }[] = []
    vi.stubGlobal(
      'AudioContext',
      class {
        // So that no other test finds it.
        state = 'closed'
        /**
         * Stands still, so the start times of the chunks follow from their durations alone.
         */
        currentTime = 0
        resume = async () => {}
        createBuffer = (_: number, length: number, rate: number) => ({
          duration: length / rate,
          getChannelData: () => new Float32Array(length),
        })
        createBufferSource = () => ({
          connect() {},
          stop() {},
          start(this: { buffer: { duration: number }; onended(): void }, at: number) {
            chunks.push({ at, duration: this.buffer.duration })
            // Reports the end at once but not inside `start`, so the caller can finish its own
            // step first.
            setImmediate(this.onended)
          },
        })
      },
    )
    const voice = await startVoice('elevenlabs')
    // Each try moves the phone's clock by a second before it checks.
    const until = (check: () => void) =>
      eventually(async () => {
        await voice.phone.advance(1000)
        check()
      })
    return { ...voice, service, chunks, until }
  }

  it('sends whole words as they come and plays the answers without a gap', async () => {
    const { open, service, chunks, told, spoken, until } = await startStreaming()
    const queue = open({ realtime: true, language: 'en' })
    // Ends in the middle of a word: 'Good ' can be sent, while 'ni' has to wait for the rest of
    // 'night, '.
    queue.push('Good ni')
    // Sound is already there before the reply is finished.
    await until(() => expect(chunks).toHaveLength(1))
    for (const sign of 'ght, 3.5 km[[set_bg: G1]]') queue.push(sign)
    queue.finish()
    await until(() => expect(told).toEqual(['idle']))
    const { url, received } = service.connections[0]!
    expect([url.pathname, url.searchParams.get('language_code')]).toEqual([
      '/v1/text-to-speech/a%20voice/stream-input',
      'en',
    ])
    // No word arrives in pieces, '3.5' stays whole, and the tag in double square brackets is not
    // sent.
    expect(received.map(({ text }) => text)).toEqual([' ', 'Good ', 'night, ', ' ', '3.5 ', 'km ', ''])
    // The second chunk starts exactly where the first one ends, and the plugin has spoken nothing.
    expect([chunks[1]!.at, spoken()]).toEqual([chunks[0]!.at + chunks[0]!.duration, []])
  })

  it.each([
    ['before any sound', 'Hello', ['idle'], ['Hello again']],
    ['after some', 'Hello ', ['ElevenLabs 流式语音失败', 'idle'], []],
  ])('comes to its end when the service hangs up %s', async (_, first, expected, byPlugin) => {
    const { open, service, told, spoken, until } = await startStreaming()
    const queue = open({ realtime: true })
    queue.push(first)
    // 'Hello' has no space after it and is held back, so the service has got only the opening
    // message; 'Hello ' makes a second one. The first case can still be spoken whole by the
    // plugin, the other ends with an error.
    await until(() => expect(service.connections[0]?.received).toHaveLength(byPlugin.length ? 1 : 2))
    const { socket } = service.connections[0]!
    socket.close()
    await until(() => expect(socket.readyState).toBe(WebSocket.CLOSED))
    // Everything but the last entry, 'idle', is told before the queue is finished.
    await until(() => expect(told).toEqual(expected.slice(0, -1)))
    queue.push(' again')
    queue.finish()
    await until(() => expect([told, spoken()]).toEqual([expected, byPlugin]))
  })

  it('is spoken by the plugin when the socket is refused', async () => {
    const { phone, open, told, spoken, until } = await startStreaming()
    phone.native.answer('VemoVoice', 'createElevenLabsTtsToken', () => ({ token: 'stale', voiceId: 'v' }))
    const queue = open({ realtime: true, language: 'en', englishOnly: true })
    queue.push('Good night.\n中文：晚安。')
    // Idle is expected although `finish` is never called, and the Chinese part stays unspoken.
    await until(() => expect([told, spoken()]).toEqual([['idle'], ['Good night.']]))
  })
})
