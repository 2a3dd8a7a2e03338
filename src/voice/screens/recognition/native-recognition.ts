import type { Phone } from '#src/platform/phone'
import type { DialogueLanguage, RecognitionHandle, RecognitionOptions } from '../../types'

interface OpenRecognition extends RecognitionOptions {
  cancelTimer?(): void
}

/** Android may send the sound to a service before it has the words. */
const FINAL_WAIT_MS = { android: 45_000, other: 600 }

/** The plugin's one recognition: its events go to whoever opened it last. */
export const createNativeRecognition = (phone: Phone, onState: (state: string) => void) => {
  const { VemoVoice } = phone.plugins
  const isAndroid = phone.platform === 'android'
  let current: OpenRecognition | null = null
  let state = ''

  const close = (recognition: OpenRecognition | null, lastWord?: (closed: OpenRecognition) => void) => {
    if (!recognition || recognition !== current) return
    current = null
    state = ''
    recognition.cancelTimer?.()
    lastWord?.(recognition)
    recognition.onEnd()
  }
  const cancelRecognition = () => VemoVoice.cancelRecognition().catch(() => {})
  const giveUp = ({ onError }: OpenRecognition) => {
    if (!isAndroid) return
    void cancelRecognition()
    onError(new Error('语音转写超时，请检查网络后重试'))
  }

  Promise.all([
    VemoVoice.addListener('recognitionPartial', ({ text }) => current?.onText(text ?? '', false)),
    VemoVoice.addListener('recognitionFinal', ({ text }) => close(current, ({ onText }) => onText(text ?? '', true))),
    VemoVoice.addListener('recognitionError', ({ message }) =>
      close(current, ({ onError }) => onError(new Error(message || '语音识别失败'))),
    ),
    VemoVoice.addListener('recognitionState', (event) => {
      state = event.state
      onState(state)
    }),
  ]).catch((error) => console.warn('[voice] 识别事件监听失败', error))

  return {
    state: () => state,
    open(options: RecognitionOptions, language: DialogueLanguage): RecognitionHandle {
      close(current, cancelRecognition)
      const recognition: OpenRecognition = { ...options }
      current = recognition
      state = ''
      VemoVoice.startRecognition({ language, autoStop: isAndroid && options.autoStop === true }).catch((error) =>
        close(recognition, ({ onError }) => onError(error)),
      )
      return {
        stop() {
          if (recognition !== current || recognition.cancelTimer) return
          const wait = isAndroid ? FINAL_WAIT_MS.android : FINAL_WAIT_MS.other
          recognition.cancelTimer = phone.clock.after(wait, () => close(recognition, giveUp))
          VemoVoice.stopRecognition().catch(() => {})
        },
        cancel: () => close(recognition, cancelRecognition),
      }
    },
  }
}
