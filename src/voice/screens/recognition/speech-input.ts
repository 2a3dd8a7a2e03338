import type { Phone } from '#src/platform/phone'
import { speechLang } from '../../speech/speech-text-rules'
import type { DialogueLanguage, RecognitionHandle, SpeechInput } from '../../types'
import { createNativeRecognition } from './native-recognition'
import { createNativeStreaming } from './native-streaming'
import { openPageStreaming } from './page-streaming'
import { openWebRecognition } from './web-recognition'
import { webRecognizerClass } from './web-recognizer'

/** An older shell's plugin lacks the call. */
export const isUnimplemented = (error: unknown): boolean => {
  const { code, message } = Object(error)
  return /not implemented|unimplemented/i.test(`${code} ${message}`)
}

/** Needs no page where the phone has the plugin. */
export const createSpeechInput = (phone: Phone, language: () => DialogueLanguage): SpeechInput => {
  const hasPlugin = phone.hasPlugin('VemoVoice')
  const listeners = new Set<(state: string) => void>()
  const tellState = (state: string) => {
    if (state === 'listening' || state === 'hearing') input.nativeListeningSeen = true
    for (const listener of [...listeners]) listener(state)
  }
  const native = hasPlugin ? createNativeRecognition(phone, tellState) : null
  const startNativeStreamingAsr = hasPlugin ? createNativeStreaming(phone.plugins.VemoVoice) : null
  let webRecognition: RecognitionHandle | undefined

  const input: SpeechInput = {
    voiceInputAvailable: hasPlugin || webRecognizerClass() !== undefined,
    get nativeRecognitionState() {
      return native?.state() ?? ''
    },
    nativeListeningSeen: false,

    openRecognition(options) {
      if (native) return native.open(options, language())
      const Recognizer = webRecognizerClass()
      if (!Recognizer) {
        options.onError(new Error('当前设备不支持语音识别'))
        options.onEnd()
        return null
      }
      webRecognition?.cancel()
      webRecognition = openWebRecognition(new Recognizer(), speechLang(language()), options)
      return webRecognition
    },

    async openWebStreamingAsr(callbacks) {
      if (!startNativeStreamingAsr) throw new Error('请在手机 App 中使用流式识别')
      try {
        return await startNativeStreamingAsr(callbacks, language())
      } catch (error) {
        if (!isUnimplemented(error)) throw error
        return openPageStreaming(phone, callbacks, language())
      }
    },

    onRecognitionState(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  return input
}
