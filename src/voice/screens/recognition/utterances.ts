import type { StreamingRecognitionCallbacks } from '../../types'

export const STREAMING_FAILED = '实时识别失败'

/** Tells where an utterance begins among the partial texts of a stream. */
export const followUtterances = (callbacks: StreamingRecognitionCallbacks) => {
  let utteranceOpen = false
  return {
    partial(text: string) {
      if (text.trim() && !utteranceOpen) {
        utteranceOpen = true
        callbacks.onSpeechStart?.()
      }
      callbacks.onPartial?.(text)
    },
    close() {
      utteranceOpen = false
    },
  }
}
