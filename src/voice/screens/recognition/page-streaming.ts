import type { Phone } from '#src/platform/phone'
import { textOf } from '#src/runtime/basics/value-rules'
import { pcm16Base64, resampleTo16k, SPEECH_RATE } from '../../speech/pcm-rules'
import type { DialogueLanguage, RecognitionHandle, StreamingRecognitionCallbacks } from '../../types'
import { sharedAudioContext } from '../speech/audio-context'
import { openElevenLabsSocket } from '../speech/elevenlabs-socket'
import { followUtterances, STREAMING_FAILED } from './utterances'

const CONNECT_LIMIT_MS = 12_000
/** On a slow network sound is dropped rather than piled up. */
const MOST_UNSENT_BYTES = 512_000
/** The service may commit one utterance twice, with and without its times. */
const REPEAT_MS = 1500

const queryWith = (token: string) => ({
  model_id: 'scribe_v2_realtime',
  token,
  audio_format: 'pcm_16000',
  commit_strategy: 'vad',
  vad_silence_threshold_secs: '0.8',
  vad_threshold: '0.45',
  min_speech_duration_ms: '150',
  min_silence_duration_ms: '120',
})

/** Hands over the microphone's sound block by block; the answer ends that. */
export const takeBlocks = (
  context: AudioContext,
  microphone: MediaStream,
  onBlock: (samples: Float32Array) => void,
) => {
  const source = context.createMediaStreamSource(microphone)
  const processor = context.createScriptProcessor(4096, 1, 1)
  // A processor runs only on its way to the speaker.
  const mute = context.createGain()
  mute.gain.value = 0
  processor.onaudioprocess = ({ inputBuffer }) => onBlock(inputBuffer.getChannelData(0))
  source.connect(processor)
  processor.connect(mute)
  mute.connect(context.destination)
  return () => {
    processor.onaudioprocess = null
    for (const node of [source, processor, mute]) node.disconnect()
  }
}

const createReader = (phone: Phone, callbacks: StreamingRecognitionCallbacks) => {
  const utterances = followUtterances(callbacks)
  let last = { text: '', at: 0 }
  const commit = (text: string) => {
    utterances.close()
    const at = phone.clock.now()
    if (!text || (text === last.text && at - last.at < REPEAT_MS)) return
    last = { text, at }
    callbacks.onCommitted?.(text)
  }
  return ({ data }: MessageEvent) => {
    let message: Record<string, unknown>
    try {
      message = JSON.parse(data) ?? {}
    } catch {
      // The parser's own message would quote what was said.
      return callbacks.onError?.(new Error(STREAMING_FAILED))
    }
    const kind = textOf(message.message_type || message.type)
    const text = String(message.text || message.transcript || '')
    if (kind === 'partial_transcript') utterances.partial(text)
    else if (/^committed_transcript(_with_timestamps)?$/.test(kind)) commit(text.trim())
    else if (/error/i.test(kind) || message.error) {
      callbacks.onError?.(new Error(textOf(message.error) || textOf(message.message) || STREAMING_FAILED))
    }
  }
}

/** For a plugin that cannot stream: the page takes the microphone and sends its sound itself. */
export const openPageStreaming = async (
  phone: Phone,
  callbacks: StreamingRecognitionCallbacks,
  language: DialogueLanguage,
): Promise<RecognitionHandle> => {
  if (!navigator.mediaDevices?.getUserMedia || typeof WebSocket === 'undefined') {
    throw new Error('当前 WebView 不支持持续麦克风')
  }
  await phone.plugins.VemoVoice.requestMicrophonePermission()
  const { token } = await phone.plugins.VemoVoice.createElevenLabsAsrToken()
  const microphone = await navigator.mediaDevices.getUserMedia({
    audio: { channelCount: 1, echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    video: false,
  })

  let socket: WebSocket | undefined
  let stopBlocks = () => {}
  let cancelLimit = () => {}
  const stop = () => {
    stopBlocks()
    for (const track of microphone.getTracks()) track.stop()
    if (!socket) return
    socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
    socket.close(1000, 'user_stop')
    socket = undefined
  }

  try {
    const context = sharedAudioContext()
    if (!context) throw new Error('当前设备不能处理流式音频')
    const opened = openElevenLabsSocket('/v1/speech-to-text/realtime', queryWith(token), language)
    socket = opened
    await new Promise((resolve, reject) => {
      cancelLimit = phone.clock.after(CONNECT_LIMIT_MS, () => reject(new Error('ElevenLabs 实时识别连接超时')))
      opened.onopen = resolve
      opened.onerror = opened.onclose = () => reject(new Error('ElevenLabs 实时识别连接失败'))
    }).finally(() => cancelLimit())

    opened.onmessage = createReader(phone, callbacks)
    opened.onerror = () => callbacks.onError?.(new Error('实时识别网络暂时不可用'))
    opened.onclose = (event) => {
      stop()
      callbacks.onEnd?.(event)
    }
    stopBlocks = takeBlocks(context, microphone, (samples) => {
      if (opened.readyState !== WebSocket.OPEN || opened.bufferedAmount >= MOST_UNSENT_BYTES) return
      const audio = pcm16Base64(resampleTo16k(samples, context.sampleRate))
      const chunk = { message_type: 'input_audio_chunk', audio_base_64: audio, sample_rate: SPEECH_RATE, commit: false }
      opened.send(JSON.stringify(chunk))
    })
  } catch (error) {
    stop()
    throw error
  }
  callbacks.onState?.('listening')
  return { stop, cancel: stop }
}
