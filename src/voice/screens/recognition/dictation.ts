import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone } from '#src/ui/talk-state'
import { createDictationWriter } from '../../speech/dictation-rules'
import type { RecognitionHandle } from '../../types'
import { speechInput } from '../speech/page-speech'
import './dictation.css'

export interface Dictation {
  isRunning(): boolean
  toggleDictation(): void
  /** The microphone closes; the final text may still come. */
  stop(): void
  /** Nothing more is written. */
  drop(): void
}

/** Speaking into the chat's text box. */
export const createDictation = (): Dictation => {
  const button = selectElement('#btn-mic')!
  const input = selectElement<HTMLTextAreaElement>('#input')!
  let dictating = false
  let handle: RecognitionHandle | null = null
  let idle = { label: '', placeholder: '' }

  const show = (on: boolean) => {
    if (on === dictating) return
    if (on) idle = { label: button.getAttribute('aria-label') ?? '', placeholder: input.placeholder }
    dictating = on
    writeClass(button, 'rec', on)
    writeAttribute(button, 'aria-label', on ? '正在录音，点一下结束' : idle.label)
    input.placeholder = on ? '正在听…再点一下红色按钮结束' : idle.placeholder
  }
  const stop = () => {
    show(false)
    handle?.stop()
  }
  const drop = () => handle?.cancel()

  const start = () => {
    drop()
    const write = createDictationWriter()
    show(true)
    handle = speechInput().openRecognition({
      continuous: true,
      onText(text, isFinal) {
        input.value = write(input.value, text, isFinal)
        input.dispatchEvent(new Event('input'))
      },
      onEnd() {
        handle = null
        show(false)
      },
      onError: ({ message }) => showToast(message || '没有听清，再试一次'),
    })
  }

  phone().page.onHide(stop)
  phone().events.on('morvik-profile-changed', drop)
  return {
    isRunning: () => dictating,
    toggleDictation() {
      if (dictating) stop()
      else if (userIsOnThePhone()) showToast('正在通话，直接说就好')
      else start()
    },
    stop,
    drop,
  }
}
