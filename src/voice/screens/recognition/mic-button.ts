import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { lateScreen } from '#src/ui/late-screen'
import { phone } from '#src/ui/phone'
import { isNativeApp } from '#src/ui/web-view/platform'
import { hasVoicePlugin } from '../speech/speech-settings'
import { voiceLog } from '../voice-log'
import type { Dictation } from './dictation'
import { webRecognizerClass } from './web-recognizer'

let dictation: Dictation | undefined
const loadDictation = lateScreen(async () => {
  dictation = (await import('./dictation')).createDictation()
  return dictation
})

export const isDictating = (): boolean => dictation?.isRunning() ?? false
export const stopDictation = (): void => dictation?.stop()
export const dropDictation = (): void => dictation?.drop()

export const startMicButton = (): void => {
  const hasSR = webRecognizerClass() !== undefined
  const hasNativeVoice = hasVoicePlugin()
  const button = selectElement('#btn-mic')!
  // The phone apps record voice notes even where they cannot take dictation.
  button.hidden = !hasSR && !isNativeApp()
  if (!hasSR && !hasNativeVoice) {
    voiceLog(phone(), '[voice] 设备语音能力：无语音识别（SR 与原生桥均不可用）')
    return
  }
  const abilities = { hasSR, hasNativeVoice, systemTTS: 'speechSynthesis' in window }
  voiceLog(phone(), `[voice] 设备语音能力 ${JSON.stringify(abilities)}`)
  button.addEventListener('click', () =>
    attempt(async () => (await loadDictation()).toggleDictation(), '没有听清，再试一次'),
  )
}
