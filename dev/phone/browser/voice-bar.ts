/*
 * Stands in for the phone's voice in a browser page: a caption and speech synthesis play what the
 * phone says, and a form takes typed words as heard speech. Input goes out through `phone.do`;
 * `microphone` and `speech` events come back and decide what is visible.
 */
import type { Speech } from '../native/plugins/voice/speaker'
import type { PluginEvents } from '../plugin-events'
import { make } from './make'
import type { PhoneInHand } from './messages'

const USUAL_WORDS = '今天有点想你'

/** The phone's speaker and microphone: the browser says what the phone says, and the user talks by typing. */
export const createVoiceBar = (phone: PhoneInHand, events: PluginEvents): HTMLElement => {
  const caption = make('p', { hidden: true })
  const words = make('input', { placeholder: '🎤 在这里打字代替说话', ariaLabel: '对着麦克风说' })
  const submit = make('button', { textContent: '说' })
  // Without the type, a button inside a form would submit it, and a click would also say
  // something.
  const silence = make('button', { type: 'button', textContent: '不出声' })
  const failure = make('button', { type: 'button', textContent: '识别出错' })
  const form = document.createElement('form')
  form.hidden = true
  form.append(words, submit, silence, failure)
  silence.onclick = () => phone.do('sayNothing')
  failure.onclick = () => phone.do('failRecognition', {})
  words.oninput = () => phone.do('hear', { text: words.value })
  words.onkeydown = (event) => event.stopPropagation()
  form.onsubmit = (event) => {
    event.preventDefault()
    // With an empty field the usual words are said, so one click is enough for a turn.
    void phone.do('say', { text: words.value || USUAL_WORDS })
    words.value = ''
  }
  // Who talks by typing goes on with it turn after turn, until they touch the app.
  let isTalking = false
  document.addEventListener('focusin', (event) => {
    // Hiding the form gives no element focus, so this stays true between turns and the field can
    // take the focus back when the microphone opens.
    isTalking = event.composedPath().includes(form)
  })
  events.listen('Hand', 'microphone', (use) => {
    form.hidden = use === 'off'
    if (form.hidden) words.value = ''
    else if (isTalking) words.focus()
  })

  events.listen('Hand', 'speech', (data) => {
    const speech = data as Speech | null
    caption.hidden = !speech
    // Comes before the check for null, because null has to silence what is still being spoken.
    window.speechSynthesis?.cancel()
    if (!speech) return
    const { id, text, rate, voiceId } = speech
    caption.textContent = `🔊 ${text}${voiceId ? `（${voiceId}）` : ''}`
    window.speechSynthesis?.speak(
      Object.assign(new SpeechSynthesisUtterance(text), {
        rate,
        lang: /[\u3400-\u9fff]/.test(text) ? 'zh-CN' : 'en-US',
        onstart: () => phone.do('followSpeech', { id, ended: false }),
        onend: () => phone.do('followSpeech', { id, ended: true }),
      }),
    )
  })
  return make('div', { className: 'voice' }, caption, form)
}
