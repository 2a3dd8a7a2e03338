import { afterEach, expect, test, vi } from 'vitest'
import { reachSpeechService } from '#dev/phone/apps/test-speech'
import { eventually } from '#dev/phone/eventually'
import { simulatePhone } from '#dev/phone/simulate-phone'
import { HEARD_WORDS } from '#dev/services/speech'
import type { PlatformName } from '#src/platform/phone'
import { createSpeechInput } from './speech-input'

afterEach(() => vi.unstubAllGlobals())

const startEar = async (platform: PlatformName) => {
  const phone = simulatePhone({ platform })
  const input = createSpeechInput(phone, () => 'auto')
  await phone.settle()
  const told: string[] = []
  const open = async (name = '') => {
    const handle = input.openRecognition({
      autoStop: true,
      onText: (text, isFinal) => told.push(`${name}${text}${isFinal ? '。' : '…'}`),
      onEnd: () => told.push(`${name}end`),
      onError: ({ message }) => told.push(`${name}${message}`),
    })
    await phone.settle()
    return handle!
  }
  return { phone, input, told, open, user: phone.native.surroundings.voice }
}

test.each([
  ['android', ['晚安…', '晚安。', 'end']],
  ['ios', ['晚安…']],
] as const)('on %s a recognition ends by itself, or waits for its stop', async (platform, beforeStop) => {
  const { phone, told, open, user } = await startEar(platform)
  const handle = await open()
  user.say('晚安')
  await phone.settle()
  expect(told).toEqual(beforeStop)
  handle.stop()
  await phone.advance(60_000)
  expect([told, user.microphone()]).toEqual([['晚安…', '晚安。', 'end'], 'off'])
})

test.each([
  ['android', 45_000, ['语音转写超时，请检查网络后重试', 'end']],
  ['ios', 600, ['end']],
] as const)('on %s a final text is given up after %i ms', async (platform, ms, expected) => {
  const { phone, told, open } = await startEar(platform)
  phone.native.fail({ method: 'stopRecognition', how: 'hang' })
  ;(await open()).stop()
  await phone.advance(ms - 1)
  expect(told).toEqual([])
  await phone.advance(1)
  phone.native.emit('VemoVoice', 'recognitionFinal', { text: '太晚了' })
  await phone.settle()
  expect(told).toEqual(expected)
})

test('an older recognition ends with the next, and its handle no longer reaches the microphone', async () => {
  const { phone, told, open, user } = await startEar('android')
  const older = await open('older ')
  await open()
  older.stop()
  older.cancel()
  await phone.advance(60_000)
  expect([told, user.microphone()]).toEqual([['older end'], 'recognition'])
})

test('a refused microphone, and a device without a recogniser, get a sentence', async () => {
  const refused = await startEar('ios')
  refused.phone.native.setPermission('microphone', 'denied')
  await refused.open()
  expect(refused.told).toEqual([expect.stringContaining('麦克风权限'), 'end'])
  const web = await startEar('web')
  expect([await web.open(), web.told]).toEqual([null, ['当前设备不支持语音识别', 'end']])
})

test('of two streams that open at once only the second listens, utterance by utterance', async () => {
  const { phone, input, told, user } = await startEar('ios')
  await phone.finish(phone.plugins.VemoVoice.saveElevenLabsConfig({ apiKey: 'key', voiceId: '', modelId: '' }))
  const stream = (name: string) =>
    input.openWebStreamingAsr({
      onSpeechStart: () => told.push(`${name} hears`),
      onCommitted: (text) => told.push(text),
      onEnd: () => told.push(`${name} ends`),
    })
  const [first] = await phone.finish(Promise.all([stream('first'), stream('second')]))
  first.stop()
  await phone.settle()
  user.hear(' ')
  user.hear('一')
  user.say('一句')
  user.say('两句')
  user.failRecognition()
  await phone.settle()
  expect(told).toEqual(['second hears', '一句', 'second hears', '两句', 'second ends'])
})

test('where the plugin cannot stream the page does, and lets go of the microphone however that ends', async () => {
  const service = await reachSpeechService()
  const { phone, input, told } = await startEar('ios')
  await phone.finish(phone.plugins.VemoVoice.saveElevenLabsConfig({ apiKey: 'key', voiceId: '', modelId: '' }))
  phone.native.answer('VemoVoice', 'startElevenLabsStreamingRecognition', () =>
    Promise.reject(new Error('Unimplemented')),
  )
  const track = { stop: vi.fn() }
  const node = { connect() {}, disconnect() {}, gain: {}, onaudioprocess(_event: unknown) {} }
  const make = () => node
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [track] }) } })
  vi.stubGlobal(
    'AudioContext',
    class {
      // So that no other test finds it.
      state = 'closed'
      sampleRate = 48_000
      resume = async () => {}
      createMediaStreamSource = make
      createScriptProcessor = make
      createGain = make
    },
  )
  const open = () =>
    input.openWebStreamingAsr({ onCommitted: (text) => told.push(text), onEnd: () => told.push('end') })

  await open()
  for (const level of [0.5, 0]) {
    node.onaudioprocess({ inputBuffer: { getChannelData: () => new Float32Array(48_000).fill(level) } })
  }
  await eventually(() => expect(told).toEqual([HEARD_WORDS]))
  service.connections[0]!.socket.close()
  await eventually(() => expect(told).toEqual([HEARD_WORDS, 'end']))

  phone.native.answer('VemoVoice', 'createElevenLabsAsrToken', () => ({ token: 'stale' }))
  await expect(open()).rejects.toThrow('ElevenLabs 实时识别连接失败')
  expect(track.stop).toHaveBeenCalledTimes(2)
})
