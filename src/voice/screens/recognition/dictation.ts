import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone } from '#src/ui/talk-state'
import { createDictationWriter } from '../../speech/dictation-rules'
import type { RecognitionHandle } from '../../types'
import { speechInput } from '../speech/page-speech'
import { quietForMicrophone } from '../speech/quiet-for-microphone'
import './dictation.css'

export interface Dictation {
  isRunning(): boolean
  toggleDictation(): void
  /** The microphone closes; the final text may still come. */
  stop(): void
  /** Nothing more is written. */
  drop(): void
}

type Phase = 'idle' | 'listening' | 'finishing'

interface Signs {
  label: string
  placeholder: string
}

const SIGNS: Record<Exclude<Phase, 'idle'>, Signs> = {
  listening: { label: '正在录音，点一下结束', placeholder: '正在听…再点一下红色按钮结束' },
  finishing: { label: '识别中', placeholder: '识别中…' },
}

/** Speaking into the chat's text box. */
export const createDictation = (): Dictation => {
  const button = selectElement('#btn-mic')!
  const input = selectElement<HTMLTextAreaElement>('#input')!
  let phase: Phase = 'idle'
  let handle: RecognitionHandle | null = null
  let idle: Signs = { label: '', placeholder: '' }
  let endQuiet = () => {}

  const show = (next: Phase) => {
    if (phase === 'idle') idle = { label: button.getAttribute('aria-label') ?? '', placeholder: input.placeholder }
    phase = next
    const { label, placeholder } = next === 'idle' ? idle : SIGNS[next]
    writeClass(button, 'rec', next === 'listening')
    writeAttribute(button, 'aria-label', label)
    input.placeholder = placeholder
  }
  /** Phones may take a while to find the last words. */
  const stop = () => {
    if (phase !== 'listening') return
    show('finishing')
    handle?.stop()
    endQuiet()
  }
  const drop = () => handle?.cancel()

  const start = () => {
    const write = createDictationWriter()
    show('listening')
    endQuiet = quietForMicrophone()
    handle = speechInput().openRecognition({
      continuous: true,
      onText(text, isFinal) {
        input.value = write(input.value, text, isFinal)
        input.dispatchEvent(new Event('input'))
      },
      onEnd() {
        handle = null
        endQuiet()
        show('idle')
      },
      onError: ({ message }) => showToast(message || '没有听清，再试一次'),
    })
  }

  phone().page.onHide(stop)
  phone().events.on('morvik-profile-changed', drop)
  return {
    isRunning: () => phase !== 'idle',
    toggleDictation() {
      if (phase === 'listening') stop()
      else if (phase === 'finishing') showToast('刚才那句还在识别，稍等一下')
      else if (userIsOnThePhone()) showToast('正在通话，直接说就好')
      else start()
    },
    stop,
    drop,
  }
}
