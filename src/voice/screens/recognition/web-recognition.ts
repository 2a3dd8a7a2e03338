/*
 * Wires a recognizer's events to the caller's callbacks and hands back a way to stop or cancel it.
 * The handlers are attached before the start, so no early event is lost. A natural end, a failed
 * start and a cancel all pass through end, which reports once.
 */
import type { RecognitionHandle, RecognitionOptions } from '../../types'
import type { WebRecognizer } from './web-recognizer'

const REASONS: Record<string, string> = {
  'no-speech': '没有听清',
  'not-allowed': '没有麦克风权限，请在浏览器里允许',
}

export const openWebRecognition = (
  recognizer: WebRecognizer,
  lang: string,
  { onText, onEnd, onError, continuous = false }: RecognitionOptions,
): RecognitionHandle => {
  const end = () => {
    // The cleared onend marks the session as over, so a cancel after a natural end, or a late
    // event after abort, cannot call onEnd twice.
    if (!recognizer.onend) return
    recognizer.onresult = recognizer.onerror = recognizer.onend = null
    onEnd()
  }
  Object.assign(recognizer, { lang, continuous, interimResults: true })
  recognizer.onresult = (event) => {
    const results = Array.from(event.results)
    const text = results.map((result) => result[0]?.transcript ?? '').join('')
    // The text is everything heard in this session so far, not an addition; it counts as final
    // once no result is still interim.
    onText(
      text,
      results.every(({ isFinal }) => isFinal),
    )
  }
  recognizer.onerror = ({ error }) => onError(new Error(REASONS[error] ?? '语音识别失败'))
  recognizer.onend = end
  try {
    recognizer.start()
  } catch (error) {
    onError(error as Error)
    end()
  }
  return {
    stop: () => recognizer.stop(),
    cancel() {
      recognizer.abort()
      end()
    },
  }
}
