import type { Clock } from '#src/platform/phone'
import type { RecordedClip } from '#src/platform/plugins/voice/vemo-voice'
import { bytesToBase64, downsampleTo16k, encodeWav } from '../../speech/pcm-rules'
import { takeBlocks } from '../recognition/page-streaming'

/** Either way the microphone is off afterwards. */
export interface Recorder {
  stop(): Promise<RecordedClip>
  cancel(): void
}

const CANNOT_RECORD = '这个设备不能录音'

/** The web view's own words for these are English. */
const REFUSALS: Record<string, string> = {
  NotAllowedError: '没有麦克风权限，请在系统设置里允许',
  NotFoundError: CANNOT_RECORD,
  NotReadableError: '麦克风正被别的应用占用',
}

const joined = (blocks: Float32Array[]): Float32Array => {
  const samples = new Float32Array(blocks.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const block of blocks) {
    samples.set(block, at)
    at += block.length
  }
  return samples
}

/** For a phone that cannot record by itself: the page takes the microphone and writes a WAV file. */
export const startRecorder = async (clock: Clock): Promise<Recorder> => {
  if (!navigator.mediaDevices?.getUserMedia) throw new Error(CANNOT_RECORD)
  const microphone = await navigator.mediaDevices
    .getUserMedia({ audio: { channelCount: 1, echoCancellation: true, noiseSuppression: true }, video: false })
    .catch(({ name }) => Promise.reject(new Error(REFUSALS[name])))

  const blocks: Float32Array[] = []
  let context: AudioContext | undefined
  let stopBlocks = () => {}
  const cancel = () => {
    stopBlocks()
    for (const track of microphone.getTracks()) track.stop()
    context?.close().catch(() => {})
  }
  try {
    context = new AudioContext()
    // Made after the touch that asked for it, it may begin suspended.
    context.resume().catch(() => {})
    stopBlocks = takeBlocks(context, microphone, (samples) => blocks.push(samples.slice()))
  } catch {
    cancel()
    throw new Error(CANNOT_RECORD)
  }

  const { sampleRate } = context
  const startedAt = clock.now()
  return {
    cancel,
    async stop() {
      const duration = (clock.now() - startedAt) / 1000
      cancel()
      const base64 = blocks.length ? bytesToBase64(encodeWav(downsampleTo16k(joined(blocks), sampleRate))) : ''
      return { base64, mimeType: 'audio/wav', duration }
    },
  }
}
