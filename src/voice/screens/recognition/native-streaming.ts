import type { VemoVoicePlugin } from '#src/platform/plugins/voice/vemo-voice'
import type { DialogueLanguage, RecognitionHandle, StreamingRecognitionCallbacks } from '../../types'
import { followUtterances, STREAMING_FAILED } from './utterances'

type Stream = StreamingRecognitionCallbacks & { utterances: ReturnType<typeof followUtterances> }

/** The plugin's one streaming recognition; answers the way to start it. */
export const createNativeStreaming = (plugin: VemoVoicePlugin) => {
  let current: Stream | null = null

  const stop = (stream: Stream | null) => {
    if (!stream || stream !== current) return
    current = null
    plugin.stopElevenLabsStreamingRecognition().catch(() => {})
  }

  Promise.all([
    plugin.addListener('streamingRecognitionState', ({ state }) => current?.onState?.(state ?? '')),
    plugin.addListener('streamingRecognitionPartial', ({ text }) => current?.utterances.partial(text ?? '')),
    plugin.addListener('streamingRecognitionFinal', ({ text }) => {
      current?.utterances.close()
      current?.onCommitted?.(text ?? '')
    }),
    plugin.addListener('streamingRecognitionError', ({ message }) =>
      current?.onError?.(new Error(message || STREAMING_FAILED)),
    ),
    plugin.addListener('streamingRecognitionEnded', (info) => {
      const ended = current
      current = null
      ended?.onEnd?.(info ?? {})
    }),
  ]).catch((error) => console.warn('[voice] 识别事件监听失败', error))

  return async function startNativeStreamingAsr(
    callbacks: StreamingRecognitionCallbacks,
    language: DialogueLanguage,
  ): Promise<RecognitionHandle> {
    stop(current)
    const stream = { ...callbacks, utterances: followUtterances(callbacks) }
    current = stream
    try {
      const { token } = await plugin.createElevenLabsAsrToken()
      if (stream === current) await plugin.startElevenLabsStreamingRecognition({ token, language })
    } catch (error) {
      if (stream === current) current = null
      throw error
    }
    return { stop: () => stop(stream), cancel: () => stop(stream) }
  }
}
